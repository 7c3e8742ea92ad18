/*
 * Checks the conversion between map units and metres, and the distances and directions worked out
 * from them. The tests use maps one degree high with 100000 units to the degree, with y growing
 * southward from the north edge. CWGS84Utils takes its factors from the map in Init, so that call
 * comes before any conversion, and a null map gives it fixed factors. A formula on the ellipsoid
 * serves as the measure for the approximate distances.
 */
#include "SearchSys/src/Common/imc_WGS84Utils.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "Engine/MapRes/Data/MapBaseValues.h"
#include "tests/support/TestPlatform.h"

namespace {

class Distances : public PlatformTest {
protected:
    // A map whose height is a degree, with the given middle latitude.
    static CMapBaseValues MakeMap(double latitude, double metresPerDegree = 111320) {
        CMapBaseValues map;
        map.west = 7;
        // The box is 100000 units high, so y = 50000 lies exactly on the given latitude.
        map.north = latitude + 0.5;
        map.mapBox = {0, 0, 100000, 100000};
        map.metresPerDegree = metresPerDegree;
        map.distanceFactor = 1;
        return map;
    }
};

TEST_F(Distances, WithoutAMap) {
    CWGS84Utils distances;
    ASSERT_TRUE(distances.Init(nullptr));
    // The fixed factor is 2.22516 metres to a unit in both directions: 100000 units give 222516
    // metres, one unit gives 2, and one metre gives 0.
    EXPECT_EQ(distances.ConvertMapToMeters(vec2i(100000, 100000)), vec2i(222516, 222516));
    EXPECT_EQ(distances.ConvertMapToMeters(vec2i(-100000, 1)), vec2i(-222516, 2));
    EXPECT_EQ(distances.ConvertMetersToMap(vec2i(222516, 1)), vec2i(100000, 0));
    EXPECT_EQ(distances.GetApproxDistMFromWGS84D({5, 5}, {5, 5}), 0);
    // 100000 units are one degree here too: 6378137 * pi / 180 is 111319.49 metres along the
    // equator.
    EXPECT_NEAR(distances.GetApproxDistMFromWGS84D({0, 0}, {100000, 0}), 111319.49, 0.01);
    EXPECT_NEAR(distances.GetApproxDistMFromWGS84D({0, 0}, {0, 100000}), 110573.14, 0.01);
}

TEST_F(Distances, EastwardOnesDependOnTheLatitude) {
    struct {
        double latitude;
        int32_t metres;  // of a degree eastward
    } const kCases[] = {{0, 96406}, {-10, 96406}, {47, 75921}, {70, 55660}};
    for (const auto& at : kCases) {
        CWGS84Utils distances;
        const CMapBaseValues map = MakeMap(at.latitude);
        ASSERT_TRUE(distances.Init(&map));
        EXPECT_NEAR(distances.ConvertMapToMeters(vec2i(100000, 0)).x, at.metres, 2) << at.latitude;
        EXPECT_EQ(distances.ConvertMapToMeters(vec2i(0, 100000)).y, 111320);
    }
    CWGS84Utils distances;
    const CMapBaseValues map = MakeMap(47, 800000);
    EXPECT_FALSE(distances.Init(&map));
    EXPECT_EQ(m_log.Count("Init(): Possible overflow!"), 1u);
}

// Between places as the map's readers give them, with y southward.
TEST_F(Distances, BetweenPlacesOfAMap) {
    CWGS84Utils distances;
    const CMapBaseValues map = MakeMap(47);
    distances.Init(&map);
    const vec2i a(50000, 50000);
    // 1000 units are a hundredth of a degree: 759 metres eastward at latitude 47, and 1113
    // southward. The path below is the sum of these two.
    EXPECT_NEAR(distances.GetApproxDistM(a, {51000, 50000}), 759, 1);
    EXPECT_NEAR(distances.GetApproxDistM(a, {50000, 51000}), 1113, 1);
    const vec2i way[] = {a, {51000, 50000}, {51000, 51000}};
    EXPECT_NEAR(distances.GetApproxPathLengthM(way), 1872, 2);
    EXPECT_EQ(distances.GetApproxPathLengthM({way, 1}), 0);
    // This one is static and needs no map: it takes hundred-thousandths of a degree, here from 47
    // to 48 degrees north.
    EXPECT_NEAR(CWGS84Utils::GetExactDistM({700000, 4700000}, {700000, 4800000}), 111180, 50);
}

// What guidance, positioning and waypoints tell left from right by.
TEST_F(Distances, DirectionsHaveOneSign) {
    const struct {
        vec2i way;  // in metres, y southward
        double bearing;
    } kCompass[] = {{{0, -500}, 0},      {{500, -500}, 45}, {{500, 0}, 90},      {{500, 500}, 135},
                    {{-500, 500}, -135}, {{-500, 0}, -90},  {{-500, -500}, -45}, {{0, 0}, 0}};
    CWGS84Utils distances;
    const CMapBaseValues map = MakeMap(47);
    distances.Init(&map);
    const vec2i from(50000, 50000);
    for (const auto& at : kCompass) {
        const vec2i to = from + distances.ConvertMetersToMap(at.way);
        for (const bool precise : {false, true}) {
            EXPECT_NEAR(distances.GetNegatedAzimuth(from, to, precise), -at.bearing, 0.5) << at.bearing;
        }
        // Headings run from 0 to 360, so a bearing of -135 becomes 225.
        EXPECT_NEAR(distances.GetHeading(from, to), at.bearing + (at.bearing < 0 ? 360 : 0), 0.3);
        // z48ComputeBearing expects y northward, hence the changed sign.
        EXPECT_EQ(z48ComputeBearing({}, {at.way.x, -at.way.y}), at.bearing);
    }
    const vec2i south = from + vec2i(0, 500);
    EXPECT_EQ(distances.GetHeading(from, south), 180);
    EXPECT_EQ(std::abs(distances.GetNegatedAzimuth(from, south, false)), 180);
}

// Over such ways the curvature at their middle tells the geodesic within a few centimetres.
double MeasureOnEllipsoid(const vec2d& from, const vec2d& to) {
    constexpr double kRadius = 6378137, kEccentricity = 0.00669437999014, kRadian = std::numbers::pi / 180;
    const double latitude = (from.y + to.y) / 2 * kRadian;
    // The square of the usual root term. The radius of curvature along the meridian divides by its
    // third power, the one across it by its first.
    const double flat = 1 - kEccentricity * std::pow(std::sin(latitude), 2);
    const double north = (to.y - from.y) * kRadian * kRadius * (1 - kEccentricity) / std::pow(flat, 1.5);
    const double east = (to.x - from.x) * kRadian * kRadius / std::sqrt(flat) * std::cos(latitude);
    return std::hypot(north, east);
}

TEST_F(Distances, StayNearTheGeodesic) {
    std::mt19937 random(1);
    std::uniform_int_distribution<int32_t> place(0, 100000), step(-30000, 30000);
    for (const double latitude : {-54.0, -12.0, 0.5, 31.0, 47.0, 69.0}) {
        CWGS84Utils distances;
        CMapBaseValues map = MakeMap(latitude, 111258);
        distances.Init(&map);
        const auto toDegrees = [&map](const vec2i& at) {
            return vec2d(map.west + at.x * 1e-5, map.north - at.y * 1e-5);
        };
        for (int i = 0; i < 300; ++i) {
            const vec2i from(place(random), place(random)), to = from + vec2i(step(random), step(random));
            const double exact = MeasureOnEllipsoid(toDegrees(from), toDegrees(to));
            // The limits of 30 and 60 degrees cannot apply to this distance: at 0.5 degrees they
            // would make an eastward way about 13 percent too short.
            EXPECT_NEAR(distances.GetApproxDistM(from, to), exact, exact * 0.01 + 2) << latitude;
            // Gets the same map units, and stays within a metre only if the latitude of the map is
            // taken into account.
            EXPECT_NEAR(distances.GetApproxDistMFromWGS84D(vec2d(from), vec2d(to)), exact, 1) << latitude;
        }
    }
}

}  // namespace
