// Writes colours into an offscreen of 8, 16, 24 or 32 bits, for the time of one drawing operation. This is all that the
// software drawing knows of pixel formats.
//
// Colours come as values, which MapColor makes: the pixel, and in the highest byte how opaque it is. 0 is as opaque as
// 255, and indices are always opaque. Nothing is written outside the clip rectangle.
#pragma once

#include <cstdint>

#include "Platform/Image/Offscreen.h"

// What two rectangles have in common; without anything a minimum lies beyond its maximum.
constexpr recti GetOverlap(const recti& a, const recti& b) {
    return {std::max(a.minX, b.minX), std::max(a.minY, b.minY), std::min(a.maxX, b.maxX), std::min(a.maxY, b.maxY)};
}

class z48PPixelWriter {
public:
    // Parts of a pixel, and places between pixels.
    static constexpr int32_t kFractionBits = 10;
    static constexpr int32_t kWhole = 1 << kFractionBits;

    // The rectangle includes both its corners. Into an offscreen of another depth nothing is written.
    z48PPixelWriter(z48POffscreen& surface, const recti& clip);

    const recti& GetClip() const { return m_clip; }
    bool IsInside(const vec2i& pixel) const { return m_clip.Contains(recti(pixel, pixel)); }

    uint32_t MapColor(uint32_t color) const;
    // As a colour, which is opaque; 0 outside.
    uint32_t ReadPixel(const vec2i& pixel) const;
    // Whatever its opacity.
    void PutPixel(const vec2i& pixel, uint32_t value) const;

    // Both ends are written.
    void FillSpan(int32_t x1, int32_t x2, int32_t y, uint32_t value) const { Fill({x1, y, x2, y}, value, false); }
    void FillColumn(int32_t x, int32_t y1, int32_t y2, uint32_t value) const { Fill({x, y1, x, y2}, value, false); }
    // Without its maximum. Only this sets the fourth byte of a pixel, if the value is opaque.
    void FillRectValue(const recti& rect, uint32_t value) const;
    // A pixel of which the colour covers so many parts of kWhole. Not for indices.
    void Cover(const vec2i& pixel, uint32_t value, int32_t weight) const;

    static constexpr uint32_t WithOpacity(uint32_t value, uint8_t opacity) {
        return (value & 0xFFFFFF) | uint32_t{opacity} << 24;
    }

private:
    uint8_t* GetAddress(const vec2i& pixel) const {
        return m_bits + pixel.y * m_lineSize + ptrdiff_t{pixel.x} * m_pixelBytes;
    }
    void Fill(const recti& pixels, uint32_t value, bool setsAlpha) const;

    const z48POffscreen& m_surface;
    const z48POffscreenLock m_lock;
    uint8_t* m_bits = nullptr;
    ptrdiff_t m_lineSize = 0;
    int32_t m_pixelBytes = 0;
    recti m_clip = {0, 0, -1, -1};
};
