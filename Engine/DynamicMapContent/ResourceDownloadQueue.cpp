/*
 * Runs the queued requests through one download job and reports them to the listener as a single
 * download. A completion counts the file, keeps the first failure and starts the next request,
 * until none is left and the listener hears the result. Items are added before Start, because
 * progress is divided by the total taken then.
 */
#include "Engine/DynamicMapContent/ResourceDownloadQueue.h"

#include "Platform/Core/TryStep.h"

void CResourceDownloadQueue::AddItem(TRequest request) {
    m_items.push_back(std::move(request));
    m_total = static_cast<int32_t>(m_items.size());
}

void CResourceDownloadQueue::Start(z48Api::IProgressListener* listener, int32_t code) {
    m_listener = listener;
    m_done = 0;
    m_code = code;
    if (code == 0 && !m_items.empty()) return StartNext();
    if (!listener) return;
    z48PTryStep([=] { listener->NotifyStart(false); });
    listener->NotifyComplete(code, nullptr);
}

void CResourceDownloadQueue::Clear() {
    // Zeroed before the cancel, so that a completion told from within it finds the queue cleared
    // and starts nothing.
    m_total = m_done = 0;
    m_items.clear();
    if (m_job.IsRunning()) m_job.Cancel(true, true);
}

void CResourceDownloadQueue::StartNext() {
    const TRequest next = std::move(m_items.back());
    m_items.pop_back();
    // A request that can't begin is counted like one that fails later, and the next gets its turn.
    if (const int32_t code = m_job.Start(this, next)) NotifyComplete(code, nullptr);
}

void CResourceDownloadQueue::TellProgress(int32_t percentOfFile) {
    // With 4 files, 2 of them done and the third at 50, this tells (200 + 50) / 4 = 62.
    if (m_listener && m_total > 0) m_listener->NotifyProgress((100 * m_done + percentOfFile) / m_total);
}

void CResourceDownloadQueue::NotifyStart(bool) {
    if (m_done == 0 && m_listener) m_listener->NotifyStart(true);
}

void CResourceDownloadQueue::NotifyProgress(int32_t percent) {
    TellProgress(percent);
}

void CResourceDownloadQueue::NotifyComplete(int32_t code, const z48Api::IString* text) {
    if (m_total == 0) return;  // cleared
    ++m_done;
    if (m_code == 0) m_code = code;
    if (m_items.empty()) {
        if (m_listener) m_listener->NotifyComplete(m_code, text);
        return;
    }
    z48PTryStep([this] { TellProgress(0); });
    StartNext();
}
