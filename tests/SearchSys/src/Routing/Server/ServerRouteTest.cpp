/*
 * Passes routes from one engine to another in the form a server answers with, and checks that they
 * arrive unchanged, are refused when damaged, or replace the beginning of a route already there.
 * One engine calculates and saves, Save cuts its stream into pieces, and Load feeds a piece to a
 * second engine. BeginServerRoute readies an engine for a way back, which AsReroute makes out of
 * an ordinary piece; it joins the route when MergeServerReroute is called. The offsets in
 * AsReroute and the answer built by hand in HasTheBytesOfTheServer describe the same layout.
 */
#include "SearchSys/src/Routing/Server/ServerRoute.h"

#include <gmock/gmock.h>

#include "Platform/IO/MemStream.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/EditRoute.h"
#include "tests/support/map/TestRoute.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAreArray;

class ServerRoute : public PlatformTest {
protected:
    // The pieces of an answer, without their frames.
    static std::vector<std::string> Save(CRoutingEngine& engine, const TServerForm& form) {
        z48PBinMem stream;
        stream.Create(0, true);
        EXPECT_TRUE(engine.Save(stream, form));
        std::vector<std::string> pieces;
        const std::span<const uint8_t> bytes = stream.GetBytes();
        for (size_t at = 0; at < bytes.size();) {
            // The length counts the byte that follows it but not itself. A length of 10 means 9
            // bytes of content from at + 5, and the next frame begins 14 bytes after this one.
            const uint32_t length = z48LoadUnaligned<uint32_t>(&bytes[at]);
            pieces.emplace_back(reinterpret_cast<const char*>(&bytes[at + 5]), length - 1);
            at += length + 4;
        }
        return pieces;
    }
    static bool Load(CRoutingEngine& engine, const std::string& piece) {
        z48PBinMem stream(piece.data(), static_cast<uint32_t>(piece.size()));
        // Bytes left over count as a failure too, so a piece has to be read exactly to its end.
        return engine.Load(stream) && stream.IsEOF();
    }

    // Makes the one piece of a route the way back to another, of which so many links are left.
    static std::string AsReroute(std::string piece, int32_t linksLeft, int32_t legStart) {
        // A chunk opens with its size in four bytes, then flags and kind, six in all, which the
        // size leaves out. Behind the two chunks come the settings, which begin with their own
        // length; the leg start lies two bytes after their end.
        constexpr size_t kFlags = 4, kHeader = 6, kStartLink = 30, kAvailable = 2;
        constexpr char kReroute = 2;
        size_t at = 0;
        for (int32_t chunk = 0; chunk < 2; ++chunk) {
            piece[at + kFlags] |= kReroute;
            at += kHeader + z48LoadUnaligned<uint32_t>(&piece[at]);
        }
        const uint32_t settings = z48LoadUnaligned<uint32_t>(&piece[at]);
        std::memcpy(&piece[at + kStartLink], &linksLeft, sizeof linksLeft);
        std::memcpy(&piece[at + settings + kAvailable], &legStart, sizeof legStart);
        return piece;
    }

    static std::vector<vec2i> GetTrip() { return {GetTownPlace({-605, 650}), GetTownPlace({1150, -190})}; }
};

TEST_F(ServerRoute, IsTheSameAsOneOfTheDevice) {
    TestRoute own, server;
    ASSERT_EQ(server.Calculate(GetTrip()), TAlgErrors::None);
    const TRoute& wanted = server.engine->GetRoute();
    for (const TServerForm& form : {TServerForm{}, {true, false}}) {
        own.SetWaypoints(GetTrip());
        own.engine->ClearPath(true, false);
        for (const std::string& piece : Save(*server.engine, form)) ASSERT_TRUE(Load(*own.engine, piece));
        for (int32_t i = 0; i < 2; ++i) ASSERT_TRUE(own.engine->MergeServerReroute()) << "it is taken once";
        const TRoute& route = own.engine->GetRoute();
        EXPECT_TRUE(own.engine->HasRoute(false));
        EXPECT_EQ(own.GetTravelledLinks(), server.GetTravelledLinks());
        EXPECT_EQ(route.result.box, wanted.result.box);
        ASSERT_EQ(route.segments.size(), wanted.segments.size());
        for (size_t i = 0; i < route.segments.size(); ++i) {
            const TPathSegment &a = route.segments[i], &b = wanted.segments[i];
            EXPECT_EQ(std::tuple(a.kind, a.position, a.link, a.distance, a.time, a.distanceFromStart, a.timeFromStart),
                      std::tuple(b.kind, b.position, b.link, b.distance, b.time, b.distanceFromStart, b.timeFromStart));
            EXPECT_EQ(a.text, b.text);
            EXPECT_EQ(a.road, b.road);
            EXPECT_EQ(a.sign, b.sign);
            EXPECT_EQ(a.country, b.country);
            EXPECT_EQ(a.lanes, b.lanes);
        }
        for (size_t i = 0; i < route.links.size(); ++i) {
            const TLinkPathData &a = route.links[i], &b = wanted.links[i];
            EXPECT_EQ(std::tuple(a.box, a.firstPoint, a.distance, a.time, a.nextTurn, a.waypoint, a.flags),
                      std::tuple(b.box, b.firstPoint, b.distance, b.time, b.nextTurn, b.waypoint, b.flags));
            EXPECT_EQ(std::tuple(a.linkLength, a.roadClass, a.trafficClass, a.speed, a.sameTurns, a.likelySameTurns),
                      std::tuple(b.linkLength, b.roadClass, b.trafficClass, b.speed, b.sameTurns, b.likelySameTurns));
        }
    }
}

// A start and an arrival on one link, put together by hand.
TEST_F(ServerRoute, HasTheBytesOfTheServer) {
    const auto number = [](int32_t value) { return std::string(reinterpret_cast<const char*>(&value), 4); };
    const auto chunk = [&](char kind, const std::string& records) {
        return number(static_cast<int32_t>(records.size())) + '\0' + kind + records;
    };
    // All texts as before, no lanes; flags, place, next waypoint, link, distance, time, kind, traffic place, its
    // distance, lane bits, road classes.
    const uint32_t asBefore = 0x800 | 0x2000 | 0x8000 | 0x20000 | 0x40000 | 0x100000 | 0x200000 | 0x800000 | 0x1000000 |
                              0x2000000 | 0x4000000 | 0x8000000 | 0x20000000 | 0x80000000 | 0x2 | 0x400;
    // Places and links are stored as differences, the first counting from -1: 11, 21 and link 1
    // become 10, 20 and 0. The s after the literal keeps its zero bytes, where a plain char
    // pointer would end at the first.
    const std::string start = number(static_cast<int32_t>(asBefore | 0x20 | 0x100)) + number(11) + number(21) +
                              number(1) + number(1) + number(250) + number(30) + number(21) + number(0) + number(0) +
                              "\0\4\4"s;
    // The 5 and -5 are added to the start's 10 and 20 and give 15, 15; the 0 leaves the link as it
    // was.
    const std::string arrival = number(static_cast<int32_t>(asBefore | 0x1 | 0x8 | 0x40)) + number(5) + number(-5) +
                                number(0) + number(250) + number(30) + number(22) + number(0) + number(0) + "\0\4\4"s;
    // One link, travelled from end to end.
    const std::string link = "\xAD\x22"s + number(40) + number(10) + number(60) + number(20) + number(5) + number(6) +
                             number(250) + number(30) + number(INT32_MAX - 1) + "\x04"s + "\x32"s +
                             number(static_cast<int32_t>(7u - INT32_MAX)) + number(9);
    // The leading 50 is the length of this block, itself included. The start link that AsReroute
    // overwrites is the 1 at offset 30.
    const std::string settings = number(50) + "\0\1"s + number(0) + number(0) + number(0) + number(INT32_MAX) +
                                 number(INT32_MAX) + number(0) + number(1) + number(0) + number(684000) +
                                 "\0\0\0\0\0\0\0\0"s;
    const std::string tail = settings + "\1"s + "\x10"s + number(0) + number(1) + number(5) + number(60) + number(10) +
                             number(70) + number(20);
    const std::string bytes = chunk(0, start + arrival) + chunk(1, link) + tail;

    // On a map that is not open, of which only the waypoint tells where it lies.
    const std::unique_ptr<CRoutingEngine> engine = CRoutingEngine::Create();
    CBaseWaypoint waypoint;
    waypoint.position = {1000, 2000};
    ASSERT_TRUE(engine->AddWaypoint(waypoint));
    // The waypoint lies at 1000, 2000 on the map and at 100, 300 in the route's own coordinates,
    // whose y runs the other way. So x gains 900 and y becomes 2300 - y: 65, 54 turns into 965,
    // 2246, and the box's 20 to 60 into 2240 to 2280.
    EditWaypoints(*engine).GetWaypoint(0)->match.ownPosition = {100, 300};
    ASSERT_TRUE(Load(*engine, bytes) && engine->MergeServerReroute());
    EXPECT_EQ(engine->GetPathLinks()[0].box, recti(910, 2240, 970, 2280));
    EXPECT_EQ(engine->GetPathLinks()[0].firstPoint, vec2i(965, 2246));
    EXPECT_EQ(engine->ToMapRelative({965, 2246}), vec2i(65, 54));

    TestRoute route;
    ASSERT_TRUE(Load(*route.engine, bytes));
    ASSERT_TRUE(route.engine->HasRoute(false));
    const CPathSegmentArray& segments = route.engine->GetPathSegments();
    ASSERT_EQ(segments.size(), 2u);
    EXPECT_EQ(segments[0].kind, EManoeuvre::Start);
    EXPECT_EQ(std::pair(segments[0].position, segments[1].position), std::pair(vec2i(10, 20), vec2i(15, 15)));
    EXPECT_EQ(std::pair(segments[0].link, segments[1].link), std::pair(0, 0));
    EXPECT_EQ(std::pair(segments[1].distanceFromStart, segments[1].timeFromStart), std::pair(250u, 30u));
    ASSERT_EQ(route.engine->GetPathLinks().size(), 1u);
    const TLinkPathData& path = route.engine->GetPathLinks()[0];
    EXPECT_EQ(path.link, (TLinkRef{7, TTileId::FromWord(9)}));
    EXPECT_EQ(path.box, recti(10, 20, 70, 60));
    EXPECT_EQ(path.firstPoint, vec2i(65, 54));
    EXPECT_EQ(std::tuple(path.distance, path.nextTurn, path.roadClass, path.speed), std::tuple(250, 1, 4, 50));
    EXPECT_EQ(route.engine->GetRoute().result.box, z48PEnvelopei(10, 20, 70, 60));

    // Tries every length short of the whole answer. Load's result is left aside, since what counts
    // is that no route stands; clearing first keeps out one from before.
    for (size_t size = 0; size < bytes.size(); ++size) {
        route.engine->ClearPath(true, false);
        Load(*route.engine, bytes.substr(0, size));
        EXPECT_FALSE(route.engine->HasRoute(false)) << size;
    }
    // A length of zero is followed by an error number in place of a route, and Load still
    // succeeds.
    ASSERT_TRUE(Load(*route.engine, number(0) + number(9)));
    EXPECT_EQ(static_cast<int32_t>(route.engine->GetComputeResult()), 9);
}

TEST_F(ServerRoute, WithIndicesThatLeadNowhereIsRefused) {
    TestRoute own, server;
    ASSERT_EQ(server.Calculate(GetTrip()), TAlgErrors::None);
    // A copy, since EditRoute changes the engine's own route in each round and the next has to
    // start undamaged.
    const TRoute whole = server.engine->GetRoute();
    const std::function<void(TRoute&)> faults[] = {
        [](TRoute& route) { route.segments[1].link = 100000; },
        [](TRoute& route) { route.segments[1].nextWaypoint = 100000; },
        [](TRoute& route) { route.links[0].nextTurn = 100000; },
        [](TRoute& route) { std::swap(route.segments.front().link, route.segments.back().link); },
    };
    // The undamaged route passes, so the refusals below come from the damage. The last fault keeps
    // both links in range and breaks just their order.
    EXPECT_TRUE(IsRouteConsistent(whole.links, whole.segments));
    for (const auto& damage : faults) {
        EditRoute(*server.engine) = whole;
        damage(EditRoute(*server.engine));
        own.engine->ClearPath(true, false);
        EXPECT_FALSE(Load(*own.engine, Save(*server.engine, {})[0]));
        EXPECT_FALSE(own.engine->HasRoute(false));
    }
}

TEST_F(ServerRoute, AWayBackTakesThePlaceOfTheBeginning) {
    const vec2i waypoint = GetTownPlace({550, -170});
    TestRoute own, server;
    ASSERT_EQ(own.Calculate({GetTrip()[0], waypoint, GetTrip()[1]}), TAlgErrors::None);
    const TRoute old = own.engine->GetRoute();
    // The search skips the first manoeuvre, itself a start, to find where the second leg begins.
    const auto start = std::find_if(old.segments.begin() + 1, old.segments.end(),
                                    [](const TPathSegment& one) { return one.kind == EManoeuvre::Start; });
    // Links are numbered down to 0 at the destination, so a leg that starts on link 4 has the 5
    // links 4 to 0 left. They are the tail that wanted keeps.
    const int32_t left = start->link + 1;
    std::vector<int32_t> wanted = own.GetTravelledLinks();
    wanted.erase(wanted.begin(), wanted.end() - left);

    ASSERT_EQ(server.Calculate({GetTownPlace({0, 0}), waypoint}), TAlgErrors::None);
    const std::vector<int32_t> back = server.GetTravelledLinks();
    wanted.insert(wanted.begin(), back.begin(), back.end());
    const std::string piece =
        AsReroute(Save(*server.engine, {})[0], left, static_cast<int32_t>(start - old.segments.begin()));
    const std::string half = piece.substr(0, 6 + z48LoadUnaligned<uint32_t>(piece.data()));

    // An answer that breaks off leaves nothing behind.
    for (const bool isInterrupted : {false, true}) {
        EditRoute(*own.engine) = old;
        own.engine->BeginServerRoute(true);
        if (isInterrupted) {
            ASSERT_TRUE(Load(*own.engine, half));
            // Starting over drops the half that was read, so the full piece isn't added to it.
            own.engine->BeginServerRoute(true);
        }
        ASSERT_TRUE(Load(*own.engine, piece) && own.engine->MergeServerReroute()) << isInterrupted;
        EXPECT_EQ(own.GetTravelledLinks(), wanted) << isInterrupted;
    }

    // Such a way is looked at as closely as a whole route, and has to stay one.
    EditRoute(*own.engine) = old;
    own.engine->BeginServerRoute(true);
    ASSERT_TRUE(Load(*own.engine, half));
    // After the first half of a way back, a piece without the flag for one is refused.
    EXPECT_FALSE(Load(*own.engine, Save(*server.engine, {})[0]));
    EditRoute(*server.engine).segments[1].link = 100000;
    own.engine->BeginServerRoute(true);
    // Unlike in a whole route, the bad index gets past Load; the merge is what refuses it.
    ASSERT_TRUE(Load(*own.engine, AsReroute(Save(*server.engine, {})[0], left, 1)));
    EXPECT_FALSE(own.engine->MergeServerReroute());
}

TEST_F(ServerRoute, WithoutLinksOrWithoutEndIsNoRoute) {
    TestRoute own, server;
    ASSERT_EQ(server.Calculate(GetTrip()), TAlgErrors::None);
    EditRoute(*server.engine).links.clear();
    EditRoute(*server.engine).result.isAvailable = false;
    ASSERT_TRUE(Load(*own.engine, Save(*server.engine, {})[0])) << "it is read to its end";
    EXPECT_EQ(own.engine->GetPathSegments().size(), server.engine->GetPathSegments().size());
    EXPECT_FALSE(own.engine->HasRoute(false));

    // A few kilobytes that unpack to links without end, or to manoeuvres that repeat a long text.
    z48std::vector<uint8_t> manoeuvres;
    CSegmentRecords records;
    TPathSegment segment;
    // Unpacked in full, 5000 manoeuvres with 20000 letters each come to 100 million letters.
    segment.road = z48PWString(std::u16string(20000, u'a'));
    for (int32_t i = 0; i < 5000; ++i) records.Write(manoeuvres, segment);
    for (const auto& bytes : {z48std::vector<uint8_t>(kMostServerBytes + 1), manoeuvres}) {
        z48std::vector<uint8_t> packed;
        ASSERT_TRUE(CompressData(bytes, false, packed));
        const auto size = static_cast<uint32_t>(packed.size());
        // The buffer of zeros, one byte over the limit, goes out as links, the other as
        // manoeuvres.
        const char kind = bytes.size() > kMostServerBytes ? 1 : 0;
        own.engine->ClearPath(true, false);
        EXPECT_FALSE(Load(*own.engine, std::string(reinterpret_cast<const char*>(&size), sizeof size) + '\1' + kind +
                                           std::string(packed.begin(), packed.end())));
        EXPECT_LT(own.engine->GetPathSegments().size(), 2000u);
    }
}

TEST_F(ServerRoute, EndsInOrderWhenMemoryRunsOut) {
    TestRoute own, server;
    ASSERT_EQ(server.Calculate(GetTrip()), TAlgErrors::None);
    const std::string piece = Save(*server.engine, {})[0];
    {
        // The stream is built before memory is refused, and the block ends the refusal before the
        // result and the log are looked at.
        z48PBinMem stream(piece.data(), static_cast<uint32_t>(piece.size()));
        const HeapRefusal refusal(3);
        EXPECT_FALSE(own.engine->Load(stream));
    }
    EXPECT_EQ(own.engine->GetComputeResult(), TAlgErrors::NoMemoryForRoute);
    EXPECT_EQ(m_log.Count("push_back() failed! Stl allocation error!"), 1u);
}

TEST_F(ServerRoute, WaypointsKeepWhatOnlyTheEngineKnows) {
    TestRoute own, server;
    server.SetWaypoints(GetTrip());
    z48PBinMem stream;
    stream.Create(0, true);
    ASSERT_TRUE(server.engine->GetWaypoints().Save(stream));
    own.SetWaypoints({GetTownPlace({0, 0}), GetTownPlace({100, 0})});
    EditWaypoints(*own.engine).GetWaypoint(1)->iconId = 77;
    // Saving left the stream at its end.
    stream.SeekToBegin();
    ASSERT_TRUE(own.engine->LoadWaypoints(stream));
    const TWayPoint& loaded = *own.engine->GetWaypoints().GetWaypoint(1);
    const TWayPoint& saved = *server.engine->GetWaypoints().GetWaypoint(1);
    // The icon isn't taken from the stream: the 77 set on the waypoint at the same index survives.
    EXPECT_EQ(loaded.iconId, 77);
    EXPECT_EQ(
        std::tuple(loaded.position, loaded.match.link, loaded.match.matchedPosition, loaded.match.routingPossible),
        std::tuple(saved.position, saved.match.link, saved.match.matchedPosition, saved.match.routingPossible));
    EXPECT_EQ(loaded.GetText(CBaseWaypoint::Street), saved.GetText(CBaseWaypoint::Street));
    for (const int64_t size : {int64_t{3}, int64_t{20}, stream.GetSize() - 1}) {
        // A stream cut short, even by a single byte, is refused and the two waypoints stay.
        z48PBinMem part(stream.GetBytes().first(static_cast<size_t>(size)));
        EXPECT_FALSE(own.engine->LoadWaypoints(part));
        EXPECT_EQ(own.engine->GetWaypoints().GetCount(), 2);
    }
}

}  // namespace
