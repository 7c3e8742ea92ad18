// What buildings are drawn from: ground plans that are raised to a height, and models of any form.
#pragma once

#include <span>

#include "Engine/Graphics/RenderTypes.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector3.h"

// A ground plan with a flat roof. Point i gives two vertices: 2i on the ground and 2i + 1 at the roof.
struct TBuildingPart {
    struct TPoint {
        int16_t x = 0;
        int16_t y = 0;
    };
    z48std::vector<TPoint> points;  // map units from the building's corner
    // At first three vertices for each triangle of the roof; then the strip that BuildStrip has made of them.
    z48std::vector<uint16_t> indices;
    uint16_t height = 0;  // map units

    // So many indices of the strip make the walls. The last vertex of a wall's triangles is one of the wall's end.
    size_t GetWallIndexCount() const { return 2 * points.size() + 3; }
};

// Walls and roof as one strip of an even length. A roof without triangles is taken to be convex.
z48std::vector<uint16_t> BuildStrip(size_t pointCount, std::span<const uint16_t> roof);
// Single lines: for each point the edge that rises from it, and that of the roof to the next.
void BuildOutline(size_t pointCount, z48std::vector<uint16_t>& lines);

// A convex polygon.
struct C3DFace {
    uint32_t firstCorner = 0;
    uint8_t cornerCount = 0;
    uint8_t alpha = 255;
    bool flag = false;
    TRgba color = 0;  // for when there is no texture
    vec3 normal;      // points inward
};

struct C3DMesh {
    z48std::vector<C3DFace> faces;
    // By corner.
    z48std::vector<vec3i> positions;  // x, height and y in 1/32 map units
    z48std::vector<z48PVec2<float>> texCoords;
};
