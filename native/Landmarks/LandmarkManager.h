// Keeps the application's pins and places in three landmark stores of the engine, where they outlast it, and knows the
// engine's own stores.
#pragma once

#include "native/Landmarks/GreenPins.h"
#include "native/Landmarks/IndicatorPins.h"
#include "native/Landmarks/WendmarkPlaces.h"

class LandmarkManager final : private z48Api::ILandmarkStoreManagerListener {
public:
    // The engine has its services and its map service. The three stores are shown on the map.
    explicit LandmarkManager(JNIEngine& engine);
    ~LandmarkManager() override;
    LandmarkManager(const LandmarkManager&) = delete;

    // They lay on another card. Only another manager can open those that there are now.
    bool HasLostStores() const { return m_hasLostStores; }

    IndicatorPins& GetIndicatorPins() { return m_indicatorPins; }
    GreenPins& GetGreenPins() { return m_greenPins; }
    WendmarkPlaces& GetWendmarks() { return m_wendmarks; }

    // Negative when there is no such store.
    int32_t GetIndicatorPinStoreId() const { return m_indicatorPins.GetStore().GetId(); }
    int32_t GetGreenPinStoreId() const { return m_greenPins.GetStore().GetId(); }
    int32_t GetWendmarkStoreId() const { return m_wendmarks.GetStore().GetId(); }
    int32_t GetMapPoiStoreId() const { return m_stores.GetMapPoiStoreId(); }
    int32_t GetTrafficStoreId() const { return m_stores.GetTrafficStoreId(); }
    const std::vector<int32_t>& GetSafetyCameraStoreIds() const { return m_cameraStores; }

private:
    void getBuildinLandmarkStoreID();
    void LogStoreIds() const;
    bool HoldsCameras(int32_t storeId) const;
    void ShowNewCameras() const;

    void LandmarkCreated(int32_t storeId, int32_t id) override { LogEvent("LandmarkCreated", storeId, id); }
    void LandmarkUpdated(int32_t storeId, int32_t id) override { LogEvent("LandmarkUpdated", storeId, id); }
    void LandmarkRemoved(int32_t storeId, int32_t id) override { LogEvent("LandmarkRemoved", storeId, id); }
    void CategoryCreated(int32_t storeId, int32_t id) override { LogEvent("CategoryCreated", storeId, id); }
    void CategoryUpdated(int32_t storeId, int32_t id) override { LogEvent("CategoryUpdated", storeId, id); }
    void CategoryRemoved(int32_t storeId, int32_t id) override { LogEvent("CategoryRemoved", storeId, id); }
    void LandmarkStoreCreated(int32_t storeId) override;
    void LandmarkStoreRemoved(int32_t storeId) override;
    static void LogEvent(const char* event, int32_t storeId, int32_t id);

    JNIEngine& m_engine;
    z48Api::ILandmarkStoreManager& m_stores;
    IndicatorPins m_indicatorPins;
    GreenPins m_greenPins;
    WendmarkPlaces m_wendmarks;
    std::vector<int32_t> m_cameraStores;
    bool m_hasLostStores = false;
};
