// What the map shows besides its tiles, as the scene has it: the manager of the extensions, with all that they and the
// weather of the open maps ask of the engine around them.
//
// Engine thread only.
#pragma once

#include "Engine/DynamicMapContent/WeatherDownloader.h"
#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/Managers/MapResExtMgr.h"
#include "Engine/Managers/Scene/SceneBuildings.h"
#include "Engine/MapRes/WeatherExtension.h"
#include "Engine/MapResExt/LandmarkData.h"
#include "Engine/MapResExt/RoadBlock.h"
#include "Engine/MapResExt/SafetyCameras/SafetyCamera.h"

class CMapPoiAlarm;
class CRenderer;
class CSceneMgr;
class IAlarmVehicle;

class CSceneExtensions final : public z48PHeapObject,
                               private ILandmarkScene,
                               private IRoadBlockScene,
                               private ISafetyCameraScene,
                               private IWeatherScene,
                               private IWeatherTileListener,
                               private IOpenGLStatus {
public:
    explicit CSceneExtensions(CSceneMgr& scene) : m_scene(scene), m_buildings(scene), m_manager(*this) {}
    ~CSceneExtensions() override;

    // Once the engine has its renderer. Road blocks are shown even when the others have failed.
    bool InitExtras();

    CMapResExtMgr& GetManager() { return m_manager; }
    const CSceneBuildings& GetBuildings() const { return m_buildings; }
    void OnCurrentMapChanged();
    // For whoever keeps traffic messages. Null before InitExtras.
    ITmcObserver* GetRoadBlocks() const;
    // For a map that is opened.
    std::unique_ptr<CWeatherExtension> CreateWeather();
    std::unique_ptr<CMapPoiAlarm> CreatePoiAlarm() const;

    // Null as long as nobody knows the vehicle.
    void SetVehicle(const IAlarmVehicle* vehicle) { m_vehicle = vehicle; }
    const IAlarmVehicle* GetVehicle() const { return m_vehicle; }

    // The extensions and the weather of the current map follow the layers of the view.
    void UpdateVisibility(float altitude);

private:
    // IMapResExtScene
    int32_t GetCurrentMapId() const override;
    bool IsMetric() const override;
    void RemoveOwnedLabels() override;
    void RefreshLabels() override;
    void UnregisterLandmarkStore(z48Api::ILandmarkStore& store) override;
    z48PEnvelopei GetVisibleRect() const override;
    float GetCameraAltitude() const override;
    vec2i MapToScreen(const vec2i& place) const override;
    vec2i GetIconSize() const override;
    bool WarnsOfCameras() const override;
    std::optional<vec2i> GetVehiclePosition() const override;
    bool IsRouteActive() const override;
    std::optional<TPlaceAhead> FindAheadOnRoute(const vec2i& place, int32_t tolerance) const override;

    // ILandmarkScene
    ILandmarkSources* GetLandmarkSources() const override;
    bool IsLandmarkLayerVisible() const override;
    bool IsTopDown() const override;
    bool ShowsPoisInPins() const override;
    std::optional<recti> GetPoiBox(const TOwnedPoi& poi) const override;
    bool IsDrawn(const TOwnedPoi& poi) const override;
    z48PEnvelopei GetPickArea(const z48PEnvelopei& cursorArea, EPickArea kind) const override;
    int32_t GetSelectionId() const override;

    // IRoadBlockScene
    const ITmcData* GetTmcData() const override;
    TLinkRef GetVehicleRoad() const override;
    std::optional<int32_t> FindSlowRoad(std::span<const TTmcLink> roads) const override;
    CQTMapMgr* GetShownMap() const override;
    bool IsTrafficLayerVisible() const override;
    bool IsTrafficAccepted() const override;
    double GetUnitsPerPixel() const override;
    float GetLongitudeScale() const override;
    void RemoveRoadBlockLabels() override;
    void RefreshViews() override;
    void OnTrafficDownload(ITmcObserver::TUpdateType type) override;
    void ClearRouteTraffic() override;
    void ComputeRouteTraffic() override;
    template <class Visit>
    void VisitRoutes(Visit visit) const;

    // ISafetyCameraScene
    z48PWString GetExtrasFolder() const override;
    const char16_t* FindString(int32_t id) const override;
    TLanguageCode GetTextLanguage() const override;
    bool RegisterLandmarkStore(z48Api::ILandmarkStore& store) override;
    bool IsCameraLayerVisible() const override;
    const z48Api::ICategoryFilter* GetShownCategories() const override;
    bool IsPlaceVisible(const vec2i& place) const override;

    // IWeatherScene, and for cameras
    bool IsCellVisible(const z48PEnvelopei& cell) const override;
    bool IsConnectionAllowed() const override;
    bool IsPending(uint32_t key) const override;
    bool Download(const TRequests& requests) override;

    void OnTileDownloaded(uint32_t key) override;

    void OnResetContext() override { m_manager.DropBuildingData(); }

    bool IsPoiLayerVisible(uint32_t layer) const;

    CSceneMgr& m_scene;
    CSceneBuildings m_buildings;
    CMapResExtMgr m_manager;
    CRenderer* m_renderer = nullptr;  // that it observes
    const IAlarmVehicle* m_vehicle = nullptr;
    std::unique_ptr<CWeatherDownloader> m_weatherDownloads;
};
