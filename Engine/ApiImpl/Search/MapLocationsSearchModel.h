// What a search of the maps has found, as landmarks and areas. It is the same for a search on the device and one at the
// map server: both keep their results in a location engine.
//
// A model serves one search. Engine thread only.
#pragma once

#include <memory>
#include <optional>

#include "Engine/ApiImpl/Search/SearchModelHelper.h"
#include "Engine/ApiImpl/Search/Searchable.h"
#include "SearchSys/src/Location/PRLocation.h"

class CMapLocationsSearchModel : public ISearchable, public ISearchResultSource, public z48PHeapObject {
public:
    int32_t GetSearchableType() const override { return kMapLocations; }
    ISearchResultSource& GetResultSource() override { return *this; }

    // Where that is known.
    virtual std::optional<int32_t> GetProgressPercent() const { return std::nullopt; }
    // Once it is finished and its result is ready.
    int32_t GetCount() const override { return m_pLocationEngine ? m_pLocationEngine->GetResults().GetItemCount() : 0; }
    bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark, uint32_t fields) override;
    int32_t GetAdminAreaCount() const {
        return m_pLocationEngine ? m_pLocationEngine->GetResults().GetAdminCount() : 0;
    }
    // The index lies below the count.
    CAdminItemView GetAdminArea(int32_t index) const { return m_pLocationEngine->GetResults().GetAdmin(index); }

protected:
    explicit CMapLocationsSearchModel(const IUIString& strings) : m_helper(&strings) { m_helper.SetIconForAll(); }

    std::unique_ptr<CLocationEngine> m_pLocationEngine;

private:
    CSearchModelHelper m_helper;
};
