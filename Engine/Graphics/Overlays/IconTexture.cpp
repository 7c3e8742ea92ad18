/*
 * Keeps the texture of one icon and makes it anew when the icon or the limited size differs, or
 * when there is no texture, as after a context reset. The first request ties it to a renderer,
 * which it observes until it is destroyed. A picture whose sides don't suit a texture is put into
 * the corner of a larger one, and GetSource tells which part it fills.
 */
#include "Engine/Graphics/Overlays/IconTexture.h"

#include <algorithm>
#include <cstring>

#include "Engine/Graphics/IconImage.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Image/Offscreen.h"

TIconTexture::~TIconTexture() {
    if (!m_renderer) return;
    m_renderer->FreeTexture(m_texture);
    m_renderer->UnregisterObserver(this);
}

uint32_t TIconTexture::GetTexture(CRenderer& renderer, const z48Api::IIcon& icon, const vec2i& size) {
    // Uploads and the destructor use the renderer stored here, so later calls have to pass the
    // same one.
    if (!m_renderer) {
        renderer.RegisterObserver(this);
        m_renderer = &renderer;
    }
    const vec2i limited(std::min(size.x, kMaxSide), std::min(size.y, kMaxSide));
    if (m_texture != kNoDeviceObject && icon.GetId() == m_iconId && limited == m_size) return m_texture;
    renderer.FreeTexture(m_texture);
    m_iconId = icon.GetId();
    m_size = limited;
    if (m_size.x > 0 && m_size.y > 0) m_texture = Upload(icon);
    return m_texture;
}

uint32_t TIconTexture::Upload(const z48Api::IIcon& icon) const {
    constexpr size_t kPixelBytes = 4;
    const z48POffscreen* const image = GetIconImage32(icon, {m_size.x, m_size.y});
    if (!image) return kNoDeviceObject;
    const vec2i sides = CRenderer::GetPow2TextureSize(m_size);
    if (sides == m_size) return Upload(*image);

    z48POffscreen padded;
    if (!padded.Create(sides.x, sides.y, z48POffscreen::clrDepthRGBA, image->GetColorType(), 1)) return kNoDeviceObject;
    // Cleared first, so that the part which the picture doesn't cover is transparent.
    std::memset(padded.GetBits(), 0, kPixelBytes * static_cast<size_t>(sides.x * sides.y));
    if (!padded.Blit({0, 0, m_size.x, m_size.y}, *image, {})) return kNoDeviceObject;
    return Upload(padded);
}

uint32_t TIconTexture::Upload(const z48POffscreen& image) const {
    if (m_channels == EChannels::All) return m_renderer->CreateTextureFromOffscreen(image, m_owner);
    z48POffscreen alpha;
    if (!alpha.Convert(image, z48POffscreen::typeMemory, z48POffscreen::clrDepth256, false, nullptr,
                       image.GetColorType(), 1)) {
        return kNoDeviceObject;
    }
    return m_renderer->CreateTexture(
        {.width = alpha.GetWidth(), .height = alpha.GetHeight(), .format = TColorFormat::Alpha8}, alpha.GetBits(),
        m_owner);
}

std::array<float, 4> TIconTexture::GetSource() const {
    const z48PVec2<float> size(m_size), sides(CRenderer::GetPow2TextureSize(m_size));
    // Needs the size that GetTexture has stored. A picture of 100 by 60 in a texture of 128 by 64
    // gives 0.78125 and 0.9375.
    return {0, 0, size.x / sides.x, size.y / sides.y};
}
