// Measures texts and draws them into offscreens, in the one font of the engine.
//
// The font serves map labels, overlays and pictures of the host alike. Whoever needs a size selects it, and gives back
// the size that was current when others rely on it. Engine thread only.
#pragma once

#include <array>
#include <memory>

#include "Platform/IO/FileStream.h"
#include "Platform/Image/Offscreen.h"

class CHBString;
struct FT_FaceRec_;

class z48PFontRenderer : public z48PHeapObject {
public:
    struct TStyle {
        uint32_t color = 0;  // as those of offscreens. An alpha of 0 is opaque, except when alpha is replaced.
        int32_t outlineWidth = 0;
        uint32_t outlineColor = 0;
        // Of the line, y growing upward.
        float cosine = 1;
        float sine = 0;
        recti clip{};  // the maximum does not belong to it; four zeros are the whole offscreen
        // Above 16 bits: gives pixels the colour, and an alpha that says how much of them the glyph covers.
        bool replaceAlpha = false;
    };

    z48PFontRenderer();
    z48PFontRenderer(const z48PFontRenderer&) = delete;
    z48PFontRenderer& operator=(const z48PFontRenderer&) = delete;
    ~z48PFontRenderer();

    // The open file tells the ranges of characters that the font is meant for. Sizes are multiplied by the scale.
    bool LoadFont(z48PBinFile& ranges, z48PWTextRef fontPath, float scale);
    // Closes its file, too.
    void UnloadFont();
    // What LoadFont would take.
    static bool IsFont(z48PWTextRef path);
    static bool HasRanges(z48PWTextRef path);

    bool SelectFont(uint32_t size);
    bool IsCurrentSize(uint32_t size) const;
    int32_t GetCurrentSizeIndex() const { return m_current; }  // -1 for none
    void SetCurrentSizeIndex(int32_t index);
    // In pixels, 0 while no size is selected. Ascent is from the top of a line to its base line.
    int32_t GetLineHeight() const;
    int32_t GetAscent() const;
    int32_t GetDescent() const;

    // The number of the character among all those of the ranges, or -1.
    int32_t GetGlyphIndex(char16_t character) const;

    // The width. Fitting becomes the number of characters that stay within the maximum; advances has room for all.
    int32_t MeasureText(z48PWTextRef text, int32_t maxWidth = 0, int32_t* fitting = nullptr,
                        int32_t* advances = nullptr);
    int32_t MeasureText(z48PATextRef text);
    // From the base line's beginning. Right-to-left texts come in the order of drawing, marks before their letter.
    bool RenderText(z48PWTextRef text, const vec2i& start, const TStyle& style, z48POffscreen& to);
    bool RenderText(z48PATextRef text, const vec2i& start, const TStyle& style, z48POffscreen& to);

    // Both at the current size, and null without a font.
    FT_FaceRec_* GetFace() const;
    CHBString* GetShaper() const;

private:
    struct TRange {
        uint16_t first;
        uint16_t end;
        int32_t base;  // glyph number of the first character
    };
    struct TSize {
        uint32_t requested = 0;
        uint32_t pixels = 0;
        int32_t ascent = 0;
        int32_t descent = 0;
        // By the high byte of the character, then its low one.
        std::array<z48std::vector<int16_t>, 256> advances;
    };
    struct TFont;
    class TPainter;

    bool ReadRanges(z48PBinFile& file);
    void ApplySize();
    // -1 when it can't be loaded.
    int32_t GetAdvance(char16_t character);

    z48std::vector<TRange> m_ranges;
    std::unique_ptr<TFont> m_font;
    z48std::vector<TSize> m_sizes;
    int32_t m_current = -1;
    float m_scale = 1;
};
