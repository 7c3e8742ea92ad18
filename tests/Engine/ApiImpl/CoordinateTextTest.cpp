#include "Engine/ApiImpl/CoordinateText.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Platform/Text/StringImpl.h"
#include "tests/support/PrintText.h"

using namespace z48ApiImpl;

TEST(CoordinateText, Styles) {
    using TFormat = bool(z48Api::IString&, double, EDegreeStyle);
    const struct {
        TFormat* format;
        double degrees;
        const char16_t *decimal, *seconds, *minutes;
    } cases[] = {
        {FormatLatitude, 52.25, u"52.250000°", u"52°15'00.00\" N", u"52° 15.000' N"},
        {FormatLatitude, -0.5, u"-0.500000°", u"0°30'00.00\" S", u"0° 30.000' S"},
        {FormatLatitude, 0, u"0.000000°", u"0°00'00.00\" N", u"0° 0.000' N"},
        {FormatLongitude, -10.515625, u"-10.515625°", u"10°30'56.25\" W", u"10° 30.938' W"},
        {FormatLongitude, 179.5, u"179.500000°", u"179°30'00.00\" E", u"179° 30.000' E"},
        {FormatDegrees, -10.5, u"-10.500000", u"10:30:00.00", u"10:30.000"},
        {FormatDegrees, 10.9999999, u"11.000000", u"10:59:59.99", u"10:60.000"},
    };
    for (const auto& c : cases) {
        const char16_t* const expected[] = {c.decimal, c.seconds, c.minutes, u""};
        for (int32_t style = 0; style < 4; ++style) {
            CStringImpl text(u"old");
            EXPECT_TRUE(c.format(text, c.degrees, static_cast<EDegreeStyle>(style)));
            EXPECT_EQ(text.Text(), expected[style]);
        }
    }
}

TEST(CoordinateText, RefusesValuesOutside) {
    CStringImpl text(u"old");
    for (const double limit : {90.0, -90.0, std::nan("")}) {
        EXPECT_FALSE(FormatLatitude(text, limit, EDegreeStyle::Decimal));
        EXPECT_FALSE(FormatLongitude(text, limit * 2, EDegreeStyle::Decimal));
        EXPECT_FALSE(FormatDegrees(text, limit * 2, EDegreeStyle::Decimal));
    }
    EXPECT_EQ(text.Text(), u"old");
    EXPECT_TRUE(FormatLatitude(text, 89.999, EDegreeStyle::Decimal));
    EXPECT_TRUE(FormatLongitude(text, -179.999, EDegreeStyle::Decimal));
}
