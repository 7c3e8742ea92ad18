#include "Platform/Core/Numbers.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Numbers, OutOfRangeBecomesTheNearestLimit) {
    EXPECT_EQ(z48Saturate<int32_t>(2147483648.0), INT32_MAX);
    EXPECT_EQ(z48Saturate<int32_t>(-2147483904.0f), INT32_MIN);
    EXPECT_EQ(z48Saturate<int64_t>(9.3e18), INT64_MAX);
    EXPECT_EQ(z48Saturate<uint32_t>(-1.0), 0u);
    EXPECT_EQ(z48Saturate<uint16_t>(-1), 0);
    EXPECT_EQ(z48Saturate<int16_t>(70000u), INT16_MAX);
    EXPECT_EQ(z48Saturate<int32_t>(std::nan("")), 0);
    EXPECT_EQ(z48Saturate<int32_t>(2147483647.0), INT32_MAX);
    EXPECT_EQ(z48Saturate<int32_t>(-1.9), -1);
}

TEST(Numbers, RoundingGoesAwayFromZero) {
    EXPECT_EQ(z48Round<int32_t>(2.5), 3);
    EXPECT_EQ(z48Round<int32_t>(-2.5), -3);
    EXPECT_EQ(z48Round<int32_t>(0.4), 0);
}

TEST(Numbers, DivisionSurvivesZeroAndTheOneOverflow) {
    EXPECT_EQ(z48Divide(7, 0), 0);
    EXPECT_EQ(z48Divide(7, 0, 9), 9);
    EXPECT_EQ(z48Divide(INT32_MIN, -1), INT32_MIN);
    EXPECT_EQ(z48Divide(-7, 2), -3);
}
