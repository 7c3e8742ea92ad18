/*
 * Draws a cursor at a given pixel, as four outlined arms or as an icon. Layout works out the arms'
 * corners and bounds relative to the cursor, so drawing only adds the position, and Layout has to
 * run again when the scale changes. Whether an icon is set decides between the two, and the
 * renderer's colour is put back after either.
 */
#include "Engine/Graphics/Overlays/CursorOverlay.h"

#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Edition.h"
#include "Platform/Core/Numbers.h"

CCursorOverlay::CCursorOverlay() : m_isVisible(z48Platform::GetEdition().beginsWithCursor) {}

void CCursorOverlay::Layout(float scaleX, float scaleY) {
    // Outward and sideways: a bar with a wider stub at its inner end.
    constexpr int8_t kArm[kArmPoints][2] = {{5, -2}, {7, -2}, {7, -1}, {20, -1}, {20, 1}, {7, 1}, {7, 2}, {5, 2}};
    // Drops the bounds of an earlier scale and starts from the cursor's own place, which therefore
    // stays inside.
    m_bounds = {0, 0, 0, 0};
    for (size_t i = 0; i < kArmPoints; ++i) {
        const auto [out, side] = kArm[i];
        // One point of the profile, turned for each arm: {5, -2} gives {-5, -2}, {5, -2}, {2, -5}
        // and {2, 5}.
        const vec2i points[kArms] = {{-out, side}, {out, side}, {-side, -out}, {-side, out}};
        for (size_t arm = 0; arm < kArms; ++arm) {
            const z48PVec2<float> point(points[arm]);
            const vec2i scaled(z48Round<int32_t>(point.x * scaleX), z48Round<int32_t>(point.y * scaleY));
            // DrawCross relies on this order: point 3 of arm 2 is at 19.
            m_outlines[arm * kArmPoints + i] = scaled;
            m_bounds.ExtendByPoint(scaled);
        }
    }
}

void CCursorOverlay::SetIcon(const z48Api::IIcon& icon, const vec2i& size) {
    m_icon.Assign(icon);
    SetIconSize(size);
}

void CCursorOverlay::Draw(CRenderer& renderer, const vec2i& cursor) {
    if (!m_isVisible) return;
    const TRgba color = renderer.GetColor();
    m_icon.Get() ? DrawIcon(renderer, cursor) : DrawCross(renderer, cursor);
    renderer.SetColor(color);
}

void CCursorOverlay::DrawCross(CRenderer& renderer, const vec2i& cursor) const {
    std::array<z48PVec2<float>, kArms * kArmPoints> vertices;
    std::array<uint16_t, 2 * kArms * kArmPoints> edges;
    // Through the middle of the pixels.
    const z48PVec2<float> centre = z48PVec2<float>(cursor) + z48PVec2<float>(0.5f, 0.5f);
    for (size_t i = 0; i < vertices.size(); ++i) {
        vertices[i] = centre + z48PVec2<float>(m_outlines[i]);
        edges[2 * i] = static_cast<uint16_t>(i);
        // Joins each corner to the next of the same arm, and the last to the first: 15 leads to 15
        // - 7 + 0 = 8.
        edges[2 * i + 1] = static_cast<uint16_t>(i - i % kArmPoints + (i + 1) % kArmPoints);
    }
    renderer.PushStates();
    renderer.DisableState(RS_BLEND);
    renderer.DisableState(RS_TEXTURE);
    renderer.SetColor(z48MakeRgba(0, 0, 0));
    renderer.SetPenWidth(1);
    renderer.SetFillMode(false);
    renderer.DrawPolygon3D({.vertexCount = static_cast<int32_t>(vertices.size()),
                            .indexCount = static_cast<int32_t>(edges.size()),
                            .vertices = vertices.data(),
                            .indices = edges.data(),
                            .flags = PF_2D | PF_LINES},
                           false);
    renderer.SetFillMode(true);
    renderer.PopStates();
}

void CCursorOverlay::DrawIcon(CRenderer& renderer, const vec2i& cursor) {
    constexpr int32_t kHalfSide = 50;
    const z48Api::IIcon* icon = m_icon.GetBaseIconImpl();
    const uint32_t texture = icon ? m_texture.GetTexture(renderer, *icon, m_iconSize) : kNoDeviceObject;
    // The cross doesn't step in for an icon without a texture.
    if (texture == kNoDeviceObject) return;
    renderer.SetColor(z48MakeRgba(255, 255, 255));
    // GetSource leaves out the padding of a texture that is larger than the picture.
    renderer.DrawTextureInRect(recti(-kHalfSide, -kHalfSide, kHalfSide, kHalfSide) + cursor, texture,
                               m_texture.GetSource());
}
