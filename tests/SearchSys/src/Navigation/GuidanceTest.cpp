// Whole drives with guidance: what is said and shown on the way, and when another route is asked for.
#include <gmock/gmock.h>

#include "tests/SearchSys/src/Navigation/GuidedDrive.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {

using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using testing::IsEmpty;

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
            if (turns.empty()) turns = GetTurns(*drive.route.engine);
            if (drive.GetInfo().hasNoRoute) return;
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
            EXPECT_LE(said.metres, 90 + kmh / 3.6 * 6) << said.words;
        }
    }
}

TEST_F(Guidance, FindsAnotherWayAfterAWrongTurn) {
    GuidedDrive drive({kOldTown});
    drive.Follow(drive.Plan({kMotorway, kIndustry, kOldTown}), 60);
    SCOPED_TRACE(drive.Tell());
    EXPECT_GE(drive.recalculations, 1);
    EXPECT_LE(drive.recalculations, 3);
    EXPECT_THAT(drive.reached, ElementsAre(0));
}

// A new route that is much longer than the old one is doubted, but not for ever.
TEST_F(Guidance, GuidesOnWhenTheNextWayIsLong) {
    GuidedDrive drive({kOldTown});
    int32_t silent = 0, longest = 0;
    drive.Follow(drive.Plan({kHill, {-5000, 180}}), 30, [&] {
        const bool isBesideRoute = drive.core->GetPathLink() == INT32_MAX;
        silent = isBesideRoute || drive.core->IsOnRoute() ? 0 : silent + 1;
        longest = std::max(longest, silent);
    });
    SCOPED_TRACE(drive.Tell());
    EXPECT_GE(drive.recalculations, 1);
    EXPECT_LE(longest, 30) << "seconds on a route without guidance";
}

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
        const HeapRefusal refusal(1);
        EXPECT_FALSE(drive.core->Init({}));
    }
    // There is no road any more that the vehicle could be put on.
    const vec2d place = line.back() + vec2d(15, 15);
    for (int32_t i = 0; i < 3; ++i) drive.Fix(place, 50, 0);
    EXPECT_NEAR((drive.core->GetCorridorPosition() - place).GetLength(), 0, 0.01);
}

TEST_F(Guidance, PassesWaypoints) {
    GuidedDrive drive({kHill, kVillage});
    const std::vector<vec2d> line = drive.Plan({kStationStreet, kHill, kVillage});
    drive.Follow(line, 50);
    drive.Fix(line.back(), 50, 0);
    SCOPED_TRACE(drive.Tell());
    EXPECT_THAT(drive.reached, ElementsAre(1, 0));
    EXPECT_EQ(drive.recalculations, 0);
    EXPECT_EQ(drive.GetInfo().toWaypoint.distance, 0) << "what is told ends with the route";
    const auto passed = std::ranges::find(drive.said, "waypoint reached", &GuidedDrive::TSaid::words);
    ASSERT_NE(passed, drive.said.end());
    EXPECT_GE(std::count_if(passed, drive.said.end(), [](const auto& said) { return said.words.starts_with("now"); }),
              2);
}

TEST_F(Guidance, FollowsWhoTurnsBack) {
    GuidedDrive drive({kVillage});
    std::vector<vec2d> line = drive.Plan({kStationStreet, kHill});
    line.resize(line.size() / 2);
    drive.Follow(line, 50);
    const size_t before = drive.said.size();
    std::ranges::reverse(line);
    drive.Follow(line, 50);
    SCOPED_TRACE(drive.Tell());
    EXPECT_GE(drive.recalculations, 1);
    EXPECT_GT(drive.said.size(), before);
    EXPECT_TRUE(drive.core->IsOnRoute());
}

TEST_F(Guidance, GivesUpWhereNoRoadLeadsToTheDestination) {
    GuidedDrive cut({kOldTown});
    cut.isCutOff = true;
    cut.Follow(cut.Plan({kStationStreet, kHill}), 50);
    EXPECT_THAT(cut.said, ElementsAre(Field(&GuidedDrive::TSaid::words, "no route please wait")));
    EXPECT_THAT(cut.reached, ElementsAre(INavigationEng::kNoRoute));

    // On the way it first asks to turn around.
    GuidedDrive drive({kVillage});
    const std::vector<vec2d> line = drive.Plan({kStationStreet, kHill});
    drive.Follow({line.begin(), line.begin() + line.size() / 2}, 50);
    EXPECT_THAT(drive.reached, IsEmpty());
    const size_t before = drive.said.size();
    drive.isCutOff = true;
    drive.Follow(drive.Plan({kOldTown, kIndustry}), 50);
    ASSERT_GT(drive.said.size(), before + 1);
    EXPECT_EQ("turn around", drive.said[before].words);
    EXPECT_EQ("no route please wait", drive.said.back().words);
    EXPECT_THAT(drive.reached, ElementsAre(INavigationEng::kNoRoute));
}

TEST_F(Guidance, WalksWithTheUser) {
    GuidedDrive drive({kHill});
    drive.route.choices.SetTransportMode(z48Api::IRoutePreferences::Walking);
    drive.Follow(drive.Plan({{550, 0}, kHill}), 5);
    SCOPED_TRACE(drive.Tell());
    EXPECT_THAT(drive.reached, ElementsAre(0));
    EXPECT_EQ(drive.recalculations, 0);
}

// What a fix needs was taken before, but for the texts of another turn or street.
TEST_F(Guidance, AllocatesNothingForAFix) {
    GuidedDrive drive({kVillage});
    int32_t fixes = 0, quiet = 0;
    std::optional<HeapRequests> requests;
    drive.onFix = [&] { requests.emplace(); };
    drive.Follow(drive.Plan({kStationStreet, kVillage}), 50, [&] {
        ++fixes;
        quiet += requests->GetCount() == 0;
    });
    EXPECT_GT(quiet, fixes * 9 / 10) << fixes;
}

}  // namespace
