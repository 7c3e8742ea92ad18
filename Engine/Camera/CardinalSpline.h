// A smooth curve on the map through given points. Its parameter runs from 0 to 1 with the way that is covered.
#pragma once

#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

class CCardinalSpline {
public:
    // At least two points. Lengths are measured with x multiplied by the scale. The curve leaves the first point and
    // arrives at the last one with the two headings, in radians from north toward east.
    void SetPoints(std::span<const vec2d> points, double xScale, double startHeading, double endHeading);
    void Free() { *this = {}; }

    // Outside 0 to 1 an end of the curve; (0, 0) without points.
    vec2d Evaluate(double t) const;

private:
    void SetEndTangents(double startHeading, double endHeading);
    void ComputeKnots();
    double GetDistance(size_t a, size_t b) const;

    z48std::vector<vec2d> m_points;  // with one before the first and one after the last, which only shape the ends
    z48std::vector<double> m_knots;  // the parameter at each of them
    double m_xScale = 1;
};
