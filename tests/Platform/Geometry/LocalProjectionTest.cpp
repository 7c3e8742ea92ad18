/*
 * Checks distances, bearings and interpolation on map coordinates, which count hundred-thousandths
 * of a degree, so 100000 is one degree. The free functions work from latitude alone, while the
 * projection object carries an origin and scales that Init and UpdateLongitudeScale change, so the
 * order of calls in its tests matters. Two conventions for the direction of y appear here and must
 * not be mixed.
 */
#include "Platform/Geometry/LocalProjection.h"

#include <gtest/gtest.h>

TEST(LocalProjection, ApproximateMetres) {
    const struct {
        vec2i a, b;
        int32_t metres;
    } cases[] = {
        {{0, 0}, {0, 100000}, 111258},
        {{0, 4500000}, {100000, 4500000}, 78671},
        // The cosine is held between those of 30 and 60 degrees.
        {{0, 0}, {100000, 0}, 96352},
        {{0, -8000000}, {100000, -8000000}, 55629},
        {{-18000000, 9000000}, {18000000, -9000000}, 40052880},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(GetApproxDistanceM(c.a, c.b), c.metres);
        EXPECT_EQ(GetApproxDistanceM(c.b, c.a), c.metres);
        // Factors taken at the mean latitude must reproduce the direct call, which is also why
        // swapping the points changes nothing.
        EXPECT_EQ(GetDistanceWithFactors(c.a, c.b, GetDistanceFactors((c.a.y + c.b.y) / 2)), c.metres);
    }
}

TEST(LocalProjection, OfAMap) {
    CLocalProjection projection;
    EXPECT_EQ(projection.GetDistance({0, 0}, {0, 100000}), 111055);
    EXPECT_NEAR(projection.GetDistance3D({0, 0, 0}, {0, 0, 100000}), 111055.5, 0.1);
    // The second part is a height already in metres, the third is scaled: 360.177 units are 400 m,
    // and 300 and 400 give 500.
    EXPECT_NEAR(projection.GetDistance3D({0, 0, 0}, {0, 300, 360.177f}), 500, 0.1);

    projection.Init(13.5f, 52.25f, 200000, 1);
    EXPECT_EQ(projection.GetOrigin(), vec2i(1350000, 5225000));
    EXPECT_EQ(projection.GetDistance({0, 0}, {0, 100000}), 200000);
    projection.UpdateLongitudeScale(6500000, 7500000);
    // The middle is 70 degrees, but the cosine is held at 0.5, so 2 * 0.5 = 1. Around the equator
    // the full 2 applies.
    EXPECT_NEAR(projection.GetScale().x, 1, 1e-12);
    projection.UpdateLongitudeScale(-100, 100);
    EXPECT_NEAR(projection.GetScale().x, 2, 1e-12);
}

// The map's own coordinates begin in the north-west.
TEST(LocalProjection, Azimuth) {
    CLocalProjection projection;
    projection.Init(13, 60, 222111, 0.5f);
    // North is toward smaller y here.
    EXPECT_EQ(projection.GetAzimuth({500, 500}, {500, 400}), 0);
    EXPECT_EQ(projection.GetAzimuth({500, 500}, {500, 600}), 180);
    EXPECT_EQ(projection.GetAzimuth({500, 500}, {600, 500}), 90);
    EXPECT_EQ(projection.GetAzimuth({500, 500}, {400, 500}), -90);
    EXPECT_EQ(projection.GetAzimuth({500, 500}, {500, 500}), 0);
    // The last Init argument halves the longitudes, so 2000 east and 1000 north make 45 degrees.
    EXPECT_NEAR(projection.GetAzimuth({0, 0}, {2000, -1000}), 45, 0.1);
}

TEST(LocalProjection, AcrossTheDateLine) {
    const vec2i east(17900000, 100), west(-17900000, 100);
    EXPECT_EQ(GetDistanceWrapped(east, west, true), 200000);
    EXPECT_EQ(GetDistanceWrapped(west, east, false), 35800000);
    EXPECT_EQ(InterpolateWrapped(east, west, 0.25f, true), vec2i(17950000, 100));
    // Three quarters of 200000 leads to 18050000, which wraps by 36000000 to -17950000.
    EXPECT_EQ(InterpolateWrapped(east, west, 0.75f, true), vec2i(-17950000, 100));
    EXPECT_EQ(InterpolateWrapped(west, east, 0.75f, true), vec2i(17950000, 100));
    EXPECT_EQ(InterpolateWrapped(west, east, 0.5f, false), vec2i(0, 100));
}

TEST(LocalProjection, DirectionsTurnFromNorthToEast) {
    // Here larger y is north, unlike in GetAzimuth, so a smaller y gives 180. The flag chooses
    // degrees over radians.
    EXPECT_EQ(GetDirectionAngle(vec2i(0, -5), vec2i(), true), 180);
    EXPECT_EQ(GetDirectionAngle(vec2i(0, -5), vec2i(), false), std::numbers::pi);
    EXPECT_EQ(GetDirectionAngle(vec2i(5, 0), vec2i(), true), 90);
    EXPECT_EQ(GetDirectionAngle(z48PVec2<float>(-5, 0), z48PVec2<float>(), true), -90);
    EXPECT_EQ(GetDirectionAngle(vec2i(3, 4), vec2i(3, 4), true), 0);
}
