/*
 * Reports traffic messages on links of a driven route and checks what follows from them: the
 * picture, the next route, the instructions and the landmark store. The longest link of a first
 * drive is the one reported, so a drive comes before the report, and another follows where the
 * route itself is examined.
 */
#include "Engine/Managers/Scene/SceneTraffic.h"

#include <gmock/gmock.h>

#include "Engine/Api/MapPreferences2.h"
#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "tests/support/Engine/TownTraffic.h"

namespace {

using testing::Contains;
using testing::Not;

TEST(SceneTraffic, AClosureShowsOnTheMapAndIsDrivenRound) {
    TownTraffic town;
    town.Drive();
    const std::vector<TLinkRef> direct = town.GetLinks();
    const TLinkRef closed = town.GetLongestLink();
    town.LookAt(closed);
    // Taken after the map has moved to the link, so that the move itself does not count as a
    // change.
    const std::vector<uint32_t> before = town.surface.Read();
    // The second argument decides here: with 0 the next drive leaves the link out, with 60, as in
    // the jam below, the route still uses it.
    town.Report({closed}, 0, u"Gesperrt");
    EXPECT_GT(town.CountChangedPixels(before), 100);

    town.Drive();
    EXPECT_THAT(town.GetLinks(), Not(Contains(closed)));
    TownTraffic::GetTraffic().ClearTmcData();
    town.Drive();
    EXPECT_EQ(town.GetLinks(), direct);
    EXPECT_LT(town.CountChangedPixels(before), 20);
}

TEST(SceneTraffic, AJamIsToldWithTheTurnBeforeIt) {
    TownTraffic town;
    town.Drive();
    const TLinkRef slow = town.GetLongestLink();
    town.Report({slow}, 60, u"Stockend");
    town.Drive();
    ASSERT_THAT(town.GetLinks(), Contains(slow)) << "it is not worth a detour";
    const z48ApiImpl::CRouteImpl& route = town.routing.GetRoute();
    z48ApiImpl::CRouteInstructionImpl turn({route.GetService(), route.GetRouteId()}, 0);
    // One instruction object is rebound from segment to segment until it has an event. The segment
    // count ends the search if there is none, and the assertion below then fails before the
    // details are read.
    for (int32_t i = 1; !turn.HasTrafficEvent() && i < std::ssize(town.GetEngine().GetPathSegments()); ++i) {
        turn.Bind(turn.GetRoute(), i);
    }
    ASSERT_TRUE(turn.HasTrafficEvent());
    EXPECT_GT(turn.GetTrafficLength(), 50);
    EXPECT_GT(turn.GetTrafficDelay(), 0);
    EXPECT_GE(turn.GetDistanceToTraffic(), 0);
    EXPECT_EQ(turn.GetTrafficColour(),
              town->GetExtension<z48Api::IMapPreferences2>()->GetRoadBlockColor(turn.GetTrafficLevel()));
    EXPECT_TRUE(turn.GetTrafficCoordinates().IsValid());
    EXPECT_EQ(turn.GetTrafficLandmark().GetIcon().GetId(), turn.GetTrafficIcon().GetId());
}

TEST(SceneTraffic, MessagesAreLandmarksInAStoreOfTheirOwn) {
    TownTraffic town;
    town.Drive();
    town.Report({town.GetLongestLink()}, 60, u"Stockend");
    z48Api::ILandmarkStoreManager& stores = town.GetStores();
    z48Api::ILandmarkStore* const events = stores.GetLandmarkStore(stores.GetTrafficStoreId());
    ASSERT_TRUE(events);
    constexpr int32_t kJam = 2, kFirst = 0, kFirstOfUser = 1 << 24;
    // -1 counts across categories. One message gives 1 there, 1 under kJam and 0 under its
    // neighbour; the count starts at -1 so that an unset result is not taken for 0.
    for (const auto& [category, expected] : {std::pair{-1, 1}, {kJam, 1}, {kJam + 1, 0}}) {
        int32_t count = -1;
        EXPECT_EQ(events->GetCount(count, category), z48Api::KNoError);
        EXPECT_EQ(count, expected) << category;
    }
    z48ApiImpl::CLandmarkImpl place;
    EXPECT_EQ(events->GetLandmark(place, kFirst + 1), z48Api::KNotFound);
    EXPECT_EQ(events->GetLandmark(place, kFirst), z48Api::KNoError);
    EXPECT_EQ(z48PAString(place.GetName().Text()), "Stockend");
    z48ApiImpl::CLandmarkCategoryList kinds;
    EXPECT_EQ(events->GetCategories(kinds, kFirstOfUser), z48Api::KNotFound);
    EXPECT_EQ(events->GetCategories(kinds, kFirst), z48Api::KNoError);
    z48ApiImpl::CLandmarkCategoryImpl jam;
    EXPECT_EQ(events->GetCategory(jam, kJam), z48Api::KNoError);
    EXPECT_EQ(kinds.Get(0)->GetId(), kJam);
    EXPECT_EQ(z48PAString(jam.GetName().Text()), "Traffic categ 2");
    EXPECT_EQ(events->MakePublic(), z48Api::KNoError) << "it is";
    stores.ReleaseLandmarkStore(events);
}

}  // namespace
