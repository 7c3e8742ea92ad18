/*
 * Turns a packed SampleMap into the bytes of a region file and puts them on a card, or feeds its
 * tiles to a tile cache. RegionFileWriter appends part after part and notes where each begins;
 * only then does it go back to fill in the descriptor and, last of all, the header.
 * WriteLocationArea and WriteCountries build parts with tables of offsets of their own.
 * InstallRegion selects the tiles and writes a whole file, while FillTileCache hands the same kind
 * of tile bytes to a CMapDB piece by piece.
 */
#include "sample/map/StoredMap.h"

#include <algorithm>
#include <filesystem>

#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/Utils/ContentHeader.h"
#include "Engine/Utils/RegionFile.h"
#include "Platform/Time/Time.h"
#include "sample/card/SampleCard.h"

namespace {

// Overwrites bytes in place. The value must fit between at and the end, or the string would grow
// and shift what follows. T can't be deduced, so each call has to name it and thereby the width
// that is written.
template <class T>
void Patch(std::string& bytes, size_t at, std::type_identity_t<T> value) {
    bytes.replace(at, sizeof value, reinterpret_cast<const char*>(&value), sizeof value);
}

// Exclusive or over the range. Once the result is stored in a byte that was 0, the whole range
// including that byte comes to 0.
char GetCheckByte(const std::string& bytes, size_t begin, size_t size) {
    char check = 0;
    for (size_t i = begin; i < begin + size; ++i) check = static_cast<char>(check ^ bytes[i]);
    return check;
}

// The form of map info records: the sign stands in the lowest bit.
void WriteSigned(ByteWriter& to, int32_t value) {
    // 5 is written as 10, -5 as 11 and 0 as 0.
    to.WriteCompact(static_cast<uint32_t>(std::abs(value)) << 1 | (value < 0));
}

std::string ToUtf8(const std::u16string& text) {
    return std::string(z48PAString(z48PWTextRef(text)).c_str());
}

// What the file covers: the whole region, as one country after another tells it.
std::string WriteAreaInfo(const SampleRegion& region, const std::vector<uint8_t>& countries) {
    constexpr uint32_t kVersion = 2040009;
    ByteWriter to;
    // Texts have no length but end with a zero byte. Fields after them have no fixed place, so the
    // order of the writes below is all that tells them apart.
    const auto addText = [&](const std::string& text) { to.WriteBytes(text).Write<uint8_t>(0); };
    to.Write<uint32_t>(kVersion);
    // The first district gives the region its name, so there must be at least one.
    addText(ToUtf8(region.districts[0].name.german) + " 2026");
    to.Write<uint16_t>(static_cast<uint16_t>(countries.size()));
    for (const uint8_t country : countries) to.Write<uint8_t>(country);
    to.Write<uint16_t>(0);
    to.WriteCompact(static_cast<uint32_t>(countries.size()));
    const recti& area = region.area;
    for (const uint8_t country : countries) {
        // The 4 is the number of corners. The first is written as a place and the other three as
        // steps from the one before: an area of 100 by 50 gives 100, 0, then 0, 50, then -100, 0.
        // The edge back to the start isn't written.
        to.Write<uint8_t>(country).WriteCompact(1 << 1).WriteCompact(4);
        WriteSigned(to, area.minX);
        WriteSigned(to, area.minY);
        for (const vec2i& step : {vec2i(area.GetWidth(), 0), {0, area.GetHeight()}, {-area.GetWidth(), 0}}) {
            WriteSigned(to, step.x);
            WriteSigned(to, step.y);
        }
        to.WriteCompact(0);
    }
    addText("");  // second name
    to.Write<uint32_t>(region.mapId);
    addText("Sample");
    to.Write<uint16_t>(1).Write<uint8_t>(region.supplier).Write<uint16_t>(region.dataVersion);
    for (int32_t unused = 0; unused < 4; ++unused) addText("");
    to.Write<uint32_t>(0).Write<uint8_t>(3);  // its kind
    to.Write<uint32_t>(0).Write<uint32_t>(0).Write<uint32_t>(0);
    addText("");
    to.Write<uint8_t>(0).Write<uint8_t>(0);
    addText("Nobody's land");
    addText("");
    to.Write<uint8_t>(0).Write<uint8_t>(0).Write<char16_t>(0).Write<char16_t>(0);  // three empty lists
    for (const int32_t edge : {area.minX, area.minY, area.maxX, area.maxY}) WriteSigned(to, edge);
    to.WriteCompact(0).Write<uint32_t>(0).Write<uint32_t>(0);
    to.Write<uint32_t>(0).Write<uint32_t>(0).Write<uint32_t>(0);  // no detailed squares
    return to.bytes;
}

// All offsets are positions in m_to, so a part must be appended right where its offset was taken.
// The map is only referred to, while the options are copied because the constructor completes
// them.
class RegionFileWriter {
public:
    RegionFileWriter(const SampleMap& map, const RegionFileOptions& options) : m_map(map), m_options(options) {
        // An empty list means all: the countries of the map here, and the tiles that it has below.
        // After this neither list depends on what the caller left out.
        if (m_options.countries.empty()) {
            for (const SampleMap::Country& country : map.countries) m_options.countries.push_back(country.id);
        }
        if (m_options.tiles.empty()) {
            for (const auto& [id, tile] : map.tiles) m_options.tiles.push_back(id);
        }
    }

    std::string Write() {
        const std::string package = m_map.GetPackage();
        // Keeps room for the header and the descriptor, whose contents are known only once
        // everything else is in place.
        m_to.bytes.resize(CRegionFile::kPackage);
        // The length counts what is left of the package after its first byte, plus the two zero
        // bytes ahead of that. A package of 10 bytes is told as 11.
        m_to.WriteBytes(package.substr(0, 1)).Write<uint32_t>(static_cast<uint32_t>(package.size() - 1 + 2));
        m_to.Write<uint16_t>(0).WriteBytes(package.substr(1));
        const std::string info = WriteAreaInfo(m_map.region, m_options.countries);
        m_to.Write<uint32_t>(static_cast<uint32_t>(info.size())).WriteBytes(info);
        // In the order of the descriptor.
        const uint32_t zoneTable = WriteTiles();
        const uint32_t locationTable = GetEnd();
        // The offsets in the location table count from the start of the file, so the area has to
        // be told its place beforehand and written right there.
        const StoredLocations locations = WriteLocationArea(m_map, locationTable, m_options.zoneId);
        m_to.WriteBytes(locations.files);
        const uint32_t locationArea = GetEnd();
        m_to.WriteBytes(locations.ranges);
        const uint32_t keyedRecords = WriteKeyedRecords();
        const uint32_t countries = GetEnd();
        m_to.WriteBytes(WriteCountries(m_map, m_options.countries));
        const uint32_t countriesEnd = GetEnd();
        m_to.WriteBytes(m_map.trafficPlaces);

        // The descriptor follows the header: eight numbers of four bytes, in just this order, and
        // their check byte behind them.
        size_t at = TContentHeader::kSize;
        constexpr uint32_t kZoneTableBase = TContentHeader::kSize + 4;
        // The zone table alone is counted from four bytes behind the header; the other offsets
        // count from the start of the file.
        for (const uint32_t value : {zoneTable - kZoneTableBase, m_map.region.mapId, m_options.mapVersion,
                                     locationTable, keyedRecords, countries, countriesEnd, locationArea}) {
            Patch<uint32_t>(m_to.bytes, at, value);
            at += sizeof value;
        }
        // Covers the 32 bytes just patched, so it must come after the last of them.
        m_to.bytes[at] = GetCheckByte(m_to.bytes, TContentHeader::kSize, 32);
        WriteHeader();
        return m_to.bytes;
    }

private:
    uint32_t GetEnd() const { return static_cast<uint32_t>(m_to.bytes.size()); }

    void WriteHeader() {
        ByteWriter header;
        for (const uint8_t letter : TContentHeader::kSignature) header.Write<uint8_t>(letter);
        header.Write<int32_t>(TContentHeader::kMap).Write<int32_t>(m_options.id).Write<int32_t>(m_options.zoneId);
        header.Write<uint32_t>(0).Write<uint16_t>(m_options.format).Write<uint16_t>(1);
        // The length leaves out the header. It is right only when nothing is appended later, which
        // is why Write calls this at its very end.
        header.Write<uint32_t>(m_options.enciphered).Write<int64_t>(GetEnd() - TContentHeader::kSize);
        // Pads with zeros up to the full size. The last byte is still 0 while the check byte is
        // computed over all of them, so it doesn't disturb the result.
        header.bytes.resize(TContentHeader::kSize);
        header.bytes.back() = GetCheckByte(header.bytes, 0, TContentHeader::kSize);
        // Replaces as many bytes as it writes, so no offset shifts.
        m_to.bytes.replace(0, header.bytes.size(), header.bytes);
    }

    // The tiles, then the table of each zone, then the table of all zones.
    uint32_t WriteTiles() {
        TZoneLayout layout;
        layout.Init(m_map.region.finestLevel);
        // Both maps are sorted, so the tables come out by zone and index whatever order the tiles
        // are given in.
        std::map<TTileId, std::map<uint32_t, uint32_t>> zones;  // places by index
        for (const TTileId tile : m_options.tiles) {
            const auto [zone, index] = layout.GetZone(tile);
            // The place must be noted before the tile is appended. If a tile is listed twice, the
            // later copy is the one found.
            zones[zone][index] = GetEnd();
            m_to.WriteBytes(m_map.GetTileBytes(tile));
        }
        ByteWriter table;
        table.Write<uint32_t>(static_cast<uint32_t>(zones.size()));
        for (const auto& [zone, tiles] : zones) {
            // Notes where the table of this zone is about to begin. The table of all zones is
            // gathered apart, as it can follow only when every zone has its place.
            table.Write<uint32_t>(zone.GetWord()).Write<uint32_t>(GetEnd());
            const uint32_t count = layout.GetTileCount(zone);
            // Tells which of two forms follows. A full table has four bytes for each index, with 0
            // for a tile that isn't there. The short form has a bit for each index and then only
            // the places of the tiles present: with 3 of 20 tiles, 20 bits and 12 bytes instead of
            // 80.
            m_to.Write<uint8_t>(m_options.fullTables);
            BitWriter present;
            // The bits must come in the order of the places below, since the third place belongs
            // to the third bit that is set.
            for (uint32_t i = 0; i < count; ++i) present.Write(tiles.count(i) != 0, 1);
            if (!m_options.fullTables) m_to.WriteBytes(present.GetBytes());
            for (uint32_t i = 0; i < count; ++i) {
                const auto tile = tiles.find(i);
                if (tile != tiles.end()) {
                    m_to.Write<uint32_t>(tile->second);
                } else if (m_options.fullTables) {
                    m_to.Write<uint32_t>(0);
                }
            }
        }
        const uint32_t begin = GetEnd();
        m_to.WriteBytes(table.bytes);
        return begin;
    }

    // Where the composed links of each tile begin in this file.
    uint32_t WriteKeyedRecords() {
        const uint32_t links = GetEnd();
        m_to.WriteBytes(m_map.composedLinks);
        const uint32_t begin = GetEnd();
        m_to.Write<uint32_t>(static_cast<uint32_t>(m_map.composedHeaders.size()));
        for (const auto& [tile, header] : m_map.composedHeaders) {
            // The headers count from the start of the composed links; adding links turns that into
            // places in this file. An entry takes 16 bytes.
            m_to.Write<uint32_t>(tile.GetWord()).Write<uint32_t>(links + header.recordBase);
            m_to.Write<uint32_t>(links + header.linkBase).Write<uint32_t>(header.info);
        }
        return begin;
    }

    const SampleMap& m_map;
    RegionFileOptions m_options;
    ByteWriter m_to;
};

}  // namespace

// A file begins four bytes behind the place that the table tells.
StoredLocations WriteLocationArea(const SampleMap& map, uint32_t begin, int32_t group) {
    // Places of two fields within a location file that can be filled in only here, when the group
    // and the position of the ranges are known.
    constexpr size_t kGroup = sizeof(uint16_t), kRanges = kGroup + 14 * sizeof(uint32_t);  // in the header of a file
    const auto count = static_cast<uint32_t>(map.locationFiles.size());
    ByteWriter table, files;
    table.Write<uint32_t>(count);
    std::string ranges;
    // A copy, since the group and the ranges are patched into it while the map stays as it is.
    for (SampleMap::LocationFile file : map.locationFiles) {
        // The table has a count and an entry for each file, all of four bytes. With two files and
        // begin at 1000 the first entry is 1012, and the file itself starts at 1016, behind four
        // zero bytes.
        table.Write<uint32_t>(static_cast<uint32_t>(begin + (1 + count) * sizeof(uint32_t) + files.bytes.size()));
        Patch<int32_t>(file.bytes, kGroup, group);
        // Counts from the start of all ranges put together, so it must be taken before this file's
        // own are added.
        Patch<uint32_t>(file.bytes, kRanges, static_cast<uint32_t>(ranges.size()));
        files.Write<uint32_t>(0).WriteBytes(file.bytes);
        ranges += file.ranges;
    }
    return {table.bytes + files.bytes, ranges};
}

// Only the region's own countries have names and districts.
std::string WriteCountries(const SampleMap& map, const std::vector<uint8_t>& countries) {
    ByteWriter to;
    to.Write<uint8_t>(static_cast<uint8_t>(countries.size()));
    // The count and the eight bytes for each country come first; the zeros fill up to
    // kCountryName, so that the names begin at the same place however many countries there are.
    // With two countries 17 bytes are taken. The list must be short enough to end before the
    // names.
    std::string records(SampleMap::kCountryName - 1 - 8 * countries.size(), '\0');
    records += map.countryNames;
    for (const uint8_t id : countries) {
        const auto own = std::ranges::find(map.countries, id, &SampleMap::Country::id);
        const std::string record = own == map.countries.end() ? WriteCountryHead(map.region, id) : own->record;
        // Offsets count from behind the table, with the padding included. The place is the size
        // before the record is added.
        to.Write<uint32_t>(static_cast<uint32_t>(records.size())).Write<uint32_t>(static_cast<uint32_t>(record.size()));
        records += record;
    }
    return to.bytes + records;
}

std::string MakeRegionFile(const SampleMap& map, const RegionFileOptions& options) {
    return RegionFileWriter(map, options).Write();
}

// With empty tiles where there is nothing, also as far beside the region as one may see: a tile that is left out is one
// that the view still waits for.
bool InstallRegion(const std::string& cardFolder, const SampleRegion& region, uint32_t mapVersion) {
    constexpr uint32_t kBeside = 16;
    const SampleMap map(region);
    RegionFileOptions options{.mapVersion = mapVersion};
    for (uint32_t level = 0; level <= region.finestLevel; ++level) {
        // The upper corner lies just outside the area. Without the step back, an area that ends on
        // a tile border would count one more row and column.
        const TTileId last = map.GetTileAt(region.area.GetMax() - vec2i(1, 1), level);
        const TTileId edge = map.GetTileAt(map.GetGrid().GetMax() - vec2i(1, 1), level);
        // Starts at 0 and goes 16 tiles past the region, but not past the grid. With the region's
        // last column at 5 and the grid's at 30, columns 0 to 21 are written.
        for (uint32_t row = 0; row <= std::min(last.GetRow() + kBeside, edge.GetRow()); ++row) {
            for (uint32_t column = 0; column <= std::min(last.GetColumn() + kBeside, edge.GetColumn()); ++column) {
                options.tiles.emplace_back(column, row, level);
            }
        }
    }
    return WriteCardFile(cardFolder + '/' + kInstalledRegion, MakeRegionFile(map, options));
}

// Without a file counting begins at 1, and a valid one gives its own version plus one, so that
// each installation is newer than the one it replaces.
uint32_t GetNextMapVersion(const std::string& cardFolder) {
    const std::string path = cardFolder + '/' + kInstalledRegion;
    if (!std::filesystem::exists(path)) return 1;
    CRegionFile last;
    if (last.Open(z48PWString(path.c_str())) == CRegionFile::EForm::Valid) return last.GetDescriptor().mapVersion + 1;
    // That of a damaged map can't be told. The seconds since 1970 are past all that it can have been.
    return static_cast<uint32_t>(z48PTime::GetCurrentTime().GetSeconds());
}

// Stores a tile in pieces of at most partSize, which must be above 0 or the loop would never end.
// A tile without bytes stores nothing and succeeds.
bool StoreTile(CMapDB& database, TTileId tile, const std::string& bytes, size_t partSize) {
    ByteWriter id;
    id.Write<uint32_t>(tile.GetColumn() | tile.GetRow() << 16).Write<uint8_t>(static_cast<uint8_t>(tile.GetLevel()));
    z48PByteCursor from(id.bytes.data(), id.bytes.size());
    TTileId read;
    // The number is packed by hand, column 3 of row 2 as 0x00020003 followed by the level, and
    // read back by the database. A tile that doesn't come back the same is not stored.
    if (!database.ReadResponseTileId(from, read) || read != tile) return false;
    for (size_t at = 0; at < bytes.size();) {
        const size_t size = std::min(partSize, bytes.size() - at);
        const std::span part(reinterpret_cast<const uint8_t*>(bytes.data()) + at, size);
        // Moves on before the call, so that at == bytes.size() marks the last piece. Ten bytes in
        // parts of four go as 4, 4 and 2, with only the 2 marked.
        at += size;
        if (!database.AddTileData_Offbrd(tile, part, at == bytes.size(), false)) return false;
    }
    return true;
}

bool FillTileCache(const SampleMap& map, CMapDB& database) {
    // Stops at the first tile that fails; those stored before it remain in the database.
    return std::all_of(map.tiles.begin(), map.tiles.end(),
                       [&](const auto& tile) { return StoreTile(database, tile.first, map.GetTileBytes(tile.first)); });
}
