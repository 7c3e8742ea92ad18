// What the categories of a search's preferences select: types of the map's points of interest, and landmark stores of
// the user. It holds the stores open until it releases them, or goes.
#pragma once

#include "Engine/ApiImpl/SearchPreferencesImpl.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "SearchSys/src/Common/MapRecords.h"

class CLandmarkStoreBase;
class CLandmarkStoreMgr;
class CSearch;

class CSearchSelection {
public:
    explicit CSearchSelection(CLandmarkStoreMgr& manager) : m_manager(manager) {}
    ~CSearchSelection() { ReleaseStores(); }
    CSearchSelection(const CSearchSelection&) = delete;
    CSearchSelection& operator=(const CSearchSelection&) = delete;

    // Stores that are unknown, or can't be searched, are passed over.
    void Select(const z48ApiImpl::CSearchPreferencesImpl& preferences);
    const TPoiFilter::TCategories& GetPoiCategories() const { return m_PoiCategoryBits; }
    // When the search begins: a store has one filter, which others have set while this search was waiting.
    void AddStoresTo(CSearch& search) const;
    void ReleaseStores();

private:
    struct TStore {
        CLandmarkStoreBase* store = nullptr;
        z48ApiImpl::CLandmarkCategoryList categories;
    };

    void SelectPois(const z48Api::ICategoryFilter& filter, int32_t storeId);
    void SelectLandmarks(const z48Api::ICategoryFilter& filter, int32_t storeId);

    CLandmarkStoreMgr& m_manager;
    TPoiFilter::TCategories m_PoiCategoryBits{};
    z48std::list<TStore> m_Stores;
};
