#include "SearchSys/src/Navigation/RouteComparison.h"

namespace {

constexpr int32_t kNotableMetres = 1000, kNotableSeconds = 180, kMostAttempts = 5;
constexpr uint8_t kMainRoad = 3;  // faster ones have lower classes
constexpr int32_t kMostOnFastRoad = 100'000;

}  // namespace

void CRouteComparison::Restart(ERestart extent) {
    // Where the vehicle is found again, a new route may be asked for at once.
    if (Includes(extent, ERestart::Road)) m_isTakenUp = false;
    if (!Includes(extent, ERestart::Route)) return;
    m_best = m_least = kUnknown;
    m_attempts = 0;
    m_triesHarder = false;
}

// --- What is left of the way

// The whole route is as far as its last segment.
TNavInfo::TLeft CRouteComparison::GetWholeRoute() const {
    if (!m_partners.HasSegments()) return {};
    const TPathSegment& last = m_partners.GetSegments().back();
    return {static_cast<int32_t>(last.distanceFromStart), static_cast<int32_t>(last.timeFromStart)};
}

void CRouteComparison::KeepLeast(TLeft& least, const TLeft& left) {
    if (left.distance > 0) least.distance = std::min(least.distance, left.distance);
    if (left.time > 0) least.time = std::min(least.time, left.time);
}

void CRouteComparison::NoteProgress(const TLeft& left, bool isGuided) {
    KeepLeast(m_best, left);
    if (isGuided) m_least = left;
}

void CRouteComparison::NoteTotals() {
    if (m_best.distance == kUnset) m_best = GetWholeRoute();
    if (m_isTakenUp) return;
    KeepLeast(m_best, GetWholeRoute());
    KeepLeast(m_least, GetWholeRoute());
}

// Of a route that the vehicle is on, what it has driven is no part.
TNavInfo::TLeft CRouteComparison::GetLeft(const TRoutePosition& place) const {
    return place.isFollowed ? place.toDestination : GetWholeRoute();
}

std::optional<TNavInfo::TLeft> CRouteComparison::GetOldTotals() const {
    return m_best.distance == kUnset || m_best.time == kUnset ? std::nullopt : std::optional(m_best);
}

// --- The new route

CRouteComparison::EVerdict CRouteComparison::Compare(const TRoutePosition& place, const TTurn& turn) {
    const TLeft left = GetLeft(place);
    const bool isWelcome =
        std::exchange(m_triesHarder, false) || m_vehicle.GetFix().IsSimulated() || m_partners.IsWalking();
    const bool isDetour = turn.isPossible && IsDetour(left, place);
    if (!turn.isAwaited && (isDetour || (!isWelcome && IsWorse(left)))) ++m_attempts;

    EVerdict verdict = EVerdict::Better;
    if (m_attempts < kMostAttempts && isDetour) {
        verdict = EVerdict::Detour;
    } else if (isDetour || (!isWelcome && (m_attempts >= kMostAttempts || IsNoticeablyLonger(left)))) {
        // Once the whole way is calculated anew, nobody has to turn for it.
        verdict = EVerdict::Longer;
    }
    m_triesHarder = verdict != EVerdict::Better;
    return verdict;
}

bool CRouteComparison::IsWorse(const TLeft& left) const {
    const bool isFastest = m_partners.routing->GetRoute().result.routeType == TRouteChoices::Fastest;
    return isFastest ? m_best.time != kUnset && m_best.time < left.time
                     : m_best.distance != kUnset && m_best.distance < left.distance;
}

bool CRouteComparison::IsNoticeablyLonger(const TLeft& left) const {
    return (m_best.time != kUnset && left.time - m_best.time > kNotableSeconds) ||
           (m_best.distance != kUnset && left.distance - m_best.distance > kNotableMetres);
}

bool CRouteComparison::IsDetour(const TLeft& left, const TRoutePosition& place) const {
    constexpr int32_t kNearWaypoint = 200;
    constexpr uint8_t kLastFastClass = 3;
    TLeft slack{10'000, 600};
    if (m_vehicle.GetRoad().roadClass > kLastFastClass) slack = {3000, 180};
    if (place.toWaypoint.distance < kNearWaypoint) slack = {300, 18};
    const TRouteResult& result = m_partners.routing->GetRoute().result;
    if (result.routeType == TRouteChoices::Fastest && result.transportMode != TRouteChoices::Walking) {
        return m_least.time != kUnset && left.time - m_least.time > slack.time;
    }
    return m_least.distance != kUnset && left.distance - m_least.distance > slack.distance;
}

void CRouteComparison::OnRouteTaken() {
    m_least = GetWholeRoute();
    m_isTakenUp = true;
}

// --- The next calculation

int32_t CRouteComparison::ComputeRecalculationDistance(const TRoutePosition& place, bool turnsAround,
                                                       std::optional<int32_t> ofTraffic) {
    constexpr double kMetresPerSecond = 50 / kKmhPerMs;
    constexpr int32_t kSearchFactor = 10, kLengthFactor = 15;
    constexpr int32_t kLeast = 10'000, kWrongWay = 50'000;
    const TLeft left = GetLeft(place);
    int32_t radius = turnsAround ? 6000 : 2000;
    if (ofTraffic) {
        radius = *ofTraffic;
        m_triesHarder = true;
        ForgetLeast();
    } else if (!m_triesHarder) {
        return radius;
    } else {
        if (m_best.time != kUnset && left.time - m_best.time > kNotableSeconds) {
            radius = std::max(radius, z48Round<int32_t>((left.time - m_best.time) * kMetresPerSecond * kSearchFactor));
        }
        if (m_best.distance != kUnset && left.distance - m_best.distance > kNotableMetres) {
            radius = std::max(radius, z48Saturate<int32_t>(int64_t{left.distance - m_best.distance} * kLengthFactor));
        }
    }
    if (m_attempts < kMostAttempts) {
        radius = m_vehicle.GetMatch().alongRoute ? std::max(radius, kLeast) : kWrongWay;
        if (IsBeyondOldRoute(radius, place)) ForgetOldTotals();  // they are no measure for the new one
        return m_vehicle.GetRoad().roadClass < kMainRoad ? std::min(radius, kMostOnFastRoad) : radius;
    }
    Z48_LOG(Warning, "Warning: full route recalculation triggered");
    m_attempts = 0;
    ForgetLeast();
    return TRoutingInfo::kNoRadius;
}

// The search reaches farther than the road can be taken for, or past the next waypoint.
bool CRouteComparison::IsBeyondOldRoute(int32_t radius, const TRoutePosition& place) const {
    const uint8_t roadClass = m_vehicle.GetRoad().roadClass;
    const int32_t reach = roadClass < kMainRoad ? kMostOnFastRoad : roadClass == kMainRoad ? 20'000 : 0;
    return radius > reach || place.toWaypoint.distance < radius;
}
