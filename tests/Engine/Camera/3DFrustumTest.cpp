/*
 * Checks a view frustum whose four side angles are 45 degrees, so that the expected numbers can be
 * worked out by hand. SetParams takes the angles with the near and far distances, and
 * UpdateGeometry then places the planes for given axes, a position and a longitude scale; the
 * queries come after both. The tests go from visibility through the clipping of lines to the
 * outline that the frustum cuts from the ground.
 */
#include "Engine/Camera/3DFrustum.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using EVisibility = C3DFrustum::EVisibility;

namespace {

// From the origin northward: x and y reach from -z to z, z from 1 to 100.
C3DFrustum MakeFrustum() {
    C3DFrustum frustum;
    frustum.SetParams({45, 45, 45, 45, 1, 100, {}});
    frustum.UpdateGeometry({}, {}, 1);
    return frustum;
}

}  // namespace

TEST(Frustum, TellsWhatIsVisible) {
    const C3DFrustum frustum = MakeFrustum();
    const struct {
        vec3d min, max;
        EVisibility expected;
    } boxes[] = {
        {{-1, -1, 10}, {1, 1, 20}, EVisibility::Inside},
        {{5, -1, 10}, {15, 1, 20}, EVisibility::Intersecting},
        {{-900, -900, -900}, {900, 900, 900}, EVisibility::Intersecting},
        {{100, 0, 200}, {500, 1, 300}, EVisibility::Outside},  // across the right plane, but beyond the far one
        {{-1, -1, -5}, {1, 1, 0}, EVisibility::Outside},
    };
    for (const auto& box : boxes) EXPECT_EQ(frustum.TestBox(box.min, box.max), box.expected) << box.min.x;

    EXPECT_EQ(frustum.TestSphere({0, 0, 50}, 5), EVisibility::Inside);
    EXPECT_EQ(frustum.TestSphere({50, 0, 50}, 5), EVisibility::Intersecting);
    // The centre is (50 - 1) / √2 = 34.6 beyond the right plane, out of reach for a radius of 5,
    // but it lies on the near plane, and that alone gives Intersecting.
    EXPECT_EQ(frustum.TestSphere({50, 0, 1}, 5), EVisibility::Intersecting);  // the near plane has the first word
    EXPECT_EQ(frustum.TestSphere({80, 0, 50}, 5), EVisibility::Outside);

    EXPECT_TRUE(frustum.IsInside({0, 0, 1}));
    EXPECT_FALSE(frustum.IsInside({0, 0, 0.999}));
    // Behind a plane means on its visible side: the point that the near plane has just rejected is
    // still within the right one.
    EXPECT_TRUE(frustum.IsBehindPlane({0, 0, 0.999}, C3DFrustum::Right));
}

TEST(Frustum, KeepsThePartThatIsVisible) {
    C3DFrustum frustum = MakeFrustum();
    using TLine = std::vector<vec3d>;
    const struct {
        TLine line, expected;
        bool closed, crossed;
    } cases[] = {
        {{{0, 0, 10}, {5, 0, 10}, {0, 5, 10}}, {{0, 0, 10}, {5, 0, 10}, {0, 5, 10}}, true, false},
        {{{0, 0, -10}, {5, 0, -10}, {0, 5, -10}}, {}, true, false},
        {{{0, 0, 10}, {0, 0, -10}}, {{0, 0, 10}, {0, 0, 1}}, false, true},
        {{{0, 0, 200}, {0, 0, 50}}, {{0, 0, 100}, {0, 0, 50}}, false, true},
        {{{0, 0, 10}, {1, 0, 10}, {2, 0, 10}}, {{0, 0, 10}, {1, 0, 10}, {2, 0, 10}}, false, false},
        {{{0, 0, 10}, {0.00001, 0, 20}}, {{0, 0, 10}, {0, 0, 20}}, false, false},
        {{}, {}, true, false},
    };
    for (const auto& test : cases) {
        z48std::vector<vec3d> clipped;
        // The answer tells whether something was cut, not whether something is left. The triangle
        // at z = -10 also gives false, with an empty result.
        EXPECT_EQ(frustum.ClipPolygon(test.line, test.closed, clipped), test.crossed);
        ASSERT_EQ(clipped.size(), test.expected.size());
        for (size_t i = 0; i < clipped.size(); ++i) EXPECT_LT(clipped[i].Distance(test.expected[i]), 1e-3) << i;
    }
}

TEST(Frustum, MeetsTheGround) {
    C3DFrustum frustum;
    frustum.SetParams({45, 45, 45, 45, 1, 100, {}});
    const C3DFrustum::TPlane ground(vec3d::UnitY(), 0.0);
    // Straight down at the date line, where the world is drawn half as wide.
    frustum.UpdateGeometry({vec3d::UnitX(), vec3d::UnitZ(), -vec3d::UnitY()}, {18000000, 50, 1000}, 0.5);
    std::array<vec2i, 6> places;
    ASSERT_EQ(frustum.IntersectPlane2D(ground, places), 4u);
    // From a height of 50 the sides reach 50 each way on the ground. At a scale of 0.5 that is 50
    // / 0.5 = 100 in x and still 50 in z. The x of 18000100 is past the date line and stays
    // unwrapped.
    EXPECT_THAT(std::span(places).first(4),
                ElementsAre(vec2i(18000100, 950), vec2i(18000100, 1050), vec2i(17999900, 1050), vec2i(17999900, 950)));
    std::array<vec3d, 12> points;
    EXPECT_EQ(frustum.IntersectPlaneAllEdges(ground, points), 4u);

    // Toward the horizon the far plane ends the view.
    frustum.UpdateGeometry({}, {0, 50, 0}, 1);
    ASSERT_EQ(frustum.IntersectPlane2D(ground, places), 4u);
    EXPECT_THAT(std::span(places).first(4),
                ElementsAre(vec2i(50, 50), vec2i(100, 100), vec2i(-100, 100), vec2i(-50, 50)));
}
