/*
 * Builds the index that leads from the words of a name to streets and points. Each location gets
 * its record first; then the locations are sorted by kind and laid end to end, which settles their
 * offsets, and only then are the words linked to them and the header and sections put together.
 * The places of links and points, the tree offsets and the word codes in the map must be filled
 * beforehand, as the records and entries are made from them.
 */
#include <algorithm>
#include <set>

#include "Engine/MapRes/Data/MapDB.h"
#include "sample/map/SampleMap.h"

namespace {

// A street or a point, with the names by which it is found.
struct Location {
    // The order counts: locations are sorted by it, and the header tells where a kind begins by
    // comparing with it.
    enum Kind : uint8_t { Place, Street, ImportantPoi, SimplePoi };

    Kind kind = Street;
    uint32_t cell = 0;  // of the finest tiles, counted row by row
    std::string record{};
    std::vector<const SampleName*> names{};
    uint8_t placeType = 0;
    uint8_t category = 0;
    uint32_t offset = 0;
};

// The words of a name in the form in which they are searched.
std::vector<std::string> GetWords(const SampleName& name) {
    std::vector<std::string> words;
    for (const std::u16string& text : {name.german, name.french}) {
        z48PWString form(text.c_str());
        CMapDB::NormalizeName(form, false);
        z48std::deque<z48PWString> parts;
        form.Split(&parts, u" ", true);
        for (const z48PWString& part : parts) words.push_back(z48PAString(z48PWTextRef(part)).c_str());
    }
    return words;
}

class LocationWriter {
public:
    explicit LocationWriter(SampleMap& map) : m_map(map) {}

    std::string Write() {
        std::vector<std::vector<int32_t>> links(m_map.region.streets.size());
        for (size_t i = 0; i < m_map.region.links.size(); ++i) {
            // Each link needs a valid street index, even one without a name; unnamed streets are
            // only sorted out below.
            links[m_map.region.links[i].street].push_back(static_cast<int32_t>(i));
        }
        for (size_t i = 0; i < links.size(); ++i) {
            const SampleStreet& street = m_map.region.streets[i];
            if (!street.name.IsEmpty() && !links[i].empty()) AddStreet(street, std::move(links[i]));
        }
        for (size_t i = 0; i < m_map.region.points.size(); ++i) {
            AddPoint(m_map.pointPlaces[i].tile, m_map.region.points[i], m_map.pointPlaces[i].record);
        }
        // Must come before the offsets are given out, and before MakeFile takes pointers to the
        // locations, since sorting moves them.
        std::stable_sort(m_locations.begin(), m_locations.end(),
                         [](const Location& a, const Location& b) { return a.kind < b.kind; });
        std::string records;
        for (Location& location : m_locations) {
            location.offset = static_cast<uint32_t>(records.size());
            records += location.record;
            m_map.limits.locationRecord = std::max(m_map.limits.locationRecord, location.record.size());
        }
        return MakeFile(records);
    }

private:
    void AddStreet(const SampleStreet& street, std::vector<int32_t> links) {
        const auto getPlace = [&](int32_t link) { return m_map.linkPlaces[link]; };
        // Steps from record to record only lead forward, those from tile to tile both ways.
        std::sort(links.begin(), links.end(),
                  [&](int32_t a, int32_t b) { return getPlace(a).record < getPlace(b).record; });
        constexpr size_t kMostLinks = 4095;
        // 4095 is the most that the twelve bits of the count can hold. The links with the highest
        // records are dropped.
        links.resize(std::min(links.size(), kMostLinks));

        bool areShort = true;
        for (size_t i = 1; i < links.size(); ++i) {
            // Widened to 64 bits first, because a step back to a lower cell would wrap around in
            // unsigned numbers.
            const int64_t tiles = int64_t{GetCell(getPlace(links[i]).tile)} - GetCell(getPlace(links[i - 1]).tile);
            // One step that is too wide for its byte puts the whole street into the long form, as
            // the form is told just once, in the first byte.
            areShort &= getPlace(links[i]).record - getPlace(links[i - 1]).record < 256 && std::abs(tiles) < 128;
        }
        const bool hasHouses =
            std::any_of(links.begin(), links.end(), [&](int32_t link) { return m_map.region.links[link].HasHouses(); });
        ByteWriter to;
        const auto count = static_cast<uint32_t>(links.size());
        const uint32_t form = areShort ? 0xC : 0;
        if (count < 16) {
            to.Write<uint8_t>(static_cast<uint8_t>(count << 4 | form));
        } else {
            // The upper four bits of the count go here and the lower eight into the next byte. 300
            // links with short steps give 0x1E and 0x2C.
            to.Write<uint8_t>(static_cast<uint8_t>(count >> 8 << 4 | form | 2));
            to.Write<uint8_t>(static_cast<uint8_t>(count));
        }
        to.WriteCompact(m_map.AddName(m_strings, street.name) << 2);
        const vec2i place = m_map.region.links[links[0]].points[0];
        // Told from the left and the upper edge of the region, so that both numbers stay positive
        // or zero inside it.
        to.WriteCompact(static_cast<uint32_t>(place.x - m_map.region.area.minX));
        to.WriteCompact(static_cast<uint32_t>(m_map.region.area.maxY - place.y));
        // The first link is told in full, with the houses flag in the lowest bit; the others
        // follow as steps from the one before.
        to.WriteCompact(getPlace(links[0]).record << 1 | hasHouses).WriteCompact(GetCell(getPlace(links[0]).tile));
        for (size_t i = 1; i < links.size(); ++i) {
            const uint32_t records = getPlace(links[i]).record - getPlace(links[i - 1]).record;
            const auto tiles =
                static_cast<int32_t>(GetCell(getPlace(links[i]).tile) - GetCell(getPlace(links[i - 1]).tile));
            if (areShort) {
                to.Write<uint8_t>(static_cast<uint8_t>(records)).Write<int8_t>(static_cast<int8_t>(tiles));
            } else {
                to.WriteCompact(records).WriteCompactSigned(tiles);
            }
        }
        // The street counts as lying in the cell of its first link after sorting, the one with the
        // lowest record, and not in that of its middle.
        m_locations.push_back({Location::Street, GetCell(getPlace(links[0]).tile), to.bytes, {&street.name}});
    }

    void AddPoint(TTileId tile, const SamplePoint& point, uint32_t record) {
        ByteWriter to;
        to.Write<uint8_t>(static_cast<uint8_t>(point.type << 1 | 1)).WriteCompact(record).WriteCompact(GetCell(tile));
        Location location{Location::Place, GetCell(tile), {}, {&point.name}};
        // Types below Important are places and carry their name, district and position in the
        // record. The others are told by type, record and cell alone, and the reader must get the
        // rest from the node there.
        if (point.type < SamplePoint::Important) {
            to.WriteCompact(m_map.AddName(m_strings, point.name));
            to.WriteCompact(m_map.treeOffsets[point.district]);
            to.WriteCompactSigned(point.position.x).WriteCompactSigned(point.position.y);
        } else {
            location.kind = point.type == SamplePoint::Important ? Location::ImportantPoi : Location::SimplePoi;
        }
        location.placeType = point.type;
        location.category = point.category;
        location.record = to.bytes;
        m_locations.push_back(std::move(location));
    }

    uint32_t GetCell(TTileId tile) const { return m_map.GetCell(tile); }

    // The places at which a word leads to locations, ordered by cells.
    static std::string WriteOffsets(std::vector<const Location*> locations) {
        // Ordered by cell and then by offset, so that no difference below can be negative. The set
        // that the locations come from is ordered by address, which would not do.
        std::sort(locations.begin(), locations.end(), [](const Location* a, const Location* b) {
            return std::pair(a->cell, a->offset) < std::pair(b->cell, b->offset);
        });
        ByteWriter to;
        const Location* before = nullptr;
        for (const Location* location : locations) {
            // The lowest bit tells whether a new cell begins. Offsets 40 and 100 in cell 5 and
            // then 60 in cell 9 give 81 and 10, then 120, then 121 and 8, each followed by its
            // trait byte. Within a cell the offset is a difference, while a new cell starts again
            // with a full one.
            if (before && before->cell == location->cell) {
                to.WriteCompact((location->offset - before->offset) << 1);
            } else {
                to.WriteCompact(location->offset << 1 | 1);
                to.WriteCompact((location->cell - (before ? before->cell : 0)) << 1);
            }
            before = location;
            // What sort of place it is.
            const uint8_t trait = location->kind == Location::Place    ? static_cast<uint8_t>(location->placeType << 5)
                                  : location->kind == Location::Street ? 0
                                                                       : static_cast<uint8_t>(location->category << 1);
            to.Write<uint8_t>(trait);
        }
        return to.bytes;
    }

    std::string WriteWord(const std::string& word) {
        BitWriter bits;
        // The loop runs up to the size itself, so that each word ends in a zero: "abc" gives the
        // pairs ab and c0, and "ab" gives ab and a pair of zeros. The word codes must know these
        // last pairs as well.
        for (size_t i = 0; i <= word.size(); i += 2) {
            const auto first = static_cast<uint8_t>(i < word.size() ? word[i] : 0);
            const auto second = static_cast<uint8_t>(i + 1 < word.size() ? word[i + 1] : 0);
            m_map.wordCodes.Write(bits, static_cast<uint16_t>(first | second << 8));
        }
        m_map.limits.indexWord = std::max(m_map.limits.indexWord, bits.GetBytes().size());
        return bits.GetBytes();
    }

    std::string MakeFile(const std::string& records) {
        // The map keeps the words in byte order, and the index follows it. The set holds a
        // location once for a word, even if its name has the word twice. The pointers lead into
        // m_locations, which must not grow or be sorted from here on.
        std::map<std::string, std::set<const Location*>> words;
        for (const Location& location : m_locations) {
            for (const SampleName* name : location.names) {
                for (const std::string& word : GetWords(*name)) words[word].insert(&location);
            }
        }
        ByteWriter index;
        std::string entries;
        for (const auto& [word, locations] : words) {
            index.Write<uint32_t>(static_cast<uint32_t>(entries.size()));
            entries += WriteWord(word) + WriteOffsets({locations.begin(), locations.end()});
        }
        const std::string countries(1, static_cast<char>(m_map.region.country));
        // The header gives the beginnings in this same order, each found by adding up the sizes
        // before it, so this one list has to serve both loops.
        const std::string* const sections[] = {&countries, &index.bytes, &entries,
                                               &records,   &m_lists,     &m_strings.names};

        // The header: words that tell where the sections and the kinds of locations begin.
        constexpr uint32_t kWords = 19;
        ByteWriter to;
        // The 19 words are 2 at the front, 6 for sections, 7 for kinds and 4 edges. That makes 76
        // bytes, and with this leading field the first section begins at 78. A word more or less
        // must change kWords too.
        to.Write<uint16_t>(kWords * sizeof(uint32_t));
        to.Write<uint32_t>(0).Write<uint32_t>(TTileId(0, 0, 0).GetWord());
        auto begin = static_cast<uint32_t>(sizeof(uint16_t) + kWords * sizeof(uint32_t));
        for (const std::string* section : sections) {
            to.Write<uint32_t>(begin);
            begin += static_cast<uint32_t>(section->size());
        }
        // A kind without locations gets the beginning of the next one that has some, or the end of
        // the records, so that its range is empty.
        const auto getFirst = [&](Location::Kind kind) {
            const auto at = std::find_if(m_locations.begin(), m_locations.end(),
                                         [&](const Location& location) { return location.kind >= kind; });
            return at == m_locations.end() ? static_cast<uint32_t>(records.size()) : at->offset;
        };
        const uint32_t streets = getFirst(Location::Street), pois = getFirst(Location::ImportantPoi);
        to.Write<uint32_t>(streets).Write<uint32_t>(streets).Write<uint32_t>(streets).Write<uint32_t>(pois);
        to.Write<uint32_t>(pois).Write<uint32_t>(getFirst(Location::SimplePoi)).Write<uint32_t>(0);
        const recti& area = m_map.region.area;
        for (const int32_t edge : {area.minX, area.maxY, area.maxX, area.minY}) to.Write<int32_t>(edge);
        for (const std::string* section : sections) to.WriteBytes(*section);
        return to.bytes;
    }

    SampleMap& m_map;
    std::vector<Location> m_locations;
    std::string m_lists;   // none
    SampleTile m_strings;  // names as a tile has them
};

}  // namespace

void WriteLocationFile(SampleMap& map) {
    map.locationFile = LocationWriter(map).Write();
}
