/*
 * Runs a cubic curve through the given points. SetPoints adds a helper point at either end and
 * assigns each point a knot by the distance covered; Evaluate finds the segment around t and
 * blends the four points about it.
 */
#include "Engine/Camera/CardinalSpline.h"

void CCardinalSpline::SetPoints(std::span<const vec2d> points, double xScale, double startHeading, double endHeading) {
    Free();
    if (!Z48_ASSERT(points.size() >= 2)) return;
    m_knots.resize(points.size() + 2);
    m_points.resize(points.size() + 2);
    std::copy(points.begin(), points.end(), m_points.begin() + 1);
    // Needed before the two calls below, since both measure with it.
    m_xScale = xScale;
    SetEndTangents(startHeading, endHeading);
    ComputeKnots();
}

double CCardinalSpline::GetDistance(size_t a, size_t b) const {
    return ((m_points[a] - m_points[b]) * vec2d(m_xScale, 1)).GetLength();
}

// At each point the curve runs parallel to the line between its neighbours.
void CCardinalSpline::SetEndTangents(double startHeading, double endHeading) {
    const auto getWay = [&](double heading, double length) {
        vec2d way(std::sin(heading) / m_xScale, std::cos(heading));
        way.SetLength(2 * length);
        return way;
    };
    const size_t last = m_points.size() - 2;
    // Evaluate takes half the line between the neighbours as tangent, so the doubled length gives
    // one as long as the first segment.
    m_points.front() = m_points[2] - getWay(startHeading, GetDistance(1, 2));
    m_points.back() = m_points[last - 1] + getWay(endHeading, GetDistance(last - 1, last));
}

void CCardinalSpline::ComputeKnots() {
    for (size_t i = 2; i < m_knots.size(); ++i) m_knots[i] = m_knots[i - 1] + GetDistance(i - 1, i);
    const double length = m_knots[m_knots.size() - 2];
    // If all points coincide, the knots stay 0 and Evaluate answers with the last point.
    if (length == 0) return;
    for (double& knot : m_knots) knot /= length;
}

vec2d CCardinalSpline::Evaluate(double t) const {
    constexpr double a = 0.5;  // the tension
    if (m_points.empty()) return {};
    t = std::clamp(t, 0.0, 1.0);
    // The search stops at the last given point, so t = 1 still has a segment. With knots 0, 0.25
    // and 1 for three points, t = 0.4 falls in the second one at u = 0.2.
    const auto next = std::upper_bound(m_knots.begin() + 2, m_knots.end() - 2, t);
    const double width = *next - next[-1];
    const double u = width > 0 ? (t - next[-1]) / width : 0, u2 = u * u, u3 = u2 * u;
    const vec2d* p = &m_points[static_cast<size_t>(next - m_knots.begin()) - 2];
    return p[0] * (-a * u + 2 * a * u2 - a * u3) + p[1] * (1 + (a - 3) * u2 + (2 - a) * u3) +
           p[2] * (a * u + (3 - 2 * a) * u2 + (a - 2) * u3) + p[3] * (a * u3 - a * u2);
}
