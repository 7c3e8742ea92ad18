/*
 * Checks the scale bar in three steps: the choice of a round length and its label, the bar that a
 * running map draws, and the indicator drawn alone on a small surface. The arithmetic is tested on
 * plain numbers. The two tests that draw read the pixels back and find the bar and its text by
 * colour, so they depend on what else is on the screen being of another colour.
 */
#include "Engine/Graphics/ScaleIndicator.h"

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/System.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/card/ReadyCard.h"

namespace {

using ScaleBar = PlatformTest;

TEST_F(ScaleBar, StandsForOneDigitAndItsZeros) {
    // 250 m on 100 pixels are 2.5 m per pixel; the longest length of one digit and zeros that fits
    // is 200 m, which takes 200 / 2.5 = 80 pixels. In feet, 1000 m are about 3280, so 3000 ft
    // remain, 914 m or 91 pixels. Below 1 cm the label stays at 1 cm and the bar at its greatest
    // width, while a scale of zero or infinity gives no bar at all.
    const struct {
        double metres;  // that the greatest width covers
        bool imperial;
        int32_t maxWidth;
        const char* label;
        int32_t length;
    } cases[] = {
        {250, false, 100, "200 m", 80},   {0.55, false, 110, "50 cm", 100},    {999.9, false, 100, "900 m", 90},
        {1001, false, 100, "1 km", 100},  {1000, true, 100, "3000 ft", 91},    {5000, true, 100, "3 mi", 97},
        {0.001, false, 100, "1 cm", 100}, {4.5e6, false, 450, "4000 km", 400}, {0, false, 100, "", 0},
        {INFINITY, false, 100, "", 0},
    };
    for (const auto& c : cases) {
        const TScaleBar bar = ComputeScaleBar(c.metres / c.maxWidth, c.imperial, c.maxWidth);
        EXPECT_STREQ(bar.label.c_str(), c.label);
        EXPECT_EQ(bar.length, c.length) << c.label;
    }
}

TEST(ScaleIndicatorOfAMap, IsAsLongAsItSaysWhileTheMapIsFlat) {
    TestMap map;
    z48Api::IMapPreferences& preferences = map.GetPreferences();
    constexpr auto kScale = z48Api::IMapPreferences::EMRF_MapScale;
    ASSERT_EQ(preferences.SetMapRenderingFeatureRect(kScale, {10, 20, 300, 40}), z48Api::KNoError);
    // The bar is darker than all of the map.
    const auto measureBar = [&] {
        // Counts the dark pixels of row 25, which crosses the rectangle given to the feature; a
        // row has 320 pixels.
        map.ShowTown();
        const std::vector<uint32_t> pixels = map.surface.Read();
        return std::count_if(&pixels[25 * 320], &pixels[26 * 320],
                             [](uint32_t pixel) { return (pixel & 0xFF) < 0x50; });
    };
    // With the feature still off nothing may count as dark, or the lengths measured below would
    // include parts of the map.
    EXPECT_EQ(measureBar(), 0);
    preferences.EnableMapRenderingFeature(kScale, true);
    const auto length = static_cast<double>(measureBar());

    z48ApiImpl::CCoordinatesImpl north, south;
    ASSERT_EQ(map->ScreenToCoordinates(north, {160, 20}), z48Api::KNoError);
    ASSERT_EQ(map->ScreenToCoordinates(south, {160, 220}), z48Api::KNoError);
    // The two points lie 200 rows apart, from 20 to 220, so their distance on the ground divided
    // by 200 is the scale that the bar has to match.
    const double metresPerPixel = north.Distance(south) / 200;
    EXPECT_NEAR(length, ComputeScaleBar(metresPerPixel, false, 300).length, 6);

    // After a lost context the scene has to be told of the new one before it draws; the bar must
    // then come back at the same length.
    map.surface.Lose();
    ASSERT_TRUE(map.surface.Initialize(nullptr));
    z48GetSceneMgr()->ResetContext(map.surface);
    EXPECT_EQ(measureBar(), length);

    // In a tilted view the scale differs from row to row, so no bar is drawn.
    preferences.Set3DMode(true, false, nullptr);
    EXPECT_EQ(measureBar(), 0);
}

using ScaleIndicator = RendererTest;

TEST_F(ScaleIndicator, KeepsItsTextInsideItsArea) {
    const z48PWString card{z48PATextRef(GetSampleCardPath())};
    z48Platform::GetSystem()->SetAppResBasePaths(card, card);
    ASSERT_TRUE(m_renderer.InitRenderingAPI());
    const TRgba green = z48MakeRgba(0, 255, 0);
    TScaleIndicator indicator;
    indicator.area = {100, 100, 40, 32};
    indicator.bar = {30, "4000 km"};
    // One green pixel as the texture makes the bar a colour that can be searched for exactly.
    indicator.texture = m_renderer.CreateTexture({.width = 1, .height = 1}, &green, ETextureOwner::Engine);
    indicator.isNight = true;

    // The boxes of the bar, and of the red letters.
    const auto draw = [&] {
        DrawOnScreen([&] { DrawScaleIndicator(m_renderer, indicator); });
        const std::vector<uint32_t> pixels = m_surface.Read();
        std::pair<recti, recti> boxes;
        for (int32_t i = 0; i < 320 * 240; ++i) {
            const recti pixel = recti(0, 0, 1, 1) + vec2i(i % 320, i / 320);
            if (pixels[i] == green) boxes.first.Union(pixel);
            // Red must exceed green by more than 50, which leaves out grey pixels and the green
            // bar but keeps the softer edges of letters.
            if ((pixels[i] & 0xFF) > (pixels[i] >> 8 & 0xFF) + 50) boxes.second.Union(pixel);
        }
        return boxes;
    };
    const auto [bar, text] = draw();
    // The bar of 30 is centred in the area of 40: (40 - 30) / 2 = 5, so it goes from 105 to 135.
    // The text has the 24 rows below it.
    EXPECT_EQ(bar, recti(105, 100, 135, 108));
    EXPECT_TRUE(recti(100, 108, 140, 132).Contains(text));
    EXPECT_GT(text.GetWidth(), 28);

    // The host's size holds, whatever room there is.
    indicator.textStyle = {20, TScaleIndicator::TTextStyle::Right};
    EXPECT_NEAR(draw().second.maxX, 139, 2);
    indicator.textStyle->position = TScaleIndicator::TTextStyle::Left;
    EXPECT_NEAR(draw().second.minX, 101, 2);
    EXPECT_GT(draw().second.GetWidth(), 80);
}

}  // namespace
