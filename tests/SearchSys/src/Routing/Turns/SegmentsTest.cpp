// What segments and links hold, and what the engine answers about them.
#include <gmock/gmock.h>

#include <random>

#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/RoadBlocks.h"
#include "SearchSys/src/Routing/Turns/Lanes.h"
#include "SearchSys/src/Routing/Turns/SignTexts.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/EditRoute.h"
#include "tests/support/map/SketchedRoute.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Checks the data that a calculated route leaves in the engine, and the answers the engine gives
// from it. A test draws a map, lets Drive calculate on it and reads the arrays of segments and
// links; some then change the stored route through EditRoute, or call Rebuild to have the segments
// made again. Segments stand in the order of travel, links in the opposite order, so link 0 is the
// one at the destination. Indices that pass from one array to the other therefore run against each
// other, which many expectations here rely on.
class Segments : public PlatformTest {};

// North past two streets on the right and one on the left, into the third on the right.
constexpr const char* kThirdOnTheRight =
    "0,-200 0,0 name=Seeweg; 0,200 200,200 name=Rebgasse; 0,0 0,100 name=Seeweg; 0,100 0,200 name=Seeweg;"
    "0,0 200,0; 0,100 -200,100; 0,100 70,180 local oneway; 0,200 0,300";

// Collects one property of all items, so that a whole column can be compared at once and a failure
// shows every value. Because of std::invoke, the member may be a pointer to a field or a function
// such as a lambda.
template <class Items, class Member>
auto GetAll(const Items& items, Member member) {
    // Reading a field through a member pointer yields a reference, which a vector cannot hold,
    // hence the decay to a plain value.
    std::vector<std::decay_t<std::invoke_result_t<Member, typename Items::value_type>>> values;
    for (const auto& item : items) values.push_back(std::invoke(member, item));
    return values;
}

// Lengths taken from the map may miss the sketched metres slightly, so 300 accepts 298 to 302.
auto IsAbout(double value) {
    return testing::AllOf(testing::Ge(value - 2), testing::Le(value + 2));
}

// Plays three parts for the engine at once: the matcher that knows where the vehicle is, the
// source of traffic reports and the listener for changes of the route. A test sets match and
// blocks beforehand and reads changes afterwards. Everything else is answered with the least that
// the interfaces ask for.
struct GuidedVehicle final : IRouteMatcher, ITmcBlocks, IUpdateRouteDrawing {
    // The interface asks for a modifiable object from a const method. The cast is sound because
    // the tests never create a const vehicle.
    ITmcBlocks* GetTmc() const override { return const_cast<GuidedVehicle*>(this); }
    TMatch GetMatch() const override { return match; }
    bool IsCandidate(const TLinkRef&) const override { return true; }
    void SetOldTotals(const TTotals&) override {}
    void RestartMatching() override {}
    void OnSegmentsChanged() override {}

    z48PMutex& GetLock() const override { return lock; }
    // The span points into the vector, so blocks must not grow or shrink while the engine still
    // holds it.
    std::span<const TRoadBlock> GetTmcBlocks() const override { return blocks; }
    int32_t GetMessageCount(ESet) const override { return 2; }
    // Message 0 is the queue and any other the roadworks, so the text in a segment shows which
    // message it was given.
    TMessage GetMessage(ESet, int32_t index) const override { return {50, {}, index ? u"Roadworks" : u"Queue", {}}; }

    void OnWaypointsChanged(CRoutingEngine&, IWaypointsOwner::EChange) override {}
    void OnPathChanged(CRoutingEngine&, EPathChange change) override { changes.push_back(change); }

    TMatch match;
    std::vector<TRoadBlock> blocks;
    std::vector<EPathChange> changes;
    mutable z48PMutex lock;
};

TEST_F(Segments, KeepDistancesNamesAndSideRoads) {
    SketchedRoute route(kThirdOnTheRight);
    ASSERT_TRUE(route.Drive());
    const CPathSegmentArray& segments = route->GetPathSegments();
    const CPathLinkArray& links = route->GetPathLinks();
    EXPECT_THAT(GetAll(segments, &TPathSegment::kind),
                ElementsAre(EManoeuvre::Start, EManoeuvre::TurnRight, EManoeuvre::Arrival));
    // A segment holds the way to the next one: 100 metres left of the first link and two links of
    // 100 make 300 up to the turn, then 100 remain. The arrival has nothing behind it.
    EXPECT_THAT(GetAll(segments, &TPathSegment::distance), ElementsAre(IsAbout(300), IsAbout(100), 0));
    // The turn belongs to the link that it leads into, which is why it shares link 0 with the
    // arrival.
    EXPECT_THAT(GetAll(segments, &TPathSegment::link), ElementsAre(3, 0, 0));
    // Headings count from north and are negative to the east. The turn has the heading in which it
    // is approached, so the -90 of the new road first appears at the arrival.
    EXPECT_THAT(GetAll(segments, &TPathSegment::angle), ElementsAre(IsAbout(0), IsAbout(0), IsAbout(-90)));
    EXPECT_EQ(segments[1].country, u"CHE");
    EXPECT_THAT(GetAll(links, &TLinkPathData::nextTurn), ElementsAre(2, 1, 1, 1));
    // The destination link holds only the half that is driven, while the first link keeps its full
    // 200 metres although the drive starts in its middle.
    EXPECT_THAT(GetAll(links, &TLinkPathData::distance),
                ElementsAre(IsAbout(100), IsAbout(100), IsAbout(100), IsAbout(200)));
    // Once streets on a side have been passed, this tells which one the next would be, and it
    // stays 0 before that. With two right-hand streets behind it, the last link before the turn
    // says 3, and with one on the left it says 2.
    EXPECT_THAT(GetAll(links, &TLinkPathData::rightTurns), ElementsAre(0, 3, 2, 0));
    EXPECT_THAT(GetAll(links, &TLinkPathData::leftTurns), ElementsAre(0, 2, 0, 0));
    // Runs the other way and counts the streets on the side of the turn that still have to be
    // passed: two on the first link, one on the second, none on the last before the turn.
    EXPECT_THAT(GetAll(links, &TLinkPathData::sameTurns), ElementsAre(0, 0, 1, 2));
    EXPECT_THAT(GetAll(links, &TLinkPathData::likelySameTurns), ElementsAre(0, 0, 1, 1));
    // The envelope covers only what is driven, so it begins and ends at the places in the middle
    // of the outer links.
    const recti box = route->GetDBReader()->ToAbsolute(route->GetRouteEnvelope());
    EXPECT_LE((box.GetMin() - route.GetPlace({0, -100})).GetLength(), 3);
    EXPECT_LE((box.GetMax() - route.GetPlace({100, 200})).GetLength(), 3);
}

TEST_F(Segments, NameARoadByItsFirstNameBeforeTheNextTurn) {
    SketchedRoute route(
        "0,-200 0,0; 200,100 200,200 name=Rebgasse; 0,0 100,0; 100,0 200,0; 200,0 200,100; 0,0 0,200; 200,0 300,0");
    ASSERT_TRUE(route.Drive());
    // The second turn leads into a link without a name, but Rebgasse begins before another turn
    // comes, so the segment takes that name. The first turn gets none, because the next turn at
    // 200,0 comes before any name does.
    EXPECT_THAT(GetAll(route->GetPathSegments(), [](const TPathSegment& segment) { return Narrow(segment.road); }),
                ElementsAre("", "", "Rebgasse", "Rebgasse"));
}

TEST_F(Segments, BeginAndEndAtWaypoints) {
    SketchedRoute route("0,-200 0,0; 0,0 200,0; 0,0 0,200");
    ASSERT_TRUE(route.Drive({{0, -50}, {0, -150}}));
    EXPECT_THAT(GetAll(route->GetPathSegments(), &TPathSegment::distance), ElementsAre(IsAbout(100), 0));
    // Waypoints are numbered from the destination like the links, so the start of the drive is
    // waypoint 1 and its end is waypoint 0. Both cut the same link.
    const TLinkWaypoints cuts = route->GetLinkWaypoints(1);
    EXPECT_EQ(cuts.start.point, route->GetWaypoints().GetWaypoint(1)->match.matchedPosition);
    EXPECT_EQ(cuts.end.point, route->GetWaypoints().GetWaypoint(0)->match.matchedPosition);
    EXPECT_FALSE(route->GetLinkWaypoints(0).IsApplicable());
    EXPECT_FALSE(route->GetLinkWaypoints(2).IsApplicable());

    // Into a dead end and out of it.
    ASSERT_TRUE(route.Drive({{0, -100}, {100, 0}, {0, 100}}));
    // The engine may turn round at the waypoint itself or drive on to the dead end at 200,0; the
    // pattern accepts both.
    EXPECT_THAT(route.Tell(),
                testing::MatchesRegex("Turn right 0,0; Waypoint 100,0; Make a U-turn [12]00,0; Turn right 0,0"));
    // Each segment names the index of the arrival it leads to, and an arrival names itself. A
    // waypoint on the way takes two segments, the arrival at index 2 and a new start at index 3,
    // which already points to the destination at index 6.
    EXPECT_THAT(GetAll(route->GetPathSegments(), &TPathSegment::nextWaypoint), ElementsAre(2, 2, 2, 6, 6, 6, 6));
    EXPECT_THAT(route.Describe(ERouteDescription::Summary, 1),
                testing::MatchesRegex("Fastest route (99|10.) m \\(0 min .* s\\)"));
    // The summary reaches only to the next waypoint. It gives about 100 metres from the turn and
    // nothing at the waypoint itself, although the drive goes on.
    EXPECT_EQ(route.Describe(ERouteDescription::Summary, 2), "Fastest route 0 m");
    const auto last = static_cast<int32_t>(route->GetPathLinks().size()) - 1;
    const auto getCuts = [&](int32_t link) {
        return std::pair(route->GetLinkWaypoints(link).start.IsSet(), route->GetLinkWaypoints(link).end.IsSet());
    };
    // The first link driven is the last in the array and is cut at its start. The link before it
    // in the array ends at the waypoint, and link 0 ends at the destination.
    EXPECT_EQ(getCuts(last), std::pair(true, false));
    EXPECT_EQ(getCuts(last - 1), std::pair(false, true));
    EXPECT_EQ(getCuts(0), std::pair(false, true));

    // A destination that is listed twice is reached twice, and nobody turns round between.
    ASSERT_TRUE(route.Drive({{100, 0}, {0, -100}, {0, -100}}));
    EXPECT_EQ(route.Tell(), "Turn left 0,0; Waypoint 0,-100");
    // The link was drawn northwards and is driven southwards to the destination.
    EXPECT_TRUE(route->GetPathLinks()[0].IsAgainstLink());

    // A waypoint on a junction does not swallow its turn.
    ASSERT_TRUE(route.Drive({{0, -100}, {0, 0}, {100, 0}}));
    EXPECT_THAT(route.Tell(), HasSubstr("Turn right 0,0"));

    // Who starts on a junction is not told to turn there.
    ASSERT_TRUE(route.Drive({{0, 0}, {100, 0}}));
    EXPECT_EQ(route.Tell(), "");
    // Although no turn is told, the start already has the heading of the road that is taken, which
    // is east.
    EXPECT_NEAR(route->GetPathSegments()[0].angle, -90, 1);
}

TEST_F(Segments, ShowTheSignsAndLanesOfTheirJunction) {
    SketchedRoute route(
        "0,-300 0,0 motorway divided; 100,300 300,300 main number=B3; 0,0 30,200 100,300 motorway ramp; 0,0 0,400 "
        "motorway divided",
        [](SampleRegion& region) {
            // The map gives only a number of lanes here and no arrangement. The advice for the
            // right lane has to come from that number and the side of the exit. Indices follow the
            // order of the sketch, so link 2 is the ramp.
            region.links[0].laneCount = 2;
            region.links[2].signs = {{u"12", {u"Nord"}, u"B3", 0}, {u"12a", {u"Au"}, u"E45"}, {u"9", {u"Süd"}, u"", 3}};
        });
    ASSERT_TRUE(route.Drive());
    ASSERT_EQ(route.Tell(), "Take exit 12, 12a 0,0");
    const TPathSegment& exit = route->GetPathSegments()[1];
    EXPECT_EQ(Narrow(exit.sign), "12\tB3\tNord\t3\n12, 12a\tE45\tAu\t9");
    // Exit numbers and place names of the first two signs are joined into one line. Of their two
    // road numbers only B3 remains, which is also the number of the road at the end of the ramp.
    EXPECT_EQ(route.Describe(ERouteDescription::Signpost, 1), "(12, 12a) [B3] Au, Nord");
    EXPECT_EQ(route.Describe(ERouteDescription::Lanes, 1), "Use the right lane");
    EXPECT_EQ(route.Describe(ERouteDescription::Signpost, 0), "none");
    EXPECT_EQ(route.Describe(ERouteDescription::Lanes, 2), "none");

    // Now the drive stays on the motorway. The link behind the junction is still flagged for the
    // exit it passes, but no lanes are shown.
    ASSERT_TRUE(route.Drive({{0, -100}, {0, 300}}));
    EXPECT_TRUE(route->GetPathLinks()[0].flags & TLinkPathData::Exit);
    EXPECT_EQ(route->GetPathSegments()[1].lanes.count, 0);
}

TEST_F(Segments, ReadLanesAsTheMapWritesThem) {
    // Flattens the answer into a list that ElementsAre can compare. A text that is not accepted
    // gives an empty list, which cannot be confused with lanes that are all 0.
    const auto read = [](const char16_t* text, bool isAgainst, bool isLeftHand) {
        const std::optional<TLaneInfo> info = ReadLaneArrangement(text, isAgainst, isLeftHand);
        return info ? std::vector<int32_t>{info->lanes[0], info->lanes[1], info->lanes[2], info->distance,
                                           info->firstFlag}
                    : std::vector<int32_t>();
    };
    EXPECT_THAT(read(u"\x07#10084001220a0C", false, false), ElementsAre(0x1008, 0x4001, 0x220A, 120, 1));
    // The literal is split behind the escape because \x takes in every hexadecimal digit that
    // follows. In one piece, the digits of the first lane would become part of the character.
    EXPECT_THAT(read(u"\x07\x83"
                     "100820013200",
                     true, true),
                ElementsAre(0x2200, 0x1001, 0x2008, 0, 0));
    EXPECT_THAT(read(u"\x07\x02"
                     "00x14001",
                     false, false),
                ElementsAre(0, 0x4001, 0, 0, 0));
    EXPECT_THAT(read(u"\x07\x81"
                     "4001",
                     false, false),
                ElementsAre());
    EXPECT_THAT(read(u"\x07\x0F"
                     "4001",
                     false, false),
                ElementsAre());
    EXPECT_THAT(read(u"\x07", false, false), ElementsAre());
}

TEST_F(Segments, TellWhichLaneToTake) {
    using enum EManoeuvre;
    struct TCase {
        // One character for each lane from left to right, with x for those that lead the right
        // way.
        std::string usable;
        EManoeuvre kind, following;
        uint32_t metres;
        bool isLeftHand;
        int32_t text;
    };
    // Which words fit depends on more than the marked lanes. The middle lane of three is named
    // from one side when the route goes straight on in right-hand traffic and from the other in
    // left-hand traffic. If a second left turn follows within 500 metres, two open left lanes
    // shrink to the advice that a single leftmost lane gets; at 1000 metres they do not, nor does
    // a left followed by a right narrow them.
    const TCase cases[] = {
        {"--x", TurnRight, None, 0, false, 302},        {"x--", TurnLeft, None, 0, false, 298},
        {"-x-", Continue, None, 0, false, 303},         {"-x-", Continue, None, 0, true, 299},
        {"-x-", KeepLeft, None, 0, false, 299},         {"----x----", Continue, None, 0, false, 297},
        {"xx--", TurnLeft, TurnLeft, 500, false, 298},  {"xx--", TurnLeft, TurnLeft, 1000, false, 299},
        {"--xx", TurnRight, TurnRight, 500, true, 302}, {"xx--", TurnLeft, LeftThenRight, 500, false, 299},
        {"----x------", Continue, None, 0, false, 292}, {"-----xx----", Continue, None, 0, false, 296},
    };
    const CardTexts texts;
    for (const TCase& test : cases) {
        TLaneInfo lanes{.leftHandTraffic = test.isLeftHand};
        // Filling the array also counts the lanes, and the longest case needs room for eleven of
        // them.
        for (const char lane : test.usable) lanes.lanes[lanes.count++] = lane == 'x' ? 0x4001 : 1;
        // Both sides go through the card, so the cases depend on the numbers of the texts and not
        // on their wording.
        EXPECT_EQ(Narrow(GetLaneText(EvaluateLanes(lanes, test.following, test.metres), test.kind, texts)),
                  Narrow(texts.GetText(test.text)))
            << &test - cases;
    }
    // With one lane there is nothing to choose, so no advice is given.
    EXPECT_TRUE(GetLaneText(EvaluateLanes({.count = 1, .lanes = {1}}, None, 0), TurnLeft, texts).IsEmpty());
}

TEST_F(Segments, SplitSigns) {
    const TSignTexts texts =
        GetSegmentTexts(u"nort\n\nlost", u"\tA7\tNord\t2\n\tB3\t\t\n\tE45\tNord\t9\n\n1\t\tLost\t");
    // Only the block before the empty line counts. Neither the sign with Lost nor the voice text
    // lost behind it may come out.
    EXPECT_EQ(Narrow(texts.ToLine()), " [A7] Nord");
    EXPECT_THAT(texts.voices, ElementsAre(u"nort"));
}

TEST_F(Segments, AreToldInTheUsersLanguage) {
    SketchedRoute route(kThirdOnTheRight);
    ASSERT_TRUE(route.Drive());
    // Refers to the engine's own array, so the changes below show in the next description without
    // a rebuild.
    CPathSegmentArray& segments = EditRoute(*route.route->engine).segments;
    segments[0].road.Clear();
    // The length of the leg and the total at the arrival are separate fields and have to agree,
    // since the road text uses the first and the summary the second.
    segments[1].distance = segments[2].distanceFromStart = 1500;
    segments[1].time = segments[2].timeFromStart = 75;
    EXPECT_EQ(route.Describe(ERouteDescription::RoadWithTime, 1), "Continue for 1.50 km (1 min 15 s) on Rebgasse");
    // With its name cleared, the first segment has to do without the part that names the road.
    EXPECT_THAT(route.Describe(ERouteDescription::Road, 0), testing::MatchesRegex("Continue for ... m"));
    // The arrival at index 2 has no road ahead and is answered like an index outside the array.
    for (const int32_t index : {-1, 2, 3}) EXPECT_EQ(route.Describe(ERouteDescription::Road, index), "none");
    route.texts.language = CardTexts::Arabic;
    EXPECT_THAT(route.Describe(ERouteDescription::Road, 1), HasSubstr("في Rebgasse لمسافة 1.50"));
    route.texts.language = CardTexts::German;
    EditRoute(*route.route->engine).result.routeType = TRouteChoices::Shortest;
    EXPECT_EQ(route.Describe(ERouteDescription::Summary, -1), "Kürzeste Route 1,50 km (1 Min. 15 Sek.)");

    TempFolder folder;
    ASSERT_TRUE(route->DumpPathSegments(Wide(folder / "fields"), true));
    EXPECT_THAT(ReadFile(folder / "fields"),
                HasSubstr("1 " + std::string(64, '-') + "\r\nName:\tTurn right\r\nRoad: Rebgasse\r\n"));
    EXPECT_THAT(ReadFile(folder / "fields"), HasSubstr("Dist:\t1500\r\nTime:\t75\r\nTurn id:\t24\r\n"));
    ASSERT_TRUE(route->DumpPathSegments(Wide(folder / "words"), false));
    // The name of the turn was stored while the card was still English, and the rest is put into
    // words when the file is written. That is why one line shows two languages; after a rebuild it
    // would not.
    EXPECT_THAT(ReadFile(folder / "words"), HasSubstr("Turn right 1,50 km (1 Min. 15 Sek.) weiter auf Rebgasse \r\n"));
    EXPECT_FALSE(route->DumpPathSegments(Wide(folder / "none/words"), false));
}

TEST_F(Segments, AnswerWhereTurnsAndLinksAre) {
    SketchedRoute route(kThirdOnTheRight);
    ASSERT_TRUE(route.Drive());
    // The place comes back as a point in space, in which z holds the northward coordinate as a
    // float.
    EXPECT_EQ(route->GetTurnInfo(1)->position.z, static_cast<float>(route.GetPlace({0, 200}).y));
    EXPECT_FALSE(route->GetTurnInfo(3));
    // Behind the last turn there is none to be found. The answer is -1, and the attempt leaves
    // exactly one entry in the log.
    EXPECT_EQ(route->ComputeTurnIndex(0, true), -1);
    EXPECT_EQ(m_log.Count("Index -1 should be smaller than the array size 3"), 1u);
    EXPECT_EQ(route->ComputeTurnIndex(2, true), 1);
    // With true the engine also remembers the turn as the current one; with false it looks one
    // further, at index 2.
    EXPECT_EQ(route->GetNextTurnIndex(1, true), 1);
    EXPECT_EQ(route->GetRoute().result.currentTurn, 1);
    EXPECT_EQ(route->GetNextTurnIndex(1, false), 2);
    EXPECT_EQ(route->GetRouteStartBearing(), 0);
    const TLinkRef last = route->GetPathLinks()[0].link;
    EXPECT_TRUE(route->IsLinkAt(last, 0));
    EXPECT_FALSE(route->IsLinkAt(last, 1) || route->IsLinkAt(last, -1) || route->IsLinkAt(last, 1000));

    EXPECT_EQ(route->GetLinkIndexAfterDistance(3, CRoutingEngine::kToDestination), 0);
    EXPECT_EQ(route->GetLinkIndexAfterDistance(CRoutingEngine::kFirstLink, 150), 2);
    EXPECT_EQ(route->GetLinkIndexAfterDistance(3, 250), 1);
    // The whole drive is only about 400 metres long, so 900 lies behind the destination.
    EXPECT_EQ(route->GetLinkIndexAfterDistance(3, 900), -1);
    EditRoute(*route.route->engine).links[2].distance = 9000;
    EXPECT_EQ(route->GetLinkIndexAfterDistance(3, 900), 2);

    // Read before the edit below, so it is the true time of the drive, while the stored route
    // becomes 181 seconds slower.
    const uint32_t seconds = route->GetPathSegments().back().timeFromStart;
    EditRoute(*route.route->engine).segments.back().timeFromStart += 181;
    // Only a difference of more than three minutes counts. Against the old time plus one second
    // the route is 180 seconds longer, which is not enough; against the old time it is 181, which
    // is.
    EXPECT_FALSE(route->IsRecalculatedRouteLonger({400, seconds + 1}, 70));
    EXPECT_TRUE(route->IsRecalculatedRouteLonger({400, seconds}, 70));
    EXPECT_EQ(route->GetRoutingInfo().radius, 70);
}

TEST_F(Segments, TakeTrafficAndAreDroppedOnTheWay) {
    // Declared before the route, which is given pointers to it. Locals are destroyed in reverse
    // order, so the route goes first and never points to a dead vehicle.
    GuidedVehicle vehicle;
    SketchedRoute route(kThirdOnTheRight);
    route.route->choices.SetUseTraffic(true);
    ASSERT_TRUE(route.Drive());
    route->SetMatcher(&vehicle);
    route->SetUpdateRouteDrawing(&vehicle);
    const CPathLinkArray& links = route->GetPathLinks();
    // Covers the three links behind the first one. The comparison yields the index of the message:
    // 1, the roadworks, for the destination link and 0, the queue, for the two before the turn.
    for (int32_t i = 0; i < 3; ++i) vehicle.blocks.push_back({links[i].link, 0.25f, 1, i == 0, TRoadBlock::All, 3});
    // Puts the blocks in the order of their links in the map, which need not be the order of
    // travel.
    std::ranges::sort(vehicle.blocks, {}, &TRoadBlock::link);
    ASSERT_TRUE(route.Rebuild());
    const CPathSegmentArray& segments = route->GetPathSegments();
    EXPECT_THAT(GetAll(segments, &TPathSegment::trafficText), ElementsAre(u"Queue", u"Roadworks", u""));
    // The first link is free, so the queue begins 100 metres after the start, at 0,0. The
    // roadworks begin right at the turn.
    EXPECT_THAT(GetAll(segments, &TPathSegment::distanceToTraffic), ElementsAre(IsAbout(100), 0, 0));
    EXPECT_EQ(std::pair(segments[0].trafficClass, int32_t{segments[0].trafficPercent}), std::pair(3, 25));
    EXPECT_EQ(segments[0].trafficPosition, route.GetPlace({0, 0}));

    ASSERT_TRUE(route->ComputeTraffic());
    // Where the vehicle is now. Once the first segment is dropped, the remaining route has to
    // begin at this point and not at the old turn.
    vehicle.match = {0, {5, 6}};
    route->DropPassedSegments(1);
    EXPECT_THAT(GetAll(segments, &TPathSegment::nextWaypoint), ElementsAre(1, 1));
    // With one segment gone, all indices into the segments move down by one, here and in
    // nextWaypoint. The links themselves all stay.
    EXPECT_THAT(GetAll(links, &TLinkPathData::nextTurn), ElementsAre(1, 0, 0, 0));
    EXPECT_EQ(segments[0].position, vec2i(5, 6));
    EXPECT_EQ(route->GetSegmentInfo(0).value().message, 1);
    // One entry only: neither the rebuild nor the new traffic reports a changed path, just the
    // dropping does.
    EXPECT_THAT(vehicle.changes, ElementsAre(IUpdateRouteDrawing::EPathChange::SegmentsDropped));
}

TEST_F(Segments, AreNotBuiltOfWhatCannotBeRead) {
    SketchedRoute route(kThirdOnTheRight);
    ASSERT_TRUE(route.Drive());
    CRoutingEngine& engine = *route.route->engine;
    // Lengths and speeds of zero would end up as divisors. The segments must still be built, with
    // one entry in the log.
    EditRoute(engine).links[1].linkLength = 0;
    EditRoute(engine).links[2].speed = 0;
    ASSERT_TRUE(route.Rebuild());
    EXPECT_EQ(m_log.Count("BuildPathSegments(): Divide by 0!"), 1u);
    // About 100 seconds for 100 metres: without a speed the link is timed as if driven at one
    // metre per second.
    EXPECT_THAT(engine.GetPathLinks()[2].time, IsAbout(100));

    // No link has this record. The log shows the same number in decimal.
    EditRoute(engine).connections[0].link.record = 0xFFFFF;
    EXPECT_FALSE(route.Rebuild());
    EXPECT_EQ(m_log.Count("BuildPathSegments(): GetLinkDrawData(1048575) failed!"), 1u);
    // Segments that cannot be built make Rebuild fail, but they do not turn the finished
    // calculation into a failed one.
    EXPECT_EQ(engine.GetComputeResult(), TAlgErrors::None);

    // Comes last, because from here on the engine reports the cancellation. The broken connection
    // is still in place, yet the result names the cancelling.
    engine.CancelAndWait();
    EXPECT_FALSE(route.Rebuild());
    EXPECT_EQ(engine.GetComputeResult(), TAlgErrors::RouteCancelled);
}

// Their texts may be missing, as in any string.
TEST_F(Segments, AreAllThereOrFailWithoutMemory) {
    SketchedRoute route(kThirdOnTheRight);
    ASSERT_TRUE(route.Drive());
    // Counts the requests of one undisturbed rebuild, which is the largest number that the loop
    // has to grant.
    const HeapRequests requests;
    ASSERT_TRUE(route.Rebuild());
    // Grants one request fewer each time, so that every single allocation of a rebuild is once the
    // first to be refused. The counter is signed, or the condition would hold for ever.
    for (int64_t granted = requests.GetCount(); granted >= 0; --granted) {
        // Removes the result of the round before, which could otherwise pass for that of a failed
        // rebuild.
        route->ClearRoutingInfo();
        std::optional<HeapRefusal> refusal(granted);
        const bool isBuilt = route.Rebuild();
        // Memory must be available again before the checks, since they allocate as well.
        refusal.reset();
        EXPECT_EQ(route->GetComputeResult(), isBuilt ? TAlgErrors::None : TAlgErrors::NoMemoryForRoute) << granted;
        if (!isBuilt) continue;
        EXPECT_THAT(GetAll(route->GetPathSegments(), &TPathSegment::kind),
                    ElementsAre(EManoeuvre::Start, EManoeuvre::TurnRight, EManoeuvre::Arrival));
    }
    // The last round was granted nothing at all, so it must have failed. This proves that the
    // refusal takes effect.
    EXPECT_EQ(route->GetComputeResult(), TAlgErrors::NoMemoryForRoute);
}

// Guidance relies on these, whatever the junctions are like.
TEST_F(Segments, HangTogetherOnAnyRouteOfTheTown) {
    // The route keeps a pointer to the card, so the card is declared first and outlives it.
    CardTexts texts;
    TestRoute route(OpenedMap::GetSampleMap(), &texts);
    // The seed is fixed, so a round that fails can be repeated.
    std::mt19937 random(1);
    const auto pick = [&] {
        // The remainder gives 0, a third, two thirds or 1, so the ends of links, and with them
        // junctions, are picked as well as places between.
        return route.GetPlaceOnLink(static_cast<int32_t>(random() % route.files.region.links.size()),
                                    static_cast<double>(random() % 4) / 3);
    };
    int32_t found = 0;
    for (int32_t round = 0; round < 40; ++round) {
        // Every fourth round is on foot, beginning with the first.
        route.choices.SetTransportMode(round % 4 == 0 ? TRouteChoices::Walking : TRouteChoices::FirstVehicle);
        // Two random places need not be connected. Such rounds are skipped, and the count of the
        // others is checked at the end so that the test cannot pass on nothing.
        if (route.Calculate({pick(), pick(), pick()}) != TAlgErrors::None) continue;
        ++found;
        const CPathSegmentArray& segments = route.engine->GetPathSegments();
        const CPathLinkArray& links = route.engine->GetPathLinks();
        // Three places make two arrivals, one at the waypoint between and one at the destination.
        ASSERT_EQ(std::ranges::count(segments, EManoeuvre::Arrival, &TPathSegment::kind), 2) << round;
        // Links count down to the destination while segments go forward, so the link index must
        // fall or stay the same. It stays the same where a turn and the arrival share a link.
        EXPECT_TRUE(std::ranges::is_sorted(segments, std::greater(), &TPathSegment::link)) << round;
        EXPECT_TRUE(std::ranges::is_sorted(segments, {}, &TPathSegment::distanceFromStart)) << round;
        EXPECT_TRUE(std::ranges::is_sorted(segments, {}, &TPathSegment::timeFromStart)) << round;
        EXPECT_TRUE(std::ranges::is_sorted(links, std::greater(), &TLinkPathData::nextTurn)) << round;
        // The link at the destination leads to the last segment.
        EXPECT_EQ(links.front().nextTurn, std::ssize(segments) - 1);
        // Segment 0 is the start, which cannot lie ahead of the first link.
        EXPECT_GT(links.back().nextTurn, 0);
        for (const TPathSegment& segment : segments) {
            if (!segment.IsAtWaypoint()) {
                EXPECT_TRUE(links[segment.link].box.Contains(route.engine->ToAbsolute(segment.position))) << round;
                EXPECT_THAT(Narrow(segment.text), testing::MatchesRegex("[A-Z][^%]+"));
            }
        }
    }
    EXPECT_GT(found, 15);
    EXPECT_EQ(m_log.Count("GetLinkDrawData"), 0u);
}

}  // namespace
