// Cuts areas into triangles.
//
// Maps bring the triangles of nearly all their areas. What is left are plain shapes, the outlines of tiles above all:
// a fan from the first point covers them. Any other area of a map gets no triangles.
// A world map may come without any; its coasts are cut the slow way, once.
#pragma once

#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"

class CTessellator : public z48PHeapObject {
public:
    // Three indices into the points for each triangle, none when no fan covers the area. No points are added. False
    // when there are more points than indices can tell apart.
    bool Triangulate(std::span<const vec2i> points, z48std::vector<uint16_t>& indices);
    // The same for any outline, closed or not, whose points lie less than 2^30 apart. One that crosses itself is
    // covered roughly, and one of very many points in part or not at all.
    static void CutCorners(std::span<const vec2i> points, z48std::vector<uint16_t>& indices);
};
