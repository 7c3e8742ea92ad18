// What the tests of the map readers rely on.
#include <gtest/gtest.h>

#include <map>

#include "sample/map/SampleRegion.h"

namespace {

// Links lie within one tile each and meet at their ends, and whoever starts in the town gets everywhere.
void CheckRoads(const SampleRegion& region) {
    // Serves as both queue and result of the search. The loop goes by index and reads the size
    // anew each time, because push_back may move the elements while it runs.
    std::vector<int32_t> reached = {region.links.front().from};
    std::vector<bool> isReached(region.junctions.size());
    isReached[reached[0]] = true;
    for (size_t i = 0; i < reached.size(); ++i) {
        for (const int32_t index : region.junctions[reached[i]].links) {
            const SampleLink& link = region.links[index];
            // Both ends are tried, so a link counts in either direction, whatever its direction of
            // travel.
            for (const int32_t next : {link.from, link.to}) {
                if (!isReached[next]) reached.push_back(next);
                isReached[next] = true;
            }
        }
    }
    // A junction is marked as soon as it is queued and so enters the list once, which makes the
    // two sizes comparable.
    EXPECT_EQ(reached.size(), region.junctions.size());

    for (const SampleLink& link : region.links) {
        ASSERT_GE(link.points.size(), 2u);
        EXPECT_EQ(link.points.front(), region.junctions[link.from].position);
        EXPECT_EQ(link.points.back(), region.junctions[link.to].position);
        // The middle of the first two points picks the tile, since an end point may lie on a
        // border shared by two tiles. For the same reason the check below accepts both borders.
        const vec2i tile = ((link.points[0] + link.points[1]) / 2 - region.area.GetMin()) / SampleRegion::kTileSize;
        const vec2i corner = region.area.GetMin() + tile * SampleRegion::kTileSize;
        for (const vec2i& point : link.points) {
            const vec2i inTile = point - corner;
            EXPECT_TRUE(inTile.x >= 0 && inTile.x <= SampleRegion::kTileSize && inTile.y >= 0 &&
                        inTile.y <= SampleRegion::kTileSize);
        }
    }
}

TEST(SampleRegion, RoadsOfTheTownHangTogether) {
    CheckRoads(GetSampleRegion());
}

TEST(SampleRegion, RoadsOfALargeCountryHangTogether) {
    const SampleRegion country = MakeLargeRegion(3000);
    EXPECT_GE(country.links.size(), 3000u);
    CheckRoads(country);
}

}  // namespace
