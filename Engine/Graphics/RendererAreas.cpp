// Which polygon draws an area or a wide line?
#include <limits>

#include "Engine/Graphics/Renderer.h"
#include "Engine/Graphics/Tessellation.h"
#include "Engine/Graphics/ThickLine.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

// Turns lists of points for the world or the screen into one TRenderPolygon3D each. Both
// DrawAreaOGL overloads end in DrawPoints, which takes the fill mode and flags from GetForm and
// hands the polygon to DrawPolygon3D. A plain area may first be split by Tesselate, whose indices
// stay with the caller and can be passed in again. DrawWorldStrip and DrawThickPolyline go the
// same way with ready strips in fine units.
bool IsArea(TDrawAraType type) {
    return type == TDrawAraType::Area || type == TDrawAraType::ScreenArea;
}

struct TAreaForm {
    bool outline;
    uint32_t flags;
};

// A screen type differs from its world counterpart only in lacking PF_WORLD. A type without a case
// gets the same filled form as ScreenArea.
TAreaForm GetForm(TDrawAraType type) {
    switch (type) {
        case TDrawAraType::Area:
            return {false, PF_WORLD};
        case TDrawAraType::OutlinedInBlack:
            return {true, PF_WORLD | PF_BLACK_OUTLINE};
        case TDrawAraType::LineStrip:
            return {true, PF_WORLD | PF_LINE_STRIP};
        case TDrawAraType::Lines:
            return {true, PF_WORLD | PF_LINES};
        case TDrawAraType::Strip:
            return {false, PF_WORLD | PF_STRIP};
        case TDrawAraType::Fan:
            return {false, PF_WORLD | PF_FAN};
        case TDrawAraType::Points:
            return {true, PF_WORLD | PF_POINTS};
        case TDrawAraType::Triangles:
            return {false, PF_WORLD | PF_TRIANGLES};
        case TDrawAraType::ScreenArea:
            return {false, 0};
        case TDrawAraType::ScreenLineStrip:
            return {true, PF_LINE_STRIP};
        case TDrawAraType::ScreenStrip:
            return {false, PF_STRIP};
        case TDrawAraType::ScreenFan:
            return {false, PF_FAN};
    }
    return {false, 0};
}

}  // namespace

bool CRenderer::DrawAreaOGL(std::span<const vec2i> points, TDrawAraType type, bool fineUnits, bool batch,
                            bool tessellate, z48std::vector<uint16_t>* indices) {
    if (!tessellate || !IsArea(type) || points.size() < 3) return DrawPoints(points, {}, type, fineUnits, batch);
    // The indices stay in the caller's vector and are used again when it is not empty, so the
    // caller must clear it once the points change.
    if (!indices || !Tesselate(points, *indices) || indices->empty()) return false;
    return DrawPoints(points, *indices, type, fineUnits, batch);
}

bool CRenderer::DrawAreaOGL(std::span<const vec2i> points, std::span<const uint16_t> triangles, bool batch) {
    return !triangles.empty() && DrawPoints(points, triangles, TDrawAraType::Area, false, batch);
}

bool CRenderer::DrawPoints(std::span<const vec2i> points, std::span<const uint16_t> triangles, TDrawAraType type,
                           bool fineUnits, bool batch) {
    // Too few points count as nothing to draw, not as a failure, hence true.
    if (IsArea(type) && points.size() < 3) {
        Z48_LOG(Error, "CRenderer::DrawAreaOGL() - [A] Number of points: %d", static_cast<int32_t>(points.size()));
        return true;
    }
    // The indices have 16 bits, so more than 65535 points are passed over, again with true. Two
    // points are enough for lines.
    if (points.size() < 2 || points.size() > std::numeric_limits<uint16_t>::max()) return true;

    const TAreaForm form = GetForm(type);
    SetFillMode(!form.outline);
    TRenderPolygon3D polygon;
    polygon.vertices = points.data();
    polygon.vertexCount = static_cast<int32_t>(points.size());
    if (!triangles.empty()) {
        polygon.indices = triangles.data();
        polygon.indexCount = static_cast<int32_t>(triangles.size());
    }
    polygon.flags = PF_INT_VERTEX | PF_2D | form.flags;
    if (fineUnits) polygon.flags |= PF_FINE_UNITS;
    return Z48_LOG_UNLESS(DrawPolygon3D(polygon, batch), "CRenderer::DrawAreaOGL() - DrawPolygon3D failed");
}

// The last point closes the ring of whoever made the strip.
bool CRenderer::DrawWorldStrip(std::span<const vec2i> points, bool batch) {
    // For an empty span size() - 1 would wrap round to a huge count.
    return points.empty() || DrawAreaOGL(points.first(points.size() - 1), TDrawAraType::Strip, true, batch);
}

bool CRenderer::Tesselate(std::span<const vec2i> points, z48std::vector<uint16_t>& indices) {
    if (!indices.empty() || CTessellator().Triangulate(points, indices)) return true;
    Z48_RAISE(excExternal, 0);
    return false;
}

// The pen's width lies on either side of the line.
bool CRenderer::DrawThickPolyline(std::span<const vec2i> points, bool fineUnits, bool batch) {
    const TCameraOrigin& camera = m_scene.GetCameraOrigin();
    // The whole pen width serves as the half width: a pen of 3 at 2 units per pixel reaches 6 *
    // kFineUnits to each side.
    const float halfWidth = static_cast<float>(GetPenWidth()) * camera.unitsPerPixel * kFineUnits;
    MakeThickOutline(points, fineUnits, {halfWidth, camera.longitudeScale}, m_thickLine);
    // The outline is drawn in fine units whatever fineUnits says of the input. m_thickLine is
    // filled anew for the next line, so nothing may hold on to it.
    if (!m_thickLine.empty()) DrawAreaOGL(m_thickLine, TDrawAraType::Strip, true, batch);
    return true;
}
