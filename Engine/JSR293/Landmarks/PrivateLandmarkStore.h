// A list of landmarks that lives in memory only. It has no categories, and what is added stays as it is.
#pragma once

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreBase.h"

class CLandmarkStoreMgr;

// The landmarks that the last search has found.
class CLandmarkSelection final : public ISearchResultSource {
public:
    explicit CLandmarkSelection(const z48ApiImpl::CLandmarkList& list) : m_list(list) {}

    // Their places in the list, which may be changed.
    z48std::vector<int32_t>& GetIndexes() { return m_indexes; }

    int32_t GetCount() const override { return static_cast<int32_t>(m_indexes.size()); }
    bool FillResult(int32_t index, z48ApiImpl::CLandmarkImpl& landmark, uint32_t fields) override;

private:
    const z48ApiImpl::CLandmarkList& m_list;
    z48std::vector<int32_t> m_indexes;
};

class CPrivateLandmarkStore final : public CLandmarkStoreBase {
public:
    // What a filter has to hold for this store to be searched.
    static constexpr int32_t kOnlyCategory = 0;

    CPrivateLandmarkStore(const CLandmarkStoreMgr& manager, z48PWTextRef name, int32_t ownerTag)
        : CLandmarkStoreBase(name, ownerTag), m_manager(manager) {}

    z48Api::EApiResult Open() override;

    // Null when there is none at that place of the list.
    const z48ApiImpl::CLandmarkImpl* GetAt(int32_t index) const;
    // Adds the places in the list of those that lie in the area or on its edge.
    void SelectInEnvelope(const z48PEnvelopei& area, z48std::vector<int32_t>& indexes) const;

    int32_t GetSearchableType() const override { return 6; }
    CLandmarkSelection& GetResultSource() override { return m_results; }
    // Finds nothing without a current map, and tells nobody.
    void AsyncSearchAround(const vec2i& point, ISearchListener* listener, const z48Api::IString* text) override;
    // In the names, and case matters.
    void AsyncSearchText(const z48ApiImpl::CStringImpl& text, ISearchListener* listener) override;

    bool IsPublic() const override { return false; }
    z48Api::EApiResult MakePublic() override { return z48Api::KNoError; }

    z48Api::EApiResult DeleteCategory(int32_t) override { return z48Api::KNotAllowed; }
    z48Api::EApiResult GetCategory(z48Api::ILandmarkCategory&, int32_t) override { return z48Api::KNotFound; }
    z48Api::EApiResult EnumerateCategories(z48Api::IList<z48Api::ILandmarkCategory>&) override {
        return z48Api::KNoError;
    }

    z48Api::EApiResult AddLandmark(z48Api::ILandmark& landmark, int32_t categoryId) override;
    z48Api::EApiResult GetCount(int32_t& count, int32_t categoryId) override;
    // Adds to the list.
    z48Api::EApiResult FillLandmarks(z48Api::ILandmarkList& landmarks, int32_t categoryId) override;
    // The caller gets a list also when the category is refused.
    z48Api::EApiResult GetLandmarks(z48Api::ILandmarkList*& landmarks, int32_t categoryId) override;

private:
    static constexpr int32_t kWholeStore = -1;

    // Forgets the last results. False when the filter rules this store out.
    bool BeginSearch();

    const CLandmarkStoreMgr& m_manager;
    z48ApiImpl::CLandmarkList m_landmarks;
    CLandmarkSelection m_results{m_landmarks};
};
