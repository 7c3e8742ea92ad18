/*
 * Asks the store for levels of its catalogue and passes the items on to Java. The walk through a
 * whole catalogue is depth first and driven by completions: traverseItem sends items until it must
 * open a folder or return to the parent, and the end of that request calls it again. Between
 * requests, m_path alone remembers the open folders and the place in each. The searches don't
 * walk; they send the current level once it holds their results. The catalogue object is the
 * session's, so a new request replaces the level that an earlier one has opened.
 */
#include "native/Store/Kinds/CatalogListeners.h"

#include <algorithm>

#include "native/Log.h"
#include "native/Store/StoreItems.h"

using namespace z48Api;

namespace {

// Whose first level Java wants to have before the walk.
constexpr bool IsFirstLevelSentAhead(int32_t type) {
    return type == 1 || type == 2 || type == 4 || type == 5;
}

}  // namespace

// --- A whole catalogue

void OpenCatalogTypeProgressListener::Start() {
    // An empty path tells OnNotifyComplete that the next answer is the root, so a restart must
    // clear it.
    m_path.clear();
    m_eNextState = Ready;
    const int32_t result = Request(
        [&] { return m_session.GetCatalog().AsyncOpenCatalogType(static_cast<EExtrasType>(m_iType), this, nullptr); });
    if (result >= KNoError) return;
    BRIDGE_LOG("AsyncOpenCatalogType failed, error code:%d", result);
    OnRefused(result);
}

// A request that can't be cancelled yet is the last one all the same.
void OpenCatalogTypeProgressListener::Cancel() {
    // IsStopped looks at this, so a walk that is just calling Java ends at its next check.
    m_eNextState = Cancelled;
    BRIDGE_LOG("CancelOpenCatalog, ret:%d", m_session.GetCatalog().CancelOpenCatalog(this));
    m_session.EndWaiting(*this);
}

void OpenCatalogTypeProgressListener::OnNotifyComplete(int32_t reason) {
    // Comes before the look at the reason: a cancelled walk is reported as cancelled even if the
    // request ended with an error.
    if (m_eState == Cancelled) return GetTasks().NotifyUiCancelled();
    if (reason < KNoError) return GetTasks().NotifyUiError(reason);
    if (m_path.empty()) {
        constexpr int64_t kRoot = 0;
        // The root goes in with id 0 and nextItem 0. From now on completions are those of folders
        // opened or left.
        m_path = {{kRoot}};
        SetBegun();
        if (IsFirstLevelSentAhead(m_iType)) SendFirstLevel();
    }
    traverseItem();
    // From inside a callback: no request of the walk is left to end.
    if (m_eNextState == Cancelled && !HasGivenWay()) GetTasks().NotifyUiCancelled();
}

// Leaves m_path alone, so the walk afterwards begins at item 0 and sends the same items again,
// then with their level.
void OpenCatalogTypeProgressListener::SendFirstLevel() const {
    const IContentStoreCatalog& catalog = m_session.GetCatalog();
    BRIDGE_LOG(" ContinentCallback count %d", catalog.GetCount());
    for (int32_t i = 0; !IsStopped() && i < catalog.GetCount(); ++i) {
        JNIContentStoreItem bundle;
        bundle.Init(catalog.GetItem(i));
        GetTasks().CallbackAddBundle(bundle);
    }
    EndBatch();
}

// Closes one batch and begins the next. The check is repeated because Java may cancel in the first
// of the two callbacks.
void OpenCatalogTypeProgressListener::EndBatch() const {
    if (!IsStopped()) GetTasks().CallbackResult();
    if (!IsStopped()) GetTasks().CallbackStart();
}

// Goes on until the store has to open another level, whose end leads here again.
void OpenCatalogTypeProgressListener::traverseItem() {
    const IContentStoreCatalog& catalog = m_session.GetCatalog();
    // The root is level 0, and a folder opened from it shows its items as level 1.
    const auto level = static_cast<int32_t>(m_path.size()) - 1;
    // Refers into m_path, which OpenFolder and LeaveFolder change. Both are therefore called as
    // the last step, and the index must not be used after them.
    int32_t& index = m_path.back().nextItem;
    BRIDGE_LOG("StoreManager::traverseItem level:%d(0) index:%d got %d items", level, index, catalog.GetCount());
    for (; !IsStopped(); ++index) {
        // Null marks the end of the level, also for an empty folder at index 0.
        IContentStoreItem* const item = catalog.GetItem(index);
        if (!item) {
            BRIDGE_LOG("m_iCurrentIndex[m_iCurrentLevel(%d)](%d) >= browser.GetCount()(%d)", level, index,
                       catalog.GetCount());
            return LeaveFolder();
        }
        // Both are read before the callback to Java, and the item is not touched after it.
        const int64_t id = item->GetId();
        const bool isFolder = item->IsCatalog();
        BRIDGE_LOG("StoreManager::traverseItem item level:%d index:%d catalog:%d pointer:%p", level, index, isFolder,
                   static_cast<void*>(item));
        JNIContentStoreItem bundle;
        bundle.Init(item);
        bundle.SetLevel(m_iType, level);
        GetTasks().CallbackAddBundle(bundle);
        // A folder that is already open further up is sent like an item, and the loop goes on
        // behind it. Otherwise the walk would never end.
        if (isFolder && !IsInside(id)) return OpenFolder(id, index);
    }
}

// Looks at the open folders only, not at all that were visited: a folder that lies in two others
// is walked in both.
bool OpenCatalogTypeProgressListener::IsInside(int64_t folder) const {
    return std::ranges::count(m_path, folder, &TOpenFolder::id) > 0;
}

void OpenCatalogTypeProgressListener::OpenFolder(int64_t folder, int32_t index) {
    if (IsStopped()) return;
    const int32_t result = Request([&] { return m_session.GetCatalog().AsyncOpenCatalog(index, this); });
    BRIDGE_LOG("StoreManager::traverseItem AsyncOpenCatalog %d", result);
    // The new level starts at 0, while the parent's nextItem stays on this folder until
    // LeaveFolder moves it on.
    m_path.push_back({folder});
    // Java must not wait for the rest.
    if (result < KNoError) GetTasks().NotifyUiError(result);
}

void OpenCatalogTypeProgressListener::LeaveFolder() {
    m_path.pop_back();
    // The root itself has been left, so the whole catalogue is told.
    if (m_path.empty()) {
        BRIDGE_LOG("no more items");
        return GetTasks().CallbackEnd();
    }
    // Steps over the folder just finished. If it was item 2 of its parent, the walk goes on there
    // with item 3 once the parent is open again.
    const int32_t next = ++m_path.back().nextItem;
    BRIDGE_LOG("open parent, parent index = %d", next);
    EndBatch();
    if (IsStopped()) return;
    const int32_t result = Request([&] { return m_session.GetCatalog().AsyncOpenParentCatalog(this); });
    if (result < KNoError) GetTasks().NotifyUiError(result);
}

// --- Searches

void CatalogSearchListener::SendResults() const {
    const IContentStoreCatalog& catalog = m_session.GetCatalog();
    const StoreAnswer answer = GetTasks().BeginAnswer();
    for (int32_t i = 0; !HasGivenWay() && i < catalog.GetCount(); ++i) {
        JNIContentStoreItem bundle;
        bundle.Init(catalog.GetItem(i));
        answer.Add(bundle);
    }
}

void OpenSearchCatalogProgressListener::Start() {
    m_eNextState = Ready;
    const int32_t result = Request(
        [&] { return m_session.GetCatalog().AsyncSearchCatalog(EUnknownExtras, m_strCountry, TString(), this); });
    if (result >= KNoError) return;
    BRIDGE_LOG("OpenSearchCatalogProgressListener failed, error:%d", result);
    OnRefused(result);
}

void OpenSearchCatalogProgressListener::Cancel() {
    m_eNextState = Cancelled;
    const int32_t result = m_session.GetCatalog().CancelOpenCatalog(this);
    if (result < KNoError) BRIDGE_LOG("CancelOpenCatalog, error:%d", result);
    m_session.EndWaiting(*this);
}

void OpenSearchCatalogProgressListener::OnNotifyComplete(int32_t reason) {
    BRIDGE_LOG("OpenSearchCatalogProgressListener complete reason : %d", reason);
    // As in the walk, a cancel outranks whatever reason the request ended with.
    if (m_eState == Cancelled) return GetTasks().NotifyUiCancelled();
    if (reason < KNoError) return GetTasks().NotifyUiError(reason);
    BRIDGE_LOG("got %d result for search country item", m_session.GetCatalog().GetCount());
    SendResults();
}

// Runs twice when all goes well. The first completion asks for the products related to the item;
// the second, known by the state Running, finds them as the current level and sends them.
void SearchRelatedProductsProgressListener::OnNotifyComplete(int32_t reason) {
    BRIDGE_LOG("SearchRelatedProductsProgressListener complete; reason #%d", reason);
    if (reason < KNoError) return GetTasks().NotifyUiError(reason);
    if (m_eState == Running) {
        BRIDGE_LOG("there are %d related items been found", m_session.GetCatalog().GetCount());
        return SendResults();
    }
    m_eNextState = Running;
    const int32_t result = Request([&] { return m_session.GetCatalog().AsyncSearchRelatedProducts(*GetItem(), this); });
    BRIDGE_LOG("SearchRelatedProductsProgressListener AsyncSearchRelatedProducts ret:%d", result);
    if (result < KNoError) GetTasks().NotifyUiError(result);
}
