// The texture of one icon. It is made when it is first drawn, and again for another icon, another size or a new
// context. The renderer must outlive it.
#pragma once

#include <array>

#include "Engine/Api/Icon.h"
#include "Engine/Graphics/Hardware/OpenGLStatus.h"
#include "Engine/Graphics/Hardware/TextureManager.h"

class CRenderer;
class z48POffscreen;

class TIconTexture final : private IOpenGLStatus {
public:
    static constexpr int32_t kMaxSide = 4096;

    // With alpha alone the picture is drawn in the renderer's colour.
    enum class EChannels { All, Alpha };

    explicit TIconTexture(ETextureOwner owner, EChannels channels = EChannels::All)
        : m_owner(owner), m_channels(channels) {}
    ~TIconTexture() override;
    TIconTexture(const TIconTexture&) = delete;
    TIconTexture& operator=(const TIconTexture&) = delete;

    // kNoDeviceObject when the icon has no picture or the device refuses it; the next call tries again.
    uint32_t GetTexture(CRenderer& renderer, const z48Api::IIcon& icon, const vec2i& size);
    // The part of that texture that the icon fills: left, top, right, bottom.
    std::array<float, 4> GetSource() const;

private:
    uint32_t Upload(const z48Api::IIcon& icon) const;
    uint32_t Upload(const z48POffscreen& image) const;
    void OnResetContext() override { m_texture = kNoDeviceObject; }

    ETextureOwner m_owner;
    EChannels m_channels;
    CRenderer* m_renderer = nullptr;  // from the first use on
    uint32_t m_texture = kNoDeviceObject;
    int32_t m_iconId = z48Api::IIcon::kNoId;
    vec2i m_size;
};
