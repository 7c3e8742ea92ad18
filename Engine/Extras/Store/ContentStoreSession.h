// The client of the content store: opens a session with its server and owns what belongs to it, the items, their
// catalogue and the check for updates.
//
// A request is a line of text: a verb and parameters, see StoreParams.h. The installed items are there without a
// session.
//
// Engine thread only.
#pragma once

#include <memory>

#include "Engine/Extras/Store/ContentItems.h"
#include "Engine/Extras/Store/ContentStoreCatalog.h"
#include "Engine/Extras/Store/LevelFiles.h"
#include "Platform/Internet/WebRequest.h"

class CContentStoreUpdates;

class CContentStoreSession final : public z48Api::IContentStore, private IWebRequestOwner {
    using EApiResult = z48Api::EApiResult;
    using IProgressListener = z48Api::IProgressListener;

public:
    explicit CContentStoreSession(IContentOwner& owner);
    ~CContentStoreSession() override;
    // Looks at what is installed. To be called once, when the owner is ready for its items.
    void Init();

    bool IsOpen() const override { return m_isOpen; }
    EApiResult AsyncOpenContentStore(IProgressListener* listener) override;
    EApiResult CancelOpenContentStore(IProgressListener* listener) override { return m_request.Cancel(listener); }
    // The listener of a session that is being opened hears nothing more.
    EApiResult CloseContentStore() override;

    CContentStoreCatalog& GetCatalog() override { return m_catalog; }
    EApiResult AsyncGetContentStoreItem(z48Api::IContentStoreItem*& item, int64_t id,
                                        IProgressListener* listener) override;
    EApiResult CancelGetContentStoreItem(IProgressListener* listener) override;
    CContentStoreItem* GetDetailedItem(int64_t id) override;

    EApiResult AsyncCheckUpdates(IProgressListener* listener) override;
    EApiResult CancelCheckUpdates(IProgressListener* listener) override;
    EApiResult SetCustom(int32_t value) override;

    IOnlineEngine& GetEngine() const { return m_owner.GetEngine(); }
    CContentItems& GetItems() { return m_items; }
    const z48PAString& GetSessionId() const { return m_id; }
    CLevelFiles GetLevelFiles() const;

private:
    int32_t OnReply(int32_t code, IWebReply* reply) override;

    IContentOwner& m_owner;
    bool m_isOpen = false;
    z48PAString m_id;
    CContentItems m_items;
    CContentStoreCatalog m_catalog;
    std::unique_ptr<CContentStoreUpdates> m_updates;  // once there was a check
    z48PWebRequest m_request;
};
