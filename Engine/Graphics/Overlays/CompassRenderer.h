// The compass over the map: a rose that stands still, if there is one, and a needle that points north. All views share
// it; each has a box for it. Engine thread only.
#pragma once

#include "Engine/Graphics/Overlays/IconTexture.h"
#include "Icon/Icon_Impl.h"

class CCompassRenderer : public z48PHeapObject {
public:
    // With the engine's own icons. Where there is to be only a needle, the picture of the rose turns in its place.
    bool Init(bool isNeedleOnly);
    void SetIcons(const z48Api::IIcon& rose, const z48Api::IIcon& needle);

    // The heading is the camera's, in degrees.
    void Render(CRenderer& renderer, const recti& box, float heading);

    // The side of a view's first box is the default size, scaled.
    static constexpr int32_t GetDefaultSize() { return 64; }
    static float GetScale(const CRenderer& renderer);
    // The powers of two that are nearest to its sides.
    static vec2i GetTextureSize(const recti& box);

private:
    struct TLayer {
        z48Api::CIconContainer icon;
        TIconTexture texture{ETextureOwner::Compass};
    };
    struct TTextures {
        uint32_t rose = kNoDeviceObject;
        uint32_t needle = kNoDeviceObject;
    };

    bool LoadTextures(CRenderer& renderer, const vec2i& size, TTextures& textures);

    bool m_isNeedleOnly = true;
    TLayer m_rose;
    TLayer m_needle;
};
