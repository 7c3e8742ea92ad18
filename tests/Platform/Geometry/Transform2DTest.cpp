/*
 * Tests moving, turning and scaling points in the plane, shifting points and segments to one side
 * of a line, and the bounds of a turned box. Integer cases fix the rounding and random ones check
 * geometric properties. Which side counts as above depends on the line, so the same points are
 * tried with the line's ends exchanged.
 */
#include "Platform/Geometry/Transform2D.h"

#include <gtest/gtest.h>

#include <random>

using namespace z48PGeometry2D;

namespace {

constexpr vec2i kOrigin;

// The point is taken by value and handed to the change by reference, so a function that works in
// place can be used inside a comparison.
template <class P, class F>
P After(P point, F change) {
    change(point);
    return point;
}

}  // namespace

TEST(Transform2D, IntegersAreRoundedAsAnOffsetFromTheCentre) {
    const double sine = 0.5, cosine = 0.8660254;
    EXPECT_EQ(After(vec2i(10, 0), [](vec2i& p) { RotatePoint(p, 1, 0, kOrigin); }), vec2i(0, 10));
    // The sine comes before the cosine. A turn of 30 degrees gives (8.66, 5), rounded to (9, 5).
    EXPECT_EQ(After(vec2i(10, 0), [&](vec2i& p) { RotatePoint(p, sine, cosine, kOrigin); }), vec2i(9, 5));
    EXPECT_EQ(After(vec2i(3, 0), [](vec2i& p) { ScalePoint(p, {0.5, 2}, {1, 0}); }), vec2i(2, 0));
    // The offset from the centre is 3 * 0.5 = 1.5, which rounds to 2 and gives y = 1 + 2 = 3.
    EXPECT_EQ(After(vec2i(3, 4), [](vec2i& p) { ScalePointY(p, 0.5, {1, 1}); }), vec2i(3, 3));
    EXPECT_EQ(After(vec2i(0, 0), [](vec2i& p) { OffsetPoint(p, {0.5, -0.5}); }), vec2i(1, -1));
    // The offset is rounded before it is added, halves away from zero: 1 + (-1) = 0. Rounding the
    // sum 0.5 would give 1 instead.
    EXPECT_EQ(After(vec2i(1, 1), [](vec2i& p) { OffsetPoint(p, {0.5, -0.5}); }), vec2i(2, 0));
}

TEST(Transform2D, BesideALine) {
    const struct {
        // For level lines above means larger y whichever way they run, but for upright ones the
        // side flips with the direction. The slanted line moves by 2 * (-0.8, 0.6) = (-1.6, 1.2),
        // rounded to (-2, 1). Equal ends give no direction, so the point stays.
        vec2i a, b, p, above, below;
    } cases[] = {
        {{0, 0}, {10, 0}, {5, 0}, {5, 2}, {5, -2}},   {{10, 0}, {0, 0}, {5, 0}, {5, 2}, {5, -2}},
        {{0, 0}, {0, 10}, {0, 5}, {2, 5}, {-2, 5}},   {{0, 10}, {0, 0}, {0, 5}, {-2, 5}, {2, 5}},
        {{0, 0}, {30, 40}, {0, 0}, {-2, 1}, {2, -1}}, {{7, 7}, {7, 7}, {5, 5}, {5, 5}, {5, 5}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(OffsetPointAboveLine(c.a, c.b, c.p, 2), c.above);
        EXPECT_EQ(OffsetPointBelowLine(c.a, c.b, c.p, 2), c.below);
    }
    // The flag picks the side seen along the direction: false gives the unit normal on the left,
    // true the one on the right.
    EXPECT_EQ(GetPerpendicular(vec2d(0, 0), vec2d(3, 4), false), vec2d(-0.8, 0.6));
    EXPECT_EQ(GetPerpendicular(vec2i(0, 0), vec2i(0, 7), true), vec2i(1, 0));
}

TEST(Transform2D, SegmentsMoveSideways) {
    const auto [a, b] = OffsetSegmentBelow(vec2d(0, 0), vec2d(10, 10), std::sqrt(2.0));
    EXPECT_LT(a.GetDistance({1, -1}) + b.GetDistance({11, 9}), 1e-12);

    std::mt19937 random(1);
    std::uniform_real_distribution<double> part(-10, 10);
    for (int i = 0; i < 200; ++i) {
        const vec2d from(part(random), part(random)), to(part(random), part(random));
        const auto [movedFrom, movedTo] = OffsetSegmentAbove(from, to, 3);
        // A sideways move keeps length and direction, so the difference between the ends must not
        // change.
        EXPECT_LT((movedTo - movedFrom).GetDistance(to - from), 1e-12);
        EXPECT_NEAR(GetDistanceToLine(from, to, movedFrom), 3, 1e-12);
        EXPECT_GT(movedFrom.y, from.y);
        // The version for segments must agree with the one for single points about side and
        // distance.
        EXPECT_LT(movedFrom.GetDistance(OffsetPointAboveLine(from, to, from, 3)), 1e-12);
    }
    // A segment without length has no side to move to.
    EXPECT_EQ(OffsetSegmentAbove(vec2i(5, 5), vec2i(5, 5), 3).first, vec2i(5, 5));
}

TEST(Transform2D, BoundsOfATurnedBox) {
    // The box turns about its centre (50, 25), and a quarter turn exchanges the half sizes 50 and
    // 25: x runs from 25 to 75 and y from -25 to 75.
    EXPECT_EQ(GetRotatedBounds(recti(0, 0, 100, 50), M_PI / 2), recti(25, -25, 75, 75));
    // Exchanged left and right edges are put in order, even without a turn.
    EXPECT_EQ(GetRotatedBounds(recti(10, 0, 0, 10), 0), recti(0, 0, 10, 10));
    EXPECT_NEAR(GetRotatedBounds(z48PEnvelope<float>(-1, -1, 1, 1), M_PI / 4).maxY, std::sqrt(2.0), 1e-5);
}
