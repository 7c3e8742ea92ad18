// The HTTP engine over libcurl.
#pragma once

#include <curl/curl.h>

#include <atomic>
#include <cstdint>
#include <memory>

#include "Platform/Core/Thread.h"
#include "Platform/Internet/HttpEngine.h"
#include "Platform/Internet/HttpRegistry.h"
#include "Platform/Text/DString.h"

// The worker of one HttpEngine. Its thread ends with a request, unless the next one has come by then.
class HttpEnginePrivate : public z48PThread {
public:
    HttpEnginePrivate();
    ~HttpEnginePrivate() override;

    int32_t Request(z48PATextRef url, z48PATextRef form, IHttpEngineListener* listener, int64_t offset);
    int32_t Cancel(bool wait, int32_t status);
    // The same without waiting for the listener to return.
    void Abort(int32_t status);
    void ResetConnection() { m_renewHandle = true; }

    HttpTimeouts timeouts;

protected:
    void Run() override;
    void OnExit() override;

private:
    struct THandleDeleter {
        void operator()(CURL* handle) const { curl_easy_cleanup(handle); }
    };
    struct TConnectionsDeleter {
        void operator()(CURLM* connections) const { curl_multi_cleanup(connections); }
    };
    struct TListDeleter {
        void operator()(curl_slist* list) const { curl_slist_free_all(list); }
    };
    using THeaderList = std::unique_ptr<curl_slist, TListDeleter>;

    enum class EPhase {
        Running,
        Telling,  // the listener, of the end
        Ended,    // and so does the thread
    };

    bool Begin();
    int32_t Execute();
    void TellEnd(EPhase newPhase, int32_t status);
    bool PrepareHandle();
    CURLcode Perform();
    bool SetOptions(HttpRegistry& registry, THeaderList& headers);
    void LogUrl() const;
    void FinishStatistics();
    void CountTraffic(curl_off_t downloaded, curl_off_t uploaded);
    int32_t MapCurlError(CURLcode code) const;
    void DeliverHeaders(void (IHttpEngineListener::*operation)(const HttpHeaderParser&)) Z48_REQUIRES(m_lock);
    bool DeliverData(const uint8_t* data, uint32_t length) Z48_REQUIRES(m_lock);

    static size_t headerFunction(char* data, size_t size, size_t count, void* worker);
    static size_t writerFunction(char* data, size_t size, size_t count, void* worker);
    static int progressFunction(void* worker, curl_off_t downloadTotal, curl_off_t downloaded, curl_off_t uploadTotal,
                                curl_off_t uploaded);

    // Held while the listener is told of headers and data. The listener may take its own locks then, so nobody may call
    // Cancel while holding one of those.
    z48PMutex m_lock;
    z48PAString m_headerText Z48_GUARDED_BY(m_lock);
    bool m_closing Z48_GUARDED_BY(m_lock) = false;

    // The request; written only while none is running.
    z48PAString m_url;
    z48PAString m_form;
    int64_t m_offset = 0;
    IHttpEngineListener* m_listener = nullptr;

    std::atomic<EPhase> m_phase = EPhase::Ended;
    std::atomic<bool> m_abort = false;
    std::atomic<int32_t> m_pendingResult = 0;  // takes precedence over libcurl's result
    std::atomic<bool> m_renewHandle = true;

    // Stay open from one request to the next. Other threads only wake the worker through them.
    z48PMutex m_connectionsLock;  // taken after all others
    std::unique_ptr<CURLM, TConnectionsDeleter> m_connections;

    // Used by the worker thread only, but for the end.
    std::shared_ptr<HttpShare> m_share;
    std::unique_ptr<CURL, THandleDeleter> m_handle;
    curl_off_t m_countedDown = 0;  // what the traffic counter knows already
    curl_off_t m_countedUp = 0;
};
