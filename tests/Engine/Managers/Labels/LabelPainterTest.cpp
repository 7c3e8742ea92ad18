#include "Engine/Managers/Labels/Painting/LabelPainter.h"

#include "Icon/Icon_Impl.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/Engine/TestRenderer.h"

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
        EXPECT_EQ(surface.GetPixel(63, 32), z48MakeRgba(0x2F, 0x6D, 0xB5));
        EXPECT_EQ(surface.GetPixel(33, 1), scene.background);
    };
    expectShield();

    ASSERT_TRUE(renderer.MakeCurrent());
    const uint32_t shield = getTexture(kShield, 64);
    EXPECT_EQ(getTexture(kShield, 64), shield);
    EXPECT_NE(getTexture(kShield, 32), shield);
    EXPECT_EQ(getTexture(60000, 32), kNoDeviceObject);
    for (int32_t other = 0; other < 110; ++other) ASSERT_NE(getTexture(other, 4), kNoDeviceObject);
    EXPECT_NE(getTexture(kShield, 64), shield) << "it has made room";
    expectShield();

    surface.Lose();
    ASSERT_TRUE(surface.Initialize(nullptr));
    renderer.ResetContext();
    expectShield();
    EXPECT_FALSE(phone.log.Has("failed to"));
}

}  // namespace
