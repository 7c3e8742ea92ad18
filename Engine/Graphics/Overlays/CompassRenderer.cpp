/*
 * Draws the compass as a still rose with a turned needle above it, or as one turned picture alone.
 * Setting icons only stores them. Their textures are fetched while drawing, at a size derived from
 * the box, so a new icon or box takes effect with the next drawing. If a texture that is needed is
 * missing, nothing is drawn.
 */
#include "Engine/Graphics/Overlays/CompassRenderer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Log.h"

bool CCompassRenderer::Init(bool isNeedleOnly) {
    constexpr int32_t kRoseIcon = 126, kNeedleIcon = 127;
    m_isNeedleOnly = isNeedleOnly;
    SetIcons(z48Api::IconImpl(kRoseIcon), z48Api::IconImpl(isNeedleOnly ? kRoseIcon : kNeedleIcon));
    return m_rose.icon.Get() && m_needle.icon.Get();
}

void CCompassRenderer::SetIcons(const z48Api::IIcon& rose, const z48Api::IIcon& needle) {
    m_rose.icon.Assign(rose);
    m_needle.icon.Assign(needle);
}

float CCompassRenderer::GetScale(const CRenderer& renderer) {
    const float scale = renderer.GetScale();
    // The edition's value replaces only scales above 1.
    return scale > 1 ? z48Platform::GetEdition().fineCompassScale.value_or(scale) : scale;
}

vec2i CCompassRenderer::GetTextureSize(const recti& box) {
    const auto side = [](int32_t pixels) {
        // Rounds the exponent, not the side: 100 has the logarithm 6.64 and gives 128, 90 has 6.49
        // and gives 64. The clamp keeps the logarithm defined for an empty box.
        return 1 << std::lround(std::log2(std::clamp(pixels, 1, TIconTexture::kMaxSide)));
    };
    return {side(box.GetWidth()), side(box.GetHeight())};
}

bool CCompassRenderer::LoadTextures(CRenderer& renderer, const vec2i& size, TTextures& textures) {
    const auto load = [&](TLayer& layer, uint32_t& texture) {
        texture = layer.texture.GetTexture(renderer, layer.icon, size);
        return texture != kNoDeviceObject;
    };
    const bool isLoaded = (m_isNeedleOnly || load(m_rose, textures.rose)) && load(m_needle, textures.needle);
    return Z48_LOG_UNLESS(isLoaded, "Loading compass renderer resources failed !");
}

void CCompassRenderer::Render(CRenderer& renderer, const recti& box, float heading) {
    // The host may put the box anywhere, also where the sums of its corners would overflow.
    const recti screen = renderer.GetViewportRect(true);
    // Tested before any width is computed. A screen of 1920 by 1080 gives a reach of 6016, and
    // differences of corners within that can't overflow.
    const int32_t reach = std::max(screen.maxX, screen.maxY) + TIconTexture::kMaxSide;
    if (std::min(box.minX, box.minY) < -reach || std::max(box.maxX, box.maxY) > reach) return;
    if (box.maxX <= box.minX || box.maxY <= box.minY) return;

    TTextures textures;
    if (!LoadTextures(renderer, GetTextureSize(box), textures)) {
        Z48_LOG(Info, "CCompassRenderer LoadTextures failed");
        return;
    }
    const TRgba color = renderer.GetColor();
    renderer.SetColor(z48MakeRgba(255, 255, 255));
    if (!m_isNeedleOnly) renderer.DrawTextureRect(box, textures.rose, true);
    // From degrees to radians: 90 becomes about 1.57.
    renderer.DrawRotatedTexture(box, textures.needle, heading * std::numbers::pi_v<float> / 180);
    renderer.SetColor(color);
}
