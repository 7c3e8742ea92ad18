/*
 * Draws buildings from ground plans and models, the shadows they cast, and loose faces. Plans go
 * into the batch m_strips that BeginStrips opens, while models and loose faces use the renderer's
 * own buffer. CastShadow gathers shadows, with their vertices in m_framePool, until DrawShadows
 * draws them; Render empties both at its end, so DrawShadows has to come before it. MakeWalls
 * returns pointers into members that its next call fills anew, so a polygon is drawn before the
 * next one is made.
 */
#include "Engine/Graphics/BuildingRenderer.h"

#include <algorithm>
#include <cmath>

#include "Engine/Graphics/Renderer.h"
#include "Platform/Geometry/MapUnits.h"

namespace {

constexpr int32_t kRampWidth = 16;
constexpr uint8_t kWallAlpha = 210;
constexpr uint8_t kShadowDarkness = 56;

// Nearly that of a wall over most of its height, and nothing at its foot, where the curve has the value `lowest`.
uint8_t GetRampAlpha(int32_t row, int32_t rows, double lowest) {
    // `lowest` is the curve's value in the last row and changes with the number of rows: about
    // 0.7811 for 256 of them, 0.7837 for 128. Whoever changes kRows must work it out again, or the
    // foot isn't clear or the result falls below zero, which uint8_t can't hold.
    const double x = static_cast<double>(rows - row) / rows * 1.5574077;
    const double curve = std::log2(std::pow((std::atan(2 * x - 1) + 1) / 2, 0.15) + 1);
    return static_cast<uint8_t>(std::lround((curve - lowest) / (1 - lowest) * kWallAlpha));
}

// Channels are cut off, not rounded: 255 * 0.84 = 214.2 becomes 214. Alpha is kept as it is.
TRgba DimColor(TRgba color, float factor) {
    const auto dim = [&](int32_t shift) {
        return static_cast<uint32_t>(static_cast<float>(color >> shift & 0xFF) * factor);
    };
    return z48MakeRgba(dim(0), dim(8), dim(16), color >> 24);
}

// A shadow strip needs 2n + 2 vertices, two more than the walls, so the shadow sets the limit. The
// lower bound also keeps the later modulo and the access to the first texture coordinate from
// meeting an empty list.
bool IsDrawable(const TBuildingPart& part) {
    return part.points.size() >= 2 && 2 * part.points.size() + 2 <= COpenGLBuffer::kMaxVertices;
}

// The first 3 (n - 2) of them cut a convex polygon of n corners into triangles.
constexpr auto kFanIndices = [] {
    // Triangle i is 0, i + 1, i + 2; its 0 is there from the initialisation. Five corners use the
    // first 9 indices: 0 1 2, 0 2 3, 0 3 4. The size covers the largest C3DFace::cornerCount, a
    // uint8_t.
    std::array<uint16_t, 3 * (UINT8_MAX - 2)> indices{};
    for (uint16_t i = 0; i < indices.size() / 3; ++i) {
        indices[3 * i + 1] = i + 1;
        indices[3 * i + 2] = i + 2;
    }
    return indices;
}();

}  // namespace

// --- Textures

bool CBuildingTexture::Create(CBuildingRenderer& owner, const TTextureParam& param, const void* pixels) {
    Release();
    m_owner = &owner;
    m_context = owner.m_context;
    m_id = owner.GetRenderer().CreateTexture(param, pixels, ETextureOwner::Buildings);
    return Exists();
}

void CBuildingTexture::Release() {
    if (Exists()) m_owner->GetRenderer().FreeTexture(m_id);
}

// An id belongs to the context in which Create got it. Once the owner has another one, the old id
// reads as none, so that it can't name some other texture there.
uint32_t CBuildingTexture::GetId() const {
    return m_owner && m_owner->m_context == m_context ? m_id : kNoDeviceObject;
}

// The first row is that of the roofs, which are lighter than the walls.
bool CBuildingRenderer::UseWallTexture(TRgba color) {
    constexpr int32_t kRows = 256;
    // Alpha comes from the ramp, so colours that differ in alpha alone share the texture.
    color &= 0xFFFFFF;
    if (!m_wallTexture.Exists() || color != m_wallColor) {
        std::array<TRgba, kRampWidth * kRows> pixels;
        for (int32_t row = 0; row < kRows; ++row) {
            const TRgba alpha = TRgba{GetRampAlpha(row, kRows, 0.78114396)} << 24;
            // Row 0 keeps the full colour and the others get 84 percent of it; EnsureTexCoords
            // points the roof vertices at the middle of row 0.
            std::fill_n(&pixels[row * kRampWidth], kRampWidth, (row == 0 ? color : DimColor(color, 0.84f)) | alpha);
        }
        if (!m_wallTexture.Create(*this, {kRampWidth, kRows, TColorFormat::Rgba}, pixels.data())) return false;
        m_wallColor = color;
    }
    m_renderer->UseTexture(m_wallTexture.GetId());
    return true;
}

bool CBuildingRenderer::UseShadeTexture() {
    constexpr int32_t kRows = 128;
    // Holds no colour, so unlike the wall texture it needn't be made anew for a different one.
    if (!m_shadeTexture.Exists()) {
        std::array<uint8_t, kRampWidth * kRows> pixels;
        for (int32_t row = 0; row < kRows; ++row) {
            std::fill_n(&pixels[row * kRampWidth], kRampWidth, GetRampAlpha(row, kRows, 0.7836517));
        }
        if (!m_shadeTexture.Create(*this, {kRampWidth, kRows, TColorFormat::Alpha8}, pixels.data())) return false;
    }
    m_renderer->UseTexture(m_shadeTexture.GetId());
    return true;
}

void CBuildingRenderer::UpdateLight(const vec2i& place) {
    // Ahead of GetSun, so that the light fits this place.
    if (IsSunOn()) UpdateSun(place);
    SetLight(IsSunOn() ? GetSun() : m_lightWithoutSun);
}

// --- Ground plans

void CBuildingRenderer::BeginStrips() {
    m_strips->Discard();  // what a frame without memory has left
    m_strips->Begin(EBatch::Triangles, IsSunShining());
}

// The list only grows and depends on no building: vertices alternate between ground and roof, so
// the same values serve all plans. 0.5 / 256 is the middle of the wall texture's first row, 1 the
// end of its last.
void CBuildingRenderer::EnsureTexCoords(size_t count) {
    constexpr float kFoot = 1, kRoof = 0.5f / 256;
    while (m_texCoords.size() < count) m_texCoords.push_back({0, m_texCoords.size() % 2 == 0 ? kFoot : kRoof});
}

// A part that can't be drawn comes back with no vertices, which the callers test for. In the
// vertices y is the height.
TRenderPolygon3D CBuildingRenderer::MakeWalls(const TBuildingPart& part, const vec2i& corner) {
    if (!IsDrawable(part)) return {};
    m_vertices.clear();
    for (const TBuildingPart::TPoint& point : part.points) {
        m_vertices.push_back({corner.x + point.x, 0, corner.y + point.y});
        m_vertices.push_back({corner.x + point.x, part.height, corner.y + point.y});
    }
    EnsureTexCoords(m_vertices.size());
    return {.vertexCount = static_cast<int32_t>(m_vertices.size()),
            .indexCount = static_cast<int32_t>(part.indices.size()),
            .vertices = m_vertices.data(),
            .texCoords = &m_texCoords.front().x,
            .indices = part.indices.data(),
            .flags = PF_STRIP | PF_INT_VERTEX};
}

void CBuildingRenderer::AddBuilding(TParts parts, const vec2i& corner) {
    for (const TBuildingPart& part : parts) {
        const TRenderPolygon3D polygon = MakeWalls(part, corner);
        if (polygon.vertexCount == 0) continue;
        if (IsSunShining()) {
            AddSunlitPart(part, polygon);
        } else {
            m_renderer->DrawInBuffer(*m_strips, polygon);
        }
    }
}

// A triangle has the colour of its last vertex, so that walls and roof can't share theirs.
void CBuildingRenderer::AddSunlitPart(const TBuildingPart& part, TRenderPolygon3D polygon) {
    constexpr float kInShade = 0.7f;
    const auto shade = [&](const vec3& normal) {
        // The light points away from the sun, so a wall that faces the sun has a negative product.
        // From 0.7 in shade the brightness rises with the root: a product of -0.25 gives 0.7 + 0.3
        // * 0.5 = 0.85.
        const float sunshine = std::clamp(-normal.Dot(GetLight()), 0.0f, 1.0f);
        return DimColor(m_renderer->GetColor(), kInShade + (1 - kInShade) * std::sqrt(sunshine));
    };
    const size_t count = part.points.size();
    const auto before = [&](size_t i) { return part.points[(i + count - 1) % count]; };
    int64_t area = 0;
    for (size_t i = 0; i < count; ++i) {
        // Twice the signed area: above zero when the points go round counterclockwise, with x to
        // the east and y to the north. A sum of such products can pass 32 bits.
        area += int64_t{before(i).x} * part.points[i].y - int64_t{part.points[i].x} * before(i).y;
    }
    m_colors.clear();
    for (size_t i = 0; i < count; ++i) {
        // Scaled so that east and north have the same measure, without which the normal would
        // lean.
        const float east =
            static_cast<float>(part.points[i].x - before(i).x) * m_scene.GetCameraOrigin().longitudeScale;
        const auto north = static_cast<float>(part.points[i].y - before(i).y);
        // For a wall that runs 10 to the east in a counterclockwise plan the normal is (0, 0, -1),
        // to the south and so outward. The bound of 0.1 keeps two equal points from causing a
        // division by zero.
        const float outward = (area > 0 ? 1.0f : -1.0f) / std::max(std::hypot(east, north), 0.1f);
        // Both vertices of a point take the colour of the wall that ends there.
        m_colors.insert(m_colors.end(), 2, shade({north * outward, 0, -east * outward}));
    }
    polygon.colors = m_colors.data();
    polygon.indexCount = static_cast<int32_t>(part.GetWallIndexCount());
    m_renderer->DrawInBuffer(*m_strips, polygon);

    // The roof uses the same vertices as the walls, so it is drawn by itself, with all colours set
    // to its own.
    std::ranges::fill(m_colors, shade(vec3::UnitY()));
    // In this line and the next, indexCount still holds the count of the walls. For 4 points
    // without roof triangles the strip has 18 indices: 11 are skipped and 7 remain.
    polygon.indices += polygon.indexCount;
    polygon.indexCount = static_cast<int32_t>(part.indices.size()) - polygon.indexCount;
    m_renderer->DrawInBuffer(*m_strips, polygon);
}

void CBuildingRenderer::AddBuildingEdges(TParts parts, const vec2i& corner) {
    for (const TBuildingPart& part : parts) {
        TRenderPolygon3D polygon = MakeWalls(part, corner);
        if (polygon.vertexCount == 0) continue;
        // The outline takes the place of the strip that MakeWalls has set; the vertices serve
        // both.
        BuildOutline(part.points.size(), m_lines);
        polygon.indices = m_lines.data();
        polygon.indexCount = static_cast<int32_t>(m_lines.size());
        polygon.flags = PF_LINES | PF_INT_VERTEX;
        m_renderer->DrawPolygon3D(polygon, true);
    }
}

// --- Models

void CBuildingRenderer::AddBuilding(const C3DMesh& mesh, uint32_t texture, uint8_t alpha) {
    // cornerCount is a uint8_t, so assign never has to allocate within the loop.
    m_normals.reserve(UINT8_MAX);
    const bool isTextured = texture != kNoDeviceObject;
    if (isTextured) {
        m_renderer->EnableState(RS_TEXTURE);
        m_renderer->UseTexture(texture);
    }
    // With a texture this colour holds for the whole mesh; without one each face sets its own
    // below.
    m_renderer->SetColor(z48MakeRgba(255, 255, 255, alpha));
    m_renderer->GetBuffer().Begin(EBatch::Triangles, !isTextured);
    for (const C3DFace& face : mesh.faces) {
        if (face.cornerCount < 3) continue;
        if (!isTextured) m_renderer->SetColor(WithAlpha(face.color, alpha));
        m_normals.assign(face.cornerCount, {-face.normal.x, face.normal.y, face.normal.z});
        m_renderer->DrawPolygon3D({.vertexCount = face.cornerCount,
                                   .vertices = &mesh.positions[face.firstCorner],
                                   .texCoords = isTextured ? &mesh.texCoords[face.firstCorner].x : nullptr,
                                   .normals = &m_normals.front().x,
                                   .flags = PF_FAN | PF_INT_VERTEX | PF_FINE_UNITS},
                                  true);
    }
    m_renderer->GetBuffer().End();
    m_renderer->DisableState(RS_TEXTURE);
}

// --- Shadows

vec2i CBuildingRenderer::GetShadowPlace(const vec3i& finePoint) const {
    // Divides by the light's downward part, so the light must not be level; both CastShadow
    // methods ask IsSunShining first. With a height of 320, a light of (0.6, -0.8, 0) and a
    // longitude scale of 0.5, length is 400 and the point moves 480 to the east.
    const float length = static_cast<float>(finePoint.y) / -GetLight().y;
    const float east = GetLight().x * length / m_scene.GetCameraOrigin().longitudeScale;
    return {finePoint.x + z48Round<int32_t>(east), finePoint.z + z48Round<int32_t>(GetLight().z * length)};
}

// Empty without memory.
std::span<vec2i> CBuildingRenderer::AllocateShadow(size_t vertexCount) {
    // The memory lasts until DiscardCollected; m_shadows refers to it and holds no copy.
    auto* const vertices = static_cast<vec2i*>(m_framePool.Alloc(vertexCount * sizeof(vec2i)));
    return {vertices, vertices ? vertexCount : 0};
}

// The shadows of the walls hold that of the roof, but for what the building itself covers.
void CBuildingRenderer::CastShadow(TParts parts, const vec2i& corner) {
    if (!IsSunShining()) return;
    for (const TBuildingPart& part : parts) {
        if (!IsDrawable(part)) continue;
        // The two extra vertices repeat the first point and close the ring: 4 points give 10
        // vertices, and i = 4 takes point 0 again.
        const std::span<vec2i> strip = AllocateShadow(2 * part.points.size() + 2);
        // All roof points of a part have the same height, so one shift, found for the origin,
        // serves them all.
        const vec2i reach = GetShadowPlace({0, part.height * kFineUnits, 0});
        for (size_t i = 0; 2 * i < strip.size(); ++i) {
            const TBuildingPart::TPoint& point = part.points[i % part.points.size()];
            strip[2 * i] = (corner + vec2i(point.x, point.y)) * kFineUnits;
            strip[2 * i + 1] = strip[2 * i] + reach;
        }
        AddShadows(std::array{TShadowStrip{strip}}, kShadowDarkness);
    }
}

void CBuildingRenderer::CastShadow(const C3DMesh& mesh) {
    if (!IsSunShining()) return;
    const std::span<vec2i> places = AllocateShadow(mesh.positions.size());
    if (places.empty()) return;
    // The places keep the order of mesh.positions, so firstCorner counts in both. Shadows of
    // neighbouring faces may overlap, which the stencil evens out in DrawShadows.
    std::ranges::transform(mesh.positions, places.begin(),
                           [this](const vec3i& point) { return GetShadowPlace(point); });
    for (const C3DFace& face : mesh.faces) {
        if (face.cornerCount < 3) continue;
        const TShadowStrip shadow{places.subspan(face.firstCorner, face.cornerCount),
                                  std::span(kFanIndices).first(3 * (face.cornerCount - 2))};
        AddShadows({&shadow, 1}, kShadowDarkness);
    }
}

void CBuildingRenderer::AddShadows(std::span<const TShadowStrip> strips, uint8_t darkness) {
    // Vertices and indices aren't copied and have to live until DrawShadows has run.
    for (const TShadowStrip& strip : strips) m_shadows.push_back({strip.vertices, strip.indices, darkness});
}

// The darkest takes a pixel first, and the stencil keeps the others away.
void CBuildingRenderer::DrawShadows() {
    if (m_shadows.empty()) return;
    std::ranges::sort(m_shadows, std::ranges::greater(), &TShadowStrip::darkness);

    constexpr ERenderState kStates[] = {RS_DEPTH_TEST, RS_STENCIL_TEST, RS_BLEND};
    CRenderer& renderer = *m_renderer;
    renderer.SetFillMode(true);
    renderer.DisableState(RS_TEXTURE);
    for (const ERenderState state : kStates) renderer.EnableState(state);
    // Shadows are tested against the depth of what is drawn, but leave none of their own.
    renderer.DepthMask(false);
    renderer.StencilMask(UINT32_MAX);
    // Clearing obeys the stencil mask, so that is opened first.
    renderer.ClearStencil();
    // Passes where the stencil is still 0 and then raises it, so that a pixel is darkened once:
    // where shadows of 80 and 56 overlap, it gets 80.
    renderer.SetStencilFunc(EStencilFunc::Equal, 0, UINT32_MAX);
    renderer.SetStencilOp(EStencilOp::Keep, EStencilOp::Keep, EStencilOp::Increment);
    renderer.SetPolygonOffset(-1, 1);

    m_strips->Begin(EBatch::Triangles, true);
    for (const TShadowStrip& shadow : m_shadows) {
        // Plans come as strips without indices, models as triangles with them.
        const uint32_t primitive = shadow.indices.empty() ? PF_STRIP : PF_TRIANGLES;
        renderer.SetColor(z48MakeRgba(0, 0, 0, shadow.darkness));
        renderer.DrawInBuffer(*m_strips, {.vertexCount = static_cast<int32_t>(shadow.vertices.size()),
                                          .indexCount = static_cast<int32_t>(shadow.indices.size()),
                                          .vertices = shadow.vertices.data(),
                                          .indices = shadow.indices.empty() ? nullptr : shadow.indices.data(),
                                          .flags = primitive | PF_FINE_UNITS | PF_WORLD | PF_2D | PF_INT_VERTEX});
    }
    m_strips->End();

    // The list itself isn't emptied here; that is left to DiscardCollected.
    renderer.ResetPolygonOffset();
    renderer.DepthMask(true);
    for (const ERenderState state : kStates) renderer.DisableState(state);
}

// --- Loose faces

void CBuildingRenderer::Render(bool isStill) {
    if (!m_faces.empty()) {
        constexpr ERenderState kStates[] = {RS_DEPTH_TEST, RS_ALPHA_TEST, RS_BLEND, RS_RESCALE_NORMAL};
        // The greatest depth goes first: the faces blend and write no depth, so their order
        // decides what lies on top.
        std::ranges::sort(m_faces, std::ranges::greater(), &TBuildingFace::depth);
        for (const ERenderState state : kStates) m_renderer->EnableState(state);
        m_renderer->DepthMask(false);
        m_renderer->SetShadeModel(true);
        if (isStill) DrawEdgeFaces();
        DrawFilledFaces();
        for (const ERenderState state : kStates) m_renderer->DisableState(state);
        m_renderer->DepthMask(true);
        m_renderer->SetShadeModel(false);
    }
    // Also without faces, because shadows and the pool's memory would otherwise pile up.
    DiscardCollected();
}

void CBuildingRenderer::DiscardCollected() {
    m_faces.clear();
    m_shadows.clear();
    // After the lists, as the shadows refer to its memory.
    m_framePool.FreeAll();
}

void CBuildingRenderer::DrawEdgeFaces() {
    m_renderer->SetFillMode(false);
    m_renderer->DisableState(RS_TEXTURE);
    m_renderer->GetBuffer().Begin(EBatch::Lines, true);
    for (const TBuildingFace& face : m_faces) {
        if (face.isFilled) continue;
        m_renderer->SetColor(face.color);
        m_renderer->DrawPolygon3D(face.polygon, true);
    }
    m_renderer->GetBuffer().End();
}

void CBuildingRenderer::DrawFilledFaces() {
    m_renderer->SetFillMode(true);
    COpenGLBuffer& batch = m_renderer->GetBuffer();
    // Empty at first, so that the first filled face begins a batch even if it has no texture.
    std::optional<uint32_t> texture;
    for (const TBuildingFace& face : m_faces) {
        if (!face.isFilled) continue;
        // A new batch begins when the texture differs from that of the filled face before. The
        // order is by depth and not by texture, so a, a, b, a gives three batches.
        if (std::exchange(texture, face.texture) != face.texture) {
            batch.Begin(EBatch::Triangles, true);
            if (face.texture == kNoDeviceObject) {
                m_renderer->DisableState(RS_TEXTURE);
            } else {
                m_renderer->EnableState(RS_TEXTURE);
                m_renderer->UseTexture(face.texture);
            }
        }
        m_renderer->SetColor(face.color);
        m_renderer->DrawPolygon3D(face.polygon, true);
    }
    batch.End();
    m_renderer->DisableState(RS_TEXTURE);
}
