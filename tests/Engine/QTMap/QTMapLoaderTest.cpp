/*
 * Checks the loader that finds out which tiles a view needs, asks a server for the missing ones
 * and reads sections for drawing, search and routing. The fixture pairs it with a sample map and a
 * scene that records what is requested and received; RemoveTile and AddTile take tiles out and put
 * them back. Tests of requests set isOnline first, for offline nothing is asked for. The later
 * tests open whole packages with changed versions, forbid heap requests and let four threads use
 * one map at once.
 */
#include "Engine/QTMap/QTMapLoader.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>

#include "Engine/MapRes/RoaTileData.h"
#include "Engine/QTMap/Data/InitMapData.h"
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/RunTogether.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/DiskMap.h"
#include "tests/support/map/MapReader.h"

namespace {

class MapLoader : public PlatformTest {
protected:
    // The tiles are copied out, as GetVisibleTiles gives only a view of the loader's list and a
    // later call may change it.
    std::vector<TTileId> Collect(const recti& rect, bool request) {
        EXPECT_TRUE(m_map.CollectVisibleTiles(rect, {.request = request, .parentLevel = false}));
        const std::span<const TTileId> tiles = m_map.GetVisibleTiles();
        return {tiles.begin(), tiles.end()};
    }
    IReader::TReadMapError ReadRoads(TTileId tile) {
        uint8_t bytes[16];
        std::span<uint8_t> to(bytes);
        const auto at = m_map.map.files.tiles.find(tile);
        const uint32_t position = at == m_map.map.files.tiles.end() ? 0 : at->second.positions[SampleTile::Roads];
        return m_map.ReadMapData(to, position, TMapDataTypes::Roads, tile);
    }

    // The references and rectangles below are taken from m_map, so it has to be declared first.
    MapReader m_map;
    const SampleRegion& m_region = m_map.map.files.region;
    SampleMapScene& m_scene = m_map.scene;
    // Somewhere with roads all around.
    const TTileId m_tile = m_map.map.files.GetTileAt(m_region.districts.back().centre, SampleMap::kFinestLevel);
    const recti m_rect = m_map.map.files.GetTileRect(m_tile);
};

TEST_F(MapLoader, AMissingTileIsAskedForOnceAndThereWhenItArrives) {
    recti within = m_rect;
    // One unit less on each side keeps the neighbours out of the box.
    within.Deflate(1, 1);
    const std::vector only{m_tile};
    EXPECT_EQ(Collect(within, true), only);
    m_map.RemoveTile(m_tile);

    EXPECT_TRUE(Collect(within, true).empty());
    EXPECT_TRUE(m_scene.requested.empty()) << "no server";
    m_scene.isOnline = true;
    // The second round finds the request still open and must not repeat it.
    for (int32_t i = 0; i < 2; ++i) {
        EXPECT_TRUE(Collect(within, true).empty());
        EXPECT_EQ(m_scene.requested, only);
        EXPECT_EQ(ReadRoads(m_tile), IReader::NotThere);
        EXPECT_FALSE(m_map.IsTileAvailableAt(m_rect.GetCenter(), SampleMap::kFinestLevel));
        EXPECT_FALSE(m_map.GetSearchSysTileData(m_tile).valid);
    }

    ASSERT_TRUE(m_map.AddTile(m_tile));
    EXPECT_EQ(Collect(within, true), only);
    EXPECT_EQ(ReadRoads(m_tile), IReader::Success);
    EXPECT_TRUE(m_map.GetSearchSysTileData(m_tile).valid);
    EXPECT_EQ(m_scene.received, only);

    // What the server did not bring is asked for again on the next connection.
    m_map.RemoveTile(m_tile);
    // The second request follows the removal of a tile that had arrived; the third needs
    // ResetTileStates, because the second is still open.
    Collect(within, true);
    m_map.ResetTileStates();
    Collect(within, true);
    EXPECT_EQ(m_scene.requested, std::vector(3, m_tile));
}

TEST_F(MapLoader, KnowsWhetherTheTilesAroundAPlaceAreThere) {
    const vec2i outside = {m_rect.minX - 100, m_rect.GetCenter().y};  // some 80 metres west of the tile
    EXPECT_TRUE(m_map.AreTilesAround(m_rect.GetCenter(), 100));
    m_map.RemoveTile(m_tile);
    EXPECT_FALSE(m_map.AreTilesAround(m_rect.GetCenter(), 1));
    // A reach of 100 from 100 units outside touches the missing tile's edge, one of 50 does not.
    EXPECT_FALSE(m_map.AreTilesAround(outside, 100));
    EXPECT_TRUE(m_map.AreTilesAround(outside, 50));
    EXPECT_FALSE(m_map.AreTilesAround(m_map.GetMapRect().GetMin() - 1000, 100)) << "no map";
}

TEST_F(MapLoader, AsksForTheCoarsestAndNearestFirst) {
    m_scene.isOnline = true;
    m_scene.viewPoint = {m_rect.GetCenter(), 0.7f};
    const TTileId parent = m_tile.GetParent();
    const TTileId near(m_tile.GetColumn(), m_tile.GetRow() + 1, m_tile.GetLevel());
    const TTileId far(m_tile.GetColumn() + 2, m_tile.GetRow(), m_tile.GetLevel());
    m_scene.serverTakes = 3;
    // Of the five tiles the repeated one counts once. The coarser parent goes first, then m_tile
    // at the view point, then its neighbour, and far finds no room among the three.
    EXPECT_EQ(m_map.RequestTiles(std::vector{far, near, m_tile, parent, near}), 3u);
    EXPECT_EQ(m_scene.requested, (std::vector{parent, m_tile, near}));
    EXPECT_EQ(m_map.RequestTiles(std::vector{far, near}), 1u);
    EXPECT_EQ(m_scene.requested.back(), far);
}

TEST_F(MapLoader, TellsOnceWhenRefusedTilesMayComeAfterAll) {
    TestClock clock;
    m_scene.isOnline = true;
    const TTileId parent = m_tile.GetParent();
    m_map.RemoveTile(m_tile);
    m_map.RemoveTile(parent);
    m_map.RequestTiles({&m_tile, 1});
    m_map.RequestTiles({&parent, 1});
    m_map.OnRequestEnded({&m_tile, 1});
    clock.AdvanceMs(30'000);
    m_map.OnRequestEnded({&parent, 1});
    // The refusals came at 0 and at 30 s. The loop looks at 59,999 ms, 60,000 ms and 90,000 ms:
    // each tile may be asked for again 60 s after its own refusal. The check before each step sees
    // false again, since HasPauseEnded reports an end just once.
    for (const int32_t wait : {29'999, 1, 30'000}) {
        EXPECT_FALSE(m_map.HasPauseEnded());
        clock.AdvanceMs(wait);
        EXPECT_EQ(m_map.HasPauseEnded(), wait != 29'999) << wait;
    }
    EXPECT_EQ(m_map.RequestTiles(std::vector{m_tile, parent}), 2u);
}

TEST_F(MapLoader, BeginsWithItsCoarsestTiles) {
    m_scene.isOnline = true;
    EXPECT_TRUE(m_map.AreTopTilesLoaded());
    const TTileId top(0, 0, 0);
    m_map.RemoveTile(top);
    EXPECT_FALSE(m_map.AreTopTilesLoaded());
    m_map.RequestTopTiles();
    ASSERT_FALSE(m_scene.requested.empty());
    EXPECT_EQ(m_scene.requested[0], top);
}

TEST_F(MapLoader, ReadsTheTilesThatOnlineModeKeeps) {
    const TempFolder path;
    TestOnlineMode onlineMode;
    CTempTilesFolder folder(onlineMode);
    folder.SetPath(z48PWString((path / "").c_str()));
    TTilesDiskCache store(folder);
    ASSERT_TRUE(store.SetMapLoader(&m_map, m_map.GetMapDBReader().GetZoneLayout()));
    ASSERT_TRUE(store.Open(m_map.GetMapId(), 1, {}));

    C3DFile file(m_map.GetMapId());
    file.Init(&m_map, nullptr);
    // A link that cannot be read counts as length 0, so that whole lists can be compared.
    const auto read = [&] {
        std::vector<uint32_t> lengths;
        TLinkRoutingData route;
        for (const SampleMap::LinkPlace& place : m_map.map.files.linkPlaces) {
            const bool isRead = file.ReadLinkRouteData(route, {place.record, place.tile}) && route.available;
            lengths.push_back(isRead ? route.length : 0);
        }
        return lengths;
    };
    const std::vector<uint32_t> expected = read();
    m_map.SetStores(store, nullptr);
    // This is a list of zeros: nothing has been put into the new store yet.
    EXPECT_EQ(read(), std::vector<uint32_t>(expected.size()));
    for (const auto& [tile, content] : m_map.map.files.tiles) ASSERT_TRUE(m_map.AddTile(tile));
    EXPECT_EQ(read(), expected);
    // The local store ends before m_map does, so the loader goes back to its own stores.
    m_map.SetStores(m_map.map, nullptr);
}

// Once everything has been read, reading goes on without memory from the heap.
TEST_F(MapLoader, SteadyReadingAllocatesNothing) {
    C3DFile file(m_map.GetMapId());
    file.Init(&m_map, nullptr);
    TLinkRoutingData route;
    const auto read = [&] {
        bool isRead = m_map.CollectVisibleTiles(m_rect, {.request = true});
        for (const SampleMap::LinkPlace& place : m_map.map.files.linkPlaces) {
            isRead = isRead && file.ReadLinkRouteData(route, {place.record, place.tile}) && route.available;
        }
        return isRead && m_map.GetVisibleTiles().size() > 1;
    };
    // The first pass may use the heap to fill buffers; the refusal then lasts to the end of the
    // test.
    ASSERT_TRUE(read());
    const HeapRefusal refusal;
    EXPECT_TRUE(read());
}

// The package of the sample map with another version of its base values.
std::string MakePackage(uint16_t version) {
    // A byte and a 32-bit number precede the block, so it starts at 5 and the version lies at 5 +
    // 48 + 128 = 181.
    constexpr size_t kBlock = 1 + sizeof(uint32_t), kVersion = kBlock + 6 * sizeof(int64_t) + 128;
    const SampleMap& files = OpenedMap::GetSampleMap();
    std::string bytes = files.GetPackage();
    char& check = bytes[kBlock + files.GetBaseValues().size() - 1];
    // The check byte is kept right by exclusive or, which takes out the old version and takes in
    // the new: from 105 to 100 it changes by 105 ^ 100 = 13. This has to come before the old
    // version is overwritten. Just one byte is written, so versions must stay below 256.
    check = static_cast<char>(check ^ bytes[kVersion] ^ static_cast<char>(version));
    bytes[kVersion] = static_cast<char>(version);
    return bytes;
}

TEST_F(MapLoader, RefusesPackagesThatItCannotRead) {
    const auto open = [&](const std::string& bytes, CQTMapLoader::ERefusal refusal) {
        CQTMapLoader map(m_scene, m_scene.caches);
        z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
        CInitMapData package;
        // A package that does not load never reaches the loader, whose refusal then stays
        // Accepted.
        const bool isOpen = package.Load(stream) && map.InitLoader_Offbrd(1, package);
        EXPECT_EQ(map.GetRefusal(), refusal);
        return isOpen;
    };
    EXPECT_TRUE(open(MakePackage(101), CQTMapLoader::Accepted));
    EXPECT_TRUE(open(MakePackage(107), CQTMapLoader::Accepted));
    EXPECT_FALSE(open(MakePackage(100), CQTMapLoader::MapTooOld));
    EXPECT_FALSE(open(MakePackage(108), CQTMapLoader::MapTooNew));
    std::string damaged = MakePackage(105);
    damaged[20] ^= 1;
    EXPECT_FALSE(open(damaged, CQTMapLoader::DamagedMap));
    // One line each for the two versions and the damaged block.
    EXPECT_EQ(m_log.Count("Error opening map file: Remote map 1"), 3u);

    const std::string whole = MakePackage(105);
    for (size_t size = 0; size < whole.size(); size += 97) {
        EXPECT_FALSE(open(whole.substr(0, size), CQTMapLoader::Accepted)) << size;
    }
}

// The frame, a route and two searches read while tiles go and come back. Whatever they get is what stands in the map.
TEST_F(MapLoader, ConcurrentReadersGetTheSameAnswersWhileTilesComeAndGo) {
    C3DFile file(m_map.GetMapId());
    file.Init(&m_map, nullptr);
    const std::vector<SampleMap::LinkPlace>& places = m_map.map.files.linkPlaces;

    // One number for what a thread learns of a link, 0 when it is not there.
    using TAnswer = std::function<size_t(size_t link)>;
    const std::hash<std::u16string_view> hash;
    // The added 1 keeps 0 free for a link that is not there.
    const TAnswer readRoute = [&](size_t link) -> size_t {
        TLinkRoutingData route;
        const SampleMap::LinkPlace& place = places[link];
        if (!file.ReadLinkRouteData(route, {place.record, place.tile}) || !route.available) return 0;
        return 1 + route.length + 31 * route.connectionsAtStart + 37 * route.connectionsAtEnd +
               route.connections[0].link.record;
    };
    const TAnswer readNames = [&](size_t link) -> size_t {
        TLinkAllData data;
        const SampleMap::LinkPlace& place = places[link];
        const TLinkRef ref{place.record, place.tile};
        if (file.ReadLinkDraw(ref, kRLT_POINTS | kRLT_NAMETEXT, data) != IReader::Success) return 0;
        return 1 + hash(data.name) + data.points.size();
    };
    const TAnswer readTile = [&](size_t link) -> size_t {
        const TSearchSysTileData tile = m_map.GetSearchSysTileData(places[link].tile);
        CMapDB& map = m_map.GetMapDBReader();
        // The tile may go between the reading of its header and of its section; empty bytes then
        // count as absent.
        const std::span<const uint8_t> roads = map.ReadSection(tile.header.id, tile.header.roads);
        const TTileContext context{tile.header, tile.rect, true, 0, tile.header};
        const CRoaTileData::TClasses all = ~CRoaTileData::TClasses();
        CRoaTileData data;
        if (roads.empty() || !data.LoadDetailedLevelStreets(map, context, z48PByteCursor(roads), all)) return 0;
        size_t count = 1;
        for (size_t i = 0; i < CRoaTileData::kClasses; ++i) count = 31 * count + data.GetLinks(i).size();
        return count;
    };

    struct TWork {
        const TAnswer& read;
        std::vector<size_t> alone{};
    };
    TWork works[] = {{readTile}, {readRoute}, {readNames}, {readNames}};
    for (TWork& work : works) {
        for (size_t link = 0; link < places.size(); ++link) work.alone.push_back(work.read(link));
        // Read alone, each link must give an answer, for 0 means later that a tile is away.
        ASSERT_FALSE(std::count(work.alone.begin(), work.alone.end(), 0u));
    }

    std::atomic<int32_t> wrong = 0;
    std::atomic<size_t> answers = 0;
    const auto check = [&](const TWork& work) {
        for (size_t link = 0; link < places.size(); ++link) {
            const size_t answer = work.read(link);
            // Readers may find a tile gone, which is no mistake; an answer that differs from the
            // one read alone is.
            wrong += answer != 0 && answer != work.alone[link];
            answers += answer != 0;
        }
    };
    // Has to match the three readers below: nextReader hands them works 1 to 3, and running keeps
    // the engine thread at work until the last one is done.
    std::atomic<size_t> nextReader = 1, running = 3;
    RunTogether(4, [&] {
        if (!z48Platform::IsEngineThread()) {
            const TWork& work = works[nextReader++];
            m_map.AttachThread(80, 10, true);
            for (int32_t round = 0; round < 3; ++round) check(work);
            file.ReleaseThread();
            m_map.AttachThread(50, 10, false);
            // This comes last, so that tiles keep changing for as long as a reader reads.
            --running;
            return;
        }
        // Steps of 13 spread the changes over the list. Each round puts back the tile it removed,
        // so afterwards the map is whole again.
        for (size_t link = 0; running > 0; link = (link + 13) % places.size()) {
            m_map.RemoveTile(places[link].tile);
            wrong += readTile(link) != 0;
            EXPECT_TRUE(m_map.AddTile(places[link].tile));
            wrong += readTile(link) != works[0].alone[link];
        }
    });
    EXPECT_EQ(wrong, 0);
    // More than one full pass was answered, so the comparison did not run on absent tiles alone.
    EXPECT_GT(answers, places.size());
    for (const TWork& work : works) check(work);
    EXPECT_EQ(wrong, 0);
}

}  // namespace
