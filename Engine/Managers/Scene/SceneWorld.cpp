/*
 * Answers what the world map asks about its surroundings: the camera, the colours, the labels, the
 * current map and the way to the server. Nearly all of it is read from the scene at the moment of
 * the call, so the answers follow whichever view is active. Some getters cope with a missing view
 * and give null or an empty value, while others dereference the view or its controller and need
 * one. WatchContext ties the world's data, globe and satellite pictures to the renderer, and the
 * destructor unties them. When the current map changes, the scene calls in here to exchange the
 * overlay.
 */
#include "Engine/Managers/Scene/SceneWorld.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Graphics/SceneLight.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/Globe/WorldSphere.h"
#include "Engine/MapRes/WorldMap/Satellite/SatelliteData.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Engine/Utils/Server/OffboardComm.h"

CSceneWorld::~CSceneWorld() {
    // Without WatchContext nothing was registered. After it, the renderer has to outlive this
    // object, because it is called here once more.
    if (!m_watched) return;
    for (IOpenGLStatus* observer : GetContextObservers()) m_watched->UnregisterObserver(observer);
}

void CSceneWorld::WatchContext() {
    // The renderer is remembered so that the destructor reaches the same one without going through
    // the scene again.
    m_watched = &GetRenderer();
    for (IOpenGLStatus* observer : GetContextObservers()) m_watched->RegisterObserver(observer);
}

std::array<IOpenGLStatus*, 3> CSceneWorld::GetContextObservers() const {
    // Registering and unregistering share this list, so an observer added here is also taken off
    // again.
    return {&m_map.GetWorldData(), &m_map.GetGlobe(), &m_map.GetSatelliteData()};
}

// --- The view

TWorldView* CSceneWorld::GetView() const {
    CSceneView* view = m_scene.GetView();
    return view ? &view->world : nullptr;
}

TWorldSight CSceneWorld::GetSight() const {
    const CMapController& controller = *m_scene.GetController();
    // The coarsest level and the globe begin at the same altitude, so the levels run out just
    // where the globe takes over.
    return {.bounds = controller.GetClippedVisibleRect(),
            .height = controller.GetCamera().GetHeight(),
            .isTopDown = controller.IsTopDown(),
            .isAtRest = m_scene.IsViewAtRest(),
            .waterNamesAbove = CMapController::kOverviewAltitude,
            .texturesFrom = CMapController::kFarOverviewAltitude,
            .finestLevelUpTo = CMapController::k3DDetailAltitude,
            .coarsestLevelFrom = controller.GetGlobeAltitude(),
            .globeFrom = controller.GetGlobeAltitude()};
}

TGlobeSight CSceneWorld::GetGlobeSight() const {
    const CMapController& controller = GetController();
    const C3DCamera& camera = controller.GetCamera();
    const TFrustumParams& angles = camera.GetFrustum().GetParams();
    // The ground plane of the camera is x and z, with y as the height, so the place is made of x
    // and z. The view angle is the sum of both halves: 20 above the axis and 25 below it give 45.
    return {.place = {camera.GetPosition().x, camera.GetPosition().z},
            .heading = ToRadians(controller.GetHeading()),
            .height = camera.GetHeight(),
            .globeFrom = controller.GetGlobeAltitude(),
            .maxHeight = C3DCamera::TBounds().max.y,
            .viewAngle = angles.top + angles.bottom,
            .screen = camera.GetViewport(),
            .sunlight = m_scene.GetSceneLight().GetSun()};
}

TWorldStyle CSceneWorld::GetStyle() const {
    const auto getColor = [this](EAreaLayer layer) {
        // The colour starts at 0 and stays so if the layer manager writes nothing into it.
        TRgba color = 0;
        m_scene.GetLayerMgr()->GetLayerColor(ELayerGroup::eAreas, layer, CLayer::EProperty::eColor1, color);
        return color;
    };
    // Strips lie on the ground: in a tilted view they get thinner than a pixel and fall into dots.
    const bool deviceLines =
        m_scene.GetEngine().GetOwner().TrustsGraphicsLibrary() || !m_scene.GetController()->IsTopDown();
    // deviceLines is false in one case only: the view looks straight down and the graphics library
    // is not trusted.
    return {.land = getColor(eLand),
            .water = getColor(eWater),
            .border = getColor(eCountryBorder),
            .deviceLines = deviceLines};
}

bool CSceneWorld::IsPointVisible(const vec2i& point) const {
    return m_scene.GetController()->IsPointVisible(point);
}

CRenderer& CSceneWorld::GetRenderer() const {
    return *m_scene.GetRenderer();
}

float CSceneWorld::GetDotsPerInch() const {
    return static_cast<float>(m_scene.GetDisplayDpi().y);
}

vec2i CSceneWorld::MapToScreen(const vec2i& point) const {
    const CMapController* controller = m_scene.GetController();
    // The y of a map point becomes the z of the camera's space, at height 0. Without a controller
    // the result is a default point, which a caller cannot tell from a real pixel.
    return controller ? controller->GetCamera().ProjectToScreen({point.x, 0, point.y}) : vec2i();
}

vec2i CSceneWorld::ScreenToMap(const vec2i& pixel) const {
    vec2i point;
    if (const CMapController* controller = m_scene.GetController())
        controller->GetCamera().TransformToWorld2D(pixel, point);
    return point;
}

// --- The maps

void CSceneWorld::OnCurrentMapChanged() {
    CWorldData& data = m_map.GetWorldData();
    data.UpdateMapSquares();
    // The old overlay is detached even when no map follows. The scene has already exchanged its
    // current map by now, so the getter below delivers the data of the new one.
    data.DetachMapOverlay();
    if (m_scene.GetCurrentMap()) data.AttachMapOverlay(GetCurrentMapOverlay());
}

const CZ48MapInfo* CSceneWorld::GetCurrentMapInfo() const {
    const CQTMapMgr* map = m_scene.GetCurrentMap();
    // The pointer leads into the map itself and must not be kept beyond its closing.
    return map ? &map->GetMapInfo() : nullptr;
}

std::span<const uint8_t> CSceneWorld::GetCurrentMapOverlay() const {
    const CQTMapMgr* map = m_scene.GetCurrentMap();
    // The span only refers to the data block of the map and does not own it.
    return map ? map->GetDataBlock() : std::span<const uint8_t>();
}

bool CSceneWorld::AreMapAreasShown() const {
    const CSceneView* view = m_scene.GetView();
    // The view is tested first. Without one, or with only the world shown, the layer is not asked
    // at all.
    return view && view->isContentShown && m_scene.GetLayerMgr()->GetLayerVisibility(ELayerGroup::eAreas, eLand);
}

bool CSceneWorld::IsCountryShown(uint8_t country) const {
    const CZ48MapInfo* map = GetCurrentMapInfo();
    return map && map->HasCountry(country);
}

bool CSceneWorld::IsCountryInstalled(uint8_t country, int32_t mapId) const {
    // The cast turns a negative id into a very large one: -1 becomes 4294967295.
    return m_scene.GetMaps().GetList()->IsCountryAvailable(country, static_cast<uint32_t>(mapId));
}

std::optional<vec2i> CSceneWorld::GetPlaceOfInterest(bool usersPosition) const {
    // This may be empty, as the vehicle need not have a place. It does not depend on a view.
    if (usersPosition) return m_scene.GetVehicle().GetArrow().GetPlace();
    const CSceneView* view = m_scene.GetView();
    if (!view) return std::nullopt;
    // A view that does not follow the position is represented by its centre, one that follows it
    // by the cursor.
    if (!view->owner.IsFollowingPosition()) return view->controller->GetCentre();
    vec2i place;
    // With false the cursor is taken through the flat camera even while the globe is shown. If it
    // meets no ground there, there is no place of interest.
    return view->GetCursorWorldPos(place, false) ? std::optional(place) : std::nullopt;
}

bool CSceneWorld::IsPositionInCurrentMap(const vec2i& position) const {
    const CQTMapMgr* map = m_scene.GetCurrentMap();
    return map && m_scene.GetMaps().IsPositionInMap(map->GetMapId(), position);
}

int32_t CSceneWorld::FindMapAt(const vec2i& position) const {
    return m_scene.GetMaps().GetList()->GetMapIndexAtPosition(position, 0);
}

// --- Labels. The world map is set up before there is anybody to keep them.

TLanguageCode CSceneWorld::GetLanguage() const {
    return m_scene.GetLanguage();
}

void CSceneWorld::AddLabel(const TWorldLabel& label) {
    // Unlike the two removals below, this needs the label manager to exist already.
    m_scene.GetLabelMgr()->AddWorldLabel(label);
}

void CSceneWorld::RemoveWorldLabels() {
    if (CLabelMgr* labels = m_scene.GetLabelMgr()) labels->RemoveSpecialLabels();
}

void CSceneWorld::ClearLabels() {
    if (CLabelMgr* labels = m_scene.GetLabelMgr()) labels->ClearLabels();
}

// --- Satellite pictures

TSatelliteView* CSceneWorld::GetSatelliteView() const {
    TWorldView* view = GetView();
    return view ? &view->satellite : nullptr;
}

int32_t CSceneWorld::GetSatelliteMode() const {
    // Needs an active view, while GetSatelliteView answers null without one.
    return m_scene.GetView()->satelliteMode;
}

const CMapController& CSceneWorld::GetController() const {
    return *m_scene.GetController();
}

CTempTilesFolder& CSceneWorld::GetTilesFolder() const {
    return m_scene.GetMaps().GetTilesFolder();
}

bool CSceneWorld::IsOnline() const {
    return m_scene.GetEngine().IsOnline();
}

bool CSceneWorld::CanRequestSquares() const {
    // A view in motion requests nothing, even when there is a connection.
    return m_scene.IsViewAtRest() && IsOnline();
}

bool CSceneWorld::SendSatelliteRequest(std::span<const TSatSquareId> squares) {
    COffboardComm* const server = m_scene.GetEngine().GetOffboardComm();
    z48std::vector<uint64_t> words;
    for (const TSatSquareId square : squares) words.push_back(square.GetWord());
    // False without a connection object. The image size is sent in 16 bits, so it must not exceed
    // 65535.
    return server && server->SatDrawData_Command(words, CSatelliteData::GetRequestFormat(),
                                                 static_cast<uint16_t>(CSatelliteData::GetRequestImageSize()));
}

void CSceneWorld::EndSatelliteReply() {
    if (COffboardComm* const server = m_scene.GetEngine().GetOffboardComm()) server->DropSquares();
}
