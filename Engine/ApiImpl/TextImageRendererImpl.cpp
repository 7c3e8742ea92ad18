#include "Engine/ApiImpl/TextImageRendererImpl.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "Engine/ApiImpl/Values/BitmapPixels.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Graphics/SizedFont.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Text/StringImpl.h"

using namespace z48Api;

namespace z48ApiImpl {

EApiResult CTextImageRenderer::GetTextExtent(const IString& text, uint32_t size, TScreenSize& extent) {
    return CatchOutOfMemory([&] {
        const CSizedFont font(m_findFont(), size);
        if (!font) return KNotAvailable;
        extent = {font->MeasureText(TextOf(text)), font->GetLineHeight()};
        return KNoError;
    });
}

EApiResult CTextImageRenderer::DrawText(IBitmap& image, const IString& text, const TScreenPoint& position,
                                        const TStyle& style) try {
    static constexpr std::u16string_view kEllipsis = u"...";
    const CSizedFont font(m_findFont(), style.size);
    if (!font) return KNotAvailable;
    CBitmapPixels pixels(image);
    if (pixels.Get().IsEmpty()) return KNoError;

    // The whole image turns clockwise about its corner, and the text with it.
    const double angle = style.angle * std::numbers::pi / 180;
    const double cosine = std::cos(angle);
    const double sine = std::sin(angle);
    const double x = position.x;
    const double y = static_cast<double>(position.y) + font->GetAscent();
    const vec2i start(z48Round<int32_t>(x * cosine - y * sine), z48Round<int32_t>(x * sine + y * cosine));
    // A line that runs downward or back never meets the right border.
    const int32_t room =
        cosine > 0 ? z48Saturate<int32_t>((pixels.Get().GetWidth() - x) / cosine) : std::numeric_limits<int32_t>::max();

    z48PWString shown(TextOf(text));
    int32_t fitting = 0;
    font->MeasureText(shown, room, &fitting);
    if (shown.GetLength() > fitting) {
        const size_t kept = std::max<size_t>(static_cast<size_t>(fitting), kEllipsis.size()) - kEllipsis.size();
        shown = z48PWString(TextOf(text).View().substr(0, kept)) + kEllipsis;
    }
    z48PFontRenderer::TStyle drawn;
    drawn.color = style.colour;
    drawn.outlineWidth = style.outlineWidth;
    drawn.outlineColor = style.outlineColour;
    drawn.cosine = static_cast<float>(cosine);
    drawn.sine = static_cast<float>(-sine);
    font->RenderText(z48PWTextRef(shown), start, drawn, pixels.Get());
    return KNoError;
} catch (const std::bad_alloc&) {
    return KOutOfMemory;
}

}  // namespace z48ApiImpl
