/*
 * Adds up penalties and bonuses for one candidate piece of road, so that candidates can be
 * compared by a single number. GetMatchScore starts with the distance, adds what speaks against
 * the road itself, such as its direction or class, and then what follows from the route and from
 * the last match. CMatchOffsets keeps the last five offsets between fix and road, and a candidate
 * at an unusual offset pays for it. Scoring changes neither the situation nor the offsets, so the
 * candidates of a fix may be scored in any order.
 */
#include "SearchSys/src/Navigation/Matching/MatchScore.h"

#include <algorithm>
#include <cmath>

#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Common/imc_WGS84Utils.h"
#include "SearchSys/src/Navigation/Matching/FixMotion.h"
#include "SearchSys/src/Routing/Turns/Road.h"

namespace {

// How many links of the route lie between two others. Those that a vehicle passes from one fix to the next don't count.
int32_t CountLinksBetween(uint32_t a, uint32_t b, const TMatchSituation& now) {
    // The two numbers must differ, or the unsigned length of the span below would wrap.
    // GetRouteScore sees to that.
    constexpr uint32_t kMany = 20;
    const auto [low, high] = std::minmax(a, b);
    // Beyond 20 links, or where the path can't be read that far, links are counted without regard
    // to their lengths, and 19 at most.
    if (high - low > kMany || high >= now.path.size()) return static_cast<int32_t>(std::min(high - low, kMany)) - 1;
    const auto between = now.path.subspan(low + 1, high - low - 1);
    return static_cast<int32_t>(
        std::ranges::count_if(between, [&](const TLinkPathData& link) { return link.distance >= now.GetReach(); }));
}

// The route is to be followed link by link. Being thrown back is worse than getting on.
int32_t GetRouteScore(const TLinkMapMatchInfo& match, const TMatchSituation& now) {
    constexpr int32_t kAgainstRoute = 40, kPerLink = 20;
    const uint32_t link = match.pathLink, previous = now.previous.pathLink;
    if (link == TLinkMapMatchInfo::kNoPathLink) return 0;
    const int32_t score = match.alongRoute ? 0 : kAgainstRoute;
    if (previous == TLinkMapMatchInfo::kNoPathLink || link == previous) return score;
    // Numbers fall towards the destination, so a greater one lies behind and costs one link more.
    // The next link ahead adds 0, the one just passed 20.
    return score + kPerLink * (CountLinksBetween(link, previous, now) + (link > previous ? 1 : 0));
}

bool SharesEnd(const TLinkMapMatchInfo& a, const TLinkMapMatchInfo& b) {
    return a.start == b.start || a.start == b.end || a.end == b.start || a.end == b.end;
}

bool AlmostMeets(const TLinkMapMatchInfo& a, const TLinkMapMatchInfo& b, const CWGS84Utils& distances) {
    constexpr int32_t kGap = 20;
    const auto isNear = [&](const vec2i& p, const vec2i& q) { return distances.GetApproxDistM(p, q) < kGap; };
    return isNear(a.start, b.start) || isNear(a.start, b.end) || isNear(a.end, b.start) || isNear(a.end, b.end);
}

// Whether the route leads there from the last match, and so near that there may have been no fix between. Its links are
// numbered from the destination.
bool IsNextOfRoute(const TLinkMapMatchInfo& match, const TMatchSituation& now) {
    const uint32_t link = match.pathLink, previous = now.previous.pathLink;
    if (link >= previous || previous >= now.path.size()) return false;
    int32_t metres = 0;
    for (uint32_t i = link + 1; i < previous && metres < now.GetReach(); ++i) metres += now.path[i].distance;
    return metres < now.GetReach();
}

// Vehicles stay on their road.
int32_t GetContinuityScore(const TLinkMapMatchInfo& match, const TMatchSituation& now, const CWGS84Utils& distances) {
    constexpr int32_t kBonus = 30, kBonusWhenFast = 20, kNearRoad = 50;
    constexpr double kSameDirection = 22.5;
    if (!now.previous.link.IsValid() || now.isWalking) return 0;
    const int32_t bonus = now.isFast ? kBonusWhenFast : kBonus;
    if (SharesEnd(match, now.previous)) return -bonus;
    if (match.link == now.previous.link) {
        const int32_t segments = std::abs(match.segment - now.previous.segment);
        const int32_t usual = (now.isFast ? 5 : 3) * now.fixSeconds;
        // A jump along the same road costs more the farther it goes. The division is one of
        // integers: with one second between fixes and no high speed, 3 segments give 0 and 9 give
        // 2 * 30 = 60.
        return segments < usual ? -bonus : segments / (4 * now.fixSeconds) * bonus;
    }
    if (IsNextOfRoute(match, now)) return -bonus;
    const bool goesOn = !now.isFast && now.GetTurn(match) < kSameDirection && match.distance < kNearRoad &&
                        AlmostMeets(match, now.previous, distances);
    return goesOn ? -kBonus : 0;
}

}  // namespace

void CMatchOffsets::Add(const vec2i& offset) {
    m_offsets.Push(vec2d(offset));
    // Until five offsets are there, mean and deviation are not computed, and IsExpected lets
    // everything pass.
    if (!m_offsets.IsFull()) return;
    vec2d sum, squares;
    for (const vec2d& other : m_offsets.Get()) sum += other;
    m_mean = sum / static_cast<double>(kSize);
    for (const vec2d& other : m_offsets.Get()) {
        const vec2d way = other - m_mean;
        squares += vec2d(way.x * way.x, way.y * way.y);
    }
    m_deviation = {std::sqrt(squares.x / kSize), std::sqrt(squares.y / kSize)};
}

bool CMatchOffsets::IsExpected(const vec2i& offset) const {
    if (!m_offsets.IsFull()) return true;
    const vec2d way = vec2d(offset) - m_mean;
    // Both axes must fit. For x offsets of 4, 6, 4, 6 and 5 the mean is 5 and the deviation about
    // 0.89, so 6 is expected and 7 is not.
    return std::abs(way.x) < 2 * m_deviation.x && std::abs(way.y) < 2 * m_deviation.y;
}

int32_t TMatchSituation::GetReach() const {
    constexpr int32_t kMetresPerSecond = 25;
    return kMetresPerSecond * fixSeconds;
}

double TMatchSituation::GetTurn(const TLinkMapMatchInfo& match) const {
    return std::abs(FoldHeading(heading - match.heading));
}

std::optional<int32_t> GetMatchScore(const TLinkMapMatchInfo& match, const TMatchSituation& now,
                                     const CMatchOffsets& offsets, const CWGS84Utils& distances) {
    constexpr double kBackwards = 167.5, kTurnUnit = 12;
    constexpr uint8_t kLastFastClass = 3;
    constexpr int32_t kSlowRoad = 20, kFootpath = 40;
    int32_t score = match.distance;
    if (!offsets.IsExpected(match.projection - now.place)) score += match.distance / 2;
    if (now.isMoving) {
        const double turn = now.GetTurn(match);
        // Rules the road out altogether, even when the heading is not good enough to be judged
        // below.
        if (turn > kBackwards) return std::nullopt;
        // Grows with the square, so a slight bend hardly matters: 24 degrees cost 4, 60 cost 25.
        if (now.judgesHeading) score += z48Round<int32_t>(turn / kTurnUnit * (turn / kTurnUnit));
    }
    if (now.isFast && match.roadClass > kLastFastClass) score += kSlowRoad;
    const bool isOnRoute = match.pathLink != TLinkMapMatchInfo::kNoPathLink;
    if (!isOnRoute && now.isBoundToRoute) return std::nullopt;
    // One runs beside many a street, and no car is on it.
    if (!isOnRoute && !now.isWalking && match.roadClass == kPathClass) score += kFootpath;
    return score + GetRouteScore(match, now) + GetContinuityScore(match, now, distances);
}
