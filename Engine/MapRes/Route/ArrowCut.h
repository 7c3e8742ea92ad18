// Where may the arrow at a manoeuvre end? About so far along a road, but not so close to a bend that its head would lie
// askew. Points are in 1/32 map units.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Platform/Geometry/Vector2.h"

struct TArrowCut {
    vec2i point;
    size_t segment = 0;  // on which it lies
};

// The line begins at the manoeuvre. Relaxed, the arrow may end anywhere on it. None for a line without length.
std::optional<TArrowCut> getPointFromPercent(std::span<const vec2i> line, double percent, bool isRelaxed);
