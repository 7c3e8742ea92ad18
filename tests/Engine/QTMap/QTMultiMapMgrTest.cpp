/*
 * Opens, shares, closes and replaces maps through a CQTMultiMapMgr that works on package files in
 * a temporary folder. The fixture itself serves as the manager's IMapFiles and, once added, as an
 * observer, so calls come back into it and are recorded in vectors that the tests compare. The
 * flags m_hasOther and m_hasTopTile decide what those callbacks deliver. Maps are opened by
 * number, and the package of map N is the file N_1.map.
 */
#include "Engine/QTMap/QTMultiMapMgr.h"

#include <gtest/gtest.h>

#include <functional>

#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/MapReader.h"

namespace {

class OpenMaps : public PlatformTest, protected IMapFiles, protected IMapObserver {
protected:
    OpenMaps() {
        for (const uint32_t map : {1, 2}) WritePackage(map, OpenedMap::GetSampleMap().GetPackage());
        EXPECT_TRUE(m_maps.InitFileCaches());
    }
    void WritePackage(uint32_t map, const std::string& bytes) {
        WriteFile(m_folder / (std::to_string(map) + "_1.map"), bytes);
    }

    z48PWTextRef GetPackagesFolder() const override { return m_path; }
    // Stands for fetching a package again: it notes each request and succeeds only if m_hasOther
    // is set, in which case a good package is in place before it returns.
    bool RenewPackage(uint32_t map) override {
        m_renewed.push_back(map);
        if (m_hasOther) WritePackage(map, OpenedMap::GetSampleMap().GetPackage());
        return m_hasOther;
    }
    std::unique_ptr<ITileStore> OpenTiles(CQTMapLoader&) override {
        auto tiles = std::make_unique<OpenedMap>();
        if (!m_hasTopTile) tiles->RemoveTile({0, 0, 0});
        return tiles;
    }
    std::unique_ptr<IMapRegions> OpenRegions(uint32_t) override { return nullptr; }
    bool ReopenTiles(uint32_t, ITileStore&) override { return true; }
    std::unique_ptr<CWeatherExtension> OpenWeather() override { return nullptr; }
    void SetMapMessage(int32_t message) override { m_messages.push_back(message); }
    void OnMapClosed(uint32_t map) override { m_closed.push_back(map); }
    void OnMapClosing(uint32_t map) override { m_closing.push_back(map); }

    const TempFolder m_folder;
    const z48PWString m_path{(m_folder / "").c_str()};
    SampleMapScene m_scene{OpenedMap::GetSampleMap()};
    std::vector<uint32_t> m_closing, m_closed, m_renewed;
    bool m_hasOther = false;
    bool m_hasTopTile = true;
    std::vector<int32_t> m_messages;
    // Declared last because it is built from m_scene and the fixture; it is also destroyed first,
    // while the vectors its callbacks write to still exist.
    CQTMultiMapMgr m_maps{m_scene, *this};
};

TEST_F(OpenMaps, StayOpenAsLongAsSomeoneUsesThem) {
    ASSERT_TRUE(m_maps.CreateMap(1));
    ASSERT_TRUE(m_maps.CreateMap(1));
    ASSERT_TRUE(m_maps.CreateMap(2));
    CQTMapMgr* const map = m_maps.GetMap(1);
    ASSERT_TRUE(map);
    EXPECT_TRUE(map->AreTopTilesLoaded());
    m_maps.ReleaseMap(1);
    EXPECT_EQ(m_maps.GetMap(1), map);
    m_maps.ReleaseMap(1);
    EXPECT_FALSE(m_maps.IsMapOpen(1));
    // Map 1 was created twice and is closed by the second release. A third one must do nothing, so
    // m_closed has a single entry.
    m_maps.ReleaseMap(1);
    EXPECT_EQ(m_closed, std::vector{1u});

    ASSERT_TRUE(m_maps.CreateMap(2));
    m_maps.AddObserver(*this);
    m_maps.AddObserver(*this);
    EXPECT_TRUE(m_maps.ReopenDiskCaches());
    EXPECT_TRUE(m_maps.GetMap(2)->IsTileAvailable({0, 0, 0}));
    // CloseMap doesn't count users: map 2 was created twice and is closed at once. The second call
    // finds nothing to close, and an observer added twice is told once.
    m_maps.CloseMap(2);
    m_maps.CloseMap(2);
    EXPECT_EQ(m_closing, std::vector{2u});
    EXPECT_FALSE(m_maps.IsMapOpen(2));
}

TEST_F(OpenMaps, AreNoneForWhichMemoryRunsOutOnTheWay) {
    const uint32_t map = OpenedMap::GetSampleMap().region.mapId;
    WritePackage(map, OpenedMap::GetSampleMap().GetPackage());
    m_scene.isOnline = true;
    m_hasTopTile = false;
    bool isRefused = true;
    // Each round lets one more allocation pass before one is refused, so the failure wanders
    // through the whole of CreateMap. The loop ends with the first round in which nothing was
    // refused. The map is released in between, so that each round opens it anew.
    for (int64_t granted = 0; isRefused; ++granted) {
        bool isOpen = false;
        isRefused = RefuseOne(granted, [&] { isOpen = m_maps.CreateMap(map); });
        EXPECT_EQ(m_maps.IsMapOpen(map), isOpen) << granted;
        if (isOpen) m_maps.ReleaseMap(map);
    }
    // The top tile was removed and the scene is online, so the missing tile must have been asked
    // for.
    EXPECT_FALSE(m_scene.requested.empty());
}

TEST_F(OpenMaps, TellNobodyWhoHasLeftMeanwhile) {
    struct TObserver : IMapObserver {
        void OnMapClosing(uint32_t) override { action(); }
        std::function<void()> action;
    } first, second;
    // The first observer removes itself and the next one while the manager is still going through
    // its observers. The second must then be skipped, and the fixture, added third, must still be
    // told.
    first.action = [&] {
        m_maps.RemoveObserver(first);
        m_maps.RemoveObserver(second);
    };
    second.action = [] { ADD_FAILURE(); };
    for (IMapObserver* observer : std::initializer_list<IMapObserver*>{&first, &second, this}) {
        m_maps.AddObserver(*observer);
    }
    ASSERT_TRUE(m_maps.CreateMap(1));
    m_maps.CloseMap(1);
    EXPECT_EQ(m_closing, std::vector{1u});
}

TEST_F(OpenMaps, TellWhatIsWrongUntilTheMapIsReplaced) {
    EXPECT_FALSE(m_maps.CreateMap(3));
    EXPECT_EQ(m_log.Count("InitMapData.Load failed on map 3"), 1u);
    EXPECT_TRUE(m_messages.empty()) << "it may still come";

    std::string damaged = OpenedMap::GetSampleMap().GetPackage();
    damaged[20] ^= 1;
    WritePackage(3, damaged);
    EXPECT_FALSE(m_maps.CreateMap(3));
    EXPECT_FALSE(m_maps.IsMapOpen(3));
    EXPECT_TRUE(m_maps.CreateMap(1));
    // The damage to map 3 is reported as 0, and opening map 1 doesn't take that back; only a good
    // package for map 3 adds the -1.
    EXPECT_EQ(m_messages, std::vector{0});
    WritePackage(3, OpenedMap::GetSampleMap().GetPackage());
    EXPECT_TRUE(m_maps.CreateMap(3));
    EXPECT_EQ(m_messages, (std::vector{0, -1}));
}

TEST_F(OpenMaps, ADamagedPackageGivesWayToAnother) {
    std::string damaged = OpenedMap::GetSampleMap().GetPackage();
    damaged.resize(damaged.size() / 2);
    WritePackage(3, damaged);
    m_scene.isOnline = true;
    EXPECT_FALSE(m_maps.CreateMap(3));
    m_hasOther = true;
    EXPECT_TRUE(m_maps.CreateMap(3));
    EXPECT_TRUE(m_maps.CreateMap(4)) << "it was lost";
    EXPECT_TRUE(m_maps.CreateMap(1));
    // Map 3 asks twice, since the first request failed. Map 4 has no file at all and is fetched
    // the same way, while map 1 is whole and asks for nothing.
    EXPECT_EQ(m_renewed, (std::vector{3u, 3u, 4u}));
    EXPECT_TRUE(m_messages.empty());
}

}  // namespace
