/*
 * Keeps a smooth curve along the collected route and a position that moves on it. After a
 * collection, UpdateSpline computes the spline for the chain of the match, MatchOnSpline notes
 * where the fix lies and seeds the position if there is none, and GetEstimatedGPSPointOnSpline can
 * then move it. m_chain has a value exactly while m_isSplineValid is true, so methods that read
 * the chain test that flag or the chain itself first.
 */
#include "SearchSys/src/Navigation/Spline/RouteSplineProcessor.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/Geometry2D.h"
#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/PRRouting.h"

void CRouteSplineProcessor::Init(CRoutingEngine* engine, C3DFile* map) {
    m_engine = engine;
    m_map = map;
}

// A partial reset leaves the contexts, the spline's position and the waypoints, so the vehicle can
// go on from where it was. Marking the spline stale makes UpdateSpline compute it again even if
// the next match has the same chain number.
void CRouteSplineProcessor::Reset(bool full) {
    m_points.Clear();
    m_chain.reset();
    m_isSplineStale = true;
    m_isSplineValid = false;
    if (!full) return;
    ResetPositions();
    m_waypoints.clear();
    m_knowsWaypoints = false;
}

void CRouteSplineProcessor::ResetPositions() {
    m_contexts = {};
    m_spline.ClearPosition();
}

bool CRouteSplineProcessor::UpdateSpline(const TLinkMapMatchInfo& match) {
    if (m_points.IsEmpty()) {
        m_isSplineStale = false;
        return true;
    }
    const std::optional<CRoutePoints::TPlace> place = m_points.GetChainSegment(match);
    // After a failure m_chain is empty, so the next match tries again although the spline is no
    // longer marked stale.
    if (place && !m_isSplineStale && place->chain == m_chain) return true;
    m_isSplineStale = m_isSplineValid = false;
    m_chain.reset();
    if (!place) {
        Z48_LOG(Error, "UpdateSpline() ! GetChainSegment(mmi.nPathLinkID(%i)) failed!", match.pathLink);
        return false;
    }
    const std::span<const TRSPPoint> points = m_points.GetChainPts(place->chain);
    const vec2i &a = points[place->segment].position, &b = points[place->segment + 1].position;
    // One common end is enough, and in either order, as a street travelled in reverse has the ends
    // swapped.
    if (a != match.start && b != match.end && a != match.end && b != match.start) {
        Z48_LOG(Error, "UpdateSpline() ! nBufSegInx(%i) not found!", place->segment);
        return false;
    }
    if (!m_spline.ComputeSpline(points, m_map->GetDistances())) {
        Z48_LOG(Error, "UpdateSpline() ! ComputeSpline failed!");
        return false;
    }
    if (!m_spline.HasPosition()) m_contexts = {};
    m_chain = place->chain;
    ++m_splineState;
    m_isSplineValid = m_isSplineUpdated = true;
    return true;
}

bool CRouteSplineProcessor::MatchOnSpline(const TLinkMapMatchInfo& match, const vec2d& fix) {
    const std::optional<CRoutePoints::TPlace> place = m_points.GetChainSegment(match);
    if (!place) {
        Z48_LOG(Error, "MatchOnSpline() ! GetChainSegment(mmi.nPathLinkID(%i)) failed!", match.pathLink);
        return false;
    }
    const std::span<const TRSPPoint> points = m_points.GetChainPts(place->chain);
    // The x axis has a scale of its own, so the segment and the fix are scaled before projecting.
    // With a factor of 0.6, a segment from (0, 0) to (10, 10) and a fix at (10, 0) give 36 / 136,
    // about 0.26, instead of 0.5.
    const double xScale = m_map->GetDistances().GetLatitudeFactor();
    const auto scale = [xScale](const vec2d& point) { return vec2d(point.x * xScale, point.y); };
    const double fraction = z48PGeometry2D::GetProjectionParameter(
        scale(vec2d(points[place->segment].position)), scale(vec2d(points[place->segment + 1].position)), scale(fix));
    // Moved on only once the place is known, so a failed match changes neither context.
    m_contexts[Previous] = m_contexts[Current];
    m_contexts[Current] = {
        match.pathLink != TLinkMapMatchInfo::kNoPathLink, {place->segment, fraction}, match.projection};

    // Only a spline without a position is given one; later fixes leave it alone. A failure here is
    // logged but doesn't fail the match.
    if (!m_spline.HasPosition() && !m_spline.MatchPointOnSpline(m_contexts[Current].place)) {
        Z48_LOG(Warning, "MatchOnSpline() MatchPointOnSpline failed for current fix (%i,%.4f)!", place->segment,
                fraction);
    }
    return true;
}

double CRouteSplineProcessor::GetDistanceOnSpline(EContext context) const {
    return IsContextValid(context) ? m_spline.GetDistanceTo(m_contexts[context].place) : 0;
}

bool CRouteSplineProcessor::StoreSplinePositionContext() {
    const std::optional<CSmoothSpline::TSegmentPlace> place =
        m_isSplineValid ? m_spline.PositionToSegment() : std::nullopt;
    // Without a place the former estimate stays. The projection is left empty, so only the place
    // of this context means anything.
    if (place) m_contexts[Estimated] = {true, *place, {}};
    return place.has_value();
}

std::optional<CRouteSplineProcessor::TEstimate> CRouteSplineProcessor::GetEstimatedGPSPointOnSpline(double metres,
                                                                                                    bool update,
                                                                                                    bool allowOutside) {
    std::optional<CSmoothSpline::TPlace> place =
        update ? m_spline.Advance(metres) : m_spline.MoveOnSpline(metres, allowOutside);
    // If the move gives no place, the position as it stands is the answer.
    if (!place) place = m_spline.GetCurrentPoint();
    if (!place) return std::nullopt;
    const vec2d& origin = m_map->GetDistances().GetOrigin();
    // The spline's y runs opposite to the map's, hence the subtraction.
    const vec2d position(origin.x + place->point.x, origin.y - place->point.y);
    return TEstimate{position / kMapUnitsPerDegree, place->heading};
}

// Follows the chain from the projection until the metres are covered. Neither may a single bend
// reach 15 degrees, nor may small ones add up to a curve. A chain that ends too early gives false.
bool CRouteSplineProcessor::IsRouteStraightAhead(uint32_t metres) const {
    constexpr double kStraight = 0.9659258262890683;  // the cosine of 15 degrees
    const std::span<const TRSPPoint> points = m_chain ? m_points.GetChainPts(*m_chain) : std::span<const TRSPPoint>();
    const TMatchContext& match = m_contexts[Current];
    if (!match.isOnRoute || match.place.segment + 1 >= points.size()) return false;
    const CWGS84Utils& distances = m_map->GetDistances();
    const auto getWay = [&](size_t i) {
        const vec2d way(points[i].position - points[i - 1].position);
        return vec2d(way.x * distances.GetLatitudeFactor(), way.y);
    };

    size_t end = match.place.segment + 1;
    double length = distances.GetApproxDistM(match.projection, points[end].position);
    for (; metres > length && end + 1 < points.size(); ++end) {
        const vec2d way = getWay(end), next = getWay(end + 1);
        if (way.Dot(next) <= kStraight * way.GetLength() * next.GetLength()) return false;
        length += distances.GetApproxDistM(points[end].position, points[end + 1].position);
    }
    if (metres > length) return false;
    // Take stretches of 30, 50 and 40 metres and a distance of 100: the loop checks two bends, and
    // then the direct distance must exceed about 115.9 of the 120 metres along the route. This
    // finds a gentle curve whose bends are small one by one.
    return distances.GetApproxDistM(match.projection, points[end].position) > kStraight * length;
}

uint32_t CRouteSplineProcessor::GetChainCount(TChainType type) const {
    if (type == TChainType::eChainRoute) return m_points.GetChainCount();
    // The spline counts as a chain as soon as links are collected, even if it could not be
    // computed; GetChainPts then gives none.
    return type == TChainType::eChainSpline && m_points.GetChainCount() > 0 ? 1 : 0;
}

std::optional<CRouteSplineProcessor::TBuffPoints> CRouteSplineProcessor::GetChainPts(TChainType type, uint32_t chain) {
    if (type != TChainType::eChainRoute) {
        const bool isExported =
            m_isSplineValid &&
            m_spline.ExportSmoothGPSPoints(m_exported, 0, CSmoothSpline::kLastPoint, CSmoothSpline::kNoLimit);
        return isExported ? std::optional(ToDrawing()) : std::nullopt;
    }
    const std::span<const TRSPPoint> points = m_points.GetChainPts(chain);
    if (points.empty()) return std::nullopt;
    m_drawn.clear();
    for (const TRSPPoint& point : points) m_drawn.push_back(m_map->GetDistances().Flip(point.position));
    return m_drawn;
}

std::optional<CRouteSplineProcessor::TBuffPoints> CRouteSplineProcessor::GetSplinePts(
    uint32_t pathLink, const ISmootherVisualInfo::TReach& reach) {
    if (!m_isSplineValid) {
        Z48_LOG(Error, "GetSplinePts() ! No valid spline available!");
        return std::nullopt;
    }
    const std::optional<CRoutePoints::TRun> run = m_points.GetRun(pathLink, *m_chain);
    if (!run) {
        Z48_LOG(Error, "GetSplinePts() ! nPathID(%i) not found!", pathLink);
        return std::nullopt;
    }
    // The sign carries the end from which to count: 50 metres from the end become -50.
    const double limit = reach.fromEnd ? -reach.metres : reach.metres;
    if (!m_spline.ExportSmoothGPSPoints(m_exported, run->first, run->last, limit)) {
        Z48_LOG(Error, "GetSplinePts() ExportSmoothGPSPoints failed to get points between [%i,%i]! ", run->first,
                run->last);
        return std::nullopt;
    }
    return ToDrawing();
}

bool CRouteSplineProcessor::IsPathLinkInSplineChain(uint32_t pathLink) const {
    return m_isSplineValid && m_points.GetRun(pathLink, *m_chain).has_value();
}

CRouteSplineProcessor::TBuffPoints CRouteSplineProcessor::ToDrawing() {
    // Drawing takes steps of 1/32 map unit: with the origin at 1000, an x of 2.5 gives 32080 and a
    // y of 2.5 gives 31920.
    constexpr double kPerUnit = 32;
    const vec2d& origin = m_map->GetDistances().GetOrigin();
    m_drawn.clear();
    for (const vec2d& point : m_exported) {
        m_drawn.emplace_back(z48Round<int32_t>((point.x + origin.x) * kPerUnit),
                             z48Round<int32_t>((origin.y - point.y) * kPerUnit));
    }
    return m_drawn;
}
