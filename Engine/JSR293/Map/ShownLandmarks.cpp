#include "Engine/JSR293/Map/ShownLandmarks.h"

#include "Engine/JSR293/Map/MapService.h"
#include "Platform/Core/Unbuilt.h"

CShownLandmarks::CShownLandmarks(CMapService& service, z48Api::ILandmarkStoreManager& stores)
    : m_service(service), m_stores(stores), m_filter(&stores) {
    m_filter.AddStore(stores.GetType7StoreId());
    m_filter.AddStore(stores.GetType12StoreId());
    m_filter.SetObserver(this);
    m_stores.AddListener(this);
}

CShownLandmarks::~CShownLandmarks() {
    m_stores.RemoveListener(this);
}

// The map's copy of the landmark is read anew from its store.
void CShownLandmarks::LandmarkUpdated(int32_t, int32_t) {
    Z48_UNBUILT();
}

void CShownLandmarks::RenewLabels() {
    m_service.InvalidateLabelCache();
    Redraw();
}

void CShownLandmarks::Redraw() {
    m_service.Redraw();
}
