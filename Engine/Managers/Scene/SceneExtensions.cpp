/*
 * Connects the map's extensions and its weather to the scene around them. InitExtras() attaches
 * this object to the renderer and fills the manager with datasets. After that the extensions call
 * back through the private interfaces, and each question is answered from the scene's state at
 * that moment. What depends on the active view falls back to a fixed value when there is none. In
 * the other direction the extensions have labels dropped, views redrawn and the traffic of routes
 * computed again through this object. Weather requests go out through a downloader, and each
 * finished tile comes back by its key and is passed to the open maps.
 */
#include "Engine/Managers/Scene/SceneExtensions.h"

#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/BuildingRenderer.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/InfoTool/InfoToolMgr.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Position/VehicleOnMap.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Managers/Scene/SceneRoutes.h"
#include "Engine/MapRes/MapPOIAlarm.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Engine/Navigation/Alarms.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Traffic/Tmc.h"

namespace {

// The weather extension and the downloader are both given this path, so that one finds what the
// other has stored.
z48PWString GetWeatherFolder() {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    return folder + u"Data/Weather/";
}

}  // namespace

// m_renderer is set only where InitExtras() registers this object, so a scene that never got that
// far has nothing to undo. Without this call the renderer would go on notifying a destroyed
// observer.
CSceneExtensions::~CSceneExtensions() {
    if (m_renderer) m_renderer->UnregisterObserver(this);
}

// May be called again: the observer is registered once, because m_renderer stays set, and the road
// blocks are added once. The result speaks of the road blocks alone. A failure of the default
// extensions is only logged.
bool CSceneExtensions::InitExtras() {
    if (!m_renderer) {
        // The renderer is used at once without a check, so the scene must already have one.
        m_renderer = m_scene.GetRenderer();
        m_renderer->RegisterObserver(this);
        m_scene.GetBuildingRenderer().SetRenderer(*m_renderer);
    }
    Z48_LOG_UNLESS(m_manager.CreateDefaultExtensions(*this, m_buildings, *this), "Error initializing extras databases");
    // A road block dataset from an earlier call is kept. Whoever holds its observer from
    // GetRoadBlocks() would otherwise be left with the wrong one.
    if (GetRoadBlocks()) return true;
    return m_manager.AddExtension(std::make_unique<CRoadBlockExt>(static_cast<IRoadBlockScene&>(*this)));
}

// The manager is purged before the buildings get the dataset of the new map. Without a current map
// they get null, so that they don't hold on to the dataset of the map before.
void CSceneExtensions::OnCurrentMapChanged() {
    m_manager.Purge(true);
    const CQTMapMgr* const map = m_scene.GetCurrentMap();
    // The cast is not checked at run time. It relies on a CBuildings being what is registered
    // under this id. Null means that none is registered, and the step is skipped.
    if (auto* buildings = static_cast<CBuildings*>(m_manager.GetDataset(CMapResExt::Buildings))) {
        buildings->SetCurrentDataset(map ? map->GetBuildingDataset() : nullptr);
    }
}

// The result changes from null to an observer when the extension is added, so InitExtras() also
// uses it to see whether that has been done.
ITmcObserver* CSceneExtensions::GetRoadBlocks() const {
    const auto* roadBlocks = static_cast<CRoadBlockExt*>(m_manager.GetDataset(CMapResExt::RoadBlocks));
    return roadBlocks ? &roadBlocks->GetTmcObserver() : nullptr;
}

std::unique_ptr<CWeatherExtension> CSceneExtensions::CreateWeather() {
    return std::make_unique<CWeatherExtension>(static_cast<IWeatherScene&>(*this), GetWeatherFolder());
}

// The list of maps is dereferenced here, so it must exist before a map is opened. The alarm sees
// this object only as a const IMapResExtScene.
std::unique_ptr<CMapPoiAlarm> CSceneExtensions::CreatePoiAlarm() const {
    CSceneMaps& maps = m_scene.GetMaps();
    const IMapResExtScene& scene = *this;
    return std::make_unique<CMapPoiAlarm>(maps.GetOpenMaps(), *maps.GetList(), scene);
}

// Two steps are needed because the weather belongs to the map and not to the manager. The current
// map may be missing or may have no weather.
void CSceneExtensions::UpdateVisibility(float altitude) {
    m_manager.UpdateDatasets(altitude);
    const CQTMapMgr* map = m_scene.GetCurrentMap();
    if (map && map->GetWeather()) map->GetWeather()->UpdateVisibility(IsPoiLayerVisible(eWeatherPoi));
}

// --- The engine

int32_t CSceneExtensions::GetCurrentMapId() const {
    // -1 stands for no current map.
    return m_scene.GetCurrentMap() ? static_cast<int32_t>(m_scene.GetCurrentMap()->GetMapId()) : -1;
}

bool CSceneExtensions::IsMetric() const {
    return m_scene.GetEngine().GetCommonSettings().GetUseMetric();
}

bool CSceneExtensions::IsConnectionAllowed() const {
    return m_scene.GetEngine().GetCommonSettings().GetAllowConnection();
}

// The engine's owner may offer no services. Then there is nothing to unregister from, just as
// RegisterLandmarkStore() returns false in that case.
void CSceneExtensions::UnregisterLandmarkStore(z48Api::ILandmarkStore& store) {
    if (IEngineServices* services = m_scene.GetEngine().GetOwner().GetServices()) {
        services->UnregisterLandmarkStore(store);
    }
}

// The update type is cast to an event by its number, so both enumerations have to keep the same
// values in the same meaning. A type added to one needs its counterpart in the other.
void CSceneExtensions::OnTrafficDownload(ITmcObserver::TUpdateType type) {
    m_scene.GetEngine().OnTrafficRefreshEvent(static_cast<CTrafficRefresh::EEvent>(type));
}

// --- The view

CQTMapMgr* CSceneExtensions::GetShownMap() const {
    // This is the map that the buildings regard as shown, which is asked of them and not of
    // GetCurrentMap().
    return m_buildings.GetShownMap();
}

// The controller is touched only when there is a view. This holds for the methods below as well,
// each with its own value for the case without one.
z48PEnvelopei CSceneExtensions::GetVisibleRect() const {
    return m_scene.GetView() ? m_scene.GetController()->GetVisibleRect() : z48PEnvelopei();
}

bool CSceneExtensions::IsCellVisible(const z48PEnvelopei& cell) const {
    return m_scene.GetView() && m_scene.GetController()->IsRectVisible(cell);
}

float CSceneExtensions::GetCameraAltitude() const {
    return m_scene.GetView() ? m_scene.GetController()->GetCameraAltitude() : 0;
}

// Without a view this is 0, so a caller that divides by it has to check first.
double CSceneExtensions::GetUnitsPerPixel() const {
    return m_scene.GetView() ? m_scene.GetController()->GetCamera().GetUnitsPerPixel(false) : 0;
}

// A factor, so the value without a view is 1, which leaves lengths as they are, and not 0.
float CSceneExtensions::GetLongitudeScale() const {
    return m_scene.GetView() ? static_cast<float>(m_scene.GetController()->GetCamera().GetLongitudeScale()) : 1;
}

// Without a view the result is a default vec2i, which a caller can't tell from a real pixel.
vec2i CSceneExtensions::MapToScreen(const vec2i& place) const {
    return m_scene.GetView() ? m_scene.GetRenderer()->WorldToScreen(place) : vec2i();
}

// The checks for traffic, safety cameras, landmarks and weather all go through here, so without a
// view each of those layers counts as hidden.
bool CSceneExtensions::IsPoiLayerVisible(uint32_t layer) const {
    return m_scene.GetView() && m_scene.GetLayerMgr()->GetLayerVisibility(z48Api::ILayerManager::EGroup::ePois, layer);
}

bool CSceneExtensions::IsTrafficLayerVisible() const {
    return IsPoiLayerVisible(eTrafficPoi);
}

// Not the same as IsTrafficLayerVisible(): that asks whether the layer is switched on, this
// whether the owner of the active view shows the traffic store at all.
bool CSceneExtensions::IsTrafficAccepted() const {
    return m_scene.GetView() && m_scene.GetViewOwner()->IsStoreShown(StoreId::kTraffic);
}

bool CSceneExtensions::WarnsOfCameras() const {
    return m_scene.GetDrive().WarnsOfCameras();
}

// --- Labels

void CSceneExtensions::RemoveOwnedLabels() {
    // There may be no label manager yet, and then there are no labels to remove.
    if (CLabelMgr* labels = m_scene.GetLabelMgr()) labels->RemoveOwnedLabels();
}

void CSceneExtensions::RemoveRoadBlockLabels() {
    if (CLabelMgr* labels = m_scene.GetLabelMgr()) labels->RemoveRoadBlockLabels();
}

void CSceneExtensions::RefreshLabels() {
    // The caches of every view are emptied, not only those of the active one, and before the
    // redraw is requested. Otherwise the new frames could still show the old labels.
    for (CSceneView* view : m_scene.GetViews()) view->labels.ClearLabelCaches();
    RefreshViews();
}

void CSceneExtensions::RefreshViews() {
    m_scene.RequestUpdateOfAllViews(SU_ALL);
}

// It is that of the symbols among the labels.
vec2i CSceneExtensions::GetIconSize() const {
    // Needs the label manager, which is not checked here, unlike in the methods that remove
    // labels.
    return m_scene.GetLabelMgr()->GetSymbolSizes().symbol;
}

// --- Safety cameras

z48PWString CSceneExtensions::GetExtrasFolder() const {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    return folder + u"Data/Res/Extras/";
}

const char16_t* CSceneExtensions::FindString(int32_t id) const {
    return m_scene.GetStringResources().FindString(id);
}

TLanguageCode CSceneExtensions::GetTextLanguage() const {
    return m_scene.GetUILanguage();
}

bool CSceneExtensions::RegisterLandmarkStore(z48Api::ILandmarkStore& store) {
    IEngineServices* const services = m_scene.GetEngine().GetOwner().GetServices();
    return services && services->RegisterLandmarkStore(store);
}

bool CSceneExtensions::IsCameraLayerVisible() const {
    return IsPoiLayerVisible(eSafetyCameraPoi);
}

// The filter belongs to the owner of the active view, so the answer can change when another view
// becomes active. Null means no view, not an empty filter.
const z48Api::ICategoryFilter* CSceneExtensions::GetShownCategories() const {
    return m_scene.GetView() ? &m_scene.GetViewOwner()->GetLandmarkSources().GetShown() : nullptr;
}

bool CSceneExtensions::IsPlaceVisible(const vec2i& place) const {
    return m_scene.GetView() && m_scene.GetController()->IsPointVisible(place);
}

// --- Landmarks

ILandmarkSources* CSceneExtensions::GetLandmarkSources() const {
    return m_scene.GetView() ? &m_scene.GetViewOwner()->GetLandmarkSources() : nullptr;
}

bool CSceneExtensions::IsLandmarkLayerVisible() const {
    return IsPoiLayerVisible(eCustomPoi);
}

bool CSceneExtensions::IsTopDown() const {
    return m_scene.GetView() && m_scene.GetController()->IsTopDown();
}

bool CSceneExtensions::ShowsPoisInPins() const {
    return m_scene.GetLabelMgr()->CheckDisplayMode();
}

std::optional<recti> CSceneExtensions::GetPoiBox(const TOwnedPoi& poi) const {
    return m_scene.GetLabelMgr()->GetPoiBox(poi);
}

bool CSceneExtensions::IsDrawn(const TOwnedPoi& poi) const {
    return m_scene.GetLabelMgr()->IsDrawn(poi);
}

// With an info tool the given area is not used: the tool works out its own rectangle from the
// cursor, with at most one of the two flags set. Any other kind passes false for both. Without a
// tool the caller's area comes back unchanged.
z48PEnvelopei CSceneExtensions::GetPickArea(const z48PEnvelopei& cursorArea, EPickArea kind) const {
    const CInfoToolMgr* const tool = m_scene.GetInfoTool();
    return tool ? tool->GetCursorWorldRect(kind == EPickArea::DefaultIcon, kind == EPickArea::OwnIcon) : cursorArea;
}
// The serial number of the info tool, or -1 without a tool.
int32_t CSceneExtensions::GetSelectionId() const {
    return m_scene.GetInfoTool() ? m_scene.GetInfoTool()->GetSerial() : -1;
}

// --- Positions, routes and traffic messages

std::optional<vec2i> CSceneExtensions::GetVehiclePosition() const {
    return m_scene.GetVehicle().GetArrow().GetPlace();
}

bool CSceneExtensions::IsRouteActive() const {
    return m_scene.GetRoutes().GetReadyRouteDrawing() != nullptr;
}

// The current route drawing is dereferenced without a check, so this may be called only while
// there is one. FindSlowRoad() has the same precondition.
std::optional<TPlaceAhead> CSceneExtensions::FindAheadOnRoute(const vec2i& place, int32_t tolerance) const {
    return m_scene.GetRoutes().GetCurrentRouteDrawing()->GetPieces().Find(place, tolerance);
}

const ITmcData* CSceneExtensions::GetTmcData() const {
    const CNavigationSys* const guidance = m_scene.GetNavigationSys();
    return guidance ? guidance->GetCore().GetTraffic() : nullptr;
}

// Without guidance, or when guidance has matched the vehicle to no link, the result is a default
// TLinkRef. The two cases look alike to the caller.
TLinkRef CSceneExtensions::GetVehicleRoad() const {
    const CNavigationSys* const guidance = m_scene.GetNavigationSys();
    const TLinkMapMatchInfo* const match = guidance ? guidance->GetCore().GetMatchedLink() : nullptr;
    return match ? match->link : TLinkRef();
}

std::optional<int32_t> CSceneExtensions::FindSlowRoad(std::span<const TTmcLink> roads) const {
    return m_scene.GetRoutes().GetCurrentRouteDrawing()->GetPieces().FindSlowRoad(roads);
}

// Of all routes that are not being calculated.
template <class Visit>
void CSceneExtensions::VisitRoutes(Visit visit) const {
    // Goes through all drawings and not only the current route, so that the other routes get the
    // same traffic. The template is defined in this source file, so it can be used only from here.
    for (const CRouteDrawingData* const drawing : m_scene.GetRoutes().GetRouteDrawings()) {
        CRoutingEngine& engine = drawing->GetRoutePathAdapter().GetRoutingEngine();
        if (engine.HasRoute(false)) visit(engine);
    }
}

void CSceneExtensions::ClearRouteTraffic() {
    VisitRoutes([](CRoutingEngine& engine) { engine.ClearTrafficEvents(); });
}

void CSceneExtensions::ComputeRouteTraffic() {
    VisitRoutes([](CRoutingEngine& engine) { engine.ComputeTraffic(); });
}

// --- Downloads of the weather

bool CSceneExtensions::IsPending(uint32_t key) const {
    // Before the first download there is no downloader, and so nothing is pending.
    return m_weatherDownloads && m_weatherDownloads->IsPending(key);
}

bool CSceneExtensions::Download(const TRequests& requests) {
    // The downloader is made at the first request and then kept, because it is what IsPending()
    // asks about keys that are still under way. It reports finished tiles to OnTileDownloaded().
    if (!m_weatherDownloads) m_weatherDownloads.reset(new CWeatherDownloader(*this, GetWeatherFolder()));
    return m_weatherDownloads->Download(m_scene.GetEngine().GetOwner().GetWebServiceUrl("weather/get.php"), requests);
}

// The tile is offered to the open maps and not only to the current one, which may have changed
// since the request.
void CSceneExtensions::OnTileDownloaded(uint32_t key) {
    m_scene.GetMaps().GetOpenMaps().OnWeatherDownloaded(key);
}
