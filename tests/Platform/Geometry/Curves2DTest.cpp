/*
 * Checks curve evaluation, splitting, nearest-point search, smoothing and point generation against
 * hand-worked values and dense sampling. The random curves and knots come from a generator seeded
 * with 1, so a failure can be repeated. Paths are flat point lists in which neighbouring cubics
 * share an end point, so their curves start at indices 0, 3, 6. The nearest-point tests lean on
 * the evaluation functions, so a break in those shows up in several tests at once.
 */
#include "Platform/Geometry/Curves2D.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

using namespace z48PGeometry2D;

TEST(Curves2D, IntegersAreCutAtEveryStep) {
    const TCubic<int32_t> whole = {{{0, 0}, {0, 10}, {10, 10}, {10, 0}}};
    const TCubic<double> exact = {{{0, 0}, {0, 10}, {10, 10}, {10, 0}}};
    // Halving gives (0,5), (5,10), (10,5), then (2,7), (7,7), then (4,7), because the fraction is
    // dropped after each step.
    EXPECT_EQ(GetCubicBezierPoint(whole, 0.5), vec2i(4, 7));
    EXPECT_EQ(GetCubicBezierPoint(exact, 0.5), vec2d(5, 7.5));
}

TEST(Curves2D, HalvesAreTheSameCurve) {
    const vec2d curve[] = {{0, 0}, {3, 9}, {8, -4}, {12, 7}, {15, 1}, {20, 20}};
    vec2d before[6], after[6];
    const vec2d cut = EvaluateBezier(curve, 5, 0.3, before, after);
    EXPECT_EQ(before[5], cut);
    EXPECT_EQ(after[0], cut);
    for (double t = 0; t <= 1; t += 0.125) {
        // A place t on the first half lies at 0.3 t on the whole curve, and on the second half at
        // 0.3 + 0.7 t.
        EXPECT_LT(EvaluateBezier(before, 5, t).GetDistance(EvaluateBezier(curve, 5, 0.3 * t)), 1e-12);
        EXPECT_LT(EvaluateBezier(after, 5, t).GetDistance(EvaluateBezier(curve, 5, 0.3 + 0.7 * t)), 1e-12);
    }
    // Degree 6 would need a seventh point, which the array does not have; the expected answer is
    // the zero vector.
    EXPECT_EQ(EvaluateBezier(curve, 6, 0.3), vec2d());
}

TEST(Curves2D, NearestPointBeatsEveryOther) {
    // Evenly spaced control points make x = 30 t, so (12, 5) has its nearest point at t = 0.4.
    const TCubic<double> straight = {{{0, 0}, {10, 0}, {20, 0}, {30, 0}}};
    EXPECT_LT(GetNearestPointOnBezier(straight, {12, 5}).GetDistance({12, 0}), 1e-12);
    EXPECT_EQ(GetNearestPointOnBezier(straight, {-5, 3}), vec2d(0, 0));
    EXPECT_EQ(GetNearestPointOnBezier(straight, {35, 3}), vec2d(30, 0));

    std::mt19937 random(1);
    std::uniform_real_distribution<double> part(-100, 100);
    for (int i = 0; i < 300; ++i) {
        TCubic<double> curve;
        for (vec2d& point : curve) point = {part(random), part(random)};
        // With the last three control points in one place the speed falls to zero at t = 1, a hard
        // case for a search that uses the derivative.
        if (i % 10 == 0) curve[1] = curve[2] = curve[3];
        const vec2d p(part(random), part(random));
        const TCurvePlace nearest = FindNearestOnBezier(curve, p);
        double sampled = 1e9;
        for (int k = 0; k <= 2000; ++k)
            sampled = std::min(sampled, p.GetDistance(GetCubicBezierPoint(curve, k / 2000.0)));
        EXPECT_LE(std::sqrt(nearest.squaredDistance), sampled + 1e-9);
        // Guards against a distance that is too small. The speed is at most about 849 and a sample
        // is at most 1/4000 away in t, so sampling errs by about 0.21.
        EXPECT_NEAR(std::sqrt(nearest.squaredDistance), sampled, 0.3);
    }
}

TEST(Curves2D, Paths) {
    std::vector<vec2i> path = {{0, 0}, {10, 0}, {20, 0}, {30, 0}, {30, 10}, {30, 20}, {30, 30}};
    size_t index = 99;
    EXPECT_EQ(GetNearestPointOnBezierPath(path, vec2i(40, 30), &index), vec2i(30, 30));
    // The index is that of the curve's first control point, so the second curve gives 3 and not 1.
    EXPECT_EQ(index, 3u);
    // The sign of the tolerance does not matter, and a distance equal to it still counts as near.
    EXPECT_TRUE(IsPointNearBezierPath(path, vec2i(14, 5), -5));
    EXPECT_FALSE(IsPointNearBezierPath(path, vec2i(14, 6), 5));
    // Points behind the last whole curve are left alone.
    path.resize(6);
    EXPECT_FALSE(IsPointNearBezierPath(path, vec2i(30, 30), 5));
    path.resize(1);
    EXPECT_EQ(GetNearestPointOnBezierPath(path, vec2i(40, 30)), vec2i(0, 0));
}

TEST(Curves2D, SmoothPathsPassTheirKnotsStraight) {
    std::vector<vec2d> path(10);
    path[3] = {10, 20};
    path[6] = {30, 20};
    path[9] = {60, -20};
    // Six points hold fewer than two whole curves, so there is no inner knot to smooth and the
    // path must stay as it was.
    std::vector<vec2d> tooShort(path.begin(), path.begin() + 6), kept = tooShort;
    SmoothBezierPath(tooShort);
    EXPECT_EQ(tooShort, kept);

    SmoothBezierPath(path);
    for (const size_t j : {3, 6}) {
        // Both handles must be parallel to the line between the neighbouring knots, or the path
        // would have a corner here. Each is a third of the distance to the knot on its side.
        const vec2d in = path[j] - path[j - 1], out = path[j + 1] - path[j], along = path[j + 3] - path[j - 3];
        EXPECT_NEAR(in.Cross(along), 0, 1e-9);
        EXPECT_NEAR(out.Cross(along), 0, 1e-9);
        EXPECT_NEAR(in.GetLength() * 3, path[j].GetDistance(path[j - 3]), 1e-9);
        EXPECT_NEAR(out.GetLength() * 3, path[j].GetDistance(path[j + 3]), 1e-9);
    }
    vec2i before, after;
    // The first two points coincide and give no direction, so the handle falls on the third point,
    // the knot.
    GetBezierHandles(vec2i(5, 5), vec2i(5, 5), vec2i(7, 8), before, after, true, 2);
    EXPECT_EQ(before, vec2i(7, 8));
    GetBezierHandles(vec2i(0, 0), vec2i(40, 0), vec2i(10, 0), before, after, true, 2);
    EXPECT_EQ(before, vec2i(0, 0));
    EXPECT_EQ(after, vec2i(20, 0));
}

TEST(Curves2D, NaturalSpline) {
    z48std::vector<TSplineSegment> spline;
    EXPECT_TRUE(BuildNaturalSpline(std::vector<vec2d>{{0, 0}, {1, 1}, {2, 2}}, spline));
    for (const TSplineSegment& s : spline) {
        EXPECT_LT(s.b.GetDistance({1, 1}) + s.c.GetLength() + s.d.GetLength(), 1e-15);
    }

    std::mt19937 random(1);
    std::uniform_real_distribution<double> part(-10, 10);
    std::vector<vec2d> knots(20);
    for (vec2d& knot : knots) knot = {part(random), part(random)};
    EXPECT_TRUE(BuildNaturalSpline(knots, spline));
    ASSERT_EQ(spline.size(), 19u);
    EXPECT_LT(spline[0].c.GetLength(), 1e-12);
    for (size_t i = 0; i < spline.size(); ++i) {
        const TSplineSegment& s = spline[i];
        // For a + b t + c t^2 + d t^3 these are the slope and half the second derivative at t = 1,
        // to be compared with b and c of the next segment.
        const vec2d slope = s.b + s.c * 2.0 + s.d * 3.0, bend = s.c + s.d * 3.0;
        EXPECT_EQ(EvaluateSplineSegment(s, 0), knots[i]);
        EXPECT_LT(EvaluateSplineSegment(s, 1).GetDistance(knots[i + 1]), 1e-12);
        // The course and its bend go on smoothly; at the end there is none.
        if (i + 1 < spline.size()) {
            EXPECT_LT(slope.GetDistance(spline[i + 1].b), 1e-12);
        }
        EXPECT_LT(bend.GetDistance(i + 1 < spline.size() ? spline[i + 1].c : vec2d()), 1e-12);
    }

    size_t index = 99;
    // Close to the joint with segment 8, so the index must come from the right side of it.
    const vec2d p = EvaluateSplineSegment(spline[7], 0.99);
    EXPECT_LT(GetNearestPointOnSpline(spline, p, &index).GetDistance(p), 1e-9);
    EXPECT_EQ(index, 7u);
    EXPECT_TRUE(IsPointNearSpline(spline, p + 0.01, 0.02));
    EXPECT_FALSE(IsPointNearSpline(spline, {50, 50}, 5));
    EXPECT_TRUE(BuildNaturalSpline(std::span(knots).first(1), spline));
    // The old segments must be gone: p lies on them, so they would give p back instead of the zero
    // vector.
    EXPECT_EQ(GetNearestPointOnSpline(spline, p), vec2d());
}

TEST(Curves2D, CirclesAndEllipses) {
    std::array<vec2i, 5> points;
    GetCirclePoints(vec2i(10, 20), 5, points);
    EXPECT_EQ(points, (std::array<vec2i, 5>{{{15, 20}, {10, 25}, {5, 20}, {10, 15}, {15, 20}}}));
    // The last point repeats the first, as on the circle, but the ellipse starts at its largest y
    // and runs the other way round.
    GetEllipsePoints(recti(0, 0, 20, 10), points);
    EXPECT_EQ(points, (std::array<vec2i, 5>{{{10, 10}, {20, 5}, {10, 0}, {0, 5}, {10, 10}}}));
    GetCirclePoints(vec2i(10, 20), 5, std::span(points).first(1));
    EXPECT_EQ(points[0], vec2i(15, 20));
    GetCirclePoints(vec2i(10, 20), 5, {});

    const auto path = GetEllipseBezier(vec2d(0, 0), vec2d(20, 10));
    EXPECT_EQ(path[0], vec2d(0, 5));
    EXPECT_EQ(path[12], path[0]);
    for (size_t arc = 0; arc < 12; arc += 3) {
        for (double t = 0; t < 1; t += 0.1) {
            // Scaling by the half axes turns the ellipse into a unit circle. One cubic per quarter
            // strays from it by about 2.7e-4, hence the tolerance.
            const vec2d p = (EvaluateBezier(&path[arc], 3, t) - vec2d(10, 5)) / vec2d(10, 5);
            EXPECT_NEAR(p.GetLength(), 1, 3e-4);
        }
    }
}
