#include "Engine/Managers/Labels/LabelScene.h"

#include "Engine/Api/MapPreferences.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/InfoTool/InfoToolMgr.h"
#include "Engine/Managers/Labels/Candidates/RouteLabels.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Platform/Core/Edition.h"

const IViewOwner& CLabelScene::GetOwner() const {
    return *m_scene.GetViewOwner();
}

TLabelConditions CLabelScene::GetConditions(const recti& screen) const {
    constexpr float kNearViewBelow = 41;
    const CSceneView& view = *m_scene.GetView();
    const CMapController& controller = *view.controller;
    const CRenderer& renderer = *m_scene.GetRenderer();

    TLabelConditions now;
    now.screen = screen;
    now.viewport = renderer.GetViewportRect().GetSize();
    now.scale = z48Round<int32_t>(renderer.GetScale());
    now.zoomLevel = controller.GetZoomLevel();
    now.isFlat = controller.IsTopDown();
    now.isGlobe = m_scene.IsGlobeShown();
    now.isFollowing = controller.IsFollowingPosition();
    now.isPinched = view.gestures.IsPinched();
    now.isNearView = !now.isFlat || (controller.GetCameraAltitude() < kNearViewBelow && !now.isFollowing);
    now.isOverImagery = m_scene.GetWorldMap().IsSatelliteShown();
    now.hasDarkHalo = view.owner.IsNightMode() || now.isOverImagery;

    const bool isLeftAlone = !now.isFollowing && !now.isPinched && !now.isGlobe;
    now.isSimple3D = isLeftAlone && !now.isFlat;
    now.isCacheable =
        isLeftAlone && now.isFlat && (!controller.IsAnimationActive() || controller.IsAnimationKind2Active());
    return now;
}

bool CLabelScene::IsAtRest() const {
    return m_scene.IsViewAtRest() && !m_scene.GetController()->IsFollowingPosition();
}

int32_t CLabelScene::GetCountryInView() const {
    constexpr uint32_t kFirstNames = 4, kLastNames = 14;
    for (uint32_t layer = kFirstNames; layer <= kLastNames; ++layer) {
        if (m_scene.GetLayerMgr()->GetLayerVisibility(ELayerGroup::eSymbols, layer))
            return m_scene.GetWorldMap().GetWorldData().GetCountryAtPoint(m_scene.GetController()->GetCentre(), 0);
    }
    return -1;
}

bool CLabelScene::CheckDisplayMode() const {
    return m_scene.GetView() && GetOwner().ShowsPoisInPins();
}

std::array<recti, 2> CLabelScene::GetOverlayBoxes() const {
    if (m_scene.IsGlobeShown()) return {};
    const auto getBox = [this](uint32_t feature) { return GetOwner().GetFeatureBox(feature).value_or(recti()); };
    return {getBox(z48Api::IMapPreferences::EMRF_Compass),
            m_scene.GetController()->IsTopDown() ? getBox(z48Api::IMapPreferences::EMRF_MapScale) : recti()};
}

// --- Routes

void CLabelScene::CollectRouteLabels(CLabelCandidates& candidates) const {
    const CSceneRoutes& routes = m_scene.GetRoutes();
    for (const CRouteDrawingData* route : routes.GetRouteDrawings()) {
        if (routes.IsShown(*route)) CollectWaypointLabels(*route, candidates);
    }
}

const CRouteTurnArrow* CLabelScene::GetRouteObstacle() const {
    CRouteDrawingData* const route = m_scene.GetRoutes().GetReadyRouteDrawing();
    const CRouteTurnArrow* const arrow = route ? route->GetTurnArrow(ETurnArrow::Next) : nullptr;
    return arrow && arrow->IsVisible() && arrow->HasPoints() ? arrow : nullptr;
}

void CLabelScene::AddRouteObstacle(CLabelRaster& raster, z48std::vector<vec2i>& pixels) const {
    const CRouteTurnArrow* const arrow = GetRouteObstacle();
    if (!arrow) return;
    const auto project = [&](std::span<const vec2i> places) -> std::span<const vec2i> {
        pixels.clear();
        for (const vec2i& place : places)
            pixels.push_back(m_scene.GetController()->GetCamera().WorldToScreenConst(place));
        return pixels;
    };
    const float scale = m_scene.GetRenderer()->GetScale();
    const float width = m_scene.GetLayerMgr()->GetLineWidth(ELayerGroup::eRoutes, eRoute, CLayerMgr::ELine::Inner);
    raster.FillPolygon(project(arrow->GetHead()));
    raster.MarkPolyline(project(arrow->GetPoints()), std::max(2 * width * scale, 8 * std::round(scale)));
}

bool CLabelScene::IsRouteRankingActive() const {
    return z48Platform::GetEdition().hasCameraBalloons && m_scene.GetView() &&
           m_scene.GetController()->IsFollowingPosition() && m_scene.GetRoutes().GetReadyRouteDrawing();
}

// --- The selection

std::optional<TLabelSelection> CLabelScene::GetSelection() const {
    CInfoToolMgr* const tool = m_scene.GetInfoTool();
    if (!tool || !tool->IsPulsing()) return std::nullopt;
    return TLabelSelection{tool->GetSerial(), tool->GetPulseScale()};
}

int32_t CLabelScene::GetCursorIconSize() const {
    return m_scene.GetInfoTool()->GetCursorIconSize();
}

// --- The globe

std::optional<vec2i> CLabelScene::ProjectOnGlobe(const vec2i& place) const {
    const CWorldSphere& globe = m_scene.GetWorldMap().GetGlobe();
    return globe.AreLabelsShown() ? globe.ProjectPoint(place) : std::nullopt;
}

bool CLabelScene::IsOnGlobe(const vec2i& pixel) const {
    return m_scene.GetWorldMap().GetGlobe().IsInsideGlobeDisc(pixel);
}
