#include "Engine/Managers/Guidance/RouteDescription.h"

#include <cmath>

#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/MapRes/Route/TurnArrowMgr.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Log.h"
#include "SearchSys/src/Routing/PRRouting.h"

namespace {

vec2i ToPlace(const TTurnInfo& turn) {
    return vec2i(vec2d(turn.position.x, turn.position.z));
}

// The point of the route that is nearest to a place: the index of the link that begins there.
uint32_t FindNearestLinkPoint(std::span<const TLinkPathData> links, uint32_t from, const vec2i& place) {
    uint32_t nearest = from;
    for (uint32_t i = from; i < links.size(); ++i) {
        if (links[i].firstPoint.GetSquaredDistance(place) < links[nearest].firstPoint.GetSquaredDistance(place)) {
            nearest = i;
        }
    }
    return nearest;
}

}  // namespace

std::optional<TTurnInfo> CRouteDescription::FindTurn(const TRequest& request) const {
    const CRouteDrawingData* const drawing = m_scene.GetRoutes().GetRouteDrawing(request.routeId);
    return drawing ? drawing->GetRoutePathAdapter().GetTurnInfo(request.segment) : std::nullopt;
}

z48Api::EApiResult CRouteDescription::Check(const TRequest& request) const {
    const CRouteDrawingData* const drawing = m_scene.GetRoutes().GetRouteDrawing(request.routeId);
    if (drawing && drawing->GetRoutePathAdapter().IsComputing()) {
        Z48_LOG(Error, "ShowRouteDescOnMap failed!. Route(%i) is beeing updated", request.routeId);
        return z48Api::KNotRunning;
    }
    return Z48_LOG_UNLESS(FindTurn(request), "Getting info about turn arrow with entry ID = %d failed!",
                          request.segment)
               ? z48Api::KNoError
               : z48Api::KOutOfRange;
}

void CRouteDescription::ShowRouteDescOnMap(const TRequest& request) {
    CRouteDrawingData& drawing = *m_scene.GetRoutes().GetRouteDrawing(request.routeId);
    const TViewKey view = CSceneRoutes::GetViewKey(m_scene.GetView()->owner);
    const TTurnInfo turn = *FindTurn(request);
    drawing.SelectRoute(view);
    const std::optional<CTurnArrowMgr::TView> arrow =
        CTurnArrowMgr(m_scene.GetRoutes(), drawing).UpdateTurnArrow(request.segment, ETurnArrow::Description);

    TCameraAngles angles = m_scene.GetController()->GetCameraAngles();
    if (arrow && arrow->heading) angles.heading = *arrow->heading;
    TShown& shown = m_shown[view];
    const bool isFurther = shown.request.routeId == request.routeId && shown.request.segment < request.segment;
    shown = {.request = request,
             .turn = ToPlace(turn),
             .centre = {},
             .last = isFurther ? FindTurn(shown.request) : std::nullopt};
    shown.isPending = !IsMapThere(shown);
    MoveTo(shown, turn, ChooseAltitude(request, drawing, turn.isSkipped, angles.heading), angles);
    m_scene.RequestUpdate(SU_ALL);
}

float CRouteDescription::ChooseAltitude(const TRequest& request, CRouteDrawingData& drawing, bool isWaypoint,
                                        double heading) const {
    constexpr int32_t kFlatLevel = 110, kTiltedLevel = 112;
    constexpr float kLowest = 90;
    const CMapController& controller = *m_scene.GetController();
    const CRouteTurnArrow& arrow = *drawing.GetTurnArrow(ETurnArrow::Description);
    if (isWaypoint || (request.level < 0 && !arrow.HasPoints())) {
        return ZoomLevels::GetAltitude(controller.IsTopDown() ? kFlatLevel : kTiltedLevel);
    }
    if (request.level >= 0) return std::max(ZoomLevels::GetAltitude(request.level), kLowest);
    recti box = arrow.GetBox();
    const int32_t share = controller.IsTopDown() ? 1 : 2;
    box.Inflate(box.GetWidth() / share, box.GetHeight() / share);
    return std::max(controller.GetAltitudeForRotatedRect(box, static_cast<float>(heading)), kLowest);
}

void CRouteDescription::MoveTo(const TShown& shown, const TTurnInfo& turn, float altitude,
                               const TCameraAngles& angles) const {
    CMapController& controller = *m_scene.GetController();
    const TRequest& request = shown.request;
    if (request.mode != EMoveMode::Jump) {
        if (request.segment != 0 && FlyAlongRoute(shown, turn, altitude, angles)) return;
        const CRouteDrawingData& drawing = *m_scene.GetRoutes().GetRouteDrawing(request.routeId);
        controller.SetRectFlight(true, drawing.GetGeometry().GetBox(), request.pixel);
    }
    controller.CentreOnMapPoint(shown.turn, request.pixel, request.mode, altitude, angles);
}

// Where the view is on the route already, and the way there is worth it.
bool CRouteDescription::FlyAlongRoute(const TShown& shown, const TTurnInfo& turn, float altitude,
                                      const TCameraAngles& angles) const {
    constexpr int32_t kLongestExact = 3000, kLeastShare = 10;
    CMapController& controller = *m_scene.GetController();
    CRouteGeometry& route = m_scene.GetRoutes().GetRouteDrawing(shown.request.routeId)->GetGeometry();
    const std::span<const TLinkPathData> links = route.GetPathLinks();
    vec2i place;
    if (turn.link < 0 || turn.link >= std::ssize(links)) return false;
    if (!controller.GetCamera().TransformToWorld2D(shown.request.pixel, place)) return false;

    const auto to = static_cast<uint32_t>(turn.link);
    // The way may pass a place twice: the turn that was shown tells which time it is.
    constexpr int32_t kSamePlace = 24;
    const bool isAtLast = shown.last && shown.last->link > turn.link && shown.last->link < std::ssize(links) &&
                          controller.GetGroundDistance(place, ToPlace(*shown.last)) <= kSamePlace;
    const uint32_t from = isAtLast ? static_cast<uint32_t>(shown.last->link) : FindNearestLinkPoint(links, to, place);
    const int32_t straight = controller.GetGroundDistance(place, shown.turn);
    int64_t length = 0;
    for (uint32_t link = from; link > to; --link) length += links[link].distance;
    if (length * kLeastShare <= straight) return false;
    if (turn.isSkipped && controller.GetGroundDistance(place, links[from].firstPoint) >= straight) return false;

    z48std::vector<vec2i> points;
    if (length < kLongestExact) {
        route.GetRoutePoints(points, to + 1, from);
    } else {
        for (uint32_t link = from; link > to; --link) points.push_back(links[link].firstPoint);
    }
    z48std::vector<vec2d> way;
    way.reserve(points.size() + 2);
    way.emplace_back(place.x, place.y);
    for (const vec2i& point : points) way.emplace_back(point.x, point.y);
    if (way.back() != vec2d(shown.turn)) way.emplace_back(shown.turn.x, shown.turn.y);
    controller.SetRectFlight(true, route.GetBox(), shown.request.pixel);
    return controller.StartRouteFlyOver(way, static_cast<int32_t>(length), altitude, angles);
}

bool CRouteDescription::IsMapThere(const TShown& shown) const {
    const CRouteDrawingData* const drawing = m_scene.GetRoutes().GetRouteDrawing(shown.request.routeId);
    const std::optional<TTurnInfo> turn = FindTurn(shown.request);
    return drawing && turn && turn->link >= 0 && drawing->GetGeometry().IsTileThere(static_cast<uint32_t>(turn->link));
}

// --- While it is shown

void CRouteDescription::Update() {
    const TViewKey view = CSceneRoutes::GetViewKey(m_scene.GetView()->owner);
    const auto at = m_shown.find(view);
    if (at == m_shown.end()) return;
    CRouteDrawingData* const drawing = m_scene.GetRoutes().GetRouteDrawing(at->second.request.routeId);
    if (!drawing || at->second.request.segment < 0 || HasMoved(at->second)) {
        if (drawing) {
            drawing->SelectRoute(view);
            drawing->SetTurnArrowIndex(CRouteView::TArrow::kNone, ETurnArrow::Description);
        }
        m_shown.erase(at);
    } else if (at->second.isPending && !drawing->GetRoutePathAdapter().IsComputing() && IsMapThere(at->second)) {
        ShowRouteDescOnMap(TRequest(at->second.request));
    }
}

bool CRouteDescription::HasMoved(TShown& shown) const {
    constexpr int32_t kTremble = 2;
    const CMapController& controller = *m_scene.GetController();
    if (z48Platform::GetEdition().keepsDescribedTurn || controller.IsAnimationActive()) return false;
    const vec2i centre = controller.GetCentre();
    if (!shown.centre) shown.centre = centre;
    return std::abs(centre.x - shown.centre->x) > kTremble || std::abs(centre.y - shown.centre->y) > kTremble;
}

void CRouteDescription::OnSegmentsDropped(TViewKey view, std::optional<int32_t> count) {
    const auto at = m_shown.find(view);
    if (at == m_shown.end()) return;
    if (!count) {
        m_shown.erase(at);
    } else {
        at->second.request.segment -= *count;  // below 0 once it is passed: the next update lets go of it
    }
}
