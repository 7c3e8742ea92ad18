/*
 * Checks time conditions one at a time, each with a moment at which it holds and one at which it
 * does not, often just beyond a bound. The call also lowers a validity, the time for which the
 * answer stays good.
 */
#include "SearchSys/src/Routing/Search/TimeConditions.h"

#include <gtest/gtest.h>

namespace {

// Marks a bound that is not set. The bounds come in pairs: minutes of the day, days, and years.
constexpr uint16_t kAny = UINT16_MAX;

z48PSystemTime At(int32_t year, int32_t month, int32_t day, int32_t hour = 12, int32_t minute = 0) {
    return z48PTime::FromFields(year, month, day, hour, minute, 0, 0).GetSystemTime();
}

TEST(TimeConditionsTest, HoldWithinTheirBounds) {
    const auto dates = [](uint8_t kind, uint16_t from, uint16_t to) {
        return TDtmEntry{{kAny, kAny, from, to, kAny, kAny}, 0x7F, kind};
    };
    // With years given this is one span, from 30 November 2010 to 31 January 2012, so July 2011 is
    // inside. Days are numbered as in a leap year: 335 is 30 November and 60 is 29 February in any
    // year.
    const TDtmEntry winters{{kAny, kAny, 335, 31, 2010, 2012}, 0x7F, 0};
    const TDtmEntry nights{{1320, 360, kAny, kAny, kAny, kAny}, 0x7F, 0};
    // Bit 0 is Sunday, so 0x20 is Friday. The night belongs to the day on which it begins:
    // Saturday at 2:00 is inside, Friday at 2:00 is not.
    const TDtmEntry fridayNights{{1320, 360, kAny, kAny, kAny, kAny}, 0x20, 0};
    const struct {
        TDtmEntry condition;
        z48PSystemTime inside, outside;
    } cases[] = {
        {{{420, 1140, kAny, kAny, kAny, kAny}, 0x7F, 0}, At(2024, 3, 5, 19, 0), At(2024, 3, 5, 19, 1)},
        {{{kAny, kAny, kAny, kAny, kAny, kAny}, 0x41, 0}, At(2024, 3, 3), At(2024, 3, 4)},     // weekends
        {{{kAny, kAny, kAny, kAny, kAny, kAny}, 0x41, 0x10}, At(2024, 3, 4), At(2024, 3, 9)},  // all other days
        {dates(0, 60, 60), At(2024, 2, 29), At(2023, 3, 1)},
        {winters, At(2010, 11, 30), At(2010, 11, 29)},
        {winters, At(2012, 1, 31), At(2012, 2, 1)},
        {winters, At(2011, 7, 1), At(2013, 1, 1)},
        {dates(3, 10, 12), At(2024, 5, 12), At(2024, 5, 13)},
        {dates(4, 0x0202, 0x0304), At(2024, 3, 13), At(2024, 3, 14)},  // Monday to Wednesday of weeks 2 and 3
        {dates(4, 0x0202, 0x0304), At(2024, 3, 11), At(2024, 3, 4)},
        {dates(5, 0x0A02, 0x0B04), At(2024, 3, 12), At(2024, 4, 9)},
        {dates(6, 1, kAny), At(2024, 3, 7), At(2024, 3, 8)},
        {dates(6 | 0x20, 1, kAny), At(2024, 3, 28), At(2024, 3, 7)},
        {dates(7, 10, kAny), At(2024, 3, 6), At(2024, 3, 13)},
        {dates(8, 1, kAny), At(2024, 3, 31), At(2024, 4, 7)},
        {nights, At(2024, 3, 5, 23, 30), At(2024, 3, 6, 6, 1)},
        {nights, At(2024, 3, 6, 6, 0), At(2024, 3, 6, 21, 59)},
        {fridayNights, At(2024, 3, 9, 2), At(2024, 3, 9, 23)},
        {fridayNights, At(2024, 3, 8, 22), At(2024, 3, 8, 2)},
        {dates(0, 305, 121), At(2024, 12, 15), At(2025, 5, 1)},  // a pass in winter
        {dates(0, 305, 121), At(2025, 4, 30), At(2025, 10, 30)},
        {dates(3, 28, 3), At(2024, 5, 30), At(2024, 6, 4)},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        // Starts at the greatest value, so that any limit the condition sets will show.
        int64_t validity = INT64_MAX;
        EXPECT_TRUE(IsTimeConditionActive({&each.condition, 1}, each.inside, validity));
        const z48PTime inside = z48PTime::FromSystemTime(each.inside), outside = z48PTime::FromSystemTime(each.outside);
        if (inside < outside) {
            // The answer must not be said to hold beyond a moment at which the condition is known
            // to have ended.
            EXPECT_LE(validity, outside.GetMicroseconds() - inside.GetMicroseconds());
        }
        EXPECT_FALSE(IsTimeConditionActive({&each.condition, 1}, each.outside, validity));
    }
}

}  // namespace
