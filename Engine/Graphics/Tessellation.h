// Cuts areas into triangles.
#pragma once

#include <span>

#include "Platform/Vector2.h"
#include "Platform/Z48Std.h"

class CTessellator : public z48PHeapObject {
public:
    // Three indices into the points for each triangle. No points are added.
    bool Triangulate(std::span<const vec2i> points, z48std::vector<uint16_t>& indices);
};
