// The steps order what they find by the straight line in map units, as if these were as wide as they are high.
#pragma once

#include <cmath>

#include "Platform/Core/Numbers.h"
#include "Platform/Geometry/Envelope.h"

// Either may be any pair of numbers.
inline int32_t GetUnitsBetween(const vec2i& a, const vec2i& b) {
    return z48Saturate<int32_t>(std::round((vec2d(a) - vec2d(b)).GetLength()));
}

inline recti GetSquareAround(const vec2i& place, int64_t reach) {
    const auto move = [](int32_t from, int64_t by) { return z48Saturate<int32_t>(from + by); };
    return {move(place.x, -reach), move(place.y, -reach), move(place.x, reach), move(place.y, reach)};
}
