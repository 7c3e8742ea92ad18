/*
 * Checks three- and four-component vectors of integer and floating kinds, and the blending of
 * packed colors. The cases concentrate on integer lengths, on division by zero, which is logged
 * and otherwise harmless, and on comparisons that hold only if they hold in all components.
 */
#include "Platform/Geometry/Vector3.h"

#include <gtest/gtest.h>

#include "Platform/Geometry/Vector4.h"
#include "Platform/Image/LerpColor.h"
#include "tests/support/TestPlatform.h"

using vec4 = z48PVector4<float>;
using vec4i = z48PVector4<int32_t>;

// Every operation exists for every kind.
template class z48PVector3<int32_t>;
template class z48PVector3<float>;
template class z48PVector3<double>;
template class z48PVector4<int32_t>;
template class z48PVector4<float>;
template class z48PVector4<double>;

TEST(Vector3, OrderNeedsAllComponents) {
    EXPECT_TRUE(vec3(1, 2, 3) < vec3(2, 3, 4));
    EXPECT_FALSE(vec3(1, 5, 3) < vec3(2, 3, 4));
    // Neither vector is less than the other, so this order is only partial and unfit for sorting.
    EXPECT_FALSE(vec3(1, 5, 3) > vec3(2, 3, 4));
    EXPECT_FALSE(vec4(1, 2, 3, 4) < vec4(2, 3, 4, 4));
}

TEST(Vector3, ProductsFollowTheRightHand) {
    EXPECT_EQ(vec3::UnitX().Cross(vec3::UnitY()), vec3::UnitZ());
    // The fourth components, 7 and 9, take no part in the product and come out as 0.
    EXPECT_EQ(vec4(1, 0, 0, 7).Cross(vec4(0, 1, 0, 9)), vec4(0, 0, 1, 0));
    EXPECT_EQ(vec3i(50000, 0, 50000).Dot({50000, 1, 50000}), 5000000000);
}

TEST(Vector3, NormalizeDividesByTheLengthOfTheKind) {
    const auto unit = [](auto v) { return v.Normalize(), v; };
    EXPECT_EQ(unit(vec3i(7, 0, 0)), vec3i(1, 0, 0));
    // The length 1.73 becomes 1 in whole numbers, so dividing by it changes nothing.
    EXPECT_EQ(unit(vec3i(1, 1, 1)), vec3i(1, 1, 1));
    // The squared length, 10 to the power of 10, does not fit 32 bits.
    EXPECT_EQ(unit(vec3i(100000, 0, 0)), vec3i(1, 0, 0));
    EXPECT_EQ(unit(vec3(0, 0, 0)), vec3(0, 0, 0));
    EXPECT_EQ(unit(vec4(0, 0, 3, 4)), vec4(0, 0, 0.6f, 0.8f));
}

TEST(Vector3, LengthAndComponentLimits) {
    vec3 v(0, 6, -8);
    v.ClampMinLength(5);
    EXPECT_EQ(v, vec3(0, 6, -8));
    v.ClampMaxLength(5);
    EXPECT_EQ(v, vec3(0, 3, -4));
    v.Clamp(2);
    EXPECT_EQ(v, vec3(0, 2, -2));
    v.Clamp(vec3(1, 3, 1));
    EXPECT_EQ(v, vec3(0, 2, -1));
    v.Clamp(1, 5);
    EXPECT_EQ(v, vec3(1, 2, 1));
}

// Evaluated by the compiler, so this division must remain usable in constant expressions; 7 / 2 is
// cut to 3.
static_assert(vec3i(2, 4, 7) / 2 == vec3i(1, 2, 3));

TEST(Vector3, DivisionByZeroIsZeroOrChangesNothing) {
    TestPlatform platform;
    EXPECT_EQ(vec3i(2, 4, 6) / 0, vec3i());
    EXPECT_EQ(vec4i(2, 4, 6, 8) / vec4i(1, 2, 0, 4), vec4i());
    vec4 v(2, 4, 6, 8);
    v /= 0;
    v /= vec4(1, 2, 0, 4);
    EXPECT_EQ(v, vec4(2, 4, 6, 8));
    EXPECT_EQ(platform.log.Count("Assert - \"Scalar != (T)0\""), 1u);
    EXPECT_EQ(platform.log.Count("Assert - \"false\""), 4u);
    EXPECT_EQ(platform.log.Count("Platform/Geometry/Vector4"), 3u);
}

TEST(LerpColor, BlendsEachChannel) {
    EXPECT_EQ(LerpColor(0xFF0010FF, 0x00FF2001, 0), 0xFF0010FFu);
    EXPECT_EQ(LerpColor(0xFF0010FF, 0x00FF2001, 1), 0x00FF2001u);
    // Channels are cut, not rounded: 127.5 becomes 0x7F, while 0x10 and 0x20 meet at 0x18.
    EXPECT_EQ(LerpColor(0xFF0010FF, 0x00FF2001, 0.5f), 0x7F7F1880u);
}
