// The gradients of vector icons.
#pragma once

#include "Platform/Core/Z48Std.h"
#include "Platform/Image/CVGReader.h"
#include "Platform/Image/CairoMgr.h"

class CGradientElement {
public:
    explicit CGradientElement(z48Cvg::EOperation kind) : m_kind(kind) {}
    bool Read(CCVGReader& in);
    // Makes it the source for the shape whose path is built. False when it can't be drawn.
    bool Apply(CCairoMgr& out, float opacity) const;

private:
    struct TStop {
        float offset;
        uint32_t color;
        float opacity;
    };

    bool ReadTransforms(CCVGReader& in);

    z48Cvg::EOperation m_kind;
    bool m_isInBox = false;  // its coordinates are fractions of the shape's box
    float m_geometry[4] = {};
    cairo_matrix_t m_matrix;
    z48std::vector<TStop> m_stops;
};
