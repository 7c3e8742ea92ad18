/*
 * Checks how an atlas page of 512 by 512 hands out cells in rows, starts over when it is full, and
 * begins afresh with a new texture after the context was reset.
 */
#include "Engine/Graphics/Hardware/TextureAtlas.h"

#include <gtest/gtest.h>

#include "tests/support/Engine/TestRenderer.h"

using TextureAtlas = RendererTest;

TEST_F(TextureAtlas, PlacesCellsRowByRow) {
    CTextureAtlas page(m_renderer, TColorFormat::Alpha8);
    EXPECT_EQ(page.GetTexture(), kNoDeviceObject);
    // The cases build on each other. A cell that does not fit beside the last one opens a row
    // below the tallest cell so far: after heights 12 and 20 from y = 10, the next row starts at
    // 30. The restart comes because 430 + 83 is 513, and the flag holds for that call only.
    const struct {
        int32_t width, height;
        recti cell;  // empty when there is no place
        bool restarted;
    } cases[] = {
        {600, 10, {}, false},
        {300, 10, {0, 0, 300, 10}, false},
        {300, 12, {0, 10, 300, 22}, false},
        {212, 20, {300, 10, 512, 30}, false},
        {1, 400, {0, 30, 1, 430}, false},
        {512, 83, {0, 0, 512, 83}, true},  // the row would reach beyond the page
        {1, 1, {0, 83, 1, 84}, false},
    };
    for (const auto& test : cases) {
        recti cell;
        EXPECT_EQ(page.AllocRect(test.width, test.height, cell), test.cell.IsValid());
        EXPECT_EQ(cell, test.cell);
        EXPECT_EQ(page.WasRestarted(), test.restarted);
    }
    EXPECT_NE(page.GetTexture(), kNoDeviceObject);
    // The inset of 128 applies to all four sides: left and top are 128 / 512, right is (512 - 128)
    // / 512 and bottom is (256 - 128) / 512.
    EXPECT_EQ(page.ComputeAtlasTexCoords({0, 0, 512, 256}, 128), (std::array<float, 4>{0.25f, 0.25f, 0.75f, 0.25f}));

    // A new context has no texture yet.
    page.ForgetTexture();
    // The page has to let go of its texture before this, as the name means nothing in the new
    // context.
    m_renderer.ResetContext();
    recti cell;
    EXPECT_TRUE(page.IsEmpty());
    EXPECT_TRUE(page.AllocRect(5, 5, cell));
    EXPECT_EQ(cell, recti(0, 0, 5, 5));
    EXPECT_NE(page.GetTexture(), kNoDeviceObject);
}
