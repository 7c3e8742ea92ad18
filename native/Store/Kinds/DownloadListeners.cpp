/*
 * Downloads a chosen item, or the first map found for a country, and reports progress and outcome
 * to Java. Both listeners work in steps: a first request finds the item, Download starts the
 * transfer, and a later completion finishes. OnNotifyComplete tells the steps apart by m_eState,
 * which follows the m_eNextState set before a request, and for a chosen item also by
 * m_isTransferring. Progress is sent even after another listener has taken over, whereas results
 * for the user interface depend on HasGivenWay.
 */
#include "native/Store/Kinds/DownloadListeners.h"

#include <algorithm>

#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/Settings/SettingKeys.h"
#include "native/Settings/SettingManager.h"
#include "native/Util.h"

using namespace z48Api;
using EVersion = IContentStoreItem::EVersion;

namespace {

// Counts the WifiLock objects that are held, across all downloads. It is a plain integer, so the
// locks must be set from one thread.
int32_t g_wifiLockCount = 0;

const char* GetName(EVersion version) {
    // The value of the enum is the index, so the names have to keep its order.
    constexpr const char* kNames[] = {"EAutomatically", "ECompatible", "ELatest"};
    return kNames[static_cast<int32_t>(version)];
}

}  // namespace

void WifiLock::Set(bool isHeld) {
    // Setting the same state again changes nothing, so each object counts once at most and the
    // destructor may release without asking.
    if (isHeld == std::exchange(m_isHeld, isHeld)) return;
    g_wifiLockCount += isHeld ? 1 : -1;
    // Switches only at the edges. With two holders the count goes 1, 2, 1, 0: the phone is locked
    // at the first 1 and released at 0, and the steps between do nothing.
    if (g_wifiLockCount == (isHeld ? 1 : 0)) Util::LockWifiPower(isHeld);
}

// --- An item

void DownloadProgressListener::Start() {
    // Must be reset before the request, or the arrival of the item would be taken for the end of a
    // download.
    m_isTransferring = false;
    StoreProgressListener::Start();
}

void DownloadProgressListener::GiveWayTo(const StoreProgressListener* next) {
    // Gives way to another item's download only. For any other successor, or null, this listener
    // stays as it is.
    if (dynamic_cast<const DownloadProgressListener*>(next)) StoreProgressListener::GiveWayTo(next);
}

void DownloadProgressListener::OnNotifyStart(bool determinate) {
    BRIDGE_LOG("StoreManager::DownloadProgressListener::OnNotifyStart %d", determinate);
    m_wifiLock.Set(true);
}

void DownloadProgressListener::OnNotifyProgress(int32_t percent) {
    constexpr int32_t kMostBeforeTheEnd = 99;
    // Progress of fetching the item itself is not the download's and is dropped.
    if (!m_isTransferring) return;
    BRIDGE_LOG("StoreManager::DownloadProgressListener::NotifyProgress %d", percent);
    // 100 is kept for Finish, so a transfer that reports 100 shows 99 until the work after it is
    // done.
    GetTasks().NotifyUpdateProgress(m_nItemId, std::min(percent, kMostBeforeTheEnd));
}

void DownloadProgressListener::OnNotifyComplete(int32_t reason) {
    const LogBracket bracket("OnNotifyComplete");
    BRIDGE_LOG("StoreManager::DownloadProgressListener state %d, reason %d", m_eState, reason);
    // The store was reopened after a complete download. The content is there already, so the
    // reason doesn't matter.
    if (m_eState == Finishing) return Finish();
    // A download may end before it can be stopped.
    if (m_isTransferring && reason == KNoError) return OnDownloaded();
    // A transfer that ended well has returned above. KNoError therefore means here that the item
    // arrived after a pause or cancel was asked for, and it is not downloaded.
    if (reason == KPaused || (m_eState >= Paused && (reason == KCancelled || reason == KNoError))) return OnStopped();
    // No transfer has begun and no end was asked for, so this is the item's arrival.
    if (reason == KNoError) return Download();

    GetTasks().NotifyUpdateProgress(m_nItemId, reason == KStorageFull ? StoreTasks::kStorageFull : StoreTasks::kFailed);
    if (!HasGivenWay()) GetTasks().NotifyUiError(reason, m_nItemId);
    m_wifiLock.Set(false);
}

void DownloadProgressListener::Download() {
    IContentStoreItem& item = *GetItem();
    const JNIBundle& options = m_session.GetAction();
    m_bDownloadLatest = options.GetBoolean(TString(u"downloadlatest"));
    const bool isToDataPath = options.GetBoolean(TString(u"downloadtodatapath"));
    const TVersion installed = item.GetClientVersion(), offered = item.GetStoreVersion();
    BRIDGE_LOG(
        "MapUprade:: downloadlatest=(%d), resumedownload=(%d), DownloadInternal=(%d), ClientVersion==(%d.%d), "
        "StoreVersion==(%d.%d), availablesize=(%lld), isComplete=(%d)",
        m_bDownloadLatest, options.GetBoolean(TString(u"resumedownload")), !isToDataPath, installed.major,
        installed.minor, offered.major, offered.minor, static_cast<long long>(item.GetAvailableSize()),
        item.IsContentAvailable());

    // A partial download comes before the wish for the latest version: with some bytes present and
    // the content incomplete, the choice is EAutomatically even if downloadlatest is set.
    const bool hasPart = item.GetAvailableSize() > 0 && !item.IsContentAvailable();
    const EVersion version = hasPart             ? EVersion::EAutomatically
                             : m_bDownloadLatest ? EVersion::ELatest
                                                 : EVersion::ECompatible;
    BRIDGE_LOG("MapUprade:: AsyncDownload(%s), DownloadInternal=(%d)", GetName(version), !isToDataPath);
    m_eNextState = Running;
    // Set before the request, since OnNotifyProgress and OnNotifyComplete go by it.
    m_isTransferring = true;
    const int32_t result = Request([&] {
        return item.Download(this, version, isToDataPath ? TDataSavePolicy::Primary : TDataSavePolicy::Secondary);
    });
    BRIDGE_LOG("MapUprade:: AsyncDownload() error code: %d", result);
    if (result == KUpToDate) {
        // Nothing had to be transferred, yet Java sees the usual course: 99 from here, then 100
        // from Finish.
        OnNotifyProgress(100);
        OnDownloaded();
    } else if (result < KNoError) {
        Fail(result);
        m_wifiLock.Set(false);
    }
}

// With a new session the store tells what goes with the new version. It would end what others do.
void DownloadProgressListener::OnDownloaded() {
    // The flag is cleared as it is read, so one download reopens the store once at most. When
    // others are at work the reopening is left out.
    if (std::exchange(m_bDownloadLatest, false) && !m_session.HasOthersAtWork(*this)) {
        BRIDGE_LOG("MapUprade:: m_bDownloadLatest, try to reopen ContentStore");
        m_session.CloseContentStore();
        m_eNextState = Finishing;
        // On success the completion comes back in the state Finishing and leads to Finish. A
        // failure to open doesn't spoil the download, which is then finished right away.
        if (OpenContentStore() >= KNoError) return;
    }
    Finish();
}

void DownloadProgressListener::Finish() {
    const bool isDefaultVoice = m_session.GetAction().GetBoolean(TString(u"setdefault"));
    GetTasks().NotifyUpdateProgress(m_nItemId, 100);
    BRIDGE_LOG("DownloadProgressListener complete; reason #%d", KNoError);
    // The progress of 100 has gone out in any case; the result is only for a listener that still
    // has the tasks.
    if (!HasGivenWay()) {
        JNIBundle result;
        result.SetInt(TString(u"removedownload"), 0);
        result.SetBoolean(TString(u"downloadcomplete"), true);
        GetTasks().NotifyUiResult(result);
    }
    if (isDefaultVoice) SetDefaultVoice();
    m_wifiLock.Set(false);
}

// Finds the downloaded item by its id among the installed voices, human ones first, because the
// setting wants the name from that list. Without a match the voice stays as it was.
void DownloadProgressListener::SetDefaultVoice() const {
    BRIDGE_LOG("going to set default voice guidance");
    for (const EExtrasType type : {EHumanVoice, EComputerVoice}) {
        const IExtrasList* const voices = m_session.GetServices().GetService(type, true);
        for (int32_t i = 0; voices && i < voices->GetCount(); ++i) {
            const IExtrasItem& voice = *voices->GetAt(i);
            BRIDGE_LOG("StoreManager Voices %d id %lld == %lld", i, static_cast<long long>(voice.GetId()),
                       static_cast<long long>(m_nItemId));
            if (voice.GetId() != m_nItemId) continue;
            return m_session.GetEngine().GetSettingManager().SetString(kVoiceKey, TString(voice.GetName()));
        }
    }
}

// --- Pausing and cancelling it

template <class Ask>
void DownloadProgressListener::EndAs(LISTENERSTATE end, Ask ask) {
    // Shared by Pause and Stop. Before the transfer it calls off the fetching of the item and ends
    // the waiting itself; during it, the item is asked and the completion reports the end.
    if (m_eState > Ready) {
        BRIDGE_LOG("ignore pause command in state %d", m_eState);
        return;
    }
    // Ends are ranked by the order of the enum: a second Pause finds Paused already set and is
    // ignored, and an end of higher rank still gets through.
    if (m_eNextState >= end) {
        BRIDGE_LOG("ignore pause command due to m_eNextState %d", m_eNextState);
        return;
    }
    // Kept for OnStopped, which runs later and chooses its answer by it.
    m_bPausedByUser = m_session.GetAction().GetBoolean(TString(u"pausebyuser"));
    if (!m_isTransferring) {
        // An item that the store sends all the same is not downloaded.
        BRIDGE_LOG("CancelGetContentStoreItem result: %d", m_session.GetContentStore().CancelGetContentStoreItem(this));
        m_eNextState = end;
        m_session.EndWaiting(*this);
        return;
    }
    IContentStoreItem* const item = GetItem();
    if (!item || !item->IsDownloading()) {
        BRIDGE_LOG("ignore pause command due to that the item is not in downloading");
        return;
    }
    // The end is set before the item is asked, so that a completion is judged by it. If the item
    // refuses, the old value returns and the download goes on as before.
    const LISTENERSTATE before = std::exchange(m_eNextState, end);
    const int32_t result = ask(*item);
    if (result >= KNoError) return;
    m_eNextState = before;
    GetTasks().NotifyUiError(result);
}

void DownloadProgressListener::Pause() {
    BRIDGE_LOG("DownloadProgressListener::Pause(), m_eState=%d", m_eState);
    EndAs(Paused, [&](IContentStoreItem& item) {
        const int32_t result = item.Pause(this);
        BRIDGE_LOG("pause download result %d, m_bPausedByUser %d, %lld", result, m_bPausedByUser,
                   static_cast<long long>(m_nItemId));
        return result;
    });
}

void DownloadProgressListener::Stop() {
    BRIDGE_LOG("DownloadProgressListener::Stop(), m_eState=%d", m_eState);
    EndAs(Cancelled, [&](IContentStoreItem& item) {
        const int32_t result = item.Stop();
        BRIDGE_LOG("cancel download result %d, %lld", result, static_cast<long long>(m_nItemId));
        return result;
    });
}

// A download that was told to stop after giving way answers the command as an extra task; one that
// was stopped otherwise fails with KPaused. While it still has the tasks, a cancel with
// pausebyuser answers removedownload 0, and other ends are a plain completion.
void DownloadProgressListener::OnStopped() {
    if (HasGivenWay()) {
        // Only the command that has stopped it waits for an answer.
        m_eState >= Paused ? GetTasks().NotifyExtraTask() : Fail(KPaused);
    } else if (m_eState == Cancelled && m_bPausedByUser) {
        GetTasks().NotifyUiResult(u"removedownload", 0);
    } else {
        GetTasks().NotifyUiComplete();
    }
    m_wifiLock.Set(false);
}

// --- The map of a country

void DownloadCountryMapProgressListener::Start() {
    m_eState = Ready;
    // The completion of the search is to be met in the state Running, which leads to Download.
    m_eNextState = Running;
    const int32_t result =
        Request([&] { return m_session.GetCatalog().AsyncSearchCatalog(ERoadMap, m_strCountry, m_strCountry, this); });
    if (result >= KNoError) return;
    BRIDGE_LOG("DownloadCountryMapProgressListener failed, error:%d", result);
    OnRefused(result);
}

void DownloadCountryMapProgressListener::OnNotifyStart(bool determinate) {
    BRIDGE_LOG("StoreManager::DownloadCountryMapProgressListener::OnNotifyStart %d", determinate);
}

void DownloadCountryMapProgressListener::OnNotifyComplete(int32_t reason) {
    const LogBracket bracket("OnNotifyComplete");
    BRIDGE_LOG("StoreManager::DownloadCountryMapProgressListener state %d, reason %d", m_eState, reason);
    if (reason == KPaused && !HasGivenWay()) return GetTasks().NotifyUiComplete();
    if (reason < KNoError) return Fail(reason);
    // Running means that the search has ended; otherwise it was the download.
    m_eState == Running ? Download() : Finish();
}

void DownloadCountryMapProgressListener::Download() {
    const IContentStoreCatalog& catalog = m_session.GetCatalog();
    BRIDGE_LOG("got %d result for search country map item", catalog.GetCount());
    for (int32_t i = 0; i < catalog.GetCount(); ++i) {
        BRIDGE_LOG("id:%lld", static_cast<long long>(catalog.GetItem(i)->GetId()));
    }
    // Only the first result counts; the others are just logged. Null means that nothing was found.
    IContentStoreItem* const item = catalog.GetItem(0);
    if (!item) {
        BRIDGE_LOG("no map to download");
        // No map is no error for the listener that has the tasks: Java hears a completion without
        // progress.
        return HasGivenWay() ? Fail(KNotFound) : GetTasks().NotifyUiComplete();
    }
    SetBegun();
    // Sends the next completion to Finish, and makes IsTransferring true from here on.
    m_eNextState = Finishing;
    const int32_t result =
        Request([&] { return item->Download(this, EVersion::EAutomatically, TDataSavePolicy::AsConfigured); });
    BRIDGE_LOG("DownloadCountryMapProgressListener::OnNotifyComplete, AsyncDownload error code %d", result);
    // A map that is up to date is reported like one just downloaded.
    if (result == KUpToDate) return Finish();
    if (result < KNoError) Fail(result);
}

void DownloadCountryMapProgressListener::Finish() const {
    GetTasks().NotifyUpdateProgress(m_nItemId, 100);
    BRIDGE_LOG("DownloadCountryMapProgressListener complete; reason #%d", KNoError);
    if (!HasGivenWay()) GetTasks().NotifyUiComplete();
}
