// What the tests of the map readers and of routes rely on.
#include <gtest/gtest.h>

#include <set>

#include "sample/map/SampleMap.h"
#include "tests/support/TestPlatform.h"

namespace {

// The junctions to which a car gets from one, or from which it gets there, on a layer and those above it.
std::vector<bool> Drive(const SampleRegion& region, int32_t start, bool away, uint8_t layer) {
    // Serves as result and as queue: junctions are appended while the loop walks over them, which
    // is why it goes by index. Each is marked before it is appended, so none enters twice and the
    // loop ends on circular roads.
    std::vector<int32_t> reached = {start};
    std::vector<bool> isReached(region.junctions.size());
    isReached[start] = true;
    for (size_t i = 0; i < reached.size(); ++i) {
        for (const int32_t index : region.junctions[reached[i]].links) {
            const SampleLink& link = region.links[index];
            const int32_t next = link.GetOtherEnd(reached[i]);
            if (GetRoadLayer(link) > layer || isReached[next]) continue;
            // On the way out the link must be open from the junction at hand. For the way in the
            // search runs backwards, so it must be open from the next junction towards this one.
            if (!link.LeadsAwayFrom(away ? reached[i] : next)) continue;
            isReached[next] = true;
            reached.push_back(next);
        }
    }
    return isReached;
}

// The parameter 0 stands for the sample town, another for a generated region of at least that many
// links.
class SampleRegions : public testing::TestWithParam<size_t> {
protected:
    TestPlatform m_platform;
    const SampleRegion m_region = GetParam() ? MakeLargeRegion(GetParam()) : GetSampleRegion();
};

TEST_P(SampleRegions, LinksLieInOneTileAndMeetAtOneEnd) {
    std::set<std::pair<int32_t, int32_t>> ends;
    for (const SampleLink& link : m_region.links) {
        ASSERT_GE(link.points.size(), 2u);
        // The pair is sorted, so links 3-8 and 8-3 count as the same, and the second would fail.
        EXPECT_TRUE(link.from != link.to && ends.insert(std::minmax(link.from, link.to)).second);
        EXPECT_EQ(link.points.front(), m_region.junctions[link.from].position);
        EXPECT_EQ(link.points.back(), m_region.junctions[link.to].position);
        // The middle of the first stretch decides on the tile, as an end may lie on an edge that
        // two tiles share. With tiles of 100, a link from 100 to 60 has its middle at 80 and
        // belongs to tile 0, where 100 is still allowed.
        const vec2i tile = ((link.points[0] + link.points[1]) / 2 - m_region.area.GetMin()) / SampleRegion::kTileSize;
        const vec2i corner = m_region.area.GetMin() + tile * SampleRegion::kTileSize;
        for (const vec2i& point : link.points) {
            const vec2i inTile = point - corner;
            EXPECT_TRUE(inTile.x >= 0 && inTile.x <= SampleRegion::kTileSize && inTile.y >= 0 &&
                        inTile.y <= SampleRegion::kTileSize);
        }
    }
    EXPECT_GE(m_region.links.size(), GetParam());
}

// Whatever road of a layer a car can get to or come from at all, it can without leaving the layer.
TEST_P(SampleRegions, EachLayerHangsTogether) {
    const auto joinsCarriageways = [](const SampleLink& link) {
        return GetRoadLayer(link) == 0 && link.way == SampleLink::Both;
    };
    const int32_t start = std::ranges::find_if(m_region.links, joinsCarriageways)->from;
    for (const bool away : {true, false}) {
        const std::vector<bool> onAnyRoad = Drive(m_region, start, away, 3);
        // Without this, a start from which hardly any junction is reached would let the comparison
        // below pass with almost nothing compared.
        EXPECT_GT(std::ranges::count(onAnyRoad, true), std::ssize(onAnyRoad) * 8 / 10);
        for (const uint8_t layer : {0, 1, 2}) {
            const std::vector<bool> onLayer = Drive(m_region, start, away, layer);
            for (const SampleLink& link : m_region.links) {
                if (GetRoadLayer(link) > layer) continue;
                // Both may be false: a junction that no road reaches need not be reached on its
                // layer.
                ASSERT_EQ(onLayer[link.from], onAnyRoad[link.from]) << +layer;
            }
        }
    }
}

TEST_P(SampleRegions, ComposedLinksAreUnbrokenAndEnteredAtTheirEndsOnly) {
    const SampleMap map(m_region);
    size_t links = 0;
    for (const SampleMap::ComposedLink& composed : map.composed) {
        int32_t junction = m_region.links[composed.links[0]].from;
        for (const int32_t& link : composed.links) {
            // A composed link of a single link may be closed in the direction from its first end,
            // a longer one may not.
            ASSERT_TRUE(m_region.links[link].LeadsAwayFrom(junction) || composed.links.size() == 1);
            const auto isForCars = [&](int32_t other) { return m_region.links[other].IsForCars(); };
            // At an inner junction only two links may be for cars, the one just driven and this
            // one. The first link is exempt, as its junction is an end. It is known by its
            // address, so the loop has to take references.
            EXPECT_TRUE(&link == &composed.links[0] ||
                        std::ranges::count_if(m_region.junctions[junction].links, isForCars) == 2);
            junction = m_region.links[link].GetOtherEnd(junction);
        }
        links += composed.links.size();
    }
    EXPECT_EQ(links, static_cast<size_t>(std::ranges::count_if(m_region.links, HasComposedLink)));
    // Composing has to pay: 1000 links must give fewer than 800 composed ones.
    EXPECT_LT(map.composed.size(), links * 4 / 5);
}

INSTANTIATE_TEST_SUITE_P(TownAndCountry, SampleRegions, testing::Values(0, 3000));

}  // namespace
