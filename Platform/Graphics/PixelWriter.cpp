/*
 * Turns colours into the values of a surface's pixel format and writes them to rectangles, spans
 * and single pixels. A value comes from MapColor and goes to Fill, where spans, columns and
 * rectangles end up, or to Cover, which blends one pixel by a share. Both choose the pixel size
 * through WithColorBytes and mix translucent values through MixInto. The constructor locks the
 * surface, then keeps its address, line size and clip for the life of the writer.
 */
#include "Platform/Graphics/PixelWriter.h"

#include <type_traits>

#include "Platform/Core/Assert.h"
#include "Platform/Image/OffscreenPixels.h"

namespace {

// Calls f with the bytes of a pixel that hold its colour, as a constant.
template <class F>
void WithColorBytes(int32_t pixelBytes, F f) {
    // Pixels of 32 bits count as three bytes here, so their fourth byte stays as it is unless the
    // caller stores it itself.
    if (pixelBytes == 1) {
        f(std::integral_constant<int, 1>());
    } else if (pixelBytes == 2) {
        f(std::integral_constant<int, 2>());
    } else {
        f(std::integral_constant<int, 3>());
    }
}

// Changes the three channels of a pixel, which are bytes meanwhile.
template <int Bytes, class F>
void MixInto(uint8_t* at, uint32_t value, F mix) {
    // The mix gets the new value first and the old one second, and has to bring its weights along.
    const uint32_t old = z48PPixels::Load<Bytes>(at);
    if constexpr (Bytes == 2) {
        z48PPixels::Store<Bytes>(at, z48PPixels::Narrow(mix(z48PPixels::Widen(value), z48PPixels::Widen(old))));
    } else {
        z48PPixels::Store<Bytes>(at, mix(value, old));
    }
}

uint32_t GetOpacity(uint32_t value) {
    return value >> 24;
}

bool ShinesThrough(uint32_t value) {
    return GetOpacity(value) != 0 && GetOpacity(value) != UINT8_MAX;
}

}  // namespace

z48PPixelWriter::z48PPixelWriter(z48POffscreen& surface, const recti& clip) : m_surface(surface), m_lock(surface) {
    if (!Z48_ASSERT_AS(!surface.IsEmpty() && surface.GetColorDepth() >= z48POffscreen::clrDepth256,
                       "IsValid() && ( Is64kColor() || Is256Color() || IsTrueColor() )")) {
        // The clip stays {0, 0, -1, -1}, in which no pixel lies, so later writes end at their clip
        // test.
        return;
    }
    m_bits = surface.GetBits();
    m_lineSize = surface.GetLineSize();
    m_pixelBytes = surface.GetColorDepth() / 8;
    m_clip = GetOverlap(clip, {0, 0, surface.GetWidth() - 1, surface.GetHeight() - 1});
}

uint32_t z48PPixelWriter::MapColor(uint32_t color) const {
    // A negative answer becomes index 0.
    if (m_pixelBytes == 1) return static_cast<uint8_t>(std::max(m_surface.FindColorIndex(color, true), 0));
    const uint32_t value =
        m_surface.GetColorType() == z48POffscreen::clrTypeBGR ? z48PPixels::SwapRedBlue(color) : color;
    // The narrowed pixel has lost its opacity, which is put back from the colour.
    return m_pixelBytes == 2 ? z48PPixels::Narrow(value) | (color & ~z48PPixels::kColorBytes) : value;
}

uint32_t z48PPixelWriter::ReadPixel(const vec2i& pixel) const {
    if (!IsInside(pixel)) return 0;
    uint32_t value = 0;
    WithColorBytes(m_pixelBytes, [&](auto bytes) { value = z48PPixels::Load<bytes>(GetAddress(pixel)); });
    if (m_pixelBytes == 1) value = m_surface.GetColorTable()[value];
    if (m_pixelBytes == 2) value = z48PPixels::Widen(value);
    if (m_surface.GetColorType() == z48POffscreen::clrTypeBGR) value = z48PPixels::SwapRedBlue(value);
    return WithOpacity(value, UINT8_MAX);
}

void z48PPixelWriter::PutPixel(const vec2i& pixel, uint32_t value) const {
    // An opacity of 255 keeps Fill from mixing, so the value replaces the pixel.
    FillSpan(pixel.x, pixel.x, pixel.y, WithOpacity(value, UINT8_MAX));
}

void z48PPixelWriter::FillRectValue(const recti& rect, uint32_t value) const {
    if (rect.minX >= rect.maxX || rect.minY >= rect.maxY) return;
    Fill({rect.minX, rect.minY, rect.maxX - 1, rect.maxY - 1}, value, m_pixelBytes == 4);
}

void z48PPixelWriter::Fill(const recti& pixels, uint32_t value, bool setsAlpha) const {
    const recti area = GetOverlap(pixels, m_clip);
    // Only the columns need this test: without rows the loop over y does not run.
    if (area.minX > area.maxX) return;
    const auto forEachPixel = [&](auto write) {
        const ptrdiff_t step = m_pixelBytes, length = (area.maxX - area.minX + 1) * step;
        for (int32_t y = area.minY; y <= area.maxY; ++y) {
            uint8_t* const row = GetAddress({area.minX, y});
            for (ptrdiff_t at = 0; at < length; at += step) write(row + at);
        }
    };
    const auto blend = [opacity = GetOpacity(value)](uint32_t color, uint32_t old) {
        return z48PPixels::Mix(color, opacity, old, UINT8_MAX - opacity);
    };
    WithColorBytes(m_pixelBytes, [&](auto bytes) {
        constexpr int kBytes = bytes;
        // Mixing comes before setsAlpha, so a translucent value leaves the fourth byte alone.
        // Indices cannot be mixed.
        if (kBytes > 1 && ShinesThrough(value)) {
            forEachPixel([&](uint8_t* at) { MixInto<kBytes>(at, value, blend); });
        } else if (setsAlpha) {
            forEachPixel([value](uint8_t* at) { z48PPixels::Store<4>(at, value); });
        } else {
            forEachPixel([value](uint8_t* at) { z48PPixels::Store<kBytes>(at, value); });
        }
    });
}

void z48PPixelWriter::Cover(const vec2i& pixel, uint32_t value, int32_t weight) const {
    if (m_pixelBytes == 1 || !IsInside(pixel)) return;
    auto share = static_cast<uint32_t>(std::clamp(weight, 0, kWhole));
    // An opacity of 128 halves a whole pixel: 1024 * 128 >> 8 is 512.
    if (ShinesThrough(value)) share = share * GetOpacity(value) >> 8;
    const auto blend = [share](uint32_t color, uint32_t old) {
        uint32_t mixed = 0;
        for (const int shift : {0, 8, 16}) {
            // With a share of 512, 200 over 100 gives (512 * 200 + 512 * 100) >> 10 = 150. The sum
            // is at most 1024 * 255 and fits into 32 bits.
            const uint32_t sum = share * (color >> shift & 0xFF) + (kWhole - share) * (old >> shift & 0xFF);
            mixed |= sum >> kFractionBits << shift;
        }
        return mixed;
    };
    WithColorBytes(m_pixelBytes, [&](auto bytes) { MixInto<bytes>(GetAddress(pixel), value, blend); });
}
