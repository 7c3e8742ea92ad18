/*
 * Tests the store that keeps map tiles in zone files on disk and also reads them from region
 * files. DiskMap ties a database, its store and a folder together over a sample map, and a test
 * compares what it reads with the bytes of that sample. Reopening the map forces the store to rely
 * on what is on disk. Faults are made by changing bytes in the files, by taking the card away, or
 * by sectors that can not be read. The usual outcome asked for is that a tile is either missing,
 * and can be stored anew, or whole.
 */
#include "Engine/Utils/TilesDiskCache.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <random>

#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "tests/support/CardAway.h"
#include "tests/support/LostSector.h"
#include "tests/support/RunTogether.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestVolume.h"
#include "tests/support/map/DiskMap.h"

namespace fs = std::filesystem;

namespace {

const TTileId kTown(29, 26, 6);  // the market place lies there

class TilesDiskCache : public PlatformTest {
protected:
    // False when the tile has not arrived. Otherwise it must be whole.
    static bool HasTile(DiskMap& map, TTileId tile) {
        const std::string read = map.ReadTile(tile);
        EXPECT_TRUE(read.empty() || read == map.files.GetTileBytes(tile)) << tile.GetWord();
        return !read.empty();
    }
    static size_t CountTiles(DiskMap& map) {
        return static_cast<size_t>(std::count_if(map.files.tiles.begin(), map.files.tiles.end(),
                                                 [&](const auto& tile) { return HasTile(map, tile.first); }));
    }
    // The file is named after the map and the word of the zone's id, not that of the tile. For
    // kTown both are the same.
    std::string GetZoneFile(TTileId zone) const {
        return m_folder / (std::to_string(GetSampleRegion().mapId) + '_' + std::to_string(zone.GetWord()) + ".dat1");
    }
    // A running number names the file, so a second call does not overwrite a region that is still
    // open. The files lie outside the cache folder and are not counted or deleted with it.
    std::string AddRegionFile(const RegionFileOptions& options = {}) {
        const std::string path = m_regions / (std::to_string(m_regionFiles++) + ".cmap");
        WriteFile(path, MakeRegionFile(OpenedMap::GetSampleMap(), options));
        return path;
    }

    TempFolder m_folder;
    TempFolder m_regions;
    int m_regionFiles = 0;
};

TEST_F(TilesDiskCache, KeepsEveryTile) {
    DiskMap map(m_folder / "");
    EXPECT_EQ(CountTiles(map), 0u);
    std::mt19937 random(1);
    for (const auto& [id, tile] : map.files.tiles) {
        // The last argument runs from 1 to 5000. The generator starts from a fixed seed, so a
        // failure can be repeated.
        ASSERT_TRUE(StoreTile(map.database, id, map.files.GetTileBytes(id), 1 + random() % 5000));
    }
    // The tiles are counted three times: right after storing, after the caches are flushed, and by
    // a second map on the same folder, which knows nothing but the files.
    EXPECT_EQ(CountTiles(map), map.files.tiles.size());
    map.database.FlushCaches();
    EXPECT_EQ(CountTiles(map), map.files.tiles.size());
    int64_t bytes = 0;
    for (const auto& file : fs::directory_iterator(m_folder.Path())) bytes += static_cast<int64_t>(file.file_size());
    EXPECT_EQ(map.folder.GetUsedBytes(), bytes);

    DiskMap again(m_folder / "");
    EXPECT_EQ(CountTiles(again), map.files.tiles.size());
}

TEST_F(TilesDiskCache, ALostTableIsInTheWayForOneStart) {
    const auto store = [](DiskMap& map) { return StoreTile(map.database, kTown, map.files.GetTileBytes(kTown)); };
    {
        DiskMap map(m_folder / "");
        ASSERT_TRUE(store(map));
    }
    const LostSector lost(GetZoneFile(kTown));
    {
        DiskMap map(m_folder / "");
        EXPECT_FALSE(store(map));
    }
    ASSERT_TRUE(z48Platform::GetSystem()->Init()) << "the next start";
    DiskMap map(m_folder / "");
    EXPECT_FALSE(HasTile(map, kTown));
    // The sector is still lost at this point, because the object that makes it so lives to the end
    // of the test. Storing must therefore no longer depend on the old table.
    EXPECT_TRUE(store(map) && HasTile(map, kTown));
}

TEST_F(TilesDiskCache, KeepsALargeCountry) {
    const SampleRegion country = MakeLargeRegion(1000);
    const SampleMap files(country);
    {
        DiskMap map(m_folder / "", files);
        ASSERT_TRUE(FillTileCache(files, map.database));
    }
    DiskMap map(m_folder / "", files);
    EXPECT_EQ(CountTiles(map), files.tiles.size());
    WriteFile(m_folder / "country.cmap", MakeRegionFile(files));
    // The region file lies in the same folder and must survive this. Afterwards it alone supplies
    // the tiles.
    TTilesDiskCache::DeleteAllCacheFiles(map.folder);
    map.Reopen({m_folder / "country.cmap"});
    EXPECT_EQ(CountTiles(map), files.tiles.size());
}

// Each of these tiles is a zone, and there are more of them than the store keeps of the server's.
TEST_F(TilesDiskCache, ForgetsNoZoneOfARegionFile) {
    std::vector<TTileId> tiles;
    for (uint32_t i = 0; i < 80 * 80; ++i) tiles.emplace_back(i % 80, i / 80, SampleMap::kFinestLevel);
    DiskMap map(m_folder / "");
    map.Reopen({AddRegionFile({.tiles = tiles})});
    EXPECT_EQ(std::ranges::count_if(tiles, [&](TTileId tile) { return !map.database.IsTileCached(tile); }), 0);
}

TEST_F(TilesDiskCache, ReadsTheTilesOfRegionFiles) {
    DiskMap map(m_folder / "");
    const size_t all = map.files.tiles.size();
    for (const bool fullTables : {false, true}) {
        map.Reopen({AddRegionFile({.fullTables = fullTables})});
        EXPECT_EQ(CountTiles(map), all);
    }
    map.Reopen({AddRegionFile({.mapVersion = 2})});
    EXPECT_EQ(CountTiles(map), 0u) << "another version";

    // Two files and the server share the tiles.
    std::vector<TTileId> shares[3];
    size_t next = 0;
    // Tiles are dealt out in turn, so the two files and the server hold different tiles, often of
    // the same zone. That makes the store look for a zone in several places.
    for (const auto& [id, tile] : map.files.tiles) shares[next++ % 3].push_back(id);
    const std::vector<std::string> regions = {AddRegionFile({.tiles = shares[0]}), AddRegionFile({.tiles = shares[1]})};
    map.Reopen(regions);
    EXPECT_EQ(CountTiles(map), shares[0].size() + shares[1].size());
    for (const TTileId id : shares[2]) ASSERT_TRUE(StoreTile(map.database, id, map.files.GetTileBytes(id)));
    EXPECT_EQ(CountTiles(map), all);
    map.Reopen(regions);
    EXPECT_EQ(CountTiles(map), all);
    // Without the region files only the server's share is left: reading a tile from a region does
    // not copy it into the cache.
    map.Reopen();
    EXPECT_EQ(CountTiles(map), shares[2].size());
}

TEST_F(TilesDiskCache, MakesRoomForNewTiles) {
    DiskMap map(m_folder / "");
    ASSERT_TRUE(FillTileCache(map.files, map.database));
    const int64_t used = map.folder.GetUsedBytes();
    const TTileId overview(0, 0, 0);
    map.loadedTiles = {kTown};
    map.database.FlushCaches();
    // A limit of one byte asks for more than can be given up, so everything that may go is at
    // risk. A limit of 0 further down lifts it, and the cache can be filled again.
    map.onlineMode.limit = 1;
    EXPECT_TRUE(map.folder.MakeRoom(false));
    EXPECT_LT(map.folder.GetUsedBytes(), used);
    // What is in use stays, and so does the overview.
    EXPECT_TRUE(HasTile(map, kTown));
    EXPECT_TRUE(HasTile(map, overview));
    EXPECT_LT(CountTiles(map), map.files.tiles.size());
    map.onlineMode.limit = 0;
    ASSERT_TRUE(FillTileCache(map.files, map.database));
    EXPECT_EQ(CountTiles(map), map.files.tiles.size());

    map.onlineMode.limit = 1;
    // Now deleting is forbidden. MakeRoom has to fail, end online mode and leave all the tiles in
    // place.
    map.onlineMode.mayDelete = false;
    EXPECT_FALSE(map.folder.MakeRoom(false));
    EXPECT_FALSE(map.onlineMode.isAllowed);
    EXPECT_EQ(map.onlineMode.failures, std::vector{IOnlineMode::TFailure::NoSpaceForTiles});
    EXPECT_EQ(CountTiles(map), map.files.tiles.size());
}

TEST_F(TilesDiskCache, AFullCardEndsOnlineMode) {
    TestVolume volume(1 << 20);
    if (!volume) GTEST_SKIP() << volume.Reason();
    // The system claims to have plenty of room while the volume has 1 MB. The failure thus comes
    // from the write itself and not from a check made before it.
    z48PSystem::OverrideFreeSpace(1 << 30);  // it fills up all the same
    fs::create_directory(volume / "tiles");
    DiskMap map(volume / "tiles/");
    map.onlineMode.mayDelete = false;
    const std::string bytes = map.files.GetTileBytes(kTown);
    const TTileId neighbour(28, 26, 6);
    ASSERT_TRUE(StoreTile(map.database, kTown, bytes));
    volume.Fill(0);
    EXPECT_FALSE(StoreTile(map.database, neighbour, map.files.GetTileBytes(neighbour)));
    EXPECT_FALSE(map.onlineMode.isAllowed);
    // Writing a longer version over a stored tile fails for lack of room. The old version must
    // still be readable, so it may not be given up before the new one is complete.
    const std::string larger = bytes + std::string(8192, 'x');
    EXPECT_FALSE(StoreTile(map.database, kTown, larger, 512)) << "a newer version";
    EXPECT_TRUE(HasTile(map, kTown));
    EXPECT_FALSE(HasTile(map, neighbour));

    fs::remove(volume / "filling");
    ASSERT_TRUE(StoreTile(map.database, neighbour, map.files.GetTileBytes(neighbour)));
    map.Reopen();
    EXPECT_TRUE(HasTile(map, kTown));
    EXPECT_TRUE(HasTile(map, neighbour));
    map.Reopen();
    // The map was reopened just before, so this read has to manage without writing to the folder.
    volume.MakeReadOnly();
    EXPECT_TRUE(HasTile(map, kTown));
    z48PSystem::OverrideFreeSpace(-1);
}

TEST_F(TilesDiskCache, DamagedTilesAreAskedForAgain) {
    const TTileId zone = kTown;  // one of the finest level has a file of its own
    // The zone file begins with a table of 512 bytes, and the data of the tile follows at once.
    // The place of the tile is the four bytes at the start of the table.
    constexpr size_t kTable = 512;
    constexpr size_t kEntry = 0;  // the only tile of its zone
    DiskMap map(m_folder / "");
    const std::string bytes = map.files.GetTileBytes(kTown);
    ASSERT_TRUE(StoreTile(map.database, kTown, bytes));
    const std::string whole = ReadFile(GetZoneFile(zone));
    // The text replaces as many bytes as it is long, so the file keeps its size and all else stays
    // where it was. A text with zero bytes must be given its length, or it would end at the first
    // zero.
    const auto change = [&](size_t at, std::string to) { return std::string(whole).replace(at, to.size(), to); };
    const struct {
        const char* what;
        std::string file;
    } cases[] = {
        {"cut tile", whole.substr(0, whole.size() - 1)},
        {"cut table", whole.substr(0, 100)},
        {"empty", ""},
        {"place beyond the end", change(kEntry, "\xFF\xFF\xFF\xFF")},
        {"place in the table", change(kEntry, std::string("\4\0\0\0", 4))},
        {"another tile", change(kTable + 4, "\1")},
        {"lost bytes", change(kTable, std::string(100, 0))},
    };
    for (const auto& [what, file] : cases) {
        SCOPED_TRACE(what);
        WriteFile(GetZoneFile(zone), file);
        map.Reopen();
        EXPECT_FALSE(HasTile(map, kTown));
        // It is not enough that the damage is noticed: the same zone file must take the tile again
        // and hold it after a reopening.
        EXPECT_TRUE(StoreTile(map.database, kTown, bytes));
        map.Reopen();
        EXPECT_TRUE(HasTile(map, kTown));
    }
}

TEST_F(TilesDiskCache, ADamagedTileOfARegionIsFetchedOnce) {
    DiskMap map(m_folder / "");
    const std::string bytes = map.files.GetTileBytes(kTown);
    const std::string region = AddRegionFile({.tiles = {kTown}});
    std::string content = ReadFile(region);
    // A changed byte 4 in the header makes the data pass for some other tile. The region file
    // stays like this, so after the second Reopen the tile can come only from the cache.
    content[content.find(bytes) + 4] ^= 1;  // another tile
    WriteFile(region, content);
    map.Reopen({region});
    EXPECT_FALSE(HasTile(map, kTown));
    EXPECT_TRUE(StoreTile(map.database, kTown, bytes));
    map.Reopen({region});
    EXPECT_TRUE(HasTile(map, kTown));
}

// Its header is whole, and nobody can decode the rest. The server's takes its place, also after a restart.
TEST_F(TilesDiskCache, ATileThatCanNotBeDecodedIsStoredOnceMore) {
    DiskMap map(m_folder / "");
    const std::string region = AddRegionFile();
    const std::string bytes = map.files.GetTileBytes(kTown);
    std::string content = ReadFile(region);
    // The changed byte is the first one after the header, so the store has no reason to doubt the
    // tile. It takes a call of RenewTile to report it.
    content[content.find(bytes) + TTileHeader::kSize] ^= 1;
    WriteFile(region, content);
    const auto read = [&] { return map.ReadTile(kTown) == bytes ? "whole" : "damaged"; };
    map.Reopen({region});
    EXPECT_STREQ(read(), "damaged");
    EXPECT_FALSE(map.database.IsTileWanted(kTown));
    // A damaged tile may be reported in each frame until the new one comes, and the answer stays
    // true, which means that one must be fetched.
    for (int frame = 0; frame < 2; ++frame) EXPECT_TRUE(map.database.RenewTile(kTown));
    EXPECT_TRUE(map.database.IsTileWanted(kTown));
    EXPECT_STREQ(read(), "damaged") << "as far as it goes";

    ASSERT_TRUE(StoreTile(map.database, kTown, bytes));
    EXPECT_FALSE(map.database.IsTileWanted(kTown));
    EXPECT_FALSE(map.database.RenewTile(kTown)) << "there is no better one";
    // The damaged copy may still be held in memory. After the flush the tile is read anew.
    map.database.FlushCaches();
    EXPECT_STREQ(read(), "whole");

    map.Reopen({region});
    EXPECT_STREQ(read(), "damaged");
    // After a restart the region's copy comes first again. Reporting it gives false this time,
    // because the server's copy is already on disk and takes over without a request. If that one
    // is reported as well, there is nothing left to turn to and the answer is true.
    EXPECT_FALSE(map.database.RenewTile(kTown));
    EXPECT_STREQ(read(), "whole");
    EXPECT_TRUE(map.database.RenewTile(kTown)) << "that one is damaged, too";
}

// An erased sector of a card holds nothing but ones.
TEST_F(TilesDiskCache, ADamagedZoneHidesNoOther) {
    DiskMap map(m_folder / "");
    const std::string path = AddRegionFile();
    CRegionFile region;
    ASSERT_EQ(region.Open(z48PWString(path.c_str())), CRegionFile::EForm::Valid);
    const uint32_t table = region.GetDescriptor().zoneTable;
    const size_t all = map.files.tiles.size();
    std::string content = ReadFile(path);
    // Eight bytes from the fifth on spoil some zones and must leave more than half of the tiles
    // readable. The first four bytes matter to all of them: without these no tile is found.
    WriteFile(path, std::string(content).replace(table + 4, 8, 8, '\xFF'));
    map.Reopen({path});
    EXPECT_GT(CountTiles(map), all / 2);
    EXPECT_LT(CountTiles(map), all);
    WriteFile(path, std::string(content).replace(table, 4, 4, '\xFF'));
    map.Reopen({path});
    EXPECT_EQ(CountTiles(map), 0u);
}

TEST_F(TilesDiskCache, TheFirstRegionThatHasAZoneServesIt) {
    DiskMap map(m_folder / "");
    const std::string good = AddRegionFile({.tiles = {kTown}}), damaged = AddRegionFile({.tiles = {kTown}});
    std::string content = ReadFile(damaged);
    content[content.find(map.files.GetTileBytes(kTown)) + 4] ^= 1;
    WriteFile(damaged, content);
    // Both files have the zone of the town. If the second were asked first, or took the place of
    // the first, the tile would be missing.
    map.Reopen({good, damaged});
    EXPECT_TRUE(HasTile(map, kTown));
}

// Somebody empties the folder while the map is open.
TEST_F(TilesDiskCache, SurvivesTheLossOfItsFiles) {
    DiskMap map(m_folder / "");
    const TTileId first(0, 0, 0), second(0, 0, 1);
    ASSERT_TRUE(StoreTile(map.database, first, map.files.GetTileBytes(first)));
    EXPECT_TRUE(HasTile(map, first));
    // After the flush the next read must go to the file, which is gone by then.
    map.database.FlushCaches();
    fs::remove(GetZoneFile(first));
    EXPECT_FALSE(HasTile(map, first));
    // Both tiles belong to the zone {0, 0, 0}, so this writes the missing file anew. If the old
    // table were still believed, the first tile would seem to be there.
    ASSERT_TRUE(StoreTile(map.database, second, map.files.GetTileBytes(second)));
    EXPECT_TRUE(HasTile(map, second));
    EXPECT_FALSE(HasTile(map, first));
}

TEST_F(TilesDiskCache, ARegionThatCanNotBeReadIsAskedAgain) {
    TestClock clock;
    DiskMap map(m_folder / "");
    const std::string path = AddRegionFile();
    auto region = std::make_shared<CRegionFile>();
    ASSERT_EQ(region->Open(z48PWString(path.c_str())), CRegionFile::EForm::Valid);
    // The store is given a closed region and has to open it when it needs it. While the card is
    // away that fails, but Open of the store still succeeds, and a second later the region is
    // tried again.
    region->Close();
    {
        const CardAway away(m_regions.Path());
        ASSERT_TRUE(map.store.Open(map.files.region.mapId, 1, {region}));
        EXPECT_FALSE(HasTile(map, kTown));
    }
    clock.AdvanceMs(1000);
    EXPECT_TRUE(HasTile(map, kTown));

    // A damaged card makes everybody wait.
    LostSector lost(path, region->GetDescriptor().zoneTable / LostSector::kSize * LostSector::kSize);
    lost.MakeSlow(clock, 1000);
    ASSERT_TRUE(map.store.Open(map.files.region.mapId, 1, {region}));
    const int32_t attempts = lost.CountAttempts();
    // A failure that took long is followed by a longer pause than a quick one: nothing is tried
    // for 19 seconds, and at 20 the file is read again. The count is taken after Open, which may
    // have made attempts of its own.
    clock.AdvanceMs(19'000);
    EXPECT_FALSE(HasTile(map, kTown));
    EXPECT_EQ(lost.CountAttempts(), attempts);
    clock.AdvanceMs(1000);
    EXPECT_FALSE(HasTile(map, kTown));
    EXPECT_GT(lost.CountAttempts(), attempts);
}

TEST_F(TilesDiskCache, ARegionThatIsDamagedForGoodHoldsNobodyUp) {
    DiskMap map(m_folder / "");
    const std::string path = AddRegionFile();
    auto region = std::make_shared<CRegionFile>();
    ASSERT_EQ(region->Open(z48PWString(path.c_str())), CRegionFile::EForm::Valid);
    // The file now ends two bytes into the zone table. Waiting does not bring these bytes back, so
    // unlike a card that is away this must not lead to a pause, which would be counted as a
    // refusal.
    fs::resize_file(path, region->GetDescriptor().zoneTable + 2);
    ASSERT_TRUE(map.store.Open(map.files.region.mapId, 1, {region}));
    const uint32_t refusals = z48PRetry::CountRefusals();
    EXPECT_FALSE(HasTile(map, kTown));
    EXPECT_EQ(z48PRetry::CountRefusals(), refusals) << "it is known not to be there";
}

TEST_F(TilesDiskCache, AZoneThatCanNotBeReadIsAskedAgain) {
    TestClock clock;
    DiskMap map(m_folder / "");
    const std::string path = AddRegionFile();
    map.Reopen({path});
    {
        const CardAway away(m_regions.Path());
        EXPECT_FALSE(HasTile(map, kTown));
    }
    clock.AdvanceMs(1000);
    EXPECT_TRUE(HasTile(map, kTown));
}

TEST_F(TilesDiskCache, DropsATileThatWasNotCompleted) {
    DiskMap map(m_folder / "");
    const auto place = map.database.GetZoneLayout().GetZone(kTown);
    const std::string bytes = map.files.GetTileBytes(kTown);
    const std::span data(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
    ASSERT_TRUE(map.store.PrepareTileWrite(place));
    // 200 bytes are written without the mark that the tile is complete. After the flush the file
    // has just its table of 512 bytes, so the part is gone from it.
    ASSERT_TRUE(map.store.AddTileData(place, data.first(200), false, false));
    map.database.FlushCaches();
    EXPECT_EQ(fs::file_size(GetZoneFile(kTown)), 512);
    // The same again, but without a flush: the unfinished part must be invisible to a reader, and
    // a full store that follows must start over. The final size of table and one tile shows that
    // nothing of the part is left.
    ASSERT_TRUE(map.store.PrepareTileWrite(place));
    ASSERT_TRUE(map.store.AddTileData(place, data.first(200), false, false));
    EXPECT_FALSE(HasTile(map, kTown));
    ASSERT_TRUE(StoreTile(map.database, kTown, bytes));
    EXPECT_TRUE(HasTile(map, kTown));
    EXPECT_EQ(fs::file_size(GetZoneFile(kTown)), 512 + bytes.size());
    // The full store has ended the preparation, so more data needs another PrepareTileWrite.
    EXPECT_FALSE(map.store.AddTileData(place, data, true, false)) << "not prepared";
}

TEST_F(TilesDiskCache, BuildingsAreAddedToATile) {
    DiskMap map(m_folder / "");
    const auto place = map.database.GetZoneLayout().GetZone(kTown);
    const auto add = [&](const std::string& bytes) {
        return map.store.PrepareTileWrite(place) &&
               map.store.AddTileData(place, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, true, true);
    };
    // The update is the header of the town's tile followed by six bytes. The fields at 25 and 29
    // say where the buildings start within the update, right behind the header, and what their
    // position is. They do not lie on a multiple of four, hence the memcpy.
    std::string update = map.files.GetTileBytes(kTown).substr(0, TTileHeader::kSize) + "houses";
    const uint32_t offset = TTileHeader::kSize, position = 12345;
    std::memcpy(update.data() + 25, &offset, sizeof offset);
    std::memcpy(update.data() + 29, &position, sizeof position);
    EXPECT_FALSE(add(update)) << "of a tile that is not there";
    ASSERT_TRUE(StoreTile(map.database, kTown, map.files.GetTileBytes(kTown)));
    // The tile is read first so that a copy is in memory. The next read must show the new header
    // and not that copy.
    map.ReadTile(kTown);
    ASSERT_TRUE(add(update));

    TTileHeader header;
    const std::string tile = map.ReadTile(kTown);
    ASSERT_TRUE(header.Read({reinterpret_cast<const uint8_t*>(tile.data()), tile.size()}, true));
    EXPECT_EQ(header.buildings.position, position);
    char houses[6];
    // The offset in the stored header now counts within the whole tile, not within the update, so
    // it leads to the houses when used for reading.
    map.database.ReadMapData_Offbrd(kTown, header.buildings.offset, {reinterpret_cast<uint8_t*>(houses), 6},
                                    TMapDataTypes::Tile);
    EXPECT_EQ(std::string(houses, 6), "houses");
    // A change in byte 4 makes the update belong to another tile, and it must not be added to this
    // one.
    update[4] ^= 1;
    EXPECT_FALSE(add(update)) << "of another tile";
}

TEST_F(TilesDiskCache, SavesTheOverviewOfARegion) {
    DiskMap map(m_folder / "");
    CRegionFile region;
    ASSERT_EQ(region.Open(z48PWString(AddRegionFile({.mapVersion = 7}).c_str())), CRegionFile::EForm::Valid);
    ASSERT_TRUE(TTilesDiskCache::SaveRegionLevel0_Data(map.folder, region));
    const std::string package = m_folder / (std::to_string(GetSampleRegion().mapId) + "_7.map");
    EXPECT_TRUE(ReadFile(package) == map.files.GetPackage());
    // The region file is no longer among the sources, so what is found now was saved to the cache:
    // the tiles of level 0 and no others.
    map.Reopen();
    size_t topTiles = 0;
    for (const auto& [id, tile] : map.files.tiles) topTiles += id.GetLevel() == 0;
    EXPECT_EQ(CountTiles(map), topTiles);

    TTilesDiskCache::DeleteMapCacheFiles(map.folder, GetSampleRegion().mapId);
    EXPECT_FALSE(fs::exists(package));
    EXPECT_EQ(map.folder.GetUsedBytes(), 0);
}

TEST_F(TilesDiskCache, ARegionMayLackItsTopTile) {
    DiskMap map(m_folder / "");
    const TTileId top(0, 0, 0);
    const std::string path = AddRegionFile({.tiles = {top}});
    std::string content = ReadFile(path);
    const std::string tile = map.files.GetTileBytes(top);
    const auto offset = static_cast<uint32_t>(content.find(tile));
    const size_t entry =
        content.find(std::string_view(reinterpret_cast<const char*>(&offset), 4), offset + tile.size());
    WriteFile(path, content.replace(entry, 4, 4, '\xFF'));
    CRegionFile region;
    ASSERT_EQ(region.Open(z48PWString(path.c_str())), CRegionFile::EForm::Valid);
    EXPECT_TRUE(TTilesDiskCache::SaveRegionLevel0_Data(map.folder, region));
    EXPECT_FALSE(fs::exists(GetZoneFile(top)));
}

// Tiles come, are read by several threads and go.
TEST_F(TilesDiskCache, ConcurrentReadersSeeWholeTiles) {
    DiskMap map(m_folder / "");
    const std::string region = AddRegionFile({.tiles = {kTown}});
    std::atomic<int32_t> next = 0;
    std::atomic<bool> isDone = false;
    std::atomic<size_t> whole = 0, broken = 0;
    const auto write = [&] {
        for (int32_t round = 0; round < 4; ++round) {
            EXPECT_TRUE(FillTileCache(map.files, map.database));
            map.database.FlushCaches();
            // Clearing the folder and reopening the map happen under the scene lock. Filling and
            // flushing do not, so they run beside the three readers.
            z48PMutexLock lock(map.GetSceneLock());
            map.folder.MakeRoom(true);
            map.Reopen({region});
        }
        isDone = true;
    };
    RunTogether(4, [&] {
        // The first thread to get here becomes the writer, the other three read.
        if (next++ == 0) return write();
        // The condition stands at the end so that a reader goes through the tiles at least once,
        // even if the writer is done before it starts.
        do {
            for (const auto& [id, tile] : map.files.tiles) {
                const std::string read = map.ReadTile(id);
                // An empty read is fine, since tiles go in each round. What must not occur is a
                // tile with some of its bytes wrong or lacking.
                if (!read.empty()) ++(read == map.files.GetTileBytes(id) ? whole : broken);
            }
        } while (!isDone);
        map.database.ReleaseThread();
    });
    EXPECT_GT(whole, 0u);
    EXPECT_EQ(broken, 0u);
}

}  // namespace
