// Which route does guidance have, and what do the core and the drawn routes ask of it?
#include "Engine/Managers/Guidance/NavigationSys.h"

#include <new>

#include "Engine/Api/Prompt.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/Route/TurnArrowMgr.h"
#include "Platform/Core/Log.h"
#include "SearchSys/src/Navigation/Matching/SmootherVisualInfo.h"
#include "SearchSys/src/Navigation/PromptSounds.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Traffic/Tmc.h"

CNavigationSys::CNavigationSys(CSceneMgr& scene, std::unique_ptr<IGpsAndNav> core, z48Api::Audio::IPrompt& prompt)
    : m_scene(scene),
      m_drive(scene.GetDrive()),
      m_map(scene.GetMaps().GetOpenMaps()),
      m_trafficMap(scene.GetMaps().GetOpenMaps()),
      m_pGpsAndNav(std::move(core)),
      m_prompt(prompt),
      m_description(scene) {
    scene.GetMaps().GetOpenMaps().AddObserver(*this);
}

CNavigationSys::~CNavigationSys() {
    m_scene.GetMaps().GetOpenMaps().RemoveObserver(*this);
    m_drive.SetGuided(false);
    m_drive.SetRoute({});
    m_scene.GetRoutes().SetGuidance(nullptr);
    m_scene.GetExtensions().SetVehicle(nullptr);
}

bool CNavigationSys::Init() {
    m_gpsRoutingEngine = CRoutingEngine::Create();
    m_gpsRoutingEngine->Init(nullptr, nullptr, nullptr, CRoutingEngine::kNoMap);
    m_gpsRoutingEngine->SetRoutePreferences(&m_gpsRoutePreferences, &m_scene.GetEngine().GetCommonSettings());
    if (!InitCore()) return false;
    if (CTmc* const traffic = m_pGpsAndNav->GetTraffic()) traffic->SetObserver(m_scene.GetExtensions().GetRoadBlocks());
    m_statistics.Start();
    m_scene.GetRoutes().SetGuidance(this);
    m_scene.GetExtensions().SetVehicle(this);
    return true;
}

bool CNavigationSys::InitCore() {
    CQTMapMgr* const map = m_scene.GetMaps().GetOpenMaps().GetMap(m_map.GetId());
    return Z48_LOG_UNLESS(m_pGpsAndNav->Init({.reader = map,
                                              .strings = &m_scene.GetStringResources(),
                                              .guidance = this,
                                              .engine = m_gpsRoutingEngine.get(),
                                              .prompt = &m_prompt}),
                          "CNavigationSys: m_pGpsAndNav initialization failed! ");
}

// The core lets go of the old map before that may close.
bool CNavigationSys::InitGpsAndNav(uint32_t mapId) {
    if (m_map.GetId() == mapId && m_pGpsAndNav->GetMapId() == mapId) return true;
    LeaveMap();
    return m_map.Open(mapId) && InitCore();
}

void CNavigationSys::OnMapClosing(uint32_t mapId) {
    if (CTmc* const traffic = m_pGpsAndNav->GetTraffic();
        traffic && traffic->GetMapId() == static_cast<int32_t>(mapId)) {
        m_pGpsAndNav->InitTraffic(nullptr, &m_scene.GetStringResources());
        m_trafficMap.Release();
    }
    if (m_pGpsAndNav->GetMapId() == mapId) LeaveMap();
}

void CNavigationSys::LeaveMap() {
    m_pGpsAndNav->Init({.strings = &m_scene.GetStringResources(), .guidance = this, .prompt = &m_prompt});
    m_map.Release();
    m_checkedPlace.reset();
}

// --- The route

void CNavigationSys::SetRoutingObj(CRoutingEngine* engine, uint32_t routeId, uint32_t mapId) {
    m_drive.SetRoute(engine ? CDrive::TRoute{routeId, mapId, engine} : CDrive::TRoute());
    if (engine) {
        m_statistics.Reset();
        m_instruction.Reset();
    }
    m_wishes.bind = true;
    TakeUpWishes();
    Z48_LOG(Error, "CNavigationSys::SetRoutingObj - route index %d, route draw data pointer %p",
            static_cast<int32_t>(routeId), static_cast<void*>(GetCurrentRouteDrawing()));
}

void CNavigationSys::ActivateNavigation(bool active) {
    m_prompt.SetNavigationListener(active && m_keeper ? m_keeper->GetListener() : nullptr);
    m_drive.SetGuided(active);
    m_statistics.Reset();
    m_wishes.stop = true;
    TakeUpWishes();
}

// Whoever hears that the old route is gone may have new ones. They are taken up behind it.
void CNavigationSys::TakeUpWishes() {
    if (m_isCoreAtWork) return;
    const auto work = MarkCoreAtWork();
    try {
        do {
            Fulfil(m_wishes.stop, [this] { m_pGpsAndNav->SetFollowingRoute(false); });
            Fulfil(m_wishes.bind, [this] { BindCore(); });
            Fulfil(m_wishes.reset, [this] { m_pGpsAndNav->Reset(false); });
            Fulfil(m_wishes.hold, [this] { m_pGpsAndNav->ResetSmoothing(true, false); });
        } while (m_wishes.IsAny());
        if (m_drive.IsGuided() && !m_pGpsAndNav->IsFollowingRoute()) m_pGpsAndNav->SetFollowingRoute(true);
    } catch (const std::bad_alloc&) {
        // The next frame tries again. The caller goes on: a drive that ends by halves would keep a deleted route.
    }
}

// A wish for which there was no memory stands.
template <class Step>
void CNavigationSys::Fulfil(bool& wish, Step step) {
    if (!std::exchange(wish, false)) return;
    bool isDone = false;
    const z48PScopeExit keep([&] { wish |= !isDone; });
    step();
    isDone = true;
}

void CNavigationSys::BindCore() {
    const CDrive::TRoute& route = m_drive.GetRoute();
    if (route.engine) {
        Z48_LOG_UNLESS(InitGpsAndNav(route.mapId), "Error initialising gps and nav with map id %d", route.mapId);
    }
    m_pGpsAndNav->SetRoutingEngine(route.engine ? route.engine : m_gpsRoutingEngine.get());
}

void CNavigationSys::TellNoRoute() {
    if (m_drive.IsGuided()) PlaySounds(&m_prompt, Sound::kNoRoute);
}

void CNavigationSys::RefreshGuidance() {
    m_pGpsAndNav->ResetAnnouncement();
    if (!m_isCoreAtWork && IsRouteComplete()) {
        LetCoreWork([](IGpsAndNav& core) { core.AnnounceGuidance(); });
    }
}

// --- What the core asks, and tells

bool CNavigationSys::ComputeRoute(TRouteCalcMode mode, bool) {
    if (m_wishes.bind || m_wishes.stop) return false;  // it is the core's last look at the old route
    if (m_keeper && m_drive.HasRoute()) return m_keeper->ComputeRoute(m_drive.GetRoute().id, mode);
    Z48_LOG(Error, "CNavigationSys::ComputeRoute - route calculation failed because navigation route index is not set");
    return false;
}

void CNavigationSys::WaypointReached(int32_t remaining) {
    if (m_wishes.bind || m_wishes.stop) return;  // somebody has ended that drive, and may have begun another one
    if (m_keeper && m_drive.HasRoute()) m_keeper->WaypointReached(remaining);
}

void CNavigationSys::NotifyTunnelEntered() {
    if (IAlarmMonitors* const monitors = GetAlarmMonitors()) monitors->NotifyTunnelEntered();
}

void CNavigationSys::NotifyTunnelLeft() {
    if (IAlarmMonitors* const monitors = GetAlarmMonitors()) monitors->NotifyTunnelLeft();
}

IAlarmMonitors* CNavigationSys::GetAlarmMonitors() const {
    IEngineServices* const services = m_scene.GetEngine().GetOwner().GetServices();
    return services ? &services->GetAlarmMonitors() : nullptr;
}

bool CNavigationSys::GetMapServiceOption() const {
    return m_scene.GetViewOwner() && m_scene.GetViewOwner()->IsAutoZoomOn();
}

bool CNavigationSys::Is3DView() const {
    return m_scene.GetView() && m_scene.GetView()->isFirstPerson;
}

bool CNavigationSys::IsInHand() const {
    return m_scene.GetViewOwner() && CVehicleOnMap::TurnsWithCompass(*m_scene.GetViewOwner());
}

std::optional<double> CNavigationSys::GetGpsValue() const {
    return m_scene.GetEngine().GetGpsSys().GetCurrentCourse();
}

std::optional<vec2i> CNavigationSys::GetLastValidPosition() const {
    return m_scene.GetEngine().GetGpsSys().GetLastKnownPosition();
}

// --- What the drawn routes ask

CRouteDrawingData* CNavigationSys::GetCurrentRouteDrawing() const {
    return m_scene.GetRoutes().GetRouteDrawing(m_drive.GetRoute().id);
}

bool CNavigationSys::HasUsableFix(bool strict) const {
    return !m_pGpsAndNav->IsPositionUnknown() && !(strict && m_pGpsAndNav->IsNoRoad());
}

std::optional<uint32_t> CNavigationSys::GetCurrentLinkIndex() const {
    const int32_t link = m_pGpsAndNav->GetPathLink();
    return link == INT32_MAX ? std::nullopt : std::optional(static_cast<uint32_t>(link));
}

std::optional<CNavigationSys::TMatch> CNavigationSys::GetMatchedLinkVertex() const {
    const TLinkMapMatchInfo* const match = m_pGpsAndNav->GetMatchedLink();
    if (!match || match->pathLink == INT32_MAX) return std::nullopt;
    return TMatch{match->pathLink, match->segment};
}

vec2i CNavigationSys::GetVehiclePosition() const {
    return vec2i(m_scene.GetVehicle().GetArrow().GetPosition().value_or(vec2d()));
}

int32_t CNavigationSys::GetAlarmLookAhead() const {
    const IAlarmMonitors* const monitors = GetAlarmMonitors();
    return monitors ? monitors->GetLookAhead() : 0;
}

uint32_t CNavigationSys::GetSplineState() const {
    const ISmootherVisualInfo* const info = m_pGpsAndNav->GetSmootherVisualInfo();
    return info ? info->GetSplineState() : 0;
}

bool CNavigationSys::IsPathLinkInSplineChain(uint32_t link) const {
    const ISmootherVisualInfo* const info = m_pGpsAndNav->GetSmootherVisualInfo();
    return info && info->IsPathLinkInSplineChain(link);
}

std::optional<std::span<const vec2i>> CNavigationSys::GetSplinePts(uint32_t link) {
    ISmootherVisualInfo* const info = m_pGpsAndNav->GetSmootherVisualInfo();
    return info ? info->GetSplinePts(link, {}) : std::nullopt;
}

void CNavigationSys::UpdateTurnArrow(CRouteDrawingData& drawing, ETurnArrow arrow, int32_t segment) {
    CTurnArrowMgr(m_scene.GetRoutes(), drawing).UpdateTurnArrow(segment, arrow);
}

void CNavigationSys::OnSegmentsDropped(TViewKey view, std::optional<int32_t> count) {
    m_description.OnSegmentsDropped(view, count);
}
