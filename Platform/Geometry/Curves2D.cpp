#include "Platform/Geometry/Curves2D.h"

namespace z48PGeometry2D {

namespace {

// A polynomial of the fifth degree on a stretch of t, in Bezier form.
struct TQuintic {
    std::array<double, 6> values;
    double from, to;
};

// Zero where the line from p to the curve stands at right angles to the curve: (B(t) - p) * B'(t).
TQuintic GetDistanceForm(const TCubic<double>& curve, const vec2d& p) {
    constexpr double kShares[3][4] = {{1.0, 0.6, 0.3, 0.1}, {0.4, 0.6, 0.6, 0.4}, {0.1, 0.3, 0.6, 1.0}};
    TQuintic form{{}, 0, 1};
    for (size_t j = 0; j < 3; ++j) {
        const vec2d slope = (curve[j + 1] - curve[j]) * 3;
        for (size_t i = 0; i < 4; ++i) form.values[i + j] += slope.Dot(curve[i] - p) * kShares[j][i];
    }
    return form;
}

// Calls found(t) for each zero. A polynomial has no more zeros on a stretch than its control values change their sign,
// so stretches without a change are left aside and the others halved until they are as short as t can tell. There are
// never more than five of them.
template <class F>
void FindZeros(const TQuintic& form, const F& found) {
    const auto& w = form.values;
    bool changes = false;
    for (size_t i = 1; i < w.size(); ++i) changes = changes || (w[i - 1] < 0) != (w[i] < 0);
    if (!changes) return;

    const double middle = (form.from + form.to) / 2;
    if (form.to - form.from < 1e-15) return found(middle);

    TQuintic before{{}, form.from, middle}, after{w, middle, form.to};
    for (size_t last = w.size() - 1;; --last) {
        before.values[w.size() - 1 - last] = after.values[0];
        if (last == 0) break;
        // Each pass leaves one value more of the half after the middle in its place.
        for (size_t i = 0; i < last; ++i) after.values[i] = (after.values[i] + after.values[i + 1]) / 2;
    }
    FindZeros(before, found);
    FindZeros(after, found);
}

TCurvePlace FindNearestOnSpline(std::span<const TSplineSegment> spline, const vec2d& p) {
    const auto getCurve = [&](size_t i) {
        const TSplineSegment& s = spline[i];
        return TCubic<double>{s.a, s.a + s.b / 3.0, s.a + (s.b * 2.0 + s.c) / 3.0, s.a + s.b + s.c + s.d};
    };
    return FindNearestOnCurves(spline.size(), getCurve, p);
}

}  // namespace

TCurvePlace FindNearestOnBezier(const TCubic<double>& curve, const vec2d& p) {
    TCurvePlace nearest;
    const auto tryPlace = [&](double t) {
        const vec2d point = GetCubicBezierPoint(curve, t);
        const double squaredDistance = p.GetSquaredDistance(point);
        if (squaredDistance < nearest.squaredDistance) nearest = {t, point, squaredDistance, 0};
    };
    tryPlace(0);
    FindZeros(GetDistanceForm(curve, p), tryPlace);
    tryPlace(1);
    return nearest;
}

// The second derivatives at the knots solve a system with 1, 4, 1 around the diagonal.
bool BuildNaturalSpline(std::span<const vec2d> knots, z48std::vector<TSplineSegment>& segments) {
    segments.clear();
    if (knots.size() < 2) return true;
    const size_t count = knots.size() - 1;
    z48std::vector<double> mu;
    if (!z48std::TryResize(mu, count) || !z48std::TryResize(segments, count)) return false;

    for (size_t i = 1; i < count; ++i) {
        const vec2d bend = (knots[i + 1] - knots[i] * 2.0 + knots[i - 1]) * 3.0;
        mu[i] = 1 / (4 - mu[i - 1]);
        segments[i].c = (bend - segments[i - 1].c) * mu[i];
    }
    vec2d next;  // the coefficient c of the segment behind
    for (size_t i = count; i-- > 0;) {
        TSplineSegment& s = segments[i];
        s.a = knots[i];
        s.c -= next * mu[i];
        s.b = knots[i + 1] - knots[i] - (next + s.c * 2.0) / 3.0;
        s.d = (next - s.c) / 3.0;
        next = s.c;
    }
    return true;
}

vec2d GetNearestPointOnSpline(std::span<const TSplineSegment> spline, const vec2d& p, size_t* index) {
    const TCurvePlace place = FindNearestOnSpline(spline, p);
    if (index) *index = place.curve;
    return place.point;
}

bool IsPointNearSpline(std::span<const TSplineSegment> spline, const vec2d& p, double tolerance) {
    return FindNearestOnSpline(spline, p).squaredDistance <= tolerance * tolerance;
}

}  // namespace z48PGeometry2D
