/*
 * Starts and stops zooms, moves, camera motions and drags on a test map and checks that none
 * outlasts its end or reaches another view. Gestures advance with the frames that Tick and Settle
 * run, so what is asserted before them is the state that the calls alone leave behind.
 */
#include "Engine/Managers/Scene/ViewGestures.h"

#include <gtest/gtest.h>

#include "tests/support/Engine/TestMap.h"

namespace {

using EZoomMotion = z48Api::IMapService::EZoomMotion;

TEST(ViewGestures, ATapBetweenTwoFramesStillTakesAStep) {
    TestMap map;
    map->StartZoom(EZoomMotion::In);
    map->StopZoom();
    // No frame has run since the start, so the stop leaves the zoom going until it has raised the
    // level by one.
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

TEST(ViewGestures, AButtonThatIsHeldWhileTheMapBecomesTheGlobeOrBackCanBeLetGo) {
    constexpr int32_t kGlobe = 0, kTiltDown = 1, kTurnLeft = 2;
    TestMap map;
    map.GetPreferences().Set3DMode(true, false, nullptr);
    for (const int32_t motion : {kTiltDown, kTurnLeft}) {
        for (const auto& [from, to] : {std::pair{TestMap::kTownLevel, kGlobe}, {kGlobe, TestMap::kTownLevel}}) {
            map.ShowTown(from);
            map->StartCameraMove(motion);
            map.Tick(3);
            // Of the four cases only tilting on the globe starts nothing. Either state counts as
            // motion, so the check holds whichever of the two a turn uses.
            EXPECT_EQ(map->IsCameraMoving() || map->IsMoving(), from != kGlobe || motion == kTurnLeft);
            // Changes to or from the globe while the button is held; the stop that follows must
            // end the motion on the other side of the change.
            map->SetZoomLevel(to, false);
            map.Tick(3);
            map->StopCameraMove();
            map.Tick(3);
            EXPECT_FALSE(map->IsCameraMoving() || map->IsMoving()) << motion << " from level " << from;
            map->StopMove();
        }
    }
}

TEST(ViewGestures, AButtonThatTheAnimatedGlobeHasIgnoredKeepsNoLaterTiltGoing) {
    constexpr int32_t kGlobe = 0, kTiltDown = 1, kTurnLeft = 2;
    TestMap map;
    map.GetPreferences().Set3DMode(true, false, nullptr);
    map.ShowTown(kGlobe);
    map->SetZoomLevel(kGlobe + 5, true);
    ASSERT_TRUE(map->IsAnimating());
    // Pressed and let go during the animation; if a trace of either remained, the tilt further
    // down could run on after its own stop.
    map->StartCameraMove(kTurnLeft);
    map->StopCameraMove();
    map.Settle();
    map.ShowTown();
    map->StartCameraMove(kTiltDown);
    map.Tick(3);
    EXPECT_TRUE(map->IsCameraMoving());
    map->StopCameraMove();
    map.Tick(3);
    EXPECT_FALSE(map->IsCameraMoving());
}

TEST(ViewGestures, AThrowPushesOnlyTheMapThatWasDragged) {
    TestMap first;
    TestMap second(first.phone, 320, 240, &first);
    for (TestMap* map : {&first, &second}) (*map)->StartPanning(true);
    first->Pan(12, 0);
    second->StopPanning();
    // Both views began panning, but the second was given no Pan, so its stop has nothing to throw.
    EXPECT_FALSE(second->IsAnimating());
    first->StopPanning();
    EXPECT_TRUE(first->IsAnimating());
}

}  // namespace
