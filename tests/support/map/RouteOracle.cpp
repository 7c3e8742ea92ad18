/*
 * Prices a region's links and the turns between them once, in the constructor, and then answers
 * from those tables. Rate has to be done with all links before ListTurns starts, as turns depend
 * on open directions and lengths. Both searches and the pricing of the engine's own route add up
 * the same parts, namely turns, whole links, and the share of each waypoint's link from GetEnds,
 * so their results may be compared.
 */
#include "tests/support/map/RouteOracle.h"

#include <cmath>
#include <queue>
#include <set>

namespace {

// A quarter of the range, so that costs can be added to it without overflow and the sum still
// counts as unreached.
constexpr int64_t kUnreached = INT64_MAX / 4;

using Reached = std::pair<int64_t, int32_t>;  // cost and state
using ReachedQueue = std::priority_queue<Reached, std::vector<Reached>, std::greater<>>;

bool HoldsAt(const SampleTimes& times, const z48PSystemTime& now) {
    return times.Holds(now.dayOfWeek, 60 * now.hour + now.minute);
}

// Local roads, those of layer 3, use the table as it is, except that class 4 takes the 30 of class
// 5. Others stop at class 6 and get 10 more from class 5 on, so class 9 gives 30.
float GetDrivingSpeed(const SampleLink& link) {
    static constexpr float kSpeeds[] = {135, 90, 75, 60, 45, 30, 20, 8, 5, 5, 20, 30};
    uint32_t speedClass = GetRoadAttributes(link, false) >> 12;
    const bool isLocal = GetRoadLayer(link) == 3;
    if (!isLocal) speedClass = std::min(speedClass, 6u);
    if (isLocal && speedClass == 4) speedClass = 5;
    return kSpeeds[speedClass] + (!isLocal && speedClass >= 5 ? 10.f : 0.f);
}

std::optional<int64_t> IfReached(int64_t cost) {
    return cost < kUnreached ? std::optional(cost) : std::nullopt;
}

}  // namespace

RouteOracle::RouteOracle(const TestRoute& route)
    : m_route(route), m_region(route.files.region), m_now(GetLocalTimeAfterSeconds(0)) {
    for (const SampleLink& link : m_region.links) m_links.push_back(Rate(link));
    ListTurns();
    for (std::vector<int64_t>& costs : m_costs) costs.assign(2 * m_links.size(), kUnreached);
}

RouteOracle::Link RouteOracle::Rate(const SampleLink& link) const {
    const z48Api::IRoutePreferences& choices = m_route.choices;
    const bool walks = choices.GetTransportMode() == z48Api::IRoutePreferences::Walking;
    Link rated;
    rated.isOpen = walks ? link.roadClass != SampleLink::Motorway : link.IsForCars() && link.throughTraffic;
    SampleLink::EWay way = walks ? SampleLink::Both : link.way;
    for (const SampleCondition& condition : link.conditions) {
        if (walks || !HoldsAt(condition.times, m_now)) continue;
        if (condition.kind == SampleCondition::Closed) rated.isOpen = false;
        if (condition.kind == SampleCondition::ForwardOnly) way = SampleLink::Forward;
        if (condition.kind == SampleCondition::BackwardOnly) way = SampleLink::Backward;
    }
    rated.allows[0] = rated.isOpen && way != SampleLink::Backward;
    rated.allows[1] = rated.isOpen && way != SampleLink::Forward;

    const bool isAvoided = (choices.GetAvoidMotorways() && link.roadClass == SampleLink::Motorway) ||
                           (choices.GetAvoidTollRoads() && link.toll) ||
                           (choices.GetAvoidFerries() && link.roadClass >= SampleLink::Ferry);
    const bool isShortest = choices.GetRouteType() == z48Api::IRoutePreferences::Shortest;
    // An avoided link stays open, to be used where the way round costs more. A length of 200 then
    // costs 200000, as much as 18000 at speed 90.
    rated.factor = isAvoided ? 1000 : isShortest ? 1 : 1000 / (walks ? 5 : GetDrivingSpeed(link));
    rated.length = static_cast<int32_t>(GetRoadLength(link));
    rated.cost = static_cast<int32_t>(std::lround(static_cast<float>(rated.length) * rated.factor));
    return rated;
}

int32_t RouteOracle::GetTurnCost(int32_t left, int32_t entered, int32_t junction) const {
    if (m_route.choices.GetRouteType() != z48Api::IRoutePreferences::Fastest) return 0;
    const SampleLink &from = m_region.links[left], &to = m_region.links[entered];
    const int32_t boarding = to.roadClass >= SampleLink::Ferry && from.roadClass < SampleLink::Ferry ? 240000 : 0;
    if (m_route.choices.GetTransportMode() == z48Api::IRoutePreferences::Walking) return boarding;

    int32_t others = 0, notLesser = 0;
    for (const int32_t link : m_region.junctions[junction].links) {
        if (link == left || link == entered) continue;
        ++others;
        notLesser += GetRoadLayer(m_region.links[link]) <= GetRoadLayer(from);
    }
    const auto isCrossing = [&](int32_t at) { return m_region.junctions[at].links.size() > 2; };
    const int32_t step = GetRoadLayer(to) - GetRoadLayer(from);
    int32_t seconds = 0;
    // The first case that fits wins. With two others, a step to a lower layer number gives 4 and
    // to a higher one 20. On the same layer it is 10, or 2 if the entered link is a short one
    // between two crossings.
    if (left == entered) {
        seconds = 20;
    } else if (others > 0 && step != 0) {
        seconds = (step < 0 ? 2 : 10) * std::min(others, 2);
    } else if (others > 1) {
        seconds = m_links[entered].length < 30 && isCrossing(to.from) && isCrossing(to.to) ? 2 : 10;
    } else if (others == 1) {
        const bool isMinor = GetRoadAttributes(to, false) >> 12 == 4 && GetRoadLayer(from) > 1;
        seconds = notLesser == 1 ? 2 : isMinor;
    }
    // Links cost 1000 times length over speed, so with metres and km/h a second is worth 1000 /
    // 3.6. The 10 becomes 2778.
    return boarding + static_cast<int32_t>(std::lround(seconds * 1000 / 3.6));
}

// Puts the lists end to end. Sizes of 2, 0 and 3 give first as 0, 2, 2, 5, whose extra entry
// closes the last state. It adds to all without clearing it, so it is for one call.
void RouteOracle::Turns::Set(const std::vector<std::vector<Turn>>& lists) {
    first = {0};
    for (const std::vector<Turn>& list : lists) {
        all.insert(all.end(), list.begin(), list.end());
        first.push_back(static_cast<uint32_t>(all.size()));
    }
}

void RouteOracle::ListTurns() {
    std::set<std::pair<int32_t, int32_t>> forbidden;
    for (const SampleForbiddenTurn& turn : m_region.forbiddenTurns) {
        const bool drives = m_route.choices.GetTransportMode() != z48Api::IRoutePreferences::Walking;
        if (drives && (!turn.times || HoldsAt(*turn.times, m_now))) forbidden.emplace(turn.fromLink, turn.toLink);
    }
    const auto states = static_cast<int32_t>(2 * m_links.size());
    const auto isAllowed = [&](int32_t state) { return m_links[state / 2].allows[state % 2]; };
    const auto getGoal = [&](int32_t state) {
        return state % 2 ? m_region.links[state / 2].from : m_region.links[state / 2].to;
    };
    std::vector<std::vector<Turn>> onward(states), back(states);
    // Flipping the lowest bit turns a state round, so the goal of to ^ 1 is where to begins. Each
    // turn goes into both lists at one cost, which keeps the two searches in agreement.
    const auto add = [&](int32_t from, int32_t to) {
        if (!isAllowed(from) || !isAllowed(to) || getGoal(to ^ 1) != getGoal(from) ||
            forbidden.count({from / 2, to / 2}))
            return;
        const int32_t cost = GetTurnCost(from / 2, to / 2, getGoal(from));
        onward[from].push_back({to, cost});
        back[to].push_back({from, cost});
    };
    for (int32_t state = 0; state < states; ++state) {
        for (const int32_t link : m_region.junctions[getGoal(state)].links) {
            for (const int32_t next : {2 * link, 2 * link + 1}) {
                if (link != state / 2) add(state, next);
            }
        }
    }
    // One turns round where there is no way on, and where there is no other way to come.
    for (int32_t state = 0; state < states; ++state) {
        // Needs the finished lists of the loop above to know what is empty. add still asks for
        // both directions to be open, so a one-way dead end gets no turn.
        if (onward[state].empty() || back[state ^ 1].empty()) add(state, state ^ 1);
    }
    m_turns[0].Set(onward);
    m_turns[1].Set(back);
}

// Needs at least one open link, or it never returns.
int32_t RouteOracle::PickOpenLink(std::mt19937& random) const {
    while (true) {
        const auto link = static_cast<int32_t>(random() % m_links.size());
        if (IsOpen(link)) return link;
    }
}

std::vector<RouteOracle::Turn> RouteOracle::GetEnds(int32_t waypoint) const {
    const TWaypointMatchData& match = m_route.engine->GetWaypoints().GetWaypoint(waypoint)->match;
    const int32_t index = m_route.GetLinkIndex(match.link);
    const Link& link = m_links[index];
    std::vector<Turn> ends;
    for (const int32_t against : {0, 1}) {
        // The start pays for what lies ahead of it, the destination for what lies behind. With the
        // points that is distanceToEnd for waypoint 0 and distanceToStart for waypoint 1, and the
        // reverse against them.
        const double share = (waypoint == against ? match.distanceToEnd : match.distanceToStart) / match.linkLength;
        const auto cost = static_cast<int32_t>(std::lround(std::round(link.length * share) * link.factor));
        if (link.allows[against]) ends.push_back({2 * index + against, cost});
    }
    return ends;
}

// Such a way is taken whatever it costs.
std::optional<int64_t> RouteOracle::GetCostOnOneLink(int32_t state) const {
    const CSSWaypoints& waypoints = m_route.engine->GetWaypoints();
    const TWaypointMatchData &start = waypoints.GetWaypoint(0)->match, &end = waypoints.GetWaypoint(1)->match;
    // With 80 left to the link's end at the start and 30 at the destination, ahead is 50 with the
    // points and -50 against them.
    const double ahead = (start.distanceToEnd - end.distanceToEnd) * (state % 2 ? -1 : 1);
    return start.link == end.link && ahead >= 0 ? std::optional<int64_t>(0) : std::nullopt;
}

std::optional<int64_t> RouteOracle::GetLeastCostOnOneLink() const {
    for (const Turn& start : GetEnds(0)) {
        if (const std::optional<int64_t> cost = GetCostOnOneLink(start.state)) return cost;
    }
    return std::nullopt;
}

std::optional<int64_t> RouteOracle::FindLeastCost() const {
    if (const std::optional<int64_t> cost = GetLeastCostOnOneLink()) return cost;
    const std::vector<Turn> ends = GetEnds(1);
    std::vector<bool> isSettled(2 * m_links.size());
    ReachedQueue queue;
    for (const Turn& start : GetEnds(0)) queue.emplace(start.cost, start.state);
    int64_t best = kUnreached;
    // A queued cost covers its link to the far end. Once the least one is no lower than best,
    // nothing can improve.
    while (!queue.empty() && queue.top().first < best) {
        const auto [cost, state] = queue.top();
        queue.pop();
        if (isSettled[state]) continue;
        isSettled[state] = true;
        for (const Turn& turn : m_turns[0].Of(state)) {
            // The destination's link counts only for its share, so it is compared before the whole
            // link is queued. Settled states are compared too, as a way round may end on the link
            // where it began.
            for (const Turn& end : ends) {
                if (end.state == turn.state) best = std::min(best, cost + turn.cost + end.cost);
            }
            if (!isSettled[turn.state]) queue.emplace(cost + turn.cost + m_links[turn.state / 2].cost, turn.state);
        }
    }
    return IfReached(best);
}

std::optional<int64_t> RouteOracle::FindLeastCostBothWays(size_t& settled) {
    if (const std::optional<int64_t> cost = GetLeastCostOnOneLink()) return cost;
    ReachedQueue queues[2];
    std::vector<int32_t> touched;
    const auto reach = [&](int32_t side, int32_t state, int64_t cost) {
        if (cost >= m_costs[side][state]) return;
        m_costs[side][state] = cost;
        queues[side].emplace(cost, state);
        touched.push_back(state);
    };
    for (const int32_t side : {0, 1}) {
        for (const Turn& end : GetEnds(side)) reach(side, end.state, end.cost);
    }
    int64_t best = kUnreached;
    for (int32_t side = 0; !queues[0].empty() && !queues[1].empty(); side ^= 1) {
        // Any way not yet met costs at least these two together. An empty queue also ends the
        // loop, as that side has then been everywhere it can get, the other side's ends included.
        if (queues[0].top().first + queues[1].top().first >= best) break;
        const auto [cost, state] = queues[side].top();
        queues[side].pop();
        if (cost > m_costs[side][state]) continue;
        ++settled;
        for (const Turn& turn : m_turns[side].Of(state)) {
            // The other side's cost already holds the link of turn.state, so the halves meet at
            // the turn and no link counts twice.
            best = std::min(best, cost + turn.cost + m_costs[side ^ 1][turn.state]);
            reach(side, turn.state, cost + turn.cost + m_links[turn.state / 2].cost);
        }
    }
    // The next search needs all costs unreached, and resetting just the touched ones spares a pass
    // over the region.
    for (const int32_t state : touched) m_costs[0][state] = m_costs[1][state] = kUnreached;
    return IfReached(best);
}

std::optional<int64_t> RouteOracle::GetCostOfRoute() const {
    std::vector<int32_t> states;
    for (const TLinkPathData& link : m_route.engine->GetPathLinks()) {
        states.push_back(2 * m_route.GetLinkIndex(link.link) + link.IsAgainstLink());
    }
    // The path is listed from its destination, the states are wanted from the start.
    std::ranges::reverse(states);
    const std::vector<Turn> starts = GetEnds(0), ends = GetEnds(1);
    const auto start = std::ranges::find(starts, states.at(0), &Turn::state);
    const auto end = std::ranges::find(ends, states.back(), &Turn::state);
    if (states.size() < 2 || start == starts.end() || end == ends.end()) return std::nullopt;
    if (states.size() == 2 && states[0] == states[1]) return GetCostOnOneLink(states[0]);

    int64_t cost = start->cost + end->cost;
    for (size_t i = 1; i < states.size(); ++i) {
        const std::span<const Turn> turns = m_turns[0].Of(states[i - 1]);
        const auto turn = std::ranges::find(turns, states[i], &Turn::state);
        if (turn == turns.end()) return std::nullopt;
        // A way over A, B and C costs the start's share of A, the turn to B, all of B, the turn to
        // C and the end's share of C.
        cost += turn->cost + (i + 1 < states.size() ? m_links[states[i] / 2].cost : 0);
    }
    return cost;
}
