/*
 * Pins down the arithmetic of fixed-point numbers and two-component vectors where kinds differ:
 * rounding, saturation, integer truncation, wide distances and unsigned wrapping.
 */
#include "Platform/Geometry/Vector2.h"

#include <gtest/gtest.h>

using vec2u = z48PVec2<uint16_t>;
using vec2f = z48PVec2<float>;

TEST(Fixed, RoundsAndTruncatesAsDescribed) {
    EXPECT_EQ(z48PFixed(1.5) * z48PFixed(2), z48PFixed(3));
    EXPECT_EQ(z48PFixed(3) / z48PFixed(1.5), z48PFixed(2));
    // The raw quotient -1.5 is cut towards zero to -1, while the conversion below rounds -0.5 raw
    // units away from zero to -1.
    EXPECT_EQ((z48PFixed::FromRaw(-3) / z48PFixed(2)).GetRaw(), -1);
    EXPECT_EQ(z48PFixed(-0.5 / 65536).GetRaw(), -1);
    EXPECT_EQ(z48PFixed(1) / z48PFixed(), z48PFixed());
    EXPECT_EQ(z48PFixed(1e9).GetRaw(), INT32_MAX);
}

TEST(Vector2, OrderNeedsBothComponents) {
    EXPECT_FALSE(vec2i(1, 5) < vec2i(2, 5));
    EXPECT_TRUE(vec2i(1, 4) < vec2i(2, 5));
}

TEST(Vector2, DistancesOnTheMapDoNotOverflow) {
    EXPECT_EQ(vec2i(0, 0).GetDistance({3, 4}), 5);
    EXPECT_EQ(vec2i(0, 0).GetDistance({1, 1}), 1);
    EXPECT_EQ(vec2i(0, 0).GetDistance({100000, 100000}), 141421);
    EXPECT_EQ(vec2i(100000, 100000).GetLength(), 141421);
    // The difference of 36,000,000 squared needs 64 bits.
    EXPECT_EQ(vec2i(-18000000, 0).GetSquaredDistance({18000000, 0}), 1296000000000000);
    EXPECT_NEAR(vec2i(0, 0).GetDistanceFast({300000, 400000}), 500000, 5);
}

TEST(Vector2, LengthChangesByKind) {
    vec2f v(6, 8);
    v.ClampMaxLength(5);
    EXPECT_EQ(v, vec2f(3, 4));
    v.NormalizeFast();
    EXPECT_NEAR(v.x, 0.6f, 1e-5f);
    vec2i whole(6, 8);
    whole.ClampMaxLength(5);
    // The integer kind loses the factor 5 / 10 to truncation, so the vector collapses to zero
    // instead of becoming (3, 4).
    EXPECT_EQ(whole, vec2i(0, 0));
    vec2d zero;
    zero.SetLength(5);
    zero.NormalizeFast();
    EXPECT_EQ(zero, vec2d(0, 0));
}

TEST(Vector2, UnsignedComponentsWrap) {
    vec2u v(5, 7);
    v.Abs();
    EXPECT_EQ(v, vec2u(5, 7));
    // Negation works modulo 65536, so 5 becomes 65531.
    EXPECT_EQ(-v, vec2u(65531, 65529));
    v.Clamp(6);
    EXPECT_EQ(v, vec2u(5, 6));
}
