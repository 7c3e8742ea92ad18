// Draws the glyphs of glyphs.tsv, which tells their form, and texts in the letters of letters.tsv.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "sample/icons/IconSketch.h"

class GlyphPen {
public:
    GlyphPen(IconSketch& sketch, uint32_t ink, uint32_t ground) : m_sketch(sketch), m_ink(ink), m_ground(ground) {}

    // Where a glyph lies, and how much larger than its own square.
    GlyphPen& Place(float x, float y, float scale);
    // Makes everything that much wider, all in the ink: what lies under a glyph to set it off.
    GlyphPen& Spread(float margin);

    // A text when there is no such glyph.
    void Draw(const std::string& glyph);
    // Around a place.
    void Write(std::string_view text, float x, float y, float height, float lineWidth);

private:
    // For a part of the glyph.
    GlyphPen GetInner(float x, float y, float scaleX, float scaleY) const;
    void DrawShape(const std::string& shape);
    void DrawPath(std::string_view path, float lineWidth, uint32_t color);
    // For what follows. A line width of 0 fills.
    void SetStyle(uint32_t color, float lineWidth);
    float X(float x) const { return m_x + x * m_scaleX; }
    float Y(float y) const { return m_y + y * m_scaleY; }

    IconSketch& m_sketch;
    uint32_t m_ink;
    uint32_t m_ground;
    float m_x = 0;
    float m_y = 0;
    float m_scaleX = 1;
    float m_scaleY = 1;
    float m_spread = 0;
};
