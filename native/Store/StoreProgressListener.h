// One request of Java's to the content store, from its command to its last answer. Each kind is a class of its own.
//
// Most begin with fetching the item that they are about, and go on when it is there. A store that turns out to be
// closed is opened, once, and the request begins anew.
//
// Java may do everything from inside any callback, also begin the next request. The one that was under way then ends
// without another word to the tasks, unless it brings content.
#pragma once

#include <memory>

#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/TryStep.h"
#include "native/Store/StoreSession.h"

class StoreProgressListener : public z48Api::IProgressListener,
                              public std::enable_shared_from_this<StoreProgressListener> {
public:
    explicit StoreProgressListener(StoreSession& session, int64_t itemId = 0) : m_session(session), m_nItemId(itemId) {}

    virtual void Start();
    // Null stands for a command that is done at once.
    virtual void GiveWayTo(const StoreProgressListener* next);
    bool HasGivenWay() const { return m_hasGivenWay; }
    bool IsAbandoned() const { return m_hasGivenWay && !BringsContent(); }
    bool IsOpeningStore() const { return m_isOpening; }
    // Content is on its way, which would stop when the store is closed.
    virtual bool IsTransferring() const { return false; }

    // IProgressListener
    void NotifyStart(bool determinate) override;
    void NotifyProgress(int32_t percent) override { OnNotifyProgress(percent); }
    void NotifyComplete(int32_t reason, const z48Api::IString* text) override;

protected:
    // What has been reached, and what will be with the end of the running request.
    enum LISTENERSTATE : int32_t {
        GettingItem = 1,
        Ready = 2,  // the store is open, or the item is there
        Running = 3,
        Finishing = 4,
        Paused = 6,
        Cancelled = 7,
    };

    virtual void OnNotifyStart(bool) {}
    virtual void OnNotifyProgress(int32_t) {}
    virtual void OnNotifyComplete(int32_t reason) = 0;
    // Such a request goes on when it has given way, and tells its progress.
    virtual bool BringsContent() const { return false; }

    // Makes a request with this object as its listener. Answers the store's result.
    template <class Call>
    int32_t Request(Call call) {
        m_session.Hold(shared_from_this());
        int32_t result = z48Api::KOutOfMemory;
        z48PTryStep([&] { result = call(); });
        if (result < z48Api::KNoError) m_session.LetGo(shared_from_this());
        return result;
    }
    void GetContentStoreItem();
    // Opening answers a negative code when the store can't even begin. OpenContentStore closes it first if need be.
    int32_t AsyncOpenContentStore();
    int32_t OpenContentStore();
    // The store has refused a request at once: waits or opens it, if that is what is missing, or tells Java.
    void OnRefused(int32_t result);

    // Tells Java that there is nothing more to come.
    void Fail(int32_t result);

    // While the store is open and knows it, otherwise null. To be asked again after each callback.
    z48Api::IContentStoreItem* GetItem() const { return m_session.GetContentStore().GetDetailedItem(m_nItemId); }
    StoreTasks& GetTasks() const { return m_session.GetTasks(); }
    // From now on there is no beginning anew.
    void SetBegun() { m_canReopen = false; }

    StoreSession& m_session;
    const int64_t m_nItemId;
    LISTENERSTATE m_eState = Ready;
    LISTENERSTATE m_eNextState = Ready;

private:
    bool Reopen();
    int32_t TakeItem();
    void TakeEnd(int32_t reason);

    z48Api::IContentStoreItem* m_pContentStoreItem = nullptr;  // filled by the store
    bool m_canReopen = true;
    bool m_isOpening = false;
    bool m_isReopening = false;  // to begin anew
    bool m_hasGivenWay = false;
};

class OpenContentStoreProgressListener final : public StoreProgressListener {
public:
    using StoreProgressListener::StoreProgressListener;
    void Start() override;

private:
    void OnNotifyComplete(int32_t reason) override;
};
