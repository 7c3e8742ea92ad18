// Cuts the links of a region into those that a map can hold.
#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "sample/map/region/RoadSteps.h"

namespace {

// With points where it crosses the edges of tiles, and none twice in a row.
std::vector<vec2i> AddTileEdges(const std::vector<vec2i>& line, const vec2i& corner) {
    constexpr int32_t kSize = SampleRegion::kTileSize;
    std::vector<vec2i> points = {line[0]};
    for (const vec2i& to : line) {
        const vec2i from = points.back(), way = to - from;
        std::map<double, vec2i> places = {{1.0, to}};  // by the part of the way
        for (int32_t vec2i::*axis : {&vec2i::x, &vec2i::y}) {
            const int32_t a = from.*axis - corner.*axis, b = to.*axis - corner.*axis;
            for (int32_t edge = std::min(a, b) / kSize + 1; edge * kSize < std::max(a, b); ++edge) {
                const double part = static_cast<double>(edge * kSize - a) / way.*axis;
                places[part] = from + vec2i(z48Round<int32_t>(way.x * part), z48Round<int32_t>(way.y * part));
            }
        }
        for (const auto& [part, place] : places) {
            if (place != points.back()) points.push_back(place);
        }
    }
    if (points.size() == 1) points.push_back(points[0]);
    return points;
}

// Those that stand between two shares of the link's length.
SampleHouses GetPartOfHouses(const SampleHouses& houses, double from, double to) {
    const int32_t step = houses.GetStep(), count = houses.GetCount();
    const int32_t begin = z48Round<int32_t>(from * count), end = z48Round<int32_t>(to * count);
    if (begin == end) return {};
    return {houses.first + begin * step, houses.first + (end - 1) * step, houses.mixed};
}

// Of a link with houses on one side only, a record takes even numbers to be on the right and others on the left.
bool HasHousesOnWrongSide(const SampleLink& link) {
    if (link.left.IsEmpty() == link.right.IsEmpty()) return false;
    const SampleHouses& houses = link.left.IsEmpty() ? link.right : link.left;
    return (!houses.mixed && houses.first % 2 == 0) == link.right.IsEmpty();
}

void TurnRound(SampleLink& link) {
    std::ranges::reverse(link.points);
    std::swap(link.from, link.to);
    std::swap(link.left, link.right);
    for (SampleHouses* houses : {&link.left, &link.right}) std::swap(houses->first, houses->last);
    if (link.way != SampleLink::Both) {
        link.way = link.way == SampleLink::Forward ? SampleLink::Backward : SampleLink::Forward;
    }
    for (auto& [kind, times] : link.conditions) {
        if (kind == SampleCondition::Closed) continue;
        kind = kind == SampleCondition::ForwardOnly ? SampleCondition::BackwardOnly : SampleCondition::ForwardOnly;
    }
}

class LinkCutter {
public:
    explicit LinkCutter(SampleRegion& region) : m_region(region), m_whole(std::exchange(region.links, {})) {}

    void Cut() {
        for (const SampleLink& link : m_whole) {
            m_firstParts.push_back(static_cast<int32_t>(m_region.links.size()));
            AddParts(link);
        }
        m_firstParts.push_back(static_cast<int32_t>(m_region.links.size()));
        MoveSigns();
        MoveForbiddenTurns();

        for (SampleJunction& junction : m_region.junctions) junction.links.clear();
        for (size_t i = 0; i < m_region.links.size(); ++i) {
            SampleLink& link = m_region.links[i];
            if (HasHousesOnWrongSide(link)) TurnRound(link);
            for (const int32_t end : {link.from, link.to}) {
                m_region.junctions[end].links.push_back(static_cast<int32_t>(i));
            }
        }
    }

private:
    void AddParts(const SampleLink& link) {
        std::vector<vec2i> points = AddTileEdges(link.points, m_region.area.GetMin());
        const std::set<size_t> ends = FindEnds(link, points);
        const double length = GetLengthInMetres(points);
        double passed = 0;  // the share of it
        size_t begin = 0;
        SampleLink part = link;
        part.signs.clear();
        part.to = link.from;
        for (const size_t end : ends) {
            const bool isLast = end + 1 == points.size();
            part.points.assign(points.data() + begin, points.data() + end + 1);
            part.from = part.to;
            part.to = isLast ? link.to : static_cast<int32_t>(m_region.junctions.size());
            if (!isLast) m_region.junctions.push_back({points[end]});
            const double reached = isLast ? 1 : passed + GetLengthInMetres(part.points) / length;
            part.left = GetPartOfHouses(link.left, passed, reached);
            part.right = GetPartOfHouses(link.right, passed, reached);
            m_region.links.push_back(part);
            passed = reached;
            begin = end;
        }
    }

    // The points at which its parts end. A line without a point to spare gets one.
    std::set<size_t> FindEnds(const SampleLink& link, std::vector<vec2i>& points) {
        std::set<size_t> ends = {points.size() - 1};
        for (size_t i = 1; i < points.size(); ++i) {
            const vec2i inArea = points[i] - m_region.area.GetMin();
            if (inArea.x % SampleRegion::kTileSize == 0 || inArea.y % SampleRegion::kTileSize == 0) ends.insert(i);
        }
        if (link.from == link.to) {
            // A ring of three.
            for (const size_t third : {1, 2}) {
                if (ends.size() < 3) ends.insert(std::max<size_t>(third * (points.size() - 1) / 3, 1));
            }
        } else if (ends.size() == 1 && !m_joined.insert(std::minmax(link.from, link.to)).second) {
            if (points.size() == 2) points.insert(points.begin() + 1, points[0] + (points[1] - points[0]) / 2);
            ends = {points.size() / 2, points.size() - 1};
        }
        return ends;
    }

    // Where one comes from the first of the whole links to the second.
    int32_t FindJunction(int32_t from, int32_t to) const {
        return m_whole[to].Touches(m_whole[from].to) ? m_whole[from].to : m_whole[from].from;
    }
    // Both ends of a ring are there: one comes by its last part and leaves by its first.
    int32_t GetPartTo(int32_t link, int32_t junction) const {
        return m_whole[link].to == junction ? m_firstParts[link + 1] - 1 : m_firstParts[link];
    }
    int32_t GetPartFrom(int32_t link, int32_t junction) const {
        return m_whole[link].from == junction ? m_firstParts[link] : m_firstParts[link + 1] - 1;
    }

    void MoveSigns() {
        for (int32_t link = 0; link < static_cast<int32_t>(m_whole.size()); ++link) {
            for (SampleSign sign : m_whole[link].signs) {
                const int32_t junction = sign.fromLink < 0 ? m_whole[link].from : FindJunction(sign.fromLink, link);
                if (sign.fromLink >= 0) sign.fromLink = GetPartTo(sign.fromLink, junction);
                m_region.links[GetPartFrom(link, junction)].signs.push_back(std::move(sign));
            }
        }
    }

    void MoveForbiddenTurns() {
        for (SampleForbiddenTurn& turn : m_region.forbiddenTurns) {
            if (turn.junction < 0) turn.junction = FindJunction(turn.fromLink, turn.toLink);
            turn.fromLink = GetPartTo(turn.fromLink, turn.junction);
            turn.toLink = GetPartFrom(turn.toLink, turn.junction);
        }
    }

    SampleRegion& m_region;
    const std::vector<SampleLink> m_whole;
    std::vector<int32_t> m_firstParts;               // by whole link, and the end of the last one's
    std::set<std::pair<int32_t, int32_t>> m_joined;  // junctions with one link between them
};

}  // namespace

void CutLinks(SampleRegion& region) {
    LinkCutter(region).Cut();
}
