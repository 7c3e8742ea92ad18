#include <gtest/gtest.h>

#include "Platform/Text/DString.h"
#include "Platform/Time/Time.h"
#include "tests/support/TestClock.h"

namespace {

constexpr z48PSystemTime kFields = {.year = 2024, .month = 3, .day = 5, .hour = 7, .minute = 8, .second = 9};

}  // namespace

TEST(TimeText, Forms) {
    const z48PTime time(TestClock::kStart);
    z48PWString text;
    EXPECT_TRUE(time.FormatIso(text));
    EXPECT_EQ(text.View(), u"2024-3-5T7:8:9");
    EXPECT_TRUE(time.FormatAsc(text));
    EXPECT_EQ(text.View(), u"Tue Mar  5 07:08:09 2024");
    EXPECT_TRUE(time.FormatStyle(text, z48PTime::EStyle::Date));
    EXPECT_EQ(text.View(), u"03/05/24");
    EXPECT_TRUE(time.FormatStyle(text, z48PTime::EStyle::Time));
    EXPECT_EQ(text.View(), u"07:08:09");
    EXPECT_TRUE(FormatSystemTime(text, kFields, u'.', u':', false));
    EXPECT_EQ(text.View(), u"2024.03.05 07:08:09");
    EXPECT_TRUE(FormatSystemTime(text, kFields, u'.', u':', true));
    EXPECT_EQ(text.View(), u"07:08:09");
}

TEST(TimeText, ParsesDatesWithAnySeparators) {
    z48PSystemTime fields;
    EXPECT_TRUE(ParseDateTime(u"2024-3-5 7:8:09", fields, false));
    EXPECT_EQ(fields, kFields);
    EXPECT_TRUE(ParseDateTime(u"2024/03/05, 7", fields, false));
    EXPECT_EQ(fields, (z48PSystemTime{.year = 2024, .month = 3, .day = 5, .hour = 7}));
    EXPECT_TRUE(ParseDateTime(u"7:08", fields, true));
    EXPECT_EQ(fields, (z48PSystemTime{.hour = 7, .minute = 8}));

    for (const char16_t* text : {u"24-3-5", u"2024-13-5", u"2024", u"2024-3", u"2024-3-32", u" 2024-3-5", u"",
                                 u"2024-3-5 24:00", u"2024-3-5 007", u"20240305", u"99999999999999999999-1-1"}) {
        EXPECT_FALSE(ParseDateTime(text, fields, false)) << z48PAString(text).c_str();
    }
}

TEST(TimeText, ParsesIsoDates) {
    z48PSystemTime fields{.dayOfWeek = 4, .millisecond = 5};
    EXPECT_TRUE(ParseIsoDateTime(u"2024-03-05T07:08:09+02:00", fields));
    z48PSystemTime expected = kFields;
    expected.dayOfWeek = 4;
    expected.millisecond = 5;
    EXPECT_EQ(fields, expected);
    EXPECT_FALSE(ParseIsoDateTime(u"2024-03-05", fields));
    EXPECT_FALSE(ParseIsoDateTime(nullptr, fields));
}
