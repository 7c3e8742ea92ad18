/*
 * Fills a link with points from the map, from a straight line between its ends or from the spline
 * of guidance, and answers questions about its shape. Each way of creating it ends in Take, which
 * resets the whole object and copies the points into the link's own buffer. CutForAnimation may
 * shorten them afterwards. Points are in map units, but those of a spline are in fine units, so
 * the readers look at the source first.
 */
#include "Engine/MapRes/Route/RouteLink.h"

#include <algorithm>

#include "Engine/QTMap/MapPainter.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/LocalProjection.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Polyline2D.h"

bool CRouteLink::Create(CRouteGeometry& route, uint32_t index, TUsedLine& line) {
    const std::span<const TLinkPathData> links = route.GetPathLinks();
    if (!Z48_LOG_UNLESS(index < links.size(), "CRouteLink::Create error - path link size %d < route link id %d",
                        static_cast<int32_t>(links.size()), index)) {
        return false;
    }
    constexpr char kBadCut[] = "Finding of attributes of a link which contains a waypoint failed!";
    if (!Z48_LOG_UNLESS(route.IsLinkCutValid(index), kBadCut)) return false;
    const std::optional<TRouteLinkPoints> road = route.LoadRouteLink_Offbrd(links[index]);
    if (!Z48_LOG_UNLESS(road, "Loading of the route link %d failed!", index)) return false;
    // No points means that the tile is not there yet: the straight line stands in for the road,
    // and the call still succeeds.
    if (road->points.empty()) {
        route.MakeStraightLine(index, line);
        return Take(links[index], line, ESource::MissingTile);
    }
    if (!Z48_LOG_UNLESS(route.CutToUsedLine(index, road->points, line), kBadCut)) return false;
    if (!Take(links[index], line, ESource::Map)) return false;
    // Take has reset every field, so this can only be set after it.
    m_isRestricted = road->isRestricted;
    return true;
}

bool CRouteLink::CreateStraight(const CRouteGeometry& route, uint32_t index, TUsedLine& line) {
    // The index is not tested here; it has to be below the number of path links.
    route.MakeStraightLine(index, line);
    return Take(route.GetPathLinks()[index], line, ESource::TooSmall);
}

bool CRouteLink::CreateFromSpline(const CRouteGeometry& route, uint32_t index, IRouteGuidance& guidance) {
    const std::span<const TLinkPathData> links = route.GetPathLinks();
    if (!Z48_LOG_UNLESS(index < links.size(), "CreateFromSpline error - path link size %d < route link id %d",
                        static_cast<int32_t>(links.size()), index)) {
        return false;
    }
    const std::optional<std::span<const vec2i>> points = guidance.GetSplinePts(index);
    return Z48_LOG_UNLESS(points, "CreateFromSpline error - GetSplinePoints failed for iRouteLinkID(%i)!", index) &&
           Take(links[index], *points, ESource::Spline);
}

bool CRouteLink::Take(const TLinkPathData& path, std::span<const vec2i> points, ESource source) {
    *this = {};
    const auto count = static_cast<uint32_t>(points.size());
    if (!Z48_LOG_UNLESS(m_link.SetMidVerticesBuffer(count), "SetMidVerticesBuffer failed(%i)!", count)) return false;
    std::ranges::copy(points, m_link.GetOwnPoints().begin());
    if (!Z48_LOG_UNLESS(m_link.Create(path.link.record, count),
                        "Creation of a new instance of the route link failed!")) {
        return false;
    }
    m_road = path.link;
    m_source = source;
    m_length = path.linkLength;
    m_roadClass = path.roadClass;
    m_speed = path.speed;
    m_isReversed = path.IsAgainstLink();
    // Without the flag the kind stays kNoRoadBlock from the reset.
    if (path.flags & TLinkPathData::RoadBlock) m_roadBlockKind = path.trafficClass;
    return true;
}

bool CRouteLink::Take(const TLinkPathData& path, const TUsedLine& line, ESource source) {
    if (!Take(path, line.points, source)) return false;
    m_entry = line.entry;
    m_exit = line.exit;
    m_firstSegment = line.firstSegment;
    return true;
}

void CRouteLink::CutForAnimation(const CRouteGeometry& route, uint32_t index, int32_t& metres) {
    // These links stay whole and take nothing from the metres.
    if (m_length <= 0 || m_source == ESource::Spline) return;
    const int32_t travelled = route.GetPathLinks()[index].distance;
    const bool hasWaypoint = route.GetLinkWaypointCut(index);
    // A link that a waypoint cuts is measured even if it would fit, because only a part of it is
    // used.
    if (travelled <= metres && !hasWaypoint) {
        metres -= travelled;
        return;
    }
    const std::span<vec2i> points = m_link.GetOwnPoints();
    int32_t sum = 0;
    for (size_t end = 1; end < points.size(); ++end) {
        const int32_t length = GetApproxDistanceM(points[end - 1], points[end]), left = metres - sum;
        sum += length;
        // With 50 metres left and segments of 30 and 40, the first is kept and leaves 20; the
        // second is longer, so its end moves to a share of 20 / 40, halfway. The metres end at 50
        // - 70 = -20. An exact fit at the last point is no cut.
        if (length < left || (length == left && end + 1 == points.size())) continue;
        const double share = length > 0 ? static_cast<double>(left) / length : 0;
        points[end] = points[end - 1] + vec2i(vec2d(points[end] - points[end - 1]) * share);
        m_link.Create(m_link.record, static_cast<uint32_t>(end + 1));
        // The link no longer reaches its exit; if that were kept, GetFinePoint would put the new
        // end there.
        m_exit.reset();
        m_isCutShort = true;
        break;
    }
    if (hasWaypoint && !m_isCutShort) m_length = sum;
    metres -= sum;
}

vec2i CRouteLink::GetFinePoint(size_t index, bool exactEnds) const {
    const std::span<const vec2i> points = GetPoints();
    if (m_source == ESource::Spline) return points[index];
    // Entry and exit are in fine units already and take the place of the rounded end points.
    if (exactEnds && index == 0 && m_entry) return *m_entry;
    if (exactEnds && index + 1 == points.size() && m_exit) return *m_exit;
    return points[index] * kFineUnits;
}

size_t CRouteLink::GetSegment(int32_t segmentOfRoad) const {
    // For five points the last segment is 3. If the used part starts at segment 2 of the road,
    // segment 3 of the road is number 1 along it, and number 2 when the route runs against the
    // link. Segments outside the used part go to its nearest end.
    const int64_t last = std::max<int64_t>(std::ssize(GetPoints()) - 2, 0);
    const int64_t along = std::clamp<int64_t>(int64_t{segmentOfRoad} - m_firstSegment, 0, last);
    return static_cast<size_t>(m_isReversed ? last - along : along);
}

vec2i CRouteLink::GetForwardVector(int32_t point, const vec2d& scale) const {
    const vec2i way = m_link.GetForwardVector(point);
    return {z48Round<int32_t>(way.x * scale.x), z48Round<int32_t>(way.y * scale.y)};
}

std::optional<double> CRouteLink::GetDistance(const vec2i& place, double limit, double longitudeScale) const {
    // The place becomes the origin, and longitudes shrink to the scale of latitudes, so one limit
    // holds in every direction.
    const double unit = m_source == ESource::Spline ? 1.0 / kFineUnits : 1;
    const auto fromPlace = [&](const vec2i& point) {
        return vec2d((point.x * unit - place.x) * longitudeScale, point.y * unit - place.y);
    };
    const z48PEnvelope<double> box(fromPlace(m_link.GetEnvelope().GetMin()), fromPlace(m_link.GetEnvelope().GetMax()));
    // The box is never farther away than the line in it, so this spares distant links the walk
    // over their points.
    if (box.GetDistance({}) > limit) return std::nullopt;

    const std::span<const vec2i> points = GetPoints();
    // With fewer than two points this stays infinite, and a finite limit then gives no distance.
    double nearest = std::numeric_limits<double>::infinity();
    for (size_t i = 1; i < points.size(); ++i) {
        const z48PGeometry2D::TChord segment(fromPlace(points[i - 1]), fromPlace(points[i]));
        nearest = std::min(nearest, segment.GetSquaredDistance({}));
    }
    if (nearest > limit * limit) return std::nullopt;
    return std::sqrt(nearest);
}

bool CRouteLink::HasOtherColor() const {
    constexpr uint8_t kPedestrianClass = 8;
    // Only Create learns of restrictions; straight lines and splines get the other colour by their
    // class alone.
    return m_roadClass == kPedestrianClass || m_isRestricted;
}

TRgba CRouteLink::GetRoadBlockColor(const CLayerMgr& layers) const {
    // Without the leading colons the name would mean this method, which hides the free function.
    return ::GetRoadBlockColor(layers, m_roadBlockKind);
}
