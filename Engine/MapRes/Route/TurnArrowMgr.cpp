/*
 * Builds the points of a turn arrow from the links around a manoeuvre and hands them to the arrow
 * in the drawing. The links are stored against the direction of travel: link - 1 is driven after
 * link, and link 0 comes last. UpdateTurnArrow finds the turn, GetTurnArrowPoints adds the cut
 * approach and AddExit the links behind the turn, down to the one on which the arrow ends.
 * GetStreetPoints fills the shared m_street anew for each link, so its content must be copied into
 * points before the next call.
 */
#include "Engine/MapRes/Route/TurnArrowMgr.h"

#include <algorithm>
#include <cmath>

#include "Engine/MapRes/Route/ArrowCut.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

constexpr int32_t kArrowMetres = 30;  // on each side of the manoeuvre

}  // namespace

std::optional<CTurnArrowMgr::TView> CTurnArrowMgr::UpdateTurnArrow(int32_t segment, ETurnArrow which) {
    CRouteTurnArrow* const arrow = m_drawing.GetTurnArrow(which);
    const CRoutePathAdapter& path = m_drawing.GetRoutePathAdapter();
    // An empty view is a valid answer that says there is nothing to do, while none says that
    // building failed.
    if (!arrow || segment >= std::ssize(path.GetPathSegments())) return TView();
    const std::optional<TTurnInfo> turn = path.GetTurnInfo(segment);
    if (!turn) return std::nullopt;
    if (turn->isSkipped) {
        arrow->Release();
        if (which == ETurnArrow::Next) return TView{.isWaypoint = true, .heading = {}};
        return TView{.isWaypoint = true, .heading = GetHeadingAtWaypoint(static_cast<uint32_t>(turn->link))};
    }
    // The index alone is not enough: an arrow that has lost its points is built again.
    if (segment == 0 || (m_drawing.GetTurnArrowIndex(which) == segment && arrow->HasPoints())) return TView();

    TView view;
    TPoints points;
    const bool isBuilt = GetTurnArrowPoints(segment, points, view.heading);
    if (points.size() > 1) arrow->Create(vec2i(vec2d(turn->position.x, turn->position.z)), points);
    // After a failure the stored index stays as it was, except for Description, where it becomes
    // kNone because a failed build leaves no points.
    if (isBuilt || which == ETurnArrow::Description) {
        m_drawing.SetTurnArrowIndex(points.size() > 1 ? segment : CRouteView::TArrow::kNone, which);
    }
    return isBuilt ? std::optional(view) : std::nullopt;
}

// The link of a segment is the first one behind its manoeuvre.
bool CTurnArrowMgr::GetTurnArrowPoints(int32_t segment, TPoints& points, std::optional<double>& heading) {
    const CPathSegmentArray& segments = m_drawing.GetRoutePathAdapter().GetPathSegments();
    const int32_t exit = segments[static_cast<size_t>(segment)].link;
    // The arrow needs a link on each side of the turn. Without one the points stay empty, which
    // counts as built but without an arrow.
    if (exit < 0 || exit + 1 >= std::ssize(GetLinks())) return true;
    const auto approach = static_cast<uint32_t>(exit + 1);
    if (!m_drawing.GetGeometry().IsLinkCutValid(approach)) return true;
    const EEnd end = AddEnd(approach, true, points);
    // No room before the turn means no arrow, yet no failure either; only Failed is passed on as
    // false.
    if (end != EEnd::Cut) return end == EEnd::TooShort;
    // The approach ends at the manoeuvre, so its last two points give the direction of arrival.
    // This must be read before AddExit appends more.
    heading = GetHeading(points[points.size() - 2], points.back());
    if (!AddExit(approach - 1, points)) {
        // Half an arrow must not reach the caller, who creates one from any two points.
        points.clear();
        return false;
    }
    // Neighbouring links share their joint, which would otherwise stand twice in the line.
    points.erase(std::unique(points.begin(), points.end()), points.end());
    return true;
}

bool CTurnArrowMgr::AddExit(uint32_t link, TPoints& points) {
    // GoesOnBehind refuses link 0, so the countdown can't wrap around.
    for (bool mayLeaveSegment = true; GoesOnBehind(link, mayLeaveSegment); --link) {
        if (!GetStreetPoints(link, false)) return false;
        points.insert(points.end(), m_street.begin(), m_street.end());
    }
    if (!m_drawing.GetGeometry().IsLinkCutValid(link)) {
        points.clear();
        return true;
    }
    const EEnd end = AddEnd(link, false, points);
    // AddEnd has added nothing here, so the line still ends at the joint before this link and is
    // shortened from there.
    if (end == EEnd::TooShort) TrimEnd(points);
    return end != EEnd::Failed;
}

// Whether the arrow takes all of the link and ends on a later one.
bool CTurnArrowMgr::GoesOnBehind(uint32_t link, bool& mayLeaveSegment) const {
    constexpr int32_t kShortSegment = 125;
    if (link == 0 || m_drawing.GetGeometry().GetLinkWaypointCut(link)) return false;
    const TLinkPathData &path = GetLinks()[link], &next = GetLinks()[link - 1];
    if (path.flags & TLinkPathData::InsideManoeuvre || path.linkLength < kArrowMetres) return true;
    // The exchange stands last, so the single permission is spent only on a link that needs it. Of
    // two links of 80 m that each change nextTurn, the first is taken whole and the arrow ends on
    // the second; a link of 20 m has passed above without spending it.
    return path.nextTurn != next.nextTurn && path.linkLength < kShortSegment && std::exchange(mayLeaveSegment, false);
}

CTurnArrowMgr::EEnd CTurnArrowMgr::AddEnd(uint32_t link, bool isBeforeTurn, TPoints& points) {
    constexpr int32_t kShortest = 10;
    if (!GetStreetPoints(link, isBeforeTurn)) return EEnd::Failed;
    const int32_t length = GetLinks()[link].linkLength;
    // The first and the last link of the route are driven only in part, so their full length can't
    // be relied on.
    const bool isAtWaypoint = link == 0 || link + 1 == GetLinks().size();
    const std::optional<int32_t> used = isAtWaypoint ? GetLengthAtWaypoint(link) : length;
    if (!Z48_LOG_UNLESS(used, "Getting of the match info failed!")) return EEnd::Failed;
    // This also keeps the division by length below from meeting zero.
    if (length < 1 || (isAtWaypoint && length < kShortest)) return EEnd::TooShort;

    const int32_t metres = std::min({isAtWaypoint ? std::max(*used, kShortest) : *used, length, kArrowMetres});
    // A link of 120 m gives 30 m and 25 percent. One of 20 m would give 100 and is held at 99, so
    // that the cut stays before its end. One of 20000 m gives 0.15, which rounds to 0, and so the
    // exact value is used.
    const double exact = 100.0 * metres / length, percent = std::min(std::round(exact), 99.0);
    const std::optional<TArrowCut> cut = getPointFromPercent(m_street, percent > 0 ? percent : exact, !isAtWaypoint);
    if (!cut) return EEnd::TooShort;

    // Keeps the points up to the end of the stretch that is cut. The cut replaces that last point,
    // which then follows as one point beyond the arrow, or as kNoPoint if both are the same. After
    // the reversal the approach reads beyond, cut, and so on to the manoeuvre.
    m_street.resize(cut->segment + 2);
    const vec2i beyond = std::exchange(m_street.back(), cut->point);
    m_street.push_back(beyond == cut->point ? CRouteTurnArrow::kNoPoint : beyond);
    if (isBeforeTurn) std::ranges::reverse(m_street);
    points.insert(points.end(), m_street.begin(), m_street.end());
    return EEnd::Cut;
}

// Half of what the route uses of it.
std::optional<int32_t> CTurnArrowMgr::GetLengthAtWaypoint(uint32_t link) const {
    const TLinkPathData& path = GetLinks()[link];
    // The last link is measured by its own distance. The first one, or the only one, is measured
    // from the match to the end towards which it is driven.
    if (link == 0 && GetLinks().size() > 1) return path.distance / 2;
    const std::optional<TWaypointMatchData> match = m_drawing.GetRoutePathAdapter().GetMatchInfo(path.waypoint);
    if (!match) return std::nullopt;
    return static_cast<int32_t>(path.IsAgainstLink() ? match->distanceToStart : match->distanceToEnd) / 2;
}

// Where there is no room for an end, the last stretch is left half.
void CTurnArrowMgr::TrimEnd(TPoints& points) {
    // Points crowded at the end are dropped first, so that the halved stretch keeps a usable
    // length. From (0, 0) and (100, 0) the line then ends at (50, 0).
    constexpr int32_t kTooClose = 19;
    while (points.size() > 1 && points.back().GetDistance(points[points.size() - 2]) <= kTooClose) points.pop_back();
    if (points.size() < 2) return points.clear();
    const vec2i before = points[points.size() - 2];
    points.back() = before + (points.back() - before) / 2;
}

bool CTurnArrowMgr::GetStreetPoints(uint32_t link, bool isBeforeTurn) {
    if (m_scene.IsFirstPerson()) {
        IRouteGuidance* const guidance = m_scene.GetGuidance();
        const bool hasSpline = guidance && guidance->IsPathLinkInSplineChain(link);
        const std::optional<std::span<const vec2i>> points = hasSpline ? guidance->GetSplinePts(link) : std::nullopt;
        // Without a spline there are no points to fall back on, and the arrow counts as failed.
        if (!points || points->size() < 2) return false;
        m_street.assign(points->begin(), points->end());
        if (isBeforeTurn) std::ranges::reverse(m_street);
        return true;
    }
    const std::optional<TRouteLinkPoints> road = m_drawing.GetGeometry().GetRouteLinkPoints(link);
    if (!Z48_LOG_UNLESS(road && road->points.size() > 1, "Pointer to points of the route link %d is NULL!", link)) {
        return false;
    }
    m_street.clear();
    for (const vec2i& point : road->points) m_street.push_back(point * kFineUnits);
    // The result must begin at the manoeuvre. Stored points of a link driven forwards run towards
    // the turn when they lie before it, so they are reversed; driven against the link they already
    // begin there. Behind the turn it is the other way round.
    if (GetLinks()[link].IsAgainstLink() != isBeforeTurn) std::ranges::reverse(m_street);
    return true;
}

std::optional<double> CTurnArrowMgr::GetHeading(const vec2i& from, const vec2i& to) const {
    const vec2d way(to - from);
    if (from == to) return std::nullopt;
    // Zero points along positive y and the angle grows towards positive x, so a way of (10, 0)
    // gives a quarter turn. The scale makes both axes comparable.
    return std::atan2(way.x * m_drawing.GetGeometry().GetLongitudeScale(), way.y);
}

// That of the stretch of road on which it lies.
std::optional<double> CTurnArrowMgr::GetHeadingAtWaypoint(uint32_t link) {
    CRouteGeometry& route = m_drawing.GetGeometry();
    if (!Z48_LOG_UNLESS(link < GetLinks().size(), "Index (%d) outside path link array (size %d)", link,
                        static_cast<int32_t>(GetLinks().size()))) {
        return std::nullopt;
    }
    const bool isBackward = GetLinks()[link].IsAgainstLink();
    const std::optional<TRouteLinkPoints> road = route.GetRouteLinkPoints(link);
    const TLinkWaypoints* const cut = route.GetLinkWaypointCut(link);
    if (!road || road->points.size() < 2 || !cut) return std::nullopt;
    const TLinkWaypoints::TCut &nearer = isBackward ? cut->start : cut->end,
                               &other = isBackward ? cut->end : cut->start;
    const auto last = static_cast<int32_t>(road->points.size()) - 2;
    // The segment indexes count in stored order. With neither cut set, the stretch at which the
    // drive enters the link is taken: the last one backwards, otherwise the first.
    const int32_t segment = nearer.IsSet() ? nearer.segment : other.IsSet() ? other.segment : isBackward ? last : 0;
    if (!Z48_LOG_UNLESS(segment >= 0 && segment <= last,
                        "Error when calculating points indexes for turn id %d - link %d", segment, link)) {
        return std::nullopt;
    }
    const auto from = static_cast<size_t>(segment);
    const std::optional<double> heading = GetHeading(road->points[from], road->points[from + 1]);
    // The stretch was measured in stored order, so driving backwards adds half a turn. The
    // remainder brings it back to between -pi and pi: pi / 2 becomes -pi / 2.
    return heading && isBackward ? std::optional(std::remainder(*heading + std::numbers::pi, 2 * std::numbers::pi))
                                 : heading;
}
