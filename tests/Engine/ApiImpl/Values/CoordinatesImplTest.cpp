#include "Engine/ApiImpl/Values/CoordinatesImpl.h"

#include <cmath>

#include "tests/support/StreamForm.h"
#include "tests/support/TestApiValues.h"

using namespace z48ApiImpl;

TEST(ApiCoordinates, AreUndefinedUntilSet) {
    CCoordinatesImpl place;
    EXPECT_FALSE(place.IsValid());
    EXPECT_FALSE(place.IsEqual(place));
    place.Set(1, 2, 3);
    EXPECT_TRUE(place.IsValid());
    place.Reset();
    EXPECT_EQ(place, CCoordinatesImpl());
    EXPECT_EQ(place.GetAltitude(), 0);
}

TEST(ApiCoordinates, Validity) {
    const struct {
        double latitude, longitude;
        bool expected;
    } cases[] = {
        {90.0000005, 0, true},  {90.000001, 0, false},    {-90, -180, true},
        {0, 180.000001, false}, {0, std::nan(""), false}, {std::nan(""), 0, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(CCoordinatesImpl(c.latitude, c.longitude).IsValid(), c.expected) << c.latitude << ' ' << c.longitude;
    }
}

TEST(ApiCoordinates, AreEqualWithinAMillionth) {
    const CCoordinatesImpl origin(0, 0, 0);
    const struct {
        CCoordinatesImpl other;
        bool expected;
    } cases[] = {
        {{1e-6, -1e-6, 1e-6}, true}, {{0, 0, 2e-6}, false}, {{0, -2e-6, 0}, false}, {{2e-6, 0, 0}, false}, {{}, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(origin.IsEqual(c.other), c.expected);
        EXPECT_EQ(c.other.IsEqual(origin), c.expected);
    }
}

TEST(ApiCoordinates, DistanceAndAzimuth) {
    const struct {
        CCoordinatesImpl from, to;
        double metres, degrees;
    } cases[] = {
        {{48, 11, 0}, {48, 11, 500}, 0, 0},
        {{48, 11}, {49, 11}, 111200, 0},
        {{48, 11}, {47, 11}, 111200, 180},
        {{48, 11}, {48, 11.1}, 7460, 89.96},
        {{48, 11}, {48, 10.9}, 7460, 270.04},
        {{10, 10}, {0, 0}, 1565000, 225.4},
        {{48, 11}, {48, 11 + 1e-6}, 0.07, 0},  // too near for a direction
        {{48, 11}, {48, 11 + 1e-5}, 0.75, 90},
        {{-17, 179.9}, {-17, -179.9}, 21300, 90},  // over the 180th meridian
        {{-17, -179.9}, {-17, 179.9}, 21300, 270},
        {{51.5, 0}, {40.7, -74}, 5580000, 288.4},  // across the ocean, setting out to the north-west
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.metres << " m at " << c.degrees << " degrees");
        const TestCoordinates to(c.to.GetLatitude(), c.to.GetLongitude(), c.to.GetAltitude());
        EXPECT_NEAR(c.from.Distance(to), c.metres, 0.005 * c.metres + 0.01);
        EXPECT_NEAR(c.from.Azimuth(to), c.degrees, 0.1);
    }
    // Due north, however it is computed, is 0 and not 360.
    EXPECT_LT(CCoordinatesImpl(0, 1).Azimuth(CCoordinatesImpl(90, 0)), 360);
}

TEST(ApiCoordinates, StreamForm) {
    const CCoordinatesImpl place(-12.34567895, 11, 100);
    const TBytes form = {0xEA, 0x32, 0xA4, 0xF8, 0x80, 0x77, 0x8E, 0x06, 0x00, 0xCA, 0x9A, 0x3B};
    EXPECT_EQ(StreamFormOf(place), form);
    EXPECT_TRUE(place.IsEqual(FromStreamForm<CCoordinatesImpl>(form)));

    // What does not fit becomes the limit, so an undefined position stays one that is not valid.
    const auto undefined = FromStreamForm<CCoordinatesImpl>(StreamFormOf(CCoordinatesImpl()));
    EXPECT_EQ(undefined.GetLatitude(), 214.7483647);
    EXPECT_FALSE(undefined.IsValid());
    EXPECT_EQ(FromStreamForm<CCoordinatesImpl>(StreamFormOf(CCoordinatesImpl(0, 0, 8848))).GetAltitude(), 214.7483647);
}

TEST(ApiCoordinates, QualifiedOnesKnowTheirAccuracy) {
    CQualifiedCoordinatesImpl fix(TestCoordinates(48, 11, 500));
    EXPECT_FALSE(fix.HasHorizontalAccuracy());
    EXPECT_FALSE(fix.HasVerticalAccuracy());
    EXPECT_EQ(fix.GetHorizontalAccuracy(), -1);
    fix.SetHorizontalAccuracy(0);
    fix.SetVerticalAccuracy(12.5);
    EXPECT_TRUE(fix.HasHorizontalAccuracy());

    const TBytes form = StreamFormOf(fix);
    EXPECT_EQ(form.size(), 28u);
    EXPECT_EQ(form[12 + 7], 0x00);      // 0.0
    EXPECT_EQ(form[12 + 8 + 7], 0x40);  // 12.5
    CQualifiedCoordinatesImpl copy = FromStreamForm<CQualifiedCoordinatesImpl>(form);
    EXPECT_EQ(copy.GetVerticalAccuracy(), 12.5);
    EXPECT_EQ(copy.GetCoordinates().GetLongitude(), 11);

    fix.Reset();
    copy.Assign(fix);
    EXPECT_FALSE(copy.GetCoordinates().IsValid());
    EXPECT_FALSE(copy.HasVerticalAccuracy());
}
