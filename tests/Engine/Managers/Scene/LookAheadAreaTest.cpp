/*
 * Compares the corners and the envelope of the area with values worked out for three latitudes and
 * directions.
 */
#include "Engine/Managers/Scene/LookAheadArea.h"

#include <gtest/gtest.h>

TEST(LookAheadArea, WidensAheadOfTheVehicle) {
    // Half the width is 100 at the place and 400 at the far end, 400 ahead. Eastward distances are
    // divided by the cosine of the latitude, which is held between 30 and 60 degrees: 100 / cos 30
    // = 115, 400 / cos 30 = 462.
    const struct {
        int32_t latitude;
        float cosine, sine;
        std::array<vec2i, 4> corners;  // from the place
    } cases[] = {
        {60, 1, 0, {{{200, 0}, {-200, 0}, {-800, 400}, {800, 400}}}},
        {-70, 0, 1, {{{0, -100}, {0, 100}, {800, 400}, {800, -400}}}},    // as at 60 degrees
        {10, -1, 0, {{{-115, 0}, {115, 0}, {462, -400}, {-462, -400}}}},  // as at 30
    };
    for (const auto& [latitude, cosine, sine, corners] : cases) {
        const vec2i place(720000, latitude * 100000);
        const TLookAheadArea area = BuildLookAheadArea(place, 400, cosine, sine);
        // Points after the fourth must repeat the corners from the first on.
        for (size_t i = 0; i < area.points.size(); ++i) EXPECT_EQ(area.points[i] - place, corners[i % 4]) << latitude;
        recti box;
        box.SetFromPoints(corners);
        EXPECT_EQ(area.envelope, box + place);
    }
}
