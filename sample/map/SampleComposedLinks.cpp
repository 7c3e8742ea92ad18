/*
 * Joins motorway links that follow one another into composed links and writes these by tile, two
 * levels above the finest. FindComposedLinks makes the chains and fixes the place of their
 * records; WriteComposedLinks later writes lists, records and connections with ComposedWriter. The
 * two share composed and composedOfLink in the map, and the second also needs linkPlaces to be
 * filled, so it has to run after the roads are written.
 */
#include <algorithm>
#include <cmath>

#include "sample/map/SampleMap.h"

namespace {

constexpr uint32_t kLevel = SampleMap::kFinestLevel - 2;

// The motorways that lead to a junction or away from it.
std::vector<int32_t> GetMotorways(const SampleRegion& region, int32_t junction) {
    std::vector<int32_t> links;
    for (const int32_t link : region.junctions[junction].links) {
        if (HasComposedLink(region.links[link])) links.push_back(link);
    }
    return links;
}

class ComposedWriter {
public:
    explicit ComposedWriter(SampleMap& map) : m_map(map), m_region(map.region) {}

    void Write() {
        std::map<TTileId, std::vector<size_t>> tiles;
        // The order in which the links were found is kept within a tile. FindComposedLinks gave
        // out the record offsets in that order, and connections point to them.
        for (size_t i = 0; i < m_map.composed.size(); ++i) tiles[m_map.composed[i].tile].push_back(i);
        ByteWriter to;
        for (const auto& [tile, links] : tiles) {
            // First which links each is made of, then their records, then their connections.
            const auto base = static_cast<uint32_t>(to.bytes.size());
            std::vector<uint32_t> lists;
            for (const size_t i : links) {
                // Counted from the start of the tile's stretch, unlike the start of the records,
                // which counts from the start of all the bytes.
                lists.push_back(static_cast<uint32_t>(to.bytes.size()) - base);
                WriteList(m_map.composed[i], to);
            }
            const auto records = static_cast<uint32_t>(to.bytes.size());
            ByteWriter connections;
            for (size_t i = 0; i < links.size(); ++i) {
                to.WriteBytes(MakeRecord(m_map.composed[links[i]], lists[i], connections));
            }
            constexpr uint32_t kFieldSize = 4;
            const auto size = static_cast<uint32_t>(to.bytes.size()) - records;
            // The low two bits hold the field size less one, the rest the bytes of all records: 64
            // bytes give 3 | 64 << 2 = 259.
            m_map.composedHeaders[tile] = {tile, records, base, (kFieldSize - 1) | size << 2};
            to.WriteBytes(connections.bytes);
        }
        m_map.composedLinks = to.bytes;
    }

private:
    void WriteList(const SampleMap::ComposedLink& composed, ByteWriter& to) const {
        to.WriteCompact(static_cast<uint32_t>(composed.links.size()));
        for (const int32_t link : composed.links) {
            const SampleMap::LinkPlace& place = m_map.linkPlaces[link];
            constexpr uint32_t kInTile = (1 << (SampleMap::kFinestLevel - kLevel)) - 1;
            // The place of a finest tile within its ancestor two levels up, so 0 to 3 each way:
            // column 13 gives 13 & 3 = 1.
            to.Write<uint8_t>(place.tile.GetColumn() & kInTile).Write<uint8_t>(place.tile.GetRow() & kInTile);
            to.WriteCompact(place.record);
        }
    }

    std::string MakeRecord(const SampleMap::ComposedLink& composed, uint32_t list, ByteWriter& connections) const {
        const SampleLink &first = m_region.links[composed.links.front()], &last = m_region.links[composed.links.back()];
        double length = 0;
        for (const int32_t link : composed.links) length += GetRoadLength(m_region.links[link]);
        const auto position = static_cast<uint32_t>(connections.bytes.size());
        // The connections at the start have to be written before those at the end, since the
        // record tells one position and two counts for both.
        const uint32_t atStart = WriteConnectionsAt(composed, first.from, connections);
        const uint32_t atEnd = WriteConnectionsAt(composed, last.to, connections);

        enum : uint32_t { TellsCounts = 1, IsElsewhere = 3 };
        ByteWriter to;
        to.Write<uint32_t>(position).WriteCompact(list);
        // Five bits are there for the count at the end, so it must stay below 32. With 2 at the
        // start and 1 at the end this is 1 | 1 << 1 | 2 << 6 = 131.
        to.Write<uint16_t>(static_cast<uint16_t>(TellsCounts | atEnd << 1 | atStart << 6));
        to.Write<uint16_t>(static_cast<uint16_t>(GetRoadAttributes(m_region, composed.links[0]) & ~4));
        to.WriteCompact(static_cast<uint32_t>(length) << 2 | IsElsewhere);
        // Compact numbers differ in length, so zeros fill the record up to the fixed size that the
        // offsets count on.
        to.bytes.resize(SampleMap::ComposedLink::kRecordSize);
        return to.bytes;
    }

    uint32_t WriteConnectionsAt(const SampleMap::ComposedLink& composed, int32_t junction, ByteWriter& to) const {
        std::vector<uint32_t> values;
        for (const int32_t link : GetMotorways(m_region, junction)) {
            const SampleMap::ComposedLink& other = m_map.composed[m_map.composedOfLink[link]];
            // Compares addresses, so the caller has to pass the element of m_map.composed itself
            // and not a copy.
            if (&other != &composed) values.push_back(other.record << 4 | GetTileStep(composed.tile, other.tile));
        }
        std::sort(values.begin(), values.end());
        // A composed link that touches the junction with two of its links would otherwise be told
        // twice.
        values.erase(std::unique(values.begin(), values.end()), values.end());
        uint32_t before = 0;
        for (const uint32_t value : values) {
            // Sorted values are written as differences: 16, 37 and 40 become 16, 21 and 3.
            to.WriteCompact(value - before);
            before = value;
        }
        return static_cast<uint32_t>(values.size());
    }

    SampleMap& m_map;
    const SampleRegion& m_region;
};

}  // namespace

bool HasComposedLink(const SampleLink& link) {
    return link.roadClass == SampleLink::Motorway && link.way == SampleLink::Forward;
}

// From junction to junction, but no further than the tile of their level.
void FindComposedLinks(SampleMap& map) {
    const SampleRegion& region = map.region;
    map.composed.clear();
    map.composedOfLink.assign(region.links.size(), -1);
    std::map<TTileId, uint32_t> counts;
    const auto getTile = [&](int32_t link) { return map.GetTileOfLink(region.links[link]).GetAncestor(kLevel); };
    // The one that a link follows, or is followed by, without any other way.
    const auto getNeighbour = [&](int32_t link, bool next) {
        const int32_t junction = next ? region.links[link].to : region.links[link].from;
        const std::vector<int32_t> links = GetMotorways(region, junction);
        // With a third motorway here the way forks or merges, and the chain must end.
        if (links.size() != 2) return -1;
        const int32_t other = links[links[0] == link];
        const bool goesOn = (next ? region.links[other].from : region.links[other].to) == junction;
        // The other link is the same one when a link begins and ends at this junction.
        return other != link && goesOn && getTile(other) == getTile(link) ? other : -1;
    };
    for (size_t i = 0; i < region.links.size(); ++i) {
        if (!HasComposedLink(region.links[i]) || map.composedOfLink[i] >= 0) continue;
        auto link = static_cast<int32_t>(i);
        // Goes back to the first link of the chain. In a ring of A, B and C that starts from A, it
        // passes C and stops at B, since A comes before B; the chain is then B, C, A.
        for (int32_t before = link; before >= 0;) {
            link = before;
            before = getNeighbour(link, false);
            if (before == static_cast<int32_t>(i)) break;  // a ring
        }
        SampleMap::ComposedLink composed{getTile(link), 0, {}};
        composed.record = SampleMap::ComposedLink::kRecordSize * counts[composed.tile]++;
        // Links already taken end the loop, which is what stops it in a ring.
        for (; link >= 0 && map.composedOfLink[link] < 0; link = getNeighbour(link, true)) {
            map.composedOfLink[link] = static_cast<int32_t>(map.composed.size());
            composed.links.push_back(link);
        }
        map.composed.push_back(std::move(composed));
    }
}

void WriteComposedLinks(SampleMap& map) {
    ComposedWriter(map).Write();
}
