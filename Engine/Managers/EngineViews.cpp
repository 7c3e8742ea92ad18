// For which view of the map does the engine work, and from when to when?
#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"

std::unique_ptr<CSceneView> CEngine::CreateViewState(IViewOwner& owner, const z48Api::TScreenSize& size) {
    std::unique_ptr<CSceneView> view(new CSceneView(*m_scene, owner, {size.width, size.height}));
    if (!view || !view->Init()) return nullptr;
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
    m_scene->OnCameraChanged(true);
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
    m_scene->UpdateContentVisibility();
    if (withStartUpAnimation) {
        m_scene->StartUpAnimation();
        view->startUp = EStartUp::Flying;
    } else {
        m_trafficRefresh.OnStartUpEnded();
    }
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
    m_scene->OnViewResized();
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
