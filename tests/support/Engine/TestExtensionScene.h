// The scene as the extensions of the map see it. It answers what a test has set and counts what it is told.
#pragma once

#include <string>

#include "Engine/MapResExt/RoadBlock.h"

// Stands in for the scene with preset answers and a record of what it was told. The getters return
// the public fields or constants, whatever arguments they get. Calls that change something are
// either counted or added as a word to told, so a test can check which came and in what order.
class TestExtensionScene : public IRoadBlockScene {
public:
    int32_t GetCurrentMapId() const override { return mapId; }
    bool IsMetric() const override { return metric; }
    // Only counted, so it leaves no trace in told; the same goes for UnregisterLandmarkStore.
    void RemoveOwnedLabels() override { ++labelRemovals; }
    void RefreshLabels() override { told += "labels "; }
    void UnregisterLandmarkStore(z48Api::ILandmarkStore&) override { ++unregistered; }

    z48PEnvelopei GetVisibleRect() const override { return visible; }
    float GetCameraAltitude() const override { return 500; }
    // A pixel is ten units.
    vec2i MapToScreen(const vec2i& place) const override { return place / 10; }
    // In pixels of MapToScreen, so an icon covers 250 by 200 map units.
    vec2i GetIconSize() const override { return {25, 20}; }

    bool WarnsOfCameras() const override { return warnsOfCameras; }
    std::optional<vec2i> GetVehiclePosition() const override { return vehicle; }
    bool IsRouteActive() const override { return hasRoute; }
    // The place and the distance asked for are ignored; the answer is onRoute, which is empty
    // until a test fills it.
    std::optional<TPlaceAhead> FindAheadOnRoute(const vec2i&, int32_t) const override { return onRoute; }

    const ITmcData* GetTmcData() const override { return traffic; }
    TLinkRef GetVehicleRoad() const override { return vehicleRoad; }
    std::optional<int32_t> FindSlowRoad(std::span<const TTmcLink>) const override { return slowRoad; }
    CQTMapMgr* GetShownMap() const override { return map; }
    bool IsTrafficLayerVisible() const override { return showsTraffic; }
    bool IsTrafficAccepted() const override { return acceptsTraffic; }
    double GetUnitsPerPixel() const override { return unitsPerPixel; }
    float GetLongitudeScale() const override { return 1; }
    void RemoveRoadBlockLabels() override { told += "blocks "; }
    void RefreshViews() override { told += "views "; }
    void OnTrafficDownload(ITmcObserver::TUpdateType) override { told += "download "; }
    void ClearRouteTraffic() override { told += "clear "; }
    void ComputeRouteTraffic() override { told += "compute "; }

    int32_t mapId = 7;
    bool metric = true;
    recti visible{-18000000, -9000000, 18000000, 9000000};
    bool warnsOfCameras = true;
    std::optional<vec2i> vehicle;
    bool hasRoute = false;
    std::optional<TPlaceAhead> onRoute;
    // Not owned, like map below: what a test puts here must live as long as the scene is used.
    const ITmcData* traffic = nullptr;
    TLinkRef vehicleRoad;
    std::optional<int32_t> slowRoad;
    CQTMapMgr* map = nullptr;
    bool showsTraffic = true;
    bool acceptsTraffic = true;
    // Does not affect MapToScreen, which divides by ten whatever is set here.
    double unitsPerPixel = 1;

    int labelRemovals = 0;
    int unregistered = 0;
    // The words in the order of the calls, each with a blank behind it: "labels views " after
    // RefreshLabels and RefreshViews. Nothing here empties it between steps.
    std::string told;
};
