/*
 * Runs the same three-dimensional geometry checks for whole numbers, floats and doubles, on inputs
 * chosen so that the exact answers are whole and survive integer arithmetic. The typed tests cover
 * planes, segments, boxes, spheres, polygons and curves, with many limits placed exactly on the
 * boundary. A last test, for doubles alone, compares segment distances and ray entrances with
 * brute-force sampling of seeded random input.
 */
#include "Platform/Geometry/Geometry3D.h"

#include <gtest/gtest.h>

#include <random>

#include "Platform/Core/Z48Std.h"

using namespace z48PGeometry3D;

// Explicit instantiation compiles the plane's ordinary members for each type, including those that
// no test calls.
template struct z48PPlane<int32_t>;
template struct z48PPlane<float>;
template struct z48PPlane<double>;

namespace {

// Every operation for every kind, on what has the same answer in all of them.
template <class T>
class Geometry3D : public testing::Test {};
using Kinds = testing::Types<int32_t, float, double>;
TYPED_TEST_SUITE(Geometry3D, Kinds);

}  // namespace

TYPED_TEST(Geometry3D, PlaneThroughPoints) {
    using V = z48PVector3<TypeParam>;
    const z48PPlane<TypeParam> ground(V(0, 0, 0), V(1, 0, 0), V(0, 1, 0));
    EXPECT_EQ(ground.normal, V::UnitZ());
    EXPECT_EQ(ground.GetDistance({5, 5, 2}), 2);

    z48PPlane<TypeParam> raised(V(0, 0, 2), V(0, 0, 3));
    // The first vector is the normal and the second a point on the plane, so d = -(2 * 3) = -6.
    // Normalizing divides d by the length 2 as well, or the plane would move.
    EXPECT_EQ(raised.d, -6);
    raised.Normalize();
    EXPECT_EQ(raised.normal, V::UnitZ());
    EXPECT_EQ(raised.d, -3);

    // Points on one line give a zero normal, so each distance comes out as 0; a distance of 0
    // alone does not prove that a point is on a real plane.
    const z48PPlane<TypeParam> none(V(0, 0, 0), V(1, 1, 1), V(2, 2, 2));
    EXPECT_EQ(none.GetDistance({7, 8, 9}), 0);
}

TYPED_TEST(Geometry3D, PointsAndSegments) {
    using V = z48PVector3<TypeParam>;
    EXPECT_EQ(GetDistance(V(1, 2, 3), V(1, 5, 7)), 5);
    EXPECT_EQ(GetManhattanDistance(V(1, 2, 3), V(0, 5, 7)), 8);
    // A distance equal to the limit is within it.
    EXPECT_TRUE(IsWithinDistance(V(0, 0, 0), V(0, 3, 4), 5));
    EXPECT_FALSE(IsWithinDistance(V(0, 0, 0), V(0, 3, 5), 5));
    // Two thirds of the way: 1 + 6 * 2 / 3 = 5 and -6 * 2 / 3 = -4.
    EXPECT_EQ(GetPointAtFraction(V(1, 0, 0), V(7, 0, -6), 2, 3), V(5, 0, -4));
    EXPECT_EQ(GetPointAtFraction(V(1, 0, 0), V(1, 0, 0), 2, 3), V(1, 0, 0));
    EXPECT_TRUE(AreCollinear(V(0, 0, 0), V(1, 1, 1), V(3, 3, 3), 0));
    EXPECT_FALSE(AreCollinear(V(0, 0, 0), V(1, 1, 1), V(3, 3, 4), 0));

    const V a(0, 0, 0), b(2, 2, 2);
    EXPECT_EQ(LocatePointInSegmentBox(a, b, V(1, 1, 1)), EBoxPos::Inside);
    // The answer follows the order of the arguments: the point equals the second end here.
    EXPECT_EQ(LocatePointInSegmentBox(b, a, a), EBoxPos::AtB);
    EXPECT_EQ(LocatePointInSegmentBox(a, b, V(3, 1, 1)), EBoxPos::Outside);

    EXPECT_EQ(GetNearestPointOnSegment(a, b, V(5, 5, 9)), b);
    // The line goes on past its two points, so x = 6 is kept and not held at 2 as on a segment.
    EXPECT_EQ(ProjectPointOnLine(a, V(2, 0, 0), V(6, 5, 0)), V(6, 0, 0));
    EXPECT_EQ(ProjectPointOnLine(b, b, V(5, 5, 5)), b);
    EXPECT_EQ(GetDistanceToLine(a, V(2, 0, 0), V(6, 5, 0)), 5);
    EXPECT_TRUE(IsPointNearLine(a, V(2, 0, 0), V(6, 1, 0), 1));
    EXPECT_FALSE(IsPointNearSegment(a, V(2, 0, 0), V(6, 0, 0), 1));
}

TYPED_TEST(Geometry3D, BoxesAndSpheres) {
    using V = z48PVector3<TypeParam>;
    V point;
    // The point is 3 below in x, inside in y and 4 above in z, so 9 + 16 = 25.
    EXPECT_EQ(GetSquaredDistanceToBox(V(-3, 5, 14), V(0, 0, 0), V(10, 10, 10), &point), 25);
    EXPECT_EQ(point, V(0, 5, 10));
    EXPECT_EQ(GetDistanceToBox(V(-3, 5, 14), V(0, 0, 0), V(10, 10, 10)), 5);
    // The spheres just touch, 2 + 3 = 5, and that counts.
    EXPECT_TRUE(SpheresIntersect(V(0, 0, 0), 2, V(0, 5, 0), 3));

    EXPECT_TRUE(IntersectRayBox(V(5, 5, 5), V(1, 0, 0), V(0, 0, 0), V(10, 10, 10), point));
    // A start inside the box is a hit, but the point is set to zero, replacing (0, 5, 10) from
    // above. It is not the start of the ray.
    EXPECT_EQ(point, V());
    EXPECT_TRUE(IntersectRayBox(V(14, 5, 13), V(-2, 0, -1), V(0, 0, 0), V(10, 10, 10), point));
    // After two steps x has reached 10 while z is still 11; after three z reaches 10 as well. The
    // entrance is where the last of the axes comes into range.
    EXPECT_EQ(point, V(8, 5, 10));
    EXPECT_FALSE(IntersectRayBox(V(14, 5, 13), V(2, 0, 1), V(0, 0, 0), V(10, 10, 10), point));

    std::array<V, 2> hits;
    // From inside the sphere just the way out lies ahead, so there is one hit.
    EXPECT_EQ(IntersectRaySphere(V(0, 0, 0), V(1, 0, 0), V(0, 0, 0), 1, hits), 1);
    EXPECT_EQ(hits[0], V(1, 0, 0));
    // Hits come nearest first.
    EXPECT_EQ(IntersectRaySphere(V(-9, 0, 0), V(1, 0, 0), V(0, 0, 0), 5, hits), 2);
    EXPECT_EQ(hits[0], V(-5, 0, 0));
    EXPECT_EQ(hits[1], V(5, 0, 0));
    // A ray that grazes the sphere gives one hit. A sphere behind the start or a direction of zero
    // gives none.
    EXPECT_EQ(IntersectRaySphere(V(-9, 5, 0), V(1, 0, 0), V(0, 0, 0), 5, hits), 1);
    EXPECT_EQ(IntersectRaySphere(V(9, 0, 0), V(1, 0, 0), V(0, 0, 0), 5, hits), 0);
    EXPECT_EQ(IntersectRaySphere(V(9, 0, 0), V(0, 0, 0), V(0, 0, 0), 5, hits), 0);
}

TYPED_TEST(Geometry3D, LinesAndPlanes) {
    using V = z48PVector3<TypeParam>;
    const z48PPlane<TypeParam> ground(0, 0, 1, 0);
    V point(7, 7, 7);
    EXPECT_FALSE(PlaneIntersectLine(ground, V(0, 0, 1), V(5, 0, 1), point));
    // A line parallel to the plane fails and leaves the point alone.
    EXPECT_EQ(point, V(7, 7, 7));
    EXPECT_TRUE(IntersectSegmentPlane(ground, V(2, 0, 1), V(2, 0, 0), point));
    EXPECT_EQ(point, V(2, 0, 0));
    // Both ends lie above the plane, so the segment misses it, while the endless line through them
    // below does not.
    EXPECT_FALSE(IntersectSegmentPlane(ground, V(0, 0, 1), V(0, 0, 2), point));
    EXPECT_TRUE(PlaneIntersectLine(ground, V(0, 0, 1), V(0, 0, 2), point));
    EXPECT_EQ(point, V(0, 0, 0));
    EXPECT_EQ(GetPlaneSide(ground, V(0, 0, -1)), EPlaneSide::Behind);
}

TYPED_TEST(Geometry3D, Polygons) {
    using V = z48PVector3<TypeParam>;
    const V square[] = {V(0, 0, 0), V(20, 0, 0), V(20, 20, 0), V(0, 20, 0)};
    EXPECT_TRUE(IsPolygonConvex(square, EShadow::OnXY));
    EXPECT_TRUE(IsPointInPolygon(square, V(10, 10, 0)));
    // A corner belongs to the polygon.
    EXPECT_TRUE(IsPointInPolygon(square, V(20, 0, 0)));
    EXPECT_FALSE(IsPointInPolygon(square, V(30, 10, 0)));
    EXPECT_FALSE(IsPointInPolygon({}, V(30, 10, 0)));

    // A dart, begun at each of its corners in turn.
    V dart[] = {V(10, 0, 5), V(20, 0, 0), V(10, 0, 20), V(0, 0, 0)};
    for (int i = 0; i < 4; ++i) {
        // All y are 0, so the shape shows in the XZ shadow alone. Turning the list puts the inward
        // corner at each index, which also tests the wrap from the last point to the first.
        EXPECT_FALSE(IsPolygonConvex(dart, EShadow::OnXZ));
        std::rotate(dart, dart + 1, dart + 4);
    }
}

TYPED_TEST(Geometry3D, Curves) {
    using V = z48PVector3<TypeParam>;
    // Each halving of these points stays whole: (4, 12, 0) and (12, 12, 2) lead to (8, 12, 1). So
    // integers and reals agree.
    const std::array<V, 4> arc = {V(0, 0, 0), V(0, 16, 0), V(16, 16, 0), V(16, 0, 8)};
    EXPECT_EQ(GetCubicBezierPoint(arc, 0.5), V(8, 12, 1));
    EXPECT_EQ(GetBezierPoint(arc, 0.5), V(8, 12, 1));
    EXPECT_EQ(GetBezierPoint(std::span(arc).first(1), 0.7), arc[0]);
    const V many[7];
    EXPECT_EQ(GetBezierPoint(many, 0.7), V());
    EXPECT_EQ(GetBezierPoint(std::span<const V>(), 0.7), V());

    V line[] = {V(0, 0, 0), V(1, 0, 0), V(20, 0, 0), V(20, 20, 0), V(0, 20, 0)};
    // The point (1, 0, 0) lies on the line between its neighbours and is dropped. The others move
    // forward, and the result is the new count; the array itself does not shrink.
    EXPECT_EQ(RemoveNearCollinearPoints(std::span<V>(line), 1), 4u);
    EXPECT_EQ(line[1], V(20, 0, 0));
    EXPECT_EQ(line[2], V(20, 20, 0));
    EXPECT_EQ(line[3], V(0, 20, 0));
    EXPECT_EQ(RemoveNearCollinearPoints(std::span<V>(line, 1), 1), 1u);
}

TEST(Geometry3DDouble, NearestPointsBeatEveryOther) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> part(-10, 10);
    const auto any = [&] { return vec3d(part(random), part(random), part(random)); };
    for (int i = 0; i < 300; ++i) {
        const vec3d a = any(), b = any(), p = any();
        const double nearest = GetDistanceToSegment(a, b, p);
        double sampled = 1e9;
        for (int k = 0; k <= 1000; ++k) sampled = std::min(sampled, GetDistance(p, GetPointAtRatio(a, b, k / 1000.0)));
        EXPECT_LE(nearest, sampled + 1e-12);
        // The longest possible segment is about 34.6, so half a sampling step is at most 0.0173,
        // just under the tolerance.
        EXPECT_NEAR(nearest, sampled, 0.02);

        // A ray hits a box exactly where it comes in.
        vec3d entrance;
        const vec3d low(-3, -3, -3), high(3, 3, 3), direction = b - a;
        const bool hits = IntersectRayBox(a, direction, low, high, entrance);
        bool sampledHit = false;
        for (int k = 0; k <= 2000 && !sampledHit; ++k) {
            const vec3d point = a + direction * (k / 200.0);
            sampledHit = low < point && point < high;
            // The first sample is the start itself; if that is inside, there is no entrance to
            // compare with. A later first hit is at most one step, a 200th of the direction, past
            // the entrance.
            if (sampledHit && k > 0) {
                EXPECT_LT(GetDistance(point, entrance), direction.Length() / 200 + 1e-9);
            }
        }
        // Checked one way only, because a ray may clip a corner between two samples or reach the
        // box after the last one.
        if (sampledHit) {
            EXPECT_TRUE(hits);
        }
    }
}
