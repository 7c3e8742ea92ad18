#include "Engine/Managers/Scene/SceneBuildings.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/BuildingRenderer.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Edition.h"

namespace {

constexpr uint32_t kBuildingShapesLayer = eBuildings + 1;

}  // namespace

TBuildingSight CSceneBuildings::GetSight() const {
    const CMapController& controller = *m_scene.GetController();
    return {.controller = controller,
            .referenceDistance = controller.GetAreaDistance(),
            .showsShapes = m_scene.GetLayerMgr()->GetLayerVisibility(ELayerGroup::eAreas, kBuildingShapesLayer)};
}

CQTMapMgr* CSceneBuildings::GetShownMap() const {
    return m_scene.GetView() && m_scene.GetView()->isContentShown ? m_scene.GetCurrentMap() : nullptr;
}

bool CSceneBuildings::IsBuildingLayerVisible() const {
    return m_scene.GetView() && m_scene.GetLayerMgr()->GetLayerVisibility(ELayerGroup::eAreas, eBuildings);
}

bool CSceneBuildings::IsViewMoving() const {
    const CSceneView* const view = m_scene.GetView();
    return view && (view->gestures.IsAnyActive() || view->controller->IsAnimationKind2Active());
}

TBuildingLook CSceneBuildings::PrepareBuildings() {
    CMapController& controller = *m_scene.GetController();
    const CEngine& engine = m_scene.GetEngine();
    controller.GetShading().PrepareBuildingShading();
    TBuildingLook look = {
        .place = controller.GetCentre(),
        .alpha = engine.GetFadeLevel(),
        .hasOutlines = z48Platform::GetEdition().outlinesBuildings && engine.GetOwner().TrustsGraphicsLibrary()};
    m_scene.GetLayerMgr()->GetLayerColor(ELayerGroup::eAreas, kBuildingShapesLayer, CLayer::EProperty::eColor1,
                                         look.color);
    return look;
}

CBuildingRenderer& CSceneBuildings::GetBuildingRenderer() const {
    return m_scene.GetBuildingRenderer();
}
