// Draws vector icons into offscreens. The platform holds the one renderer of the engine; CCVGMgr finds images for it.
// Engine thread only.
#pragma once

#include <optional>

#include "Platform/Image/Offscreen.h"

// Draws one colour as another one.
struct TColorReplacement {
    uint32_t from;
    uint32_t to;
};

class CCVGRenderer : public z48PHeapObject {
public:
    // The bytes of one image, which is unpacked if need be.
    bool Load(CMemBuffer image);
    // In the units of the image; zero when there is none.
    const z48PVec2<float>& GetImageSize() const { return m_size; }
    // Header and all, unpacked.
    std::span<const uint8_t> GetImage() const { return {m_image.GetData(), m_image.GetSize()}; }

    // How the image lies in its target: turned clockwise about its centre, then scaled, then moved.
    struct TPlacement {
        z48PVec2<float> scale{1, 1};
        double angle = 0;
        z48PVec2<float> offset;
    };
    // Over the whole of a 32-bit offscreen without padding, which keeps what was drawn before an error.
    bool Render(z48POffscreen& target, const TPlacement& placement,
                const std::optional<TColorReplacement>& replacement = {}) const;

private:
    CMemBuffer m_image;
    z48PVec2<float> m_size;
};
