#include "Engine/Managers/Scene/SceneTraffic.h"

#include <gmock/gmock.h>

#include "Engine/Api/MapPreferences2.h"
#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"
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
    const std::vector<uint32_t> before = town.surface.Read();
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

}  // namespace
