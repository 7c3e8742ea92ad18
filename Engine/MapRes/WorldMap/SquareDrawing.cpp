// Which polygons draw a square of the world map?
#include <array>
#include <cmath>

#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/WorldMap/SquareData.h"

namespace {

// The polygon only points at the caller's vertices, so they have to stay in place until the draw
// call is over. The shift travels beside them, which lets the same stored points serve at every
// place where the square is drawn.
TRenderPolygon3D MakePolygon(const TSquareCanvas& canvas, std::span<const vec2i> points, uint32_t flags) {
    return {.vertexCount = static_cast<int32_t>(points.size()),
            .vertices = points.data(),
            .flags = PF_INT_VERTEX | PF_2D | PF_WORLD | PF_SHIFTED | flags,
            .shift = canvas.shift};
}

void DrawArea(const TSquareCanvas& canvas, const CSquareData::TArea& area, const float* texCoords = nullptr) {
    // An area without triangles has nothing to fill. The window is given before the shift, so the
    // stored envelope can be compared with it as it is.
    if (area.triangles.empty() || !area.envelope.Intersects(canvas.window)) return;
    TRenderPolygon3D polygon = MakePolygon(canvas, area.points, PF_TRIANGLES);
    polygon.indices = area.triangles.data();
    polygon.indexCount = static_cast<int32_t>(area.triangles.size());
    polygon.texCoords = texCoords;
    canvas.renderer.DrawPolygon3D(polygon, true);
}

// The first row of the picture is the northern one.
void SetTexCoords(const recti& square, std::span<const vec2i> points, float* texCoords) {
    // The width serves both axes, so the square has to be as high as it is wide. In one from (0,
    // 0) to (100, 100) the point (25, 75) gets 0.25 across and (100 - 75) / 100 = 0.25 down.
    const auto side = static_cast<float>(square.GetWidth());
    for (const vec2i& point : points) {
        *texCoords++ = static_cast<float>(point.x - square.minX) / side;
        *texCoords++ = static_cast<float>(square.maxY - point.y) / side;
    }
}

bool IsAlike(const TThickPen& a, const TThickPen& b) {
    constexpr float kUnnoticed = 0.001f;
    // The tolerance is relative to `b`, the pen that is asked for: with a half width of 10 there,
    // 10.005 still passes and 10.02 does not.
    return std::abs(a.halfWidth - b.halfWidth) <= kUnnoticed * b.halfWidth &&
           std::abs(a.longitudeScale - b.longitudeScale) <= kUnnoticed * b.longitudeScale;
}

}  // namespace

void CSquareData::RenderLands(const TSquareCanvas& canvas) const {
    for (const TLandArea& land : m_lands) DrawArea(canvas, land);
}

void CSquareData::DrawWaters(const TSquareCanvas& canvas) const {
    for (const TWaterArea& water : m_waters) DrawArea(canvas, water);
}

void CSquareData::DrawBorderLines(const TSquareCanvas& canvas) const {
    for (const TBorder& border : m_borders) {
        if (!border.envelope.Intersects(canvas.window)) continue;
        canvas.renderer.DrawPolygon3D(MakePolygon(canvas, border.points, PF_LINE_STRIP), true);
    }
}

void CSquareData::DrawBorders(const TSquareCanvas& canvas, const TThickPen& pen) {
    // Put this way round, the test turns away NaN as well as zero and negative widths.
    if (!(pen.halfWidth > 0)) return;
    for (TBorder& border : m_borders) {
        if (!border.envelope.Intersects(canvas.window)) continue;
        if (!IsAlike(border.pen, pen)) {
            // The strip is kept from one call to the next, as making it costs more than comparing
            // pens. The pen stored with it is the one it was made for, not the last one asked for,
            // so a slow zoom can't add up small differences unnoticed.
            MakeThickOutline(border.points, false, pen, border.strip);
            border.pen = pen;
        }
        canvas.renderer.DrawPolygon3D(MakePolygon(canvas, border.strip, PF_STRIP | PF_FINE_UNITS), true);
    }
}

void CSquareData::RenderTexturedLands(const TSquareCanvas& canvas) {
    for (TLandArea& land : m_lands) {
        if (land.texCoords.empty()) {
            // Two numbers for each point. They depend on the square and its points alone, so they
            // hold for any canvas.
            land.texCoords.resize(2 * land.points.size());
            SetTexCoords(m_envelope, land.points, land.texCoords.data());
        }
        DrawArea(canvas, land, land.texCoords.data());
    }
}

// In cells, for devices that stretch a texture badly over a huge triangle.
void CSquareData::RenderTexturedSquare(const TSquareCanvas& canvas) const {
    constexpr int32_t kMostCells = 4;  // along a side
    const int32_t cells = m_key.level == 0 ? 2 : kMostCells;
    // Multiplies before it divides, so the last line falls exactly on the far edge: a width of 10
    // in 4 cells gives 0, 2, 5, 7 and 10.
    const auto line = [&](int32_t number) { return m_envelope.GetWidth() * number / cells; };
    for (int32_t row = 0; row < cells; ++row) {
        std::array<vec2i, 2 * (kMostCells + 1)> points;
        size_t count = 0;
        for (int32_t column = 0; column <= cells; ++column) {
            // Each column line gives its point of larger y first and then the other, which makes
            // the row one strip. With 4 cells the 5 lines fill all 10 places; with 2 cells only 6
            // are used, hence the count.
            points[count++] = m_envelope.GetMin() + vec2i(line(column), line(row + 1));
            points[count++] = m_envelope.GetMin() + vec2i(line(column), line(row));
        }
        const std::span strip = std::span(points).first(count);
        std::array<float, 2 * points.size()> texCoords;
        SetTexCoords(m_envelope, strip, texCoords.data());
        TRenderPolygon3D polygon = MakePolygon(canvas, strip, PF_STRIP);
        polygon.texCoords = texCoords.data();
        canvas.renderer.DrawPolygon3D(polygon, true);
    }
}
