// Which landmarks a map service shows, and how it keeps up with the stores that they lie in.
//
// It holds a store from the first frame that asks for it until the store leaves the filter or is removed.
#pragma once

#include "Engine/JSR293/Map/CategoryFilterSet.h"
#include "Engine/Landmarks/LandmarksSpatialIndex.h"
#include "Engine/MapResExt/LandmarkSources.h"

class CLandmarkStore;
class CMapService;
class CPrivateLandmarkStore;

class CShownLandmarks final : public ILandmarkSources,
                              private IDisplayContentObserver,
                              private z48Api::ILandmarkStoreManagerListener {
public:
    // Two of the engine's own stores are shown from the start.
    CShownLandmarks(CMapService& service, z48Api::ILandmarkStoreManager& stores);
    ~CShownLandmarks() override;

    CCategoryFilterSet& GetFilter() { return m_filter; }
    const CCategoryFilterSet& GetFilter() const { return m_filter; }
    // The next frame reads them again.
    void Outdate() { ++m_revision; }

    const z48Api::ICategoryFilter& GetShown() const override { return m_filter; }
    TDisplayMode GetDisplayMode(int32_t storeId) const override;
    uint32_t GetRevision() const override { return m_revision; }
    bool FindInEnvelope(int32_t storeId, const z48PEnvelopei& area, TIds& ids) override;
    bool GetCategories(const TLandmarkKey& key, TIds& ids) override;
    bool Read(const TLandmarkKey& key, z48ApiImpl::ELandmarkFields fields,
              z48ApiImpl::CLandmarkImpl& landmark) override;

private:
    // The cells of a file's index are far larger than a view. What lies in and around the view is looked up once, and
    // serves until the view has moved away or the store has changed.
    struct TSurroundings {
        z48PEnvelopei area;
        z48std::vector<TLandmarkSpot> spots;
    };

    void OnDisplayContentChanged() override { RenewLabels(); }
    void OnDisplayContentCleared() override;

    void LandmarkCreated(int32_t storeId, int32_t) override;
    void LandmarkUpdated(int32_t storeId, int32_t) override;
    void LandmarkRemoved(int32_t storeId, int32_t) override;
    // The filter hears of categories itself.
    void CategoryCreated(int32_t, int32_t) override {}
    void CategoryUpdated(int32_t, int32_t) override {}
    void CategoryRemoved(int32_t, int32_t) override {}
    void LandmarkStoreCreated(int32_t storeId) override { LetGo(storeId); }
    void LandmarkStoreRemoved(int32_t storeId) override { LetGo(storeId); }

    // Null for a store of another sort, and for one that can't be opened.
    z48Api::ILandmarkStore* Hold(int32_t storeId, int32_t type);
    CLandmarkStore* HoldFile(int32_t storeId);
    CPrivateLandmarkStore* HoldList(int32_t storeId);
    // Null when the index can't be read.
    const TSurroundings* GetSurroundings(CLandmarkStore& file, const z48PEnvelopei& area);
    template <class Goes>
    void ReleaseIf(Goes goes);
    void LetGo(int32_t storeId);

    void RenewLabels();
    void Redraw();

    CMapService& m_service;
    z48Api::ILandmarkStoreManager& m_stores;
    CCategoryFilterSet m_filter;
    z48std::map<int32_t, z48Api::ILandmarkStore*> m_held;  // null for one that is not tried again
    z48std::map<int32_t, TSurroundings> m_surroundings;    // of those that are held
    uint32_t m_revision = 0;
};
