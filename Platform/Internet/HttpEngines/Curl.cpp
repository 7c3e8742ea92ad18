#include "Platform/Internet/HttpEngines/Curl.h"

#include <csignal>
#include <cstdio>
#include <new>
#include <utility>

#include "Platform/Core/Log.h"
#include "Platform/Core/TryStep.h"
#include "Platform/Internet/HttpHeaderParser.h"
#include "Platform/Internet/TrafficCounter.h"
#include "Platform/Text/StrOps.h"

HttpEnginePrivate::HttpEnginePrivate() {
    if (HttpRegistry* registry = z48Platform::GetHttpRegistry()) registry->Add(this);
}

HttpEnginePrivate::~HttpEnginePrivate() {
    if (HttpRegistry* registry = z48Platform::GetHttpRegistry()) registry->Remove(this);
    {
        z48PMutexLock lock(m_lock);
        m_closing = true;
    }
    Abort(httpCancelled);
    Join();
}

int32_t HttpEnginePrivate::Request(z48PATextRef url, z48PATextRef form, IHttpEngineListener* listener, int64_t offset) {
    if (m_phase == EPhase::Running) {
        listener->OnComplete(httpBusy);
        return httpBusy;
    }
    m_listener = listener;
    m_offset = offset;
    m_pendingResult = 0;
    {
        z48PMutexLock lock(m_lock);
        m_abort = m_closing;  // a listener may ask for it while the engine goes, which waits for the thread
    }
    const bool hasRequest = z48PTryStep([&] {
        m_url = url;
        m_form = form;
    });
    if (!hasRequest || !Begin()) {
        listener->OnComplete(httpOutOfMemory);
        return httpOutOfMemory;
    }
    return httpSuccess;
}

// Whoever hears of the end may ask for the next request at once. The listener has not returned yet then, and may take
// its time or wait for the caller's locks: the thread goes on with that request when it does.
bool HttpEnginePrivate::Begin() {
    EPhase phase = EPhase::Telling;
    if (m_phase.compare_exchange_strong(phase, EPhase::Running)) return true;
    WaitForEnd(UINT32_MAX);
    m_phase = EPhase::Running;
    if (Start()) return true;
    m_phase = EPhase::Ended;
    return false;
}

void HttpEnginePrivate::Abort(int32_t status) {
    m_pendingResult = status;
    m_abort = true;
    z48PMutexLock lock(m_connectionsLock);
    if (m_connections) curl_multi_wakeup(m_connections.get());
}

int32_t HttpEnginePrivate::Cancel(bool wait, int32_t status) {
    {
        z48PMutexLock lock(m_lock);
        Abort(status);
    }
    if (wait) WaitForEnd(UINT32_MAX);
    return httpSuccess;
}

void HttpEnginePrivate::Run() {
    // Writing to a connection that the server has closed must not end the process.
    sigset_t pipe;
    sigemptyset(&pipe);
    sigaddset(&pipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe, nullptr);

    EPhase phase;
    do {
        int32_t status = httpOutOfMemory;
        z48PTryStep([&] { status = Execute(); });  // the listener has to hear of the end all the same
        TellEnd(EPhase::Telling, status);
        phase = EPhase::Telling;
    } while (!m_phase.compare_exchange_strong(phase, EPhase::Ended));
}

void HttpEnginePrivate::OnExit() {
    if (m_phase == EPhase::Running) TellEnd(EPhase::Ended, httpOutOfMemory);  // there was none for the thread itself
}

// From the new phase on, the next request may take the place of this one.
void HttpEnginePrivate::TellEnd(EPhase newPhase, int32_t status) {
    if (const int32_t pending = m_pendingResult) status = pending;
    IHttpEngineListener* listener = m_listener;
    {
        z48PMutexLock lock(m_lock);
        if (m_closing) listener = nullptr;
    }
    m_phase = newPhase;
    if (listener) z48PTryStep([&] { listener->OnComplete(status); });
}

int32_t HttpEnginePrivate::Execute() {
    HttpRegistry* registry = z48Platform::GetHttpRegistry();
    if (!registry || !PrepareHandle()) return httpOutOfMemory;
    THeaderList headers;
    if (!SetOptions(*registry, headers)) return httpRefused;
    {
        z48PMutexLock lock(m_lock);
        m_headerText.Clear();
    }
    LogUrl();
    m_countedDown = m_countedUp = 0;
    const CURLcode code = Perform();
    FinishStatistics();

    if (m_abort) return httpCancelled;
    if (code == CURLE_OK) {
        z48PMutexLock lock(m_lock);
        if (!m_closing && !m_headerText.IsEmpty()) DeliverHeaders(&IHttpEngineListener::OnEmptyResponse);
        return httpSuccess;
    }
    Z48_LOG(Error, "Curl error: %s ", curl_easy_strerror(code));
    const int32_t status = MapCurlError(code);
    if (code == CURLE_COULDNT_RESOLVE_HOST) z48Platform::ResetHttpConnections(false, status);
    return status;
}

bool HttpEnginePrivate::PrepareHandle() {
    if (m_renewHandle.exchange(false) || !m_handle || !m_connections) {
        m_handle.reset(curl_easy_init());
        z48PMutexLock lock(m_connectionsLock);
        m_connections.reset(curl_multi_init());
    }
    if (!m_handle || !m_connections) return false;
    curl_easy_setopt(m_handle.get(), CURLOPT_COOKIEFILE, nullptr);  // a reset would lose the list that is in use
    curl_easy_reset(m_handle.get());
    return true;
}

// What curl_easy_perform does, but for a Cancel that is felt at once.
CURLcode HttpEnginePrivate::Perform() {
    constexpr int kLongestWaitMs = 1000;
    CURLM* connections = m_connections.get();
    if (curl_multi_add_handle(connections, m_handle.get()) != CURLM_OK) return CURLE_OUT_OF_MEMORY;
    CURLcode result = CURLE_ABORTED_BY_CALLBACK;
    CURLMcode status = CURLM_OK;
    for (int running = 1; running > 0 && status == CURLM_OK && !m_abort;) {
        status = curl_multi_perform(connections, &running);
        if (running > 0 && status == CURLM_OK) {
            status = curl_multi_poll(connections, nullptr, 0, kLongestWaitMs, nullptr);
        }
    }
    int left = 0;
    if (const CURLMsg* message = curl_multi_info_read(connections, &left)) result = message->data.result;
    if (status != CURLM_OK) result = CURLE_OUT_OF_MEMORY;
    curl_multi_remove_handle(connections, m_handle.get());
    return result;
}

bool HttpEnginePrivate::SetOptions(HttpRegistry& registry, THeaderList& headers) {
    CURL* handle = m_handle.get();
    const auto set = [handle](CURLoption option, auto value) {
        return curl_easy_setopt(handle, option, value) == CURLE_OK;
    };
    // Quick exit leaves a look-up behind that nobody wants any more. Otherwise the end of a request would wait for the
    // resolver, which takes a minute when the network is gone.
    bool ok = set(CURLOPT_NOSIGNAL, 1L) && set(CURLOPT_QUICK_EXIT, 1L) && set(CURLOPT_PROTOCOLS_STR, "http,https") &&
              set(CURLOPT_SSL_VERIFYPEER, 1L) && set(CURLOPT_SSL_VERIFYHOST, 2L) &&
              set(CURLOPT_HEADERFUNCTION, headerFunction) && set(CURLOPT_HEADERDATA, this) &&
              set(CURLOPT_WRITEFUNCTION, writerFunction) && set(CURLOPT_WRITEDATA, this) &&
              set(CURLOPT_NOPROGRESS, 0L) && set(CURLOPT_XFERINFOFUNCTION, progressFunction) &&
              set(CURLOPT_XFERINFODATA, this) && set(CURLOPT_ACCEPT_ENCODING, "x-gzip, x-deflate, gzip, deflate") &&
              set(CURLOPT_HTTP_CONTENT_DECODING, 1L) && set(CURLOPT_HTTP_TRANSFER_DECODING, 1L) &&
              set(CURLOPT_USERAGENT, "Z48Navigate10") && set(CURLOPT_URL, m_url.c_str());

    // The handle leaves its old share before that one may go.
    std::shared_ptr<HttpShare> share = registry.GetShare();
    ok = ok && set(CURLOPT_SHARE, share ? share->GetHandle() : nullptr) &&
         set(CURLOPT_COOKIEFILE, "");  // no file: only so are cookies sent at all
    m_share = std::move(share);

    const z48PAString bundle = registry.GetCertificateBundle();
    if (!bundle.IsEmpty()) ok = ok && set(CURLOPT_CAINFO, bundle.c_str()) && set(CURLOPT_CAPATH, nullptr);

    const auto limit = [&](CURLoption option, int32_t common, int32_t own) {
        const int32_t seconds = common > 0 ? common : own;
        if (seconds > 0) ok = ok && set(option, static_cast<long>(seconds));
    };
    limit(CURLOPT_CONNECTTIMEOUT, registry.timeouts.connect, timeouts.connect);
    limit(CURLOPT_TIMEOUT, registry.timeouts.total, timeouts.total);
    // A server that keeps silent holds nobody up for ever, however long a download may take.
    constexpr long kFewestBytes = 1, kSilentSeconds = 60;
    ok = ok && set(CURLOPT_LOW_SPEED_LIMIT, kFewestBytes) && set(CURLOPT_LOW_SPEED_TIME, kSilentSeconds);

    if (!m_form.IsEmpty()) {
        headers.reset(curl_slist_append(nullptr, "Content-Type: application/x-www-form-urlencoded"));
        ok = ok && headers && set(CURLOPT_POSTFIELDSIZE, static_cast<long>(m_form.GetLength())) &&
             set(CURLOPT_POSTFIELDS, m_form.c_str()) && set(CURLOPT_HTTPHEADER, headers.get());
    }
    if (m_offset > 0) {
        char range[24];
        snprintf(range, sizeof range, "%lld-", static_cast<long long>(m_offset));
        ok = ok && set(CURLOPT_RANGE, range);
    }
    return ok;
}

// Without the query, which names the device and its place.
void HttpEnginePrivate::LogUrl() const {
    if (z48strnicmp(m_url.c_str(), "https", 5) == 0) return;
    z48PAString url = m_url;
    url.CutAtCharSet("?");
    Z48_LOG(P, "[%p] Url:%s", static_cast<const void*>(this), url.c_str());
}

void HttpEnginePrivate::FinishStatistics() {
    CURL* handle = m_handle.get();
    double seconds = 0;
    curl_off_t downloaded = 0, downloadSpeed = 0, uploaded = 0, uploadSpeed = 0;
    curl_easy_getinfo(handle, CURLINFO_TOTAL_TIME, &seconds);
    curl_easy_getinfo(handle, CURLINFO_SIZE_DOWNLOAD_T, &downloaded);
    curl_easy_getinfo(handle, CURLINFO_SPEED_DOWNLOAD_T, &downloadSpeed);
    curl_easy_getinfo(handle, CURLINFO_SIZE_UPLOAD_T, &uploaded);
    curl_easy_getinfo(handle, CURLINFO_SPEED_UPLOAD_T, &uploadSpeed);
    CountTraffic(downloaded, uploaded);
    Z48_LOG(Info,
            "[%p] cUrl session statistics: Total Time=%.3fsec Downloaded size=%lld Download speed=%.3fkB/s "
            "Upload size=%lld Upload speed=%.3fkB/s",
            static_cast<const void*>(this), seconds, static_cast<long long>(downloaded),
            static_cast<double>(downloadSpeed) / 1000, static_cast<long long>(uploaded),
            static_cast<double>(uploadSpeed) / 1000);
}

int32_t HttpEnginePrivate::MapCurlError(CURLcode code) const {
    switch (code) {
        case CURLE_OK:
            return httpSuccess;
        case CURLE_ABORTED_BY_CALLBACK:
            return httpCancelled;
        case CURLE_WRITE_ERROR:
        case CURLE_READ_ERROR:
            return httpFileError;
        case CURLE_OUT_OF_MEMORY:
            return httpOutOfMemory;
        case CURLE_AGAIN:
            return httpSocketNotReady;
        case CURLE_COULDNT_CONNECT:
        case CURLE_SSL_CONNECT_ERROR:
            return httpConnectFailed;
        case CURLE_SEND_ERROR:
            return httpSendFailed;
        case CURLE_RECV_ERROR:
            return httpReceiveFailed;
        case CURLE_OPERATION_TIMEDOUT:
            return httpTimeout;
        case CURLE_COULDNT_RESOLVE_HOST:
            return httpHostNotFound;
        case CURLE_COULDNT_RESOLVE_PROXY:
            return httpProxyNotFound;
        case CURLE_BAD_DOWNLOAD_RESUME:
            return httpNoResume;
        default:
            return httpFailed;
    }
}

void HttpEnginePrivate::DeliverHeaders(void (IHttpEngineListener::*operation)(const HttpHeaderParser&)) {
    const HttpHeaderParser headers(m_headerText, true);
    m_headerText.Clear();
    Z48_LOG(Info, "[%p] X-Z48-ELAP_MS: %s", static_cast<const void*>(this), headers.GetHeader("X-Z48-ELAP_MS").c_str());
    (m_listener->*operation)(headers);
}

// libcurl hands over one line at a time. A status line begins a new header: what came before it belonged to an interim
// response or to a proxy.
size_t HttpEnginePrivate::headerFunction(char* data, size_t size, size_t count, void* worker) {
    HttpEnginePrivate& self = *static_cast<HttpEnginePrivate*>(worker);
    const size_t length = size * count;
    z48PMutexLock lock(self.m_lock);
    if (self.m_closing) return 0;
    if (std::string_view(data, length).starts_with("HTTP/")) self.m_headerText.Clear();
    try {
        self.m_headerText.Append({data, length});
        return length;
    } catch (const std::bad_alloc&) {
        // It must not pass through libcurl.
        self.m_pendingResult = httpOutOfMemory;
        return 0;
    }
}

size_t HttpEnginePrivate::writerFunction(char* data, size_t size, size_t count, void* worker) {
    HttpEnginePrivate& self = *static_cast<HttpEnginePrivate*>(worker);
    const size_t length = size * count;
    z48PMutexLock lock(self.m_lock);
    try {
        const bool taken = self.DeliverData(reinterpret_cast<const uint8_t*>(data), static_cast<uint32_t>(length));
        return taken ? length : CURL_WRITEFUNC_ERROR;
    } catch (const std::bad_alloc&) {
        self.m_pendingResult = httpOutOfMemory;
        return CURL_WRITEFUNC_ERROR;
    }
}

bool HttpEnginePrivate::DeliverData(const uint8_t* data, uint32_t length) {
    if (m_closing || m_abort) return false;
    if (length == 0) return true;
    if (!m_headerText.IsEmpty()) {
        DeliverHeaders(&IHttpEngineListener::OnHeaders);
        if (m_abort) return false;
    }
    const int32_t result = m_listener->OnData(data, length);
    if (result < 0) m_pendingResult = result;
    return result >= 0;
}

int HttpEnginePrivate::progressFunction(void* worker, curl_off_t, curl_off_t downloaded, curl_off_t,
                                        curl_off_t uploaded) {
    HttpEnginePrivate& self = *static_cast<HttpEnginePrivate*>(worker);
    self.CountTraffic(downloaded, uploaded);
    return self.m_abort;
}

// The totals of this transfer so far.
void HttpEnginePrivate::CountTraffic(curl_off_t downloaded, curl_off_t uploaded) {
    z48PTrafficCounter* counter = z48PTrafficCounter::Instance();
    if (!counter) return;
    if (downloaded != m_countedDown) counter->AddReceived(downloaded - std::exchange(m_countedDown, downloaded));
    if (uploaded != m_countedUp) counter->AddSent(uploaded - std::exchange(m_countedUp, uploaded));
}
