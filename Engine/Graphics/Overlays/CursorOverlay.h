// The cursor over the map: a thin cross of four arms or, once the host has chosen one, an icon. All views share it;
// each has a pixel for it. Engine thread only.
#pragma once

#include "Engine/Graphics/Overlays/IconTexture.h"
#include "Icon/Icon_Impl.h"

class CCursorOverlay : public z48PHeapObject {
public:
    CCursorOverlay();

    void SetVisible(bool visible) { m_isVisible = visible; }
    bool IsVisible() const { return m_isVisible; }

    // Of the cross, for the density of the screen. Until then it has no size.
    void Layout(float scaleX, float scaleY);
    recti GetBounds(const vec2i& cursor) const { return m_bounds + cursor; }

    // The size is that of the icon's picture; on the screen it is always 100 pixels square.
    void SetIcon(const z48Api::IIcon& icon, const vec2i& size);
    void SetIconSize(const vec2i& size) { m_iconSize = size; }

    void Draw(CRenderer& renderer, const vec2i& cursor);

private:
    static constexpr size_t kArms = 4, kArmPoints = 8;

    void DrawCross(CRenderer& renderer, const vec2i& cursor) const;
    void DrawIcon(CRenderer& renderer, const vec2i& cursor);

    bool m_isVisible;
    std::array<vec2i, kArms * kArmPoints> m_outlines{};  // around the cursor's pixel, arm after arm
    recti m_bounds{0, 0, 0, 0};
    z48Api::CIconContainer m_icon;
    vec2i m_iconSize{64, 64};
    TIconTexture m_texture{ETextureOwner::Cursor};
};
