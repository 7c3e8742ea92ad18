/*
 * Sends requests through HttpEngine to a local peer and checks what the listener hears, what the
 * peer received and what is logged. The engine calls its listener from another thread, so
 * TListener passes the end and the first data on through promises, and the tests wait on these and
 * not on time. Its other fields are plain and may be read once Status has returned. Each engine
 * carries one request at a time, while connections, cookies, the default timeout and the
 * certificate bundle reach beyond a single engine, and several tests use a second one to show
 * this.
 */
#include "Platform/Internet/HttpEngine.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include <future>
#include <thread>

#include "Platform/Internet/HttpHeaderParser.h"
#include "Platform/Internet/HttpRegistry.h"
#include "Platform/Internet/TrafficCounter.h"
#include "tests/support/HttpPeer.h"
#include "tests/support/SilentHost.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

using testing::Contains;
using testing::Key;
using testing::Not;

// What a listener has heard of one request.
class TListener : public IHttpEngineListener {
public:
    // Waits for the end.
    int32_t Status() {
        auto ended = m_ended.get_future();
        if (ended.wait_for(std::chrono::seconds(20)) == std::future_status::ready) return ended.get();
        ADD_FAILURE() << "the transfer does not end";
        return INT32_MIN;
    }
    void WaitForData() {
        EXPECT_EQ(m_dataCame.get_future().wait_for(std::chrono::seconds(20)), std::future_status::ready);
    }

    // Read after the end.
    int headerCalls = 0;
    int emptyCalls = 0;
    int32_t httpStatus = 0;
    std::string session;
    std::string body;
    int32_t answer = 0;  // to every piece of data

protected:
    void OnHeaders(const HttpHeaderParser& headers) override {
        ++headerCalls;
        httpStatus = headers.GetStatusCode();
        session = headers.GetSession().c_str();
    }
    void OnEmptyResponse(const HttpHeaderParser& headers) override {
        ++emptyCalls;
        httpStatus = headers.GetStatusCode();
    }
    int32_t OnData(const uint8_t* data, uint32_t length) override {
        // The empty body marks the first piece. Setting the promise a second time would throw.
        if (body.empty()) m_dataCame.set_value();
        body.append(reinterpret_cast<const char*>(data), length);
        return answer;
    }
    // Must come last, as it wakes the test, which then reads the other fields. A second end for
    // the same request would throw here, so a double report does not pass unseen.
    void OnComplete(int32_t status) override { m_ended.set_value(status); }

    std::promise<int32_t> m_ended;
    std::promise<void> m_dataCame;
};

class HttpEngineConcurrent : public PlatformTest {
protected:
    // Returns the status of the transfer, not that of HTTP: a 404 with a page gives 0 here and 404
    // in httpStatus.
    int32_t Get(const std::string& url, TListener& listener, int64_t offset = 0) {
        EXPECT_EQ(m_engine.Get(url, &listener, offset), 0);
        return listener.Status();
    }
    int32_t Get(const std::string& url) {
        TListener listener;
        return Get(url, listener);
    }

    HttpPeer m_peer;
    // Declared after the peer and so destroyed first, while the peer can still answer.
    HttpEngine m_engine;
};

}  // namespace

TEST_F(HttpEngineConcurrent, DeliversAnyAnswerOfTheServer) {
    const std::string big(300000, 'b');
    const struct {
        const char* what;
        HttpPeer::Response response;
        // Headers go to one of two calls: OnHeaders if a body follows, OnEmptyResponse if none
        // does. An interim response causes neither, and its session is not taken over.
        int headerCalls, emptyCalls;
        std::string session = "";
    } cases[] = {
        {"in one piece", {.headers = {{"X-Z48-SESSION", "7"}}, .body = big}, 1, 0, "7"},
        {"in chunks", {.body = big, .chunk = 50000}, 1, 0},
        {"an error with a page", {.status = 404, .body = "no"}, 1, 0},
        {"a redirect is not followed", {.status = 302, .headers = {{"Location", "/other"}}, .body = "there"}, 1, 0},
        {"no body", {.status = 302, .headers = {{"Location", "/other"}}}, 0, 1},
        {"an interim response first",
         {.headers = {{"X-Z48-SESSION", "8"}}, .body = "x", .before = "HTTP/1.1 103 Hints\r\nX-Z48-SESSION: 1\r\n\r\n"},
         1,
         0,
         "8"},
    };
    for (const auto& c : cases) {
        m_peer.Answer("/it", c.response);
        TListener listener;
        EXPECT_EQ(Get(m_peer.Url("/it"), listener), 0) << c.what;
        EXPECT_EQ(listener.httpStatus, c.response.status) << c.what;
        EXPECT_EQ(listener.headerCalls, c.headerCalls) << c.what;
        EXPECT_EQ(listener.emptyCalls, c.emptyCalls) << c.what;
        EXPECT_EQ(listener.session, c.session) << c.what;
        EXPECT_EQ(listener.body, c.response.body) << c.what;
    }
    // One request for each case also proves that no redirect was followed.
    EXPECT_EQ(m_peer.Requests().size(), std::size(cases));
    EXPECT_EQ(m_peer.Requests().back().connection, 0) << "one connection serves them all";
}

TEST_F(HttpEngineConcurrent, UnpacksTheBody) {
    const std::string text(100000, 't');
    // compressBound gives the largest size that the packed text can have; compress then stores the
    // real one in size, and the rest is cut off.
    std::string packed(compressBound(text.size()), '\0');
    uLongf size = packed.size();
    ASSERT_EQ(compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(text.data()),
                       text.size()),
              Z_OK);
    packed.resize(size);
    m_peer.Answer("/it", {.headers = {{"Content-Encoding", "deflate"}}, .body = packed});
    TListener listener;
    EXPECT_EQ(Get(m_peer.Url("/it"), listener), 0);
    EXPECT_EQ(listener.body, text);
    EXPECT_EQ(m_peer.Requests()[0].headers.at("accept-encoding"), "x-gzip, x-deflate, gzip, deflate");
}

TEST_F(HttpEngineConcurrent, AsksForWhatTheCallerWants) {
    m_peer.Answer("/it", {.body = "x"});
    const struct {
        const char* form;
        int64_t offset;
        const char* method;
        // An empty form makes a GET. The offset of 5,000,000,000 does not fit into 32 bits, so a
        // narrowed value would show up in the range.
        const char* range;
    } cases[] = {{"", 0, "GET", ""}, {"a=1&b=2", 0, "POST", ""}, {"", 5'000'000'000, "GET", "bytes=5000000000-"}};
    for (const auto& c : cases) {
        TListener listener;
        EXPECT_EQ(m_engine.Post(m_peer.Url("/it?q=1"), c.form, &listener, c.offset), 0);
        EXPECT_EQ(listener.Status(), 0);
        // A copy that can be changed, since operator[] adds an empty entry for a header that was
        // not sent; this is what the empty expectations compare with.
        HttpPeer::Request request = m_peer.Requests().back();
        EXPECT_EQ(request.method, c.method);
        EXPECT_EQ(request.body, c.form);
        EXPECT_EQ(request.headers["range"], c.range);
        EXPECT_EQ(request.headers["content-type"], *c.form ? "application/x-www-form-urlencoded" : "");
        EXPECT_EQ(request.headers["user-agent"], "Z48Navigate10");
    }
}

TEST_F(HttpEngineConcurrent, FailuresHaveTheirCodes) {
    m_peer.Answer("/cut", {.body = std::string(1000, 'x'), .stopAfter = 500});
    m_peer.Answer("/slow", {.body = "xx", .stopAfter = 1, .stop = HttpPeer::EStop::Hang});
    EXPECT_EQ(Get(m_peer.Url("/cut")), httpFailed);
    EXPECT_EQ(Get("http://127.0.0.1:1/"), httpConnectFailed);
    EXPECT_EQ(Get("file:///etc/hostname"), httpFailed);

    // The engine's own 60 seconds would outlast the 20 that Status waits, so the test passes only
    // if the default of 1 second applies.
    m_engine.SetTimeout(60);
    HttpEngine::SetDefaultTimeout(1);
    EXPECT_EQ(Get(m_peer.Url("/slow")), httpTimeout) << "the limit of all engines prevails";
}

TEST_F(HttpEngineConcurrent, ALostNameMakesAllEnginesStartAfresh) {
    m_peer.Answer("/it", {.body = "x"});
    HttpEngine other;
    TListener first, second;
    other.Get(m_peer.Url("/it"), &first);
    first.Status();
    // The share is what the engines have in common. A host that is not found has to replace it, so
    // the other engine opens a new connection although its old one still worked.
    const auto share = z48Platform::GetHttpRegistry()->GetShare();
    // Names under .invalid are reserved and never resolve, so the failure needs no special server.
    EXPECT_EQ(Get("http://x.invalid/"), httpHostNotFound);
    EXPECT_NE(z48Platform::GetHttpRegistry()->GetShare(), share);
    other.Get(m_peer.Url("/it"), &second);
    second.Status();
    EXPECT_NE(m_peer.Requests()[1].connection, m_peer.Requests()[0].connection);
}

TEST_F(HttpEngineConcurrent, CookiesAreSharedUntilTheNetworkChanges) {
    m_peer.Answer("/it", {.headers = {{"Set-Cookie", "id=5"}}, .body = "x"});
    Get(m_peer.Url("/it"));
    // This engine has never received the cookie itself; it can only send it because the first
    // one's answer stored it in common.
    HttpEngine other;
    TListener second, third;
    other.Get(m_peer.Url("/it"), &second);
    second.Status();
    EXPECT_EQ(m_peer.Requests()[1].headers["cookie"], "id=5");
    z48Platform::ResetHttpConnections(false, 0);
    other.Get(m_peer.Url("/it"), &third);
    third.Status();
    EXPECT_THAT(m_peer.Requests()[2].headers, Not(Contains(Key("cookie"))));
}

TEST_F(HttpEngineConcurrent, OneRequestAtATime) {
    m_peer.Answer("/hang", {.body = "xx", .stopAfter = 1, .stop = HttpPeer::EStop::Hang});
    TListener first, second;
    EXPECT_EQ(m_engine.Get(m_peer.Url("/hang"), &first), 0);
    // Makes sure that the first request is under way when the second one comes.
    first.WaitForData();
    EXPECT_EQ(m_engine.Get(m_peer.Url("/hang"), &second), httpBusy);
    // The refusal is told twice, as the return value and as the end of the second listener, so a
    // caller may rely on either.
    EXPECT_EQ(second.Status(), httpBusy);
    // The status 0 is not passed on as a success: the listener hears httpCancelled.
    EXPECT_EQ(m_engine.Cancel(true, 0), 0);
    EXPECT_EQ(first.Status(), httpCancelled);
    EXPECT_EQ(m_peer.Requests().size(), 1u);
}

TEST_F(HttpEngineConcurrent, TheNextRequestMayFollowTheEndAtOnce) {
    m_peer.Answer("/it", {.body = "x"});
    // Repeated because the time between hearing the end and the engine being free again is short;
    // a single try would rarely meet it.
    for (int i = 0; i < 200; ++i) ASSERT_EQ(Get(m_peer.Url("/it")), 0) << i;

    // The listener of the last one may take its time.
    struct TSlow : TListener {
        void OnComplete(int32_t status) override {
            // Reports the end first and then stays in the call, so the test goes on while the
            // engine's callback has not returned.
            TListener::OnComplete(status);
            EXPECT_EQ(isNextUnderWay.get_future().wait_for(std::chrono::seconds(20)), std::future_status::ready);
        }
        std::promise<void> isNextUnderWay;
    } slow;
    TListener next;
    EXPECT_EQ(Get(m_peer.Url("/it"), slow), 0);
    // Accepted although the last listener is still busy. Only after this is that listener
    // released, so an engine that waited for it here would run into its 20 seconds.
    EXPECT_EQ(m_engine.Get(m_peer.Url("/it"), &next), 0);
    slow.isNextUnderWay.set_value();
    EXPECT_EQ(next.Status(), 0);
}

TEST_F(HttpEngineConcurrent, EndsWithTheStatusOfWhoeverStopsIt) {
    // The peer sends 4000 of 5000 bytes and then falls silent, so the transfer ends only through
    // what each block does: a cancel, an answer other than 0, an exception, or a reset of all
    // connections.
    m_peer.Answer("/hang", {.body = std::string(5000, 'x'), .stopAfter = 4000, .stop = HttpPeer::EStop::Hang});
    {
        TListener listener;
        m_engine.Get(m_peer.Url("/hang"), &listener);
        listener.WaitForData();
        m_engine.Cancel(false, -34);
        EXPECT_EQ(listener.Status(), -34);
    }
    {
        TListener listener;
        listener.answer = -9;
        EXPECT_EQ(Get(m_peer.Url("/hang"), listener), -9);
    }
    {
        struct TGreedy : TListener {
            // An exception from a listener must not leave the engine's thread; it becomes the
            // status of the transfer.
            int32_t OnData(const uint8_t*, uint32_t) override { throw std::bad_alloc(); }
        } listener;
        EXPECT_EQ(Get(m_peer.Url("/hang"), listener), httpOutOfMemory);
    }
    {
        TListener listener;
        m_engine.Get(m_peer.Url("/hang"), &listener);
        listener.WaitForData();
        z48Platform::ResetHttpConnections(true, -24);
        EXPECT_EQ(listener.Status(), -24);
    }
}

TEST_F(HttpEngineConcurrent, NobodyWaitsForASlowResolver) {
    const SilentHost silent;
    TListener listener;
    EXPECT_EQ(m_engine.Get(std::string("http://") + SilentHost::kName, &listener), 0);
    silent.WaitForLookUp();
    // Cancel has to return while the name is still being looked up, which the next line confirms.
    // A look-up can not be broken off, so waiting for it would hold up the caller.
    m_engine.Cancel(true, httpCancelled);
    EXPECT_TRUE(silent.IsLookUpUnderWay());
    EXPECT_EQ(listener.Status(), httpCancelled);
}

TEST_F(HttpEngineConcurrent, ADestroyedEngineSaysNothingMore) {
    struct TSilent : IHttpEngineListener {
        void OnHeaders(const HttpHeaderParser&) override {}
        int32_t OnData(const uint8_t*, uint32_t) override {
            came.set_value();
            return 0;
        }
        void OnComplete(int32_t) override { ADD_FAILURE(); }
        std::promise<void> came;
    } listener;
    m_peer.Answer("/hang", {.body = "xx", .stopAfter = 1, .stop = HttpPeer::EStop::Hang});
    // Declared after the listener, so its destructor runs first, in the middle of the transfer.
    // The listener must still exist then, but must hear no end.
    HttpEngine engine;
    engine.Get(m_peer.Url("/hang"), &listener);
    listener.came.get_future().wait();
}

TEST_F(HttpEngineConcurrent, AListenerThatAsksOnHoldsNobodyUp) {
    m_peer.Answer("/it", {.body = "x"});
    std::promise<void> isGone;
    // This answer is held back until isGone is set, so a destructor that waited for the request
    // would not finish. The future is shared because the handler has to be copyable.
    m_peer.Answer("/silent", [gone = isGone.get_future().share()](const HttpPeer::Request&) {
        gone.wait();
        return HttpPeer::Response{};
    });
    struct TEager : TListener {
        void OnComplete(int32_t status) override {
            TListener::OnComplete(status);
            isGoing.get_future().wait();
            std::this_thread::sleep_for(std::chrono::milliseconds(20));  // as a rule the engine waits for it by then
            // Still valid although the engine is being destroyed: the destructor waits for this
            // call to return. The new request is accepted but must not prolong the destruction.
            EXPECT_EQ(engine->Get(url, &next), 0);
        }
        std::promise<void> isGoing;
        HttpEngine* engine = nullptr;
        std::string url;
        TListener next;
    } listener;
    auto engine = std::make_unique<HttpEngine>();
    listener.engine = engine.get();
    listener.url = m_peer.Url("/silent");
    engine->Get(m_peer.Url("/it"), &listener);
    EXPECT_EQ(listener.Status(), 0);
    listener.isGoing.set_value();
    // Runs on another thread so that a destructor that hangs is noticed after 20 seconds.
    const auto end = std::async(std::launch::async, [&] { engine.reset(); });
    EXPECT_EQ(end.wait_for(std::chrono::seconds(20)), std::future_status::ready);
    // Lets the peer's handler return, so that the peer can be taken down.
    isGone.set_value();
}

TEST_F(HttpEngineConcurrent, OnlyTrustedServersAreHeard) {
    HttpPeer peer(HttpPeer::EKind::Tls);
    peer.Answer("/it", {.body = "secret"});
    TListener listener;
    EXPECT_EQ(Get(peer.Url("/it?key=1"), listener), httpFailed);
    EXPECT_EQ(listener.body, "");
    // The certificate is checked before the request goes out, so the key in the URL never reaches
    // an unknown server.
    EXPECT_EQ(peer.Requests().size(), 0u) << "nothing was sent either";

    TempFolder folder;
    WriteFile(folder / "trusted.pem", peer.CertificatePem());
    // The peer's own certificate is now in the bundle, so the same request goes through.
    HttpEngine::SetCertificateBundle(folder / "trusted.pem");
    EXPECT_EQ(Get(peer.Url("/it?key=1")), 0);
    EXPECT_EQ(m_log.Count("Url:"), 0u) << "what goes over TLS is not logged";
}

TEST_F(HttpEngineConcurrent, TheLogTellsNoQuery) {
    m_peer.Answer("/it", {.body = "x"});
    Get(m_peer.Url("/it?device=1234"));
    // The address is logged once, cut off before the question mark.
    EXPECT_EQ(m_log.Count("Url:" + m_peer.Url("/it")), 1u);
    EXPECT_EQ(m_log.Count("1234"), 0u);
}

TEST_F(HttpEngineConcurrent, TrafficIsCounted) {
    struct TVolume : ITrafficCounterListener {
        void OnTraffic(int32_t sentKb, int32_t receivedKb) override {
            sent = sentKb;
            received = receivedKb;
        }
        int32_t sent = 0, received = 0;
    } volume;
    m_peer.Answer("/it", {.body = std::string(50 * 1024, 'x')});
    TListener listener;
    m_engine.Post(m_peer.Url("/it"), std::string(20 * 1024, 'f'), &listener);
    EXPECT_EQ(listener.Status(), 0);
    z48PTrafficCounter* counter = z48PTrafficCounter::Instance();
    // The listener is set only after the transfer, so the counter has to keep the amounts until
    // Report.
    counter->SetListener(&volume);
    EXPECT_TRUE(m_peer.WaitForRequests(1));
    while (volume.received == 0) counter->Report();
    // 20 KB of form and 50 KB of answer. The few bytes of headers must not raise the whole
    // kilobytes.
    EXPECT_EQ(volume.sent, 20);
    EXPECT_EQ(volume.received, 50);
}
