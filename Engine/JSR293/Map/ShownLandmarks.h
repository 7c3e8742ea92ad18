// Which landmarks a map service shows, and how it keeps up with the stores that they lie in.
#pragma once

#include "Engine/JSR293/Map/CategoryFilterSet.h"

class CMapService;

class CShownLandmarks final : private IDisplayContentObserver, private z48Api::ILandmarkStoreManagerListener {
public:
    // Two of the engine's own stores are shown from the start.
    CShownLandmarks(CMapService& service, z48Api::ILandmarkStoreManager& stores);
    ~CShownLandmarks() override;

    CCategoryFilterSet& GetFilter() { return m_filter; }
    const CCategoryFilterSet& GetFilter() const { return m_filter; }

private:
    void OnDisplayContentChanged() override { RenewLabels(); }
    void OnDisplayContentCleared() override { RenewLabels(); }

    void LandmarkCreated(int32_t, int32_t) override { RenewLabels(); }
    void LandmarkUpdated(int32_t storeId, int32_t landmarkId) override;
    void LandmarkRemoved(int32_t, int32_t) override { Redraw(); }
    // The filter hears of categories itself.
    void CategoryCreated(int32_t, int32_t) override {}
    void CategoryUpdated(int32_t, int32_t) override {}
    void CategoryRemoved(int32_t, int32_t) override {}
    void LandmarkStoreCreated(int32_t) override { Redraw(); }
    void LandmarkStoreRemoved(int32_t) override { Redraw(); }

    void RenewLabels();
    void Redraw();

    CMapService& m_service;
    z48Api::ILandmarkStoreManager& m_stores;
    CCategoryFilterSet m_filter;
};
