// The outline of a box with round corners, such as a speech balloon.
#pragma once

#include <array>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"

// The pointer of a balloon. It is inserted behind a corner of the box: 0 top left, 1 bottom left, 2 bottom right, 3 top
// right. Without a base, where the first two points are the same, there is none.
struct TBoxTail {
    int32_t corner = 4;
    std::array<vec2i, 3> points;
};

struct TBoxCorners {
    int32_t points = 8;  // each; a single one makes a sharp corner
    int32_t radius = 8;
};

// Counter-clockwise on the screen from the top of the upper left corner; the last point is the first one again.
void MakeRoundRectOutline(const recti& box, const TBoxCorners& corners, const TBoxTail& tail,
                          z48std::vector<vec2i>& outline);
