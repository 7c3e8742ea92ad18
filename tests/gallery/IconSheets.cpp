// The icons of a storage card as textures: small, large, turned, and below road numbers.
#include <algorithm>
#include <cmath>

#include "Engine/Graphics/Font.h"
#include "Engine/Graphics/ScaleIndicator.h"
#include "Icon/Icon_Impl.h"
#include "Icon/Icon_Service.h"
#include "tests/gallery/Sheet.h"

namespace {

// Each part is below 128, so DrawTitle writes in white on it.
constexpr TRgba kDark = z48MakeRgba(48, 52, 56);

// Makes a texture for an icon at the very size it is drawn. Failures are noted on the sheet and
// drawing goes on, so one run can report several missing icons.
class Icons {
public:
    Icons(Sheet& sheet, const std::string& card) : m_sheet(sheet), m_renderer(sheet.GetRenderer()) {
        const z48PWString path{z48PATextRef(card + "/Data/Res/Icon.db")};
        if (m_service.OpenReadOnlyResource(path) != z48Api::KNoError) m_sheet.Fail("no icons on " + card);
    }

    // It goes with the renderer.
    uint32_t MakeTexture(int32_t id, const vec2i& size) {
        const z48POffscreen* image =
            m_service.GetCachedImage(z48Api::IconImpl(id), size.x, size.y, z48POffscreen::clrDepthRGBA);
        if (!image) m_sheet.Fail("no icon " + std::to_string(id));
        return image ? m_renderer.CreateTextureFromOffscreen(*image, ETextureOwner::Engine) : kNoDeviceObject;
    }

    void Draw(int32_t id, const vec2i& centre, const vec2i& size) {
        m_renderer.SetColor(kWhite);
        // The rectangle starts half a size up and left of the centre: centre 49 and size 32 give
        // 33 to 65. White is set for each icon because DrawShieldRows leaves the colour of its
        // text behind.
        m_renderer.DrawTextureRect(recti({0, 0}, size) + (centre - size / 2), MakeTexture(id, size), true);
    }

    // Row by row, as many as a panel holds.
    void DrawRows(int32_t id, int32_t side) {
        const int32_t step = side + 6;
        // The first 30 pixels are left to the title. A side of 32 gives steps of 38, hence 9 rows
        // from y = 49 and 13 columns from x = 23: 117 icons with consecutive numbers.
        for (int32_t y = 30 + step / 2; y + side / 2 < Sheet::kPanel.y; y += step) {
            for (int32_t x = 4 + step / 2; x + side / 2 < Sheet::kPanel.x; x += step) Draw(id++, {x, y}, {side, side});
        }
    }

private:
    Sheet& m_sheet;
    CRenderer& m_renderer;
    z48Api::Icon::Service m_service;
};

void DrawSizesAndTurns(CRenderer& renderer, Icons& icons) {
    constexpr int32_t kPin = 105, kWarning = 670, kNeedle = 127;
    int32_t x = 15;
    // The left edges are 15, 41, 75, 117, 175, 249 and 355, so the largest icon ends at 483 of the
    // panel's 520 pixels.
    for (const int32_t side : {16, 24, 32, 48, 64, 96, 128}) {
        icons.Draw(kPin, {x + side / 2, 100}, {side, side});
        icons.Draw(kWarning, {x + side / 2, 230}, {side, side});
        x += side + 10;
    }
    // One texture serves the seven turns, which go from 0 to 3 in steps of 0.5.
    const uint32_t needle = icons.MakeTexture(kNeedle, {64, 64});
    for (int32_t i = 0; i < 7; ++i) {
        renderer.DrawRotatedTexture(recti(20, 305, 84, 369) + vec2i(70 * i, 0), needle, 0.5f * static_cast<float>(i));
    }
}

void DrawScaleBars(CRenderer& renderer, Icons& icons) {
    TScaleIndicator indicator;
    indicator.texture = icons.MakeTexture(TScaleIndicator::kIcon,
                                          {TScaleIndicator::kIconSize.width, TScaleIndicator::kIconSize.height});
    for (int32_t row = 0; row < 4; ++row) {
        for (int32_t column = 0; column < 3; ++column) {
            indicator.area = {20 + 165 * column, 50 + 80 * row, 50 + 30 * row, 16 + 12 * row};
            // The scale grows sevenfold with each row: 0.5, 3.5, 24.5 and 171.5. The bar is
            // computed for the width of the area, so the area must be set first.
            indicator.bar = ComputeScaleBar(0.5 * std::pow(7, row), column == 1, indicator.area.width);
            indicator.isNight = column == 2;
            // The indicator is reused from cell to cell, so a style set here would stay for later
            // rows. This is the last one.
            if (row == 3) indicator.textStyle = {18, column};
            DrawScaleIndicator(renderer, indicator);
        }
    }
}

void DrawShieldRows(CRenderer& renderer, Icons& icons) {
    const struct {
        int32_t icon;
        const char* number;
        TRgba color;
    } shields[] = {{183, "A1", kWhite}, {184, "E25", kWhite}, {185, "N3", kWhite},  {286, "M25", kWhite},
                   {285, "12", kBlack}, {323, "B96", kBlack}, {360, "A40", kWhite}, {364, "D907", kBlack}};
    int32_t y = 20;
    for (const int32_t size : {10, 12, 14, 16, 18}) {
        // The gap grows with the text: the rows lie at 66, 120, 182, 252 and 330, which keeps the
        // largest shields inside the panel.
        y += 4 * size + 6;
        int32_t x = 36;
        for (const auto& shield : shields) {
            renderer.SetFont({.size = size, .alignH = TRenderAttributes::Centre, .alignV = TRenderAttributes::Middle});
            // The shield is as wide as its number plus one text size, but at least 2.5 sizes: 25
            // pixels at size 10. Measuring uses the current font, so SetFont comes first.
            const int32_t side = std::max(renderer.MeasureTextA(shield.number) + size, 5 * size / 2);
            icons.Draw(shield.icon, {x, y}, {side, side});
            // This has to follow icons.Draw, which sets white. The offset below is the icon's
            // centre, and the alignment of the font puts the number in its middle.
            renderer.SetColor(shield.color);
            renderer.SetDrawOffset(x, y);
            renderer.DrawText(shield.number);
            x += 63;
        }
    }
}

}  // namespace

void DrawIcons(Sheet& sheet, const std::string& card) {
    Icons icons(sheet, card);
    // Sheet::Draw runs the function before it returns, so the references to icons and sheet hold.
    sheet.Draw({"Places and marks"}, [&] { icons.DrawRows(0, 32); });
    sheet.Draw({.title = "Signs, turns and weather", .background = kDark}, [&] { icons.DrawRows(556, 32); });
    sheet.Draw({"Sizes and turns"}, [&] { DrawSizesAndTurns(sheet.GetRenderer(), icons); });
    sheet.Draw({"Scale bars: metric, imperial, by night"}, [&] { DrawScaleBars(sheet.GetRenderer(), icons); });
}

void DrawShields(Sheet& sheet, const std::string& card) {
    Icons icons(sheet, card);
    sheet.Draw({"Road numbers"}, [&] { DrawShieldRows(sheet.GetRenderer(), icons); });
    sheet.Draw({.title = "On dark ground", .background = kDark}, [&] { DrawShieldRows(sheet.GetRenderer(), icons); });
}
