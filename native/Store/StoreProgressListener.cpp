/*
 * Carries one request through the store, from fetching its item to the call of OnNotifyComplete in
 * the derived class. The store answers through NotifyComplete, where TakeEnd starts again after a
 * reopening, reopens a closed store, or moves m_eState to m_eNextState and passes the reason on.
 * Requests share one store through the session, so a busy one may mean waiting for a turn.
 */
#include "native/Store/StoreProgressListener.h"

#include <new>
#include <utility>

#include "native/Log.h"

using namespace z48Api;

namespace {

constexpr bool IsStoreClosed(int32_t code) {
    return code == KCouldNotStart || code == KSessionClosed;
}

}  // namespace

void StoreProgressListener::Start() {
    // TakeEnd collects the item only in this state, with Ready as the next.
    m_eState = GettingItem;
    GetContentStoreItem();
}

void StoreProgressListener::GiveWayTo(const StoreProgressListener*) {
    m_hasGivenWay = true;
    if (IsAbandoned()) m_session.GetCatalog().CancelOpenCatalog(this);
}

// After giving way the UI hears nothing, but a request that brings content still marks its item as
// failed.
void StoreProgressListener::Fail(int32_t result) {
    if (!m_hasGivenWay) return GetTasks().NotifyUiError(result);
    if (BringsContent()) GetTasks().NotifyUpdateProgress(m_nItemId, StoreTasks::kFailed);
}

// --- Requests

void StoreProgressListener::GetContentStoreItem() {
    m_eNextState = Ready;
    IContentStore& store = m_session.GetContentStore();
    const int32_t result =
        Request([&] { return store.AsyncGetContentStoreItem(m_pContentStoreItem, m_nItemId, this); });
    BRIDGE_LOG("trying to get IContentStoreItem %lld, ret:%d", static_cast<long long>(m_nItemId), result);
    if (result >= KNoError) return;
    // Closing the store affects every request in it, so this is done only when no other is at
    // work.
    if (result == KInUse && m_canReopen && !m_session.HasOthersAtWork(*this)) {
        BRIDGE_LOG("got KInUse, reinit content store");
        m_session.CloseContentStore();
        Reopen();
    } else {
        OnRefused(result);
    }
}

int32_t StoreProgressListener::AsyncOpenContentStore() {
    // Set before the call; a refusal clears it here because no completion will follow, otherwise
    // NotifyComplete does.
    m_isOpening = true;
    const int32_t result = Request([&] { return m_session.GetContentStore().AsyncOpenContentStore(this); });
    if (result < KNoError) m_isOpening = false;
    return result;
}

int32_t StoreProgressListener::OpenContentStore() {
    const LogBracket bracket("OpenContentStore");
    int32_t result = AsyncOpenContentStore();
    if (result < KNoError) BRIDGE_LOG("OpenContentStore AsyncOpenContentStore, error:%d", result);
    // Only KInUse is worth closing the store and trying once more; the second result is final.
    if (result != KInUse) return result;
    m_session.CloseContentStore();
    result = AsyncOpenContentStore();
    if (result < KNoError) {
        BRIDGE_LOG("init content store failed again after close content store, error:%d", result);
    }
    return result;
}

// A store that does not open must not be asked for ever.
bool StoreProgressListener::Reopen() {
    if (!m_canReopen) return false;
    if (m_session.IsOpeningStore()) return m_session.WaitForTurn(shared_from_this());
    m_canReopen = false;
    m_isReopening = true;
    const int32_t result = OpenContentStore();
    if (result < KNoError) Fail(result);
    return true;
}

void StoreProgressListener::OnRefused(int32_t result) {
    if (result == KInUse && m_session.WaitForTurn(shared_from_this())) return;
    if (IsStoreClosed(result)) BRIDGE_LOG("StoreManager::NotifyUiError KCouldNotStart");
    if (!IsStoreClosed(result) || !Reopen()) Fail(result);
}

// --- What the store tells

void StoreProgressListener::NotifyStart(bool determinate) {
    BRIDGE_LOG("StoreProgressListener start %d", determinate);
    OnNotifyStart(determinate);
}

void StoreProgressListener::NotifyComplete(int32_t reason, const IString*) {
    // Keeps this object alive to the end, as LetGo may drop the last other reference.
    const auto self = shared_from_this();
    m_isOpening = false;
    BRIDGE_LOG("StoreProgressListener NotifyComplete state %d reason %d", m_eState, reason);
    try {
        TakeEnd(reason);
    } catch (const std::bad_alloc&) {
        BRIDGE_LOG("Out of memory");
    }
    m_session.LetGo(self);
    m_session.StartWaiting();
}

void StoreProgressListener::TakeEnd(int32_t reason) {
    if (IsAbandoned()) return;
    const bool isEnding = m_eNextState >= Finishing;
    // The exchange stands first so that the flag is cleared whatever the reason.
    if (std::exchange(m_isReopening, false) && reason >= KNoError && !isEnding) return Start();
    if (IsStoreClosed(reason) && !isEnding) {
        BRIDGE_LOG("got KCouldNotStart, open content store");
        if (Reopen()) return;
    }
    if (m_eState == GettingItem && m_eNextState == Ready && reason >= KNoError) reason = TakeItem();
    BRIDGE_LOG("change state from %d to %d", m_eState, m_eNextState);
    // Advanced before the call, so the derived class sees the stage just reached.
    m_eState = m_eNextState;
    OnNotifyComplete(reason);
}

// The store keeps the item. It may go whenever the store is closed, so it is looked up each time.
int32_t StoreProgressListener::TakeItem() {
    // Emptied at once, so the pointer released below is not kept.
    IContentStoreItem* const item = std::exchange(m_pContentStoreItem, nullptr);
    if (!item) {
        BRIDGE_LOG("m_pContentStoreItem = null");
        return KFailed;
    }
    const int64_t id = item->GetId();
    BRIDGE_LOG("got IContentStoreItem %lld (expecting %lld)", static_cast<long long>(id),
               static_cast<long long>(m_nItemId));
    item->Release();
    return id == m_nItemId && GetItem() ? KNoError : KFailed;
}

// --- Opening the store for its own sake

void OpenContentStoreProgressListener::Start() {
    // Not OpenContentStore: a busy store leads to OnRefused and a wait, not to closing it.
    const int32_t result = AsyncOpenContentStore();
    BRIDGE_LOG("OpenContentStoreProgressListener AsyncOpenContentStore %d", result);
    if (result < KNoError) OnRefused(result);
}

void OpenContentStoreProgressListener::OnNotifyComplete(int32_t reason) {
    BRIDGE_LOG("OpenContentStoreProgressListener complete");
    reason < KNoError ? GetTasks().NotifyUiError(reason) : GetTasks().NotifyUiComplete();
}
