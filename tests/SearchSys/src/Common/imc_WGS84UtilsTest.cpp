#include "SearchSys/src/Common/imc_WGS84Utils.h"

#include <gtest/gtest.h>

#include "Engine/MapRes/MapBaseValues.h"
#include "tests/support/TestPlatform.h"

namespace {

class Distances : public PlatformTest {
protected:
    // A map whose height is a degree, with the given middle latitude.
    static CMapBaseValues MakeMap(double latitude, double metresPerDegree = 111320) {
        CMapBaseValues map;
        map.west = 7;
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
    EXPECT_EQ(distances.ConvertMapToMeters(vec2i(100000, 100000)), vec2i(222516, 222516));
    EXPECT_EQ(distances.ConvertMapToMeters(vec2i(-100000, 1)), vec2i(-222516, 2));
    EXPECT_EQ(distances.ConvertMetersToMap(vec2i(222516, 1)), vec2i(100000, 0));
    EXPECT_EQ(distances.GetApproxDistMFromWGS84D({5, 5}, {5, 5}), 0);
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
    EXPECT_NEAR(distances.GetApproxDistM(a, {51000, 50000}), 759, 1);
    EXPECT_NEAR(distances.GetApproxDistM(a, {50000, 51000}), 1113, 1);
    const vec2i way[] = {a, {51000, 50000}, {51000, 51000}};
    EXPECT_NEAR(distances.GetApproxPathLengthM(way), 1872, 2);
    EXPECT_EQ(distances.GetApproxPathLengthM({way, 1}), 0);
    for (const bool precise : {false, true}) {
        EXPECT_NEAR(distances.GetNegatedAzimuth(a, {51000, 50000}, precise), -90, 0.1);
        EXPECT_NEAR(std::abs(distances.GetNegatedAzimuth(a, {50000, 51000}, precise)), 180, 0.1);
    }
    EXPECT_NEAR(CWGS84Utils::GetExactDistM({700000, 4700000}, {700000, 4800000}), 111180, 50);
}

}  // namespace
