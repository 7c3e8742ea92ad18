/*
 * Drives the client of the map server over local sockets and compares the bytes it sends, and what
 * it makes of the answers, with frames written by hand or made by a small server. The client moves
 * on when RunUntil or Update is called, so a test can prepare a request and the reaction to its
 * answer before a reply is read. Requester and the owner of the client note what they are told,
 * and the checks compare these notes. The last tests feed the transfer meter and the resolver of
 * server addresses directly, with a clock that the test moves.
 */
#include "Engine/Utils/Server/OffboardComm.h"

#include <gtest/gtest.h>

#include "Platform/Core/System.h"
#include "Platform/Time/Clock.h"
#include "SearchSys/inc/Location/SearchInput.h"
#include "tests/Engine/Utils/Server/TestClient.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/MapServer.h"
#include "tests/support/map/OpenedMap.h"

namespace {

// Blanks may stand between two pairs of digits, but must not split a pair. The index moves once
// inside the body and once in the loop, which makes two digits for each byte.
std::string FromHex(std::string_view digits) {
    std::string bytes;
    for (size_t i = 0; i < digits.size(); ++i) {
        if (digits[i] == ' ') continue;
        bytes += static_cast<char>(std::stoi(std::string(digits.substr(i++, 2)), nullptr, 16));
    }
    return bytes;
}

std::string ToHex(const std::string& bytes) {
    std::string digits;
    for (const char byte : bytes) {
        char text[3];
        // Without the cast a byte such as 0xe8 would be negative where char is signed. It would
        // print as ffffffe8, cut down to "ff" by the size of the buffer.
        std::snprintf(text, sizeof text, "%02x", static_cast<uint8_t>(byte));
        digits += text;
    }
    return digits;
}

// Writes down what it is told: the pieces of the answer, and its end as a number in brackets.
class Requester final : public IOffboardRequester {
public:
    bool OnServerReply(const TServerRequest&, std::span<const uint8_t> reply) override {
        // The piece is noted before onReply runs, so it stays in the notes even if onReply throws
        // or ends the session. The blank after it keeps two pieces apart: "one two ".
        heard.append(reply.begin(), reply.end()) += ' ';
        if (onReply) onReply();
        return !refuses;
    }
    // The cases below show the numbers: 0 follows a whole answer, 1 a refusal, 2 an answer that is
    // too short or could not be read, and 3 the end of the connection.
    void OnServerRequestEnded(const TServerRequest&, EServerOutcome outcome) override {
        heard += "[" + std::to_string(static_cast<int>(outcome)) + "]";
    }

    std::string heard;
    bool refuses = false;
    std::function<void()> onReply;
};

class OffboardComm : public PlatformTest {
protected:
    void SetUp() override {
        // Both values turn up in the frames with the lowest byte first: the variant as 30 00 60 00
        // in kEdition, and the id, read as a decimal number, as 2a in the Connect frame.
        z48Platform::SetAppVariant(0x00600030);
        z48Platform::GetSystem()->SetApplicationId(u"0000000000000042");
    }
    void TearDown() override { z48Platform::SetAppVariant(0); }
};

// The frames are put together by hand. The time in them is that of the test's clock.
TEST_F(OffboardComm, AsksInTheServersLanguage) {
    constexpr char kTime[] = "50cc2881e4120600", kEdition[] = "3000600000000000";
    const std::string time = kTime, header = time + kEdition;
    // The peer's callback fills the string while the test reads it, so both sides take the lock.
    // The two are declared before the peer and thus outlive it.
    std::mutex lock;
    std::string received;
    TcpPeer peer([&](TcpPeer::Connection& connection) {
        while (connection.WaitForData()) {
            const std::string bytes = connection.Receive(1);
            const std::lock_guard guard(lock);
            received += bytes;
        }
    });
    TestClient client;
    client.Connect("127.0.0.1:" + std::to_string(peer.GetPort()));

    Requester requester;
    TSearchInput search;
    search.text.Assign(u"Ab");
    search.place = {1, 2};
    search.uiLanguage = TLanguageCode::FromString("deu");
    search.serverMapId = 7;
    const TTileId tile(5, 3, 6);
    const uint64_t square = 0x0800000060000005;
    COffboardComm& comm = client.comm;

    // A frame starts with the count of the bytes that follow: 0x0c is a word of 4 and a time of 8.
    // The low bytes of the word are the command, d0 07 being 2000. In requests with an answer its
    // top byte is a number that rises from one to the next. The order of the cases matters: they
    // share one connection, the second InitMap sends nothing because the first is under way, and a
    // search can be cancelled once.
    const struct {
        const char* what;
        std::function<bool()> send;
        std::string frame;
    } kCases[] = {
        {"Connect", [&] { return comm.Connect_Command(); },
         "28000000 00000000 0100 3f00" + time + "2a00000000000000 0000000000000000" + kEdition},
        {"the first request for a map selects it", [&] { return comm.InitMap_Command(7, &client.transfers); },
         "14000000 66000000" + time + "07000000 ffffffff" + "19000000 e8030001" + header + "7d 07000000"},
        {"a package that is on its way", [&] { return comm.InitMap_Command(7, &client.transfers); }, ""},
        {"DrawData",
         [&] {
             return comm.DrawData_Command({.mapId = 7, .tiles = {&tile, 1}}, &client.transfers);
         },
         "26000000 d0070002" + header + "01 7f00 07000000 0100 05000300 06 00400000"},
        {"SatDrawData",
         [&] {
             return comm.SatDrawData_Command({&square, 1}, 3, 128);
         },
         "26000000 da070003" + header + "00 03 8000 0100 0500006000000008 00400000"},
        {"Search", [&] { return comm.Search_Command(search, requester, client.transfers); },
         "5e000000 b80b0004" + header + "01 00 01000000 02000000 02000000 41006200 ff ffffff7f 00000000" +
             "0b ffffffffffffffffffffff 00 64657500000000000000000000000000 00000000000000000000000000000000 0f00"},
        {"SearchCancel", [&] { return comm.SearchCancel_Command(requester, client.transfers); }, "04000000 b90b0000"},
        {"a search that is not there", [&] { return !comm.SearchCancel_Command(requester, client.transfers); }, ""},
        {"Disconnect", [&] { return comm.Disconnect_Command(); }, "0c000000 0a000000" + time},
        {"MapServersList", [&] { return comm.MapServersList_Command(); }, "0c000000 6e000000" + time},
        {"SelectMapServer", [&] { return comm.SelectMapServer_Command(1, 2, 3); },
         "18000000 70000000" + time + "01000000 02000000 03000000"},
        {"CheckMapServer", [&] { return comm.CheckMapServer_Command(2, &client.transfers); },
         "19000000 fc030006" + header + "00 02000000"},
    };
    for (const auto& [what, send, frame] : kCases) {
        // The frames contain the time, and the waiting in earlier cases lets the clock run on.
        // Each case therefore starts from the moment that kTime spells out.
        client.host.clock.SetWall(TestClock::kStart);
        EXPECT_TRUE(send()) << what;
        const std::string expected = FromHex(frame);
        // For an empty frame this returns after one round. Bytes sent by mistake that arrive later
        // would stand before those of the next case and spoil its comparison.
        client.RunUntil([&] {
            const std::lock_guard guard(lock);
            return received.size() >= expected.size();
        });
        const std::lock_guard guard(lock);
        EXPECT_EQ(ToHex(received), ToHex(expected)) << what;
        received.clear();
    }
}

// One frame for each kind of answer, put together by hand, and sent byte by byte.
TEST_F(OffboardComm, UnderstandsTheServer) {
    const std::string threeTimes(24, '\1'), fiveTimes(40, '\1');
    // An empty tile of nine bytes, and a package. Both are packed without compression.
    const std::string packed = FromHex("7801010900f6ff00000000000000000000090001");
    // The leading length leaves itself out: 4 bytes of position, 1 of level, 4 of packed size and
    // the 20 packed bytes make 0x1d.
    const std::string tiles = FromHex("1d000000 01000200 06 14000000") + packed;
    const std::string package = FromHex("7801010600f9ff 07000000 4142 00f4008b");
    // Here the length counts itself, unlike that of a tile: 4 + 8 + 4 + 8 = 0x18.
    const std::string square = FromHex("18000000 0500006000000008 08000000") + std::string(8, 'j');
    // The size covers the word and the body, but not itself. It is copied from memory as it lies
    // there, so the test needs a machine that stores the lowest byte first.
    const auto frame = [](const std::string& word, const std::string& body) {
        const auto size = static_cast<uint32_t>(body.size() + 4);
        return std::string(reinterpret_cast<const char*>(&size), 4) + FromHex(word) + body;
    };
    // An answer has the command of its request plus 500000, and the number of that request in the
    // top byte: 08 a5 07 01 is 501000 for request 1. A frame with nothing but the times ends it.
    // The numbers 1, 2 and 3 fit because the test asks for the package, the tile and the square in
    // this order.
    const std::string bytes =
        frame("08a50701", fiveTimes + FromHex("7d 00000000 11000000 06000000") + package) +  // 501000
        frame("08a50701", fiveTimes) +                                                       //
        frame("f0a80702", fiveTimes + FromHex("2a000000 01 00400000 07000000") + tiles) +    // 502000
        frame("f0a80702", fiveTimes) +                                                       //
        frame("faa80703", fiveTimes + FromHex("1d000000 00 00000000") + square) +            // 502010
        frame("faa80703", fiveTimes) +                                                       //
        frame("86a10700", threeTimes + FromHex("00")) +                                      // 500102
        frame("15000000", "");                                                               // news of the server
    TcpPeer peer([&](TcpPeer::Connection& connection) {
        connection.WaitForData();
        for (const char byte : bytes) {
            connection.Send(std::string(1, byte));
            std::this_thread::yield();
        }
        connection.ReceiveAll();
    });
    OpenedMap map;
    TestClient client;
    client.owner.map = &map.database;
    client.Connect("127.0.0.1:" + std::to_string(peer.GetPort()));
    const TTileId wanted(1, 2, 6);
    map.RemoveTile(wanted);
    const uint64_t squareId = 0x0800000060000005;
    ASSERT_TRUE(client.comm.InitMap_Command(7, &client.transfers));
    ASSERT_TRUE(client.comm.DrawData_Command({.mapId = 7, .tiles = {&wanted, 1}}, &client.transfers));
    ASSERT_TRUE(client.comm.SatDrawData_Command({&squareId, 1}, 3, 128));
    // The request for one tile has taken the only place. It is free again once the answer is
    // complete, as checked at the end.
    EXPECT_EQ(client.comm.GetFreeTilePlaces(), 0u);

    // The owner notes "r" when answers begin to be awaited and "d" when none is left, so "rd"
    // means that all three requests are done, without a gap between them.
    EXPECT_TRUE(client.RunUntil([&] { return client.owner.activity == "rd"; })) << client.owner.activity;
    // The package unpacks to the map's number, 07000000, and "AB". The number goes into the pair,
    // and the byte 7d from the frame comes before the rest. The literal is split because A and B
    // would otherwise be read as more digits of \x7d.
    EXPECT_EQ(client.owner.packages, (std::vector{std::pair(7u, std::string("\x7d"
                                                                            "AB"))}));
    EXPECT_EQ(client.owner.storedMaps, std::vector{7u});
    EXPECT_EQ(map.storedTiles, std::vector{wanted});
    EXPECT_EQ(client.owner.squares, std::vector{squareId});
    EXPECT_EQ(client.comm.GetFreeTilePlaces(), 1u);
    // Two of the three requests were given this observer, the one for the square was not.
    EXPECT_EQ(client.transfers.GetRepliesReceived(), 2);
    EXPECT_EQ(m_log.Count("Invalid response"), 0u);
}

// Whatever happens to it, a request ends once, and the next one is answered.
TEST_F(OffboardComm, EndsEveryRequestOnce) {
    // A piece is its length in four bytes and then the text, so "long" cut to six bytes announces
    // four characters and brings two.
    const auto answer = [](const std::string& text) {
        return ByteWriter().Write<uint32_t>(static_cast<uint32_t>(text.size())).bytes + text;
    };
    using Answers = std::vector<std::string>;
    using Spoil = std::function<void(std::string & frames)>;
    using Act = std::function<void(TestClient & client, Requester & requester)>;
    // An empty heard means that the requester must not be called at all, not even for the end. The
    // spoil function alters the frames on their way out, and act runs right after the request is
    // made.
    const struct {
        const char* what;
        Answers answers;
        std::string heard;
        Spoil spoil{};
        Act act{};
    } kCases[] = {
        {"in two pieces", {answer("one"), answer("two")}, "one two [0]"},
        {"the server refuses", {MapServer::Refuse(12)}, "[1]"},
        {"nothing but the end", {}, "[0]"},
        {"less comes than is announced", {answer("long").substr(0, 6)}, "[2]"},
        {"nobody can read it", {answer("odd")}, "odd [2]", {}, [](auto&, Requester& to) { to.refuses = true; }},
        {"there is no memory to read it",
         {answer("big")},
         "big [2]",
         {},
         [](auto&, Requester& to) { to.onReply = [] { throw std::bad_alloc(); }; }},
        {"the connection ends", {answer("lost")}, "[3]", [](std::string& frames) { frames.resize(30); }},
        {"a frame too short to be one",
         {answer("")},
         "[3]",
         [](auto& frames) { frames = FromHex("03000000 ffffffff"); }},
        {"a frame without end", {answer("")}, "[3]", [](auto& frames) { frames = FromHex("ffffffff 00000000"); }},
        {"the server says goodbye", {answer("")}, "[3]", [](auto& frames) { frames = FromHex("04000000 0a000000"); }},
        {"an answer to nothing before it",
         {answer("one")},
         "one [0]",
         [](auto& frames) {
             // An answer with the number 99, which no request has, and an unknown command come
             // first. Both must be passed over without harm to the real answer behind them.
             frames = MapServer::MakeFrame(3000, 99, "x") + MapServer::MakeFrame(777, 0, "") + frames;
         }},
        {"the reader ends the session",
         {answer("bye"), answer("never")},
         "bye [3]",
         {},
         [](TestClient& client, Requester& to) { to.onReply = [&client] { client.comm.Disconnect(); }; }},
        {"it is cancelled",
         {answer("late")},
         "",
         {},
         [](TestClient& client, Requester& to) {
             EXPECT_TRUE(client.comm.SearchCancel_Command(to, client.transfers));
             EXPECT_FALSE(client.comm.SearchCancel_Command(to, client.transfers));
         }},
        {"the requester goes", {answer("late")}, "", {}, [](auto& client, Requester& to) { client.comm.Forget(to); }},
    };
    TSearchInput search;
    search.serverMapId = 7;
    MapServer server(GetSampleRegion());
    for (const auto& [what, answers, heard, spoil, act] : kCases) {
        SCOPED_TRACE(what);
        TestClient client;
        client.Connect(server.GetAddress());
        server.Answer(3000, [answers = answers](const MapServer::Request&) { return answers; });
        // The name is compared as a string_view, since two const char pointers would compare their
        // addresses. This case hangs up after 30 bytes, the length to which its frames are cut as
        // well.
        server.SetFaults({.hangUpAfter = std::string_view(what) == "the connection ends" ? size_t{30} : SIZE_MAX,
                          .spoil = [spoil = spoil](const MapServer::Request& request, std::string& frames) {
                              // Other commands are left alone, so the client can connect and the
                              // fault hits nothing but the search.
                              if (request.command == 3000 && spoil) spoil(frames);
                          }});
        Requester requester, next;
        ASSERT_TRUE(client.comm.Search_Command(search, requester, client.transfers));
        // No frame has run since the request was made, so the reaction is in place before the
        // first piece can be read, and a cancelled search has certainly not been answered yet.
        if (act) act(client, requester);
        // A requester that hears nothing gives no sign to wait for. The end of the activity shows
        // that the client awaits no answer any more.
        if (heard.empty()) {
            EXPECT_TRUE(client.RunUntil([&] { return client.owner.activity == "rd"; }));
        } else {
            EXPECT_TRUE(client.RunUntil([&] { return requester.heard.ends_with(']'); }));
        }

        // From here on the server answers properly. The client must get back to a connection
        // whatever the case has done to the first one, and a new search must bring exactly one
        // piece and one end.
        server.Answer(3000, [&](const MapServer::Request&) { return Answers{answer("next")}; });
        server.SetFaults({});
        client.owner.state = EOnlineState::Offline;
        ASSERT_TRUE(client.RunUntil([&] { return client.comm.IsConnected(); }));
        ASSERT_TRUE(client.comm.Search_Command(search, next, client.transfers));
        EXPECT_TRUE(client.RunUntil([&] { return next.heard == "next [0]"; })) << next.heard;
        // Compared after the second search and not before, so that a second end for the first one
        // would show up here.
        EXPECT_EQ(requester.heard, heard);
        EXPECT_EQ(client.owner.locks, 0);
    }
}

TEST_F(OffboardComm, ReadsAShareOfAFloodInEachFrame) {
    // An unknown command is logged once as an invalid response, so the log counts the frames read.
    // With at most 500 for one round of the client, the 5000 take ten rounds or more.
    constexpr size_t kFrames = 5000, kMostAtOnce = 500;
    std::string flood;
    for (size_t i = 0; i < kFrames; ++i) flood += MapServer::MakeFrame(777, 0, "");
    TcpPeer peer([&](TcpPeer::Connection& connection) {
        connection.Send(flood);
        connection.ReceiveAll();
    });
    TestClient client;
    client.Connect("127.0.0.1:" + std::to_string(peer.GetPort()));
    size_t read = m_log.Count("Invalid response"), most = read;
    EXPECT_TRUE(client.RunUntil([&] {
        // RunUntil asks after each Update, so the difference to the last count is what a single
        // Update has read.
        const size_t before = std::exchange(read, m_log.Count("Invalid response"));
        most = std::max(most, read - before);
        return read == kFrames;
    }));
    EXPECT_LE(most, kMostAtOnce);
}

// The pause after a failure is over as soon as the phone has a network again, or the user allows the connection anew.
TEST_F(OffboardComm, WaitsNoLongerThanItHasTo) {
    using Act = std::function<void(TestClient & client)>;
    const Act kNews[] = {
        [](TestClient& client) { client.comm.ConnectionRequestCompleted(0); },
        [](TestClient& client) { client.comm.Disconnect(); },
    };
    TcpPeer peer([](TcpPeer::Connection& connection) { connection.ReceiveAll(); });
    for (const Act& hear : kNews) {
        TestClient client;
        client.owner.endpoint = {z48PWString(z48PATextRef("127.0.0.1:" + std::to_string(peer.GetPort()))), true,
                                 nullptr};
        client.owner.canConnect = false;
        client.comm.Update();
        EXPECT_FALSE(client.comm.IsIdle()) << "it pauses";
        client.owner.canConnect = true;
        hear(client);
        // Getting a connection proves little by itself: RunUntil makes up to 5000 rounds with a
        // tick of 1000 in each fiftieth, and the pause could simply run out in that time. The
        // limit of 20 seconds tells the two apart.
        const int64_t begin = z48PClock::Steady();
        EXPECT_TRUE(client.RunUntil([&] { return client.comm.IsConnected(); }));
        EXPECT_LT(z48PClock::Steady() - begin, 20 * z48PTime::kPerSecond);
    }
}

// The connection stays open, but nothing comes. Whoever has asked for what must be calculated waits longer.
TEST_F(OffboardComm, GivesUpAServerThatHasFallenSilent) {
    MapServer server(GetSampleRegion());
    server.SetFaults({.stallAfter = 0});
    TSearchInput search;
    search.serverMapId = 7;
    for (const int64_t patience : {30, 120}) {
        TestClient client;
        client.Connect(server.GetAddress());
        // This is longer than the first patience of 30 seconds. The wait must count from the
        // request and not from the last byte received, or the next Update would already give up.
        client.host.clock.AdvanceMs(100'000);  // nobody waits for anything
        EXPECT_TRUE(client.comm.Update());
        const TTileId tile(1, 2, 6);
        ASSERT_TRUE(client.comm.DrawData_Command({.mapId = 7, .tiles = {&tile, 1}}, &client.transfers));
        Requester requester;
        // For 30 seconds no search is sent at all. For 120 it is sent beside the request for
        // tiles, and the longer patience then holds for both.
        EXPECT_TRUE(patience == 30 || client.comm.Search_Command(search, requester, client.transfers));
        // One millisecond before the limit the connection must still stand, and on the limit it
        // must be given up. The search, where there is one, ends with the connection.
        client.host.clock.AdvanceMs(patience * 1000 - 1);
        EXPECT_TRUE(client.comm.Update());
        client.host.clock.AdvanceMs(1);
        EXPECT_FALSE(client.comm.Update());
        EXPECT_EQ(requester.heard, patience == 120 ? "[3]" : "");
        EXPECT_TRUE(client.RunUntil([&] { return client.comm.IsConnected(); }));
    }
}

TEST_F(OffboardComm, TellsOnceAFrameWhetherAnswersAreAwaited) {
    TestServerOwner listener;
    CTransferMeter meter;
    const struct {
        const char* what;
        std::vector<size_t> awaited;  // one after the other, before the frame
        const char* told;
    } kFrames[] = {{"a request", {1}, "r"},       {"another one", {2, 1}, ""},
                   {"the last answer", {0}, "d"}, {"one that is answered at once", {1, 0}, "r"},
                   {"nothing more", {}, "d"},     {"nothing at all", {}, ""}};
    // What counts is the state at the time of TellActivity, except that a request that came and
    // went in between is still told. {1, 0} gives "r", and the "d" follows in the next frame,
    // although nothing is set there.
    for (const auto& [what, awaited, told] : kFrames) {
        for (const size_t count : awaited) meter.SetAwaited(count);
        meter.TellActivity(&listener);
        EXPECT_EQ(std::exchange(listener.activity, ""), told) << what;
    }
}

// Every change of speed is felt after half a second, and five of them make the mean.
TEST_F(OffboardComm, AsksForMoreTilesWhenTheyComeFast) {
    TestHost host;
    TestServerOwner listener;
    CTransferMeter meter;
    meter.SetAwaited(1);
    meter.Update(false, &listener);
    // Speeds are bytes per second. 32768 in half a second make 65536. The next 65536 bytes count
    // after 499 + 1 ms as 131072, and the mean is 98304. With 655360 it becomes 851968 / 3 =
    // 283989. From the sixth value on the oldest drops out: (851968 - 65536) / 5 = 157286.
    const struct {
        uint32_t received;
        int64_t milliseconds;
        int32_t average;
        uint32_t window;
    } kSamples[] = {{32768, 500, 65536, 2},   {65536, 499, 0, 2},  {0, 1, 98304, 2},
                    {327680, 500, 283989, 6}, {0, 500, 212992, 4}, {0, 500, 170393, 4},
                    {0, 500, 157286, 4},      {0, 500, 131072, 4}, {0, 500, 0, 1}};
    // Between two requests no time passes.
    meter.SetAwaited(0);
    host.clock.AdvanceMs(60000);
    meter.SetAwaited(1);
    meter.Update(true, &listener);
    for (const auto& [received, milliseconds, average, window] : kSamples) {
        listener.speeds.clear();
        meter.OnBytes(0, received, &listener);
        host.clock.AdvanceMs(milliseconds);
        meter.Update(true, &listener);
        // After 499 ms the sample is not complete and no speed is told. The window stays as it
        // was.
        EXPECT_EQ(listener.speeds, milliseconds == 499 ? std::vector<int32_t>() : std::vector{average});
        EXPECT_EQ(meter.GetTileWindow(), window) << average;
    }
}

// However far away the server is, only the time in which its answers arrive makes the speed.
TEST_F(OffboardComm, WaitingForAnAnswerIsNoDownload) {
    TestHost host;
    TestServerOwner listener;
    CTransferMeter meter;
    meter.SetAwaited(1);
    // A whole answer of 2000 bytes in 20 ms gives 100000. The first 14000 bytes of the next are
    // held back and counted with the 6000 after them: 20000 bytes in 5 + 95 ms are 200000, which
    // makes a mean of 150000. Half a second without a byte adds a zero, and 300000 / 3 is 100000
    // again. The two waits of 900 ms leave no trace.
    const struct {
        const char* what;
        int64_t milliseconds;
        uint32_t received;
        bool isArriving;
        std::vector<int32_t> speeds;
    } kFrames[] = {
        {"nothing has come", 900, 0, false, {}},        {"a whole answer", 20, 2000, false, {100000}},
        {"the next one is awaited", 900, 0, false, {}}, {"its first bytes tell nothing", 5, 14000, true, {}},
        {"half of it", 95, 6000, true, {150000}},       {"it has got stuck", 500, 0, true, {100000}},
    };
    for (const auto& [what, milliseconds, received, isArriving, speeds] : kFrames) {
        listener.speeds.clear();
        host.clock.AdvanceMs(milliseconds);
        meter.OnBytes(0, received, &listener);
        meter.Update(isArriving, &listener);
        EXPECT_EQ(listener.speeds, speeds) << what;
    }
}

TEST_F(OffboardComm, LearnsWhereTheServersAre) {
    // Keys are found in either case, and the last line needs no line end. A server counts if
    // something follows its name on the line. The message is written in hex digits, 4F 4b being
    // "OK", and an odd number of digits gives no text.
    const struct {
        const char* body;
        std::vector<z48PAString> servers;
        const char* country;
        const char* error;
    } kAnswers[] = {
        {"server=a.example load=1\r\nServer=b.example x\n", {"a.example", "b.example"}, "", ""},
        {"server=nobody\r\n", {}, "", ""},
        {"misc msg=0x4F4b country=DEU\r\nserver=c x", {"c"}, "DEU", "OK"},
        {"misc msg=0x4 server=d x\r\n", {}, "", ""},
    };
    for (const auto& [body, servers, country, error] : kAnswers) {
        const TServerIPResolver::TAnswer answer = TServerIPResolver::Parse(body);
        EXPECT_TRUE(std::ranges::equal(answer.servers, servers)) << body;
        EXPECT_EQ(answer.country, country);
        EXPECT_EQ(answer.error, error);
    }

    // The answer may come in pieces, and from a service that has fallen silent none is awaited for ever.
    for (const char* reply :
         {"HTTP/1.1 200 OK\r\ncontent-length: 14\r\n\r\nserver=e.ex x\n",
          "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\ne\r\nserver=e.ex x\n\r\n0\r\n", ""}) {
        // An empty reply stands for the silent service: the peer reads the query, sends nothing
        // and keeps the connection.
        const bool isSilent = !*reply;
        std::string query;
        TcpPeer peer([&](TcpPeer::Connection& connection) {
            query = connection.ReceiveUntil("\r\n\r\n");
            for (const char* byte = reply; *byte; ++byte) connection.Send(std::string(1, *byte));
            if (isSilent) connection.ReceiveAll();
        });
        TestHost host;
        TServerIPResolver resolver(peer.GetPort());
        resolver.Start(u"127.0.0.1", "GET / HTTP/1.1\r\n\r\n");
        TServerIPResolver::TAnswer answer;
        auto state = TServerIPResolver::EState::Asking;
        for (int32_t i = 0; i < 2000 && state == TServerIPResolver::EState::Asking; ++i) {
            // With a silent service each round moves the clock by 1000, so that the resolver's
            // time limit is reached within the 2000 rounds, which take only a few real seconds.
            host.Tick(i % 50 == 0 || isSilent ? 1000 : 0);
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            state = resolver.Poll(answer);
        }
        EXPECT_EQ(state, isSilent ? TServerIPResolver::EState::Failed : TServerIPResolver::EState::Answered);
        EXPECT_TRUE(std::ranges::equal(answer.servers,
                                       isSilent ? std::vector<z48PAString>() : std::vector<z48PAString>{"e.ex"}));
        EXPECT_EQ(query, "GET / HTTP/1.1\r\n\r\n");
    }
}

}  // namespace
