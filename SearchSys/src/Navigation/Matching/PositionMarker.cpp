#include "SearchSys/src/Navigation/Matching/PositionMarker.h"

#include <cmath>
#include <numbers>

#include "SearchSys/src/Navigation/Matching/MapPlace.h"

std::span<const vec2i> CPositionMarker::Build(const Z48::TAdvancedLocation& fix, const C3DFile& map) {
    constexpr double kHalfWidth = 6, kLength = 20, kHalfSide = 10;  // metres
    const double course = fix.course * std::numbers::pi / 180;
    const vec2d side = vec2d(std::cos(course), std::sin(course)) * kHalfWidth;
    const vec2d tip = vec2d(std::sin(course), -std::cos(course)) * kLength;
    const std::array<vec2d, 5> arrow = {side, {}, tip, {}, side * -1.0};
    constexpr std::array<vec2d, 5> kSquare = {vec2d{-kHalfSide, -kHalfSide}, vec2d{-kHalfSide, kHalfSide},
                                              vec2d{kHalfSide, kHalfSide}, vec2d{kHalfSide, -kHalfSide},
                                              vec2d{-kHalfSide, -kHalfSide}};
    const CWGS84Utils& distances = map.GetDistances();
    const vec2d place = GetPlace(fix, map), &origin = distances.GetOrigin();
    for (size_t i = 0; i < m_points.size(); ++i) {
        const vec2d metres = (fix.hasCourse ? arrow : kSquare)[i] / distances.GetDistanceFactor();
        const vec2d point = place + distances.ConvertMetersToMap(metres);
        m_points[i] = {z48Round<int32_t>((origin.x + point.x) * kFineUnits),
                       z48Round<int32_t>((origin.y - point.y) * kFineUnits)};
    }
    return m_points;
}
