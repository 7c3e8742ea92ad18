/*
 * Reads one gradient from an icon's byte stream and makes a cairo pattern of it for the current
 * shape. Read takes flags, box byte, geometry, transforms and stops in the order in which the
 * stream holds them. Apply needs a successful Read before it, because m_matrix has no value until
 * then.
 */
#include "Platform/Image/GradientElement.h"

using namespace z48Cvg;

bool CGradientElement::ReadTransforms(CCVGReader& in) {
    cairo_matrix_init_identity(&m_matrix);
    for (int32_t count = in.Read<uint8_t>(); count > 0; --count) {
        uint8_t operation;
        cairo_matrix_t item;
        if (!in.ReadOperation(operation)) return false;
        if (!in.ReadTransform(operation, item)) return in.RefuseOperation(operation);
        // A whole matrix comes after those before it, the others come first.
        if (operation == Matrix) {
            cairo_matrix_multiply(&m_matrix, &m_matrix, &item);
        } else {
            cairo_matrix_multiply(&m_matrix, &item, &m_matrix);
        }
    }
    return in.Ok();
}

bool CGradientElement::Read(CCVGReader& in) {
    const bool hasTransforms = in.Read<uint16_t>() & kHasTransforms;
    m_isInBox = in.Read<uint8_t>() == 0;
    for (int32_t i = 0; i < (m_kind == LinearGradient ? 4 : 3); ++i) m_geometry[i] = in.ReadNumber();
    // The transforms are read even when the flag says there are none, because the stops lie behind
    // them; only their result is dropped.
    if (!ReadTransforms(in)) return false;
    if (!hasTransforms) cairo_matrix_init_identity(&m_matrix);
    m_stops.resize(in.Read<uint8_t>());
    for (TStop& stop : m_stops) {
        stop.offset = in.ReadNumber();
        stop.color = in.Read<uint32_t>();
        stop.opacity = in.ReadNumber();
    }
    return in.Ok();
}

bool CGradientElement::Apply(CCairoMgr& out, float opacity) const {
    // cairo wants to know the way from the drawing to the gradient.
    cairo_matrix_t matrix = m_matrix;
    if (m_isInBox) {
        const vec2d size = out.GetMax() - out.GetMin();
        cairo_matrix_t box;
        // With a box from (10, 20) to (110, 70) the fraction (0.5, 0.5) lands on (60, 45).
        cairo_matrix_init(&box, size.x, 0, 0, size.y, out.GetMin().x, out.GetMin().y);
        cairo_matrix_multiply(&matrix, &matrix, &box);
    }
    // A box without width or height has no inverse. This is found out before the pattern exists,
    // so there is nothing to release here.
    if (cairo_matrix_invert(&matrix) != CAIRO_STATUS_SUCCESS) return false;

    const float* g = m_geometry;
    cairo_pattern_t* pattern = m_kind == LinearGradient ? cairo_pattern_create_linear(g[0], g[1], g[2], g[3])
                                                        : cairo_pattern_create_radial(g[0], g[1], 0, g[0], g[1], g[2]);
    for (const TStop& stop : m_stops) {
        out.AddStop(pattern, stop.offset, stop.color, stop.opacity * opacity);
    }
    cairo_pattern_set_matrix(pattern, &matrix);
    out.SetSourcePattern(pattern);
    return true;
}
