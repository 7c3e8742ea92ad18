/*
 * Feeds points to a stroke and mixes the spans that come back into the pixels of a locked
 * offscreen. A drawing call goes through Draw, which locks the target, begins the rasteriser and
 * has the stroke flush; the flush calls FillSpan, which scales coverage by opacity and leaves the
 * mixing to the subclass. Address, line size and colour are set anew by each Draw and count only
 * under its lock.
 */
#include "Platform/Image/SpanRenderer.h"

#include <algorithm>

bool z48PSpanRenderer::AttachRasterizer() {
    m_rasterizer = z48Platform::GetScanRasterizer();
    return m_rasterizer != nullptr;
}

void z48PSpanRenderer::DrawPolyline(std::span<const vec2i> points, int32_t width, uint32_t color) {
    Draw(width, color, [&](z48PStroke& stroke) {
        for (const vec2i& point : points) stroke.AddPoint(vec2d(point));
    });
}

void z48PSpanRenderer::DrawSegmentPart(const vec2i& a, const vec2i& b, float t, int32_t width, uint32_t color) {
    // Turns away NaN as well. At t = 0 both points are equal, so the stroke drops the second and
    // draws nothing.
    if (!(t >= 0)) return;
    Draw(width, color, [&](z48PStroke& stroke) {
        stroke.AddPoint(vec2d(a));
        stroke.AddPoint(vec2d(a) + (vec2d(b) - vec2d(a)) * double(t));
    });
}

template <class F>
void z48PSpanRenderer::Draw(int32_t width, uint32_t color, F addPoints) {
    recti pixels(0, 0, m_target.GetWidth() - 1, m_target.GetHeight() - 1);
    if (!m_rasterizer || !FitsDepth(m_target.GetColorDepth()) || !pixels.Intersect(m_clip)) return;
    const z48POffscreenLock lock(m_target);
    m_bits = m_target.GetBits();
    if (!m_bits || !m_rasterizer->Begin(pixels)) return;
    m_lineSize = m_target.GetLineSize();
    m_pixelBytes = m_target.GetColorDepth() / 8;
    SetColor(color);

    z48PStroke stroke(*m_rasterizer, *this, width);
    addPoints(stroke);
    stroke.Finish();
    m_rasterizer->End();
}

void z48PSpanRenderer::SetColor(uint32_t color) {
    const int32_t opacity = color >> 24;
    // 256 instead of 255, so that an opaque colour replaces the pixel exactly.
    m_opacity = opacity == 0 || opacity == 255 ? kFullCoverage : opacity;
    m_color = color;
}

void z48PSpanRenderer::FillSpan(int32_t x, int32_t y, int32_t length, int32_t alpha) {
    // Coverage 1 at opacity 128 gives 128 / 256 = 0; such a span is dropped, as FillPixels counts
    // on a weight above 0.
    const int32_t weight = alpha * m_opacity / kFullCoverage;
    if (weight > 0) FillPixels(m_bits + y * m_lineSize + ptrdiff_t{x} * m_pixelBytes, length, weight);
}

bool z48PSpanRenderer16::FitsDepth(z48POffscreen::PColorDepth depth) const {
    return depth == z48POffscreen::clrDepth64k;
}

void z48PSpanRenderer16::FillPixels(uint8_t* pixels, int32_t length, int32_t weight) {
    const std::span row(reinterpret_cast<uint16_t*>(pixels), length);
    if (weight == kFullWeight) {
        std::fill(row.begin(), row.end(), static_cast<uint16_t>(m_color));
        return;
    }
    for (uint16_t& pixel : row) {
        uint32_t mixed = 0;
        // The channels are mixed in place, in 24 bits at most, and the mask cuts off the fraction.
        // Blue 31 at weight 128 over 0 gives 3968 >> 8 = 15.
        for (const uint32_t channel : {0x001Fu, 0x07E0u, 0xF800u})
            mixed |= ((m_color & channel) * weight + (pixel & channel) * (kFullWeight - weight)) >> 8 & channel;
        pixel = static_cast<uint16_t>(mixed);
    }
}

bool z48PSpanRenderer24::FitsDepth(z48POffscreen::PColorDepth depth) const {
    return depth == z48POffscreen::clrDepthRGB || depth == z48POffscreen::clrDepthRGBA;
}

void z48PSpanRenderer24::FillPixels(uint8_t* pixels, int32_t length, int32_t weight) {
    for (const uint8_t* end = pixels + ptrdiff_t{length} * m_pixelBytes; pixels != end; pixels += m_pixelBytes) {
        for (int channel = 0; channel < 3; ++channel) {
            const int32_t color = m_color >> (8 * channel) & 0xFF;
            // 200 over 100 at weight 64 gives (12800 + 19200) >> 8 = 125.
            pixels[channel] = static_cast<uint8_t>((color * weight + pixels[channel] * (kFullWeight - weight)) >> 8);
        }
    }
}
