// Makes lines and outlines fit the raster of a level.
#pragma once

#include <vector>

#include "Platform/Geometry/Envelope.h"

// Of one tile. It begins at the corner, as those of its neighbours do, so that the parts of an area fit together.
struct Raster {
    recti tile;
    int32_t step = 1;
};

// Without the points that lie within so many units of what is left.
std::vector<vec2i> Thin(const std::vector<vec2i>& line, int32_t tolerance);

// Thinned and on the raster; none when nothing is left of it.
std::vector<std::vector<vec2i>> FitLine(const std::vector<vec2i>& line, const Raster& raster, int32_t tolerance);
// The same for an area. None of the outlines touches itself: where a narrow one would, it falls apart.
std::vector<std::vector<vec2i>> FitRing(const std::vector<vec2i>& ring, const Raster& raster, int32_t tolerance);
