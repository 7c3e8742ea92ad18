/*
 * Tests thinning a polyline, dropping nearly collinear points and finding the nearest point on a
 * line. Simplification works on indices into the points, so the tests compare index lists instead
 * of coordinates. Hand-made cases cover preset indices and very short input, and a recursive
 * version in the test provides the expected result for random lines.
 */
#include "Platform/Geometry/Polyline2D.h"

#include <gtest/gtest.h>

#include <random>

using namespace z48PGeometry2D;

namespace {

using Indices = z48std::vector<uint32_t>;

// The textbook's form, which calls itself.
void KeepFarthest(const std::vector<vec2i>& points, size_t from, size_t to, double limit, std::set<uint32_t>& kept) {
    // Starting at from marks that nothing has been found yet. The limit is a squared distance, and
    // a point must exceed it strictly to be kept.
    size_t farthest = from;
    double distance = limit;
    for (size_t i = from + 1; i < to; ++i) {
        const vec2d p(points[i]);
        // The distance is to the segment, not to the endless line through it, so points beyond an
        // end are measured to that end.
        const vec2d nearest = GetNearestPointOnSegment(vec2d(points[from]), vec2d(points[to]), p);
        if (nearest.GetSquaredDistance(p) > distance) {
            distance = nearest.GetSquaredDistance(p);
            farthest = i;
        }
    }
    if (farthest == from) return;
    // The farthest point lies strictly between the ends, so both halves are shorter and the
    // recursion stops. The ends themselves are never inserted; the caller has to put them in.
    kept.insert(static_cast<uint32_t>(farthest));
    KeepFarthest(points, from, farthest, limit, kept);
    KeepFarthest(points, farthest, to, limit, kept);
}

}  // namespace

TEST(Polyline2D, SimplifyKeepsWhatMatters) {
    const struct {
        std::vector<vec2i> points;
        int32_t tolerance;
        // The first list goes in as indices that must stay, the second is what comes out. In the
        // third case index 1 survives a tolerance of 50 because it was given.
        Indices given, kept;
        bool fewer;
    } cases[] = {
        {{{0, 0}, {10, 1}, {20, 0}}, 2, {}, {0, 2}, true},
        {{{0, 0}, {10, 1}, {20, 0}}, 0, {}, {0, 1, 2}, false},
        {{{0, 0}, {10, 1}, {20, 0}}, 50, {1}, {0, 1, 2}, false},
        // A corner too close to the point before it.
        {{{0, 0}, {1, 0}, {1, 100}}, 5, {}, {0, 2}, true},
        {{{3, 3}}, 5, {}, {0}, false},
        {{}, 5, {}, {}, false},
    };
    for (const auto& c : cases) {
        Indices kept = c.given;
        EXPECT_EQ(SimplifyPolyline(c.points, c.tolerance, kept), c.fewer);
        EXPECT_EQ(kept, c.kept);
    }
}

TEST(Polyline2D, SimplifyAsTheTextbookDoes) {
    std::mt19937 random(1);
    // Each step moves at least 1000 in x, more than the tolerance of 990, so no point comes too
    // close to the one before it, a case the recursive version does not treat specially.
    std::uniform_int_distribution<int32_t> step(1000, 9999);
    for (int round = 0; round < 300; ++round) {
        std::vector<vec2i> points = {{0, 0}};
        for (int i = 1; i < 60; ++i)
            points.push_back(points.back() + vec2i(step(random), step(random) * (random() % 2 ? 1 : -1)));
        std::set<uint32_t> expected = {0, 59};
        // The recursive version compares squared distances, so the tolerance is squared here,
        // whereas SimplifyPolyline takes it plain.
        KeepFarthest(points, 0, 59, 990.0 * 990.0, expected);
        Indices kept;
        SimplifyPolyline(points, 990, kept);
        ASSERT_EQ(kept, Indices(expected.begin(), expected.end())) << "round " << round;
    }
}

TEST(Polyline2D, NearCollinearPointsGo) {
    // The middle point is exactly 1 off the line: a tolerance of 1 drops it, and 0 keeps all
    // three.
    for (const auto& [tolerance, count] : {std::pair(1, 2u), {0, 3u}}) {
        std::vector<vec2i> points = {{0, 0}, {5, 1}, {10, 0}};
        EXPECT_EQ(RemoveNearCollinearPoints(points, tolerance), count);
        // The survivors are moved to the front, so the last point is found at count - 1.
        EXPECT_EQ(points[count - 1], vec2i(10, 0));
    }
}

TEST(Polyline2D, NearestPoint) {
    const std::vector<vec2i> square = {{0, 0}, {10, 0}, {10, 10}, {0, 10}};
    size_t segment;
    // The last argument closes the line. Without the segment from (0, 10) back to (0, 0), number
    // 3, the point (0, 5) would not be on it.
    EXPECT_EQ(GetNearestPointOnPolyline(square, vec2i(-1, 5), &segment, true), vec2i(0, 5));
    EXPECT_EQ(segment, 3u);
    EXPECT_EQ(GetNearestPointOnPolyline(square, vec2i(12, 12), &segment), vec2i(10, 10));
    // The corner (10, 10) belongs to segments 1 and 2, and the lower number is reported.
    EXPECT_EQ(segment, 1u);

    EXPECT_TRUE(IsPointNearPolyline(std::span(square).first(2), vec2i(5, 1), 2));
    EXPECT_FALSE(IsPointNearPolyline(std::span(square).first(2), vec2i(12, 0), 2));
    // A single point forms no segment, so nothing is near it, not even the point itself.
    EXPECT_FALSE(IsPointNearPolyline(std::span(square).first(1), vec2i(0, 0), 2));
}
