/*
 * Checks which place on the globe a pixel shows in an orthographic view. One test compares exact
 * places from a table; the other projects the places found back to the screen and expects the
 * pixels it began with. SetCenter comes before the queries, as it gives the radius in pixels and
 * the place in the middle.
 */
#include "Engine/Camera/OrthoGlobeProjection.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

constexpr int32_t kDegree = 100000;

}  // namespace

TEST(OrthoGlobeProjection, FindsWhatPixelsShow) {
    // At a radius of 200, 100 pixels up are asin(100 / 200) = 30 degrees. Longitudes run on past
    // 180, so 170 + 90 gives 260. A centre beyond the pole is held at 90.
    const struct {
        vec2i centre, offset;
        std::optional<vec2i> place;
    } cases[] = {
        {{745000, 4695000}, {0, 0}, vec2i(745000, 4695000)},
        {{0, 0}, {0, -100}, vec2i(0, 30 * kDegree)},
        {{170 * kDegree, 0}, {200, 0}, vec2i(260 * kDegree, 0)},
        {{0, 0}, {201, 0}, std::nullopt},
        {{0, 0}, {INT32_MAX, INT32_MIN}, std::nullopt},
        {{0, 0}, {0, -200}, vec2i(0, 90 * kDegree - 1)},
        {{0, 95 * kDegree}, {0, 0}, vec2i(0, 90 * kDegree)},
        {{0, 90 * kDegree}, {100, 0}, vec2i(90 * kDegree, 60 * kDegree)},
        {{0, -90 * kDegree}, {0, -100}, vec2i(0, -60 * kDegree)},
    };
    TOrthoGlobeProjection globe(false, true, kDegree);
    for (const auto& test : cases) {
        globe.SetCenter({240, 400}, 200, test.centre);
        // A miss must leave the place as it was.
        vec2i place(7, 7);
        EXPECT_EQ(globe.ScreenToGeo(test.offset, place), test.place.has_value()) << &test - cases;
        EXPECT_EQ(place, test.place.value_or(vec2i(7, 7))) << &test - cases;
    }
}

// By the textbook's way from the earth to the screen.
TEST(OrthoGlobeProjection, UndoesTheProjection) {
    constexpr double kRadians = std::numbers::pi / 180 / kDegree;
    constexpr int32_t kRadius = 300;
    const vec2i centre(-7000000, 5200000);
    // With these flags x grows to the west and y to the north, both the reverse of the table
    // above.
    TOrthoGlobeProjection globe(true, false, kDegree);
    globe.SetCenter({}, kRadius, centre);
    // The farthest corners are 283 pixels out, still within the radius of 300.
    for (int32_t x = -200; x <= 200; x += 50) {
        for (int32_t y = -200; y <= 200; y += 50) {
            vec2d place;
            ASSERT_TRUE(globe.ScreenToGeoPrecise({x, y}, place));
            const double turn = (place.x - centre.x) * kRadians, to = place.y * kRadians, from = centre.y * kRadians;
            EXPECT_NEAR(-kRadius * std::cos(to) * std::sin(turn), x, 1e-6);
            EXPECT_NEAR(kRadius * (std::cos(from) * std::sin(to) - std::sin(from) * std::cos(to) * std::cos(turn)), y,
                        1e-6);
        }
    }
}
