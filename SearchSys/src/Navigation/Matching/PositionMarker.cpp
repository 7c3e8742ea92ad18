/*
 * Turns a position in degrees into the corner points of a small shape. The shape is laid out in
 * metres around the origin, and ToMap then scales it, moves it to the place and rounds it. Build
 * picks the shape by whether the fix has a course and keeps the points, while the static builders
 * hand theirs over.
 */
#include "SearchSys/src/Navigation/Matching/PositionMarker.h"

#include <cmath>
#include <numbers>

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/MapUnits.h"
#include "SearchSys/src/Common/3DFile.h"

namespace {

// In metres from the place, with y growing southwards: the tip of an arrow, and the right end of its base.
struct TArrow {
    TArrow(double course, double length) {
        constexpr double kHalfWidth = 0.3;  // of the length
        const double angle = course * std::numbers::pi / 180;
        // Course 0 gives (0, -length), which is north, and course 90 gives (length, 0), east.
        tip = vec2d(std::sin(angle), -std::cos(angle)) * length;
        right = vec2d(std::cos(angle), std::sin(angle)) * (kHalfWidth * length);
    }
    vec2d tip;
    vec2d right;
};

template <size_t Count>
std::array<vec2i, Count> ToMap(const vec2d& place, const std::array<vec2d, Count>& metres, const C3DFile& map) {
    const CWGS84Utils& distances = map.GetDistances();
    std::array<vec2i, Count> points;
    for (size_t i = 0; i < Count; ++i) {
        const vec2d way = distances.ConvertMetersToMap(metres[i] / distances.GetDistanceFactor());
        // Rounded after the change to fine units, so that fractions of a map unit survive. The
        // result grows northwards like latitude, and the southward metres are therefore
        // subtracted.
        points[i] = {z48Round<int32_t>((place.x * kMapUnitsPerDegree + way.x) * kFineUnits),
                     z48Round<int32_t>((place.y * kMapUnitsPerDegree - way.y) * kFineUnits)};
    }
    return points;
}

}  // namespace

std::span<const vec2i> CPositionMarker::Build(const Z48::TAdvancedLocation& fix, const C3DFile& map) {
    constexpr double kLength = 20, kHalfSide = 10;
    const vec2d place(fix.longitude, fix.latitude);
    m_points = fix.hasCourse ? BuildArrow(place, fix.course, kLength, map) : BuildSquare(place, kHalfSide, map);
    return m_points;
}

std::array<vec2i, 5> CPositionMarker::BuildArrow(const vec2d& place, double course, double length, const C3DFile& map) {
    const TArrow arrow(course, length);
    // Drawn in one stroke: the base from its right end to the middle, the shaft out and back, then
    // the base to the left.
    return ToMap<5>(place, {arrow.right, {}, arrow.tip, {}, arrow.right * -1.0}, map);
}

std::array<vec2i, 4> CPositionMarker::BuildTriangle(const vec2d& place, double course, double length,
                                                    const C3DFile& map) {
    const TArrow arrow(course, length);
    return ToMap<4>(place, {arrow.tip, arrow.right * -1.0, arrow.right, arrow.tip}, map);
}

std::array<vec2i, 5> CPositionMarker::BuildSquare(const vec2d& place, double halfSide, const C3DFile& map) {
    const double r = halfSide;
    return ToMap<5>(place, {vec2d{-r, -r}, {-r, r}, {r, r}, {r, -r}, {-r, -r}}, map);
}
