// One request of a web service at a time, for the clients that tell a listener how it goes.
//
// The HTTP worker fills a reply that nobody else touches until the transfer has ended. A timer on the engine thread
// tells the listener the start and the progress, gives the reply to the owner, and tells the listener the end. So the
// clients need no locks: all they keep belongs to the engine thread.
//
// Listener and owner may do everything when they are called: cancel, drop, start the next request once they have heard
// of the end, and delete the request then.
#pragma once

#include <memory>
#include <string_view>

#include "Platform/Api/ApiResult.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/Internet/HttpEngine.h"
#include "Platform/Internet/HttpHeaderParser.h"
#include "Platform/Time/Timers.h"

// What is made of an answer while it arrives, on the HTTP worker. A negative code ends the transfer with it.
class IWebReply {
public:
    virtual ~IWebReply() = default;
    virtual int32_t Begin(const HttpHeaderParser&) { return httpSuccess; }
    virtual int32_t Read(std::string_view bytes) = 0;
    // Everything has arrived.
    virtual int32_t End() { return httpSuccess; }
};

// The whole answer as one text.
class CTextReply final : public z48PHeapObject, public IWebReply {
public:
    int32_t Begin(const HttpHeaderParser& headers) override;
    int32_t Read(std::string_view bytes) override;

    const z48PAString& GetText() const { return m_text; }
    const z48PAString& GetSession() const { return m_session; }  // that the server has named

private:
    z48PAString m_text;
    z48PAString m_session;
};

class IWebRequestOwner {
public:
    // The transfer has ended with that code, and the listener is told the one that this answers. After a failure the
    // reply holds what has arrived. It is null after an Answer.
    virtual int32_t OnReply(int32_t code, IWebReply* reply) = 0;

protected:
    ~IWebRequestOwner() = default;
};

class z48PWebRequest : public z48PHeapObject, private z48PTimerObserver, private IHttpEngineListener {
public:
    enum class EReport {
        StartOnly,  // told at once
        Progress,   // and the start once the server has answered, with whether the percentage will be known
    };

    z48PWebRequest(IWebRequestOwner& owner, uint32_t periodMs, EReport report = EReport::Progress);
    // Neither owner nor listener hear anything more.
    ~z48PWebRequest() override { Drop(); }

    // Posts the form, or asks for the resource when there is none. The listener may be null; it hears something only
    // after a KNoError. KInUse while a request runs. A status of the server that is no success ends it with
    // KNotAvailable.
    z48Api::EApiResult Start(z48PATextRef url, z48PATextRef form, std::unique_ptr<IWebReply> reply,
                             z48Api::IProgressListener* listener);
    // Tells owner and listener the end with the next tick, for what is known without asking a server.
    z48Api::EApiResult Answer(z48Api::IProgressListener* listener);

    bool IsRunning() const { return m_isRunning; }
    // The listener is told KCancelled with the next report. KBadArgument for any other than that of the running
    // request.
    z48Api::EApiResult Cancel(const z48Api::IProgressListener* listener);
    void Cancel();
    // Ends it without telling anybody, and waits for the worker.
    void Drop();

    void SetConnectTimeout(int32_t seconds) { m_engine.SetConnectTimeout(seconds); }
    void SetTimeout(int32_t seconds) { m_engine.SetTimeout(seconds); }

private:
    struct TTransfer {
        bool hasAnswered = false;
        bool hasEnded = false;
        int64_t expected = 0;  // bytes, 0 when the server hasn't told
        int64_t received = 0;
        int32_t result = httpSuccess;
    };

    z48Api::EApiResult Begin(uint32_t periodMs, z48Api::IProgressListener* listener);
    TTransfer GetTransfer();

    void OnHeaders(const HttpHeaderParser& headers) override;
    void OnEmptyResponse(const HttpHeaderParser& headers) override { OnHeaders(headers); }
    int32_t OnData(const uint8_t* data, uint32_t length) override;
    void OnComplete(int32_t status) override;

    void TimerEvent() override;
    void ReportProgress(const TTransfer& transfer);
    void ReportEnd(int32_t result);

    IWebRequestOwner& m_owner;
    const uint32_t m_period;
    const EReport m_report;

    // The engine thread's
    z48Api::IProgressListener* m_listener = nullptr;
    z48PTimer m_timer;
    bool m_isRunning = false;
    bool m_isCancelled = false;
    bool m_isStartTold = false;
    int32_t m_percent = -1;
    uint32_t m_number = 0;  // of the request

    std::unique_ptr<IWebReply> m_reply;  // the worker's, from Start until it has ended

    // Never held while something is called.
    z48PMutex m_lock;
    TTransfer m_transfer Z48_GUARDED_BY(m_lock);

    HttpEngine m_engine;  // goes first, with its thread
};
