/*
 * Carries a request between two threads. The worker's callbacks fill the reply and note their
 * progress in m_transfer under the lock; the timer on the engine thread copies that record and
 * calls listener and owner from the copy. Once hasEnded is set, the reply passes from the worker
 * to the engine thread.
 */
#include "Platform/Internet/WebRequest.h"

#include <new>
#include <utility>

using namespace z48Api;

// --- A reply as text

int32_t CTextReply::Begin(const HttpHeaderParser& headers) {
    m_session = headers.GetSession();
    return httpSuccess;
}

int32_t CTextReply::Read(std::string_view bytes) {
    constexpr size_t kMostBytes = 8 * 1024 * 1024;
    // The limit holds for the whole text; a piece that would pass it is not appended.
    if (static_cast<size_t>(m_text.GetLength()) + bytes.size() > kMostBytes) return httpRefused;
    m_text.Append(bytes);
    return httpSuccess;
}

// --- On the engine thread

z48PWebRequest::z48PWebRequest(IWebRequestOwner& owner, uint32_t periodMs, EReport report)
    : m_owner(owner), m_period(periodMs), m_report(report) {
    m_timer.AddObserver(this);
}

EApiResult z48PWebRequest::Start(z48PATextRef url, z48PATextRef form, std::unique_ptr<IWebReply> reply,
                                 IProgressListener* listener) {
    if (m_isRunning) return KInUse;
    // Begin clears the transfer and the reply is put in place before Post, since the worker may
    // call back from then on.
    if (const EApiResult code = Begin(m_period, listener)) return code;
    m_reply = std::move(reply);
    // A failure to start arrives like any other, through OnComplete.
    m_engine.Post(url, form, this);
    return KNoError;
}

EApiResult z48PWebRequest::Answer(IProgressListener* listener) {
    constexpr uint32_t kSoonMs = 5;
    if (m_isRunning) return KInUse;
    if (const EApiResult code = Begin(kSoonMs, listener)) return code;
    z48PMutexLock lock(m_lock);
    // No worker takes part: the next tick finds an ended transfer with httpSuccess and a null
    // reply.
    m_transfer.hasAnswered = m_transfer.hasEnded = true;
    return KNoError;
}

EApiResult z48PWebRequest::Begin(uint32_t periodMs, IProgressListener* listener) {
    // The timer comes first, so that a failure leaves the request idle.
    if (!m_timer.StartRepeating(periodMs)) return KOutOfMemory;
    m_listener = listener;
    m_isRunning = true;
    m_isCancelled = m_isStartTold = false;
    m_percent = -1;
    ++m_number;
    z48PMutexLock lock(m_lock);
    m_transfer = {};
    return KNoError;
}

z48PWebRequest::TTransfer z48PWebRequest::GetTransfer() {
    z48PMutexLock lock(m_lock);
    return m_transfer;
}

EApiResult z48PWebRequest::Cancel(const IProgressListener* listener) {
    // A null listener is refused, even if the running request has none.
    if (!m_isRunning || !listener || listener != m_listener) return KBadArgument;
    Cancel();
    return KNoError;
}

void z48PWebRequest::Cancel() {
    if (!m_isRunning) return;
    // The flag outweighs the transfer's result, even if that succeeds in the meantime.
    m_isCancelled = true;
    m_engine.Cancel(false, httpCancelled);
}

void z48PWebRequest::Drop() {
    if (!m_isRunning) return;
    m_timer.Stop();
    // This waits for the worker, so the reply can be freed below.
    m_engine.Cancel(true, httpCancelled);
    m_isRunning = false;
    m_reply.reset();
}

void z48PWebRequest::TimerEvent() {
    const TTransfer transfer = GetTransfer();
    if (transfer.hasEnded) {
        ReportEnd(m_isCancelled ? int32_t{httpCancelled} : transfer.result);
    } else {
        ReportProgress(transfer);
    }
}

// One call at a time: the listener may end it all.
void z48PWebRequest::ReportProgress(const TTransfer& transfer) {
    if (!m_listener || (m_report == EReport::Progress && !transfer.hasAnswered)) return;
    const bool isDeterminate = m_report == EReport::Progress && transfer.expected > 0;
    if (!std::exchange(m_isStartTold, true)) {
        m_listener->NotifyStart(isDeterminate);
        // The listener may have dropped the request, so the progress waits for the next tick.
        return;
    }
    if (!isDeterminate) return;
    // More bytes than expected still give 100; 300 of 400 give 75. Multiplying before the division
    // keeps the fraction from being lost.
    const auto percent = static_cast<int32_t>(std::min(transfer.received, transfer.expected) * 100 / transfer.expected);
    // Starting from -1, even 0 percent is told once.
    if (std::exchange(m_percent, percent) != percent) m_listener->NotifyProgress(percent);
}

void z48PWebRequest::ReportEnd(int32_t result) {
    IProgressListener* const listener = m_listener;
    if (listener && !std::exchange(m_isStartTold, true)) {
        const uint32_t number = m_number;
        listener->NotifyStart(false);
        // The listener may have dropped this request and started another; the number tells them
        // apart.
        if (!m_isRunning || number != m_number) return;
        // A cancel from within NotifyStart came after the result was chosen.
        if (m_isCancelled) result = httpCancelled;
    }
    m_timer.Stop();
    // The request is idle before the owner is called, so OnReply may start the next one. After
    // that call only locals are used, as the owner may also delete this object.
    m_isRunning = false;
    std::unique_ptr<IWebReply> reply = std::move(m_reply);
    try {
        result = m_owner.OnReply(result, reply.get());
    } catch (const std::bad_alloc&) {
        result = httpOutOfMemory;
    }
    reply.reset();
    if (listener) listener->NotifyComplete(result, nullptr);
}

// --- On the HTTP worker

void z48PWebRequest::OnHeaders(const HttpHeaderParser& headers) {
    constexpr int32_t kFirstFailure = 300;  // redirects are not followed
    // The reply sees no headers of a refused status. It is called before the lock is taken.
    const int32_t result = headers.GetStatusCode() >= kFirstFailure ? int32_t{httpRefused} : m_reply->Begin(headers);
    z48PMutexLock lock(m_lock);
    m_transfer.hasAnswered = true;
    m_transfer.expected = headers.GetUncompressedSize();
    m_transfer.result = result;
}

int32_t z48PWebRequest::OnData(const uint8_t* data, uint32_t length) {
    {
        z48PMutexLock lock(m_lock);
        // Returning the code kept by OnHeaders ends the transfer before the reply gets any data.
        if (m_transfer.result != httpSuccess) return m_transfer.result;
        m_transfer.received += length;
    }
    return m_reply->Read({reinterpret_cast<const char*>(data), length});
}

void z48PWebRequest::OnComplete(int32_t status) {
    // A refusal noted in OnHeaders counts even when no data followed to return it.
    if (status == httpSuccess) status = GetTransfer().result;
    try {
        if (status == httpSuccess) status = m_reply->End();
    } catch (const std::bad_alloc&) {
        status = httpOutOfMemory;
    }
    z48PMutexLock lock(m_lock);
    m_transfer.result = status;
    // Set together with the result under one lock, so a tick that sees the end sees its code too.
    m_transfer.hasEnded = true;
}
