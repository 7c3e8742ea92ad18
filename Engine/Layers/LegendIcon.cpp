/*
 * Draws a layer's sample in the layer's own colours at the size of the caller's bitmap. Draw picks
 * a routine by the kind of the legend; it paints on a separate picture that starts out transparent
 * and is laid over the target at the end, so a sample that can't be made leaves the target alone.
 * Colours are looked up at drawing time, for day or night, so the layer must still exist then.
 */
#include "Engine/Layers/LegendIcon.h"

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/BitmapPixels.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Graphics/SizedFont.h"
#include "Engine/Layers/Layer.h"
#include "Engine/Layers/LayerView.h"
#include "Icon/Icon_Service.h"
#include "Platform/Core/Assert.h"

using z48Api::EApiResult;

namespace {

constexpr uint32_t kAlpha = 0xFF000000;

// As it stands in a 32-bit offscreen: blue in the lowest byte.
uint32_t ToPixel(TRgba color) {
    // Swaps the lowest and the third byte: 0x112233 becomes 0x332211. The top byte comes out as 0,
    // so callers add the alpha.
    return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}

// minX and minY belong to the area, maxX and maxY don't. Nothing is clipped: the area has to lie
// within the picture.
void Fill(z48POffscreen& picture, const z48PEnvelopei& area, uint32_t pixel) {
    for (int32_t y = area.minY; y < area.maxY; ++y) {
        auto* const row = reinterpret_cast<uint32_t*>(picture.GetRow(y));
        for (int32_t x = area.minX; x < area.maxX; ++x) row[x] = pixel;
    }
}

// Three or four letters have room inside the frame.
uint32_t GetFontSize(const z48POffscreen& picture) {
    return static_cast<uint32_t>(std::max(std::min(picture.GetHeight() * 2 / 3, picture.GetWidth() * 2 / 5), 1));
}

}  // namespace

void CLegendIcon::SetLegend(const TLegend& legend) {
    m_legend = legend;
    m_icon.SetId(legend.icon);
    // Back to day: whoever wants the night colours calls SetDay after this.
    m_isDay = true;
}

// The private constructor leaves layer and view null, so the copy has no colours to draw with. The
// icon is copied by itself, since Assign may have replaced it after SetLegend. The caller ends the
// copy with Release.
z48Api::IIcon* CLegendIcon::Clone() const {
    std::unique_ptr<CLegendIcon> copy(new CLegendIcon);
    copy->m_legend = m_legend;
    copy->m_icon.Assign(m_icon);
    copy->m_isDay = m_isDay;
    return copy.release();
}

const TRgba* CLegendIcon::GetColor(ELayerProperty property) const {
    return Z48_ASSERT_AS(m_layer, "m_pLayer") ? m_layer->GetColor(property, m_isDay) : nullptr;
}

EApiResult CLegendIcon::Draw(z48Api::IBitmap& image, bool) const {
    CBitmapPixels pixels(image);
    z48POffscreen& target = pixels.Get();
    if (target.IsEmpty()) return z48Api::KBadArgument;

    return z48ApiImpl::CatchOutOfMemory([&] {
        z48POffscreen picture(target.GetWidth(), target.GetHeight(), z48POffscreen::clrDepthRGBA,
                              z48POffscreen::typeMemory, z48POffscreen::clrTypeBGR, 4);
        if (picture.IsEmpty()) return z48Api::KFailed;
        const z48PEnvelopei whole(0, 0, target.GetWidth(), target.GetHeight());
        Fill(picture, whole, 0);

        EApiResult code = z48Api::KFailed;
        if (m_legend.kind == TLegend::OneColor) code = DrawColors(picture, m_legend.left, m_legend.left);
        if (m_legend.kind == TLegend::TwoColors) code = DrawColors(picture, m_legend.left, m_legend.right);
        if (m_legend.kind == TLegend::Text) code = DrawSampleText(picture);
        if (m_legend.kind == TLegend::Symbol) code = DrawSymbol(picture);
        // A code other than 0 skips the blit and is returned as it is; a blit that fails turns
        // success into KFailed.
        return code || target.AlphaBlit(whole, picture, {0, 0}, 1) ? code : z48Api::KFailed;
    });
}

// Two halves in a black frame.
EApiResult CLegendIcon::DrawColors(z48POffscreen& picture, ELayerProperty left, ELayerProperty right) const {
    const TRgba* const leftColor = GetColor(left);
    const TRgba* const rightColor = GetColor(right);
    if (!leftColor || !rightColor) return z48Api::KFailed;
    const int32_t width = picture.GetWidth();
    const int32_t height = picture.GetHeight();
    Fill(picture, {0, 0, width, height}, kAlpha);
    // With a width of 20 the left half covers columns 1 to 9 and the right one 10 to 18, which
    // leaves 0 and 19 to the frame.
    Fill(picture, {1, 1, width / 2, height - 1}, kAlpha | ToPixel(*leftColor));
    Fill(picture, {std::max(width / 2, 1), 1, width - 1, height - 1}, kAlpha | ToPixel(*rightColor));
    return z48Api::KNoError;
}

EApiResult CLegendIcon::DrawSampleText(z48POffscreen& picture) const {
    if (m_legend.hasBackground) {
        if (const EApiResult code = DrawColors(picture, eColor1, eColor1)) return code;
    }
    const TRgba* const color = GetColor(eColor2);
    if (!color) return z48Api::KFailed;

    const CSizedFont font(m_view ? m_view->GetFontRenderer() : nullptr, GetFontSize(picture));
    if (!font) return z48Api::KNotAvailable;
    // The text is centred by its line, but starts at the baseline: with a height of 24, a line of
    // 14 and an ascent of 11 that is 5 + 11 = 16.
    const vec2i start((picture.GetWidth() - font->MeasureText(m_legend.text)) / 2,
                      (picture.GetHeight() - font->GetLineHeight()) / 2 + font->GetAscent());
    z48PFontRenderer::TStyle style;
    style.color = *color | kAlpha;
    // Without a background the picture is still transparent here, so the text has to bring its own
    // alpha to show up.
    style.replaceAlpha = !m_legend.hasBackground;
    return font->RenderText(m_legend.text, start, style, picture) ? z48Api::KNoError : z48Api::KFailed;
}

// The picture of the icon tells where the colour goes.
EApiResult CLegendIcon::DrawSymbol(z48POffscreen& picture) const {
    const TRgba* const color = GetColor(eColor1);
    z48Api::Icon::Service* const service = z48GetIconService();
    if (!color || !service) return z48Api::KFailed;
    const int32_t width = picture.GetWidth();
    const int32_t height = picture.GetHeight();
    const z48POffscreen* const symbol = service->GetCachedImage(m_icon, width, height, z48POffscreen::clrDepthRGBA);
    if (!symbol || !picture.Blit({0, 0, width, height}, *symbol, {0, 0})) return z48Api::KFailed;
    for (int32_t y = 0; y < height; ++y) {
        auto* const row = reinterpret_cast<uint32_t*>(picture.GetRow(y));
        // The alpha keeps the shape and the colour is replaced: a pixel 0x80FFFFFF with the colour
        // 0x112233 becomes 0x80332211.
        for (int32_t x = 0; x < width; ++x) row[x] = (row[x] & kAlpha) | ToPixel(*color);
    }
    return z48Api::KNoError;
}
