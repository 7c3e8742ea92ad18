// Which landmark categories a map shows, an alarm service watches or a search looks through.
//
// Drawing asks for every point of interest, so each store keeps its categories sorted in one block.
#pragma once

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/LandmarkStore.h"
#include "Platform/Core/Z48Std.h"

class IDisplayContentObserver {
public:
    // There is more to show, or less.
    virtual void OnDisplayContentChanged() = 0;
    virtual void OnDisplayContentCleared() = 0;

protected:
    ~IDisplayContentObserver() = default;
};

// Engine thread only.
class CCategoryFilterSet final : public z48Api::ICategoryFilter,
                                 public z48PHeapObject,
                                 private z48Api::ILandmarkStoreManagerListener {
public:
    // Without a manager no store is known.
    explicit CCategoryFilterSet(z48Api::ILandmarkStoreManager* stores);
    ~CCategoryFilterSet() override;
    CCategoryFilterSet(const CCategoryFilterSet&) = delete;
    CCategoryFilterSet& operator=(const CCategoryFilterSet&) = delete;

    void SetObserver(IDisplayContentObserver* observer) { m_observer = observer; }
    // Takes over the stores of the other filter. One that is in both keeps its own categories.
    z48Api::EApiResult TakeStores(const ICategoryFilter& other);

    int32_t GetStoreCount() const override { return static_cast<int32_t>(m_stores.size()); }
    bool HasStore(int32_t storeId) const override { return m_stores.contains(storeId); }
    bool Contains(int32_t storeId, int32_t categoryId) const override;
    int32_t GetStoreId(int32_t index) const override;
    int32_t GetCategoryCount(int32_t storeId) const override;
    int32_t GetCategoryId(int32_t storeId, int32_t index) const override;

    z48Api::EApiResult Add(int32_t storeId, int32_t categoryId) override;
    z48Api::EApiResult AddList(int32_t storeId, const z48Api::IList<z48Api::ILandmarkCategory>& categories) override;
    z48Api::EApiResult AddStore(int32_t storeId) override;
    z48Api::EApiResult Remove(int32_t storeId, int32_t categoryId) override;
    z48Api::EApiResult RemoveStore(int32_t storeId) override;

private:
    using TCategories = z48std::vector<int32_t>;  // ascending

    void LandmarkCreated(int32_t, int32_t) override {}
    void LandmarkUpdated(int32_t, int32_t) override {}
    void LandmarkRemoved(int32_t, int32_t) override {}
    void CategoryCreated(int32_t, int32_t) override {}
    void CategoryUpdated(int32_t, int32_t) override { TellCleared(); }
    void CategoryRemoved(int32_t, int32_t) override { TellCleared(); }
    void LandmarkStoreCreated(int32_t) override {}
    void LandmarkStoreRemoved(int32_t) override { TellCleared(); }

    const TCategories* Find(int32_t storeId) const;
    void TellChanged();
    void TellCleared();

    z48Api::ILandmarkStoreManager* const m_manager;
    IDisplayContentObserver* m_observer = nullptr;
    z48std::map<int32_t, TCategories> m_stores;
};
