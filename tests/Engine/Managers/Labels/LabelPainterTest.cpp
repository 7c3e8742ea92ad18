/*
 * Checks that map icons reach the screen through the textures of CLabelPainter: a picture is
 * shared while it is kept, comes back after it was dropped or the context was lost, and stays the
 * right one when more is asked for than fits. Both tests build phone, surface, scene, renderer and
 * painter in that order, as the later ones are made from the earlier. Results are judged by pixels
 * read back from the surface and by the textures handed out.
 */
#include "Engine/Managers/Labels/Painting/LabelPainter.h"

#include "Icon/Icon_Impl.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestClock.h"

namespace {

// A renderer of its own beside the engine, whose icons it draws.
TEST(LabelSymbols, AreUploadedOnceAndAgainAfterALostContext) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), z48Api::KNoError);
    GlSurface surface(64, 64);
    TestScene scene(surface);
    COpenGLRenderer renderer(scene);
    renderer.SetViewport(0, 0, {64, 64}, {64, 64});
    ASSERT_TRUE(renderer.InitRenderingAPI());
    CLabelPainter labels(renderer);
    ASSERT_TRUE(labels.Init());

    const auto getTexture = [&](int32_t id, int32_t side) {
        return labels.GetSymbolTexture(z48Api::IconImpl(id), {.width = side, .height = side});
    };
    // A blue shield, half of it beyond the right edge.
    constexpr int32_t kShield = 360;
    const auto expectShield = [&] {
        renderer.BeginFrame();
        renderer.Set2DProjection(true);
        renderer.SetColor(z48MakeRgba(255, 255, 255));
        renderer.DrawTextureRect({32, 0, 96, 64}, getTexture(kShield, 64), true);
        renderer.Set2DProjection(false);
        renderer.EndFrame();
        // The shield begins at column 32, so column 63 is its column 31 of 64, the middle. Column
        // 33 in row 1 lies close to a corner, which the picture leaves clear, so the background
        // has to show there.
        EXPECT_EQ(surface.GetPixel(63, 32), z48MakeRgba(0x2F, 0x6D, 0xB5));
        EXPECT_EQ(surface.GetPixel(33, 1), scene.background);
    };
    expectShield();

    ASSERT_TRUE(renderer.MakeCurrent());
    const uint32_t shield = getTexture(kShield, 64);
    EXPECT_EQ(getTexture(kShield, 64), shield);
    EXPECT_NE(getTexture(kShield, 32), shield);
    EXPECT_EQ(getTexture(60000, 32), kNoDeviceObject);
    // Enough small icons to push the shield out. The changed handle afterwards shows that it was
    // uploaded anew, and expectShield that the new copy has the right picture.
    for (int32_t other = 0; other < 110; ++other) ASSERT_NE(getTexture(other, 4), kNoDeviceObject);
    EXPECT_NE(getTexture(kShield, 64), shield) << "it has made room";
    expectShield();

    surface.Lose();
    ASSERT_TRUE(surface.Initialize(nullptr));
    // The painter gets no call of its own: it has to find out through the renderer that its old
    // textures are gone.
    renderer.ResetContext();
    expectShield();
    EXPECT_FALSE(phone.log.Has("failed to"));
}

// More icons than the table holds, and then more texels than the page has: each is still the one that was asked for.
TEST(LabelSymbols, KeepTheirPicturesWhenTheAtlasRunsFull) {
    constexpr int32_t kSide = 16, kAcross = 15;
    TestPhone phone;
    ASSERT_EQ(phone.Start(), z48Api::KNoError);
    GlSurface surface(kSide * kAcross, kSide * kAcross);
    TestScene scene(surface);
    COpenGLRenderer renderer(scene);
    renderer.SetViewport(0, 0, {kSide * kAcross, kSide * kAcross}, {kSide * kAcross, kSide * kAcross});
    ASSERT_TRUE(renderer.InitRenderingAPI());
    CLabelPainter painter(renderer);
    ASSERT_TRUE(painter.Init());

    // Shields, whose colours go round by their numbers.
    constexpr int32_t kFirstShield = 183, kColors = 6, kShields = 102;
    for (const auto& [count, texture] : {std::pair{kAcross * kAcross, 8}, {45, 120}}) {
        const auto getBox = [](int32_t i) {
            return recti(0, 0, kSide, kSide) + vec2i(i % kAcross, i / kAcross) * kSide;
        };
        CPlacedLabels labels;
        labels.Begin({});
        // The side grows by one whenever the shields start over, so no two icons share both number
        // and side: i = 102 is shield 183 again, but 9 texels wide instead of 8.
        for (int32_t i = 0; i < count; ++i)
            labels.Add(CPlacedLabels::TIcon{kFirstShield + i % kShields, getBox(i), texture + i / kShields});
        labels.Add(CPlacedLabels::TIcon{60000, getBox(0), texture});
        labels.Begin({.isHidden = true});
        // If this hidden icon were drawn, box 1 would take the colour of box 0 and the first
        // comparison below would fail.
        labels.Add(CPlacedLabels::TIcon{kFirstShield, getBox(1), texture});
        renderer.BeginFrame();
        painter.DrawCachedLabels(labels, CLabelPainter::ELayer::Usual);
        renderer.EndFrame();

        const std::vector<uint32_t> pixels = surface.Read();
        const auto getColor = [&](int32_t i) {
            const vec2i middle = getBox(i).GetCenter();
            return pixels[static_cast<size_t>(middle.y * kSide * kAcross + middle.x)];
        };
        EXPECT_NE(getColor(0), getColor(1));
        // The colours stay in step when the shields start over, because 102 is a multiple of 6: i
        // = 103 is shield 184 again, and 103 % 6 is 1.
        for (int32_t i = kColors; i < count; ++i) ASSERT_EQ(getColor(i), getColor(i % kColors)) << i << " of " << count;
    }
    ASSERT_TRUE(renderer.MakeCurrent());
    EXPECT_FALSE(painter.GetAtlas(true).GetIconTexture(z48Api::IconImpl(kFirstShield), {40, 40}));
    EXPECT_TRUE(painter.GetAtlas(true).GetIconTexture(z48Api::IconImpl(kFirstShield), {30, 30}));

    // A lack of memory is not taken for the lack of a picture. Once it has kept the frame waiting, the icon pauses, and
    // no other.
    SlowClock clock;
    const auto has = [&](int32_t side) {
        return painter.GetAtlas().GetIconTexture(z48Api::IconImpl(kFirstShield), {side, side}).has_value();
    };
    for (const int32_t duration : {0, 1000}) {
        // Another side for each round, 200 and 210, so that nothing kept from the first can answer
        // in the second. After a quick refusal the same side works at once; after a slow one it
        // has to wait until the clock has moved on by 20 * 1000 ms.
        const int32_t side = 200 + duration / 100;
        {
            const HeapRefusal refusal;
            clock.stepMs = duration;
            EXPECT_FALSE(has(side));
            clock.stepMs = 0;
        }
        EXPECT_TRUE(has(side + 1));
        EXPECT_EQ(has(side), duration == 0);
        clock.AdvanceMs(20 * duration);
        EXPECT_TRUE(has(side));
    }
}

}  // namespace
