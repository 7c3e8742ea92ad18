/*
 * Turns the end of a request for one store item into an answer for Java: the item's own fields,
 * the maps it affects, or its picture. The base class fetches the item and then calls
 * OnNotifyComplete with a reason; a reason below KNoError becomes a UI error, except in
 * GetStoreItemByIdProgressListener. The picture can take two rounds, one for the item and one for
 * the download, and m_eState tells which of them has just ended.
 */
#include "native/Store/Kinds/ItemListeners.h"

#include "Engine/Api/Icon.h"
#include "Engine/Api/TypeImplementation.h"
#include "native/Jni/TString.h"
#include "native/Log.h"
#include "native/Map/OffscreenBitmap.h"
#include "native/Store/StoreItems.h"

using namespace z48Api;

// --- The item itself

void GetContentStoreItemProgressListener::OnNotifyComplete(int32_t reason) {
    BRIDGE_LOG("GetContentStoreItemProgressListerner reason:%d", reason);
    if (reason < KNoError) return GetTasks().NotifyUiError(reason);
    JNIContentStoreItem bundle;
    bundle.Init(GetItem());
    GetTasks().Answer(bundle);
    BRIDGE_LOG("return item %lld", static_cast<long long>(m_nItemId));
}

void GetStoreItemByIdProgressListener::Start() {
    BRIDGE_LOG("StoreManager::GetStoreItemByIdProgressListener::Start start...");
    GetContentStoreItem();
    BRIDGE_LOG("StoreManager::GetStoreItemByIdProgressListener::Start finish...");
}

// The reason is logged but not tested: when GetItem finds nothing, Init leaves the bundle empty,
// and that empty bundle is the answer.
void GetStoreItemByIdProgressListener::OnNotifyComplete(int32_t reason) {
    BRIDGE_LOG("StoreManager::GetStoreItemByIdProgressListener::OnNotifyComplete start. reason = %d", reason);
    JNIContentStoreItem bundle;
    bundle.Init(GetItem());
    GetTasks().Answer(bundle);
    BRIDGE_LOG("StoreManager::GetStoreItemByIdProgressListener::OnNotifyComplete finish...");
}

// --- Maps that it concerns

void GetAffectedMapsProgressListener::OnNotifyComplete(int32_t reason) {
    BRIDGE_LOG("GetAffectedMapsProgressListener::OnNotifyComplete state:%d, reason:%d", m_eState, reason);
    if (reason < KNoError) return GetTasks().NotifyUiError(reason);
    // GetItem is used without a null test because TakeItem turns a failed lookup into KFailed,
    // which has returned above.
    const TString ownName(GetItem()->GetName());
    IExtrasList* const maps = GetItem()->GetAffectedMaps();
    // Begun before the null test, so an item without a list of maps still gets an answer, with no
    // entries in it.
    const StoreAnswer answer = GetTasks().BeginAnswer();
    if (!maps) return;
    for (int32_t i = 0; i < maps->GetCount(); ++i) {
        const IExtrasItem* const map = maps->GetAt(i);
        // A map with the item's own name is the item itself as far as Java is concerned, so it is
        // left out.
        if (!map || ownName == map->GetName()) continue;
        JNIExtrasItem bundle;
        bundle.Init(map);
        answer.Add(bundle);
    }
    maps->Release();
}

// --- Its picture

void DownloadImagePreviewProgressListener::Cancel() {
    static_cast<void>(BRIDGE_ASSERT(GetItem(), "m_pContentStoreItem"));
    BRIDGE_LOG("StoreManager::DownloadImagePreviewProgressListener::Cancel");
    // The next completion moves m_eState to Cancelled, which is neither Running nor Ready, so
    // OnNotifyComplete answers with KFailed even if the store reports success.
    m_eNextState = Cancelled;
    m_session.EndWaiting(*this);
}

void DownloadImagePreviewProgressListener::OnNotifyProgress(int32_t percent) {
    BRIDGE_LOG("StoreManager::DownloadImagePreviewProgressListener::NotifyProgress %d", percent);
}

void DownloadImagePreviewProgressListener::OnNotifyComplete(int32_t reason) {
    const LogBracket bracket("OnNotifyComplete");
    BRIDGE_LOG("DownloadImagePreviewProgressListener complete; state %d, reason #%d", m_eState, reason);
    if (reason < KNoError) return GetTasks().NotifyUiError(reason);
    if (m_eState == Running) return SendImage();
    if (m_eState != Ready) {
        BRIDGE_LOG("unhandled state");
        return GetTasks().NotifyUiError(KFailed);
    }
    IContentStoreItem& item = *GetItem();
    CApiPtr<IIcon> icon;
    if (item.IsImagePreviewAvailable() && item.GetImagePreview(icon.Out()) == KNoError) {
        BRIDGE_LOG("DownloadImagePreviewProgressListener got preview already");
        return SendImage();
    }
    // Set before the request, so that its completion arrives as Running and goes straight to
    // SendImage instead of asking for the download again.
    m_eNextState = Running;
    const int32_t result = Request([&] { return item.DownloadPreview(this); });
    BRIDGE_LOG("AsyncDownloadPreview %d", result);
    if (result < KNoError) GetTasks().NotifyUiError(result);
}

// Whoever made the picture may have given it any size.
void DownloadImagePreviewProgressListener::SendImage() {
    constexpr int32_t kLargestSide = 2048;
    IContentStoreItem* const item = GetItem();
    CApiPtr<IIcon> icon;
    int32_t result = item ? item->GetImagePreview(icon.Out()) : KNotFound;
    BRIDGE_LOG("GetImagePreview %d, icon valid:%d", result, icon && icon->GetId() != IIcon::kNoId);
    const TScreenSize size = icon ? icon->GetSize() : TScreenSize();
    // Nothing below tests icon again, so a missing one has to be stopped here by its default size.
    // A picture of 2048 by 2048 passes; one of 3000 by 200 fails before a bitmap is allocated.
    if (size.width <= 0 || size.height <= 0 || size.width > kLargestSide || size.height > kLargestSide) {
        return GetTasks().NotifyUiError(KFailed);
    }
    TBitmap bitmap(size.width, size.height);
    // A bitmap without pixel memory counts as KOutOfMemory and is not drawn on.
    result = bitmap.GetData() ? icon->Draw(bitmap, false) : KOutOfMemory;
    BRIDGE_LOG("Render %d", result);
    if (result < KNoError) return GetTasks().NotifyUiError(result);
    BRIDGE_LOG("bitmapSize:%d encoding:%d", bitmap.GetBufferSize(), static_cast<int>(bitmap.Encoding()));

    JNIBundle bundle;
    bundle.SetInt(TString(u"length"), bitmap.GetBufferSize());
    bundle.SetByteArray(TString(u"bitmap"), {bitmap.GetData(), static_cast<size_t>(bitmap.GetBufferSize())});
    GetTasks().Answer(bundle);
}
