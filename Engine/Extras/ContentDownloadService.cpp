/*
 * Downloads a queue of items one after the other for a single host listener. For each item the
 * store is opened if need be, the details are fetched and the download is run; the end of each
 * step starts the next. A set m_listener means that a job is on, and m_isWaiting that a step has
 * yet to answer, which can outlast a cancelled job. A new job needs both to be clear.
 */
#include "Engine/Extras/ContentDownloadService.h"

#include <utility>

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Extras/Items/ContentTypes.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Platform/Api/Coordinates.h"
#include "Platform/Geometry/MapUnits.h"

using namespace z48Api;

namespace {

// Towards zero.
vec2i ToMapPlace(const ICoordinates& position) {
    if (!position.IsValid()) return {};
    return {static_cast<int32_t>(position.GetLongitude() * kMapUnitsPerDegree),
            static_cast<int32_t>(position.GetLatitude() * kMapUnitsPerDegree)};
}

}  // namespace

CContentDownloadService::CContentDownloadService(IOnlineEngine& engine, IContentStore& store)
    : m_engine(engine), m_store(store) {}

// --- For the host

EApiResult CContentDownloadService::CheckListener(IProgressListener* listener) const {
    if (!listener) return KBadArgument;
    // After a cancel the listener is gone but a step may still be due; a new job begun now would
    // receive that step's answer as its own.
    if (!m_listener && !m_isWaiting) return KNoError;
    listener->NotifyComplete(KInUse, nullptr);
    return KInUse;
}

EApiResult CContentDownloadService::DownloadAll(IProgressListener* listener) {
    if (const EApiResult code = CheckListener(listener)) return code;
    z48std::deque<int64_t> queue;
    for (int32_t i = 0; i < GetCount(); ++i) queue.push_back(GetAt(i)->GetId());
    return Begin(std::move(queue), listener);
}

EApiResult CContentDownloadService::DownloadAtPosition(const ICoordinates& position, IProgressListener* listener) {
    if (const EApiResult code = CheckListener(listener)) return code;
    const IExtrasItem* const item = FindItemAtPosition(position);
    z48std::deque<int64_t> queue;
    // An item that can't be downloaded leaves the queue empty, which Begin answers with
    // KNothingToDo.
    if (item && item->CanDownload()) queue.push_back(item->GetId());
    return Begin(std::move(queue), listener);
}

IExtrasItem* CContentDownloadService::FindItemAtPosition(const ICoordinates& position) {
    const std::optional<int32_t> zone = m_engine.FindSafetyCameras(ToMapPlace(position));
    // Without a zone the loop does not run at all, so *zone is read only when there is one.
    for (int32_t i = 0; zone && i < GetCount(); ++i) {
        if (ZoneIdOfKey(GetAt(i)->GetId()) == *zone) return GetAt(i);
    }
    return nullptr;
}

EApiResult CContentDownloadService::Cancel() {
    if (!m_listener) return KNotAvailable;
    // From here on late steps find no listener: they only clear the state, and the host gets no
    // completion for the cancelled job.
    m_listener = nullptr;
    m_queue.clear();
    if (m_item) return m_item->Stop();
    // A store that has been closed tells nobody that it was to be opened.
    const EApiResult opening = m_store.CancelOpenContentStore(&m_opening);
    // If the opening could not be cancelled, no answer will come to clear the flag, and every
    // later job would be refused as KInUse.
    if (m_isOpening && opening != KNoError) m_isWaiting = false;
    m_store.CancelGetContentStoreItem(&m_details);
    return KNoError;
}

// --- A job

EApiResult CContentDownloadService::Begin(z48std::deque<int64_t> queue, IProgressListener* listener) {
    if (queue.empty()) {
        listener->NotifyComplete(KNothingToDo, nullptr);
        return KNothingToDo;
    }
    m_listener = listener;
    m_queue = std::move(queue);
    // Stays so until a download really starts, so a queue in which everything is current ends with
    // KUpToDate.
    m_result = KUpToDate;
    m_isStartTold = false;
    const EApiResult code = StartNext();
    if (code != KNoError) End(code);
    return code;
}

EApiResult CContentDownloadService::StartNext() {
    // Set before the call, as an answer given from within it clears the flag again.
    m_isWaiting = true;
    // Looked at before each item, so a store closed midway is opened again. The queue is left
    // alone in that case, and OnStoreOpened comes back here for the same item.
    m_isOpening = !m_store.IsOpen();
    const EApiResult code = z48ApiImpl::CatchOutOfMemory([this] {
        if (m_isOpening) return m_store.AsyncOpenContentStore(&m_opening);
        const int64_t id = m_queue.front();
        m_queue.pop_front();
        return m_store.AsyncGetContentStoreItem(m_item, id, &m_details);
    });
    if (code != KNoError) m_isWaiting = false;
    return code;
}

void CContentDownloadService::ProcessNext() {
    if (m_queue.empty()) {
        End(m_result);
    } else if (const EApiResult code = StartNext()) {
        End(code);
    }
}

void CContentDownloadService::End(int32_t code) {
    m_item = nullptr;
    m_queue.clear();
    // The listener is taken out before it is told, so the host can begin a new job from its
    // callback. It must not be null here, which the steps check beforehand.
    std::exchange(m_listener, nullptr)->NotifyComplete(code, nullptr);
}

// --- Its steps

void CContentDownloadService::CStep::NotifyStart(bool determinate) {
    if (!m_service.m_listener) return;
    if (m_tellsProgress) {
        m_service.m_listener->NotifyStart(determinate);
    } else if (!std::exchange(m_service.m_isStartTold, true)) {
        m_service.m_listener->NotifyStart(false);
    }
}

void CContentDownloadService::CStep::NotifyProgress(int32_t percent) {
    if (m_service.m_listener && m_tellsProgress) m_service.m_listener->NotifyProgress(percent);
}

void CContentDownloadService::CStep::NotifyComplete(int32_t code, const IString*) {
    // Cleared before the follow-up runs, because that may begin another step and set it again.
    m_service.m_isWaiting = false;
    if (m_service.m_listener) {
        (m_service.*m_end)(code);
    } else {
        // The job was cancelled meanwhile: the item is let go and nothing follows.
        m_service.m_item = nullptr;
    }
}

void CContentDownloadService::OnStoreOpened(int32_t code) {
    if (code == KNoError) {
        ProcessNext();
    } else {
        End(code);
    }
}

void CContentDownloadService::OnDetails(int32_t code) {
    if (code != KNoError || !m_item) {
        // Success without an item counts as not found.
        End(code != KNoError ? code : int32_t{KNotFound});
        return;
    }
    const EApiResult started = z48ApiImpl::CatchOutOfMemory([this] { return m_item->Download(&m_download); });
    if (started == KNoError) {
        m_isWaiting = true;
        // One download that starts is enough to turn the result from KUpToDate to KNoError.
        if (m_result == KUpToDate) m_result = KNoError;
    } else if (started == KUpToDate) {
        m_item = nullptr;
        ProcessNext();
    } else {
        // A download that can't even start ends the whole job, unlike one that fails on its way.
        End(started);
    }
}

// The others are tried all the same; the host hears of the first failure in the end.
void CContentDownloadService::OnDownloaded(int32_t code) {
    m_item = nullptr;
    // Only the first failure is kept: if the second of three items fails with 7 and the third
    // succeeds, the job still ends with 7.
    if (code != KNoError && m_result == KNoError) m_result = code;
    ProcessNext();
}
