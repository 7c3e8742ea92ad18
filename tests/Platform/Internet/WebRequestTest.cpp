/*
 * Runs web requests against a local HTTP peer, with the fixture as the owner of the request and
 * m_progress as its listener. A finished request first hands code and reply to OnReply, whose
 * return value becomes the code in the listener's complete call. Both are reached through ticks of
 * the host, so a test has to keep ticking until the request no longer runs.
 */
#include "Platform/Internet/WebRequest.h"

#include <gtest/gtest.h>

#include <thread>

#include "tests/support/HttpPeer.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestProgress.h"

namespace {

class WebRequestConcurrent : public PlatformTest, public IWebRequestOwner {
public:
    // What the owner of the request has been given: "code text".
    int32_t OnReply(int32_t code, IWebReply* reply) override {
        EXPECT_TRUE(z48Platform::IsEngineThread());
        EXPECT_FALSE(m_request->IsRunning());
        if (m_hasNoMemory) throw std::bad_alloc();
        m_reply = std::to_string(code) + ' ' + (reply ? static_cast<CTextReply*>(reply)->GetText().c_str() : "-");
        // A nonzero m_answer replaces the code for the listener, while m_reply keeps the one the
        // owner was given.
        return m_answer ? m_answer : code;
    }

    z48Api::EApiResult Start(const std::string& path, const char* form = "") {
        return m_request->Start(m_peer.Url(path), form, std::make_unique<CTextReply>(), &m_progress);
    }
    std::string Run(const std::string& path, const char* form = "") {
        EXPECT_EQ(Start(path, form), z48Api::KNoError);
        return Finish();
    }
    // What the listener is told last.
    std::string Finish() {
        while (m_request->IsRunning()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_host.Tick(200);
        }
        const std::string calls = m_progress.Take();
        // Without a "complete" find gives npos, which min turns into the length, so substr returns
        // an empty text instead of throwing.
        return calls.substr(std::min(calls.find("complete"), calls.size()));
    }

    HttpPeer m_peer;
    TestHost m_host;
    TestProgress m_progress;
    // Held by pointer so that a test can destroy the request from inside a callback. Declared
    // after the peer, the host and the listener, it is destroyed before them.
    std::unique_ptr<z48PWebRequest> m_request = std::make_unique<z48PWebRequest>(*this, 200);
    std::string m_reply;
    int32_t m_answer = 0;
    bool m_hasNoMemory = false;
};

}  // namespace

TEST_F(WebRequestConcurrent, GivesTheReplyToItsOwner) {
    m_peer.Answer("/echo", [](const HttpPeer::Request& request) {
        return HttpPeer::Response{.body = request.method + ' ' + request.body};
    });
    EXPECT_EQ(Run("/echo", "a=1"), "complete 0 -; ");
    EXPECT_EQ(m_reply, "0 POST a=1");
    // Without a form the request is a GET, with one a POST.
    Run("/echo");
    EXPECT_EQ(m_reply, "0 GET ");
    m_answer = -11;
    EXPECT_EQ(Run("/echo"), "complete -11 -; ");
    m_answer = 0;
    m_hasNoMemory = true;
    // The bad_alloc thrown by the owner reaches the listener as code -14.
    EXPECT_EQ(Run("/echo"), "complete -14 -; ");
    m_hasNoMemory = false;

    // An error page is no reply.
    EXPECT_EQ(Run("/missing"), "complete -21 -; ");
    // The owner does get a reply object, but the text of the error page is not in it.
    EXPECT_EQ(m_reply, "-21 ");

    // Completes without a reply object, hence the "-" below.
    EXPECT_EQ(m_request->Answer(&m_progress), z48Api::KNoError);
    EXPECT_EQ(Finish(), "complete 0 -; ");
    EXPECT_EQ(m_reply, "0 -");
}

TEST_F(WebRequestConcurrent, TellsHowFarItIs) {
    // The peer stops after 500 of 1000 bytes and hangs, so progress stays at 50 percent and the
    // request is still running when it is cancelled.
    m_peer.Answer("/half", {.body = std::string(1000, 'x'), .stopAfter = 500, .stop = HttpPeer::EStop::Hang});
    ASSERT_EQ(Start("/half"), z48Api::KNoError);
    EXPECT_EQ(Start("/half"), z48Api::KInUse);
    std::string calls;
    while (calls.find("progress 50") == calls.npos) {
        m_host.Tick(200);
        calls += m_progress.Take();
    }
    EXPECT_EQ(calls.substr(0, 9), "start 1; ");
    TestProgress other;
    // Only the listener the request was started with may cancel it, and after the completion not
    // even that one.
    EXPECT_EQ(m_request->Cancel(&other), z48Api::KBadArgument);
    EXPECT_EQ(m_request->Cancel(&m_progress), z48Api::KNoError);
    EXPECT_EQ(Finish(), "complete -3 -; ");
    EXPECT_EQ(m_request->Cancel(&m_progress), z48Api::KBadArgument);
}

TEST_F(WebRequestConcurrent, EndsAtAnyMomentAndFromInsideACallback) {
    m_peer.Answer("/text", {.body = std::string(100'000, 'x'), .chunk = 1000});
    using TAct = void (*)(WebRequestConcurrent&);
    const TAct acts[] = {
        [](WebRequestConcurrent& test) { test.m_request->Drop(); },
        [](WebRequestConcurrent& test) { test.m_request->Cancel(); },
        [](WebRequestConcurrent& test) {
            test.m_request->Drop();
            EXPECT_EQ(test.Start("/text"), z48Api::KNoError);
        },
    };
    for (const TAct act : acts) {
        for (int moment = 0; moment < 8; ++moment) {
            ASSERT_EQ(Start("/text"), z48Api::KNoError);
            // Waits of 0 to 2100 microseconds let the act hit the transfer at different stages.
            std::this_thread::sleep_for(std::chrono::microseconds(300 * moment));
            act(*this);
            Finish();
        }
        // The act runs in the first callback only. The third act starts a new request, whose own
        // callbacks would otherwise restart it again and again.
        int calls = 1;
        m_progress.action = [&] {
            if (calls-- > 0) act(*this);
        };
        ASSERT_EQ(Start("/text"), z48Api::KNoError);
        Finish();
        m_progress.action = nullptr;
        // The same object must still manage a whole request after being interrupted.
        EXPECT_EQ(Run("/text"), "complete 0 -; ");
    }
    // With the last call the listener may end it all.
    m_progress.action = [&] {
        if (!m_request->IsRunning()) m_request.reset();
    };
    ASSERT_EQ(Start("/text"), z48Api::KNoError);
    while (m_request) m_host.Tick(200);
}
