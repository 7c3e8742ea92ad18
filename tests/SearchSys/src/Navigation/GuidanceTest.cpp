// Whole drives with guidance: what is said and shown on the way, and when another route is asked for.
#include <gmock/gmock.h>

#include "tests/SearchSys/src/Navigation/GuidedDrive.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/SketchedRoute.h"

namespace {

using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using testing::IsEmpty;

// In metres of the sample town, which GetTownPlace turns into places on the map.
constexpr vec2d kStationStreet{-1400, 420}, kMotorway{-5000, 1620}, kIndustry{1460, 1240}, kVillage{1250, -3380};
constexpr vec2d kHill{1300, 30}, kOldTown{-60, 440};

class Guidance : public PlatformTest {
protected:
    // The turns of the route that a driver has to hear of. The way into a roundabout tells the way out.
    static std::vector<EManoeuvre> GetTurns(const CRoutingEngine& engine) {
        std::vector<EManoeuvre> turns;
        for (const TPathSegment& segment : engine.GetPathSegments()) {
            if (!segment.IsAtWaypoint() && !IsRoundaboutExit(segment.kind)) turns.push_back(segment.kind);
        }
        return turns;
    }
    // Those that were told as being here.
    static std::vector<EManoeuvre> GetTold(const GuidedDrive& drive) {
        std::vector<EManoeuvre> turns;
        for (const GuidedDrive::TSaid& said : drive.said) {
            // Advice on lanes may begin with "now" as well, but it is no turn. What is left has
            // the form of GetTurns, so that the two lists can be compared.
            const bool isTurn = said.words.starts_with("now") && said.words.find("lane") == std::string::npos;
            if (isTurn && !IsRoundaboutExit(said.next)) turns.push_back(said.next);
        }
        return turns;
    }
};

TEST_F(Guidance, TellsEachTurnBeforeItComes) {
    for (const double kmh : {30, 50, 70}) {
        SCOPED_TRACE(kmh);
        GuidedDrive drive({kVillage});
        std::vector<EManoeuvre> turns;
        int32_t left = INT32_MAX, longest = 0;
        drive.Follow(drive.Plan({kStationStreet, kVillage}), kmh, [&] {
            // Taken as soon as there is a route, so these are the turns of the one that was found
            // first.
            if (turns.empty()) turns = GetTurns(*drive.route.engine);
            if (drive.GetInfo().hasNoRoute) return;
            // Before the first fix nothing is known to be left, hence INT32_MAX: the first
            // difference is far below zero and can't count as growth. After that it is what was
            // added since the fix before.
            longest = std::max(longest, drive.GetInfo().toDestination.distance - left);
            left = drive.GetInfo().toDestination.distance;
        });
        SCOPED_TRACE(drive.Tell());
        EXPECT_EQ(GetTold(drive), turns);
        EXPECT_GE(turns.size(), 3u);
        EXPECT_LE(longest, 10) << "the way that is left grows";
        EXPECT_EQ(drive.recalculations, 0);
        EXPECT_THAT(drive.reached, ElementsAre(0));
        EXPECT_FALSE(drive.core->IsFollowingRoute());
        for (const GuidedDrive::TSaid& said : drive.said) {
            if (!said.words.starts_with("now")) continue;
            // Time enough to act, but not so much that the turn is forgotten.
            EXPECT_GE(said.metres, kmh / 3.6) << said.words;
            // At 50 km/h, which is 13.9 m a second, "now" has to come between 13.9 m and 90 + 83.3
            // = 173.3 m before the turn.
            EXPECT_LE(said.metres, 90 + kmh / 3.6 * 6) << said.words;
        }
    }
}

// From the first place of a sketch to the second.
struct TSketchedTrip {
    const char* what;
    std::string roads;
    vec2d from, to;
    double kmh;
    const char* said;  // once the route is found
    uint32_t mode = z48Api::IRoutePreferences::FirstVehicle;
};

// Drives one trip along its planned way and returns what was said, joined by semicolons. It also
// expects that no other route was asked for, since the vehicle keeps to the plan.
std::string Tell(const TSketchedTrip& trip) {
    SketchedRoute sketch(trip.roads);
    // Only the files of the sketch are wanted here, as the drive below has a route of its own.
    sketch.route.reset();
    const std::vector places{SketchedRoute::GetPlace(trip.from), SketchedRoute::GetPlace(trip.to)};
    // The drive is given the destination alone. Where it begins follows from the first fix.
    GuidedDrive drive(*sketch.files, {places[1]});
    drive.route.choices.SetTransportMode(trip.mode);
    drive.Follow(drive.PlanOnMap(places), trip.kmh);
    EXPECT_EQ(drive.recalculations, 0);
    std::string text;
    // Begins with the second, as the first tells that the route is found. With nothing said the
    // text stays empty.
    for (size_t i = 1; i < drive.said.size(); ++i) text += (i == 1 ? "" : "; ") + drive.said[i].words;
    return text;
}

TEST_F(Guidance, SaysWhatTheDriverSees) {
    constexpr auto kWalking = z48Api::IRoutePreferences::Walking;
    // Draws a circle of four arcs from 0,0 round by the east, with roads leaving at 20,20, at 0,40
    // and at -20,20. Who comes from the south and wants to go west takes the third exit, and meets
    // a side road to the north 100 m behind it. The argument tells what sort of road the arcs are.
    const auto ring = [](const std::string& sort) {
        return "0,-900 0,0; 0,0 14,6 20,20 " + sort + "; 20,20 14,34 0,40 " + sort + "; 0,40 -14,34 -20,20 " + sort +
               "; -20,20 -14,6 0,0 " + sort + "; 20,20 400,20; 0,40 0,400; -20,20 -120,20; -120,20 -400,20; " +
               "-120,20 -120,400";
    };
    // One motorway in two parts that meet at 0,0, so that a slip road can leave there. The trips
    // below append theirs.
    const std::string motorway = "0,-2500 0,0 motorway divided name=A1; 0,0 0,900 motorway divided name=A1; ";
    // The texts are compared as a whole, so an announcement too many fails as well as one that is
    // missing. The distances follow from the sketch: from 0,-400 to the roundabout at 0,0 it is
    // 400 m, which is what is said first.
    const TSketchedTrip kTrips[] = {
        {"the exits of a roundabout are counted once",
         ring("ring"),
         {0, -400},
         {-120, 300},
         30,
         "400 m roundabout exit 3; now roundabout exit 3; now exit then at once right; now right; "
         "250 m destination ahead; you have arrived"},
        {"where it leads is told at the end",
         ring("motorway ring"),
         {0, -200},
         {-120, 300},
         30,
         "200 m roundabout exit 3; now roundabout exit 3 and onto the motorway; now exit then at once right; now "
         "right; "
         "250 m destination ahead; you have arrived"},
        {"the way off the motorway",
         motorway + "0,0 20,200 60,300 motorway ramp; 60,300 700,300; 60,300 -500,350",
         {0, -900},
         {500, 300},
         90,
         "follow the road; 700 m exit; now exit and leave it then right; now right there destination ahead; "
         "400 m destination ahead"},
        {"and on to another one",
         motorway + "0,0 20,200 60,300 400,320 motorway ramp; -200,320 400,320 motorway divided name=A2; "
                    "400,320 2000,320 motorway divided name=A2",
         {0, -900},
         {1500, 320},
         90,
         "follow the road; 700 m exit; now exit and other motorway; 2 km destination ahead; 500 m destination ahead"},
        {"side roads, before a roundabout",
         "0,-900 0,0; 0,0 0,50; 0,50 0,100; 0,100 60,100; 0,0 200,0; 0,50 200,50; 0,100 0,300; 100,100 114,106 "
         "120,120 ring; 120,120 114,134 100,140 ring; 100,140 86,134 80,120 ring; 80,120 86,106 100,100 ring; 60,100 "
         "100,100; 120,120 500,120; 100,140 100,400",
         {0, -150},
         {200, 120},
         50,
         "200 m 3rd street right then at once roundabout exit 1; now right then at once roundabout exit 1; "
         "now roundabout exit 1; now exit there destination ahead; you have arrived"},
        {"a turn right at the start is over before anything can be said of it",
         "0,-200 0,0; 0,0 0,200; 0,0 -120,0; -120,0 -120,400; -120,0 -400,0",
         {0, -15},
         {-120, 350},
         45,
         "100 m right; now right; 300 m destination ahead; you have arrived"},
        {"on foot",
         "0,-200 0,0; 0,0 0,400; 0,0 -200,0; -200,0 -200,200; -200,0 -400,0; -200,-100 -200,0",
         {0, -150},
         {-200, 150},
         4,
         "150 m left; now left; 100 m right; now right; 100 m destination ahead; you have arrived",
         kWalking},
        {"on foot, behind another road",
         "0,-300 0,0; 0,0 0,15; 0,15 0,400; 0,0 200,0; 0,15 200,15",
         {0, -100},
         {150, 15},
         4,
         "follow the road; 100 m 2nd street right; now 2nd street right; 100 m destination ahead; you have arrived",
         kWalking},
        {"two turns in one, of which the first was told before",
         "0,-900 0,0; 0,0 0,300; 0,0 40,0; 40,0 200,0; 40,0 40,20; 40,20 40,300; 40,20 600,20",
         {0, -350},
         {500, 20},
         50,
         "300 m right then at once left; now right then at once left; now left then right; 300 m destination ahead; "
         "you have arrived"},
    };
    for (const TSketchedTrip& trip : kTrips) EXPECT_EQ(Tell(trip), trip.said) << trip.what;
}

// At 0,0 the way to the north leads round either side; the eastern one is shorter.
//
//     +----+----+
//     |         |
//     +----+----+
class TrafficAhead : public Guidance {
protected:
    // Round the east it is 400 + 800 + 400 = 1600 m, round the west 600 + 800 + 600 = 2000 m. So a
    // turn right at 0,0 means the usual way, and a turn left that something is avoided.
    static constexpr const char* kRoads =
        "0,-2000 0,-1000; 0,-1000 0,0; 0,0 400,0 400,800 0,800; 0,0 -600,0 -600,800 0,800; 0,800 0,1600";

    // The sketch drives the way once itself, and the reports below take their links from that
    // route. Traffic has to be switched on and set up before there is an object that takes the
    // provider.
    explicit TrafficAhead(const char* roads = kRoads) : sketch(roads) {
        EXPECT_TRUE(sketch.Drive({{0, -1900}, {0, 1500}}));
        drive.route.choices.SetUseTraffic(true);
        EXPECT_TRUE(drive.core->InitTraffic(&drive.route.reader, &drive.strings));
        drive.core->GetTraffic()->SetProvider(&m_provider);
    }
    // The provider is declared after the drive and so destroyed before it. Traffic must let go of
    // it first.
    ~TrafficAhead() { drive.core->GetTraffic()->SetProvider(nullptr); }

    // Straight on to the north. What is said on the way there.
    std::string DriveTo(double north) {
        const double from = std::exchange(m_north, north);
        return DriveOver({{0, from}, {0, north}});
    }
    std::string DriveOver(const std::vector<vec2d>& places) {
        // What was said earlier is skipped, so each call returns only its own part, with "; "
        // after each announcement.
        const size_t before = drive.said.size();
        std::vector<vec2d> way;
        for (const vec2d& place : places) way.push_back(vec2d(SketchedRoute::GetPlace(place)));
        drive.Follow(way, 50);
        std::string text;
        for (size_t i = before; i < drive.said.size(); ++i) text += drive.said[i].words + "; ";
        return text;
    }
    // All that the server knows now: a jam behind that manoeuvre of the way, or none.
    void Report(std::optional<size_t> manoeuvre) {
        TTmcContent content;
        // Without a manoeuvre the content stays empty, which is how the server tells that the
        // roads are free again.
        if (manoeuvre) {
            // The segment tells at which link of the route it begins. That index is the id of the
            // message too, so a second report for the same manoeuvre counts as the same message.
            const int32_t link = sketch->GetPathSegments().at(*manoeuvre).link;
            content.messages.resize(1);
            content.blocks = {{.link = sketch->GetPathLinks().at(static_cast<size_t>(link)).link,
                               .reduceFactor = 0.5f,
                               .uniqueId = link,
                               .message = 0,
                               .tmcClass = 1}};
        }
        Send(content);
    }
    // Messages about the parts of the way that begin between two places on the road from the south.
    struct TSlowPart {
        double from;
        double to;
        float speedLeft;
        const char16_t* text;
    };
    // Each entry becomes one message, with a block for each link of the sketched route that begins
    // in its range. The ids count from 1 in the order of the entries.
    void ReportParts(const std::vector<TSlowPart>& messages) {
        TTmcContent content;
        for (const TSlowPart& slow : messages) {
            const auto index = static_cast<int32_t>(content.messages.size());
            content.messages.emplace_back().text = slow.text;
            for (const TLinkPathData& link : sketch->GetPathLinks()) {
                // A link may begin a little below its place once that is rounded to the map. Two
                // units are added, so that it isn't lost at the lower end.
                constexpr int32_t kRounding = 2;
                const int32_t begin = link.firstPoint.y + kRounding;
                // The lower end belongs to the range and the upper one doesn't, so two ranges that
                // touch share no link. Only the coordinate to the north is compared: a range from
                // 0 to 100 takes in the road that leaves 0,0 for the east.
                if (begin < SketchedRoute::GetPlace({0, slow.from}).y) continue;
                if (begin >= SketchedRoute::GetPlace({0, slow.to}).y) continue;
                content.blocks.push_back({.link = link.link,
                                          .reduceFactor = slow.speedLeft,
                                          .uniqueId = index + 1,
                                          .message = index,
                                          .tmcClass = 1});
            }
        }
        Send(content);
    }
    // What the panel shows, to 50 metres.
    std::string TellTraffic() const {
        const TNavInfo::TTraffic& shown = drive.GetInfo().traffic;
        if (shown.icon == TNavInfo::TTraffic::kNoIcon) return "none";
        // Adds half a step before the division cuts off: 412 gives 437 / 50 = 8, hence 400, and
        // 375 gives 400 as well, but 374 gives 350.
        const auto tell = [](int32_t metres) { return std::to_string((metres + 25) / 50 * 50); };
        return std::string(z48PAString(shown.text).c_str()) + " in " + tell(shown.distance) + ", " + tell(shown.length);
    }

    SketchedRoute sketch;
    GuidedDrive drive{*sketch.files, {SketchedRoute::GetPlace({0, 1500})}};

private:
    // The data is written before the download is asked for, because Start hands on whatever the
    // provider holds. If writing fails, the assertion returns and nothing is downloaded.
    void Send(const TTmcContent& content) {
        m_provider.data.Create(0, true);
        ASSERT_TRUE(WriteTmcContent(m_provider.data, content, {}));
        drive.core->GetTraffic()->DoTMCDownload(SketchedRoute::GetPlace({0, 0}), false);
    }

    // A server that answers at once: Start passes on the data and reports the end before it
    // returns, so the tests need not wait. It isn't busy at any time and counts one piece in all.
    struct TProvider final : ITrafficDLL {
        void Init(IExtrasListener* newListener) override { listener = newListener; }
        void SetRadius(int32_t) override {}
        void SetRequestArea(const TTmcRequestArea&) override {}
        void Start() override {
            constexpr uint32_t kPiece = 5;  // its length and flags
            // The listener reads from where the stream stands, so it is set behind the head of the
            // piece first.
            EXPECT_TRUE(data.Seek(kPiece, z48PStream::Begin) && listener->OnExtrasData(data, true));
            listener->OnExtrasComplete(1);
        }
        void Cancel() override {}
        bool IsBusy() const override { return false; }
        int32_t GetCount() const override { return 1; }
        int32_t GetTotal() const override { return 1; }
        const TTrafficMessage* GetMessage(int32_t) const override { return nullptr; }

        IExtrasListener* listener = nullptr;
        z48PBinMem data;
    };

    // The same place at which the sketched route begins.
    double m_north = -1900;
    TProvider m_provider;
};

// Manoeuvre 0 is the start and 1 the turn right at 0,0. The jam behind the turn is told with it;
// the one at the start lies behind the vehicle when it is reported, and the turn is told without
// it.
TEST_F(TrafficAhead, IsToldWhileItLiesAhead) {
    Report(1);
    EXPECT_EQ(DriveTo(-1000), "route found; follow the road; ");
    EXPECT_EQ(DriveTo(-200), "300 m right slow traffic; ");
    Report(0);
    EXPECT_EQ(DriveTo(-20), "200 m right; now right; ") << "the one at the start is over";
}

// The jam is told on the way to the turn, which isn't compared here. Once the vehicle is in it,
// the next turn at 0,800 is told plainly. The bend at 400,800 belongs to one road and is no turn.
TEST_F(TrafficAhead, IsToldNoMoreInTheMidstOfIt) {
    Report(1);
    DriveTo(-20);
    EXPECT_EQ(DriveOver({{0, -20}, {0, 0}, {400, 0}, {400, 800}, {0, 800}, {0, 1400}}),
              "300 m right; now right; 300 m destination ahead; ");
}

TEST_F(TrafficAhead, IsToldAgainWhenTheDriverAsks) {
    Report(1);
    EXPECT_THAT(DriveTo(-200), HasSubstr("300 m right slow traffic"));
    // Stands for the driver's question. The turn has been told at 300 m, and now it is told again
    // with the jam, at the distance that is left.
    drive.core->ResetAnnouncement();
    EXPECT_EQ(DriveTo(-150), "200 m right slow traffic; ");
}

// The jam reaches from -1000 to 0. From -1400 it begins in 400 m and is 1000 m long; from -400 the
// vehicle is in it, so it begins in 0 m and only the 400 m ahead are counted. Behind the turn
// nothing is left of it.
TEST_F(TrafficAhead, IsShownUntilItEnds) {
    ReportParts({{-1000, 0, 0.5f, u"Jam"}});
    DriveTo(-1400);
    EXPECT_EQ(TellTraffic(), "Jam in 400, 1000");
    DriveTo(-400);
    EXPECT_EQ(TellTraffic(), "Jam in 0, 400");
    DriveOver({{0, -400}, {0, 0}, {200, 0}});
    EXPECT_EQ(TellTraffic(), "none");
}

// The jam covers the road that the vehicle is on, and the closure the road to the east behind it.
// The jam can't be avoided any more, but it mustn't hide the closure: the longer way round the
// west has to be taken.
TEST_F(TrafficAhead, LeadsUpToAClosureThatIsAvoided) {
    DriveTo(-900);
    ReportParts({{-1000, 0, 0.5f, u"Jam"}, {0, 100, 0, u"Closure"}});
    EXPECT_THAT(DriveTo(-20), HasSubstr("now left")) << "the shorter way turns right";
}

TEST_F(TrafficAhead, IsNotLeftForItsSlowerParts) {
    DriveTo(-900);
    // Taken before the report, so that only what the messages bring about is compared.
    const int32_t before = drive.recalculations;
    // Two messages that follow each other, of which the second leaves much less of the speed.
    // Neither may lead to another calculation, and the way stays the one round the east.
    ReportParts({{-1000, -500, 0.8f, u"Jam"}, {-500, 100, 0.2f, u"Its end"}});
    EXPECT_THAT(DriveTo(-20), HasSubstr("now right"));
    EXPECT_EQ(drive.recalculations, before);
}

// The vehicle stands at -150, within the range that is closed. It must still be led off to the
// west, though the closure begins behind it.
TEST_F(TrafficAhead, IsLeftWhenTheRoadIsClosedUnderTheVehicle) {
    DriveTo(-150);
    ReportParts({{-200, 100, 0, u"Closure"}});
    EXPECT_THAT(DriveTo(-20), HasSubstr("now left"));
}

// Goes through the reasons in turn: a block by the user, its removal, a jam without a way round
// it, and the same jam again. Each step needs the one before, since the vehicle drives on along
// the same road.
TEST_F(TrafficAhead, SaysWhyTheRouteHasChanged) {
    DriveTo(-1500);
    EXPECT_EQ(drive.core->GetTraffic()->AddUserRoadBlock(-1, 1, nullptr), TAffectResults::Added);
    EXPECT_THAT(DriveTo(-1300), HasSubstr("road block avoided"));
    drive.core->GetTraffic()->ClearUserRoadBlocks();
    // No manoeuvre, so the report is empty and brings no jam in place of the block.
    Report({});
    EXPECT_THAT(DriveTo(-1100), HasSubstr("new route")) << "over the road that is open again";
    // Manoeuvre 2 is the turn at 0,800. Both ways round meet there, so the jam behind it lies on
    // either of them and no other route is announced.
    Report(2);
    EXPECT_EQ(DriveTo(-900), "follow the road; ") << "there is no other way";
    const int32_t before = drive.recalculations;
    // The id is taken from the link and hence the same as before, so nothing is calculated again.
    Report(2);
    DriveTo(-700);
    EXPECT_EQ(drive.recalculations, before) << "it is the same message";
}

// With other choices the way begins anew, and may lead there again.
TEST_F(TrafficAhead, IsAvoidedWithOtherChoices) {
    DriveTo(-1500);
    EXPECT_EQ(drive.core->GetTraffic()->AddUserRoadBlock(-1, 1, nullptr), TAffectResults::Added);
    EXPECT_THAT(DriveTo(-1300), HasSubstr("road block avoided"));
    // Switching guidance off and on makes it begin anew. The block has to outlast this, or the
    // shorter way round the east would be taken again.
    drive.core->SetFollowingRoute(false);
    drive.core->SetFollowingRoute(true);
    EXPECT_THAT(DriveTo(-20), HasSubstr("now left"));
}

// The calculation that goes without the old blocks takes up what would have guidance begin anew.
TEST_F(TrafficAhead, IsAvoidedAfterOthersWereDropped) {
    DriveTo(-1700);
    EXPECT_EQ(drive.core->GetTraffic()->AddUserRoadBlock(-1, 1, nullptr), TAffectResults::Added);
    EXPECT_THAT(DriveTo(-1500), HasSubstr("road block avoided"));
    // Drops the block, after which the old way is open and a new route is told. The second block
    // has to be announced like the first, which shows that nothing of the reset is left over.
    drive.core->ResetTraffic();
    Report({});
    EXPECT_THAT(DriveTo(-1300), HasSubstr("new route"));
    EXPECT_EQ(drive.core->GetTraffic()->AddUserRoadBlock(-1, 1, nullptr), TAffectResults::Added);
    EXPECT_THAT(DriveTo(-1100), HasSubstr("road block avoided"));
}

TEST_F(TrafficAhead, IsAvoidedAfterACalculationThatHasFailed) {
    DriveTo(-1500);
    drive.isCutOff = true;
    // The road stays cut off until a calculation has failed for want of a route, and then it is
    // open for good, as the assignment can only clear the flag. The check at the end makes sure
    // that such a failure has really happened.
    drive.onFix = [&] { drive.isCutOff &= drive.route.engine->GetComputeResult() != TAlgErrors::NoRoute; };
    EXPECT_EQ(drive.core->GetTraffic()->AddUserRoadBlock(-1, 1, nullptr), TAffectResults::Added);
    EXPECT_THAT(DriveTo(-20), HasSubstr("now left"));
    EXPECT_FALSE(drive.isCutOff);
}

// Also when a search keeps the new route waiting.
TEST_F(Guidance, FindsAnotherWayAfterAWrongTurn) {
    for (const int32_t queueSeconds : {0, 3, 12}) {
        SCOPED_TRACE(queueSeconds);
        GuidedDrive drive({kOldTown});
        // How long the new route has to wait. The vehicle drives on meanwhile, so the place from
        // which it was asked for is behind it when it comes.
        drive.queueSeconds = queueSeconds;
        // The drive knows only its destination, while the line makes a detour by way of the
        // industry. So the vehicle must leave the route at least once, and at most three
        // calculations may follow.
        drive.Follow(drive.Plan({kMotorway, kIndustry, kOldTown}), 60);
        SCOPED_TRACE(drive.Tell());
        EXPECT_GE(drive.recalculations, 1);
        EXPECT_LE(drive.recalculations, 3);
        EXPECT_THAT(drive.reached, ElementsAre(0));
    }
}

// To save power, receivers have one only every few seconds.
TEST_F(Guidance, NeedsNoFixEachSecond) {
    for (const uint32_t mode : {z48Api::IRoutePreferences::FirstVehicle, z48Api::IRoutePreferences::Walking}) {
        const bool isWalking = mode == z48Api::IRoutePreferences::Walking;
        for (const int32_t seconds : isWalking ? std::vector{2, 5, 15, 30} : std::vector{2, 3, 5}) {
            SCOPED_TRACE(testing::Message() << seconds << " s on foot " << isWalking);
            for (const bool leavesRoute : {false, true}) {
                GuidedDrive drive({kOldTown});
                drive.fixSeconds = seconds;
                drive.route.choices.SetTransportMode(mode);
                // The detour isn't known to the drive, so this line leaves the route and the other
                // one keeps to it.
                const std::vector<vec2d> line = leavesRoute ? drive.Plan({kStationStreet, kIndustry, kOldTown})
                                                            : drive.Plan({kStationStreet, kOldTown});
                drive.Follow(line, isWalking ? 5 : 50);
                // Stands at the end for three times as many calls as there are seconds between
                // fixes, but at least 15. With one every 30 seconds that is 90, so that the
                // arrival isn't missed for want of a fix.
                for (int32_t i = 0; i < 3 * std::max(seconds, 5); ++i) drive.Fix(line.back(), 0, 0);
                SCOPED_TRACE(drive.Tell());
                // Both ways: who leaves the route gets another one, and who keeps to it must not
                // be taken for lost because his fixes are far apart.
                EXPECT_EQ(drive.recalculations > 0, leavesRoute);
                EXPECT_THAT(drive.reached, ElementsAre(0));
            }
        }
    }
}

// The five drives begin one second apart, 13.9 m at 50 km/h, with a fix every five seconds. So
// each way in which the fixes can lie before the turn comes up once.
TEST_F(Guidance, TellsTurnsInTimeThoughFixesAreSeldom) {
    constexpr double kMetresPerSecond = 50 / 3.6;
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,900; 0,0 400,0");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    for (int32_t second = 0; second < 5; ++second) {
        GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({300, 0})});
        drive.fixSeconds = 5;
        drive.Follow({at(0, -800 + second * kMetresPerSecond), at(0, 0)}, 50);
        const auto now = std::ranges::find(drive.said, "now right", &GuidedDrive::TSaid::words);
        ASSERT_NE(now, drive.said.end()) << drive.Tell();
        // Four seconds of driving are 55.6 m. A turn that is told only with the last fix before it
        // would come later than that in some of the drives.
        EXPECT_GE(now->metres, 4 * kMetresPerSecond);
    }
}

// Whose satellites come and go. Only a driver is told of the next turn before the tunnel.
TEST_F(Guidance, RepeatsNothingToWhoWalksUnderTrees) {
    std::vector<size_t> prompts;
    for (const int32_t every : {0, 20}) {
        GuidedDrive drive({kOldTown});
        drive.route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
        int32_t seconds = 0;
        // With 0 the signal stays, and the first condition keeps the remainder from dividing by
        // zero. With 20 it is there for about ten seconds and gone for ten.
        drive.Follow(drive.Plan({kStationStreet, kOldTown}), 5,
                     [&] { drive.hasSignal = every == 0 || ++seconds % every < every / 2; });
        SCOPED_TRACE(drive.Tell());
        EXPECT_THAT(drive.reached, ElementsAre(0));
        prompts.push_back(drive.said.size());
    }
    // Gaps in the signal may cost an announcement but must not add one to those of the undisturbed
    // walk.
    EXPECT_LE(prompts[1], prompts[0]);
}

// Who cycles gets seventy metres farther from one to the next.
TEST_F(Guidance, TellsOfTheTurnBeforeTheLastFixInFrontOfIt) {
    const SketchedRoute sketch("0,-600 0,0; 0,0 0,300; 0,0 400,0");
    const vec2i goal = SketchedRoute::GetPlace({350, 0});
    // At 25 km/h and a fix every ten seconds there are 69.4 m from one to the next. The starts lie
    // ten metres apart and cover nearly the whole of that, so the last fix falls at different
    // distances from the turn.
    for (const double start : {-500, -490, -480, -470, -460, -450, -440}) {
        GuidedDrive drive(*sketch.files, {goal});
        drive.route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
        drive.fixSeconds = 10;
        drive.Follow(drive.PlanOnMap({SketchedRoute::GetPlace({0, start}), goal}), 25);
        EXPECT_THAT(drive.Tell(), AllOf(HasSubstr("now"), Not(HasSubstr("\n0 (24): now")))) << start;
    }
}

// The slip road runs beside the motorway for a kilometre.
TEST_F(Guidance, NoticesThatAnExitWasMissed) {
    SketchedRoute sketch(
        "0,-2500 0,0 motorway divided name=A1; 0,0 0,2500 motorway divided name=A1; "
        "0,0 16,100 16,1200 300,1300 motorway ramp; 300,1300 1500,1300; 0,2500 1500,1300");
    sketch.route.reset();
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({1000, 1300})});
    // The turn off was at 0,0, and the drive ends 600 m behind it, where the slip road still runs
    // 16 m to the east. The mistake has to be noticed there, before the roads part.
    drive.Follow({vec2d(SketchedRoute::GetPlace({0, -1500})), vec2d(SketchedRoute::GetPlace({0, 600}))}, 100);
    SCOPED_TRACE(drive.Tell());
    EXPECT_GT(drive.recalculations, 0);
}

TEST_F(Guidance, KnowsNothingOfOtherWaysThatAreCalculatedBesideIt) {
    std::string undisturbed;
    // The first round never reaches its number of seconds and so has no other calculation; it
    // tells what the second, with one at each seventh fix, is compared with.
    for (const int32_t everySeconds : {INT32_MAX, 7}) {
        GuidedDrive drive({kOldTown});
        const std::vector<vec2d> line = drive.Plan({kMotorway, kIndustry, kOldTown});
        int32_t seconds = 0;
        drive.onFix = [&] {
            // Planning uses the drive's own objects. Its result is thrown away, as only its effect
            // on guidance matters.
            if (++seconds % everySeconds == 0) drive.Plan({kIndustry, kMotorway});
        };
        drive.Follow(line, 60);
        if (undisturbed.empty()) undisturbed = drive.Tell();
        EXPECT_EQ(drive.Tell(), undisturbed);
    }
}

// A new route that is much longer than the old one is doubted, but not for ever.
TEST_F(Guidance, GuidesOnWhenTheNextWayIsLong) {
    GuidedDrive drive({kOldTown});
    int32_t silent = 0, longest = 0;
    drive.Follow(drive.Plan({kHill, {-5000, 180}}), 30, [&] {
        const bool isBesideRoute = drive.core->GetPathLink() == INT32_MAX;
        // Counts the fixes in a row at which there is a link of the route but no guidance on it.
        // It begins again at 0 when the vehicle is beside the route or guided.
        silent = isBesideRoute || drive.core->IsOnRoute() ? 0 : silent + 1;
        longest = std::max(longest, silent);
    });
    SCOPED_TRACE(drive.Tell());
    EXPECT_GE(drive.recalculations, 1);
    EXPECT_LE(longest, 30) << "seconds on a route without guidance";
}

// The line is cut to half its points, so that the vehicle stops on the way, with a turn still
// ahead to be shown.
TEST_F(Guidance, ShowsTheNextTurnInTheLanguageOfThePhone) {
    GuidedDrive drive({kVillage});
    std::vector<vec2d> line = drive.Plan({kStationStreet, kVillage});
    line.resize(line.size() / 2);
    drive.Follow(line, 50);
    const std::string english = Narrow(drive.GetInfo().turnText);
    drive.strings.language = CardTexts::German;
    // The texts of the route were made in the old language and are made anew here. The fix after
    // it brings them to the panel.
    drive.route.engine->UpdateTurnTexts();
    drive.Fix(line.back(), 50, 0);
    const std::string german = Narrow(drive.GetInfo().turnText);
    EXPECT_NE(german, english);
    EXPECT_NE(german, "");
}

// Takes away first the route and then the map, in the middle of a drive. Each is followed by
// fixes, which have to work with what is left.
TEST_F(Guidance, LetsGoOfItsRouteAndItsMap) {
    GuidedDrive drive({kVillage});
    std::vector<vec2d> line = drive.Plan({kStationStreet, kVillage});
    line.resize(line.size() / 2);
    drive.Follow(line, 50);
    ASSERT_TRUE(drive.core->IsOnRoute());
    drive.core->SetRoutingEngine(nullptr);
    drive.Fix(line.back(), 50, 0);
    EXPECT_FALSE(drive.core->IsOnRoute());
    {
        // Within these braces no memory is to be had, so Init fails. The refusal ends with them,
        // before the next fixes need memory.
        const HeapRefusal refusal;
        EXPECT_FALSE(drive.core->Init({}));
    }
    // There is no road any more that the vehicle could be put on.
    const vec2d place = line.back() + vec2d(15, 15);
    for (int32_t i = 0; i < 3; ++i) drive.Fix(place, 50, 0);
    // Without a map the position can only be the fix itself, 15 m to the east and north of the
    // line. A hundredth of a metre is left for rounding.
    EXPECT_NEAR((drive.core->GetCorridorPosition() - place).GetLength(), 0, 0.01);
}

TEST_F(Guidance, PassesWaypoints) {
    GuidedDrive drive({kHill, kVillage});
    const std::vector<vec2d> line = drive.Plan({kStationStreet, kHill, kVillage});
    drive.Follow(line, 50);
    // One more fix after the arrival, so that the information shown is that of a route that has
    // ended.
    drive.Fix(line.back(), 50, 0);
    SCOPED_TRACE(drive.Tell());
    // Each number tells how many stops are still to come: 1 at the hill and 0 at the destination.
    EXPECT_THAT(drive.reached, ElementsAre(1, 0));
    EXPECT_EQ(drive.recalculations, 0);
    EXPECT_EQ(drive.GetInfo().toWaypoint.distance, 0) << "what is told ends with the route";
    const auto passed = std::ranges::find(drive.said, "waypoint reached", &GuidedDrive::TSaid::words);
    ASSERT_NE(passed, drive.said.end());
    // Guidance has to go on behind the stop, with at least two turns told as being here.
    EXPECT_GE(std::count_if(passed, drive.said.end(), [](const auto& said) { return said.words.starts_with("now"); }),
              2);
}

// The first stop lies five metres before the end of a side road, so the only way on leads back.
// After it come the turn round and then, 395 m back at 0,0, the turn right to the north.
TEST_F(Guidance, TellsToTurnRoundAtAWaypoint) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,900; 0,0 400,0");
    const vec2i deadEnd = SketchedRoute::GetPlace({395, 0}), end = SketchedRoute::GetPlace({0, 600});
    GuidedDrive drive(*sketch.files, {deadEnd, end});
    drive.Follow(drive.PlanOnMap({SketchedRoute::GetPlace({0, -600}), deadEnd, end}), 30);
    SCOPED_TRACE(drive.Tell());
    const auto passed = std::ranges::find(drive.said, "waypoint reached", &GuidedDrive::TSaid::words);
    // Two more announcements have to follow for the indices below.
    ASSERT_LT(passed + 2, drive.said.end());
    EXPECT_EQ(passed[1].words, "now U-turn");
    EXPECT_EQ(passed[2].words, "300 m right");
}

// The second one has no way of its own, and nobody is led back to it.
TEST_F(Guidance, PassesTwoWaypointsAtOnePointTogether) {
    GuidedDrive drive({kHill, kHill, kVillage});
    // The line passes the hill once, although it stands in the list of stops twice.
    std::vector<vec2d> line = drive.Plan({kStationStreet, kHill, kVillage});
    bool goesAstray = false;
    // Kept over the whole drive. The expectation is that no calculation was asked for at any fix.
    drive.Follow(line, 50, [&] { goesAstray |= drive.recalculations > 0; });
    SCOPED_TRACE(drive.Tell());
    EXPECT_THAT(drive.reached, ElementsAre(2, 1, 0));
    EXPECT_FALSE(goesAstray);
}

TEST_F(Guidance, FollowsWhoTurnsBack) {
    GuidedDrive drive({kVillage});
    std::vector<vec2d> line = drive.Plan({kStationStreet, kHill});
    line.resize(line.size() / 2);
    drive.Follow(line, 50);
    const size_t before = drive.said.size();
    // He goes back over the same half of the line. Only what is said from here on is compared with
    // the count before.
    std::ranges::reverse(line);
    drive.Follow(line, 50);
    SCOPED_TRACE(drive.Tell());
    EXPECT_GE(drive.recalculations, 1);
    EXPECT_GT(drive.said.size(), before);
    EXPECT_TRUE(drive.core->IsOnRoute());
}

// And whoever doesn't is guided on by the long way.
TEST_F(Guidance, AsksToTurnAroundWhereTheWayOnIsLong) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,3000 3000,3000 3000,0; 0,0 3000,0; 3000,0 3100,0");
    const auto at = [](double north) { return vec2d(SketchedRoute::GetPlace({0, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({1500, 0})});
    // The destination lies to the right of 0,0, but he drives straight on. From 0,1000 it is 1000
    // + 1500 = 2500 m back, and 2000 + 3000 + 3000 + 1500 = 9500 m round the long way.
    drive.Follow({at(-800), at(0)}, 50);
    const size_t before = drive.said.size();
    drive.Follow({at(0), at(1000)}, 50);
    const std::vector said(drive.said.begin() + static_cast<ptrdiff_t>(before), drive.said.end());
    const auto says = [](const char* words) { return Field(&GuidedDrive::TSaid::words, words); };
    // He is asked twice and then told that the way is long, and no more than that. The list is
    // compared whole, so a third request would fail.
    EXPECT_THAT(said, ElementsAre(says("turn around"), says("turn around"), says("a long way"))) << drive.Tell();
    EXPECT_LE(drive.recalculations, 3);
}

// Also the next time.
TEST_F(Guidance, AsksWhoHasGoneOnToTurnAroundAgain) {
    const SketchedRoute sketch(
        "0,-900 0,0; 0,0 0,1200; 0,1200 0,3000; 0,3000 3000,3000 3000,0; 0,0 3000,0; "
        "0,1200 -3000,1200 -3000,3000 0,3000");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({1500, 0})});
    const auto countRequests = [&] {
        return std::ranges::count(drive.said, "turn around", &GuidedDrive::TSaid::words);
    };
    // He passes the turn at 0,0 and goes on to the next junction, by which time he has been asked
    // twice.
    drive.Follow({at(0, -800), at(0, 1200)}, 50);
    EXPECT_EQ(countRequests(), 2) << drive.Tell();
    // Turning off to the west leaves the route again. This begins a new count, so two more
    // requests follow and make four in all.
    drive.Follow({at(0, 1200), at(-1500, 1200)}, 50);
    EXPECT_EQ(countRequests(), 4) << drive.Tell();
}

// The new route begins behind him, and so would each other one.
TEST_F(Guidance, AsksWhoDrivesIntoADeadEndToTurnAround) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,900; 0,0 -300,0");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    for (const bool avoids : {false, true}) {
        GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({0, 800})});
        drive.route.choices.SetAvoidTurnArounds(avoids);
        drive.Follow({at(0, -700), at(0, 0), at(-250, 0)}, 40);
        // Both directions are checked at once: the last words are the request exactly when the
        // user hasn't declined such advice.
        EXPECT_EQ(drive.said.back().words == "turn around", !avoids) << drive.Tell();
        EXPECT_LE(drive.recalculations, 3);
        // On the way out he comes from the west, so the road north to the destination is on his
        // left. Guidance must have taken him up again by then.
        drive.Follow({at(-250, 0), at(0, 0)}, 40);
        EXPECT_THAT(drive.Tell(), HasSubstr("m left"));
    }
}

// Also where it can't be asked for at once.
TEST_F(Guidance, AsksNobodyToTurnAroundWhomTheNewRouteLeadsOn) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,100; 0,100 60,100; 0,0 60,0; 60,0 60,100");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    for (const bool isRefused : {false, true}) {
        GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({45, 100})});
        // The route goes north at 0,0, but he turns right. From 45,0 it is 15 + 100 + 15 = 130 m
        // on round the block and 45 + 100 + 45 = 190 m back, so the new route leads on and there
        // is nothing to turn around for.
        drive.Follow({at(0, -700), at(0, 0)}, 20);
        // In the second round no calculation is accepted while he drives the first 45 m, and it
        // has to be made up for later. One is enough in either case.
        if (isRefused) drive.route.engine->RefuseAnotherTry();
        drive.Follow({at(0, 0), at(45, 0)}, 20);
        if (isRefused) drive.route.engine->AllowAnotherTry();
        drive.Follow({at(45, 0), at(60, 0), at(60, 100), at(45, 100)}, 20);
        EXPECT_EQ(drive.recalculations, 1);
        EXPECT_EQ(drive.Tell().find("turn around"), std::string::npos) << drive.Tell();
        EXPECT_THAT(drive.reached, ElementsAre(0));
    }
}

// The new route is asked for and never comes. How long guidance waits before it gives advice
// without one depends on the mode: 6 s at 30 km/h are 50 m, and 21 s at 6 km/h are 35 m.
TEST_F(Guidance, AsksWhoWaitsLongForTheNextRouteToTurnAround) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,900; 0,0 400,0; 0,0 -400,0");
    const auto at = [](double north) { return vec2d(SketchedRoute::GetPlace({0, north})); };
    struct TCase {
        uint32_t mode;
        double kmh;
        int32_t seconds;
    };
    for (const TCase& one :
         {TCase{z48Api::IRoutePreferences::FirstVehicle, 30, 6}, {z48Api::IRoutePreferences::Walking, 6, 21}}) {
        GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({100, 0})});
        drive.route.choices.SetTransportMode(one.mode);
        drive.queueSeconds = INT32_MAX;
        int32_t seconds = 0;
        drive.Follow({at(-100), at(200)}, one.kmh,
                     [&] { seconds += drive.recalculations != 0 && drive.said.back().words != "turn around"; });
        EXPECT_EQ(seconds, one.seconds) << drive.Tell();
    }
}

// He has passed the turn by 150 m and does as he is told. The first words after that have to be
// about the turn itself, which is on his left now that he comes from the north.
TEST_F(Guidance, GuidesWhoTurnsAroundAtOnce) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,900; 0,0 400,0; 0,0 -400,0");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({100, 0})});
    drive.Follow({at(0, -700), at(0, 150)}, 40);
    ASSERT_EQ(drive.said.back().words, "turn around");
    const size_t before = drive.said.size();
    drive.Follow({at(0, 150), at(0, 0), at(100, 0)}, 40);
    SCOPED_TRACE(drive.Tell());
    ASSERT_GT(drive.said.size(), before);
    EXPECT_THAT(drive.said[before].words, HasSubstr("left"));
    EXPECT_THAT(drive.reached, ElementsAre(0));
}

// Unless the user wants no such advice, which leaves him to go his own way.
TEST_F(Guidance, AsksWhoWalksAgainstTheRouteToTurnAround) {
    const SketchedRoute sketch("0,0 0,600; 0,600 300,600; 0,0 -300,0; 0,0 300,0; 0,600 -300,600");
    const auto at = [](double north) { return vec2d(SketchedRoute::GetPlace({0, north})); };
    for (const bool avoids : {false, true}) {
        GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({200, 600})});
        drive.route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
        drive.route.choices.SetAvoidTurnArounds(avoids);
        // The route leads north to the corner at 0,600. He walks towards it for 150 m and then 200
        // m the other way, without leaving the road.
        drive.Follow({at(200), at(350), at(150)}, 5);
        EXPECT_GE(drive.recalculations, 1);
        EXPECT_EQ(drive.Tell().find("turn around") == std::string::npos, avoids) << drive.Tell();
    }
}

// He doesn't walk in the middle of the road, and may know another way.
TEST_F(Guidance, TellsWhoSetsOffTheWrongWayOnFoot) {
    const SketchedRoute sketch("0,0 0,1600; 0,1600 300,1600; 0,0 -300,0; 0,0 300,0; 300,0 300,1600");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({200, 1600})});
    drive.route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
    const auto countRequests = [&] {
        return std::ranges::count(drive.said, "turn around", &GuidedDrive::TSaid::words);
    };
    // He keeps 13 m beside the road and walks south, while the short way leads north: 900 + 200 =
    // 1100 m from 0,700. The way he has chosen is 700 + 300 + 1600 + 100 = 2700 m long. The first
    // 25 m are enough for one request.
    drive.Follow({at(13, 700), at(13, 675)}, 5);
    EXPECT_EQ(countRequests(), 1) << drive.Tell();
    // He goes on all the same. One more request is allowed, and then he has to be guided along his
    // own way, with its turn left.
    drive.Follow({at(13, 675), at(13, 0), at(300, 0), at(300, 200)}, 5);
    EXPECT_EQ(countRequests(), 2) << drive.Tell();
    EXPECT_THAT(drive.Tell(), HasSubstr("now left"));
}

TEST_F(Guidance, AsksNobodyToTurnAroundWhoIsThrownBackByASingleFix) {
    const SketchedRoute sketch("0,0 0,1600; 0,1600 300,1600; 0,0 -300,0");
    const auto at = [](double north) { return vec2d(SketchedRoute::GetPlace({0, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({200, 1600})});
    drive.route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
    drive.Follow({at(100), at(200)}, 6);
    // A single fix 15 m back, with the course reversed, between two stretches that go on as
    // before. One such fix is no proof that he walks back, so neither words nor a calculation may
    // follow.
    drive.Fix(at(185), 6, 180);
    drive.Follow({at(200), at(300)}, 6);
    EXPECT_EQ(drive.Tell().find("turn around"), std::string::npos) << drive.Tell();
    EXPECT_EQ(drive.recalculations, 0);
}

// Two turns: to the right at 0,0, and to the left.
class TurnsAgain : public Guidance {
protected:
    static vec2d At(double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); }

    // The first turn is at 0,0 and the second 250 m behind it, at 250,0. The roads straight on and
    // to the other side make both of them junctions.
    const SketchedRoute sketch{"0,-900 0,0; 0,0 0,400; 0,0 250,0; 250,0 250,400; 250,0 250,-400"};
    GuidedDrive drive{*sketch.files, {SketchedRoute::GetPlace({250, 300})}};
};

// In a tunnel the vehicle is thought to go on as fast as before.
TEST_F(TurnsAgain, AreToldToWhoHasNotReachedThemYet) {
    drive.Follow({At(0, -800), At(0, -150)}, 50);
    drive.hasSignal = false;
    // The 80 m take 24 s at 12 km/h. At the former 50 km/h he would have come 333 m in that time,
    // past the first turn at 150 m and close to the second at 400 m, which is why "now left" is
    // said too early.
    drive.Follow({At(0, -150), At(0, -70)}, 12);
    ASSERT_EQ(drive.said.back().words, "now left") << drive.Tell();
    const size_t before = drive.said.size();
    drive.hasSignal = true;
    drive.Follow({At(0, -70), At(0, 0)}, 40);
    ASSERT_GT(drive.said.size(), before);
    // With the signal he is back before the first turn, 70 m away from it. It has to be told
    // again, although the guidance had counted it as passed.
    EXPECT_EQ(drive.said[before].words, "now right") << drive.Tell();
}

// The fixes go to and fro over the turn four times. Without a limit it would be told with each
// return; at most two are allowed.
TEST_F(TurnsAgain, AreNotToldWheneverTheFixesJump) {
    drive.Follow({At(0, -800), At(0, -20)}, 30);
    for (int32_t i = 0; i < 4; ++i) {
        drive.Follow({At(8, 0), At(40, 0)}, 30);
        drive.Follow({At(0, -35), At(0, -8)}, 30);
    }
    EXPECT_LE(std::ranges::count(drive.said, "now right", &GuidedDrive::TSaid::words), 2) << drive.Tell();
}

// What has been told of the next one holds, and it is still told when it comes.
TEST_F(TurnsAgain, AreNotTakenForTheNextOne) {
    drive.Follow({At(0, -800), At(0, 0), At(40, 0)}, 30);
    // Begins 20 m before the turn that he has already taken, as if the fixes had jumped back, and
    // then goes on to the second one. Each announcement must still come exactly once.
    drive.Follow({At(0, -20), At(0, 0), At(250, 0), At(250, 100)}, 30);
    const auto count = [&](const char* words) {
        return std::ranges::count(drive.said, words, &GuidedDrive::TSaid::words);
    };
    EXPECT_EQ(count("now right"), 1) << drive.Tell();
    EXPECT_EQ(count("250 m left"), 1) << drive.Tell();
    EXPECT_EQ(count("now left"), 1) << drive.Tell();
}

// Also where there would be nothing to say yet.
TEST_F(TurnsAgain, AreToldWheneverTheDriverAsks) {
    // A place on the way to the turn at 0,0 and the answer that is expected there. From -750 it is
    // too far for the turn, so the answer is to follow the road; from -220 the distance is rounded
    // to 200 m.
    const std::pair<double, const char*> kQuestions[] = {
        {-750, "follow the road"}, {-500, "500 m right"}, {-220, "200 m right"}, {-150, "150 m right"}};
    double north = -880;
    for (const auto& [place, answer] : kQuestions) {
        drive.Follow({At(0, north), At(0, place)}, 50);
        north = place;
        const size_t before = drive.said.size();
        drive.core->ResetAnnouncement();
        // Another fix at the same place is needed for the answer, and it must bring exactly one
        // announcement.
        drive.Fix(At(0, place), 50, 0);
        ASSERT_EQ(drive.said.size(), before + 1) << answer;
        EXPECT_EQ(drive.said.back().words, answer);
    }
    // Falls between the questions at -500 and -220. Asking must not keep the regular announcement
    // from being made.
    EXPECT_THAT(drive.Tell(), HasSubstr("300 m right")) << "unasked";
}

// One fix lies behind both, on the road or beside it, and the next ones between them.
TEST_F(Guidance, TellsTheSecondTurnThoughTheFixesHaveJumpedOverTwo) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,400; 0,0 30,0; 30,0 400,0; 30,0 30,400");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    // At 30,25 the fix lies on the road behind both turns, at 60,25 it lies 30 m beside it.
    for (const double east : {30, 60}) {
        GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({30, 350})});
        drive.Follow({at(0, -800), at(0, -5)}, 30);
        drive.Fix(at(east, 25), 30, 0);
        // The next fixes go on from between the turns. If the jump had counted as a passage of
        // both, the one at 30,0 wouldn't be told any more.
        drive.Follow({at(3, 0), at(30, 0), at(30, 300)}, 20);
        EXPECT_THAT(drive.Tell(), HasSubstr("now left"));
    }
}

// At a red light, with a turn right behind the vehicle.
TEST_F(Guidance, ShowsTheTurnAheadThoughAFixHasJumpedBack) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,400; 0,0 30,0; 30,0 400,0; 30,0 30,400");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({30, 350})});
    drive.Follow({at(0, -800), at(0, 0), at(20, 0)}, 30);
    // He stands 20 m behind the first turn and 10 m before the second.
    for (int32_t i = 0; i < 3; ++i) drive.Fix(at(20, 0), 0, 90);
    ASSERT_EQ(drive.GetInfo().next.kind, EManoeuvre::TurnLeft);
    // Thirty metres before the first turn, for one fix. The panel has to show the turn left once
    // he is back, and not the one that he has made.
    drive.Fix(at(0, -30), 0, 90);
    drive.Fix(at(20, 0), 0, 90);
    EXPECT_EQ(drive.GetInfo().next.kind, EManoeuvre::TurnLeft);
}

// The road ends in a bend of five metres, so that its last but one stretch doesn't touch the next road.
TEST_F(Guidance, ArrivesRoundTheCorner) {
    const SketchedRoute sketch("-140,-180 -37,-57 5,-13 10,-13; 10,-13 0,0; 22,-37 10,-13");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({0, 0})});
    drive.Follow({at(-140, -180), at(-37, -57)}, 45);
    drive.Follow({at(-37, -57), at(5, -13)}, 30);
    // He slows down from 25 to 16 km/h and then stands. The fixes lie on the short last road from
    // 10,-13 to 0,0, and their course is about its direction.
    drive.Fix(at(7, -9), 25, 324);
    drive.Fix(at(3, -4), 16, 324);
    for (int32_t i = 0; i < 5; ++i) drive.Fix(at(0, 0), 0, 324);
    SCOPED_TRACE(drive.Tell());
    EXPECT_EQ(drive.said.back().words, "you have arrived");
}

// What lies behind him is no part of the way.
TEST_F(Guidance, GuidesOnWhoComesBackToTheRoute) {
    const SketchedRoute sketch("0,0 0,9000; 0,9000 0,9300; 0,9300 0,20000; 0,9000 150,9000 150,9300 0,9300");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({0, 19000})});
    drive.Follow({at(0, 100), at(0, 9000)}, 60);
    drive.route.engine->RefuseAnotherTry();  // no other one can be calculated
    // He leaves the route at 0,9000 and comes back to it 300 m further on, round a block. The old
    // route has to serve for the rest, so that the stretch he has missed is neither asked for nor
    // looked for again.
    drive.Follow({at(0, 9000), at(150, 9000), at(150, 9300), at(0, 9300), at(0, 10000)}, 60);
    EXPECT_EQ(drive.Tell().find("turn around"), std::string::npos) << drive.Tell();
    EXPECT_EQ(drive.recalculations, 0);
    EXPECT_TRUE(drive.core->IsOnRoute());
}

// Two cases: in the first there is no way from the start, so nothing but that is said. In the
// second guidance is under way when the roads are cut off, and he is asked to turn around before
// it gives up.
TEST_F(Guidance, GivesUpWhereNoRoadLeadsToTheDestination) {
    GuidedDrive cut({kOldTown});
    cut.isCutOff = true;
    cut.Follow(cut.Plan({kStationStreet, kHill}), 50);
    EXPECT_THAT(cut.said, ElementsAre(Field(&GuidedDrive::TSaid::words, "no route please wait")));
    EXPECT_THAT(cut.reached, ElementsAre(INavigationEng::kNoRoute));

    // On the way it first asks to turn around.
    GuidedDrive drive({kVillage});
    const std::vector<vec2d> line = drive.Plan({kStationStreet, kHill});
    // Half of the line, so that the destination isn't reached before the roads are cut off.
    drive.Follow({line.begin(), line.begin() + line.size() / 2}, 50);
    EXPECT_THAT(drive.reached, IsEmpty());
    const size_t before = drive.said.size();
    drive.isCutOff = true;
    // A line somewhere else in the town, which takes him off the route. The search for another one
    // then finds nothing.
    drive.Follow(drive.Plan({kOldTown, kIndustry}), 50);
    ASSERT_GT(drive.said.size(), before + 1);
    EXPECT_EQ("turn around", drive.said[before].words);
    EXPECT_EQ("no route please wait", drive.said.back().words);
    EXPECT_THAT(drive.reached, ElementsAre(INavigationEng::kNoRoute));
}

// A one-way street that leads nowhere, as some car parks have it.
TEST_F(Guidance, LetsWhoIsParkedWhereNoRoadLeadsOnRest) {
    SketchedRoute sketch("0,-900 0,0; 0,0 0,900; 0,0 400,0; 10,-400 90,-400");
    // The route of the sketch isn't needed, only its files.
    sketch.route.reset();
    const auto at = [](double x, double y) { return SketchedRoute::GetPlace({x, y}); };
    GuidedDrive drive(*sketch.files, {at(300, 0)});
    // The road of the car park begins 10 m beside the street, and no road joins the two. The first
    // line goes along it and the second along the street to the destination.
    const auto park = drive.PlanOnMap({at(80, -400), at(12, -400)}), way = drive.PlanOnMap({at(0, -400), at(300, 0)});
    // A hundred fixes at rest. As no route leads out of there, each further search would fail like
    // the first, so at most two may be made.
    for (int32_t second = 0; second < 100; ++second) drive.Fix(park.front(), 0, 0);
    EXPECT_LE(drive.recalculations, 2);
    drive.Follow(park, 20);
    drive.Follow(way, 30);
    // One entry in all: there must be no end without a route besides the arrival.
    EXPECT_EQ(drive.reached.size(), 1u) << drive.Tell();
}

// The side road is one-way and ends at 300,0, so from inside it no route can be found. He comes
// back against its direction, and guidance must still be there to take him to the destination.
TEST_F(Guidance, GuidesOnWhoComesBackFromWhereNoRoadLeadsOn) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,900; 0,0 300,0 oneway");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({0, 800})});
    drive.Follow({at(0, -700), at(0, 0), at(280, 0), at(0, 0), at(0, 800)}, 40);
    SCOPED_TRACE(drive.Tell());
    EXPECT_EQ(drive.Tell().find("no route"), std::string::npos);
    EXPECT_THAT(drive.reached, ElementsAre(0));
}

// Who is in a call, or has muted the voice, can't be asked to turn around first.
TEST_F(Guidance, LooksForAnotherWayAlsoForWhoHearsNothing) {
    constexpr int32_t kSecondsWithoutWay = 35;
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,3000; 0,0 400,0; 0,3000 400,3000 400,0");
    const auto at = [](double north) { return vec2d(SketchedRoute::GetPlace({0, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({300, 0})});
    drive.Follow({at(-800), at(0)}, 50);
    // The voice is busy and no way can be found, both from the moment he passes the turn.
    drive.prompt.isBusy = drive.isCutOff = true;
    int32_t seconds = 0;
    // The roads are open again from the 35th fix on, some 490 m behind the turn. As he has 1500 m
    // to go, there is time enough for another search, which mustn't wait for a request that can't
    // be spoken.
    drive.Follow({at(0), at(1500)}, 50, [&] { drive.isCutOff = ++seconds < kSecondsWithoutWay; });
    EXPECT_TRUE(drive.core->IsOnRoute()) << drive.Tell();
}

// Beside the next stop each of them would lead back.
TEST_F(Guidance, AsksForNoRouteWithEachFixOnTheWrongWay) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,900; 0,0 400,0");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    for (const bool hearsNothing : {false, true}) {
        GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({60, 0})});
        drive.Follow({at(0, -700), at(0, 0)}, 40);
        drive.prompt.isBusy = hearsNothing;
        // The 350 m take 84 s at 15 km/h. At most six routes may be asked for in that time,
        // whether he hears the advice or not.
        drive.Follow({at(0, 0), at(0, 350)}, 15);
        EXPECT_LE(drive.recalculations, 6) << drive.Tell();
    }
}

TEST_F(Guidance, AsksForNoOtherRouteWhileSomebodyRests) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,900");
    const auto at = [](double north) { return vec2d(SketchedRoute::GetPlace({0, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({0, -500})});
    drive.route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
    drive.Follow({at(-50), at(-10)}, 5);
    // Walking away from the destination has cost one calculation. The exchange sets the count to
    // 0, so that below only those made at rest are counted.
    EXPECT_EQ(std::exchange(drive.recalculations, 0), 1);
    for (int32_t i = 0; i < 120; ++i) drive.Fix(at(-10), 0, 0);
    EXPECT_LE(drive.recalculations, 1) << drive.Tell();
}

// In a large car park, for a minute.
TEST_F(Guidance, AsksSeldomForAnotherRouteWhileSomebodyIsParked) {
    const SketchedRoute sketch("0,-900 0,0; 0,0 0,900; 0,0 400,0; 400,0 400,900; 0,900 400,900; 400,900 900,900");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    for (const int32_t seconds : {1, 5}) {
        GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({0, -800})});
        drive.fixSeconds = seconds;
        // Three times as many calls as there are seconds between fixes, so that the start is known
        // also where a fix comes only every five seconds.
        for (int32_t i = 0; i < 3 * seconds; ++i) drive.Fix(at(0, 300), 0, 0);
        drive.Follow({at(0, 300), at(0, 400)}, 30);
        drive.recalculations = 0;
        // The place is 200 m from the roads on either side and farther from the others, so no
        // route begins near it. In 60 calls at most seven searches are allowed.
        for (int32_t i = 0; i < 60; ++i) drive.Fix(at(200, 300), 0, 0);
        EXPECT_LE(drive.recalculations, 7) << drive.Tell();
    }
}

TEST_F(Guidance, KnowsTheSpeedLimitWhereThereIsARoad) {
    const SketchedRoute sketch("0,0 0,800; 0,800 400,800; 8,0 8,700 path; 0,0 8,0 path; 400,800 2400,800 ferry");
    GuidedDrive drive(*sketch.files, {});
    // Drives along a line of the sketch and returns the limit that holds at its end.
    const auto follow = [&](const std::vector<vec2d>& line) {
        std::vector<vec2d> places;
        for (const vec2d& place : line) places.push_back(vec2d(SketchedRoute::GetPlace(place)));
        drive.Follow(places, 50);
        return drive.core->GetSpeedLimit();
    };
    // The line lies 3 m from the footpath and 5 m from the road. The path is nearer, but has no
    // limit to show, so the road has to be the one that counts.
    EXPECT_EQ(follow({{5, 100}, {5, 600}}), 50) << "beside a footpath";
    EXPECT_EQ(follow({{5, 600}, {-500, 600}}), std::nullopt) << "in the fields";
    EXPECT_EQ(follow({{100, 800}, {390, 800}}), 50);
    // A ferry is a link like the others, but nobody drives on it.
    EXPECT_EQ(follow({{390, 800}, {1500, 800}}), std::nullopt) << "on board";
}

TEST_F(Guidance, WalksWithTheUser) {
    GuidedDrive drive({kHill});
    drive.route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
    float viewDistance = 0;
    drive.Follow(drive.Plan({{550, 0}, kHill}), 5, [&] { viewDistance = drive.core->GetViewDistance(); });
    SCOPED_TRACE(drive.Tell());
    EXPECT_THAT(drive.reached, ElementsAre(0));
    EXPECT_EQ(drive.recalculations, 0);
    // Kept from the last fix of the walk. On foot the view reaches 250 m ahead.
    EXPECT_EQ(viewDistance, 250) << "less than a driver sees of his road";
}

// The road that the turn leads into has no name, nor has the one before it. The panel has to show
// the first name that comes after them on the route.
TEST_F(Guidance, NamesTheRoadBehindTheOnesWithoutAName) {
    const SketchedRoute sketch("0,-400 0,0; 0,0 0,200; 0,0 300,0; 300,0 300,-200; 300,0 300,400 name=Landstrasse");
    const std::vector places{SketchedRoute::GetPlace({0, -300}), SketchedRoute::GetPlace({300, 300})};
    GuidedDrive drive(*sketch.files, {places[1]});
    // Stops 100 m before the turn, so that this is still the one ahead.
    drive.Follow({vec2d(places[0]), vec2d(SketchedRoute::GetPlace({0, -100}))}, 20);
    EXPECT_EQ(drive.GetInfo().nextRoad.View(), u"Landstrasse");
}

// With a driver's view, such as that of someone who has left the car.
TEST_F(Guidance, ShowsWhereASlowWalkerIsButNotHowAParkedCarWanders) {
    const SketchedRoute sketch("0,-900 0,900");
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({0, 800})});
    // Without guidance there is no route that could draw the position to a road. The place is 300
    // m from the only one.
    drive.core->SetFollowingRoute(false);
    const vec2d start(SketchedRoute::GetPlace({300, 0}));
    const auto getDistance = [&](const vec2d& place) {
        return (drive.core->GetCorridorPosition() - place).GetLength();
    };
    // The fixes wander up to 29 m north, start again at 0 and do the same once more, at a speed of
    // 0. The position shown has to stay within a metre of the start.
    for (int32_t i = 0; i < 60; ++i) drive.Fix(start + vec2d(0, i % 30), 0, 0);
    EXPECT_LT(getDistance(start), 1);
    double farthest = 0;
    // Now each fix lies a metre beyond the last and has a speed of 4 km/h. This has to be taken
    // for walking, so the position may lag behind, but by less than 20 m.
    for (int32_t i = 30; i < 90; ++i) {
        const vec2d place = start + vec2d(0, i);
        drive.Fix(place, 4, 0);
        farthest = std::max(farthest, getDistance(place));
    }
    EXPECT_LT(farthest, 20);
}

// The phone lies still at one place, and only then does the compass show 90 degrees. What Fix
// returns has to be true with the phone in the hand and false without.
TEST_F(Guidance, AsksTheCompassOnlyOfAPhoneInTheHand) {
    for (const bool isInHand : {false, true}) {
        GuidedDrive drive({kVillage});
        drive.isInHand = isInHand;
        for (int32_t i = 0; i < 3; ++i) drive.Fix(vec2d(GetTownPlace(kHill)), 0, 0);
        drive.compass = 90;
        EXPECT_EQ(drive.Fix(vec2d(GetTownPlace(kHill)), 0, 0), isInHand);
    }
}

TEST_F(Guidance, TellsLanesOnlyToDrivers) {
    using enum z48Api::IRoutePreferences::ETransportMode;
    const SketchedRoute sketch("0,-200 0,0; 0,0 0,200; 0,0 200,0",
                               [](SampleRegion& region) { region.links[0].laneCount = 2; });
    // The route comes from the south, over the first link, which was given two lanes, and turns
    // right at 0,0. Only there can lanes matter.
    const std::vector places{SketchedRoute::GetPlace({0, -190}), SketchedRoute::GetPlace({100, 0})};
    for (const auto& [mode, kmh] : {std::pair{FirstVehicle, 40}, {Walking, 4}}) {
        GuidedDrive drive(*sketch.files, {places[1]});
        drive.route.choices.SetTransportMode(mode);
        drive.Follow(drive.PlanOnMap(places), kmh);
        EXPECT_EQ(drive.Tell().find("lane") != std::string::npos, mode != Walking) << drive.Tell();
    }
}

TEST_F(Guidance, ArrivesOnTheRoadLinkWhereItBegins) {
    constexpr auto kWalking = z48Api::IRoutePreferences::Walking, kDriving = z48Api::IRoutePreferences::FirstVehicle;
    struct TTrip {
        const char* what;
        std::vector<vec2d> places;
        int32_t metres;
        double kmh;
        uint32_t mode;
        std::vector<int32_t> reached;
    };
    // Each line has the places with the start first, the length of the way, and the stops that are
    // left at each arrival. From -200,0 to 0,450 it is 200 + 450 = 650 m.
    const TTrip kTrips[] = {
        {"on foot", {{0, 100}, {0, 200}}, 100, 5, kWalking, {0}},
        {"against the link", {{0, 200}, {0, 100}}, 100, 5, kWalking, {0}},
        {"by car", {{0, 100}, {0, 500}}, 400, 40, kDriving, {0}},
        {"by car, against the link", {{0, 500}, {0, 100}}, 400, 40, kDriving, {0}},
        {"past a waypoint", {{0, 100}, {0, 300}, {0, 500}}, 400, 30, kDriving, {1, 0}},
        {"past a waypoint, from another link", {{-200, 0}, {0, 200}, {0, 450}}, 650, 30, kDriving, {1, 0}},
        {"past a waypoint, on foot", {{0, 500}, {0, 400}, {0, 250}}, 250, 5, kWalking, {1, 0}},
    };
    SketchedRoute sketch("-300,0 0,0; 0,0 0,600; 0,600 300,600; 0,0 300,0; 0,600 -300,600");
    sketch.route.reset();
    for (const TTrip& trip : kTrips) {
        SCOPED_TRACE(trip.what);
        std::vector<vec2i> places;
        for (const vec2d& place : trip.places) places.push_back(SketchedRoute::GetPlace(place));
        // The first place is where the trip begins, so it is left out of the stops.
        GuidedDrive drive(*sketch.files, {places.begin() + 1, places.end()});
        drive.route.choices.SetTransportMode(trip.mode);
        int32_t longest = 0;
        drive.Follow(drive.PlanOnMap(places), trip.kmh, [&] {
            // The way that is left is longest at the start, which makes this the length of the
            // whole route. A detour round the block would show here.
            if (!drive.GetInfo().hasNoRoute) longest = std::max(longest, drive.GetInfo().toDestination.distance);
        });
        SCOPED_TRACE(drive.Tell());
        EXPECT_EQ(drive.reached, trip.reached);
        EXPECT_EQ(drive.recalculations, 0);
        EXPECT_NEAR(longest, trip.metres, 15);
    }
}

TEST_F(Guidance, HasNoWayForWhoIsThereAlready) {
    // Three fixes at rest, 10 m from the place in the old town.
    const auto stand = [](GuidedDrive& drive) {
        for (int32_t i = 0; i < 3; ++i) drive.Fix(vec2d(GetTownPlace(kOldTown + vec2d(6, -8))), 0, 0);
    };
    GuidedDrive drive({kOldTown});
    stand(drive);
    EXPECT_THAT(drive.reached, ElementsAre(0));
    EXPECT_FALSE(drive.core->IsFollowingRoute());
    EXPECT_EQ(drive.said.size(), 1u) << drive.Tell();

    // With another stop to come, being there already ends only the first part. The second is then
    // driven as usual.
    GuidedDrive tour({kOldTown, kHill});
    stand(tour);
    EXPECT_THAT(tour.reached, ElementsAre(1));
    tour.Follow(tour.Plan({kOldTown, kHill}), 40);
    EXPECT_THAT(tour.reached, ElementsAre(1, 0)) << tour.Tell();

    const SketchedRoute sketch("0,-900 0,900; 40,-900 40,900; 0,900 40,900");
    // The destination is 21 m from the road on his side and 19 m from the other one. He stands 9 m
    // from it, so he has arrived, though a route would lead round to the other road.
    GuidedDrive behind(*sketch.files, {SketchedRoute::GetPlace({21, 0})});
    behind.Fix(vec2d(SketchedRoute::GetPlace({12, 0})), 0, 0);
    EXPECT_THAT(behind.reached, ElementsAre(0)) << "he stands behind the house, nearer to another road";
}

// On the street behind the house somebody may get out, and in a rest area, but not while he drives, and never on the
// motorway itself.
TEST_F(Guidance, ArrivesOnAnotherRoadOnlyWhoCanStopThere) {
    struct TCase {
        const char* road;
        double kmh;
        bool arrives;
    };
    // The road under the vehicle, its speed, and whether it may count as arrived at the house 15 m
    // beside it. An empty name is an ordinary street.
    for (const TCase& one : {TCase{"", 50, false},
                             {"", 0, true},
                             {"motorway", 100, false},
                             {"motorway", 0, false},
                             {"motorway ramp", 0, true}}) {
        SCOPED_TRACE(std::string(one.road) + " " + std::to_string(one.kmh));
        SketchedRoute sketch("0,-900 0,900 " + std::string(one.road) +
                             "; 14,-900 14,900; 0,900 14,900; 0,900 0,2000; 0,-900 14,-900");
        sketch.route.reset();
        // The second stop lies far away, so that reaching the first isn't the end of the route.
        GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({15, 0}), SketchedRoute::GetPlace({0, 1900})});
        const vec2d place(SketchedRoute::GetPlace({0, 0}));
        drive.Fix(place, one.kmh, 0);
        EXPECT_EQ(!drive.reached.empty(), one.arrives) << drive.Tell();
    }
}

// He has driven past his turn, and the house is the nearest that the route has to offer.
TEST_F(Guidance, DoesNotArriveInTheNextStreet) {
    const SketchedRoute sketch("0,-400 0,0; 0,0 0,207; 0,0 -60,0; -60,0 -60,120; -60,0 -300,0");
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({-60, 60})});
    // The turn left at 0,0 is missed. At 0,90 he is 67 m from the house, with the next street
    // between his road and it.
    drive.Follow({at(0, -300), at(0, 0), at(0, 90)}, 25);
    for (int32_t i = 0; i < 10; ++i) drive.Fix(at(0, 90), 0, 0);
    EXPECT_THAT(drive.reached, IsEmpty()) << drive.Tell();
}

// The destination lies a little way behind, and further on round the block.
TEST_F(Guidance, LeadsOnWhoIsUnderWay) {
    SketchedRoute sketch("0,0 0,300; 0,300 300,300; 300,300 300,0; 300,0 0,0");
    sketch.route.reset();
    const vec2i destination = SketchedRoute::GetPlace({150, 0});
    GuidedDrive drive(*sketch.files, {destination});
    // Guidance is off and there are no stops while he gets under way, so that the route is asked
    // for only when he is moving north.
    drive.core->SetFollowingRoute(false);
    drive.route.SetWaypoints({});
    const auto getPlace = [](const vec2d& metres) { return vec2d(SketchedRoute::GetPlace(metres)); };
    drive.Follow({getPlace({0, 10}), getPlace({0, 100})}, 36);
    drive.route.SetWaypoints({destination});
    drive.core->SetFollowingRoute(true);
    // From 0,110 it is 110 + 150 = 260 m back and 190 + 300 + 300 + 150 = 940 m on round the
    // block. The way on is to be chosen although it is longer, and no recalculation may be needed
    // for it.
    drive.Follow({getPlace({0, 110}), getPlace({0, 300}), getPlace({200, 300})}, 36);
    EXPECT_EQ(drive.recalculations, 0) << drive.Tell();
    // At 200,300 there are 100 + 300 + 150 = 550 m left.
    EXPECT_GT(drive.GetInfo().toDestination.distance, 400);
}

TEST_F(Guidance, ShowsTheWayToTheRouteToWhoSetsOutFarFromAnyRoad) {
    SketchedRoute sketch("0,0 0,1000");
    sketch.route.reset();
    const auto at = [](double east, double north) { return vec2d(SketchedRoute::GetPlace({east, north})); };
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({0, 900})});
    // A reference, so the checks below see the state after each part of the drive.
    const TNavInfo& info = drive.GetInfo();
    drive.Follow({at(-200, 100), at(-150, 100)}, 10);
    // The route begins where the road is nearest, at 0,100, so 800 m are left to 0,900. The 150 m
    // of open ground before it are shown apart, as the way to the start.
    EXPECT_NEAR(info.toDestination.distance, 800, 10);
    EXPECT_EQ(info.toWaypoint.distance, info.toDestination.distance);
    EXPECT_EQ(info.following.kind, EManoeuvre::Start);
    EXPECT_NEAR(info.following.distance, 150, 10);
    EXPECT_NEAR(info.bearingToStart, -90, 5) << "where the compass points, too";

    // He reaches the road and drives on. The distance must not grow while the way to the start is
    // being left behind; ten metres are allowed for rounding.
    drive.Follow({at(-150, 100), at(0, 100), at(0, 400)}, 30, [&] { EXPECT_LT(info.toDestination.distance, 810); });
    EXPECT_THAT(drive.said, ElementsAre(Field(&GuidedDrive::TSaid::words, "route found"),
                                        Field(&GuidedDrive::TSaid::words, "follow the road")));
    // He leaves the road at 0,400, so 900 - 400 = 500 m remain. The panel may not go back to
    // showing a way to the start.
    drive.Follow({at(0, 400), at(300, 400)}, 30);
    EXPECT_NEAR(info.toDestination.distance, 500, 10) << "what is left, while he is away from the road";
    EXPECT_NE(info.following.kind, EManoeuvre::Start);
}

TEST_F(Guidance, ShowsTheRoadsThatItMatchesWith) {
    SketchedRoute sketch("0,0 0,300; 0,0 300,0");
    sketch.route.reset();
    GuidedDrive drive(*sketch.files, {SketchedRoute::GetPlace({300, 0})});
    // Twenty metres before the corner both roads are near enough to be candidates.
    drive.Follow({vec2d(SketchedRoute::GetPlace({0, 60})), vec2d(SketchedRoute::GetPlace({0, 20}))}, 20);
    const CMatchLinkView view = drive.core->GetMatchLinkView();
    ASSERT_GT(view.links.size(), 1u);
    // As an unsigned number an index of -1 would be huge, so this also fails where no link was
    // chosen.
    ASSERT_LT(static_cast<size_t>(view.best), view.links.size());
    // The best of the view has to be the very object that is matched, not one that merely looks
    // the same.
    EXPECT_EQ(&view.links[static_cast<size_t>(view.best)], drive.core->GetMatchedLink());
    drive.core->Reset(false);
    EXPECT_TRUE(drive.core->GetMatchLinkView().links.empty());
}

// What a fix needs was taken before, but for the texts of another turn or street.
TEST_F(Guidance, AllocatesNothingForAFix) {
    GuidedDrive drive({kVillage});
    int32_t fixes = 0, quiet = 0;
    std::optional<HeapRequests> requests;
    // A new count begins with each fix, and the other function reads it when the fix is done.
    drive.onFix = [&] { requests.emplace(); };
    drive.Follow(drive.Plan({kStationStreet, kVillage}), 50, [&] {
        ++fixes;
        quiet += requests->GetCount() == 0;
    });
    // One fix in ten may allocate, for such new texts: of 200 fixes more than 180 have to do
    // without.
    EXPECT_GT(quiet, fixes * 9 / 10) << fixes;
}

}  // namespace
