// A caller's own way to the content store that everyone shares.
#pragma once

#include "Engine/Api/ContentStore.h"
#include "Platform/Core/Z48MemMgr.h"

namespace z48ApiImpl {

// Passes each call on to a content store that it holds by reference, with arguments and results
// unchanged. It keeps no state, so several of these objects over one store share its catalog, its
// items and whether it is open. Deleting one neither closes the store nor cancels what was started
// through it, as there is no destructor that would do so. The store must outlive it.
class CSharedContentStore final : public z48PHeapObject, public z48Api::IContentStore {
    using EApiResult = z48Api::EApiResult;
    using IContentStoreItem = z48Api::IContentStoreItem;
    using IProgressListener = z48Api::IProgressListener;

public:
    explicit CSharedContentStore(IContentStore& store) : m_store(store) {}

    EApiResult AsyncOpenContentStore(IProgressListener* listener) override {
        return m_store.AsyncOpenContentStore(listener);
    }
    EApiResult CancelOpenContentStore(IProgressListener* listener) override {
        return m_store.CancelOpenContentStore(listener);
    }
    // Closes the store itself, not just this caller's way to it.
    EApiResult CloseContentStore() override { return m_store.CloseContentStore(); }
    bool IsOpen() const override { return m_store.IsOpen(); }
    z48Api::IContentStoreCatalog& GetCatalog() override { return m_store.GetCatalog(); }
    EApiResult AsyncGetContentStoreItem(IContentStoreItem*& item, int64_t id, IProgressListener* listener) override {
        // The listener goes straight to the store, so it is the store that must be told to cancel
        // it.
        return m_store.AsyncGetContentStoreItem(item, id, listener);
    }
    EApiResult CancelGetContentStoreItem(IProgressListener* listener) override {
        return m_store.CancelGetContentStoreItem(listener);
    }
    IContentStoreItem* GetDetailedItem(int64_t id) override { return m_store.GetDetailedItem(id); }
    EApiResult AsyncCheckUpdates(IProgressListener* listener) override { return m_store.AsyncCheckUpdates(listener); }
    EApiResult CancelCheckUpdates(IProgressListener* listener) override { return m_store.CancelCheckUpdates(listener); }
    EApiResult SetCustom(int32_t value) override { return m_store.SetCustom(value); }

private:
    IContentStore& m_store;
};

}  // namespace z48ApiImpl
