#include "Engine/Managers/Scene/SceneTraffic.h"

#include <gmock/gmock.h>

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

}  // namespace
