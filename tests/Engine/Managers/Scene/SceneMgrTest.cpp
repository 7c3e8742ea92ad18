/*
 * Closes the current map while two views on one phone show it, then expects both pictures to
 * change and each view to draw the same town again once it is shown anew.
 */
#include "Engine/Managers/Scene/SceneMgr.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "tests/support/Engine/TestMap.h"

namespace {

TEST(SceneViews, OutliveTheMapThatIsClosedUnderThem) {
    TestMap first;
    TestMap second(first.phone, 320, 240, &first);
    const std::vector<uint32_t> town = second.surface.Read();
    CSceneMgr& scene = *z48GetSceneMgr();

    scene.GetMaps().GetOpenMaps().CloseMap(scene.GetCurrentMap()->GetMapId());
    EXPECT_FALSE(scene.GetCurrentMap());
    first.Settle();
    for (TestMap* map : {&first, &second}) {
        EXPECT_FALSE(map->surface.Read() == town);
        map->ShowTown();
        EXPECT_TRUE(map->surface.Read() == town);
    }
}

}  // namespace
