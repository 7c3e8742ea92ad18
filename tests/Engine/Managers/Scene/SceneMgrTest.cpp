#include "Engine/Managers/Scene/SceneMgr.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "tests/support/Engine/TestMap.h"

namespace {

using EZoomMotion = z48Api::IMapService::EZoomMotion;

TEST(SceneActions, ATapBetweenTwoFramesStillTakesAStep) {
    TestMap map;
    map->StartZoom(EZoomMotion::In);
    map->StopZoom();
    EXPECT_TRUE(map->IsZooming());
    map.Tick(2);
    EXPECT_FALSE(map->IsZooming());
    EXPECT_EQ(map->GetZoomLevel(), TestMap::kTownLevel + 1);
}

TEST(SceneActions, OneEndsTheOtherAndAZoomEndsAtItsLimit) {
    TestMap map;
    map->StartMove(0);
    map.Tick(3);
    map->StartZoom(EZoomMotion::Out);
    EXPECT_FALSE(map->IsMoving());
    map->StartZoom(EZoomMotion::In);
    map.Settle();
    EXPECT_EQ(map->GetZoomLevel(), map->GetMaxZoomLevel());
    map->StartZoom(EZoomMotion::In);
    EXPECT_FALSE(map->IsZooming());
}

TEST(SceneActions, AButtonThatIsLetGoDuringAnAnimationDoesNotStick) {
    TestMap map;
    map->StartMove(0);
    map.Tick(3);
    map->SetZoomLevel(TestMap::kTownLevel - 5, true);
    ASSERT_TRUE(map->IsAnimating());
    map->StopMove();
    map.Settle();
    EXPECT_FALSE(map->IsMoving());
}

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
