// Draws wide lines with smooth edges into an offscreen. Each drawing context owns the kind that fits its pixels.
// Engine thread only.
#pragma once

#include <span>

#include "Platform/Image/Offscreen.h"
#include "Platform/Image/ScanRasterizer.h"
#include "Platform/Image/Stroke.h"

class z48PSpanRenderer : public z48PHeapObject, private z48PSpanSink {
public:
    // The offscreen must outlive this; its size may change.
    explicit z48PSpanRenderer(z48POffscreen& target) : m_target(target) {}

    // Nothing is drawn before both have been called. The rectangle includes both its corners.
    bool AttachRasterizer();
    void SetClipRect(const recti& pixels) { m_clip = pixels; }

    // The colour is a pixel of the offscreen with its opacity in the highest byte, where 0 is opaque as well. For the
    // shape of the line see Stroke.h.
    void DrawPolyline(std::span<const vec2i> points, int32_t width, uint32_t color);
    // From a toward b, as far as t says: 1 ends at b.
    void DrawSegmentPart(const vec2i& a, const vec2i& b, float t, int32_t width, uint32_t color);

protected:
    virtual bool FitsDepth(z48POffscreen::PColorDepth depth) const = 0;
    // Mixes the colour into pixels that lie beside each other: weight parts of kFullCoverage, which is never 0.
    virtual void FillPixels(uint8_t* pixels, int32_t length, int32_t weight) = 0;

    static constexpr int32_t kFullWeight = kFullCoverage;
    uint32_t m_color = 0;
    int32_t m_pixelBytes = 0;

private:
    template <class F>
    void Draw(int32_t width, uint32_t color, F addPoints);
    void SetColor(uint32_t color);
    void FillSpan(int32_t x, int32_t y, int32_t length, int32_t alpha) override;

    z48POffscreen& m_target;
    z48PScanRasterizer* m_rasterizer = nullptr;
    recti m_clip = {0, 0, -1, -1};

    // While something is drawn.
    uint8_t* m_bits = nullptr;
    ptrdiff_t m_lineSize = 0;
    int32_t m_opacity = 0;  // parts of kFullCoverage
};

// For 16 bits with 5, 6 and 5 bits a channel.
class z48PSpanRenderer16 : public z48PSpanRenderer {
public:
    using z48PSpanRenderer::z48PSpanRenderer;

protected:
    bool FitsDepth(z48POffscreen::PColorDepth depth) const override;
    void FillPixels(uint8_t* pixels, int32_t length, int32_t weight) override;
};

// For 24 and 32 bits. A fourth byte keeps its value.
class z48PSpanRenderer24 : public z48PSpanRenderer {
public:
    using z48PSpanRenderer::z48PSpanRenderer;

protected:
    bool FitsDepth(z48POffscreen::PColorDepth depth) const override;
    void FillPixels(uint8_t* pixels, int32_t length, int32_t weight) override;
};
