// The outline by which a position is drawn when somebody looks at the work of map matching.
#pragma once

#include <array>
#include <span>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "Platform/Geometry/Vector2.h"

class C3DFile;

class CPositionMarker {
public:
    // An arrow, or a square without a course. In 1/32 map units; good until the next one.
    std::span<const vec2i> Build(const Z48::TAdvancedLocation& fix, const C3DFile& map);

private:
    std::array<vec2i, 5> m_points;
};
