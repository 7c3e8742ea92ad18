// Moving the view of a running map: levels, angles, fingers, buttons, the cursor, and the ways between pixels and
// places.
#include <gtest/gtest.h>

#include <fstream>

#include "Engine/Api/MapPreferences2.h"
#include "Engine/ApiImpl/Values/ByteBufferImpl.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "tests/support/Engine/TestMap.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// Drives the view of a running map and checks it by matching places with pixels. A test notes
// which place lies under a pixel, makes a move, and then asks Shows whether that place lies under
// the pixel where the move should have put it. Moves that take time are followed by Settle before
// their result is read; the others are checked at once. ForEachPose repeats a check in three poses
// and sets the whole view anew for each, so a check may leave the view changed.
CByteBufferImpl MakeState(std::string_view text) {
    CByteBufferImpl state;
    state.Assign(reinterpret_cast<const uint8_t*>(text.data()), static_cast<uint32_t>(text.size()));
    return state;
}

// North up, turned, and turned and tilted: the view is set, then the check is run.
template <class Check>
void ForEachPose(TestMap& map, Check check) {
    // A pitch of 90 leaves the map flat; only the third pose, with 50, puts it into 3D mode.
    for (const auto& [heading, pitch] : {std::pair{0.0, 90.0}, {130.0, 90.0}, {300.0, 50.0}}) {
        SCOPED_TRACE(testing::Message() << "heading " << heading << ", pitch " << pitch);
        // Heading and pitch go in by address and point into the list of the loop, which lives
        // until the loop ends.
        map->CenterOnCoordinatesOriented(TestMap::GetTown(), &heading, &pitch, TestMap::kTownLevel, map.GetCentre(), {},
                                         nullptr);
        check();
    }
}

TEST(MapView, ZoomsThroughAllLevelsAroundTheSamePlace) {
    TestMap map;
    // Starting from zero makes the first pass check that the span is positive, which means that
    // north is up.
    double lastSpan = 0;
    for (int32_t level = map->GetMaxZoomLevel(); level >= 0; --level) {
        map->SetZoomLevel(level, false);
        // A frame is drawn only at every eighth level, so the level changes are checked both right
        // after a frame and with several of them since the last one.
        if (level % 8 == 0) map.Tick();
        ASSERT_EQ(map->GetZoomLevel(), level);
        EXPECT_TRUE(map.Shows(TestMap::GetTown(), map.GetCentre())) << level;
        // Rows 110 and 130 lie ten pixels on either side of the middle row. A lower level shows
        // more of the world, so the latitude between them has to grow with each step down.
        const double span = map.GetPlace({160, 110}).GetLatitude() - map.GetPlace({160, 130}).GetLatitude();
        EXPECT_GT(span, lastSpan) << level;
        lastSpan = span;
    }
    map->SetZoomLevel(TestMap::kTownLevel, true);
    EXPECT_TRUE(map->IsAnimating());
    map.Settle();
    EXPECT_EQ(map->GetZoomLevel(), TestMap::kTownLevel);
    EXPECT_TRUE(map.Shows(TestMap::GetTown(), map.GetCentre()));
}

TEST(MapView, IgnoresLevelsOutsideTheRange) {
    TestMap map;
    IMapPreferences2& preferences = *map->GetExtension<IMapPreferences2>();
    preferences.SetZoomRangeMin(70);
    preferences.SetZoomRangeMax(80);
    // 69 and 81 are the first levels outside 70 to 80. They are ignored, not moved to the nearest
    // limit: 81 leaves the town's level and does not become 80.
    for (const int32_t level : {-1, 69, 81, 105}) {
        map->SetZoomLevel(level, false);
        map->SetZoomLevelAt({10, 10}, level, 0);
        EXPECT_EQ(map->GetZoomLevel(), TestMap::kTownLevel) << level;
    }
    // Nothing stops the zoom but the limit. The second pass starts where the first one ended, so
    // it runs through the whole range from 80 down to 70.
    for (const auto& [motion, limit] :
         {std::pair{IMapService::EZoomMotion::In, 80}, {IMapService::EZoomMotion::Out, 70}}) {
        map->StartZoom(motion);
        EXPECT_TRUE(map->IsZooming());
        map.Settle();  // the limit ends it
        EXPECT_EQ(map->GetZoomLevel(), limit);
    }
}

TEST(MapView, ZoomsAndTurnsAroundAPixel) {
    TestMap map;
    constexpr vec2i kTouched(60, 190);
    // With a duration of 0 the change is there at once; with 200 it is animated, and the place has
    // to be under the pixel again at the end.
    for (const int32_t duration : {0, 200}) {
        ForEachPose(map, [&] {
            const CCoordinatesImpl place = map.GetPlace(kTouched);
            map->SetZoomLevelAt(kTouched, 84, duration);
            EXPECT_EQ(map->IsAnimating(), duration != 0);
            map.Settle();
            EXPECT_EQ(map->GetZoomLevel(), 84);
            EXPECT_TRUE(map.Shows(place, kTouched));
            // The heading is absolute and is brought into 0 to 359: 725 - 2 * 360 = 5, and -90 +
            // 360 = 270. Were the second added to the first, it would end at 275.
            for (const auto& [given, reached] : {std::pair{725, 5}, {-90, 270}}) {
                EXPECT_EQ(map->Rotate(kTouched, given, duration), KNoError);
                map.Settle();
                EXPECT_EQ(map->GetRotation(), reached);
                EXPECT_TRUE(map.Shows(place, kTouched));
            }
        });
    }
    // The map is 320 by 240 pixels, so 320 and 240 are the first column and row outside it.
    for (const vec2i outside : {vec2i(-1, 0), vec2i(320, 0), vec2i(0, 240)})
        EXPECT_EQ(map->Rotate(outside, 9, 0), KFailed);
}

TEST(MapView, GetsToTheNorthWhateverFollowsAtOnce) {
    TestMap map;
    for (const bool tilts : {false, true}) {
        map->Rotate(map.GetCentre(), 120, 0);
        map->Rotate(map.GetCentre(), 0, 200);
        // One frame puts the turn to the north under way, so that the next call meets it half
        // done.
        map.Tick();
        if (tilts) {
            map.GetPreferences().Set3DMode(true, true, nullptr);
        } else {
            // This animation replaces or joins the running turn, yet the map must not be left at a
            // heading between 120 and 0.
            map->CenterOnCoordinates(TestMap::GetTown(), 80, map.GetCentre(), IMapService::TAnimation::Far, nullptr);
        }
        map.Settle();
        EXPECT_EQ(map->GetRotation(), 0) << tilts;
    }
}

TEST(MapView, TiltsAndComesBack) {
    TestMap map;
    map->SetPitch(40);
    EXPECT_NEAR(map->GetPitch(), 40, 0.01);
    EXPECT_TRUE(map.GetPreferences().Get3DMode());
    EXPECT_TRUE(map.Shows(TestMap::GetTown(), map.GetCentre()));
    // Going back to 90 also ends the 3D mode that the pitch of 40 switched on.
    map->SetPitch(90);
    EXPECT_FALSE(map.GetPreferences().Get3DMode());
    EXPECT_TRUE(map.Shows(TestMap::GetTown(), map.GetCentre()));
}

// No frame lies between the steps: fingers are quicker than frames.
TEST(MapView, StaysUnderOneFinger) {
    TestMap map;
    ForEachPose(map, [&] {
        // Twenty steps of (5, 1) lead from here to (200, 170). Each begins where the one before
        // ended: the last goes from (195, 169) to (200, 170).
        const CCoordinatesImpl place = map.GetPlace({100, 150});
        map->StartPanning(false);
        EXPECT_TRUE(map.GetPreferences().IsCursorVisible());
        for (int32_t step = 0; step < 20; ++step)
            map->PanFromTo({100 + 5 * step, 150 + step}, {105 + 5 * step, 151 + step});
        map->StopPanning();
        // Panning was started with false, so no glide may follow that would carry the place away
        // from the finger.
        EXPECT_FALSE(map->IsAnimating());
        EXPECT_TRUE(map.Shows(place, {200, 170}));

        // Pan moves the picture by the given pixels, so what comes to the middle is the place that
        // lies the same way off on the opposite side: 30 to the left and 12 below.
        const CCoordinatesImpl next = map.GetPlace(map.GetCentre() - vec2i(30, -12));
        map->Pan(30, -12);
        EXPECT_TRUE(map.Shows(next, map.GetCentre()));
    });
}

TEST(MapView, GlidesOnOnlyWhenTheFingerLeavesInMotion) {
    TestMap map;
    // The two pauses lie just below and just above 100 ms; a finger that has rested longer than
    // that leaves the map where it is.
    for (const auto& [pause, glides] : {std::pair{99, true}, {101, false}}) {
        map.ShowTown();
        map->StartPanning(true);
        map->Pan(12, 0);
        map.phone.clock.AdvanceMs(pause);
        map->StopPanning();
        EXPECT_EQ(map->IsAnimating(), glides);
        map.Settle();
        const vec2i way = map.GetPixel(TestMap::GetTown()) - map.GetCentre();
        // The pan alone moves the town by 12 pixels, so more than 20 can only come from gliding.
        EXPECT_EQ(way.x > 20, glides) << way.x;
        EXPECT_NEAR(way.y, 0, 1);
    }
}

TEST(MapView, StaysUnderTwoFingers) {
    TestMap map;
    constexpr vec2i kFirst(140, 150), kSecond(180, 150);
    ForEachPose(map, [&] {
        const CCoordinatesImpl first = map.GetPlace(kFirst), second = map.GetPlace(kSecond);
        map->StartTimedRedraw();
        EXPECT_TRUE(map->IsTimedRedrawActive());
        // The fingers go from 40 pixels apart on a level line to (80, 40) apart, about 89 pixels.
        // The map has to zoom in and turn by some 27 degrees to keep both places under them.
        map->FitPoints(kFirst, kSecond, {120, 130}, {200, 170}, false);
        map->StopTimedRedraw();
        EXPECT_FALSE(map->IsZooming());
        EXPECT_TRUE(map.Shows(first, {120, 130}));
        EXPECT_TRUE(map.Shows(second, {200, 170}, 2));

        const int32_t heading = map->GetRotation(), level = map->GetZoomLevel();
        // The same way back, but with true the heading is kept. The fingers come closer together,
        // so only the level falls.
        map->FitPoints({120, 130}, {200, 170}, kFirst, kSecond, true);
        EXPECT_EQ(map->GetRotation(), heading);
        EXPECT_LT(map->GetZoomLevel(), level);
    });
}

TEST(MapView, MovesWhileAButtonIsHeld) {
    TestMap map;
    // The town moves against the view: for direction 0 it goes down the screen, so the view goes
    // up. The order of the entries is that of the direction numbers.
    const vec2i kWaysOfTheTown[] = {{0, 1}, {0, -1}, {1, 0}, {-1, 0}};
    for (int32_t direction = 0; direction < 4; ++direction) {
        map.ShowTown();
        map->StartMove(direction);
        map.Tick(5);
        EXPECT_TRUE(map->IsMoving());
        map->StopMove();
        map.Settle();
        const vec2i way = map.GetPixel(TestMap::GetTown()) - map.GetCentre();
        // The product with a unit vector is the number of pixels moved that way; a move in the
        // wrong direction gives a negative one.
        EXPECT_GT(way.Dot(kWaysOfTheTown[direction]), 20) << direction;
    }
    // The view is not reset between the two motions, so the checks below the loop see what both
    // have done together.
    for (const int32_t motion : {1, 2}) {
        map->StartCameraMove(motion);
        map.Tick(10);
        EXPECT_TRUE(map->IsCameraMoving());
        map->StopCameraMove();
        map.Settle();
    }
    EXPECT_LT(map->GetPitch(), 88);
    EXPECT_GT(map->GetRotation(), 2);
}

TEST(MapView, FindsPlacesAndPixelsHoweverTheDisplayIsTurned) {
    TestMap map;
    for (int32_t quarters = 0; quarters < 4; ++quarters) {
        ASSERT_EQ(map.GetPreferences().SetDisplayOrientation(IMapService::TSurfaceOrientation{quarters}), KNoError);
        ForEachPose(map, [&] {
            EXPECT_TRUE(map.Shows(TestMap::GetTown(), map.GetCentre())) << quarters;
            // The first and the last pixel are used in every orientation: the map stays 320 by 240
            // however the display is turned.
            for (const vec2i pixel : {vec2i(0, 0), vec2i(319, 239), vec2i(77, 200)}) {
                EXPECT_TRUE(map.Shows(map.GetPlace(pixel), pixel)) << quarters;
            }
        });
    }
}

TEST(MapView, FindsPlacesAndPixelsOnTheGlobe) {
    constexpr int32_t kGlobe = 0;
    TestMap map;
    map.Show(20, 10, kGlobe);
    const vec2i centre = map.GetCentre();
    for (const vec2i& offset : {vec2i(0, 0), vec2i(30, 0), vec2i(-25, 20)}) {
        const CCoordinatesImpl place = map.GetPlace(centre + offset);
        EXPECT_TRUE(map.Shows(place, centre + offset)) << place.GetLatitude() << ' ' << place.GetLongitude();
        // The middle is already in the middle, so there is nothing to move.
        if (offset == vec2i()) continue;
        // What a finger points at comes to the middle.
        map.Show(place.GetLatitude(), place.GetLongitude(), kGlobe);
        EXPECT_TRUE(map.Shows(place, centre));
        // Back to the first view, since the next offset is measured from it.
        map.Show(20, 10, kGlobe);
    }
    CCoordinatesImpl beside;
    // The corner lies beside the globe, where there is no place to return.
    EXPECT_EQ(map->ScreenToCoordinates(beside, {0, 0}), KNotAttached);

    const CCoordinatesImpl elsewhere(-30, 100);
    const vec2i aside = centre + vec2i(10, 25);
    map->CenterOnCoordinates(elsewhere, kGlobe, aside, IMapService::TAnimation::None, nullptr);
    // No frame has been drawn since the call, so the pixel has to come from the new view and not
    // from the one last drawn.
    EXPECT_TRUE(map.Shows(elsewhere, aside)) << "before the next frame";
}

TEST(MapView, ReachesAcrossTheDateLineAndEndsAtThePole) {
    TestMap map;
    for (const double side : {-1.0, 1.0}) {
        map.Show(0, side * 179.9, 45);
        // The two longitudes are 0.2 degrees apart across the date line but 359.8 the other way
        // round. With side 1 the map is at 179.9, and -179.9 has to appear to the right of the
        // middle, still on the screen.
        const CCoordinatesImpl beyond(0, -side * 179.9);
        const vec2i pixel = map.GetPixel(beyond);
        EXPECT_GT(side * (pixel.x - 160), 0);
        EXPECT_LT(std::abs(pixel.x - 160), 160);
        EXPECT_NEAR(map.GetPlace(pixel).GetLongitude(), beyond.GetLongitude(), 0.05);
    }
    map.Show(90, 0, 45);
    // The pixel is far above the pole, which is in the middle; the latitude stops at 90.
    EXPECT_EQ(map.GetPlace({160, -500}).GetLatitude(), 90);
}

TEST(MapView, ReturnsToASavedState) {
    TestMap map;
    ForEachPose(map, [&] {
        map.Settle();
        const std::vector<uint32_t> picture = map.surface.Read();
        const bool was3D = map.GetPreferences().Get3DMode();
        CByteBufferImpl saved;
        saved.AssignFrom(map->GetViewState());
        EXPECT_EQ(saved.GetSize(), 64u);
        // Pitch, mode and level are all disturbed, so the old picture can only come back through
        // the saved state.
        map->SetPitch(70);
        map.ShowTown(60);
        EXPECT_EQ(map->SetViewState(saved), KNoError);
        map.Settle();
        EXPECT_EQ(map.GetPreferences().Get3DMode(), was3D);
        // A few pixels may differ, out of 76800.
        EXPECT_LT(map.CountChangedPixels(picture), 200);
    });
    // None of these ends in a zero, and none has three numbers.
    for (const char* text : {"", "1 2", "12345678"}) {
        // The buffer holds just the characters, without the closing zero of the literal. Such a
        // state is accepted without an error and leaves the view as it was.
        EXPECT_EQ(map->SetViewState(MakeState(text)), KNoError);
        EXPECT_TRUE(map.Shows(TestMap::GetTown(), map.GetCentre())) << text;
    }
    EXPECT_EQ(map->SetViewState(map->GetViewState()), KNoError);
}

TEST(MapView, HasACursorOnlyWhileItIsShown) {
    TestMap map;
    vec2i pixel;
    map.GetPreferences().SetCursorVisible(false);
    EXPECT_EQ(map->SetCursorPosition({10, 20}, false), KNotAttached);
    EXPECT_EQ(map->GetCursorPosition(pixel), KNotAttached);
    // Even when the call fails, it fills in the middle of the map.
    EXPECT_EQ(pixel, map.GetCentre());

    map.GetPreferences().SetCursorVisible(true);
    EXPECT_EQ(map->SetCursorPosition({10, 20}, true), KNoError);
    // Column 320 is outside, so the call is refused and the cursor stays at (10, 20).
    EXPECT_EQ(map->SetCursorPosition({320, 20}, false), KNotAttached);
    EXPECT_EQ(map->GetCursorPosition(pixel), KNoError);
    EXPECT_EQ(pixel, vec2i(10, 20));
    CCoordinatesImpl place;
    EXPECT_EQ(map->GetCursorCoordinates(place), KNoError);
    map->SetZoomLevel(80, false);
    // While the cursor is shown, zooming keeps the place under the cursor fixed and not the one in
    // the middle.
    EXPECT_TRUE(map.Shows(place, pixel));
}

TEST(MapView, FollowsThePositionUntilTheUserTakesOver) {
    TestMap map;
    // Each of these has to end the following by itself and at once, before another frame is drawn.
    const std::function<void()> takeOvers[] = {
        [&] { map->StartPanning(false), map->StopPanning(); },
        [&] { map->StartMove(0), map->StopMove(); },
        [&] { map.ShowTown(); },
        [&] { map->CenterOnArea(CCircleGeographicArea(TestMap::GetTown(), 500), -1, map.GetCentre(), {}, nullptr); },
        [&] { map->StopFollowingPosition(); },
    };
    for (const auto& takeOver : takeOvers) {
        map->StartFollowingPosition(false, nullptr, -1);
        EXPECT_TRUE(map->IsFollowingPosition());
        EXPECT_FALSE(map.GetPreferences().IsCursorVisible());
        takeOver();
        EXPECT_FALSE(map->IsFollowingPosition());
        // Lets the movement that was begun run out, so that it does not reach into the next pass.
        map.Settle();
    }
    TestProgress progress;
    map->StartFollowingPosition(true, &progress, -1);
    map.Settle();
    // The map's own movement to the position does not count as a takeover.
    EXPECT_TRUE(map->IsFollowingPosition());
    EXPECT_TRUE(progress.Take().ends_with("complete 0 -; "));
}

TEST(MapView, SavesAScreenshotAlsoWhileNoFramesAreDrawn) {
    TestMap map;
    const auto save = [&](const std::string& name, const TRect& rect) {
        // Starts with another value, so that Complete can only come from the call. It is set even
        // when the file can't be written, but not when the rectangle is refused.
        auto status = IMapServiceListener::TTilesInViewStatus::Loading;
        const EApiResult result =
            map->SaveScreenshot(CStringImpl(z48PWString(z48PATextRef(map.phone / name))), rect, &status);
        EXPECT_EQ(status == IMapServiceListener::TTilesInViewStatus::Complete, result != KBadArgument) << name;
        return result;
    };
    const auto read = [&](const std::string& name) {
        std::ifstream file(map.phone / name, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    EXPECT_EQ(save("drawn.jpg", {}), KNoError);
    EXPECT_GT(read("drawn.jpg").size(), 4000u);
    // The rectangle begins at column 400, beyond the width of 320, so nothing of it is on the map.
    EXPECT_EQ(save("outside.jpg", {400, 0, 10, 10}), KBadArgument);
    EXPECT_NE(save("no/folder.jpg", {}), KNoError);

    // The last frame drawn shows level 60. The town is set again only after rendering has stopped,
    // so the screenshot has to draw the present view itself.
    map.ShowTown(60);
    map->StopRendering();
    map.ShowTown();
    // The width is cut to that of the map, which gives the same picture as the empty rectangle
    // above.
    EXPECT_EQ(save("stopped.jpg", {0, 0, INT32_MAX, 240}), KNoError);
    // Compared inside EXPECT_TRUE, so a failure does not print the bytes of both files.
    EXPECT_TRUE(read("stopped.jpg") == read("drawn.jpg"));
}

TEST(MapView, TellsNightFromDay) {
    TestMap map;
    for (const auto& [hour, night] : {std::pair{11, false}, {23, true}}) {
        const CTimeImpl time(z48PTime::FromFields(2012, 6, 21, hour, 0, 0, 0));
        EXPECT_EQ(map->IsNight(TestMap::GetTown(), &time), night);
        // The sun at 170 degrees west is 170 / 15, or about 11.3 hours, behind Greenwich: 11:00
        // there is near midnight and 23:00 near noon, so night and day are swapped.
        EXPECT_EQ(map->IsNight(CCoordinatesImpl(0, -170), &time), !night);
    }
}

}  // namespace
