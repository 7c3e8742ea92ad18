/*
 * Tests two rules for safety cameras, each through a table of cases: whether a camera watches the
 * place where a vehicle stands, and how the speed in a camera's name is put for a driver who may
 * reckon in other units.
 */
#include "Engine/MapResExt/SafetyCameras/CameraRules.h"

#include <gtest/gtest.h>

#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"

// The vehicle stands at a bearing from the camera.
TEST(CameraRules, WatchesAQuarterOfTheHorizon) {
    // The sector runs from direction - 45 up to but not including direction + 45. For 10 that is
    // 325 to 55, across north: 330 is in, 55 is out. A direction of 0 watches all around, so north
    // is given as 360, and two ways add the opposite sector.
    const struct {
        int32_t direction;
        bool isTwoWay;
        vec2i vehicle;
        bool isWatched;
    } cases[] = {
        {0, false, {-100, 0}, true},     {90, false, {100, 0}, true},    {90, false, {-100, 0}, false},
        {90, true, {-100, 0}, true},     {90, false, {100, 100}, true},  // on the near border of the sector
        {90, false, {100, -100}, false},                                 // on the far one
        {10, false, {-57, 100}, true},                                   // 330 degrees
        {10, false, {-100, 100}, false},                                 // 315
        {10, false, {137, 100}, true},                                   // 53
        {10, false, {148, 100}, false},                                  // 55
        {360, false, {0, 100}, true},    {360, false, {0, -100}, false}, {360, true, {0, -100}, true},
    };
    for (const auto& [direction, isTwoWay, vehicle, isWatched] : cases) {
        const vec2i camera(720000, 4686000);
        EXPECT_EQ(IsWatched({.direction = direction, .isTwoWay = isTwoWay}, camera, camera + vehicle), isWatched)
            << direction << " from " << vehicle.x << ", " << vehicle.y;
    }
}

TEST(CameraRules, TellsTheSpeedAsTheDriverReckons) {
    const TestPlatform platform;
    const TSpeedWords words = {u"km/h", u"mph"};
    // A speed counts only as a number, a blank and the unit, in that order; other names pass
    // unchanged. The camera's unit replaces the one in the text, and the driver's follows in
    // brackets if it differs: 50 mph become 80 km/h, 50 km/h become 31 mph.
    const struct {
        const char16_t* name;
        bool isCameraInMiles;
        bool isDriverInMiles;
        const char16_t* told;
    } cases[] = {
        {u"Speed 50 km/h", false, false, u"Speed 50 km/h"},
        {u"Speed 50 km/h", false, true, u"Speed 50 km/h ( 31 mph )"},
        {u"Speed 50 km/h here", false, true, u"Speed 50 km/h ( 31 mph ) here"},
        {u"Speed 50 km/h", true, false, u"Speed 50 mph ( 80 km/h )"},
        {u"Speed 50 km/h here", true, true, u"Speed 50 mph"},
        {u"Speed 50", true, false, u"Speed 50"},
        {u"Speed in km/h", false, true, u"Speed in km/h"},
        {u"km/h 50", false, true, u"km/h 50"},
        {u"Speed 50km/h", false, true, u"Speed 50km/h"},
        {u"Speed 99999999999999 km/h", true, true, u"Speed 99999999999999 mph"},
    };
    for (const auto& [name, isCameraInMiles, isDriverInMiles, told] : cases) {
        EXPECT_EQ(AddSpeedConversion(z48PWString(name), words, isCameraInMiles, isDriverInMiles), told);
    }
}
