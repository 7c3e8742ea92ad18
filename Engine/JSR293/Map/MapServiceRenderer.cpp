// When does a map service draw, and into what?
#include <new>
#include <utility>

#include "Engine/Api/RenderContext.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/QTMap/HeldMap.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/ScopeExit.h"

using namespace z48Api;

// --- The surface

EApiResult CMapService::AttachRenderingArea(IOpenGLContext* area, TSurfaceOrientation orientation) {
    constexpr int32_t kMaxSide = 16384;  // no driver makes a larger surface, and some crash on such a viewport
    const TRect viewport = area ? area->Viewport() : TRect();
    if (viewport.width <= 0 || viewport.height <= 0) return KBadArgument;
    if (viewport.width > kMaxSide || viewport.height > kMaxSide) return KBadArgument;

    const CHostNotices::THold hold(m_server.GetHostNotices());
    const bool wasAttached = IsAttached();
    const EApiResult result = z48ApiImpl::CatchOutOfMemory([&] {
        if (!CEngine::AllResourcesAvailable()) return KResourceMissing;
        m_renderState.area = area;
        m_surfaceOrientation = orientation;
        if (!wasAttached) m_renderState.view = m_engine.CreateViewState(*this, {viewport.width, viewport.height});
        return SetUpView(!wasAttached) ? KNoError : KOutOfMemory;
    });
    if (result == KNoError) {
        Z48_LOG(Info, "AttachRenderingArea - MapService(%p) - pRenderingArea(%p) !", static_cast<void*>(this),
                static_cast<void*>(area));
        return KNoError;
    }
    result == KResourceMissing ? Z48_RAISE(excFileAccess, 0) : Z48_RAISE(excMemory, 0);
    wasAttached ? DetachRenderingArea() : ReleaseRenderState();  // a view that is half made is not remembered
    return result;
}

// Every surface has its device prepared: it may have another context than the one before it.
bool CMapService::SetUpView(bool isNew) {
    if (isNew) Deactivate();  // the engine has to take up the view
    const TRenderStateSwitch active(*this);
    FitViewToArea();
    if (!m_engine.GetRenderer()->InitRenderingAPI()) return false;
    if (isNew) InitRenderingArea();

    const bool wasFollowing = IsFollowingPosition();
    if (m_savedView) m_savedView->Restore(*this);
    m_savedView.reset();
    GetController().UpdateView();
    if (wasFollowing) FollowAtOnce(GetZoomLevel());
    m_preferences.GetPreferences2().ApplyPendingPreferences();
    GetView().UpdateCursor(false);
    Redraw();
    return true;
}

void CMapService::InitRenderingArea() {
    constexpr vec2i kParis(234345, 4885460);
    constexpr double kAltitude = 1000000;
    constexpr float kStraightDown = 90, kNorth = 0;
    ClearLabelCaches();
    GetController().SetViewpoint(vec3d(kParis.x, kAltitude, kParis.y), kStraightDown, kNorth);
    CRenderer& renderer = *m_engine.GetRenderer();
    renderer.ResetViewOffset();
    m_features.LayOut(renderer);
    if (m_savedView) return;
    m_preferences.SetFirstDefaults();
    SetMapId(kParis);
}

// Of all views.
void CMapService::ClearLabelCaches() {
    m_scene.GetLabelMgr()->ClearLabelCache();
    m_server.InvalidateAllMapLabels();
}

void CMapService::FitViewToArea() {
    TRect viewport = GetRenderingArea().Viewport();
    if (IsTurnedSideways()) std::swap(viewport.width, viewport.height);
    m_engine.ResizeView(viewport);
}

void CMapService::DetachRenderingArea() {
    if (!IsAttached()) return;
    const CHostNotices::THold hold(m_server.GetHostNotices());
    try {
        const TRenderStateSwitch active(*this);
        StopAnimation();
        m_savedView.emplace(*this);
        StopRendering();
    } catch (const std::bad_alloc&) {  // the surface goes all the same
        Z48_RAISE(excMemory, 0);
    }
    IOpenGLContext& area = GetRenderingArea();
    ReleaseRenderState();

    bool isDeviceInUse = false;
    m_server.GetClient().ForEachMapService([&](const CMapService& other) { isDeviceInUse |= other.IsAttached(); });
    if (!isDeviceInUse) m_scene.ResetContext(area);
    ClearLabelCaches();
    Z48_LOG(Info, "DetachRenderingArea - MapService %p !", static_cast<void*>(this));
}

void CMapService::ReleaseRenderState() {
    m_isRendering = false;
    m_server.RemoveRenderingMapService(*this);
    m_renderState.view.reset();
    m_renderState.area = nullptr;
    m_map->Release();
    m_map->ForgetLost();
    NotifyAnimationListener(false, KCancelled);
}

void CMapService::ResetRenderingArea() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    Z48_LOG(Info, "ResetRenderingArea - MapService %p!", static_cast<void*>(this));
    m_scene.ResetContext(GetRenderingArea());
    m_isContextNew = true;
}

EApiResult CMapService::SetRenderingRect(const TRect& rect) try {
    if (!IsAttached() || rect.width == 0 || rect.height == 0) return KBadArgument;
    const TRenderStateSwitch active(*this);
    recti box = TransformRectToScreen(rect);
    box.Normalize();
    m_engine.GetRenderer()->SetScreenRect(box);
    GetView().UpdateCursor(false);
    return KNoError;
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

// --- Frames

EApiResult CMapService::StartRendering(bool animate, IProgressListener* listener) {
    m_watermark.Show();
    if (!Z48_LOG_UNLESS(IsAttached(), "Error, Invalid map service")) return KBadArgument;
    if (m_isRendering) return KNoError;

    const CHostNotices::THold hold(m_server.GetHostNotices());
    const EApiResult started = z48ApiImpl::CatchOutOfMemory([&] {
        const TRenderStateSwitch active(*this);
        if (animate) SetAnimationListener(listener);
        NotifyAnimationListener(true);
        if (m_isContextNew) m_engine.GetRenderer()->InitRenderingAPI();
        m_isContextNew = false;
        m_engine.StartView(animate);
        return m_server.AddRenderingMapService(*this) ? KNoError : KOutOfMemory;
    });
    m_isRendering = started == KNoError;
    Z48_LOG(Info, "StartRendering - MapService(%p)!", static_cast<void*>(this));
    if (m_isRendering) return KNoError;
    Z48_RAISE(excMemory, 0);
    NotifyAnimationListener(false, KFailed);
    return KFailed;
}

void CMapService::StopRendering() {
    m_watermark.Hide();
    if (!m_isRendering) return;
    const CHostNotices::THold hold(m_server.GetHostNotices());
    {
        const TRenderStateSwitch active(*this);
        StopAnimation();
        m_scene.GetLabelMgr()->ClearLabels();
        m_engine.ResetRedraw();
    }
    m_server.RemoveRenderingMapService(*this);
    m_isRendering = false;
    Z48_LOG(Info, "StopRendering - MapService(%p)!", static_cast<void*>(this));
}

void CMapService::RenderFrame() {
    if (!IsAttached()) return;
    const TRenderStateSwitch active(*this);
    if (!GetView().isStarted) m_engine.StartView(false);
    m_isFrameForced = true;
    const z48PScopeExit drawn([this] { m_isFrameForced = false; });
    Redraw();
    GetView().SetDrawLevel(EDrawLevel::Full);
    m_engine.Update(false);
}
