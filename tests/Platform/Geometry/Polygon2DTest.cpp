/*
 * Tests polygon containment, area, centroid and nearest points, along with ellipses and lines
 * against boxes. Containment gets the most attention: fixed cases settle which edges belong to a
 * polygon, a cut box shows that neighbours neither overlap nor leave gaps, and random
 * self-crossing polygons are compared with a ray count written out in the test. The remaining
 * tests use small integer figures whose answers can be worked out by hand, including ties,
 * degenerate shapes and rounding.
 */
#include "Platform/Geometry/Polygon2D.h"

#include <gtest/gtest.h>

#include <random>

using namespace z48PGeometry2D;

namespace {

const std::vector<vec2i> kSquare = {{0, 0}, {10, 0}, {10, 10}, {0, 10}};

}  // namespace

TEST(Polygon2D, LowerAndLeftEdgesAreInside) {
    const std::pair<vec2i, bool> cases[] = {{{5, 5}, true}, {{0, 5}, true},   {{10, 5}, false},
                                            {{5, 0}, true}, {{5, 10}, false}, {{0, 0}, true}};
    for (const auto& [p, inside] : cases) {
        EXPECT_EQ(IsPointInPolygon(kSquare, p), inside) << p.x << ' ' << p.y;
        // Reversing the corners changes the winding but must not change which edges count as
        // inside.
        const std::vector<vec2i> reversed(kSquare.rbegin(), kSquare.rend());
        EXPECT_EQ(IsPointInPolygon(reversed, p), inside) << p.x << ' ' << p.y;
    }
    EXPECT_FALSE(IsPointInPolygon({}, vec2i(0, 0)));
}

// A box cut into triangles round a random point: every point of the box lies in exactly one of them.
TEST(Polygon2D, NeighboursShareNoPoint) {
    std::mt19937 random(7);
    std::uniform_int_distribution<int32_t> coordinate(1, 39);
    for (int round = 0; round < 50; ++round) {
        // The middle stays between 1 and 39, strictly inside the box, so none of the four
        // triangles collapses to a line.
        const vec2i middle(coordinate(random), coordinate(random));
        // The first corner is repeated at the end so that corners[i + 1] closes the ring for i =
        // 3.
        const std::vector<vec2i> corners = {{0, 0}, {40, 0}, {40, 40}, {0, 40}, {0, 0}};
        // The first column relies on a default vec2i being zero. Both loops stop before 40 because
        // the right and upper edges are outside.
        for (vec2i p; p.x < 40; ++p.x) {
            for (p.y = 0; p.y < 40; ++p.y) {
                int hits = 0;
                for (int i = 0; i < 4; ++i)
                    hits += IsPointInPolygon(std::vector{middle, corners[i], corners[i + 1]}, p);
                ASSERT_EQ(hits, 1) << p.x << ' ' << p.y << " round " << middle.x << ' ' << middle.y;
            }
        }
    }
}

// Self-crossing polygons against the crossings of a ray, written down as they are defined.
TEST(Polygon2D, EvenOddRule) {
    std::mt19937 random(11);
    // The grid is small on purpose for the check: points often fall on corners and edges, and
    // horizontal edges and repeated corners turn up.
    std::uniform_int_distribution<int32_t> coordinate(0, 12);
    for (int round = 0; round < 20000; ++round) {
        std::vector<vec2i> polygon(3 + round % 6);
        for (vec2i& p : polygon) p = {coordinate(random), coordinate(random)};
        const vec2i p(coordinate(random), coordinate(random));
        int crossings = 0;
        for (size_t i = 0; i < polygon.size(); ++i) {
            auto [low, high] = std::pair(polygon[i], polygon[(i + 1) % polygon.size()]);
            if (low.y > high.y) std::swap(low, high);
            // The lower end counts and the upper does not, so a ray through a corner joining a
            // rising pair of edges crosses once. Horizontal edges are always skipped here, which
            // also keeps the division below from dividing by zero.
            if (p.y < low.y || p.y >= high.y) continue;
            // The ray runs toward larger x. For the edge from (0, 0) to (10, 10) and p = (3, 5)
            // the crossing is at x = 5, and 3 < 5 counts it; a point on the edge does not count
            // it.
            crossings += p.x < low.x + (high.x - low.x) * (p.y - low.y) / static_cast<long double>(high.y - low.y);
        }
        ASSERT_EQ(IsPointInPolygon(polygon, p), crossings % 2 == 1) << "round " << round;
        ASSERT_EQ(IsPointInPolygon(std::vector<vec2d>(polygon.begin(), polygon.end()), vec2d(p)), crossings % 2 == 1);
    }
}

TEST(Polygon2D, AreaAndCentre) {
    EXPECT_EQ(GetPolygonArea(kSquare), 100);
    // The sign carries the winding: counter-clockwise is positive, clockwise negative. Fewer than
    // three points enclose nothing.
    EXPECT_EQ(GetPolygonArea(std::vector<vec2i>(kSquare.rbegin(), kSquare.rend())), -100);
    EXPECT_EQ(GetPolygonArea(std::span(kSquare).first(2)), 0);
    EXPECT_TRUE(IsPolygonCounterClockwise(kSquare));

    vec2i center;
    EXPECT_TRUE(GetPolygonCentroid(kSquare, center));
    EXPECT_EQ(center, vec2i(5, 5));
    const std::vector<vec2i> triangle = {{0, 0}, {3, 0}, {0, 3}};
    EXPECT_TRUE(GetPolygonCentroid(triangle, center));
    EXPECT_EQ(center, vec2i(1, 1));
    EXPECT_TRUE(GetPolygonVertexMean(std::vector<vec2i>{{0, 0}, {1, 0}, {0, 1}}, center));
    // The mean is (1/3, 1/3), which becomes (0, 0) in integers.
    EXPECT_EQ(center, vec2i(0, 0));
    // Points on one line enclose no area to weigh by, so there is no centroid and the call reports
    // failure.
    EXPECT_FALSE(GetPolygonCentroid(std::vector<vec2i>{{0, 0}, {1, 1}, {2, 2}}, center));

    // A small square at the far corner of the map keeps its area.
    const z48PVec2<float> far(16000000, 8000000);
    // The products of these coordinates are near 1.28e14, where neighbouring floats lie 2^23
    // apart, so summing them in float would lose an area of 2.
    EXPECT_EQ(GetPolygonArea(std::vector{far, far + z48PVec2<float>(2, 0), far + z48PVec2<float>(2, 2)}), 2);
}

TEST(Polygon2D, NearestOfASet) {
    size_t index = 9;
    // The first two points are both 5 away, and the earlier one wins the tie.
    EXPECT_EQ(GetNearestPointInSet(std::vector<vec2i>{{5, 0}, {-5, 0}, {0, 9}}, vec2i(0, 0), &index), vec2i(5, 0));
    EXPECT_EQ(index, 0u);
    // The corner (10, 10) is 3 and 4 away, a distance of exactly 5, so the limit itself still
    // counts.
    EXPECT_TRUE(IsAnyPointWithin(kSquare, vec2i(13, 14), 5));
    EXPECT_FALSE(IsAnyPointWithin(kSquare, vec2i(13, 14), 4));
}

TEST(Polygon2D, Ellipses) {
    const recti box(0, 0, 20, 10);
    // The centre is (10, 5) with radii 10 and 5. From (-30, -15) the offset (-40, -20) shrinks by
    // the root of 32 to about (-7.07, -3.54), giving (2.93, 1.46) and so (3, 1). The centre itself
    // has no direction and goes to the top.
    const std::pair<vec2i, vec2i> cases[] = {
        {{10, 20}, {10, 10}}, {{10, 5}, {10, 10}}, {{10, -1}, {10, 0}}, {{30, 5}, {20, 5}}, {{-30, -15}, {3, 1}}};
    for (const auto& [p, expected] : cases) EXPECT_EQ(GetEllipsePointToward(box, p), expected) << p.x << ' ' << p.y;
    EXPECT_TRUE(IsPointInEllipse(box, vec2i(20, 5)));
    // The point is in the box but not the ellipse: 0.8 squared plus 0.8 squared is 1.28, more than
    // 1.
    EXPECT_FALSE(IsPointInEllipse(box, vec2i(18, 9)));
    EXPECT_TRUE(IsPointNearEllipse(box, vec2i(22, 5), 2));
}

TEST(Polygon2D, LinesThroughABox) {
    const recti box(0, 0, 10, 10);
    EXPECT_TRUE(IsBoxCutByLine(box, vec2i(-1, 5), vec2i(3, 6)));
    // A line running along the border of the box counts as cutting it.
    EXPECT_TRUE(IsBoxCutByLine(box, vec2i(0, 0), vec2i(10, 0)));
    EXPECT_FALSE(IsBoxCutByLine(box, vec2i(0, 11), vec2i(11, 11)));
}
