/*
 * Measures and draws text with one FreeType face, at sizes that are kept in a list with one of
 * them current. LoadFont reads the character ranges and opens the face, and SelectFont must follow
 * before there is anything to measure or draw with. MeasureText and RenderText share the advances
 * cached for the current size. For drawing, TPainter moves a pen in fractions of a pixel and has
 * FreeType render each glyph, and TInk blends its coverage into the offscreen. Pixel size and
 * transform are state of the shared face, so both are set again where they may have changed.
 */
#include "Platform/Image/GlyphsEx.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Image/FontStream.h"
#include "Platform/Image/HBString.h"
#include "Platform/Image/OffscreenPixels.h"
#include "Platform/Text/Script.h"

namespace {

constexpr uint16_t kRangesVersion = 4;
constexpr int16_t kUnknownAdvance = -1;

// FreeType keeps the address of this record, which is why TFont stores it beside the library. The
// lambdas capture nothing, as they have to become plain function pointers.
FT_MemoryRec_ MakeMemory() {
    return {
        nullptr, [](FT_Memory, long size) { return z48PHeapAllocate(static_cast<size_t>(size)); },
        [](FT_Memory, void* block) { z48PHeapFree(block); },
        [](FT_Memory, long, long size, void* block) { return z48PHeapReallocate(block, static_cast<size_t>(size)); }};
}

// Bytes beyond ASCII have no character here: they become one that no font has.
z48std::vector<char16_t> WidenText(z48PATextRef text) {
    constexpr char16_t kNone = 0xFFFF;
    z48std::vector<char16_t> wide(text.size());
    std::transform(text.View().begin(), text.View().end(), wide.begin(), [](char c) {
        const auto byte = static_cast<uint8_t>(c);
        return byte < 0x80 ? char16_t{byte} : kNone;
    });
    return wide;
}

// Only a character that passes both tests waits for the letter after it. One that passes just the
// second is drawn where it comes, without an advance.
bool IsMarkBeforeLetter(char16_t unit) {
    return IsRTLChar(unit) && IsRTLCombiningChar(unit);
}

// How a glyph's coverage, from 1 to 255, changes a pixel.
class TInk {
public:
    TInk(uint32_t color, z48POffscreen::PColorTypes type, bool replace) : m_replace(replace) {
        // The colour takes on the byte order of the offscreen once, so that Apply can mix channel
        // by channel without knowing the type.
        m_color = type == z48POffscreen::clrTypeBGR ? z48PPixels::SwapRedBlue(color) : color;
        if (!replace && m_color >> 24 == 0) m_color |= 0xFF000000;
        m_alpha = m_color >> 24;
    }

    uint32_t Apply(uint32_t pixel, uint32_t coverage) const {
        if (m_replace) return (m_color & z48PPixels::kColorBytes) | (coverage * m_alpha >> 8) << 24;
        const bool opaque = m_alpha == 255;
        // The weight is out of 255 for opaque ink and out of 255 * 255 = 65025 otherwise, and the
        // shifts by 8 and 16 stand in for those divisions. Ink 200 on paper 100 at coverage 128
        // gives (25600 + 12700) >> 8 = 149. The largest sum, 255 * 65025, fits into 32 bits.
        const uint32_t weight = opaque ? coverage : coverage * m_alpha;
        uint32_t result = 0;
        for (uint32_t shift = 0; shift < 32; shift += 8) {
            const uint32_t ink = m_color >> shift & 0xFF;
            const uint32_t paper = pixel >> shift & 0xFF;
            const uint32_t mixed =
                opaque ? (ink * weight + (255 - weight) * paper) >> 8 : (ink * weight + (65025 - weight) * paper) >> 16;
            result |= mixed << shift;
        }
        if (pixel >> 24 != 0) return result;
        // Nothing was there: the pixel gets the alpha of the text.
        return (result & z48PPixels::kColorBytes) | (opaque ? 255 : weight / 255) << 24;
    }

private:
    uint32_t m_color;
    uint32_t m_alpha;
    bool m_replace;
};

}  // namespace

// The library points to the memory record and the face to the stream's record, so a font must not
// move once it is open. The destructor's body closes the face before its library, while both
// records still exist.
struct z48PFontRenderer::TFont : z48PHeapObject {
    ~TFont() {
        shaper.reset();
        if (face) FT_Done_Face(face);
        if (library) FT_Done_Library(library);
    }

    bool Open(z48PWTextRef path) {
        if (!stream.Open(path) || FT_New_Library(&memory, &library) != 0) return false;
        // A library made by FT_New_Library has no modules, and without font drivers no file could
        // be opened.
        FT_Add_Default_Modules(library);
        FT_Open_Args source{};
        source.flags = FT_OPEN_STREAM;
        source.stream = stream.GetRecord();
        return FT_Open_Face(library, &source, 0, &face) == 0;
    }

    FT_MemoryRec_ memory = MakeMemory();
    z48PFontStream stream;
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    std::unique_ptr<CHBString> shaper = std::make_unique<CHBString>();
};

// Draws the glyphs of one text.
class z48PFontRenderer::TPainter {
public:
    // Style and offscreen are kept by reference and must outlive the painter. The offscreen has to
    // be locked by the caller, as RenderText does.
    TPainter(FT_Face face, const vec2i& start, const TStyle& style, z48POffscreen& to)
        : m_face(face),
          m_style(style),
          m_to(to),
          m_text(MakeInk(style.color)),
          m_outline(MakeInk(style.outlineColor)),
          m_clip(0, 0, to.GetWidth(), to.GetHeight()),
          m_x(start.x),
          m_y(start.y) {
        const recti& clip = style.clip;
        if (clip.minX != 0 || clip.minY != 0 || clip.maxX != 0 || clip.maxY != 0) {
            // PutPixels relies on this box alone to stay inside the offscreen. A clip that lies
            // wholly outside leaves an empty range, which its loops skip.
            m_clip = {std::max(m_clip.minX, clip.minX), std::max(m_clip.minY, clip.minY),
                      std::min(m_clip.maxX, clip.maxX), std::min(m_clip.maxY, clip.maxY)};
        }
        const auto fixed = [](float value) { return z48Saturate<int32_t>(value * 65536); };
        // FreeType wants 16.16 fixed point, so 1 becomes 65536. Its y grows upward like that of
        // the style, hence no change of sign for the sine.
        m_matrix = {fixed(style.cosine), fixed(-style.sine), fixed(style.sine), fixed(style.cosine)};
    }

    void Advance(double pixels) {
        m_x += pixels * m_style.cosine;
        // The pen's y grows downward: with a sine of 1, ten pixels of advance take it ten rows up.
        m_y -= pixels * m_style.sine;
    }

    bool Draw(char16_t character) {
        if (character == u' ') return true;
        // FreeType draws near its origin, where its coordinates can't run over, and is told the part of a pixel only.
        const double left = std::floor(m_x);
        const double base = std::ceil(m_y);
        FT_Vector part{z48Saturate<int32_t>((m_x - left) * 64), z48Saturate<int32_t>((base - m_y) * 64)};
        FT_Set_Transform(m_face, &m_matrix, &part);
        if (FT_Load_Char(m_face, character, FT_LOAD_RENDER) != 0) return false;
        const FT_GlyphSlot glyph = m_face->glyph;
        // Put reads one byte of coverage per pixel, so a bitmap of another kind, such as one with
        // a bit per pixel, is passed over without failing the text.
        if (glyph->bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return true;

        // bitmap_top counts upward from the base line to the first row, so it is subtracted. In 64
        // bits the sums can't overflow even when the pen was saturated.
        const int64_t x = z48Saturate<int32_t>(left) + int64_t{glyph->bitmap_left};
        const int64_t y = z48Saturate<int32_t>(base) - int64_t{glyph->bitmap_top};
        if (const int32_t width = m_style.outlineWidth; width != 0) {
            // The outline is four shifted copies, along the line and across it, so it turns with
            // the text. With width 1 on a level line they lie one pixel left, right, above and
            // below. The text comes last because the copies cover its place.
            const int32_t dx = z48Round<int32_t>(width * m_style.cosine);
            const int32_t dy = z48Round<int32_t>(width * m_style.sine);
            Put(glyph->bitmap, x - dx, y - dy, m_outline);
            Put(glyph->bitmap, x + dx, y + dy, m_outline);
            Put(glyph->bitmap, x + dy, y - dx, m_outline);
            Put(glyph->bitmap, x - dy, y + dx, m_outline);
        }
        Put(glyph->bitmap, x, y, m_text);
        return true;
    }

private:
    TInk MakeInk(uint32_t color) const {
        const bool replace = m_style.replaceAlpha && m_to.GetColorDepth() > z48POffscreen::clrDepth64k;
        return TInk(color, m_to.GetColorType(), replace);
    }

    void Put(const FT_Bitmap& glyph, int64_t x, int64_t y, const TInk& ink) {
        switch (m_to.GetColorDepth()) {
            case z48POffscreen::clrDepth64k:
                return PutPixels<2>(glyph, x, y, ink);
            case z48POffscreen::clrDepthRGB:
                return PutPixels<3>(glyph, x, y, ink);
            default:
                return PutPixels<4>(glyph, x, y, ink);
        }
    }

    template <int Bytes>
    void PutPixels(const FT_Bitmap& glyph, int64_t x, int64_t y, const TInk& ink) {
        const int64_t right = std::min<int64_t>(m_clip.maxX, x + glyph.width);
        const int64_t bottom = std::min<int64_t>(m_clip.maxY, y + glyph.rows);
        const int64_t left = std::max<int64_t>(m_clip.minX, x);
        for (int64_t row = std::max<int64_t>(m_clip.minY, y); row < bottom; ++row) {
            // Rows of the bitmap may be padded, so pitch leads to the next one, not width. Rows
            // and columns cut off by the clip are skipped in the coverage as well.
            const uint8_t* coverage = glyph.buffer + (row - y) * glyph.pitch;
            uint8_t* pixels = m_to.GetRow(static_cast<int32_t>(row));
            for (int64_t column = left; column < right; ++column) {
                const uint8_t covered = coverage[column - x];
                // When alpha is replaced, a coverage of 0 would make the pixel transparent and
                // erase a neighbouring glyph whose bitmap overlaps this one.
                if (covered == 0) continue;
                uint8_t* at = pixels + column * Bytes;
                const uint32_t pixel = z48PPixels::Load<Bytes>(at);
                if constexpr (Bytes == 2) {
                    z48PPixels::Store<2>(at, z48PPixels::Narrow(ink.Apply(z48PPixels::Widen(pixel), covered)));
                } else {
                    z48PPixels::Store<Bytes>(at, ink.Apply(pixel, covered));
                }
            }
        }
    }

    FT_Face m_face;
    const TStyle& m_style;
    z48POffscreen& m_to;
    const TInk m_text;
    const TInk m_outline;
    recti m_clip;
    FT_Matrix m_matrix;
    // The pen, y growing downward.
    double m_x;
    double m_y;
};

z48PFontRenderer::z48PFontRenderer() = default;
z48PFontRenderer::~z48PFontRenderer() = default;

bool z48PFontRenderer::LoadFont(z48PBinFile& ranges, z48PWTextRef fontPath, float scale) {
    // The old font goes first, so a failed load leaves no font at all. The sizes go with it and
    // have to be selected again after a successful load.
    UnloadFont();
    if (!Z48_ASSERT_AS(scale > 0, "fScale > 0.f") || !ReadRanges(ranges)) return false;
    auto font = std::make_unique<TFont>();
    if (!font->Open(fontPath)) return false;
    m_font = std::move(font);
    m_scale = scale;
    return true;
}

bool z48PFontRenderer::IsFont(z48PWTextRef path) {
    return TFont().Open(path);
}

bool z48PFontRenderer::HasRanges(z48PWTextRef path) {
    z48PBinFile file(path, z48PBinFile::ReadOnly);
    return file.IsOpen() && z48PFontRenderer().ReadRanges(file);
}

// The file holds four letters, a 16-bit version, a 16-bit count and that many pairs of 16-bit
// first and end characters, where the end doesn't belong to the range. Numbers are read in the
// byte order of the machine.
bool z48PFontRenderer::ReadRanges(z48PBinFile& file) {
    m_ranges.clear();
    char magic[4];
    if (!file.Seek(0, z48PStream::Begin)) return false;
    if (file.Read(magic, sizeof magic) != sizeof magic || std::memcmp(magic, "CHFF", sizeof magic) != 0) {
        Z48_LOG(Error, "Invalid cached font file");
        return false;
    }
    uint16_t version = 0;
    if (file.Read(&version, sizeof version) != sizeof version || version != kRangesVersion) {
        Z48_LOG(Error, "Invalid cached font file version");
        return false;
    }
    uint16_t count = 0;
    if (file.Read(&count, sizeof count) != sizeof count) return false;
    int32_t base = 0;
    for (; count > 0; --count) {
        uint16_t ends[2];
        if (file.Read(ends, sizeof ends) != sizeof ends) return false;
        m_ranges.push_back({ends[0], ends[1], base});
        // Each range numbers its characters on from the one before. A pair whose end lies below
        // its first adds nothing, so the numbers never run backwards.
        base += std::max(ends[1] - ends[0], 0);
    }
    return true;
}

void z48PFontRenderer::UnloadFont() {
    m_current = -1;
    m_sizes.clear();
    m_font.reset();
}

bool z48PFontRenderer::SelectFont(uint32_t size) {
    if (!m_font) return false;
    const auto known =
        std::find_if(m_sizes.begin(), m_sizes.end(), [&](const TSize& s) { return s.requested == size; });
    // Taken before the list grows, which may invalidate the iterator. For a new size this is the
    // index that the added entry gets.
    const auto index = static_cast<int32_t>(known - m_sizes.begin());
    if (known != m_sizes.end()) {
        m_current = index;
        ApplySize();
        return true;
    }
    TSize& added = m_sizes.emplace_back();
    m_current = index;  // now that there was memory for it
    added.requested = size;
    added.pixels = z48Round<uint32_t>(double{m_scale} * size);
    ApplySize();
    // Together they take the pixel size, whatever gap the font wants between lines.
    const FT_Size_Metrics& metrics = m_font->face->size->metrics;
    // Metrics are in 64ths of a pixel. At 20 pixels, a font with height 1536, ascender 1216 and
    // descender -320 has the factor 1280 / 1536. That makes the ascent (1013 >> 6) + 1 = 16 and
    // the descent 267 >> 6 = 4, together 20.
    const double factor = metrics.height > 0 ? added.pixels * 64.0 / static_cast<double>(metrics.height) : 0;
    added.ascent = (z48Round<int32_t>(static_cast<double>(metrics.ascender) * factor) >> 6) + 1;
    added.descent = z48Round<int32_t>(static_cast<double>(-metrics.descender) * factor) >> 6;
    return true;
}

void z48PFontRenderer::ApplySize() {
    const uint32_t pixels = m_sizes[m_current].pixels;
    // The face has one size at a time, so each change of the current entry must come through here.
    // The comparison saves setting a size that is already in place.
    if (m_font->face->size->metrics.y_ppem != pixels) FT_Set_Pixel_Sizes(m_font->face, 0, pixels);
}

bool z48PFontRenderer::IsCurrentSize(uint32_t size) const {
    return m_current >= 0 && m_sizes[m_current].requested == size;
}

void z48PFontRenderer::SetCurrentSizeIndex(int32_t index) {
    // An index that is out of range, such as one remembered from before UnloadFont, selects
    // nothing. Sizes exist only while there is a font, so ApplySize finds a face for a valid one.
    m_current = index >= 0 && index < static_cast<int32_t>(m_sizes.size()) ? index : -1;
    if (m_current >= 0) ApplySize();
}

int32_t z48PFontRenderer::GetLineHeight() const {
    return m_current >= 0 ? static_cast<int32_t>(m_sizes[m_current].pixels) : 0;
}
int32_t z48PFontRenderer::GetAscent() const {
    return m_current >= 0 ? m_sizes[m_current].ascent : 0;
}
int32_t z48PFontRenderer::GetDescent() const {
    return m_current >= 0 ? m_sizes[m_current].descent : 0;
}

FT_FaceRec_* z48PFontRenderer::GetFace() const {
    return m_font ? m_font->face : nullptr;
}
CHBString* z48PFontRenderer::GetShaper() const {
    return m_font ? m_font->shaper.get() : nullptr;
}

int32_t z48PFontRenderer::GetGlyphIndex(char16_t character) const {
    // Finds the first range that ends above the character, which needs ranges in ascending order
    // without overlap. With 32 to 127 and 1024 to 1104, the bases are 0 and 95: character 1025
    // gets 96, while 200 falls into the gap and gets -1.
    const auto range = std::upper_bound(m_ranges.begin(), m_ranges.end(), character,
                                        [](char16_t c, const TRange& r) { return c < r.end; });
    return range != m_ranges.end() && character >= range->first ? range->base + character - range->first : -1;
}

int32_t z48PFontRenderer::GetAdvance(char16_t character) {
    // Needs a current size. Blocks of 256 entries are made on first use, so a text in one script
    // fills few of them: 0x0416 is entry 0x16 of block 4.
    auto& block = m_sizes[m_current].advances[character >> 8];
    if (block.empty()) block.resize(256, kUnknownAdvance);
    int16_t& advance = block[character & 0xFF];
    if (advance == kUnknownAdvance) {
        // Drawing leaves its rotation on the face, and that would turn the advance, too.
        FT_Set_Transform(m_font->face, nullptr, nullptr);
        // A failure isn't stored, so the next call tries to load the character again.
        if (FT_Load_Char(m_font->face, character, FT_LOAD_DEFAULT) != 0) return -1;
        // Rounds 64ths to whole pixels: 672, which is 10.5, becomes 704 >> 6 = 11. Raising
        // negative advances to 0 also keeps them apart from the mark for an unknown one.
        advance = z48Saturate<int16_t>((std::max<FT_Pos>(m_font->face->glyph->advance.x, 0) + 32) >> 6);
    }
    return advance;
}

int32_t z48PFontRenderer::MeasureText(z48PWTextRef text, int32_t maxWidth, int32_t* fitting, int32_t* advances) {
    const auto length = z48Saturate<int32_t>(text.size());
    if (fitting) *fitting = length;
    // Without a size the whole text counts as fitting and advances is left as it was.
    if (m_current < 0) return 0;
    int32_t width = 0;
    for (int32_t i = 0; i < length; ++i) {
        const char16_t character = text.data()[i];
        // A character that can't be loaded counts as 0 wide here, while RenderText stops at it.
        const int32_t advance = IsRTLCombiningChar(character) ? 0 : std::max(GetAdvance(character), 0);
        if (advances) advances[i] = advance;
        width = z48Saturate<int32_t>(int64_t{width} + advance);
        // Advances are never negative, so the first character past the maximum decides. With three
        // of 5 pixels and a maximum of 12, the third brings 15 and fitting becomes 2.
        if (fitting && width > maxWidth) *fitting = std::min(*fitting, i);
    }
    return width;
}

int32_t z48PFontRenderer::MeasureText(z48PATextRef text) {
    const z48std::vector<char16_t> wide = WidenText(text);
    return MeasureText({wide.data(), wide.size()});
}

bool z48PFontRenderer::RenderText(z48PWTextRef text, const vec2i& start, const TStyle& style, z48POffscreen& to) {
    if (m_current < 0 || to.IsEmpty() || to.GetColorDepth() < z48POffscreen::clrDepth64k) return false;
    // Held until the function returns, since the painter writes to the rows directly.
    const z48POffscreenLock lock(to);
    TPainter painter(m_font->face, start, style, to);
    const std::u16string_view units = text.View();
    size_t marks = 0;  // that wait for their letter
    for (size_t i = 0; i < units.size(); ++i) {
        if (IsMarkBeforeLetter(units[i])) {
            ++marks;
            continue;
        }
        // A failure ends the text here, and the glyphs before it stay in the offscreen.
        const int32_t advance = IsRTLCombiningChar(units[i]) ? 0 : GetAdvance(units[i]);
        if (advance < 0 || !painter.Draw(units[i])) return false;
        // The pen stops in the middle of the letter to draw its marks there, then goes the other
        // half. With marks at 0 and 1 and their letter at 2, the loop draws units[0] and then
        // units[1].
        painter.Advance(advance / 2.0);
        for (; marks > 0; --marks) {
            if (!painter.Draw(units[i - marks])) return false;
        }
        painter.Advance(advance / 2.0);
    }
    return true;
}

bool z48PFontRenderer::RenderText(z48PATextRef text, const vec2i& start, const TStyle& style, z48POffscreen& to) {
    const z48std::vector<char16_t> wide = WidenText(text);
    return RenderText({wide.data(), wide.size()}, start, style, to);
}
