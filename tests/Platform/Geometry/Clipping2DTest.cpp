/*
 * Tries the clipping functions on small shapes worked out by hand, then on thousands of random
 * ones. For lines, the length that comes back is compared with VisibleLength, which finds it
 * another way. For polygons, random points have to lie in the result exactly when they lie in both
 * the polygon and the clip area. The functions write into arrays of the caller and return a view
 * of the result, so it has to be used or copied before the arrays serve again.
 */
#include "Platform/Geometry/Clipping2D.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

using namespace z48PGeometry2D;

namespace {

// A copy outlasts the working arrays and, unlike a span, can be compared with ==.
template <class T>
std::vector<z48PVec2<T>> ToVector(std::span<const z48PVec2<T>> points) {
    return {points.begin(), points.end()};
}

// The part of a segment inside a box, from the parameters at which it passes the four lines.
double VisibleLength(const z48PEnvelope<double>& rect, const vec2d& a, const vec2d& b) {
    double from = 0, to = 1;
    const vec2d d = b - a;
    for (const auto& [start, way, low, high] :
         {std::tuple(a.x, d.x, rect.minX, rect.maxX), std::tuple(a.y, d.y, rect.minY, rect.maxY)}) {
        // The segment runs along this pair of lines: on or beyond one of them nothing counts as
        // visible, between them they set no limit.
        if (way == 0) {
            if (start <= low || start >= high) return 0;
            continue;
        }
        // From x = -5 to 15 and a box from 0 to 10, this gives 0.25 to 0.75 of a length of 20, so
        // 10 is visible.
        from = std::max(from, std::min((low - start) / way, (high - start) / way));
        to = std::min(to, std::max((low - start) / way, (high - start) / way));
    }
    return std::max(to - from, 0.0) * d.GetLength();
}

std::vector<vec2i> RandomRing(std::mt19937& random, int32_t limit) {
    std::uniform_int_distribution<int32_t> coordinate(0, limit);
    std::vector<vec2i> ring(3 + random() % 8);
    for (vec2i& p : ring) p = {coordinate(random), coordinate(random)};
    ring.push_back(ring[0]);
    return ring;
}

bool IsNearBorder(const std::vector<vec2i>& ring, const vec2i& p) {
    for (size_t i = 1; i < ring.size(); ++i) {
        // Cut points are rounded to whole numbers, which shifts edges a little. Points this close
        // could change sides and are not judged.
        if (GetDistanceToSegment(ring[i - 1], ring[i], p) < 4) return true;
    }
    return false;
}

recti BoxOf(const std::vector<vec2i>& points) {
    recti box;
    box.SetFromPoints(points);
    return box;
}

}  // namespace

TEST(Clipping2D, Segments) {
    const recti rect(0, 0, 10, 10);
    // Inside is only for segments clear of the border: one that starts at x = 0 counts as clipped,
    // though its points stay. Outside leaves both points as they were. Touching just a corner, as
    // (-5, 5) to (5, -5) does at (0, 0), is outside too.
    const struct {
        vec2i a, b;
        ESegmentClip result;
        vec2i newA, newB;
    } cases[] = {
        {{2, 2}, {8, 8}, ESegmentClip::Inside, {2, 2}, {8, 8}},
        {{5, 5}, {15, 5}, ESegmentClip::Clipped, {5, 5}, {10, 5}},
        {{-5, 5}, {15, 5}, ESegmentClip::Clipped, {0, 5}, {10, 5}},
        {{0, 5}, {5, 5}, ESegmentClip::Clipped, {0, 5}, {5, 5}},
        {{-5, -5}, {-1, 20}, ESegmentClip::Outside, {-5, -5}, {-1, 20}},
        {{-5, 5}, {5, -5}, ESegmentClip::Outside, {-5, 5}, {5, -5}},
    };
    for (const auto& c : cases) {
        vec2i a = c.a, b = c.b;
        EXPECT_EQ(ClipSegmentToRect(rect, a, b), c.result);
        EXPECT_EQ(a, c.newA);
        EXPECT_EQ(b, c.newB);
    }
    // Over the border by less than the tolerance.
    vec2d a(5, 10 - 1e-10), b(5, 10 + 1e-10);
    EXPECT_EQ(ClipSegmentToRect({0, 0, 10, 10}, a, b), ESegmentClip::Clipped);
    EXPECT_EQ(b, vec2d(5, 10));
}

TEST(Clipping2D, PolylinesComeInPieces) {
    const std::vector<vec2i> line = {{-5, 5}, {5, 5}, {15, 5}, {15, 8}, {5, 8}, {-5, 8}};
    std::vector<vec2i> out(line.size());
    int32_t cursor = 0;
    const recti rect(0, 0, 10, 10);
    EXPECT_EQ(ToVector(ClipPolylineToRect(line, cursor, out, rect)), (std::vector<vec2i>{{0, 5}, {5, 5}, {10, 5}}));
    // The next call goes on from point 2, (15, 5), which lies outside. The cursor is -1 once the
    // line is used up.
    EXPECT_EQ(cursor, 2);
    EXPECT_EQ(ToVector(ClipPolylineToRect(line, cursor, out, rect)), (std::vector<vec2i>{{10, 8}, {5, 8}, {0, 8}}));
    EXPECT_EQ(cursor, -1);

    std::mt19937 random(3);
    std::uniform_real_distribution<double> coordinate(-10, 20);
    const z48PEnvelope<double> exact(rect);
    for (int round = 0; round < 5000; ++round) {
        std::vector<vec2d> points(2 + round % 7), piece(points.size());
        for (vec2d& p : points) p = {coordinate(random), coordinate(random)};
        double expected = 0, length = 0;
        for (size_t i = 1; i < points.size(); ++i) expected += VisibleLength(exact, points[i - 1], points[i]);
        for (cursor = 0; cursor >= 0;) {
            const auto visible = ClipPolylineToRect(points, cursor, piece, exact);
            for (size_t i = 1; i < visible.size(); ++i) length += visible[i].GetDistance(visible[i - 1]);
            for (const vec2d& p : visible) ASSERT_EQ(exact.GetDistance(p), 0) << "round " << round;
        }
        ASSERT_NEAR(length, expected, 1e-9) << "round " << round;
    }
}

TEST(Clipping2D, PolygonsToABox) {
    const std::vector<vec2i> triangle = {{5, 5}, {15, 5}, {5, 15}, {5, 5}};
    std::vector<vec2i> a(20), b(20);
    const recti rect(0, 0, 10, 10);
    const auto clipped = ClipPolygonToRect({triangle, BoxOf(triangle), true}, rect, {a, b});
    // The long side runs along x + y = 20, through the corner (10, 10). The cut at one side of the
    // box makes a point there, and the cut at the other adds it again.
    EXPECT_EQ(ToVector(clipped), (std::vector<vec2i>{{5, 5}, {10, 5}, {10, 10}, {10, 10}, {5, 10}, {5, 5}}));
    EXPECT_EQ(clipped.data(), b.data());

    EXPECT_EQ(ClipPolygonToRect({triangle, BoxOf(triangle), true}, recti(0, 0, 20, 20), {a, b}).data(),
              triangle.data());
    // Touching from outside leaves at most the line in common.
    for (const vec2i& p : ClipPolygonToRect({triangle, BoxOf(triangle), true}, recti(0, 0, 5, 20), {a, b})) {
        EXPECT_EQ(p.x, 5);
    }
    // An array that is too short leaves nothing.
    EXPECT_TRUE(ClipPolygonToRect({triangle, BoxOf(triangle), true}, rect, {std::span(a).first(4), b}).empty());

    const std::vector<vec2i> line = {{-5, 2}, {5, 2}, {5, 7}};
    EXPECT_EQ(ToVector(ClipPolygonToRect({line, BoxOf(line), false}, rect, {a, b})),
              (std::vector<vec2i>{{0, 2}, {5, 2}, {5, 7}}));
}

TEST(Clipping2D, PolygonsToAHalfPlane) {
    const std::vector<vec2i> square = {{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}};
    std::vector<vec2i> out(8);
    // Sides are meant with y growing downwards: on the way from (5, -1) to (5, 11), the right hand
    // points to smaller x, so 0 to 5 remains.
    EXPECT_EQ(ToVector(ClipPolygonToHalfPlane(square, true, vec2i(5, -1), vec2i(5, 11), ELineSide::Right, out)),
              (std::vector<vec2i>{{0, 0}, {5, 0}, {5, 10}, {0, 10}, {0, 0}}));
    EXPECT_EQ(ToVector(ClipPolygonToHalfPlane(square, true, vec2i(0, 0), vec2i(10, 10), ELineSide::Left, out)),
              (std::vector<vec2i>{{0, 0}, {10, 0}, {10, 10}, {0, 0}}));
}

// A point belongs to what remains exactly when it belongs to the polygon and to what it is clipped to.
TEST(Clipping2D, WhatRemainsIsWhatBothHave) {
    std::mt19937 random(5);
    std::uniform_int_distribution<int32_t> coordinate(0, 1000);
    std::vector<vec2i> a(200), b(200);
    const recti rect(200, 300, 700, 900);
    const std::vector<vec2i> convex = {{500, 100}, {900, 400}, {600, 950}, {150, 600}, {500, 100}};
    for (int round = 0; round < 3000; ++round) {
        const std::vector<vec2i> ring = RandomRing(random, 1000);
        // Copied at once, as the next clipping writes into the same arrays.
        const std::vector<vec2i> inRect = ToVector(ClipPolygonToRect({ring, BoxOf(ring), true}, rect, {a, b}));
        const std::vector<vec2i> inConvex = ToVector(
            ClipPolygonToConvexPolygon({ring, BoxOf(ring), true}, convex, BoxOf(convex), ELineSide::Right, {a, b}));
        for (int i = 0; i < 30; ++i) {
            const vec2i p(coordinate(random), coordinate(random));
            if (IsNearBorder(ring, p)) continue;
            const bool inside = IsPointInPolygon(ring, p);
            // Points near the box are judged too: its sides are straight along whole numbers, so
            // cut points round along them and not across. The slanting sides of the convex polygon
            // do shift, hence the check below.
            ASSERT_EQ(IsPointInPolygon(inRect, p), inside && rect.Contains(p)) << "round " << round;
            if (IsNearBorder(convex, p)) continue;
            ASSERT_EQ(IsPointInPolygon(inConvex, p), inside && IsPointInPolygon(convex, p)) << "round " << round;
        }
    }
}
