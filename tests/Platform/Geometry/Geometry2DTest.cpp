/*
 * Checks the point, segment and line helpers in two dimensions, then the intersection functions
 * built for segments, lines and boxes. Most of it uses tables of cases whose integer answers were
 * rounded from known exact ones, and some tables are run again in doubles to show that both kinds
 * agree. Much of the rest concerns output arguments: whether they are written when a function
 * fails or has no clear answer, which callers must know before reading them.
 */
#include "Platform/Geometry/Geometry2D.h"

#include <gtest/gtest.h>

#include "Platform/Geometry/Intersection2D.h"

using namespace z48PGeometry2D;

TEST(Geometry2D, NearestPointOnASegment) {
    const struct {
        vec2i a, b, p, nearest;
        bool inside;
    } cases[] = {
        {{0, 0}, {10, 0}, {5, 5}, {5, 0}, true},
        {{0, 0}, {10, 0}, {-3, 4}, {0, 0}, false},
        {{0, 0}, {10, 0}, {15, 1}, {10, 0}, false},
        {{0, 0}, {3, 0}, {1, 0}, {1, 0}, true},
        {{0, 0}, {2, 2}, {1, 0}, {1, 1}, true},
        {{0, 0}, {-2, -2}, {-1, 0}, {-1, -1}, true},
        // From one end of the map to the other.
        {{-18000000, -9000000}, {18000000, 9000000}, {2, 1}, {2, 1}, true},
    };
    for (const auto& c : cases) {
        bool inside;
        EXPECT_EQ(GetNearestPointOnSegment(c.a, c.b, c.p, &inside), c.nearest);
        EXPECT_EQ(inside, c.inside);
        EXPECT_EQ(GetNearestPointOnSegment(vec2d(c.a), vec2d(c.b), vec2d(c.p), &inside),
                  inside ? ProjectPointOnLine(vec2d(c.a), vec2d(c.b), vec2d(c.p)) : vec2d(c.nearest));
    }
    // A segment without length returns its point but does not write the flag, so a caller has to
    // set it beforehand.
    bool untouched = true;
    EXPECT_EQ(GetNearestPointOnSegment(vec2i(4, 4), vec2i(4, 4), vec2i(9, 9), &untouched), vec2i(4, 4));
    EXPECT_TRUE(untouched);
}

TEST(Geometry2D, IntegersRoundHalfAwayFromZero) {
    EXPECT_EQ(GetPointAtRatio(vec2i(0, 0), vec2i(-3, 0), 0.5), vec2i(-2, 0));
    // The steps are 5 * 3 / 10 = 1.5 and -1.5, which round to 2 and -2. A zero denominator gives
    // the first point.
    EXPECT_EQ(GetPointAtFraction(vec2i(0, 0), vec2i(5, -5), 3, 10), vec2i(2, -2));
    EXPECT_EQ(GetPointAtFraction(vec2i(7, 8), vec2i(5, -5), 3, 0), vec2i(7, 8));
    // Distances are rounded too: 1.41 becomes 1 and 3.61 becomes 4.
    EXPECT_EQ(GetDistance(vec2i(0, 0), vec2i(1, 1)), 1);
    EXPECT_EQ(GetDistance(vec2i(0, 0), vec2i(2, 3)), 4);
}

TEST(Geometry2D, BesideAnEndIsNotNear) {
    const vec2i a(0, 0), b(10, 4);
    EXPECT_TRUE(IsPointNearSegment(a, b, vec2i(5, 3), 1));
    // The point is just 1 away from a, but its foot falls before a, so the tolerance of 5 does not
    // help.
    EXPECT_FALSE(IsPointNearSegment(a, b, vec2i(-1, 0), 5));
    // When both ends match the point, the first one wins.
    EXPECT_EQ(LocatePointInSegmentBox(a, a, a), EBoxPos::AtA);
}

TEST(Geometry2D, SidesAndAngles) {
    EXPECT_EQ(GetPointSideOfLine(vec2i(0, 0), vec2i(10, 0), vec2i(5, 1)), ELineSide::Left);
    EXPECT_EQ(GetPointSideOfLine(vec2i(0, 0), vec2i(10, 0), vec2i(5, -1)), ELineSide::Right);
    // A line through two equal points has no sides, so the answer is On.
    EXPECT_EQ(GetPointSideOfLine(vec2i(3, 3), vec2i(3, 3), vec2i(5, -1)), ELineSide::On);
    // Doubles get a small tolerance; 1e-10 off the line still counts as on it.
    EXPECT_EQ(GetPointSideOfLine(vec2d(0, 0), vec2d(1, 0), vec2d(5, 1e-10)), ELineSide::On);
    EXPECT_DOUBLE_EQ(GetAngleCos(vec2i(1, 0), vec2i(0, 0), vec2i(5, 5)), std::sqrt(0.5));
    EXPECT_DOUBLE_EQ(GetAngleSin(vec2i(1, 0), vec2i(0, 0), vec2i(5, -5)), -std::sqrt(0.5));
}

TEST(Intersection2D, SegmentsAndLines) {
    const struct {
        vec2i a, b, c, d;
        uint32_t flags;
        vec2i point;
    } cases[] = {
        {{0, 0}, {10, 10}, {0, 10}, {10, 0}, 6, {5, 5}},  {{0, 0}, {10, 10}, {20, 0}, {20, 30}, 4, {20, 20}},
        {{0, 0}, {10, 0}, {0, 5}, {10, 5}, 8, {-1, -1}},  {{0, 0}, {3, 1}, {0, 1}, {3, 0}, 6, {2, 1}},
        {{0, 0}, {10, 0}, {10, 0}, {10, 10}, 6, {10, 0}}, {{0, 0}, {1, 1}, {7, 0}, {7, 1}, 0, {7, 7}},
    };
    for (const auto& c : cases) {
        // Parallel lines leave this value in place; in the other cases the point is written even
        // when it lies on neither segment.
        vec2i point(-1, -1);
        EXPECT_EQ(GetSegmentIntersection(c.a, c.b, c.c, c.d, point), c.flags);
        EXPECT_EQ(point, c.point);
        EXPECT_EQ(GetSegmentIntersection(c.a, c.b, c.c, c.d), c.flags);
        EXPECT_EQ(GetSegmentIntersection(vec2d(c.a), vec2d(c.b), vec2d(c.c), vec2d(c.d)), c.flags);
    }
}

TEST(Intersection2D, TheRangeIsCheckedAfterThePointIsWritten) {
    vec2i point;
    // At x = 10 the line has y = 10, outside 0 to 5, so the call fails although the point is set.
    // The last argument switches the range check on.
    EXPECT_FALSE(IntersectVerticalLine(vec2i(0, 0), vec2i(10, 10), 10, 0, 5, point, true));
    EXPECT_EQ(point, vec2i(10, 10));
    EXPECT_TRUE(IntersectVerticalLine(vec2i(0, 0), vec2i(10, 20), 5, 0, 0, point, false));
    EXPECT_EQ(point, vec2i(5, 10));
}

TEST(Intersection2D, SegmentsAcrossABox) {
    const recti box(0, 0, 10, 10);
    const struct {
        vec2i a, b;
        int32_t count;
        vec2i first, second;
        bool insideA;
    } cases[] = {
        {{-5, 5}, {15, 5}, 2, {0, 5}, {10, 5}, false},
        {{15, 5}, {-5, 5}, 2, {10, 5}, {0, 5}, false},
        {{-5, -5}, {15, 15}, 2, {0, 0}, {10, 10}, false},
        {{5, 5}, {5, 20}, 1, {5, 10}, {}, true},
        {{2, 0}, {8, 0}, 0, {}, {}, false},
        {{2, 2}, {8, 8}, 0, {}, {}, true},
        {{-5, 20}, {-1, 0}, 0, {}, {}, false},
        // So steep that both crossings round to the same x.
        {{6, 100}, {5, -100}, 2, {6, 10}, {6, 0}, false},
    };
    for (const auto& c : cases) {
        vec2i points[2];
        bool insideA, insideB;
        EXPECT_EQ(GetSegmentRectIntersections(box, c.a, c.b, points, insideA, insideB), c.count);
        EXPECT_EQ(points[0], c.first);
        EXPECT_EQ(points[1], c.second);
        EXPECT_EQ(insideA, c.insideA);
    }
    EXPECT_FALSE(SegmentCrossesRectEdge(box, vec2i(2, 2), vec2i(8, 8)));
    EXPECT_TRUE(SegmentCrossesRectEdge(box, vec2i(5, 5), vec2i(5, 15)));
    EXPECT_TRUE(SegmentCrossesRectEdge(box, vec2i(-5, 5), vec2i(15, 5)));
    // Running along an edge is not crossing it.
    EXPECT_FALSE(SegmentCrossesRectEdge(box, vec2i(10, 2), vec2i(10, 8)));
    // At x = 0 this segment is already at y = 13.6, so it passes the corner outside.
    EXPECT_FALSE(SegmentCrossesRectEdge(box, vec2i(-5, 3), vec2i(3, 20)));
}
