/*
 * Checks how the map keeps the tiles in view: which levels it picks, what it decodes, what it asks
 * the server for and when it lets memory go. Update runs one Culling with m_view and m_tiles and
 * says whether everything in view is there; tests then look at the visible nodes, the visible
 * links and the scene's list of requests. Between updates they remove or damage tiles, refuse
 * memory or change the view, and expect the next Update to make up for it.
 */
#include "Engine/QTMap/QTMapMgr.h"

#include <gtest/gtest.h>

#include "Platform/Core/BlockAlloc.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMapView.h"
#include "tests/support/Engine/TestTileView.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/MapReader.h"

namespace {

// The view shows 4 by 4 tiles of the finest level around the town.
class MapManager : public PlatformTest {
protected:
    // Being online makes requests show up in m_scene.requested. Tiles that the sample lacks are
    // added, so that all those in view are there and the first Update of a test can be complete.
    MapManager() {
        m_scene.isOnline = true;
        m_view.visible = m_files.GetTileRect(m_area);
        m_view.visible.Deflate(1, 1);
        m_map.ForEachTile(m_view.visible, SampleMap::kFinestLevel,
                          [&](TTileId tile) { EXPECT_TRUE(m_map.IsTileAvailable(tile) || m_map.AddTile(tile)); });
    }

    bool Update() {
        bool complete = false;
        m_map.Culling(m_view, m_tiles, complete);
        return complete;
    }
    std::vector<TTileId> GetVisible(uint32_t level) const {
        std::vector<TTileId> tiles;
        for (const CQTreeNode* node : m_map.GetVisibleNodes()) {
            if (node->id.GetLevel() == level) tiles.push_back(node->id);
        }
        return tiles;
    }
    const CQTreeNode* FindNode(TTileId tile) const {
        for (const CQTreeNode* node : m_map.GetVisibleNodes()) {
            if (node->id == tile) return node;
        }
        return nullptr;
    }

    SampleMapOf<CQTMapMgr> m_map;
    SampleMapScene& m_scene = m_map.scene;
    const SampleMap& m_files = m_map.map.files;
    const SampleRegion& m_region = m_files.region;
    // Level 4 lies two above the finest, so each side holds 2 * 2 = 4 tiles of level 6.
    const TTileId m_area = m_files.GetTileAt(m_region.districts.back().centre, 4);
    TestMapView m_view;
    TestTileView m_tiles;
};

TEST_F(MapManager, ShowsTheRoadsOfTheRegion) {
    ASSERT_TRUE(Update());
    EXPECT_EQ(GetVisible(6).size(), 16u);
    EXPECT_EQ(GetVisible(5).size(), 4u) << "with the areas and points";
    EXPECT_EQ(m_map.GetVisibleNodes().size(), 20u);
    EXPECT_TRUE(m_scene.requested.empty());

    std::array<size_t, CRoaTileData::kClasses> expected{};
    for (const SampleLink& link : m_region.links) {
        // The expected numbers come from the region alone: links outside the area are skipped, and
        // the box test adds 1 or 0 to the link's class.
        if (m_files.GetTileOfLink(link).GetAncestor(4) != m_area) continue;
        recti box;
        box.ExtendByPoints(link.points);
        expected[link.roadClass] += box.Intersects(m_view.visible);
    }
    for (size_t i = 0; i < expected.size(); ++i) {
        EXPECT_EQ(m_map.GetVisibleLinks().all[i].size(), expected[i]) << "class " << i;
    }
    EXPECT_GT(expected[SampleLink::Street], 5u);
    size_t areas = 0, points = 0;
    for (const CQTreeNode* node : m_map.GetVisibleNodes()) {
        areas += node->GetAraTileData() != nullptr;
        points += node->GetNodTileData() != nullptr;
    }
    EXPECT_GT(areas, 0u);
    EXPECT_GT(points, 0u);
}

TEST_F(MapManager, AReadThatHasFailedIsTriedAgain) {
    ASSERT_TRUE(Update());
    const size_t streets = m_map.GetVisibleLinks().all[SampleLink::Street].size();
    // The function tells which tiles are in use; false for each lets all nodes go, so the next
    // Update has to read from the map again.
    m_map.ReleaseNodes([](TTileId) { return false; });
    m_map.map.isCardAway = true;
    EXPECT_FALSE(Update());
    EXPECT_FALSE(m_map.IsVisibleDataComplete(false));
    m_map.map.isCardAway = false;
    EXPECT_TRUE(Update());
    EXPECT_EQ(m_map.GetVisibleLinks().all[SampleLink::Street].size(), streets);
}

TEST_F(MapManager, WhatThereWasNoMemoryForIsReadAgain) {
    ASSERT_TRUE(Update());
    const auto count = [&] {
        std::array<size_t, 3> parts{};
        for (const CQTreeNode* node : m_map.GetVisibleNodes()) {
            EXPECT_FALSE(node->IsDamaged());
            parts[0] += node->GetAraTileData() != nullptr;
            parts[1] += node->GetNodTileData() != nullptr;
        }
        for (const auto& links : m_map.GetVisibleLinks().all) parts[2] += links.size();
        return parts;
    };
    const auto expected = count();
    bool isRefused = true;
    // Each round refuses one request, after 0, 7, 14 and so on have been granted, and the Update
    // that follows has to make up for it. The loop ends when so many are granted that no request
    // is left to refuse.
    for (int64_t granted = 0; isRefused; granted += 7) {
        m_map.ReleaseNodes([](TTileId) { return false; });
        isRefused = RefuseOne(granted, [&] { Update(); });
        EXPECT_TRUE(Update());
        ASSERT_EQ(count(), expected) << granted;
    }
    // Lack of memory must not pass for a damaged tile, which would be asked for from the server.
    EXPECT_TRUE(m_scene.requested.empty());
}

// The rest of it is shown meanwhile. One that is damaged again is not asked for for ever.
TEST_F(MapManager, ADamagedTileIsAskedForOnce) {
    const TTileId tile = m_files.GetTileAt(m_region.districts.back().centre, 6);
    const TTileHeader header = m_map.map.GetHeader(tile);
    const std::string whole = m_files.GetTileBytes(tile);
    // Half of the roads' bytes are overwritten at equal length, so the header's offsets still fit:
    // of 50 bytes at 100, those from 100 to 124 would be lost.
    const std::string damaged = std::string(whole).replace(header.roads.offset, header.roads.size / 2,
                                                           std::string(header.roads.size / 2, '\xFF'));
    m_map.RemoveTile(tile);
    ASSERT_TRUE(StoreTile(m_map.GetMapDBReader(), tile, damaged, 1000));
    for (int32_t frame = 0; frame < 3; ++frame) EXPECT_TRUE(Update());
    EXPECT_EQ(m_scene.requested, std::vector{tile});
    // The same damage comes back as the answer to the request; the list must stay at one.
    ASSERT_TRUE(StoreTile(m_map.GetMapDBReader(), tile, damaged, 1000));
    for (int32_t frame = 0; frame < 3; ++frame) EXPECT_TRUE(Update());
    EXPECT_EQ(m_scene.requested, std::vector{tile});
    ASSERT_TRUE(StoreTile(m_map.GetMapDBReader(), tile, whole, 1000));
    EXPECT_TRUE(Update());
    EXPECT_FALSE(FindNode(tile)->IsDamaged());
}

TEST_F(MapManager, TilesThatGoGiveBackWhatDrawingThemTook) {
    ASSERT_TRUE(Update());
    constexpr size_t kSize = 64 << 20;
    z48PBlockAllocMgr::PAllocator buildings;
    ASSERT_TRUE(buildings.Alloc(kSize));
    // FreeAll leaves the 64 MB with the allocator, so before includes them and ReleaseNodes has to
    // bring the total down by at least as much.
    buildings.FreeAll();
    const size_t before = z48PMemMgr::Get().GetCurrent();
    m_map.ReleaseNodes([](TTileId) { return false; });
    EXPECT_LE(z48PMemMgr::Get().GetCurrent(), before - kSize);
}

TEST_F(MapManager, FarTilesAreCoarser) {
    const recti rect = m_files.GetTileRect(m_area);
    m_tiles.farFrom = rect.GetCenter().y;
    ASSERT_TRUE(Update());
    // Half of the area is far, so 8 of the 16 fine tiles are left. Of the 4 coarser ones two carry
    // the areas for these, and two stand in the far half for themselves.
    EXPECT_EQ(GetVisible(6).size(), 8u);
    EXPECT_EQ(GetVisible(5).size(), 4u);
    EXPECT_FALSE(FindNode(m_area.GetChild(0, 1))->role.isAreaCarrier);
    EXPECT_TRUE(FindNode(m_area.GetChild(0, 0))->role.isAreaCarrier);
}

// A coarser tile stands in for one that has not arrived, and the others are drawn over it.
TEST_F(MapManager, AMissingTileIsAskedForWhileTheViewRests) {
    m_tiles.level = 5;
    const TTileId missing = m_area.GetChild(1, 0);
    m_map.RemoveTile(missing);
    // While the view moves, the gap is noticed but not asked for.
    m_tiles.isStill = false;
    EXPECT_FALSE(Update());
    EXPECT_TRUE(m_scene.requested.empty());
    m_tiles.isStill = true;
    for (int32_t frame = 0; frame < 3; ++frame) {
        EXPECT_FALSE(Update());
        EXPECT_FALSE(m_map.IsVisibleDataComplete(false));
        EXPECT_EQ(m_scene.requested, std::vector{missing});
        EXPECT_TRUE(FindNode(m_area)->role.isFallback);
        EXPECT_EQ(m_map.GetCoveredNodes().size(), 4u);
    }
    ASSERT_TRUE(m_map.AddTile(missing));
    EXPECT_TRUE(Update());
    EXPECT_EQ(FindNode(m_area), nullptr);
    EXPECT_TRUE(FindNode(missing)->HasResources());
}

TEST_F(MapManager, WhatIsInMemoryIsNotDecodedAgain) {
    ASSERT_TRUE(Update());
    const TTileId tile = m_files.GetTileAt(m_region.districts.back().centre, 6);
    const CRoaTileData* const roads = FindNode(tile)->GetRoaTileData();
    ASSERT_TRUE(roads);
    {
        const HeapRefusal refusal;
        EXPECT_TRUE(Update());
    }
    EXPECT_EQ(FindNode(tile)->GetRoaTileData(), roads);
    EXPECT_TRUE(m_map.IsTileLoaded(tile));

    // Elsewhere: the memory goes with the last view that shows the tile.
    const recti here = m_view.visible;
    m_view.visible = m_files.GetTileRect({0, 0, 6});
    // Another view still shows the tile, so leaving it does not free it; once isInUse is false,
    // the next Update does.
    m_tiles.isInUse = true;
    Update();
    EXPECT_TRUE(m_map.IsTileLoaded(tile));
    m_tiles.isInUse = false;
    Update();
    EXPECT_FALSE(m_map.IsTileLoaded(tile));
    m_view.visible = here;
    EXPECT_TRUE(Update());

    // A tile that was replaced is read anew.
    m_map.RemoveTile(tile);
    EXPECT_FALSE(Update());
    EXPECT_FALSE(FindNode(tile)->HasResources());
    m_map.ReleaseNodes([&](TTileId id) { return m_tiles.IsTileInUse(m_map.GetMapId(), id); });
    // The list of visible nodes is emptied along with the nodes, so no pointer to a released one
    // is left in it.
    EXPECT_TRUE(m_map.GetVisibleNodes().empty());
    EXPECT_FALSE(m_map.IsTileLoaded(m_area.GetChild(0, 0)));
}

// Makes maps and views of its own, hence the plain fixture. Without pacing one frame brings
// everything; with it the work is spread over 2 to 9 frames, and over more when the clock takes
// larger steps, but the number of links stays the same.
TEST_F(PlatformTest, APacedViewGetsMuchDataOverSeveralFrames) {
    SlowClock clock;
    SampleRegion country = MakeLargeRegion(2000);
    // With it there would be a thousand tiles in view.
    std::erase_if(country.areas, [](const SampleArea& area) { return area.type == SampleArea::Ground; });
    const SampleMap files(country);
    const auto show = [&](bool isPaced) {
        SampleMapOf<CQTMapMgr> map(files);
        TestMapView view;
        TestTileView tiles;
        tiles.isPaced = isPaced;
        size_t frames = 0, links = 0;
        bool complete = false;
        // The condition raises frames first, so it gives the number of Culling calls; the limit of
        // 100 ends the loop even if loading never does.
        do {
            map.Culling(view, tiles, complete);
        } while (++frames < 100 && map.HasMoreToLoad());
        for (const TVisibleLinks::TList& list : map.GetVisibleLinks().all) links += list.size();
        return std::pair(frames, links);
    };
    EXPECT_EQ(show(false), std::pair(size_t{1}, country.links.size()));
    const auto [frames, links] = show(true);
    EXPECT_TRUE(frames > 1 && frames < 10) << frames;
    EXPECT_EQ(links, country.links.size());

    clock.stepMs = 10;
    const auto [slowFrames, slowLinks] = show(true);
    EXPECT_GT(slowFrames, frames);
    EXPECT_EQ(slowLinks, country.links.size());
}

TEST_F(MapManager, RoadsThatComeToBeShownAreAdded) {
    m_view.lastClass = SampleLink::MainRoad;
    m_tiles.isStill = false;
    ASSERT_TRUE(Update());
    const TTileId tile = m_files.GetTileAt(m_region.districts.back().centre, 6);
    CRoaTileData& roads = *FindNode(tile)->GetRoaTileData();
    EXPECT_TRUE(roads.GetLinks(SampleLink::Street).empty());
    m_view.lastClass = SIZE_MAX;
    m_map.LoadRemainingRoads(m_view);
    EXPECT_FALSE(roads.GetLinks(SampleLink::Street).empty());
}

TEST_F(MapManager, FindsVisibleRoads) {
    ASSERT_TRUE(Update());
    const TVisibleLinks& links = m_map.GetVisibleLinks();
    CLink& link = *links.all[SampleLink::Street][3].link;
    // Links keep their points in units of 32: the sum times 16 is the middle in map units, as 10
    // and 14 give 24 * 16 = 384 = 12 * 32.
    const vec2i middle = (link.GetPoint(0) + link.GetPoint(1)) * 16;
    const CQTMapMgr::TNearestLink nearest = m_map.FindNearestLink(middle, 64);
    ASSERT_TRUE(nearest.link);
    EXPECT_LE(nearest.nearest.distance, 32);
    EXPECT_EQ(m_map.FindNearestLink({0, 0}, 64).link, nullptr);

    const uint8_t street = SampleLink::Street;
    const uint32_t record = link.record;
    // Record 1 matches no visible street, so two of three are taken; sorting then puts 90 before
    // 20.
    EXPECT_EQ(m_map.AddRoadBlocks(
                  std::array<TRoadBlockItem, 3>{{{record, street, 20}, {1, street, 50}, {record, street, 90}}}, 7),
              2u);
    m_map.SortRoadBlocks();
    ASSERT_EQ(m_map.GetRoadBlocks().size(), 2u);
    EXPECT_EQ(m_map.GetRoadBlocks()[0].value, 90);
    EXPECT_EQ(m_map.GetRoadBlocks()[0].link->record, record);
    // The blocks point to visible links, so a new culling drops them.
    Update();
    EXPECT_TRUE(m_map.GetRoadBlocks().empty());
}

}  // namespace
