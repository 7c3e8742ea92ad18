// Where does a row of pixels run inside a polygon?
#pragma once

#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

// The x at which the edges cross the middle of the row, from left to right: from each even one to the next, the row is
// inside. The polygon repeats its first point at the end; one that does not is reported and has no crossings.
void ScanlineCrossings(std::span<const vec2i> polygon, int32_t y, z48std::vector<int32_t>& crossings);
