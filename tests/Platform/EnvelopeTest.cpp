/*
 * Pins down the edge cases of boxes with integer, fixed and float coordinates: which edges belong
 * to a box, what an empty one does, and how inverted or very large ones are measured.
 */
#include "Platform/Envelope.h"

#include <gtest/gtest.h>

TEST(Envelope, UpperEdgesAreOutsideAndTouchingCounts) {
    const recti box(0, 0, 10, 10);
    EXPECT_TRUE(box.Contains(0, 0));
    EXPECT_FALSE(box.Contains(10, 5));
    EXPECT_FALSE(box.Contains(5, 10));
    EXPECT_TRUE(box.Contains(vec2i(10, 12), 3));

    recti touching(10, 0, 20, 10);
    // They share the edge x = 10 but no area, so both answers are true, and the common part is a
    // box of width 0.
    EXPECT_TRUE(box.Intersects(touching));
    EXPECT_TRUE(box.IsDisjoint(touching));
    EXPECT_TRUE(touching.Intersect(box));
    EXPECT_EQ(touching, recti(10, 0, 10, 10));
    EXPECT_FALSE(touching.Intersect(recti(50, 50, 60, 60)));
    EXPECT_TRUE(touching.IsEmpty());
}

TEST(Envelope, AnEmptyBoxTakesWhatItIsGiven) {
    recti box;
    box.Union(recti(5, 5, 10, 10));
    EXPECT_EQ(box, recti(5, 5, 10, 10));
    const vec2i points[] = {{0, 0}, {3, -4}, {-1, 2}};
    box.SetFromPoints(points);
    EXPECT_EQ(box, recti(-1, -4, 3, 2));
    box.SetFromPoints({});
    EXPECT_EQ(box, recti(-1, -4, 3, 2));
}

TEST(Envelope, SubtractKeepsTheLargerPart) {
    recti box(0, 0, 10, 10);
    box.Subtract(recti(5, -1, 11, 11));
    EXPECT_EQ(box, recti(0, 0, 5, 10));
    // Areas of whole countries do not fit in 32 bits.
    box = recti(0, 0, 1000000, 1000000);
    // The strip on the left has 900000 * 1000000 = 9e11 units, the one below the cut 1000000 *
    // 100000 = 1e11, so the left one stays.
    box.Subtract(recti(900000, 100000, 1000000, 1000000));
    EXPECT_EQ(box, recti(0, 0, 900000, 1000000));
    box.Subtract(recti(-1, -1, 2000000, 2000000));
    EXPECT_TRUE(box.IsEmpty());
}

TEST(Envelope, MiddlesAndSizesOfEveryKind) {
    // Halves of whole numbers go towards 0: -1.5 becomes -1 and 2.5 becomes 2.
    EXPECT_EQ(recti(-3, 0, 0, 5).GetCenter(), vec2i(-1, 2));
    EXPECT_EQ(z48PEnvelope<uint16_t>(65535, 0, 65535, 3).GetCenter(), z48PVec2<uint16_t>(65535, 1));
    EXPECT_EQ(z48PEnvelope<z48PFixed>(recti(0, 0, 1, 3)).GetCenter(), z48PVec2<z48PFixed>(vec2d(0.5, 1.5)));
    EXPECT_EQ(z48PEnvelope<float>(0, 0, 1, 3).GetCenter(), z48PVec2<float>(0.5f, 1.5f));
    const recti inverted(10, 0, 0, 5);
    // The width has no sign, but the area keeps it; distances are taken as if the edges were in
    // order.
    EXPECT_EQ(inverted.GetWidth(), 10);
    EXPECT_EQ(inverted.GetArea(), -50);
    EXPECT_EQ(inverted.GetDistance({13, 3}), 3);
    EXPECT_EQ(inverted.GetDistance({2, 2}), 0);
}
