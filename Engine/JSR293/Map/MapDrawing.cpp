/*
 * Lets the host create textures and draw pictures, boxes and text over the map. Coordinates arrive
 * in the host's axes and pass through the service's transforms before they reach the renderer.
 * Textures travel as signed handles that are cast back to the renderer's unsigned ids. Colour,
 * blending and projection set here stay in the renderer for later calls, while DrawText puts back
 * the colour and pen width it found.
 */
#include "Engine/JSR293/Map/MapDrawing.h"

#include <algorithm>
#include <cstring>

#include "Engine/Api/RenderContext.h"
#include "Engine/Graphics/Font.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Platform/Api/String.h"
#include "Platform/Core/Assert.h"

using namespace z48Api;

namespace {

TColorFormat GetFormat(IRenderContext::EEncoding encoding) {
    switch (encoding) {
        case IRenderContext::EEncoding::Rgb24:
            return TColorFormat::Rgb;
        case IRenderContext::EEncoding::Rgba32:
            return TColorFormat::Rgba;
        // Rgb16 is the one encoding expected here; anything else trips the assertion.
        default:
            Z48_ASSERT_AS(encoding == IRenderContext::EEncoding::Rgb16, "false");
            return TColorFormat::Rgb565;
    }
}

// The device takes rows without a gap between them.
uint32_t Upload(CRenderer& renderer, const TTextureParam& param, const uint8_t* pixels, int32_t alignment) {
    // An alignment of 0 or less counts as 1, which also keeps the division below from dividing by
    // zero.
    const size_t rows = static_cast<size_t>(param.height), step = static_cast<size_t>(std::max(alignment, 1));
    const size_t row = static_cast<size_t>(param.width) * BytesPerPixel(param.format);
    // Rounds the row up to the alignment: 15 bytes with alignment 4 give (15 + 3) / 4 * 4 = 16, so
    // one byte of padding is skipped per row.
    const size_t stride = (row + step - 1) / step * step;
    z48std::vector<uint8_t> packed;
    if (stride != row) {
        // Running out of memory gives the same result as a bitmap without pixels: no texture.
        if (!z48std::TryResize(packed, row * rows)) return kNoDeviceObject;
        for (size_t y = 0; y < rows; ++y) std::memcpy(&packed[y * row], pixels + y * stride, row);
        // The packed copy is local, so the texture has to be created before this function returns.
        pixels = packed.data();
    }
    return renderer.CreateTexture(param, pixels, ETextureOwner::MapControls);
}

}  // namespace

int32_t CMapDrawing::CreateTexture(IBitmap& bitmap) {
    const TScreenSize size = bitmap.Size();
    const TTextureParam param = {.width = size.width, .height = size.height, .format = GetFormat(bitmap.Encoding())};
    const uint8_t* pixels = bitmap.Begin();
    const bool hasPixels = pixels && size.width > 0 && size.height > 0;
    const uint32_t texture = hasPixels ? Upload(m_renderer, param, pixels, bitmap.GetAlignment()) : kNoDeviceObject;
    // Closes the access opened by Begin, even when there was nothing to upload. It has to come
    // after the upload, which still reads the pixels.
    bitmap.End();
    return static_cast<int32_t>(texture);
}

void CMapDrawing::DeleteTexture(int32_t texture) {
    auto id = static_cast<uint32_t>(texture);
    m_renderer.FreeTexture(id);
}

void CMapDrawing::DrawTexture(int32_t texture, const TRect& rect, double u, double v) {
    m_renderer.DrawTextureScaled(m_service.TransformRectToScreen(rect), static_cast<uint32_t>(texture), u, v, false);
}

void CMapDrawing::SetColor(TRgba colour) {
    m_renderer.SetColor(colour);
}

void CMapDrawing::SetBlending(bool on) {
    m_renderer.SetBlending(on);
}

void CMapDrawing::DrawRectangle(const TRect& rect, bool filled) {
    recti box = m_service.TransformRectToScreen(rect);
    // Puts the corners in order, whatever the transform made of them, before filling or outlining.
    box.Normalize();
    m_renderer.DisableState(RS_TEXTURE);
    if (filled) {
        m_renderer.FillRect(box);
    } else {
        m_renderer.DrawRect(box);
        // Leaves the renderer filling again after an outline.
        m_renderer.SetFillMode(true);
    }
}

void CMapDrawing::DrawText(const IString& text, int32_t x, int32_t y) {
    // Colour and pen width are saved by hand and put back after PopStates, so the host's next
    // drawing isn't affected by the text.
    const TRgba colour = m_renderer.GetColor();
    const int32_t penWidth = m_renderer.GetPenWidth();
    m_renderer.PushStates();
    m_renderer.DisableState(RS_BLEND);
    m_renderer.DisableState(RS_TEXTURE);

    constexpr float kSize = 16;
    // Scale 1.5 gives size 26: 24 from the scaling plus 2.
    m_renderer.SetFont({.size = static_cast<int32_t>(m_renderer.GetScale() * kSize) + 2,
                        .style = 1,
                        .alignH = TRenderAttributes::Centre,
                        .alignV = TRenderAttributes::Middle,
                        .textColor = z48MakeRgba(255, 0, 0)});
    // Centre and middle alignment put the text's middle on this point, not its corner.
    const vec2i anchor = m_service.TransformPoint({x, y});
    m_renderer.SetDrawOffset(anchor.x, anchor.y);
    m_renderer.DrawRotatedText(text.GetData(), {1, 0}, {.width = 2}, true);

    m_renderer.PopStates();
    m_renderer.SetColor(colour);
    m_renderer.SetPenWidth(penWidth);
}

void CMapDrawing::SetProjection2D(bool on) {
    m_renderer.Set2DProjection(on);
}

void CMapDrawing::SetWatermarkEnabled(bool on) {
    m_service.GetWatermark().SetEnabled(on);
}
