// Which polygon draws a shape on the screen, or a picture?
#include <array>
#include <cmath>

#include "Engine/Graphics/Renderer.h"
#include "Platform/Geometry/Curves2D.h"

namespace {

// Builds one polygon for each line, rectangle, ellipse or textured quad and passes it to
// DrawPolygon3D. The texture methods work out corners and texture coordinates and meet in
// DrawQuad. Texture and blend states that are changed for a draw are put back by TStateScope, but
// the fill mode stays as last set. Methods therefore set it before they draw, except
// DrawSimplePolygon, which takes the one it finds.
constexpr std::array<float, 4> kWholeTexture = {0, 0, 1, 1};

// Sees to it that a state is on or off for a while, and leaves it as it was.
class TStateScope {
public:
    // Whether the state differs is noted before the switch, so the destructor undoes only a change
    // made here, and nested scopes leave each other's work alone.
    TStateScope(CRenderStates& states, ERenderState state, bool on)
        : m_states(states), m_state(state), m_on(on), m_differs(states.IsStateEnabled(state) != on) {
        if (m_differs) Switch(m_on);
    }
    ~TStateScope() {
        if (m_differs) Switch(!m_on);
    }
    TStateScope(const TStateScope&) = delete;
    TStateScope& operator=(const TStateScope&) = delete;

private:
    void Switch(bool on) { on ? m_states.EnableState(m_state) : m_states.DisableState(m_state); }

    CRenderStates& m_states;
    const ERenderState m_state;
    const bool m_on;
    const bool m_differs;
};

// The polygon points into the array and does not own it. An array made within the call to
// DrawPolygon3D lives just until that call is over, so such a polygon must not be kept.
template <size_t kCount, class T>
TRenderPolygon3D MakePolygon(const std::array<z48PVec2<T>, kCount>& points, uint32_t flags) {
    TRenderPolygon3D polygon;
    polygon.vertices = points.data();
    polygon.vertexCount = kCount;
    polygon.flags = flags | PF_2D;
    if (std::is_integral_v<T>) polygon.flags |= PF_INT_VERTEX;
    return polygon;
}

// 24 sides; the last point is the first one again.
std::array<vec2i, 25> MakeEllipse(const recti& rect) {
    std::array<vec2i, 25> points;
    z48PGeometry2D::GetEllipsePoints<int32_t>(rect, points);
    return points;
}

}  // namespace

void CRenderer::DrawLine(int32_t x, int32_t y) {
    SetFillMode(false);
    // The line starts at m_drawOffset, which is not moved on to its end.
    DrawPolygon3D(MakePolygon(std::array{m_drawOffset, vec2i(x, y)}, PF_LINES), false);
}

// Through the centres of the pixels at the rectangle's edge.
void CRenderer::DrawRect(const recti& rect) {
    const z48PEnvelope<float> box(rect);
    // A rectangle from 10 to 20 gives a line from 10.5 to 19.5, so pixel 19 is the last one
    // touched.
    const float left = box.minX + 0.5f, top = box.minY + 0.5f, right = box.maxX - 0.5f, bottom = box.maxY - 0.5f;
    const std::array<z48PVec2<float>, 4> corners = {{{left, bottom}, {right, bottom}, {right, top}, {left, top}}};
    SetFillMode(false);
    DrawPolygon3D(MakePolygon(corners, 0), false);
}

bool CRenderer::FillRect(const recti& rect) {
    // A strip needs its corners in zigzag order, bottom pair and then top pair. Taken round the
    // edge they would make two triangles that overlap and leave a part open.
    const std::array<vec2i, 4> corners = {
        {{rect.minX, rect.maxY}, {rect.maxX, rect.maxY}, {rect.minX, rect.minY}, {rect.maxX, rect.minY}}};
    SetFillMode(true);
    return DrawPolygon3D(MakePolygon(corners, PF_STRIP), false);
}

void CRenderer::DrawEllipse(const recti& rect) {
    SetFillMode(false);
    DrawPolygon3D(MakePolygon(MakeEllipse(rect), PF_LINE_STRIP), false);
}

// One pixel larger on each side than its outline.
void CRenderer::FillEllipse(const recti& rect) {
    recti grown = rect;
    grown.Inflate(1, 1);
    // The ellipse has no texture coordinates, so texturing must be off until the polygon is drawn.
    const TStateScope untextured(*this, RS_TEXTURE, false);
    SetFillMode(true);
    DrawPolygon3D(MakePolygon(MakeEllipse(grown), PF_FAN), false);
}

void CRenderer::DrawSimplePolygon(const TSimplePolygon& simple, bool batch) {
    TRenderPolygon3D polygon;
    polygon.vertices = simple.vertices;
    polygon.vertexCount = simple.vertexCount;
    polygon.indices = simple.indices;
    polygon.indexCount = simple.indexCount;
    polygon.texCoords = simple.texCoords;
    polygon.flags = simple.flags | PF_INT_VERTEX | PF_2D;
    DrawPolygon3D(polygon, batch);
}

template <class T>
void CRenderer::DrawQuad(const z48PVec2<T> (&corners)[4], uint32_t texture, const float* texCoords, bool blend,
                         bool batch) {
    // Made for corners that run bottom left, bottom right, top right, top left, as
    // DrawRotatedTexture gives them.
    static constexpr float kDefaultCoords[] = {0, 1, 1, 1, 1, 0, 0, 0};
    // The corners come in order round the quad. Taken as 1, 2, 0, 3 they make the triangles 1-2-0
    // and 2-0-3, which share the diagonal from 0 to 2. The coordinates are reordered along with
    // them.
    static constexpr std::array<size_t, 4> kStrip = {1, 2, 0, 3};

    const float* from = texCoords ? texCoords : kDefaultCoords;
    std::array<z48PVec2<T>, 4> vertices;
    std::array<float, 8> coords;
    for (size_t i = 0; i < kStrip.size(); ++i) {
        vertices[i] = corners[kStrip[i]];
        coords[2 * i] = from[2 * kStrip[i]];
        coords[2 * i + 1] = from[2 * kStrip[i] + 1];
    }
    TRenderPolygon3D polygon = MakePolygon(vertices, PF_STRIP);
    if (!m_screenSpace) polygon.flags |= PF_WORLD | PF_FINE_UNITS;
    const bool textured = texture != kNoDeviceObject;
    if (textured) polygon.texCoords = coords.data();

    SetFillMode(true);
    // A batched quad leaves before a texture is selected or a state changes. For it the texture
    // only decides whether coordinates go along, and blend has no effect.
    if (batch) {
        DrawPolygon3D(polygon, true);
        return;
    }
    if (textured) UseTexture(texture);
    // A state that is already on stays on: false for blend means that blending is not asked for,
    // not that it is switched off.
    const TStateScope texturing(*this, RS_TEXTURE, textured || IsStateEnabled(RS_TEXTURE));
    const TStateScope blending(*this, RS_BLEND, blend || IsStateEnabled(RS_BLEND));
    DrawPolygon3D(polygon, false);
}

void CRenderer::DrawTexturedQuad(const z48PVec2<float> (&corners)[4], uint32_t texture, const float* texCoords,
                                 bool blend, bool batch) {
    DrawQuad(corners, texture, texCoords, blend, batch);
}

void CRenderer::DrawTexturedQuadI(const vec2i (&corners)[4], uint32_t texture, const float* texCoords, bool blend,
                                  bool batch) {
    DrawQuad(corners, texture, texCoords, blend, batch);
}

void CRenderer::DrawTexture(const recti& rect, uint32_t texture, const std::array<float, 4>& source, bool blend,
                            bool batch) {
    const auto [left, top, right, bottom] = source;
    const vec2i corners[] = {
        {rect.minX, rect.minY}, {rect.minX, rect.maxY}, {rect.maxX, rect.maxY}, {rect.maxX, rect.minY}};
    const float texCoords[] = {left, top, left, bottom, right, bottom, right, top};
    DrawQuad(corners, texture, texCoords, blend, batch);
}

void CRenderer::DrawTextureInRect(const recti& rect, uint32_t texture, const std::array<float, 4>& source) {
    DrawTexture(rect, texture, source, true, false);
}

void CRenderer::DrawTextureRect(const recti& rect, uint32_t texture, bool blend) {
    DrawTexture(rect, texture, kWholeTexture, blend, false);
}

void CRenderer::DrawTextureScaled(const recti& rect, uint32_t texture, double uMax, double vMax, bool batch) {
    // Without a texture nothing is drawn here, whereas DrawTexture would draw a plain quad.
    if (texture == kNoDeviceObject) return;
    DrawTexture(rect, texture, {0, 0, static_cast<float>(uMax), static_cast<float>(vMax)}, true, batch);
}

void CRenderer::DrawRotatedTexture(const recti& rect, uint32_t texture, float sine, float cosine) {
    constexpr float kRounding = 0.1f;
    const vec2i centre((rect.minX + rect.maxX) / 2, (rect.minY + rect.maxY) / 2);
    const auto turn = [&](int32_t x, int32_t y) {
        const auto dx = static_cast<float>(x - centre.x), dy = static_cast<float>(y - centre.y);
        // The cast cuts off the fraction, and kRounding lifts a positive 9.99 to 10.09 so that it
        // gives 10, not 9. With y downward the turn is anticlockwise: sine 1 and cosine 0 take a
        // point 10 to the right of the centre to 10 above it.
        return centre + vec2i(static_cast<int32_t>(dy * sine + dx * cosine + kRounding),
                              -static_cast<int32_t>(dx * sine - dy * cosine + kRounding));
    };
    const vec2i left = turn(rect.minX, rect.maxY), right = turn(rect.maxX, rect.maxY);
    // The other two corners are mirrored through the centre, so the quad stays a parallelogram
    // however the first two were rounded.
    const vec2i corners[] = {left, right, centre * 2 - left, centre * 2 - right};
    DrawQuad(corners, texture, nullptr, true, false);
}

void CRenderer::DrawRotatedTexture(const recti& rect, uint32_t texture, float radians) {
    DrawRotatedTexture(rect, texture, std::sin(radians), std::cos(radians));
}
