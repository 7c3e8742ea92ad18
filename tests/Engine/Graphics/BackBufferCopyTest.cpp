#include "Engine/ApiImpl/RunningEngine.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestRenderer.h"

namespace {

using EEncoding = GlSurface::EEncoding;

// Two tiles across and three down, the last ones cut.
class BackBufferCopy : public RendererTest, public testing::WithParamInterface<std::pair<EEncoding, int32_t>> {
protected:
    BackBufferCopy() : RendererTest(300, 520, GetParam().first) {
        m_scene.orientation = GetParam().second;
        const z48Api::TScreenSize size =
            m_scene.orientation % 2 ? z48Api::TScreenSize{520, 300} : z48Api::TScreenSize{300, 520};
        m_renderer.SetViewport(0, 0, size, size);
        m_renderer.EnableBackBufferCopy(true);
    }

    void DrawAndSave(bool all) {
        DrawOnScreen([&] {
            for (int32_t i = 0; i < 20 * 20; ++i) {
                m_renderer.SetColor(z48MakeRgba(i % 20 * 12, i / 20 * 12, 128));
                m_renderer.FillRect(recti(0, 0, 25, 25) + vec2i(i % 20, i / 20) * 26);
            }
            EXPECT_TRUE(m_renderer.SaveBackBuffer(all));
        });
    }
    void ExpectCopyShowsScene() {
        const std::vector<uint32_t> scene = m_surface.Read();
        m_copy.pending = true;
        Draw([] {});
        EXPECT_EQ(m_surface.Read(), scene);
        EXPECT_FALSE(m_copy.pending);
    }

    TBackBufferCopy& m_copy = m_renderer.GetBackBufferCopy();
};

TEST_P(BackBufferCopy, IsTakenTileByTileAndStandsInForTheScene) {
    // A view that has moved in between begins again.
    DrawAndSave(false);
    m_renderer.EnableBackBufferCopy(false);
    DrawAndSave(false);
    m_renderer.EnableBackBufferCopy(true);
    for (int32_t tile = 0; tile < 6; ++tile) {
        EXPECT_TRUE(m_copy.IsCopying()) << tile;
        DrawAndSave(false);
    }
    EXPECT_FALSE(m_copy.IsCopying());
    DrawAndSave(false);
    ExpectCopyShowsScene();

    m_surface.Lose();
    ASSERT_TRUE(m_surface.Initialize(nullptr));
    m_renderer.ResetContext();
    EXPECT_FALSE(m_copy.IsValid());
    DrawAndSave(true);
    EXPECT_FALSE(m_copy.IsCopying());
    ExpectCopyShowsScene();
}

INSTANTIATE_TEST_SUITE_P(Surfaces, BackBufferCopy,
                         testing::Values(std::pair{EEncoding::Rgba32, 0}, std::pair{EEncoding::Rgb16, 1},
                                         std::pair{EEncoding::Rgb24, 2}, std::pair{EEncoding::Rgba32, 3}));

// Views that stand side by side are drawn in turn, whether they have changed or not.
TEST(BackBufferCopyOfAMap, SparesStillViewsTheirDrawingWhereTheHostAllowsIt) {
    for (const bool allowed : {false, true}) {
        TestPhone phone;
        phone.options.plainLines = allowed;
        ASSERT_EQ(phone.Start(), z48Api::KNoError);
        TestMap first(phone), second(phone, 200, 300, &first);
        for (TestMap* map : {&first, &second})
            map->GetPreferences().EnableMapRenderingFeature(z48Api::IMapPreferences::EMRF_Compass, false);
        second.ShowTown(20);
        const std::vector<uint32_t> still = second.surface.Read();
        const int32_t frames = second.listener.frames;
        second.Tick(4);
        EXPECT_GT(second.listener.frames, frames);
        EXPECT_EQ(z48GetRenderer()->GetFrameCounts().vertices == 4, allowed);
        EXPECT_EQ(second.surface.Read(), still);

        second.ShowTown();
        EXPECT_NE(second.surface.Read(), still);
    }
}

}  // namespace
