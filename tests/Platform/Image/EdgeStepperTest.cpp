/*
 * Checks the interpolation of a pair of values along an edge whose ends carry weights, so that
 * value / weight and 1 / weight run linearly over the rows. A test gives a stepper two rows, two
 * weights and two end values, then asks for rows in rising order. Fixed numbers cover simple and
 * degenerate edges, and a formula in double precision judges the integer, float and subdivided
 * setups.
 */
#include "Platform/Image/EdgeStepper.h"

#include <gtest/gtest.h>

TEST(EdgeStepper, EqualWeightsStepEvenly) {
    z48PEdgeStepper stepper;
    stepper.Setup(0, 10, 5, 5, {0, 0}, {1024, 2048});
    EXPECT_EQ(stepper.GetValue(0), vec2i(0, 0));
    // A middle row may come out one below the exact 512 and 1024, but both end rows are met
    // exactly.
    EXPECT_EQ(stepper.GetValue(5), vec2i(511, 1023));
    EXPECT_EQ(stepper.GetValue(10), vec2i(1024, 2048));
}

TEST(EdgeStepper, NearRowsChangeSlowly) {
    z48PEdgeStepper stepper;
    stepper.Setup(0, 4, 1, 3, {0, 0}, {400, 0});
    EXPECT_EQ(stepper.GetValue(0), vec2i(0, 0));
    // Half way the value is (400 / 3) / (1 + 1 / 3) = 100, not 200.
    EXPECT_EQ(stepper.GetValue(2), vec2i(100, 0));
    EXPECT_EQ(stepper.GetValue(4), vec2i(400, 0));
}

TEST(EdgeStepper, DegenerateEdges) {
    z48PEdgeStepper stepper;
    stepper.Setup(7, 7, 1, 3, {5, 6}, {400, 0});
    EXPECT_EQ(stepper.GetValue(7), vec2i(5, 6));
    // Weights of zero, and a denominator that passes zero, have no right answer but do no harm.
    stepper.Setup(0, 4, 0, 0, {5, 6}, {400, 0});
    stepper.GetValue(1);
    // Here 1 / w runs from -1 to 1 and is zero at row 2; the loop also goes on past the end row 4.
    stepper.Setup(0, 4, -1, 1, {5, 6}, {400, 0});
    for (int y = 0; y <= 6; ++y) stepper.GetValue(y);
}

// Against the plain formula: a/w is linear in 1/w.
TEST(EdgeStepper, FollowsTheFormula) {
    const int32_t y0 = -3, y1 = 58, w0 = 200, w1 = 320;
    const z48PVec2<float> a0(100.5f, 4000), a1(3000.25f, -500);
    const auto exact = [&](int32_t y, float from, float to) {
        const double t = double(y - y0) / (y1 - y0);
        return (from * (1 - t) / w0 + to * t / w1) / ((1 - t) / w0 + t / w1);
    };
    z48PEdgeStepper whole, floating, subdivided, skipping;
    whole.Setup(y0, y1, w0, w1, vec2i(a0), vec2i(a1));
    floating.SetupFloat(y0, y1, w0, w1, a0, a1);
    for (z48PEdgeStepper* stepper : {&subdivided, &skipping}) {
        stepper->SetSubdivision(3);
        stepper->SetupFloat(y0, y1, w0, w1, a0, a1);
    }
    for (int32_t y = y0; y <= y1; ++y) {
        const double x = exact(y, a0.x, a1.x), v = exact(y, a0.y, a1.y);
        const auto expect = [&](vec2i value, double tolerance) {
            EXPECT_NEAR(value.x, x, tolerance) << "row " << y;
            EXPECT_NEAR(value.y, v, tolerance) << "row " << y;
        };
        expect(whole.GetValue(y), 2);
        expect(floating.GetValue(y), 1);
        // Between exact rows the curve is cut short.
        expect(subdivided.GetValue(y), 16);
        // This stepper is asked for rows 0, 5, 10 up to 55, so it has to catch up over the rows
        // left out.
        if (y % 5 == 0) expect(skipping.GetValue(y), 16);
    }
}
