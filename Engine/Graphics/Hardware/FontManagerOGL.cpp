/*
 * Lays a text out as textured quads, one for each glyph with a picture, and hands them to the
 * renderer. BeginLine sets the place and the axes of the line, AddGlyph fetches a glyph from the
 * atlas and adds its corners, and DrawGlyphs sends what waits, halo before letters. Within a glyph
 * batch the quads gather in the renderer's first buffer until FlushBatch binds the atlas texture;
 * otherwise they are drawn at once. Waiting quads point into that texture, so the atlas calls
 * OnGlyphsExpire before their places get other contents.
 */
#include "Engine/Graphics/Hardware/FontManagerOGL.h"

#include <algorithm>

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/System.h"
#include "Platform/Text/Script.h"

namespace {

// So many glyphs of a text make one polygon.
constexpr size_t kMostQuads = 256;

// The corners of a quad are top left, bottom left, bottom right, top right.
constexpr auto kQuadIndices = [] {
    constexpr uint16_t kTriangles[] = {1, 2, 0, 0, 2, 3};
    std::array<uint16_t, kMostQuads * 6> indices{};
    // Quad 1 has the corners 4 to 7 and so gets the indices 5, 6, 4 and 4, 6, 7.
    for (size_t i = 0; i < indices.size(); ++i) indices[i] = static_cast<uint16_t>(i / 6 * 4 + kTriangles[i % 6]);
    return indices;
}();

// The shaper counts in 1/64 pixel.
int32_t ToPixels(int64_t length) {
    // Adding half a pixel rounds to the nearest: 95 gives 1 and 96 gives 2.
    return z48Saturate<int32_t>((length + 32) >> 6);
}

// Textures show and blend while it lives.
class TBlendedTextures {
public:
    explicit TBlendedTextures(CRenderer& renderer) : m_renderer(renderer) {
        // The states are saved before they are changed, so that the destructor brings back those
        // of the caller.
        m_renderer.PushStates();
        m_renderer.EnableState(RS_TEXTURE);
        m_renderer.EnableState(RS_BLEND);
    }
    ~TBlendedTextures() { m_renderer.PopStates(); }
    // A copy would pop the states a second time.
    TBlendedTextures(const TBlendedTextures&) = delete;
    TBlendedTextures& operator=(const TBlendedTextures&) = delete;

private:
    CRenderer& m_renderer;
};

}  // namespace

// --- The font

CFontManagerHW::CFontManagerHW(CRenderer& renderer) : m_renderer(renderer) {
    m_renderer.RegisterObserver(this);
}

CFontManagerHW::~CFontManagerHW() {
    m_renderer.UnregisterObserver(this);
}

bool CFontManagerHW::AttachRenderer() {
    Release();
    if (!m_atlas.Init() || !m_shapedTexts.Init()) return false;
    // Without its font the map still shows the way. The next start of the renderer tries again.
    if (LoadFonts()) m_renderer.ApplyFont();
    return true;
}

bool CFontManagerHW::LoadFonts() {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    folder += u"Data/Res/";
    z48PBinFile ranges(folder + u"Fonts.chf", z48PBinFile::ReadOnly);
    if (!ranges.IsOpen()) return false;
    const z48PWString path = folder + u"Font.sys";
    return Z48_LOG_UNLESS(m_font.LoadFont(ranges, path, 1), "Load font %s failed!", z48PAString(path).c_str());
}

void CFontManagerHW::Release() {
    // Glyphs and shaped texts were made from this font and mean nothing for the next one.
    m_atlas.Clear();
    m_shapedTexts.Clear();
    m_font.UnloadFont();
}

void CFontManagerHW::OnResetContext() {
    // The font and the shaped texts stay, so the glyphs can be made again when they are next asked
    // for.
    m_atlas.ForgetTexture();
}

void CFontManagerHW::SelectFont(z48PWTextRef, uint32_t size) {
    if (!m_font.IsCurrentSize(size)) m_font.SelectFont(size);
}

// --- Texts

z48PWTextRef CFontManagerHW::Widen(z48PATextRef text) {
    m_wideText.resize(text.size());
    // By way of uint8_t the byte 0xE9 becomes 0x00E9; straight from a signed char it would be
    // 0xFFE9.
    std::transform(text.View().begin(), text.View().end(), m_wideText.begin(),
                   [](char byte) { return char16_t{static_cast<uint8_t>(byte)}; });
    return {m_wideText.data(), m_wideText.size()};
}

int32_t CFontManagerHW::MeasureShapedText(z48PWTextRef text, int32_t maxWidth, int32_t* fitting, int32_t* advances) {
    const CShapedTexts::TGlyphs* const glyphs = m_shapedTexts.Shape(text);
    if (!glyphs) return MeasureText(text, maxWidth, fitting, advances);
    m_advances.assign(text.size(), 0);
    // A character whose glyph belongs to another one keeps its zero. The shaper's character
    // numbers must lie within the text.
    for (const CHBString::TGlyph& glyph : *glyphs) m_advances[glyph.character] += glyph.advance;

    const auto length = z48Saturate<int32_t>(text.size());
    if (fitting) *fitting = length;
    int64_t pen = 0;
    for (int32_t i = 0; i < length; ++i) {
        const int32_t before = ToPixels(pen);
        pen += m_advances[i];
        // Differences of rounded places add up to the width that is returned. Three advances of
        // 90/64 end at 1, 3 and 4 pixels and so count 1, 2 and 1; rounded singly they would make
        // 3.
        if (advances) advances[i] = ToPixels(pen) - before;
        // The first character that goes beyond the width decides, as later ones have larger
        // numbers and can't lower the minimum.
        if (fitting && ToPixels(pen) > maxWidth) *fitting = std::min(*fitting, i);
    }
    return ToPixels(pen);
}

bool CFontManagerHW::DrawText(z48PWTextRef text, const vec2i& start, const TPoint& direction, const TTextHalo& halo) {
    // No size has been selected yet.
    if (m_font.GetCurrentSizeIndex() < 0) return false;
    const std::u16string_view units = text.View();
    m_advances.resize(units.size());
    m_font.MeasureText(text, 0, nullptr, m_advances.data());

    BeginLine(start, direction, halo);
    int32_t pen = 0;
    size_t marks = 0;  // that wait for their letter, above whose middle they stand
    for (size_t i = 0; i < units.size(); pen += m_advances[i++]) {
        // A mark is left for later, but the loop's step still adds its advance to the pen.
        if (IsRTLChar(units[i]) && IsRTLCombiningChar(units[i])) {
            ++marks;
            continue;
        }
        if (units[i] != u' ') AddGlyph(units[i], CGlyphAtlas::ECode::Character, {pen, 0});
        // With two marks before the letter at 7, these are the units 5 and 6, in that order.
        for (; marks > 0; --marks) {
            AddGlyph(units[i - marks], CGlyphAtlas::ECode::Character, {pen + m_advances[i] / 2, 0});
        }
    }
    DrawGlyphs();
    return true;
}

bool CFontManagerHW::DrawShapedText(z48PWTextRef text, const vec2i& start, const TPoint& direction,
                                    const TTextHalo& halo) {
    const CShapedTexts::TGlyphs* const glyphs = m_shapedTexts.Shape(text);
    if (!glyphs) return false;
    BeginLine(start, direction, halo);
    int64_t pen = 0;
    for (const CHBString::TGlyph& glyph : *glyphs) {
        // The shaper's offsets grow upward and the line's axis downward, hence the minus. The pen
        // stays in 1/64 pixel, so that rounding errors don't pile up along the text.
        AddGlyph(glyph.index, CGlyphAtlas::ECode::GlyphIndex,
                 {ToPixels(pen + glyph.offset.x), -ToPixels(glyph.offset.y)});
        pen += glyph.advance;
    }
    DrawGlyphs();
    return true;
}

// --- Their quads

void CFontManagerHW::BeginLine(const vec2i& start, const TPoint& direction, const TTextHalo& halo) {
    // The direction has y growing upward, the screen downward. For a level text, (1, 0), these are
    // (1, 0) and (0, 1); for one that climbs, (0, 1), they are (0, -1) and (1, 0).
    const TPoint along(direction.x, -direction.y), down(direction.y, direction.x);
    // The font's ascent is a pixel more than its letters take, and that pixel stays free below them.
    m_line = {TPoint(start) - down, along, down, halo};
    m_corners.clear();
    m_texCoords.clear();
}

void CFontManagerHW::AddGlyph(uint32_t code, CGlyphAtlas::ECode kind, const vec2i& pen) {
    // This may call OnGlyphsExpire, which draws and empties the corners collected so far. So the
    // new ones are added after it.
    const CGlyphAtlas::TGlyph* glyph = m_atlas.GetGlyph(code, kind);
    if (!glyph) return;
    const z48PEnvelope<float> box = glyph->box + TPoint(pen);
    const auto [left, top, right, bottom] = glyph->texCoords;
    const auto place = [this](float x, float y) { return m_line.start + m_line.along * x + m_line.down * y; };
    // The texture coordinates below follow the same order of corners, which kQuadIndices relies
    // on.
    m_corners.insert(m_corners.end(), {place(box.minX, box.minY), place(box.minX, box.maxY), place(box.maxX, box.maxY),
                                       place(box.maxX, box.minY)});
    m_texCoords.insert(m_texCoords.end(), {{left, top}, {left, bottom}, {right, bottom}, {right, top}});
    // Corners come in fours, so the limit is met exactly. More quads would have no indices.
    if (m_corners.size() == 4 * kMostQuads) DrawGlyphs();
}

// The halo of all of them first: that of a letter must not cut into the one before it, least of all where they join.
void CFontManagerHW::DrawGlyphs() {
    if (m_corners.empty()) return;
    if (m_line.halo.width > 0) {
        const TRgba color = m_renderer.GetColor();
        const auto width = static_cast<float>(m_line.halo.width);
        m_renderer.SetColor(m_line.halo.color);
        // The halo is four copies of the letters: with a width of 2 they are moved 2 pixels back
        // and forth along the line, then up and down.
        for (const TPoint& side : {m_line.along, m_line.down}) {
            DrawQuads(side * -width);
            DrawQuads(side * width);
        }
        m_renderer.SetColor(color);
    }
    DrawQuads({});
    m_corners.clear();
    m_texCoords.clear();
}

void CFontManagerHW::DrawQuads(const TPoint& shift) {
    // The corners themselves stay unmoved, since with a halo they are used five times.
    m_shiftedCorners.resize(m_corners.size());
    std::transform(m_corners.begin(), m_corners.end(), m_shiftedCorners.begin(),
                   [&](const TPoint& corner) { return corner + shift; });
    TRenderPolygon3D polygon;
    polygon.vertexCount = static_cast<int32_t>(m_corners.size());
    polygon.vertices = m_shiftedCorners.data();
    // There is at least one here, because DrawGlyphs returns early when nothing waits.
    polygon.texCoords = &m_texCoords[0].x;
    polygon.indexCount = polygon.vertexCount / 4 * 6;
    polygon.indices = kQuadIndices.data();
    polygon.flags = PF_2D | PF_TRIANGLES;

    if (IsBatching()) {
        COpenGLBuffer& buffer = m_renderer.GetFirstBuffer();
        // Left to itself, a full buffer would be drawn without the texture.
        if (buffer.GetVertexCount() + polygon.vertexCount > buffer.GetMaxVertices()) FlushBatch();
        m_renderer.DrawInBuffer(buffer, polygon);
        return;
    }
    const TBlendedTextures states(m_renderer);
    m_renderer.UseTexture(m_atlas.GetTexture());
    m_renderer.DrawPolygon3D(polygon, false);
}

void CFontManagerHW::OnGlyphsExpire() {
    // The order matters: in a batch, the quads of the current line first go into the buffer, and
    // then the buffer is drawn while the texture still has their glyphs.
    DrawGlyphs();
    FlushBatch();
}

// --- The batch

void CFontManagerHW::BeginGlyphBatch() {
    // The buffer's own Begin would also flush an open batch, but without binding the atlas
    // texture.
    FlushBatch();
    // Colours are kept by vertex, since halos and letters of different colours share the batch.
    m_renderer.GetFirstBuffer().Begin(EBatch::Triangles, true);
    m_isBatching = true;
}

void CFontManagerHW::EndGlyphBatch() {
    if (!IsBatching()) return;
    FlushBatch();
    m_renderer.GetFirstBuffer().End();
    m_isBatching = false;
}

void CFontManagerHW::FlushBatch() {
    COpenGLBuffer& buffer = m_renderer.GetFirstBuffer();
    if (!IsBatching() || buffer.GetVertexCount() == 0) return;
    if (COpenGLBuffer& icons = m_renderer.GetSecondBuffer(); icons.GetVertexCount() > 0) {
        const TBlendedTextures states(m_renderer);
        icons.Flush();
    }
    const TBlendedTextures states(m_renderer);
    // Bound after the icons, whose callback binds a texture of their own.
    m_renderer.UseTexture(m_atlas.GetTexture());
    buffer.Flush();
}
