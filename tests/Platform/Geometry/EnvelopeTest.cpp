/*
 * Pins down the edge rules of the integer box and the arithmetic of boxes of other number types.
 * Containment leaves the upper edges out while intersection counts mere touching, so the two must
 * not be swapped for each other. Several tests reuse one box through a row of calls, so each
 * expectation there depends on the state that the calls before it left behind.
 */
#include "Platform/Geometry/Envelope.h"

#include <gtest/gtest.h>

TEST(Envelope, UpperEdgesAreOutsideAndTouchingCounts) {
    const recti box(0, 0, 10, 10);
    EXPECT_TRUE(box.Contains(0, 0));
    EXPECT_FALSE(box.Contains(10, 5));
    EXPECT_FALSE(box.Contains(5, 10));
    // The tolerance widens the box: y = 12 lies below 10 + 3.
    EXPECT_TRUE(box.Contains(vec2i(10, 12), 3));

    recti touching(10, 0, 20, 10);
    EXPECT_TRUE(box.Intersects(touching));
    // Intersects and IsDisjoint are not opposites: both hold for boxes that share just an edge.
    EXPECT_TRUE(box.IsDisjoint(touching));
    EXPECT_TRUE(touching.Intersect(box));
    // A shared edge gives a box of zero width and still counts as success.
    EXPECT_EQ(touching, recti(10, 0, 10, 10));
    EXPECT_FALSE(touching.Intersect(recti(50, 50, 60, 60)));
    EXPECT_TRUE(touching.IsEmpty());
}

TEST(Envelope, AnEmptyBoxTakesWhatItIsGiven) {
    recti box;
    // The default box must not add its own corner (0, 0) to the union.
    box.Union(recti(5, 5, 10, 10));
    EXPECT_EQ(box, recti(5, 5, 10, 10));
    const vec2i points[] = {{0, 0}, {3, -4}, {-1, 2}};
    box.SetFromPoints(points);
    // The points replace the former box rather than extend it, so 10 is gone. An empty list
    // changes nothing.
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
    // The cut leaves a left part of 900000 * 1000000 and a lower part of 1000000 * 100000. The
    // result can hold just one rectangle, so the larger is kept.
    box.Subtract(recti(900000, 100000, 1000000, 1000000));
    EXPECT_EQ(box, recti(0, 0, 900000, 1000000));
    box.Subtract(recti(-1, -1, 2000000, 2000000));
    EXPECT_TRUE(box.IsEmpty());
}

TEST(Envelope, MiddlesAndSizesOfEveryKind) {
    // Integer middles are cut toward zero: -1.5 gives -1 and 2.5 gives 2.
    EXPECT_EQ(recti(-3, 0, 0, 5).GetCenter(), vec2i(-1, 2));
    // The sum 65535 + 65535 must be formed in a wider type, since 16 bits would wrap it and give
    // 32767.
    EXPECT_EQ(z48PEnvelope<uint16_t>(65535, 0, 65535, 3).GetCenter(), z48PVec2<uint16_t>(65535, 1));
    EXPECT_EQ(z48PEnvelope<z48PFixed>(recti(0, 0, 1, 3)).GetCenter(), z48PVec2<z48PFixed>(vec2d(0.5, 1.5)));
    EXPECT_EQ(z48PEnvelope<float>(0, 0, 1, 3).GetCenter(), z48PVec2<float>(0.5f, 1.5f));
    const recti inverted(10, 0, 0, 5);
    // With swapped edges the width is still positive, but the area keeps its sign. Distances work
    // as if the edges were in order.
    EXPECT_EQ(inverted.GetWidth(), 10);
    EXPECT_EQ(inverted.GetArea(), -50);
    EXPECT_EQ(inverted.GetDistance({13, 3}), 3);
    EXPECT_EQ(inverted.GetDistance({2, 2}), 0);
}

TEST(Envelope, PointsNearTheHandles) {
    const recti box(0, 0, 100, 50);
    const std::pair<vec2i, EEnvelopePos> cases[] = {
        {{2, -3}, EEnvelopePos::MinXMinY},  {{2, 49}, EEnvelopePos::MinXMaxY},  {{101, 51}, EEnvelopePos::MaxXMaxY},
        {{99, 1}, EEnvelopePos::MaxXMinY},  {{3, 27}, EEnvelopePos::MinXMidY},  {{52, 48}, EEnvelopePos::MidXMaxY},
        {{97, 22}, EEnvelopePos::MaxXMidY}, {{48, 4}, EEnvelopePos::MidXMinY},  {{52, 27}, EEnvelopePos::Center},
        {{20, 20}, EEnvelopePos::Inside},   {{200, 20}, EEnvelopePos::Outside},
    };
    for (const auto& [p, position] : cases) {
        EXPECT_EQ(box.ClassifyPoint(p, 5), position) << p.x << ' ' << p.y;
        // Center and the values after it are not handles and have no opposite.
        if (position >= EEnvelopePos::Center) continue;
        const vec2i handle = box.GetPositionPoint(position);
        const vec2i opposite = box.GetPositionPoint(recti::GetOppositePosition(position));
        // Opposite handles lie evenly about the center (50, 25), so their sum is twice that.
        EXPECT_EQ(handle + opposite, vec2i(100, 50));
    }
}

TEST(Envelope, BorderPointsMakeARing) {
    // Two points between corners make three steps a side, and the repeated start makes 4 * 3 + 1 =
    // 13. Offsets 3.33 and 6.67 are cut to 3 and 6 before they are applied, so the way back reads
    // 7 and 4.
    std::vector<vec2i> ring(13);
    recti(0, 0, 10, 10).GetBorderPoints(ring, 2);
    EXPECT_EQ(ring, (std::vector<vec2i>{{0, 0},
                                        {3, 0},
                                        {6, 0},
                                        {10, 0},
                                        {10, 3},
                                        {10, 6},
                                        {10, 10},
                                        {7, 10},
                                        {4, 10},
                                        {0, 10},
                                        {0, 7},
                                        {0, 4},
                                        {0, 0}}));
}
