/*
 * Stacks three on-screen features in one column at the left edge: frame rate, then scale bar, then
 * compass. LayOut fills the three rectangles, each starting where the one above ends, so it has to
 * run before Find or Get give useful places.
 */
#include "Engine/JSR293/Map/FeatureLayout.h"

#include "Engine/Graphics/Font.h"
#include "Engine/Graphics/Overlays/CompassRenderer.h"
#include "Engine/Graphics/Overlays/FrameRate.h"
#include "Engine/Graphics/Renderer.h"

using z48Api::IMapPreferences;
using z48Api::TRect;

namespace {

constexpr int32_t kMargin = 10;

// The top of the next box: a rectangle at y 100 with height 20 gives 130.
int32_t Below(const TRect& rect) {
    return rect.y + rect.height + kMargin;
}

}  // namespace

void CFeatureLayout::LayOut(CRenderer& renderer) {
    constexpr int32_t kTop = 100;
    const vec2i frameRate = CFrameRate::GetSize(renderer);
    m_frameRate = {kMargin, kTop, frameRate.x, frameRate.y};
    // The font has to be set first, since the text width and height below are measured with it.
    // Scale 2 gives size 20.
    renderer.SetFont({.size = static_cast<int32_t>(renderer.GetScale() * 9) + 2, .alignV = TRenderAttributes::Top});
    m_scaleBar = {kMargin, Below(m_frameRate), renderer.MeasureTextA("9999 km"), renderer.GetTextHeight() * 3 / 2};
    const auto size = static_cast<int32_t>(CCompassRenderer::GetDefaultSize() * CCompassRenderer::GetScale(renderer));
    m_compass = {kMargin, Below(m_scaleBar), size, size};
}

TRect* CFeatureLayout::Find(uint32_t feature) {
    switch (feature) {
        case IMapPreferences::EMRF_MapScale:
            return &m_scaleBar;
        case IMapPreferences::EMRF_Fps:
            return &m_frameRate;
        case IMapPreferences::EMRF_Compass:
            return &m_compass;
        default:
            return nullptr;
    }
}

TRect CFeatureLayout::Get(uint32_t feature) const {
    // The cast only lets Find be shared; the rectangle is copied, never changed here.
    const TRect* rect = const_cast<CFeatureLayout*>(this)->Find(feature);
    return rect ? *rect : TRect();
}
