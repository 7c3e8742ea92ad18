/*
 * Runs the service inside a whole engine, between a web server played by the test and pages that
 * connect to the engine's own server. Send asks the web server for items, and the answer returns
 * through OnResult or OnError. Pages go the other way: Ask sends a request to the port that the
 * service announces, and its commands arrive in OnCommand. All calls are joined in m_calls, and
 * m_action lets a test call the service from within any of them.
 */
#include "WebLBS/WLBS_Service.h"

#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "tests/support/Engine/TestWebServices.h"
#include "tests/support/LoopbackClient.h"

using z48ApiImpl::CCoordinatesImpl;
using z48ApiImpl::CStringImpl;

namespace {

constexpr char kPath[] = "/web_lbs/index.php";

class WebLocationConcurrent : public testing::Test, protected z48Api::IWLBSListener {
protected:
    WebLocationConcurrent() : m_service(*m_web.phone.GetEngine().GetExtension<z48Api::IWLBSService>()) {
        EXPECT_EQ(m_service.SetListener(this), z48Api::KNoError);
    }
    // The engine in m_web outlives this body, so the service must let go of the listener before it
    // is destroyed.
    ~WebLocationConcurrent() override { m_service.SetListener(nullptr); }

    void OnCommand(ECommand command) override {
        m_calls += "command " + std::to_string(static_cast<int32_t>(command)) + "; ";
        if (m_action) m_action();
    }
    void OnResult(z48Api::IList<z48Api::IWLBSItem>& items) override {
        for (z48Api::IWLBSItem& item : items) {
            const CCoordinatesImpl position(48.123456, 11.5);
            m_calls += std::to_string(item.GetType()) + ' ' + z48PAString(item.GetUrl(&position).GetData()).c_str() +
                       (item.HasFlag(0) ? " first" : "") + (item.HasFlag(1) ? " second" : "") + "; ";
        }
        m_calls += "end; ";
        if (m_action) m_action();
    }
    void OnError(int32_t code) override {
        m_calls += "error " + std::to_string(code) + "; ";
        if (m_action) m_action();
    }

    bool Send(const char16_t* model = u"") {
        const CCoordinatesImpl here(46.86, 7.2);
        const z48Api::TScreenSize screen{480, 800};
        return m_service.SendRequest(CStringImpl(u"a&c"), CStringImpl(model), &screen, &here, nullptr);
    }
    std::string WaitForCall() {
        EXPECT_TRUE(m_web.Wait([&] { return !m_calls.empty(); }));
        return std::exchange(m_calls, "");
    }
    // The port that the service announces.
    uint16_t FindPort() {
        m_web.server.Answer(kPath, {.body = "\n"});
        EXPECT_TRUE(Send());
        // Takes the "end; " of this request, so that the test begins with no calls.
        WaitForCall();
        const std::string query = m_web.server.Requests().back().query;
        // Skips the six characters of "&port="; stoi stops at the "&" behind the number.
        return static_cast<uint16_t>(std::stoi(query.substr(query.find("&port=") + 6)));
    }
    // What the engine's own server answers; it works at each tick.
    std::string Ask(LoopbackClient& client, const std::string& request) {
        client.Send(request);
        std::string answer;
        // Waiting also lets the engine work, without which no answer would come. It ends with the
        // blank line after the headers or when the server hangs up.
        m_web.Wait([&] { return (answer += client.Receive()).find("\r\n\r\n") != answer.npos || client.IsClosed(); });
        return answer;
    }

    void PassTime(int32_t milliseconds) {
        // Goes in steps of 100 ms, so that timers run in between as they would on a phone.
        for (; milliseconds > 0; milliseconds -= 100) m_web.phone.Tick(100);
    }

    TestWebServices m_web;
    z48Api::IWLBSService& m_service;
    std::string m_calls;
    std::function<void()> m_action;
};

}  // namespace

TEST_F(WebLocationConcurrent, TellsThePagesOfThePhone) {
    // Only the items of type 3 and 4 are told. The last has a type and a URL but no blank line
    // behind it, so it counts as cut off. Flags of 2 set the second flag and not the first.
    m_web.server.Answer(kPath, {.body = "type\t3\nurl\t/a/b?c\nflags\t2\n\ntype\t0\nurl\t/x\n\ntype\t1\n\n"
                                        "type\t4\nurl\t/d\nother\t1\n\ntype\t5\nurl\t/cut"});
    ASSERT_TRUE(Send(u"Ünit"));
    EXPECT_FALSE(Send()) << "one runs already";
    EXPECT_EQ(WaitForCall(), "3 /a/b?c&x=48.123456&y=11.500000 second; 4 /d&x=48.123456&y=11.500000; end; ");

    const HttpPeer::Request request = m_web.server.Requests().at(0);
    EXPECT_EQ(request.query.find("controller=get&action=index&ver=1&format=m2&devid="), 0u);
    // Names are sent as the hexadecimal digits of their UTF-8 bytes, so "a&c" becomes 612663 and
    // its "&" can't split the query. The "Ü" takes two bytes, c39c.
    for (const char* part : {"&device_manufacturer=0x612663&device_model=0xc39c6e6974&port=",
                             "&screen_size=480,800&current_position=46.860000,7.200000&language=0x"}) {
        EXPECT_NE(request.query.find(part), std::string::npos) << request.query;
    }
    // Send gives no last position, and the parameter is then left out altogether.
    EXPECT_EQ(request.query.find("last_position"), std::string::npos);
}

TEST_F(WebLocationConcurrent, TellsWhatWentWrong) {
    // A failing status counts even with a good body. An item without its blank line is no error,
    // only an empty result.
    static const struct {
        HttpPeer::Response response;
        const char* call;
    } kCases[] = {
        {{.body = "a\tb\tc\n\n"}, "error -21; "},
        {{.status = 500, .body = "type\t3\nurl\t/a\n\n"}, "error -21; "},
        {{.body = "type\t3\nurl\t/a\n\n", .stopAfter = 5}, "error -1; "},
        {{.body = "type\t3\nurl\t/a\n"}, "end; "},
    };
    for (const auto& test : kCases) {
        m_web.server.Answer(kPath, test.response);
        ASSERT_TRUE(Send());
        EXPECT_EQ(WaitForCall(), test.call);
    }
    m_web.Trust(false);
    ASSERT_TRUE(Send());
    EXPECT_EQ(WaitForCall().substr(0, 6), "error ") << "nobody knows this server";

    m_web.server.Answer(kPath, {.body = "x", .stopAfter = 0, .stop = HttpPeer::EStop::Hang});
    m_web.Trust(true);
    ASSERT_TRUE(Send());
    // The end is told from within Cancel, and by then the request no longer counts as running, so
    // a second Cancel finds nothing.
    m_action = [&] { EXPECT_FALSE(m_service.Cancel()); };
    EXPECT_TRUE(m_service.Cancel());
    EXPECT_EQ(m_calls, "error -3; ");
    // The end of a request may begin the next, and the engine may end while it runs.
    m_action = [&] { EXPECT_TRUE(Send()); };
    m_web.server.Answer(kPath, {.body = "\n"});
    ASSERT_TRUE(Send());
    // The "error -3; " was compared but not taken, and WaitForCall would return with it at once.
    m_calls.clear();
    WaitForCall();
    // The request that the action began is still under way when the test leaves, and its end shall
    // not begin one more.
    m_action = nullptr;
}

TEST_F(WebLocationConcurrent, TakesTheCommandsOfPages) {
    constexpr char kDone[] = "HTTP/1.1 204 No Content\r\n\r\n";
    const uint16_t port = FindPort();
    EXPECT_EQ(m_service.SetListener(this), z48Api::KNotListening) << "it listens already";
    {
        LoopbackClient page(port);
        // Names of commands are compared with their case: "close" does nothing, while the other
        // two are told in the order of the request.
        EXPECT_EQ(Ask(page, "GET /?command=Close&command=close&command=Synckeys HTTP/1.1\r\nHost: x\r\n\r\n"), kDone);
        EXPECT_EQ(WaitForCall(), "command 3; command 2; ");
        // A form that comes after its headers, and one that is larger than the server's buffer.
        page.Send("POST / HTTP/1.1\r\nContent-Length: 13\r\n\r\n");
        // The length announces the 13 characters of "command=Close". The server has the headers
        // alone for half a second and must wait for the rest.
        PassTime(500);
        EXPECT_EQ(Ask(page, "command=Close"), kDone);
        EXPECT_EQ(WaitForCall(), "command 3; ");
        page.Send("GET /?command=Close HTTP/1.1\r\nHo");
        PassTime(500);
        EXPECT_EQ(page.Receive(), "") << "there is more to come";
        EXPECT_EQ(Ask(page, "st: x\r\n\r\n"), kDone);
        EXPECT_EQ(WaitForCall(), "command 3; ");
        const std::string filler(3000, 'x');
        EXPECT_EQ(Ask(page, "GET /?a=" + filler + "&command=Synckeys HTTP/1.1\r\nHost: x\r\n\r\n"), kDone);
        EXPECT_EQ(WaitForCall(), "command 2; ");
        // What can't be read repeats no earlier command.
        EXPECT_EQ(Ask(page, "GET / HTTP/1.1\r\n\r\n"), kDone);
    }
    // Others send rubbish, say nothing, or hang up in the middle.
    for (const std::string& rubbish :
         {std::string("\0\xFF=&?", 5) + std::string(100'000, '='),
          std::string("POST / HTTP/1.1\r\nContent-Length: 99999999999999999999\r\n\r\nx"), std::string()}) {
        // The client lives only for this statement, so it hangs up before the time passes. For the
        // empty string it connects and says nothing.
        LoopbackClient(port).Send(rubbish);
        PassTime(5000);
    }
    LoopbackClient silent(port);
    // The silent page stays connected all the while. The check below covers it and the rubbish
    // before it: no command came of either.
    PassTime(30'000);
    EXPECT_EQ(m_calls, "");

    // One that sends a letter now and then keeps the others out no longer than that.
    for (const char* begin : {"G", "GET / HTTP/1.1\r\n"}) {
        LoopbackClient slow(port);
        slow.Send(begin);
        // Sends a letter every four seconds, 40 seconds at most, and never completes a request.
        // The first stays within its request line, the second within its headers.
        for (int i = 0; i < 10 && !slow.IsClosed(); ++i) {
            PassTime(4000);
            slow.Send("x");
            while (!slow.Receive().empty()) {
            }
        }
        EXPECT_TRUE(slow.IsClosed()) << begin;
    }

    // With its command the listener may end it all.
    m_action = [&] { m_service.SetListener(nullptr); };
    LoopbackClient last(port);
    // The request holds two commands, but the first one removes the listener, so the second is
    // told to nobody. The page still gets its answer.
    EXPECT_EQ(Ask(last, "GET /?command=Close&command=Close HTTP/1.1\r\n\r\n"), kDone);
    EXPECT_EQ(WaitForCall(), "command 3; ");
    PassTime(3000);
    // Without a listener the service no longer accepts connections on its port.
    EXPECT_FALSE(LoopbackClient(port).IsConnected());
}
