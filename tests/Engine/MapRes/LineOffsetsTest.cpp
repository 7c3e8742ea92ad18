/*
 * Checks how CLineOffsets sorts directions into sectors and how it turns line widths into offsets
 * for the sides, ends and joins of a road.
 */
#include "Engine/MapRes/LineOffsets.h"

#include <gtest/gtest.h>

namespace {

// The results fit sixteen sectors of 22.5 degrees, counted from the x axis towards y. A way of
// (-1, 10) points to 95.7 degrees, hence sector 4. The zero way counts as sector 0.
TEST(LineOffsets, TellsTheDirectionOfAWay) {
    const struct {
        vec2i way;
        uint32_t direction;
    } cases[] = {{{0, 0}, 0},   {{10, 0}, 0},   {{10, 10}, 1},    {{0, 10}, 3},   {{-1, 10}, 4},
                 {{-10, 0}, 7}, {{-10, -1}, 8}, {{-10, -10}, 10}, {{0, -10}, 12}, {{10, -1}, 15}};
    for (const auto& [way, direction] : cases) {
        EXPECT_EQ(CLineOffsets::GetDirectionSector(way.x, way.y), direction) << way.x << " " << way.y;
    }
}

TEST(LineOffsets, LaysTheEdgesBesideTheLine) {
    CLineOffsets offsets;
    offsets.SetLongitudeScale(1);
    offsets.SetWidths(1, 1);
    EXPECT_EQ(offsets.GetSideOffset(CLineOffsets::First, 0), vec2i(6, 31));
    EXPECT_EQ(offsets.GetEndOffset(CLineOffsets::First, 0), vec2i(31, 6));
    EXPECT_EQ(offsets.GetSideOffset(CLineOffsets::Second, 0), vec2i(12, 62));
    EXPECT_EQ(offsets.GetJoinOffset(CLineOffsets::First, 0, 1).offset, vec2i(12, -30));
    EXPECT_FALSE(offsets.GetJoinOffset(CLineOffsets::First, 0, 1).hasSecond);
    EXPECT_TRUE(offsets.GetJoinOffset(CLineOffsets::First, 0, 4).hasSecond);

    // Points are scaled by 32 before the offsets apply: (10, 10) becomes (320, 320), and the side
    // offset (6, 31) gives (314, 351) on the left and (326, 289) on the right.
    const CLineOffsets::TSides sides = offsets.GetRoadSidePoints(CLineOffsets::First, {10, 10}, {30, 10});
    EXPECT_EQ(sides.left, vec2i(314, 351));
    EXPECT_EQ(sides.right, vec2i(326, 289));
    EXPECT_EQ(sides.end, vec2i(289, 314));

    // Far from the equator the same width takes more degrees eastward.
    offsets.SetLongitudeScale(0.5f);
    EXPECT_EQ(offsets.GetSideOffset(CLineOffsets::First, 3), vec2i(62, 6));
}

}  // namespace
