/*
 * Answers questions about a route and its legs. A route object holds only a reference, a service
 * with an id, and looks the route up again at each call, so what it tells depends on what the
 * service has at that moment. GetSegments makes the legs, each with that reference, its index and
 * a copy of the leg's data; name and box come from the copy, while points and instructions are
 * looked up by the index.
 */
#include "Engine/ApiImpl/Route/RouteImpl.h"

#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"

using namespace z48Api;

namespace z48ApiImpl {

// --- The route

// The old one goes last: it may be the same, and whoever hears of its end may look at this object.
void CRouteImpl::Bind(TRouteRef route) {
    if (route.service) route.service->AddRouteRef(route.id, true);
    // From here on the parameter holds the old reference. Binding the same route again thus adds
    // one reference before it drops one, and the route never goes without.
    std::swap(route, m_route);
    if (route.service) route.service->AddRouteRef(route.id, false);
}

// Null without a service, so callers have to check.
CRouteDrawingData* CRouteImpl::GetDrawing() const {
    return m_route.service ? m_route.service->GetRouteDrawing(m_route.id) : nullptr;
}

void CRouteImpl::GetName(IString& name) const {
    ThrowIfOutOfMemory(name.Assign(CStringImpl(CRouteQueries(m_route).GetRouteSummaryText())));
}

void CRouteImpl::GetBoundingBox(IRectangleGeographicArea& box) const {
    // Without a drawing the box stays as the caller gave it.
    if (const CRouteDrawingData* drawing = GetDrawing()) SetMapBounds(box, drawing->GetGeometry().GetBox());
}

uint32_t CRouteImpl::GetRouteType() const {
    const TRouteInstance* route = CRouteQueries(m_route).GetInstance();
    // 0 also stands for a route that isn't there.
    return route ? route->preferences.GetRouteType() : 0;
}

uint32_t CRouteImpl::GetTransportMode() const {
    const TRouteInstance* route = CRouteQueries(m_route).GetInstance();
    return route ? route->preferences.GetTransportMode() : 0;
}

EApiResult CRouteImpl::GetWaypoints(ILandmarkList& waypoints) const {
    // Cleared before any check, so that a failure doesn't leave the places of another route.
    waypoints.Clear();
    if (!m_route.service) return KNotAllowed;
    return CatchOutOfMemory([&] { return CRouteQueries(m_route).GetRouteWaypoints(waypoints); });
}

EApiResult CRouteImpl::GetWaypoints(ILandmarkList*& waypoints) const {
    const EApiResult code = Make<CLandmarkList>(waypoints);
    // If the filling fails, the new list still stays with the caller, who has to release it.
    return code ? code : GetWaypoints(*waypoints);
}

EApiResult CRouteImpl::GetSegments(IList<IRouteSegment>& segments) const {
    segments.Clear();
    if (!m_route.service) return KNotAllowed;
    const CRouteQueries route(m_route);
    if (!route.GetInstance()) return KNotFound;
    // The route is known but has no first path segment yet, which is told apart from an unknown
    // one.
    if (!route.GetPathSegment(0)) return KInUse;
    return CatchOutOfMemory([&] {
        // Legs are counted from 0 until FindLeg has none: with two legs, 0 and 1 are added and 2
        // ends the loop. If an Add fails, the legs before it stay in the list.
        for (int32_t index = 0; const auto leg = route.FindLeg(index); ++index) {
            if (const EApiResult code = segments.Add(CRouteSegmentImpl(m_route, index, route.GetRouteLeg(*leg)))) {
                return code;
            }
        }
        return KNoError;
    });
}

// --- A leg

void CRouteSegmentImpl::GetName(IString& name) const {
    ThrowIfOutOfMemory(name.Assign(m_leg.name.c_str(), m_leg.name.GetLength()));
}

void CRouteSegmentImpl::GetBoundingBox(IRectangleGeographicArea& box) const {
    if (m_index >= 0) {
        SetMapBounds(box, m_leg.box);
    } else {
        // A negative index means no leg; the box is then overwritten with a default one, not left
        // as it was.
        box.Assign(CRectangleGeographicArea());
    }
}

int32_t CRouteSegmentImpl::GetFirstInstruction() const {
    const std::optional<CRouteQueries::TLegRange> leg = CRouteQueries(m_route).FindLeg(m_index);
    return leg ? leg->first : -1;
}

EApiResult CRouteSegmentImpl::GetPoints(IList<ICoordinates>& points) const {
    const CRouteQueries route(m_route);
    const std::optional<CRouteQueries::TLegRange> leg = route.FindLeg(m_index);
    if (!leg) return KNotFound;
    return CatchOutOfMemory([&] {
        // The points are added after whatever the list holds already, each turned from map units
        // into degrees.
        for (const vec2i& point : route.GetRouteShape(*leg)) {
            if (const EApiResult code = points.Add(Vec2iToGeoCoordinates(point))) return code;
        }
        return KNoError;
    });
}

EApiResult CRouteSegmentImpl::GetInstructions(IList<IRouteInstruction>& instructions) const {
    const std::optional<CRouteQueries::TLegRange> leg = CRouteQueries(m_route).FindLeg(m_index);
    if (!leg) return KNotFound;
    // The last index belongs to the leg: from 3 to 5 gives three instructions.
    for (int32_t index = leg->first; index <= leg->last; ++index) {
        if (const EApiResult code = instructions.Add(CRouteInstructionImpl(m_route, index))) return code;
    }
    return KNoError;
}

EApiResult CRouteSegmentImpl::GetWaypoints(ILandmarkList*& waypoints) const {
    const EApiResult code = Make<CLandmarkList>(waypoints);
    // The caller gets an empty list together with the error, and has to release it.
    return code ? code : KNotSupported;
}

}  // namespace z48ApiImpl
