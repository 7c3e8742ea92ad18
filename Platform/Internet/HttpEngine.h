// The engine's only HTTP client.
//
// An engine runs one request at a time, on a worker thread, and tells a listener there what arrives. Certificates and
// host names are verified, compressed bodies arrive unpacked, redirects are not followed. Name lookups and cookies are
// shared by all engines of the process.
#pragma once

#include <cstdint>
#include <memory>

#include "Platform/Api/ApiResult.h"
#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Text/TextRef.h"

class HttpEnginePrivate;
class HttpHeaderParser;

// How a transfer ended, for every online service of the engine, in the codes that their listeners are told. An HTTP
// error status is no failure of the transfer.
enum EHttpResult : int32_t {
    httpSuccess = z48Api::KNoError,
    httpFailed = z48Api::KFailed,
    httpCancelled = z48Api::KCancelled,
    httpFileError = z48Api::KIoError,
    httpStorageFull = z48Api::KStorageFull,
    httpBusy = z48Api::KInUse,  // the engine still runs a request
    httpOutOfMemory = z48Api::KOutOfMemory,
    httpRefused = z48Api::KNotAvailable,  // the transfer could not be set up, or the server declined the download
    httpSocketNotReady = z48Api::KNetworkLost,
    httpConnectFailed = z48Api::KNoConnectivity,
    httpSendFailed = z48Api::KSendFailed,
    httpReceiveFailed = z48Api::KReceiveFailed,
    httpTimeout = z48Api::KConnectionTimedOut,
    httpHostNotFound = z48Api::KHostNotFound,
    httpProxyNotFound = z48Api::KProxyNotFound,
    httpNoResume = z48Api::KNoResume,
    httpPaused = z48Api::KPaused,  // cancelled, and what has arrived is kept to go on later
};

// Called on the engine's worker thread. Headers and data come with the engine's lock held: a Cancel from another thread
// returns only when the current call has ended.
class IHttpEngineListener {
public:
    virtual ~IHttpEngineListener() = default;

    // Once, before the first bytes of the body.
    virtual void OnHeaders(const HttpHeaderParser& headers) = 0;
    // A negative answer ends the transfer with that status.
    virtual int32_t OnData(const uint8_t* data, uint32_t length) = 0;
    // The next request may be started at once, from here or from another thread.
    virtual void OnComplete(int32_t status) = 0;

    // In place of OnHeaders when the response has no body.
    virtual void OnEmptyResponse(const HttpHeaderParser&) {}
};

class HttpEngine : public z48PHeapObject {
public:
    HttpEngine();
    // Ends a running request and waits for its thread; the listener hears nothing more. Not to be called by a listener.
    ~HttpEngine();
    HttpEngine(const HttpEngine&) = delete;
    HttpEngine& operator=(const HttpEngine&) = delete;

    // Starts a request for the resource from the offset on. Answers 0, or the failure that the listener was told
    // before the call returned; httpBusy leaves the running request alone.
    int32_t Get(z48PATextRef url, IHttpEngineListener* listener, int64_t offset = 0);
    // Sends a form; an empty one makes it a Get.
    int32_t Post(z48PATextRef url, z48PATextRef form, IHttpEngineListener* listener, int64_t offset = 0);
    // Ends the running request with the given status, or httpCancelled for 0. The listener must not wait for the end.
    int32_t Cancel(bool wait, int32_t status);

    // Seconds for the following requests; 0 is no limit. They count only while the process-wide one is 0.
    void SetConnectTimeout(int32_t seconds);
    void SetTimeout(int32_t seconds);
    // The next request opens new connections.
    void ResetConnection();

    static void SetDefaultConnectTimeout(int32_t seconds);
    static void SetDefaultTimeout(int32_t seconds);
    // A file of certificates, in PEM form, that are trusted in place of those of the system; empty brings these back.
    static void SetCertificateBundle(z48PATextRef path);

private:
    std::unique_ptr<HttpEnginePrivate> m_worker;
};

namespace z48Platform {

// The network has changed: forgets name lookups, cookies and open connections and, when asked, ends every running
// request with the status.
void ResetHttpConnections(bool cancel, int32_t status);

}  // namespace z48Platform
