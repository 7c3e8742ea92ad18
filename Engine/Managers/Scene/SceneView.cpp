/*
 * Holds what belongs to one view of the scene: its camera controller, sky, selection tool, draw
 * level and the tiles it last culled. The constructor enters the view in the scene's list and the
 * destructor takes it out, while Init makes the parts and has to run before they are used.
 */
#include "Engine/Managers/Scene/SceneView.h"

#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Graphics/Sky.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/InfoTool/InfoToolMgr.h"
#include "Engine/Managers/Scene/SceneForCamera.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/MapResExt.h"
#include "Platform/Core/Log.h"

CSceneView::CSceneView(CSceneMgr& scene, IViewOwner& newOwner, const vec2i& newSize)
    : owner(newOwner), size(newSize), gestures(scene, *this), cursor(newSize.x / 2, newSize.y / 2), m_scene(scene) {
    m_scene.m_views.push_back(this);
}

void CSceneView::Init() {
    extensions = std::make_unique<TMapResExtState>();
    infoTool = std::make_unique<CInfoToolMgr>(m_scene);
    m_rendererState = std::make_unique<TRenderViewState>();
    // Made before the controller, which is built on a reference to it.
    m_forCamera.reset(new CSceneForCamera(m_scene, *this));
    controller.reset(new CMapController(*m_forCamera, !m_scene.GetEngine().GetOwner().TrustsGraphicsLibrary()));
    controller->Init(false);
    sky = std::make_unique<CSky>(*m_scene.GetRenderer());
}

CSceneView::~CSceneView() {
    m_scene.RemoveView(*this);
    // Null if Init never ran.
    if (m_rendererState) m_rendererState->backBufferCopy.Release(*m_scene.GetRenderer(), true);
}

void CSceneView::SetDrawLevel(EDrawLevel level) {
    // A pending level yields only to an equal or lower value, None to any.
    if (drawLevel != EDrawLevel::None && drawLevel < level) return;
    if (level == EDrawLevel::Overlays) redraw = true;
    drawLevel = level;
}

bool CSceneView::IsAtRest() const {
    return !gestures.IsAnyActive() && !gestures.IsDragged() && !controller->IsAnimationActive();
}

CQTMapMgr* CSceneView::FindMap() const {
    return m_mapId ? m_scene.GetMaps().GetOpenMaps().GetMap(*m_mapId) : nullptr;
}

bool CSceneView::IsTileInUse(uint32_t mapId, TTileId tile) const {
    // Without a map the comparison is false. The search relies on sorted tiles.
    return m_mapId == mapId && std::ranges::binary_search(m_tiles, tile);
}
