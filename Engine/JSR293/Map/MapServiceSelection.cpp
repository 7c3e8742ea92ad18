// What lies under the cursor of a map service, and the warnings that it shows over the map.
#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/JSR293/Map/PlacesAt.h"
#include "Engine/JSR293/Navigation/MapChoice.h"
#include "Engine/Managers/InfoTool/InfoToolMgr.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"

using namespace z48Api;
using z48ApiImpl::Make;

// --- The selection

EApiResult CMapService::GetCursorLandmarks(ILandmarkList& landmarks) {
    if (!IsAttached()) return KNotAttached;
    return landmarks.Assign(GetView().infoTool->GetSelection()) == KNoError ? KNoError : KOutOfMemory;
}

EApiResult CMapService::CreateCursorLandmarkList(ILandmarkList*& landmarks) {
    const EApiResult code = Make<z48ApiImpl::CLandmarkList>(landmarks);
    return code ? code : GetCursorLandmarks(*landmarks);
}

// A route that has been taken off the map since is not among them.
EApiResult CMapService::CreateCursorRouteList(IRouteList*& routes) {
    if (const EApiResult code = Make<z48ApiImpl::CRouteList>(routes)) return code;
    if (!IsAttached()) return KNotAttached;
    const z48ApiImpl::CRoutesCollection& shown = m_routes.GetCollection();
    for (const uint32_t id : GetView().infoTool->GetSelectedRoutes()) {
        for (int32_t i = 0; i < shown.GetCount(); ++i) {
            if (shown.GetRoute(i)->GetRouteId() != id) continue;
            if (routes->Add(*shown.GetRoute(i)) != KNoError) return KOutOfMemory;
            break;
        }
    }
    return KNoError;
}

EApiResult CMapService::GetCursorRouteInstruction(IRouteInstruction*& instruction, const IRoute& route) {
    using z48ApiImpl::CRouteInstructionImpl;
    if (const EApiResult code = Make<CRouteInstructionImpl>(instruction)) return code;
    if (!IsAttached()) return KNotAttached;
    const auto& asked = z48ApiImpl::CRouteImpl::From(route);
    const std::optional<CInfoToolMgr::TRoutePoint>& point = GetView().infoTool->GetRoutePoint();
    if (!point || point->routeId != asked.GetRouteId()) return KNotFound;
    static_cast<CRouteInstructionImpl&>(*instruction).Bind({asked.GetService(), asked.GetRouteId()}, point->segment);
    return KNoError;
}

int32_t CMapService::GetCursorSelectionRect(TRect& rect) {
    if (!IsAttached()) return -1;
    const TRenderStateSwitch active(*this);
    GetController().UpdateCamera();
    const recti box = GetView().infoTool->GetSelectionScreenRect();
    const recti turned(TransformPoint(box.GetMin(), true), TransformPoint(box.GetMax(), true));
    rect = {turned.minX, turned.minY, turned.GetWidth(), turned.GetHeight()};
    return rect.width;
}

// --- Marks

void CMapService::SetMarkedLandmarks(const ILandmarkList& landmarks, bool flag) {
    using TMode = CLandmarkMarks::TMode;
    if (!IsAttached()) return;
    GetView().infoTool->GetMarks().SetMarkedLandmarks(landmarks, flag ? TMode::Icon : TMode::Symbol);
    RequestUpdate(SU_LIGHT);
}

void CMapService::ClearMarkedLandmarks() {
    if (!IsAttached()) return;
    GetView().infoTool->GetMarks().ClearMarkedLandmarks();
    RequestUpdate(SU_LIGHT);
}

void CMapService::HighlightLandmark(const ILandmark* landmark) {
    if (!IsAttached() || (!landmark && !IsLandmarkHighlighted())) return;
    GetView().infoTool->GetMarks().SetHighlightedLandmark(landmark);
    RequestUpdate(SU_LIGHT);
}

void CMapService::ClearHighlightedLandmark() {
    HighlightLandmark(nullptr);
}

bool CMapService::IsLandmarkHighlighted() const {
    return IsAttached() && GetView().infoTool->GetMarks().IsHighlightActive();
}

// --- Places

EApiResult CMapService::GetPlacesAt(ILandmarkList*& places, const ICoordinates& position) try {
    places = nullptr;
    if (!IsAttached()) return KFailed;
    const TRenderStateSwitch active(*this);
    GetController().UpdateCamera();
    const EApiResult code = Make<z48ApiImpl::CLandmarkList>(places);
    return code ? code : FindPlacesAt(m_scene, z48ApiImpl::GeoCoordinatesToVec2i(position), *places);
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

void CMapService::AddPlacesAt(const vec2i& place, ILandmarkList& landmarks) {
    FindPlacesAt(m_scene, place, landmarks);
}

std::optional<uint32_t> CMapService::GetMapIdAt(const vec2i& place) const {
    return CMapChoice::GetMapIdAtPosition(*m_scene.GetMaps().GetList(), place, CMapChoice::kFarthest);
}

// --- Warnings

EApiResult CMapService::ShowCustomAlarm(const IIcon* icon, const IString& text, TRgba colour) {
    if (!IsAttached()) return KNotAttached;
    const EApiResult code = ShowAlarm(m_alarms.custom, z48ApiImpl::TextOf(text), colour);
    if (!code) m_alarms.custom.icon = icon ? icon->GetId() : IIcon::kNoId;
    return code;
}

EApiResult CMapService::ShowCustomAlarmAt(const TRect& rect, const IIcon* icon, const IString& text, TRgba colour) {
    const EApiResult code = ShowCustomAlarm(icon, text, colour);
    if (!code) PlaceAlarm(m_alarms.custom, rect);
    return code;
}

void CMapService::HideCustomAlarm() {
    HideAlarm(m_alarms.custom);
}

EApiResult CMapService::ShowSpeedAlarm(int32_t speed, TRgba colour) {
    if (!IsAttached()) return KNotAttached;
    z48PWText<12> text;
    text.Format(u"%d", speed);
    return ShowAlarm(m_alarms.speed, text, colour);
}

EApiResult CMapService::ShowSpeedAlarmAt(const TRect& rect, int32_t speed, TRgba colour) {
    const EApiResult code = ShowSpeedAlarm(speed, colour);
    if (!code) PlaceAlarm(m_alarms.speed, rect);
    return code;
}

void CMapService::HideSpeedAlarm() {
    HideAlarm(m_alarms.speed);
}

void CMapService::PlaceAlarm(TAlarmBox& alarm, const TRect& rect) {
    alarm.rect = TransformRectToScreen(rect);
    alarm.rect.Normalize();
}

EApiResult CMapService::ShowAlarm(TAlarmBox& alarm, z48PWTextRef text, TRgba colour) try {
    alarm.text = text;
    alarm.color = colour;
    alarm.isShown = true;
    if (IsRendering()) RequestUpdate(SU_LIGHT);
    return KNoError;
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

void CMapService::HideAlarm(TAlarmBox& alarm) {
    alarm.isShown = false;
    if (IsRendering()) RequestUpdate(SU_LIGHT);
}
