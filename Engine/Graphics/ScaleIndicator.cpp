/*
 * Finds a round distance that fits into a given width, and draws it as a bar with its label.
 * ComputeScaleBar yields length and label, which the caller hands over in the indicator;
 * DrawScaleIndicator then draws the icon's band and has one of two functions set the font and
 * place the text. Both measure the font, so the font name has to be set before they run.
 */
#include "Engine/Graphics/ScaleIndicator.h"

#include <algorithm>
#include <cmath>

#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "Engine/Graphics/Renderer.h"
#include "Platform/Core/Numbers.h"

namespace {

constexpr double kMetresPerMile = 1609.344;

// The bar is a band across the middle of its icon.
constexpr std::array<float, 4> kBand = {0, 26.0f / 64, 1, 38.0f / 64};

constexpr TRgba kWhite = z48MakeRgba(255, 255, 255);

struct TUnit {
    double metres;
    const char* name;
};

// The unit follows from the full width available, not from the final bar: 1200 m give feet in the
// imperial system, as they are less than a mile, and kilometres in the metric one.
TUnit ChooseUnit(double metres, bool imperial) {
    if (imperial) return metres < kMetresPerMile ? TUnit{0.3048, "ft"} : TUnit{kMetresPerMile, "mi"};
    return metres < 1 ? TUnit{0.01, "cm"} : metres < 1000 ? TUnit{1, "m"} : TUnit{1000, "km"};
}

// Both of these choose the font and answer where the base line is anchored.
vec2i PlaceHostText(CRenderer& renderer, const TScaleIndicator& indicator, int32_t barHeight) {
    const z48Api::TRect& area = indicator.area;
    const auto [fontSize, position] = *indicator.textStyle;
    renderer.SetFontSize(fontSize, true);
    // The ascent is that of the size set just before, so the order matters. The text hangs below
    // the bar with a gap of one pixel and a tenth of the bar's height.
    const int32_t y = area.y + barHeight + 1 + renderer.GetFontAscent() + z48Round<int32_t>(barHeight * 0.1);
    switch (position) {
        case TScaleIndicator::TTextStyle::Left:
            renderer.SetTextAlign(TRenderAttributes::Left, TRenderAttributes::Baseline);
            return {area.x, y};
        case TScaleIndicator::TTextStyle::Right:
            renderer.SetTextAlign(TRenderAttributes::Right, TRenderAttributes::Baseline);
            return {area.x + area.width, y};
        default:
            renderer.SetTextAlign(TRenderAttributes::Centre, TRenderAttributes::Baseline);
            return {area.x + area.width / 2, y};
    }
}

vec2i PlaceFittedText(CRenderer& renderer, const TScaleIndicator& indicator, int32_t barHeight) {
    const z48Api::TRect& area = indicator.area;
    const int32_t gap = z48Round<int32_t>(barHeight * 0.4);
    const int32_t width = area.width - 2;
    const int32_t tallest = z48Round<int32_t>(width / 3.0);
    // For an area of 128 x 64 the bar is 16 high, the gap 6, the width 126 and tallest 42; 64 - 2
    // - 16 - 6 leaves a height of 40.
    const int32_t height = std::min(area.height - 2 - barHeight - gap, tallest);

    renderer.SetFontSize(10, false);
    // Measured at a trial size, the text is shrunk by whichever of width and height is tighter. A
    // factor of 1 or more leaves it as it is, so short labels are not blown up.
    const double factor = std::min(static_cast<double>(width) / renderer.MeasureTextA(indicator.bar.label),
                                   static_cast<double>(height) / renderer.GetFontAscent());
    if (factor < 1) renderer.SetFontSize(z48Saturate<int32_t>(renderer.GetAttributes().fontSize * factor), true);
    renderer.SetTextAlign(TRenderAttributes::Centre, TRenderAttributes::Baseline);
    return {area.x + area.width / 2, area.y + barHeight + 1 + tallest + gap};
}

}  // namespace

TScaleBar ComputeScaleBar(double metresPerPixel, bool imperial, int32_t maxWidth) {
    const double metres = maxWidth * metresPerPixel;
    // An empty bar is the answer to a scale that is zero or not finite, which also keeps the
    // division by metresPerPixel below from failing.
    if (!std::isfinite(metres) || metres <= 0) return {};

    const TUnit unit = ChooseUnit(metres, imperial);
    // 100 pixels at 3.7 m make 370 m: digit falls from 370 to 3.7 while zeros rises to 100, which
    // gives 300 units, a length of 81 pixels and the label "300 m". Below one unit the digit is
    // raised to 1 and the length is capped at maxWidth.
    double digit = metres / unit.metres, zeros = 1;
    for (; digit > 10; digit /= 10) zeros *= 10;
    const double units = std::max(std::trunc(digit), 1.0) * zeros;

    TScaleBar bar;
    bar.length = std::min(z48Round<int32_t>(units * unit.metres / metresPerPixel), maxWidth);
    bar.label.Format("%d %s", z48Round<int32_t>(units), unit.name);
    return bar;
}

void DrawScaleIndicator(CRenderer& renderer, const TScaleIndicator& indicator) {
    const z48Api::TRect& area = indicator.area;
    const TRgba color = renderer.GetColor();
    const int32_t barHeight = z48Round<int32_t>(std::min<double>(area.height * 0.25, area.width / 5));
    if (indicator.texture != kNoDeviceObject) {
        const int32_t left = area.x + (area.width - indicator.bar.length) / 2;
        renderer.SetColor(kWhite);
        renderer.DrawTextureInRect({left, area.y, left + indicator.bar.length, area.y + barHeight}, indicator.texture,
                                   kBand);
    }

    renderer.SetFontName(u"Arial Unicode MS");
    // PlaceHostText reads the text style without checking it, so it may be chosen only when there
    // is one.
    const vec2i anchor = (indicator.textStyle ? PlaceHostText : PlaceFittedText)(renderer, indicator, barHeight);
    // Keeps the base line inside the area: in the example of 128 x 64 the fitted text would be
    // anchored at row 65 and is moved up to 63.
    renderer.SetDrawOffset(anchor.x, std::min(anchor.y, area.y + area.height - 1));
    renderer.SetColor(indicator.isNight ? z48MakeRgba(255, 0, 0) : kWhite);
    if (CFontManagerHW* fonts = renderer.GetFontManager()) {
        fonts->BeginGlyphBatch();
        renderer.DrawText(indicator.bar.label, {1, 0}, {1, indicator.isNight ? kWhite : z48MakeRgba(0, 0, 0)});
        fonts->EndGlyphBatch();
    }
    renderer.SetColor(color);
}
