/*
 * Checks the closed outline that MakeRoundRectOutline builds around a box, with round or square
 * corners and with or without a tail.
 */
#include "Engine/Graphics/RoundedBox.h"

#include <gtest/gtest.h>

TEST(RoundedBox, GoesRoundItsCornersAndItsTail) {
    const recti box(100, 100, 200, 160);
    z48std::vector<vec2i> outline;
    MakeRoundRectOutline(box, {1, 8}, {}, outline);
    EXPECT_EQ(outline, (z48std::vector<vec2i>{{100, 100}, {100, 160}, {200, 160}, {200, 100}, {100, 100}}));

    MakeRoundRectOutline(box, {}, {}, outline);
    // Four corners of eight points each, 0 to 7 for the first, and the first point again to close
    // the line: 4 * 8 + 1 = 33.
    ASSERT_EQ(outline.size(), 33u);
    EXPECT_EQ(outline[0], vec2i(108, 100));
    EXPECT_EQ(outline[7], vec2i(100, 108));
    EXPECT_EQ(outline[32], outline[0]);

    const TBoxTail tail = {1, {{{120, 160}, {130, 190}, {140, 160}}}};
    MakeRoundRectOutline(box, {}, tail, outline);
    // The tail adds its three points after the first two corners, at 16 to 18, so its tip is at
    // 17.
    ASSERT_EQ(outline.size(), 36u);
    EXPECT_EQ(outline[17], vec2i(130, 190));
    // Two of its points are the same, so the tail is left out.
    MakeRoundRectOutline(box, {}, {1, {{{120, 160}, {120, 160}, {140, 160}}}}, outline);
    EXPECT_EQ(outline.size(), 33u);
}
