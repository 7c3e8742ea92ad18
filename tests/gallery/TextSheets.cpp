// Texts in several scripts, each in the box that it is measured to take, and texts that are turned and outlined.
#include <cmath>
#include <numbers>

#include "Engine/Graphics/Font.h"
#include "Engine/Graphics/Hardware/FontManagerOGL.h"
#include "sample/card/SampleCard.h"
#include "tests/gallery/Sheet.h"

namespace {

constexpr TRgba kBox = z48MakeRgba(200, 220, 245);
constexpr TRgba kSea = z48MakeRgba(120, 165, 215);

struct TScript {
    const char* title;
    const char* font;
    std::array<const char16_t*, 3> texts;
};

// Six entries fill the three rows that the gallery gives this sheet. A further one needs another
// row there.
constexpr TScript kScripts[] = {
    {"Latin, Greek, Cyrillic",
     kSampleFont,
     {u"Hauptstraße 12, Ærøskøbing", u"Łódź, Đà Nẵng, Αθήνα", u"Невский проспект"}},
    {"Arabic and Hebrew", kSampleFont, {u"شارع الملك عبد العزيز", u"القَاهِرَة", u"שדרות רוטשילד"}},
    {"Thai", kThaiFont, {u"กรุงเทพมหานคร", u"ถนนสุขุมวิท ซอย 71", u"ท่าน้ำปากเกร็ด"}},
    {"Khmer", kKhmerFont, {u"រាជធានីភ្នំពេញ", u"មហាវិថីព្រះសីហនុ", u"ក្រុងសៀមរាប"}},
    {"Chinese", kChineseFont, {u"北京市东城区长安街", u"臺北市忠孝東路四段", u"G2 京沪高速"}},
    {"Mixed directions, and what the font lacks",
     kSampleFont,
     {u"طريق 40 إلى Riyadh", u"רחוב הרצל 12.5", u"Beijing 北京"}},
};

void DrawScript(CRenderer& renderer, const TScript& script) {
    int32_t y = 30;
    for (const int32_t size : {12, 18, 32}) {
        for (const char16_t* text : script.texts) {
            // The font comes first because measuring depends on it. It carries the colour of the
            // box, which is why black is set again before the text.
            renderer.SetFont({.size = size, .alignH = TRenderAttributes::Centre, .color = kBox});
            const int32_t middle = Sheet::kPanel.x / 2, width = renderer.MeasureText(text);
            // The lines move down by 21, 31 and 56 pixels for the three sizes. After three texts
            // of each, the last stands at y = 354, still inside the panel.
            y += size * 7 / 4;
            const int32_t left = middle - width / 2;
            // The box spans the measured width, and the font's ascent and descent around y.
            // Letters that stick out show where measuring and drawing disagree.
            renderer.FillRect({left, y - renderer.GetFontAscent(), left + width, y + renderer.GetFontDescent()});
            renderer.SetColor(kBlack);
            renderer.SetDrawOffset(middle, y);
            renderer.DrawTextRotatedW(text, {1, 0}, true);
        }
    }
}

void DrawWheel(CRenderer& renderer) {
    constexpr int32_t kSpokes = 18;
    renderer.SetFont({.size = 16, .alignV = TRenderAttributes::Middle});
    for (int32_t i = 0; i < kSpokes; ++i) {
        // The spokes are 20 degrees apart, so the texts near spoke 9 stand upside down.
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / kSpokes;
        const z48PVec2<float> direction(std::cos(angle), std::sin(angle));
        // Each text starts 60 pixels from the middle, which keeps the centre free.
        const vec2i start = Sheet::kPanel / 2 + vec2i(direction * 60.0f);
        renderer.SetDrawOffset(start.x, start.y);
        // Each third text is Arabic and each second one has an outline, so over the wheel both
        // scripts appear with and without it.
        renderer.DrawRotatedText(i % 3 == 2 ? u"شارع الملك فهد" : u"Bahnhofstraße", direction, {i % 2, kWhite}, true);
    }
}

void DrawHalos(CRenderer& renderer) {
    // Outlines from 0 to 3 pixels, with sizes 14, 19, 24 and 29. Each row has dark text with a
    // light outline on the left and the reverse on the right.
    for (int32_t width = 0; width <= 3; ++width) {
        for (const bool light : {false, true}) {
            renderer.SetFont({.size = 14 + 5 * width, .color = light ? kWhite : kBlack});
            renderer.SetDrawOffset(light ? 270 : 20, 70 + 50 * width);
            renderer.DrawRotatedText(u"الرياض Riyadh", {1, 0}, {width, light ? kBlack : kWhite}, true);
        }
    }
    // Text and outline are both half transparent, so places where one is painted over the other
    // can be seen.
    renderer.SetFont({.size = 24, .color = z48MakeRgba(255, 255, 255, 128)});
    renderer.SetDrawOffset(20, 290);
    renderer.DrawText("Half transparent", {1, 0}, {1, z48MakeRgba(0, 0, 0, 128)});
    renderer.SetColor(kBlack);
    renderer.SetDrawOffset(380, 330);
    // The direction has length 1 (0.96² + 0.28² = 1) and slopes downwards from 140 pixels before
    // the right edge.
    renderer.DrawText("Across the edge", {0.96f, 0.28f}, {2, kWhite});
}

}  // namespace

void DrawScripts(Sheet& sheet) {
    for (const TScript& script : kScripts) {
        // The font is changed between frames, since that sets the renderer up anew. Draw goes back
        // to the sample font for its title, so this is needed for each panel.
        sheet.UseFont(script.font);
        sheet.Draw({script.title}, [&] { DrawScript(sheet.GetRenderer(), script); });
    }
}

void DrawTurnedTexts(Sheet& sheet) {
    CRenderer& renderer = sheet.GetRenderer();
    for (const auto& [title, draw] : {std::pair{"Turned", &DrawWheel}, {"Outlined", &DrawHalos}}) {
        // The function is captured under a new name because draw is a structured binding, which
        // not all compilers let a lambda capture directly.
        sheet.Draw({.title = title, .background = kSea}, [&renderer, drawTexts = draw] {
            renderer.GetFontManager()->BeginGlyphBatch();
            drawTexts(renderer);
            // The batch must end inside the panel's function: right after it, Draw counts the draw
            // calls and may change the font.
            renderer.GetFontManager()->EndGlyphBatch();
        });
    }
}
