/*
 * Finds the picture of a glyph, or makes it with FreeType and copies it into a cell of the shared
 * texture. GetGlyph looks in the table under a key of size, kind and code; on a miss AddGlyph has
 * Rasterize fill the face's glyph slot and Upload move it from there to the page. An entry is good
 * only as long as its cell, so table and page are emptied together, after the user has drawn what
 * still refers to them. Init comes first, and the font needs a selected size.
 */
#include "Engine/Graphics/Hardware/GlyphAtlas.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>

#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Retry.h"
#include "Platform/Image/GlyphsEx.h"

namespace {

constexpr uint32_t kGlyphs = 4096;
constexpr float kTableLoad = 0.8f;

// An empty texel goes round each glyph, and half of it is drawn too: so the edges of a turned glyph are soft.
constexpr int32_t kBorder = 1;
constexpr float kDrawnBorder = 0.5f;

int32_t GetCellSide(int32_t pixels) {
    // Room for the border on both sides, rounded up to a multiple of 4: 6 pixels take 8 and 7 take
    // 12.
    return (pixels + 2 * kBorder + 3) / 4 * 4;
}

}  // namespace

CGlyphAtlas::CGlyphAtlas(CRenderer& renderer, z48PFontRenderer& font, IUser& user)
    : m_renderer(renderer), m_font(font), m_user(user), m_page(renderer, TColorFormat::Alpha8) {}

bool CGlyphAtlas::Init() {
    return m_cache.Init(kGlyphs, kTableLoad);
}

void CGlyphAtlas::Clear() {
    m_cache.Clear();
    // AddGlyph compares this with the table's count, so it must go back whenever the table is
    // emptied.
    m_count = 0;
    m_page.Reset();
}

void CGlyphAtlas::ForgetTexture() {
    Clear();
    m_page.ForgetTexture();
}

const CGlyphAtlas::TGlyph* CGlyphAtlas::GetGlyph(uint32_t code, ECode kind) {
    const int32_t size = m_font.GetCurrentSizeIndex();
    if (size < 0) return nullptr;
    // The code fills the low 32 bits, the kind bit 32 and the size those above. Size 2 with glyph
    // index 5 gives 0x500000005. Without the kind, character 65 and glyph 65 would share an entry.
    const uint64_t key = uint64_t{static_cast<uint32_t>(size)} << 33 | uint64_t{kind == ECode::GlyphIndex} << 32 | code;
    const TGlyphCache::TEntry* known = m_cache.Find(key);
    const TGlyph* glyph =
        known ? &known->data
              : AddGlyph(key, kind == ECode::Character ? FT_Get_Char_Index(m_font.GetFace(), code) : code);
    // An entry with an empty box is known to have no picture; it spares the search in the font.
    return glyph && !glyph->box.IsEmpty() ? glyph : nullptr;
}

// One that the font doesn't have, or that no page could hold, is remembered as having no picture. One that can't be
// read is asked for again, alone: the font's stream lets nobody wait for it twice.
const CGlyphAtlas::TGlyph* CGlyphAtlas::AddGlyph(uint64_t key, uint32_t index) {
    if (m_count == m_cache.GetCount()) {
        // The user draws first, while the cells are still as its quads expect.
        m_user.OnGlyphsExpire();
        Clear();
    }
    TGlyph glyph;
    const uint32_t refusals = z48PRetry::CountRefusals();
    const bool hasPicture = Rasterize(index);
    if (hasPicture ? !Upload(glyph) : z48PRetry::CountRefusals() != refusals) return nullptr;
    TGlyphCache::TEntry* entry = m_cache.Add(key, [](const auto&) { return false; });
    if (!entry) return nullptr;
    ++m_count;
    entry->data = glyph;
    return &entry->data;
}

// Into the face's glyph slot. Its size is looked at first, since a giant would take long.
bool CGlyphAtlas::Rasterize(uint32_t index) {
    const FT_Face face = m_font.GetFace();
    // Glyphs are made upright, whatever transform the face had; a turned text turns its quads.
    FT_Set_Transform(face, nullptr, nullptr);
    if (FT_Load_Glyph(face, index, FT_LOAD_NO_BITMAP) != 0) return false;
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    const auto fits = [](unsigned pixels, int32_t side) { return pixels + 2 * kBorder <= static_cast<unsigned>(side); };
    // The order counts: the sizes are known after loading, the pixel mode is settled by rendering.
    // A space ends here as a glyph without a picture.
    return fits(bitmap.width, m_page.GetWidth()) && fits(bitmap.rows, m_page.GetHeight()) &&
           FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) == 0 && bitmap.pixel_mode == FT_PIXEL_MODE_GRAY &&
           bitmap.width > 0 && bitmap.rows > 0;
}

bool CGlyphAtlas::Upload(TGlyph& glyph) {
    const FT_GlyphSlot slot = m_font.GetFace()->glyph;
    const auto width = static_cast<int32_t>(slot->bitmap.width), rows = static_cast<int32_t>(slot->bitmap.rows);
    const int32_t cellWidth = GetCellSide(width), cellHeight = GetCellSide(rows);
    m_texels.clear();
    // Emptied before, the texels all start at zero, so nothing of the last glyph stays in the
    // border.
    if (!z48std::TryResize(m_texels, static_cast<size_t>(cellWidth) * cellHeight)) return false;
    for (int32_t row = 0; row < rows; ++row) {
        std::copy_n(slot->bitmap.buffer + row * slot->bitmap.pitch, width,
                    m_texels.begin() + (row + kBorder) * cellWidth + kBorder);
    }

    recti cell;
    if (!m_page.AllocRect(cellWidth, cellHeight, cell)) return false;
    if (m_page.WasRestarted()) {
        // Clear would also reset the page and give away the cell just taken. The user must draw
        // before UpdateTexture overwrites old glyphs.
        m_user.OnGlyphsExpire();
        m_cache.Clear();
        m_count = 0;
    }
    m_renderer.UseTexture(m_page.GetTexture());
    m_renderer.UpdateTexture(cell, TColorFormat::Alpha8, m_texels.data());

    // FreeType counts the top upward. A picture of 10 by 12 with left 1 and top 9 reaches from (1,
    // -9) to (11, 3), and with its border from (0.5, -9.5) to (11.5, 3.5).
    glyph.box = z48PEnvelope<float>(recti(0, 0, width, rows) + vec2i(slot->bitmap_left, -slot->bitmap_top));
    glyph.box.Inflate(kDrawnBorder, kDrawnBorder);
    z48PEnvelope<float> texels(recti(0, 0, width, rows) + (cell.GetMin() + vec2i(kBorder, kBorder)));
    texels.Inflate(kDrawnBorder, kDrawnBorder);
    const auto across = static_cast<float>(m_page.GetWidth()), down = static_cast<float>(m_page.GetHeight());
    glyph.texCoords = {texels.minX / across, texels.minY / down, texels.maxX / across, texels.maxY / down};
    return true;
}
