// The outlines by which positions are drawn when somebody looks at the work of map matching. In 1/32 map units.
#pragma once

#include <array>
#include <span>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Platform/Geometry/Vector2.h"

class C3DFile;

class CPositionMarker {
public:
    // An arrow, or a square without a course. Good until the next one.
    std::span<const vec2i> Build(const Z48::TAdvancedLocation& fix, const C3DFile& map);

    // Around a place in degrees, longitude first. Courses are degrees, lengths metres.
    static std::array<vec2i, 5> BuildArrow(const vec2d& place, double course, double length, const C3DFile& map);
    static std::array<vec2i, 4> BuildTriangle(const vec2d& place, double course, double length, const C3DFile& map);
    static std::array<vec2i, 5> BuildSquare(const vec2d& place, double halfSide, const C3DFile& map);

private:
    std::array<vec2i, 5> m_points;
};
