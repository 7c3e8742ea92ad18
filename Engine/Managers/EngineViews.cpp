// For which view of the map does the engine work, and from when to when?
#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"

std::unique_ptr<CSceneView> CEngine::CreateViewState(IViewOwner& owner, const z48Api::TScreenSize& size) {
    auto view = std::make_unique<CSceneView>(*m_scene, owner, vec2i(size.width, size.height));
    view->Init();
    m_renderer->InitViewState(*view->m_rendererState, 0, 0, size, size);
    return view;
}

void CEngine::ActivateViewState(CSceneView& view, uint32_t mapId) {
    if (m_scene->GetView() != &view) {
        DetachView();
        m_renderer->LoadViewState(*view.m_rendererState);
        m_scene->SetView(&view);
    }
    if (mapId == 0) {
        m_scene->ResetCurrentMap(false);
    } else {
        m_scene->SelectMap(mapId);
    }
    view.OnCameraChanged(true);
}

void CEngine::DetachView() {
    CSceneView* view = m_scene->GetView();
    if (!view) return;
    m_renderer->SaveViewState(*view->m_rendererState);
    m_renderer->GetBackBufferCopy() = {};  // its texture is the view's
    m_scene->SetView(nullptr);
}

void CEngine::StartView(bool withStartUpAnimation) {
    CSceneView* view = m_scene->GetView();
    if (!view) return;
    view->isStarted = true;
    view->RequestUpdate(SU_ALL);
    view->UpdateContentVisibility();
    if (withStartUpAnimation) {
        FlyIn(*view);
    } else {
        m_trafficRefresh.OnStartUpEnded();
    }
}

// From far above to where the view is.
void CEngine::FlyIn(CSceneView& view) {
    constexpr int32_t kContinentLevel = 51;
    constexpr vec2i kNorthWest = kWorldBox.GetMinXMaxY(), kNorthOfAmerica = {kNorthWest.x / 2, kNorthWest.y};
    constexpr vec2i kWithoutCountry = {18171664, 4258170};
    CMapController& controller = *view.controller;
    controller.UpdateView();

    vec2i from = kNorthWest, to = controller.GetScreenCentreGround();
    float altitude = controller.GetCameraAltitude();
    if (!m_scene->GetCurrentMap()) {
        // No host tells the country of the phone's card.
        Z48_LOG(Error, "IMSICountryCode = %d", 0);
        from = kNorthOfAmerica;
        to = kWithoutCountry;
        altitude = controller.GetZoomLevelValue(kContinentLevel);
    }
    const float start = controller.GetZoomLevelValue(ZoomLevels::kFarthest);
    controller.StartUpFlight(vec3d(from.x, start, from.y), vec3d(to.x, altitude, to.y));
    view.gestures.KeepFingersAway(true);
    view.startUp = EStartUp::Flying;
}

void CEngine::ResetRedraw() {
    if (CSceneView* view = m_scene->GetView()) view->isStarted = view->redraw = false;
}

void CEngine::ResizeView(const z48Api::TRect& viewport) {
    CSceneView* view = m_scene->GetView();
    if (!view) return;
    const z48Api::TScreenSize size = {viewport.width, viewport.height};
    view->size = {size.width, size.height};
    m_renderer->SetViewport(viewport.x, viewport.y, size, size);
    view->UpdateCursor(true);
    view->OnCameraChanged(true);
    view->RequestUpdate(SU_ALL);
}

void CEngine::FinishAnimation() {
    CMapController* controller = m_scene->GetController();
    if (!controller || !controller->IsAnimationActive()) return;
    if (controller->IsAnimationKind2Active() || controller->IsRotationAnimationActive()) {
        controller->AbortAnimation();
    } else {
        controller->FinishAnimation();
    }
}
