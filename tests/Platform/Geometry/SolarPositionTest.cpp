/*
 * Tests the solar position algorithm against published results, its input checks, its behaviour in
 * polar night and the export of its tables. The calculation needs tables in memory, so a fixture
 * loads them before each of its tests and unloads them afterwards. Example supplies one complete
 * valid input, and the tests change single fields of it. The precise results then serve as the
 * yardstick for the quicker approximation.
 */
#include "Platform/Geometry/SolarPosition.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>

#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/Time/Time.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

// Times of day are decimal hours: 11:46:05 becomes about 11.768. The same function gives
// tolerances, so Hours(0, 0, 0.5) is half a second.
constexpr double Hours(int hour, int minute, double second) {
    return hour + minute / 60.0 + second / 3600;
}

// The example that comes with the algorithm.
TSpaData Example() {
    TSpaData data;
    data.year = 2003;
    data.month = 10;
    data.day = 17;
    data.hour = 12;
    data.minute = 30;
    data.second = 30;
    data.deltaT = 67;
    // The clock time above is local, seven hours behind UTC.
    data.timeZone = -7;
    data.longitude = -105.1786;
    data.latitude = 39.742476;
    data.elevation = 1830.14;
    data.pressure = 820;
    data.temperature = 11;
    data.slope = 30;
    data.azimuthRotation = -10;
    data.refraction = 0.5667;
    // The selected function decides which results are calculated and also which inputs are
    // checked.
    data.function = TSpaData::All;
    return data;
}

class SolarPositionTest : public testing::Test {
protected:
    SolarPositionTest() { SpaLoadTables(); }
    ~SolarPositionTest() override { SpaUnloadTables(); }
};

}  // namespace

TEST_F(SolarPositionTest, GivesThePublishedValues) {
    TSpaData data = Example();
    ASSERT_EQ(SpaCalculate(data), 0);
    EXPECT_NEAR(data.julianDay, 2452930.312847, 1e-6);
    EXPECT_NEAR(data.heliocentricLongitude, 24.0182616917, 1e-9);
    EXPECT_NEAR(data.heliocentricLatitude, -0.0001011219, 1e-9);
    EXPECT_NEAR(data.radiusVector, 0.9965422974, 1e-9);
    EXPECT_NEAR(data.nutationLongitude, -0.00399840, 1e-8);
    EXPECT_NEAR(data.nutationObliquity, 0.00166657, 1e-8);
    EXPECT_NEAR(data.trueObliquity, 23.440465, 1e-6);
    EXPECT_NEAR(data.hourAngle, 11.105902, 1e-4);
    EXPECT_NEAR(data.zenith, 50.111622, 1e-6);
    EXPECT_NEAR(data.azimuth, 194.340241, 1e-6);
    EXPECT_NEAR(data.incidence, 25.187000, 1e-6);
    // Transit, sunrise and sunset come back as local decimal hours, and are compared to within
    // half a second.
    EXPECT_NEAR(data.transit, Hours(11, 46, 5), Hours(0, 0, 0.5));
    EXPECT_NEAR(data.sunrise, Hours(6, 12, 43), Hours(0, 0, 0.5));
    EXPECT_NEAR(data.sunset, Hours(17, 20, 19), Hours(0, 0, 0.5));
}

TEST_F(SolarPositionTest, RefusesWhatIsOutOfRange) {
    // Each case changes a valid input. 24:00:00 is accepted, but one minute or second more is not.
    // With both temperature and latitude wrong, 13 comes back instead of 10, so the temperature is
    // checked first. A NaN latitude must be refused too, although comparisons with NaN are false.
    // The rotation and refraction limits apply only when the chosen function needs them.
    const struct {
        int32_t code;
        void (*change)(TSpaData& data);
    } cases[] = {
        {0, [](TSpaData& d) { d.hour = 24, d.minute = d.second = 0; }},
        {1, [](TSpaData& d) { d.year = 6001; }},
        {2, [](TSpaData& d) { d.month = 0; }},
        {4, [](TSpaData& d) { d.hour = 25; }},
        {5, [](TSpaData& d) { d.hour = 24, d.minute = 1; }},
        {6, [](TSpaData& d) { d.hour = 24, d.minute = 0, d.second = 1; }},
        {13, [](TSpaData& d) { d.temperature = -273, d.latitude = 91; }},
        {8, [](TSpaData& d) { d.timeZone = 13; }},
        {10, [](TSpaData& d) { d.latitude = NAN; }},
        {15, [](TSpaData& d) { d.azimuthRotation = 361; }},
        {0, [](TSpaData& d) { d.azimuthRotation = 361, d.function = TSpaData::RiseAndSet; }},
        {16, [](TSpaData& d) { d.refraction = 11; }},
        {0, [](TSpaData& d) { d.refraction = 11, d.function = TSpaData::Incidence; }},
        {17, [](TSpaData&) { SpaUnloadTables(); }},
    };
    // The order matters at the end: the last case unloads the tables, and nothing loads them again
    // before the fixture ends.
    for (const auto& c : cases) {
        TSpaData data = Example();
        c.change(data);
        EXPECT_EQ(SpaCalculate(data), c.code);
        // A refused input must leave the results untouched, so the zenith is still 0; a successful
        // call fills it in.
        EXPECT_EQ(data.zenith != 0, c.code == 0);
    }
}

TEST_F(SolarPositionTest, PolarNightHasNoSunrise) {
    TSpaData data = Example();
    data.latitude = 80;
    data.month = 12;
    data.day = 21;
    // A day without sunrise is a valid result, not an error: the three times are set to kNone
    // while the zenith is still calculated, beyond 90 degrees because the sun is below the
    // horizon.
    EXPECT_EQ(SpaCalculate(data), 0);
    EXPECT_EQ(data.sunrise, TSpaData::kNone);
    EXPECT_EQ(data.sunset, TSpaData::kNone);
    EXPECT_EQ(data.transit, TSpaData::kNone);
    EXPECT_GT(data.zenith, 90);
}

TEST_F(SolarPositionTest, ApproximationComesClose) {
    for (const double latitude : {-35.0, 0.0, 52.0}) {
        TSpaData data = Example();
        data.timeZone = 0;
        data.longitude = 13.4;
        data.latitude = latitude;
        // Height and air pressure are cleared because the approximation is not given either of
        // them.
        data.elevation = data.pressure = 0;
        ASSERT_EQ(SpaCalculate(data), 0);
        // The seconds are left out here while the example has 30, which is 0.125 degrees of the
        // earth's turning and has to fit into the tolerances below.
        const z48PSystemTime time{.year = 2003, .month = 10, .day = 17, .hour = 12, .minute = 30};
        const TSunAngles angles = SunPositionApprox(time, data.longitude, latitude);
        EXPECT_NEAR(angles.altitude, data.altitude, 0.2);
        EXPECT_NEAR(angles.azimuth, data.azimuth, 0.3);
        const TSunMinutes minutes = SunRiseSetScan(time, data.longitude, latitude);
        // The scan counts minutes of the day and the full algorithm hours, hence the factor 60.
        // The two may differ by two minutes.
        EXPECT_NEAR(minutes.sunrise, data.sunrise * 60, 2);
        EXPECT_NEAR(minutes.sunset, data.sunset * 60, 2);
    }
    // The scan marks a missing sunrise or sunset with -1 instead of kNone.
    const TSunMinutes none = SunRiseSetScan({.year = 2003, .month = 12, .day = 21}, 0, 80);
    EXPECT_EQ(none.sunrise, -1);
    EXPECT_EQ(none.sunset, -1);
}

TEST(SolarTables, AreExported) {
    TestPlatform platform;
    TempFolder folder;
    const z48PWString path(z48PATextRef(folder.Path()));
    EXPECT_TRUE(z48Platform::GetSystem()->SetAppResBasePaths(nullptr, path));
    // The export does not create folders: it fails until Data/Res exists under the base path.
    EXPECT_FALSE(SpaWriteTables()) << "no such folder";
    std::filesystem::create_directories(folder / "Data/Res");
    EXPECT_TRUE(SpaWriteTables());
    const std::string file = ReadFile(folder / "Data/Res/SPA.dat");
    ASSERT_EQ(file.size(), 17532u);
    // Numbers are read without regard to alignment, since the offset 17532 - 32 = 17500 is not a
    // multiple of 8.
    const auto number = [&](size_t offset) { return z48LoadUnaligned<double>(file.data() + offset); };
    EXPECT_EQ(number(0), 175347046.0);
    EXPECT_EQ(number(9216), 280.0) << "the earth's latitude";
    EXPECT_EQ(number(9216 + 240), 100013989.0) << "its distance";
    // A nutation term takes 20 bytes, so the second one begins 20 bytes into the table at 14256.
    EXPECT_EQ(z48LoadUnaligned<int32_t>(file.data() + 14256 + 20), -2) << "second nutation term";
    EXPECT_EQ(number(17532 - 32), -3.0);
}
