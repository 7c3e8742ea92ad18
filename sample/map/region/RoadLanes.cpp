// The arrows on the lanes before a junction. Who turns left takes the left lane and who turns right the right one; a
// slip road gets a lane of its own.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "sample/map/region/RoadSteps.h"

namespace {

// firstLane to lastLane, both included, are counted from 0 at the left. lastLane may be one past
// the link's own lanes, for a lane that opens at the junction.
struct LaneTarget {
    int32_t link = -1;
    uint16_t arrow = 0;
    size_t firstLane = 0;
    size_t lastLane = 0;
};

vec2d GetWayOutOf(const SampleLink& link, int32_t junction) {
    const std::vector<vec2i>& points = link.points;
    return link.from == junction ? GetWayInMetres(points[0], points[1])
                                 : GetWayInMetres(points.back(), points[points.size() - 2]);
}

// A turn that is forbidden only at certain times does not count, so its arrow stays.
bool IsAlwaysForbidden(const SampleRegion& region, int32_t from, int32_t to) {
    return std::ranges::any_of(region.forbiddenTurns, [&](const SampleForbiddenTurn& turn) {
        return turn.fromLink == from && turn.toLink == to && !turn.times;
    });
}

// The angle is positive to the left: going north (0, 1) with a way out to the west (-1, 0) gives
// 90, so Left on lane 0. laneCount must not be 0, or last wraps round.
LaneTarget FindLanes(const SampleRegion& region, int32_t from, int32_t junction, int32_t to) {
    constexpr double kStraight = 25, kHalf = 55;  // degrees
    const SampleLink &link = region.links[from], &next = region.links[to];
    const size_t last = link.laneCount - 1u;
    if (next.slipRoad && link.carriageway) return {to, SampleLanes::HalfRight, last + 1, last + 1};
    const vec2d in = GetWayOutOf(link, junction) * -1.0, out = GetWayOutOf(next, junction);
    const double left = std::atan2(in.Cross(out), in.Dot(out)) * 180 / std::numbers::pi;
    if (std::abs(left) < kStraight) return {to, SampleLanes::Straight, 0, last};
    if (left > 0) return {to, left < kHalf ? SampleLanes::HalfLeft : SampleLanes::Left, 0, 0};
    return {to, -left < kHalf ? SampleLanes::HalfRight : SampleLanes::Right, last, last};
}

void AddLanesBefore(SampleRegion& region, int32_t index, int32_t junction) {
    SampleLink& link = region.links[index];
    std::vector<LaneTarget> targets;
    for (const int32_t next : region.junctions[junction].links) {
        if (next == index || !region.links[next].LeadsAwayFrom(junction)) continue;
        targets.push_back(FindLanes(region, index, junction, next));
    }
    // Counted before the forbidden turns drop out: where one of two ways is barred, the arrow for
    // the other is still wanted.
    if (targets.size() < 2) return;
    std::erase_if(targets, [&](const LaneTarget& target) { return IsAlwaysForbidden(region, index, target.link); });

    std::vector<uint16_t> arrows(link.laneCount);
    for (const LaneTarget& target : targets) {
        // Two lanes with a way straight on and a slip road become three: Straight, Straight, and
        // OpensOnTheRight with HalfRight.
        arrows.resize(std::max(arrows.size(), target.lastLane + 1), SampleLanes::OpensOnTheRight);
        for (size_t lane = target.firstLane; lane <= target.lastLane; ++lane) arrows[lane] |= target.arrow;
    }
    // Needs a pass of its own: each target gets a copy of the finished arrows and marks only its
    // own lanes there.
    for (const LaneTarget& target : targets) {
        std::vector<uint16_t>& lanes = link.lanes.emplace_back(SampleLanes{target.link, arrows}).lanes;
        for (size_t lane = target.firstLane; lane <= target.lastLane; ++lane) lanes[lane] |= SampleLanes::LeadsThere;
    }
}

}  // namespace

void AssignLanes(SampleRegion& region) {
    for (size_t i = 0; i < region.links.size(); ++i) {
        SampleLink& link = region.links[i];
        // An entry is added for each target, so a second run would double them without this.
        link.lanes.clear();
        for (const int32_t junction : {link.from, link.to}) {
            if (link.laneCount > 0 && link.LeadsTo(junction)) AddLanesBefore(region, static_cast<int32_t>(i), junction);
        }
    }
}
