// Cuts areas along the lines of a grid.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "Platform/Geometry/Envelope.h"

// Points of an area; the last one is joined to the first.
using TRing = std::vector<vec2i>;

// The parts of a simple area on one side of a line, each an area by itself. The parts of the two sides fit together,
// and so do those of areas that share points.
std::vector<TRing> CutRing(const TRing& ring, int32_t vec2i::*axis, int32_t limit, bool upper);

// Where a line from west to east crosses the outline, in that order: the area lies between the first place and the
// second, and so on.
std::vector<double> CrossRing(std::span<const vec2i> ring, double y);

// Hands out what lies in each square of a grid, told by the corner of the square. The grid starts at its own corner.
using TPartVisitor = std::function<void(const vec2i& corner, const TRing& part)>;
void CutIntoSquares(const TRing& ring, const vec2i& start, int32_t side, const TPartVisitor& visit);
