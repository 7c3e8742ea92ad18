// The outline of a wide line on the map.
#pragma once

#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

struct TThickPen {
    float halfWidth = 0;       // 1/32 map units eastward
    float longitudeScale = 1;  // a map unit eastward, in map units northward
};

// A triangle strip in 1/32 map units: two points for each of the line's, six where it turns sharply. Points that repeat
// the one before don't count, and a line that stays at one place has no outline.
void MakeThickOutline(std::span<const vec2i> points, bool fineUnits, const TThickPen& pen,
                      z48std::vector<vec2i>& outline);
