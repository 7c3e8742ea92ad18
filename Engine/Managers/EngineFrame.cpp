// What happens at a tick of the engine's timer?
#include <algorithm>
#include <new>
#include <utility>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Gps/GpsSys.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Paths.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Internet/TrafficCounter.h"
#include "Platform/Time/Chronometer.h"

namespace {

constexpr uint32_t kUpdatePeriodMs = 5;

}  // namespace

bool CEngine::StartAutoUpdateMode() {
    return m_updateTimer.IsRunning() ||
           Z48_LOG_UNLESS(m_updateTimer.StartRepeating(kUpdatePeriodMs), "Cannot start engine auto-update timer!");
}

void CEngine::StopAutoUpdateMode() {
    m_updateTimer.Stop();
}

void CEngine::SetUpdateLock(bool lock) {
    if (lock) {
        ++m_updateLocks;
    } else if (Z48_ASSERT(m_updateLocks > 0)) {
        --m_updateLocks;
    }
}

void CEngine::TimerEvent() {
    if (!m_owner.IsReady()) return;
    const z48EngineError& error = z48GetEngineError();
    if (error.StopsFrames()) {
        Z48_LOG(Error, "Error = %s", z48PAString(error.GetMessage()).c_str());
    } else {
        Z48_LOG_UNLESS(Update(true), "Engine update failed!");
    }
}

bool CEngine::Update(bool fromTimer) {
    if (!IsUpdateUnlocked()) return true;
    IEngineServices& services = *m_owner.GetServices();
    services.HoldNotices();
    const z48PScopeExit told([&services] { services.ReleaseNotices(); });
    try {
        RunFrame(fromTimer);
        return true;
    } catch (const std::bad_alloc&) {
        Z48_LOG(Error, "Frame drawing failed!");
        return false;
    }
}

void CEngine::RunFrame(bool fromTimer) {
    IEngineServices& services = *m_owner.GetServices();
    if (fromTimer) {
        services.RenderNextMapService();
        BeginPacing();
    }
    const bool isDue = !fromTimer || !m_pacer.IsSkipping();

    StepServer();
    z48PTrafficCounter::Instance()->Report();
    StepNavigation();

    CSceneView* view = m_scene->GetView();
    const bool mayDraw = isDue && view && (view->isStarted || view->owner.IsWatermarkVisible());
    RecoverFromRefusedMemory(mayDraw);
    const bool isViewUpToDate = mayDraw && UpdateView(*view, fromTimer);
    RefreshTraffic();
    if (mayDraw) AdvanceStartUp(*view);
    if (isDue) UpdateGps(isViewUpToDate);

    z48PMemMgr::Get().TrackAllocations(true);
    if (fromTimer && services.GetActiveRenderingIndex() == services.GetRenderingMapServiceCount() - 1) m_pacer.End();
}

// Routes and searches read the maps also while nothing is drawn.
void CEngine::RecoverFromRefusedMemory(bool mayDraw) {
    const bool mayMapsLackParts = m_mayMapsLackParts.exchange(false);
    if (mayDraw && m_wasMemoryRefused.exchange(false)) {
        m_scene->ReleaseAllLoaded();
    } else if (mayMapsLackParts) {
        m_scene->GetMaps().GetOpenMaps().ReopenDiskCaches();
    }
}

// The first view decides for all: the others follow it at the next ticks.
void CEngine::BeginPacing() {
    using EPace = CFramePacer::EPace;
    const IEngineServices& services = *m_owner.GetServices();
    const IViewOwner* owner = m_scene->GetViewOwner();
    if (!owner || services.GetRenderingMapServiceCount() == 0) {
        m_pacer.Begin(EPace::Idle);
    } else if (services.GetActiveRenderingIndex() == 0) {
        m_pacer.Begin(owner->IsFollowingPosition() ? EPace::Following : EPace::Normal);
    }
}

// Moves the view and draws it, if there is a reason to. True when it has been brought up to date, and not for a new
// position.
bool CEngine::UpdateView(CSceneView& view, bool fromTimer) {
    view.gestures.ApplyMotionRequests();
    const uint32_t paths = view.owner.GetPaths().GetRevision();
    const bool hasOtherPaths = std::exchange(view.pathsRevision, paths) != paths;
    const bool hasOtherDetail = SwitchDetail(view);
    m_renderer->FollowScreen();
    m_scene->GetVehicle().UpdateView(view);
    view.controller->UpdateView();

    if (hasOtherDetail || hasOtherPaths || view.controller->IsAnimationActive() ||
        (view.owner.IsWatermarkVisible() && view.IsAtRest())) {
        view.RequestUpdate(SU_ALL);
    } else if (m_owner.GetServices()->GetRenderingMapServiceCount() > 1 && !m_keepsFrames) {
        view.redraw = true;
        view.SetDrawLevel(EDrawLevel::Light);
    }
    if (!view.redraw) return false;

    const bool hasNewPosition = view.pendingUpdates & SU_POSITION;
    const bool isComplete = view.Update(fromTimer);
    if (view.drawLevel != EDrawLevel::None && view.owner.IsRendering()) DrawFrame(view, isComplete);
    return !hasNewPosition;
}

// A slow device leaves edges rough while fingers move the map too fast for anyone to see it.
bool CEngine::SwitchDetail(const CSceneView& view) {
    if (!view.gestures.HasFingers()) return false;
    const bool wasSmooth = m_renderer->IsAntialiasing();
    const bool isSmooth = !view.gestures.IsFast() || (wasSmooth && !view.IsSlowToDraw());
    m_renderer->SetAntialiasing(isSmooth);
    return isSmooth != wasSmooth;
}

void CEngine::DrawFrame(CSceneView& view, bool isComplete) {
    z48PChronometer duration;
    duration.Start();
    TBackBufferCopy& copy = m_renderer->GetBackBufferCopy();
    if (view.drawLevel == EDrawLevel::Full) copy.Restart();
    const bool showsCopy = copy.enabled && copy.IsValid() && !copy.IsCopying();
    copy.pending = showsCopy;

    m_renderer->BeginFrame();
    if (!showsCopy) m_scene->DrawScene();
    m_renderer->EndFrame();

    view.drawLevel = EDrawLevel::None;
    if (!showsCopy) view.lastDrawMs = z48Saturate<int32_t>(duration.GetElapsed(z48PChronometer::Milliseconds));
    view.owner.OnFrameDrawn(isComplete);
}

void CEngine::AdvanceStartUp(CSceneView& view) {
    if (view.startUp == EStartUp::Done || view.controller->IsAnimationActive()) return;
    if (view.startUp == EStartUp::Flying) {
        view.startUp = EStartUp::Settling;
        view.gestures.KeepFingersAway(false);
        view.RequestUpdate(SU_ALL);
        view.RefreshForAltitude();
        if (view.owner.Wants3DView() && view.controller->IsTopDown()) view.controller->SwitchTo3D(true, true);
    } else {
        view.startUp = EStartUp::Done;
        m_trafficRefresh.OnStartUpEnded();
        view.owner.OnStartUpAnimationEnded();
    }
}

void CEngine::StepNavigation() {
    if (CNavigationSys* const guidance = m_scene->GetNavigationSys()) guidance->UpdateNavigation();
}

// The grid is that of the map that is driven on, whatever the view shows.
void CEngine::UpdateGps(bool isViewUpToDate) {
    const CNavigationSys* const guidance = m_scene->GetNavigationSys();
    const CQTMapMgr* map = guidance ? m_scene->GetMaps().GetOpenMaps().GetMap(guidance->GetMapId()) : nullptr;
    if (!map) map = m_scene->GetCurrentMap();
    m_gps->ProcessFix(isViewUpToDate, map && map->GetMapBaseValues().coordinateSystem == CMapBaseValues::kChinaGrid);
}
