/*
 * Brightens or darkens colours by where a pixel lies between two parallel edges laid around the
 * screen. PrepareShadingBand turns a gradient into that band, and the other methods read it,
 * whichever feature it was prepared for. The band is computed from the screen size of that moment,
 * so a new size or gradient takes effect only with the next preparation.
 */
#include "Engine/Camera/ScreenShading.h"

#include <algorithm>
#include <cmath>

#include "Engine/Camera/3DCamera.h"
#include "Platform/Geometry/Geometry2D.h"

namespace {

constexpr float kLargestShade = 64;

}  // namespace

// A gradient without length falls into the first case and so shades from top to bottom.
void CScreenShading::PrepareShadingBand(const TLine& gradient) {
    const vec2d way = vec2d(gradient.to) - vec2d(gradient.from);
    if (way.x == 0) {
        m_band = {{{0, 0}, {m_screen.x, 0}}, {m_screen, {0, m_screen.y}}, m_screen.y};
        return;
    }
    if (way.y == 0) {
        m_band = {{{0, 0}, {0, m_screen.y}}, {m_screen, {m_screen.x, 0}}, m_screen.x};
        return;
    }

    // The edges lead through the corners of the screen that come first and last along the gradient. The other two
    // corners tell how long they are.
    const vec2d along = way * (1 / way.GetLength()), across(-along.y, along.x);
    const vec2d screen(m_screen);
    // On a screen of 300 by 400 the way (3, 4) gives along = (0.6, 0.8), first = (0, 0) and last =
    // (300, 400), so the band is 300 * 0.6 + 400 * 0.8 = 500 long.
    const vec2d first(way.x < 0 ? screen.x : 0, way.y < 0 ? screen.y : 0), last = screen - first;
    const auto makeEdge = [&](const vec2d& corner) {
        const auto getFoot = [&](const vec2d& other) { return vec2i(corner + across * (other - corner).Dot(across)); };
        return TLine{getFoot({first.x, last.y}), getFoot({last.x, first.y})};
    };
    m_band = {makeEdge(first), makeEdge(last), z48Round<int32_t>((last - first).Dot(along))};
}

float CScreenShading::GetShade(const vec2i& pixel) const {
    const int32_t fromStart = z48PGeometry2D::GetDistanceToSegment(m_band.start.from, m_band.start.to, pixel);
    const int32_t fromEnd = z48PGeometry2D::GetDistanceToSegment(m_band.end.from, m_band.end.to, pixel);
    // Distances have no sign. One larger than the band means that the pixel lies outside: nearer
    // to the end it gets the full shade, nearer to the start none.
    if (fromStart > m_band.length) return fromStart > fromEnd ? kLargestShade : 0;
    if (fromEnd > m_band.length || m_band.length == 0) return 0;
    return static_cast<float>(fromStart) * kLargestShade / static_cast<float>(m_band.length);
}

TRgba CScreenShading::GetShadedColor(TRgba color, const vec2i& pixel) const {
    constexpr uint32_t kBright = 191;
    const uint32_t red = color & 0xFF, green = color >> 8 & 0xFF, blue = color >> 16 & 0xFF;
    // 191 + 64 is 255, so a lightened channel never overflows. A darkened one can fall below zero,
    // as 30 - 64 does, hence the saturation.
    const float shade = std::max({red, green, blue}) > kBright ? -GetShade(pixel) : GetShade(pixel);
    const auto apply = [shade](uint32_t channel) { return z48Saturate<uint8_t>(static_cast<float>(channel) + shade); };
    return z48MakeRgba(apply(red), apply(green), apply(blue), color >> 24);
}

void CScreenShading::ShadeVertices(const C3DCamera& camera, TRgba color, bool onGround, const float* vertices,
                                   int32_t count, TRgba* colors) const {
    const float unit = 1 / camera.GetOrigin().scale;
    for (int32_t i = 0; i < count; ++i, vertices += 3) {
        const vec3i offset(vec3(vertices[0], vertices[1], vertices[2]) * unit);
        colors[i] = GetShadedColor(color, onGround ? camera.WorldToScreen(camera.ToMapPoint2D({offset.x, offset.z}))
                                                   : camera.ProjectToScreen(camera.ToMapPoint3D(offset)));
    }
}
