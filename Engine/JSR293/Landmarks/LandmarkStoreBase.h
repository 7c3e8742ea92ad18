// What all landmark stores of the engine have in common: the user's saved places, the points of interest of the map,
// traffic events and results of searches.
#pragma once

#include "Engine/ApiImpl/Search/Searchable.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"

// Refuses whatever a store does not do itself, and finds nothing. Engine thread only.
class CLandmarkStoreBase : public ISearchable, public z48Api::ILandmarkStore, public z48PHeapObject {
public:
    static constexpr int32_t kUsualDistance = 20000;  // of a search around a point

    CLandmarkStoreBase(z48PWTextRef name, int32_t ownerTag) : m_name(name), m_ownerTag(ownerTag) {}

    // Makes the store usable and gives it its id.
    virtual z48Api::EApiResult Open() { return z48Api::KNoError; }
    int32_t GetOwnerTag() const { return m_ownerTag; }
    // A search keeps only landmarks of these categories.
    void SetCategoryFilter(const z48Api::IList<z48Api::ILandmarkCategory>& categories);

    int32_t GetSearchableType() const override { return -1; }
    ISearchResultSource& GetResultSource() override;
    void SetMaxDistance(int32_t metres) override { m_maxDistance = metres; }
    void AsyncSearchAround(const vec2i&, ISearchListener* listener, const z48Api::IString*) override {
        TellFinished(listener);
    }
    void AsyncSearchText(const z48ApiImpl::CStringImpl&, ISearchListener* listener) override { TellFinished(listener); }

    int32_t GetId() const override { return m_id; }
    int32_t GetStoreClass() const override { return StoreId::GetClass(m_id); }
    const z48ApiImpl::CStringImpl& GetName() const override { return m_name; }
    bool IsPublic() const override { return true; }
    z48Api::EApiResult MakePublic() override { return z48Api::KNotSupported; }

    z48Api::EApiResult AddCategory(z48Api::ILandmarkCategory&) override { return z48Api::KNotSupported; }
    z48Api::EApiResult UpdateCategory(const z48Api::ILandmarkCategory&) override { return z48Api::KNotSupported; }
    z48Api::EApiResult DeleteCategory(int32_t) override { return z48Api::KNotSupported; }
    z48Api::EApiResult GetCategory(z48Api::ILandmarkCategory&, int32_t) override { return z48Api::KNotSupported; }
    z48Api::EApiResult EnumerateCategories(z48Api::IList<z48Api::ILandmarkCategory>&) override {
        return z48Api::KNotSupported;
    }
    z48Api::EApiResult GetCategories(z48Api::IList<z48Api::ILandmarkCategory>&, int32_t) override {
        return z48Api::KNotSupported;
    }

    z48Api::EApiResult AddLandmark(z48Api::ILandmark&, int32_t) override { return z48Api::KNotSupported; }
    z48Api::EApiResult UpdateLandmark(const z48Api::ILandmark&) override { return z48Api::KNotSupported; }
    z48Api::EApiResult DeleteLandmark(int32_t) override { return z48Api::KNotSupported; }
    z48Api::EApiResult RemoveLandmarkFromCategory(int32_t, int32_t) override { return z48Api::KNotSupported; }
    z48Api::EApiResult RemoveLandmarkFromAllCategories(int32_t) override { return z48Api::KNotSupported; }

    z48Api::EApiResult GetLandmark(z48Api::ILandmark&, int32_t) override { return z48Api::KNotSupported; }
    z48Api::EApiResult GetCount(int32_t&, int32_t) override { return z48Api::KNotSupported; }
    z48Api::EApiResult FillLandmarks(z48Api::ILandmarkList&, int32_t) override { return z48Api::KNotSupported; }
    z48Api::EApiResult GetLandmarks(z48Api::ILandmarkList*& landmarks, int32_t) override {
        landmarks = nullptr;
        return z48Api::KNotSupported;
    }
    z48Api::EApiResult Search(z48Api::ILandmarkList*& landmarks, const TSearch&) override {
        landmarks = nullptr;
        return z48Api::KNotSupported;
    }

protected:
    // The greatest distance reaches from the point to its sides, as the current map measures, if there is one.
    z48PEnvelopei GetSquareAround(const vec2i& point) const;
    void TellFinished(ISearchListener* listener) {
        if (listener) listener->OnSearchableFinished(*this);
    }

    int32_t m_id = -1;
    z48ApiImpl::CStringImpl m_name;
    int32_t m_ownerTag;
    int32_t m_maxDistance = kUsualDistance;
    z48std::vector<int32_t> m_categoryFilter;
};
