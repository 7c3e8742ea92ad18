#include "Engine/Managers/Scene/ViewGestures.h"

#include <gtest/gtest.h>

#include "tests/support/Engine/TestMap.h"

namespace {

using EZoomMotion = z48Api::IMapService::EZoomMotion;

TEST(ViewGestures, ATapBetweenTwoFramesStillTakesAStep) {
    TestMap map;
    map->StartZoom(EZoomMotion::In);
    map->StopZoom();
    EXPECT_TRUE(map->IsZooming());
    map.Tick(2);
    EXPECT_FALSE(map->IsZooming());
    EXPECT_EQ(map->GetZoomLevel(), TestMap::kTownLevel + 1);
}

TEST(ViewGestures, OneEndsTheOtherAndAZoomEndsAtItsLimit) {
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

TEST(ViewGestures, AButtonThatIsLetGoDuringAnAnimationDoesNotStick) {
    TestMap map;
    map->StartMove(0);
    map.Tick(3);
    map->SetZoomLevel(TestMap::kTownLevel - 5, true);
    ASSERT_TRUE(map->IsAnimating());
    map->StopMove();
    map.Settle();
    EXPECT_FALSE(map->IsMoving());
}

TEST(ViewGestures, AThrowPushesOnlyTheMapThatWasDragged) {
    TestMap first;
    TestMap second(first.phone, 320, 240, &first);
    for (TestMap* map : {&first, &second}) (*map)->StartPanning(true);
    first->Pan(12, 0);
    second->StopPanning();
    EXPECT_FALSE(second->IsAnimating());
    first->StopPanning();
    EXPECT_TRUE(first->IsAnimating());
}

}  // namespace
