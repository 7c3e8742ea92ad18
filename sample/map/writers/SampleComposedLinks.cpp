// The roads of the two top layers once more, as the net that a long route is searched in. A composed link leads from
// one junction for cars to the next, so that nobody enters it on the way, and stays within one tile of its level.
#include <algorithm>
#include <set>
#include <utility>

#include "sample/map/SampleMap.h"

namespace {

using ComposedLink = SampleMap::ComposedLink;

// A record is filled up to this size, so that its place does not depend on the numbers that others tell. Its manoeuvres
// come on top.
constexpr size_t kComposedRecordSize = 24;

// Those of its links that concern the net of composed ones. A link with a condition is composed of itself alone.
std::vector<SampleManoeuvre> GetComposedManoeuvres(const SampleMap& map, const ComposedLink& composed) {
    std::vector<SampleManoeuvre> manoeuvres;
    for (const int32_t link : composed.links) {
        for (const SampleManoeuvre& manoeuvre : GetManoeuvres(map, link)) {
            if (manoeuvre.otherLink >= 0 && !HasComposedLink(map.region.links[manoeuvre.otherLink])) continue;
            manoeuvres.push_back(manoeuvre);
        }
    }
    return manoeuvres;
}

int32_t GetEndOf(const SampleRegion& region, const ComposedLink& composed) {
    int32_t junction = region.links[composed.links[0]].from;
    for (const int32_t link : composed.links) junction = region.links[link].GetOtherEnd(junction);
    return junction;
}

class ComposedFinder {
public:
    explicit ComposedFinder(SampleMap& map) : m_map(map), m_region(map.region) {}

    void Find() {
        m_map.composed.clear();
        m_map.composedOfLink.assign(m_region.links.size(), -1);
        for (int32_t link = 0; link < std::ssize(m_region.links); ++link) {
            const SampleLink& road = m_region.links[link];
            if (HasComposedLink(road)) m_joined.insert(std::minmax(road.from, road.to));
        }
        // First from the links that none leads into; what is left lies in rings or runs against its neighbours.
        for (const bool anywhere : {false, true}) {
            for (int32_t link = 0; link < std::ssize(m_region.links); ++link) {
                if (!HasComposedLink(m_region.links[link]) || m_map.composedOfLink[link] >= 0) continue;
                if (anywhere || GetNext(link, m_region.links[link].from) < 0) Follow(link);
            }
        }
    }

private:
    TTileId GetTile(int32_t link) const {
        return m_map.GetTileOfLink(m_region.links[link])
            .GetAncestor(m_region.finestLevel - SampleMap::kComposedLevelsUp);
    }

    // The link that goes on from that end just as this one, when a car has no other; otherwise -1.
    int32_t GetNext(int32_t index, int32_t junction) const {
        std::vector<int32_t> others = m_region.junctions[junction].links;
        std::erase_if(others, [&](int32_t other) { return other == index || !m_region.links[other].IsForCars(); });
        if (others.size() != 1 || GetTile(others[0]) != GetTile(index)) return -1;
        const SampleLink &link = m_region.links[index], &next = m_region.links[others[0]];
        const auto leadsThere = [&](const SampleForbiddenTurn* turn) {
            return turn->fromLink == others[0] || turn->toLink == others[0];
        };
        constexpr uint16_t kWays = 3;
        const bool isAlike = (GetRoadAttributes(link, false) | kWays) == (GetRoadAttributes(next, false) | kWays) &&
                             link.LeadsTo(junction) == next.LeadsAwayFrom(junction) &&
                             link.LeadsAwayFrom(junction) == next.LeadsTo(junction);
        const bool isFree = link.conditions.empty() && next.conditions.empty() &&
                            std::ranges::none_of(m_map.turnsOfLinks[index], leadsThere);
        return isAlike && isFree ? others[0] : -1;
    }

    void Follow(int32_t link) {
        ComposedLink composed{GetTile(link), 0, {}};
        const int32_t start = m_region.links[link].from;
        for (int32_t end = start; link >= 0 && m_map.composedOfLink[link] < 0; link = GetNext(link, end)) {
            end = m_region.links[link].GetOtherEnd(end);
            // No two may meet at both ends, as with links.
            const bool isApart = end != start && m_joined.insert(std::minmax(start, end)).second;
            if (!composed.links.empty() && !isApart) break;
            m_map.composedOfLink[link] = static_cast<int32_t>(m_map.composed.size());
            composed.links.push_back(link);
        }
        uint32_t& size = m_sizes[composed.tile];
        composed.record = size;
        size +=
            static_cast<uint32_t>(kComposedRecordSize + WriteManoeuvres(GetComposedManoeuvres(m_map, composed)).size());
        m_map.limits.composedLinks = std::max(m_map.limits.composedLinks, composed.links.size());
        m_map.composed.push_back(std::move(composed));
    }

    SampleMap& m_map;
    const SampleRegion& m_region;
    std::set<std::pair<int32_t, int32_t>> m_joined;  // junctions between which a composed link may come to lie
    std::map<TTileId, uint32_t> m_sizes;             // of the records
};

class ComposedWriter {
public:
    explicit ComposedWriter(SampleMap& map) : m_map(map), m_region(map.region) {}

    void Write() {
        std::map<TTileId, std::vector<size_t>> tiles;
        for (size_t i = 0; i < m_map.composed.size(); ++i) tiles[m_map.composed[i].tile].push_back(i);
        ByteWriter to;
        for (const auto& [tile, links] : tiles) {
            // First which links each is made of, then their records, then their connections.
            const auto base = static_cast<uint32_t>(to.bytes.size());
            std::vector<uint32_t> lists;
            for (const size_t i : links) {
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
            m_map.composedHeaders[tile] = {tile, records, base, (kFieldSize - 1) | size << 2};
            to.WriteBytes(connections.bytes);
        }
        m_map.composedLinks = to.bytes;
    }

private:
    const ComposedLink& GetComposedOf(int32_t link) const { return m_map.composed[m_map.composedOfLink[link]]; }

    void WriteList(const ComposedLink& composed, ByteWriter& to) const {
        to.WriteCompact(static_cast<uint32_t>(composed.links.size()));
        for (const int32_t link : composed.links) {
            const SampleMap::LinkPlace& place = m_map.linkPlaces[link];
            constexpr uint32_t kInTile = (1 << SampleMap::kComposedLevelsUp) - 1;
            to.Write<uint8_t>(place.tile.GetColumn() & kInTile).Write<uint8_t>(place.tile.GetRow() & kInTile);
            to.WriteCompact(place.record);
        }
    }

    std::string MakeRecord(const ComposedLink& composed, uint32_t list, ByteWriter& connections) const {
        const SampleLink& first = m_region.links[composed.links.front()];
        uint32_t length = 0;
        for (const int32_t link : composed.links) length += GetRoadLength(m_region.links[link]);
        const auto position = static_cast<uint32_t>(connections.bytes.size());
        const uint32_t atStart = WriteConnectionsAt(composed, first.from, connections);
        const uint32_t atEnd = WriteConnectionsAt(composed, GetEndOf(m_region, composed), connections);
        const std::vector<SampleManoeuvre> manoeuvres = GetComposedManoeuvres(m_map, composed);
        for (const SampleManoeuvre& manoeuvre : manoeuvres) {
            const ComposedLink& other = manoeuvre.otherLink < 0 ? composed : GetComposedOf(manoeuvre.otherLink);
            connections.WriteCompact(GetManoeuvreTarget(manoeuvre, composed.tile, {other.tile, other.record}));
        }

        enum : uint32_t { TellsCounts = 1, IsElsewhere = 3 };
        ByteWriter to;
        to.Write<uint32_t>(position).WriteCompact(list);
        to.Write<uint16_t>(static_cast<uint16_t>(TellsCounts | atEnd << 1 | atStart << 6));
        to.Write<uint16_t>(GetRoadAttributes(first, !manoeuvres.empty()));
        to.WriteCompact(length << 2 | IsElsewhere).WriteBytes(WriteFerryValues(first));
        const std::string tail = WriteManoeuvres(manoeuvres);
        to.WriteBytes(tail).bytes.resize(kComposedRecordSize + tail.size());
        return to.bytes;
    }

    uint32_t WriteConnectionsAt(const ComposedLink& composed, int32_t junction, ByteWriter& to) const {
        std::set<uint32_t> values;
        for (const int32_t link : m_region.junctions[junction].links) {
            if (!HasComposedLink(m_region.links[link])) continue;
            const ComposedLink& other = GetComposedOf(link);
            if (&other != &composed) values.insert(other.record << 4 | GetTileStep(composed.tile, other.tile));
        }
        uint32_t before = 0;
        for (const uint32_t value : values) to.WriteCompact(value - std::exchange(before, value));
        return static_cast<uint32_t>(values.size());
    }

    SampleMap& m_map;
    const SampleRegion& m_region;
};

}  // namespace

bool HasComposedLink(const SampleLink& link) {
    return GetRoadLayer(link) <= 1;
}

void FindComposedLinks(SampleMap& map) {
    ComposedFinder(map).Find();
}

void WriteComposedLinks(SampleMap& map) {
    ComposedWriter(map).Write();
}
