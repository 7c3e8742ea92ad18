/*
 * Draws a path between two places on a test map and looks for its inner colour in a square of
 * pixels around each waypoint, where the number should be.
 */
#include "Engine/Api/Path.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestRouting.h"

namespace {

TEST(PathOnMap, ItsWaypointsAreNumberedInItsColour) {
    constexpr z48Api::TRgba kInner = 0xFFFF00FF, kOuter = 0xFF400040;
    TestMap map;
    z48ApiImpl::CListImpl<z48Api::ICoordinates, z48ApiImpl::CCoordinatesImpl> points;
    const TestRouting::TPlace west{-400, 0}, east{400, 0};
    for (const TestRouting::TPlace& place : {west, east}) points.Add(place.ToCoordinates());
    // The waypoints lie 400 units off the line between west and east, so that the colour found
    // around them belongs to their numbers and not to the line.
    const auto waypoints = TestRouting::ToLandmarks({{-400, 400}, {400, 400}});
    z48Api::IPath* path = nullptr;
    ASSERT_EQ(map.phone.GetEngine().Produce(path, points, &waypoints), z48Api::KNoError);
    ASSERT_EQ(map.GetPreferences().GetPaths()->Add(*path, kOuter, kInner), z48Api::KNoError);
    map.ShowTown();

    constexpr int32_t kHalfIcon = 24, kLeastPixels = 8;
    for (const z48Api::ILandmark& waypoint : waypoints) {
        const vec2i centre = map.GetPixel(waypoint.GetQualifiedCoordinates().GetCoordinates());
        int32_t inked = 0;
        for (int32_t y = -kHalfIcon; y < kHalfIcon; ++y) {
            for (int32_t x = -kHalfIcon; x < kHalfIcon; ++x) {
                inked += map.surface.GetPixel(centre.x + x, centre.y + y) == kInner;
            }
        }
        EXPECT_GT(inked, kLeastPixels);
    }
    // The map lets go of the path before the test gives up its own hold on it.
    EXPECT_EQ(map.GetPreferences().GetPaths()->Remove(0), z48Api::KNoError);
    path->Release();
}

}  // namespace
