/*
 * Keeps the list of maps from three sources: the server's list, its backup in the tiles folder,
 * and the region files in the maps folder. Reload brings them together, with a stream when the
 * server has sent a list, and asks the owner before maps on the device are changed or given up.
 * The fixture has both folders in a temporary one, and the Owner records what the list asks of it.
 * The tests change files between two reloads, as a change of card would, and then look at the
 * list, the files left and the owner's counters.
 */
#include "Engine/MapRes/Data/ListInstalledMaps.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstring>
#include <filesystem>

#include "Platform/IO/MemStream.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/DiskMap.h"

namespace fs = std::filesystem;

namespace {

constexpr uint8_t kSwitzerland = 207;
constexpr uint8_t kItaly = 106;

// Answers the list from plain fields that a test can set, and counts or writes down what it is
// asked to do.
class Owner : public IInstalledMapsOwner {
public:
    explicit Owner(const std::string& folder) { tiles.SetPath(z48PWString(folder.c_str())); }

    z48PMutex& GetSceneLock() override { return lock; }
    CTempTilesFolder& GetTilesFolder() override { return tiles; }
    bool DrainCommands() override { return true; }
    const char16_t* FindString(int32_t) const override { return text; }
    int64_t GetCurrentMapId() const override { return viewMap; }
    // True if the map has changed. The exchange returns the old id, and -1 differs from whatever
    // id there is.
    bool SetViewMap(uint32_t mapId) override { return std::exchange(viewMap, mapId) != mapId; }
    void CloseMap(uint32_t) override { ++closed; }
    bool ReopenServerMaps() override { return ++reopened; }
    void UpdateMapServicesView(const recti&) override {}
    void RefreshInstalledItems() override {}
    bool IsOnline() const override { return isOnline; }
    void GoOffline() override { isOnline = false; }
    // Writes the number of the action and the countries into question, so "20" means that action 2
    // was asked about and then action 0. With answer set, it agrees to everything but the refused
    // action. An empty refused differs from each action.
    bool AskOnlineModeAction(TAction action, std::span<const char* const> countries) override {
        question += std::to_string(static_cast<int>(action));
        for (const char* country : countries) question += std::string(" ") + country;
        return answer && action != refused;
    }
    // A position carries its answer: x is the country and, for the nearest country, y the
    // distance. {kItaly, 300} thus lies 300 away from Italy.
    int32_t GetCountryAt(const vec2i& position, int32_t) const override { return position.x; }
    int32_t GetNearestCountry(const vec2i& position, int32_t& distance) const override {
        distance = position.y;
        return position.x;
    }

    z48PMutex lock;
    TestOnlineMode onlineMode;
    // Refers to onlineMode, which therefore has to be declared before it.
    CTempTilesFolder tiles{onlineMode};
    const char16_t* text = nullptr;
    int64_t viewMap = -1;
    int reopened = 0, closed = 0;
    bool isOnline = false;
    std::string question;
    bool answer = true;
    std::optional<TAction> refused;
};

class ListInstalledMaps : public PlatformTest {
protected:
    struct Offer {
        uint32_t id;
        uint32_t version;
        uint8_t country = kItaly;
    };
    ListInstalledMaps() {
        fs::create_directory(m_folder / "tiles");
        fs::create_directory(m_folder / "maps");
    }

    // Writes one map after the other with the name "M", a single country and two extra bytes.
    // KeepsTheListOfTheServer finds these values again in the entries.
    static std::string MakeServerList(const std::vector<Offer>& offers) {
        ByteWriter to;
        to.Write<uint32_t>(99).Write<uint32_t>(static_cast<uint32_t>(offers.size()));
        for (const auto& [id, version, country] : offers) {
            to.Write<uint32_t>(id).Write<uint32_t>(version).Write<uint8_t>(4).Write<uint32_t>(1).Write<char16_t>(u'M');
            to.Write<uint32_t>(1).Write<uint8_t>(country).Write<uint8_t>(8).Write<uint32_t>(2).Write<uint16_t>(0x5A5A);
        }
        return to.bytes;
    }
    bool TakeList(const std::vector<Offer>& offers) {
        const std::string bytes = MakeServerList(offers);
        z48PBinMem stream(bytes.data(), static_cast<uint32_t>(bytes.size()));
        // The stream reads from bytes, which lives until Reload has returned.
        return m_list.Reload(false, &stream);
    }
    std::string AddRegion(const std::string& name, const RegionFileOptions& options) {
        WriteFile(m_folder / ("maps/" + name), MakeRegionFile(OpenedMap::GetSampleMap(), options));
        return m_folder / ("maps/" + name);
    }
    // "id.version", with a star for those that are present.
    static std::string GetMaps(const CInstalledMapsList& list) {
        std::string all;
        for (int32_t i = 0; i < list.GetCount(); ++i) {
            const auto* map = list.GetEntry(i);
            all += std::to_string(map->id) + '.' + std::to_string(map->version) + (map->isPresent ? "* " : " ");
        }
        return all;
    }
    std::string GetMaps() const { return GetMaps(m_list); }
    void AddTilesFile(const std::string& name) { WriteFile(m_folder / ("tiles/" + name), "x"); }
    bool HasTilesFile(const std::string& name) const { return fs::exists(m_folder / ("tiles/" + name)); }

    TempFolder m_folder;
    Owner m_owner{m_folder / "tiles"};
    CInstalledMapsList m_list{m_owner, z48PWString((m_folder / "maps").c_str())};
    const uint32_t m_sampleId = GetSampleRegion().mapId;
    const std::string m_sample = std::to_string(m_sampleId) + '.';
};

TEST_F(ListInstalledMaps, KeepsTheListOfTheServer) {
    AddTilesFile("12_3.map");
    AddTilesFile("12_.map");
    ASSERT_TRUE(TakeList({{12, 3}, {7, 5, kSwitzerland}, {7, 3}, {14, 1}}));
    // Of the two versions of map 7 the newer one stays. Map 12 has a star because of 12_3.map,
    // whose name is made of id and version, and the file without a version does no harm.
    EXPECT_EQ(GetMaps(), "14.1 12.3* 7.5 ");
    CInstalledMapsList again(m_owner, z48PWString((m_folder / "maps").c_str()));
    // There is no stream, so this list comes from the backup the first one has written.
    ASSERT_TRUE(again.Reload(true));
    EXPECT_EQ(GetMaps(again), "14.1 12.3* 7.5 ");
    const CInstalledMapsList::TMapEntry& map = *again.GetEntry(2);
    EXPECT_EQ(map.name, u"M");
    EXPECT_EQ(map.countries, (z48std::vector<CInstalledMapsList::TMapEntry::TCountry>{{kSwitzerland, 8}}));
    EXPECT_EQ(map.extra, (z48std::vector<uint8_t>{0x5A, 0x5A}));

    // Map 7 is the only one offered for Switzerland, the others having Italy by default.
    EXPECT_EQ(again.GetMapIndexAtPosition({kSwitzerland, 0}), 2);
    // 300 away is beyond the limit of 200.
    EXPECT_EQ(again.GetMapIndexNearPosition({kSwitzerland, 300}, 200), -1);
    EXPECT_EQ(again.GetMapIdAtPosition({kItaly, 300}), 12) << "the one that is there";
    EXPECT_EQ(again.GetCurrentMapIndex(), 0);
    again.SetServerCountry(kSwitzerland);
    EXPECT_EQ(again.GetCurrentMapIndex(), 2);

    // A damaged list, and everything that was stored for it.
    const std::string backup = ReadFile(m_folder / "tiles/MapsListBackup.txt");
    WriteFile(m_folder / "tiles/MapsListBackup.txt", backup.substr(0, backup.size() - 1));
    CInstalledMapsList damaged(m_owner, z48PWString((m_folder / "maps").c_str()));
    // Losing the backup is no failure of Reload, but the stored tiles go with it, as nothing tells
    // any more what they belong to.
    EXPECT_TRUE(damaged.Reload(true));
    EXPECT_FALSE(HasTilesFile("12_3.map"));
    EXPECT_EQ(m_log.Count("Offboard maps list corrupted - clear offboard cache"), 1u);
}

TEST_F(ListInstalledMaps, RefusesAListThatIsFarTooLong) {
    std::vector<Offer> offers;
    while (offers.size() < 1000) offers.push_back({static_cast<uint32_t>(offers.size() + 1), 1});
    ASSERT_TRUE(TakeList(offers));
    EXPECT_EQ(m_list.GetCount(), 1000);
    offers.push_back({1001, 1});
    // A list of 1001 maps is dropped as a whole and the old one stays. Reload still succeeds, and
    // the log is what tells of it.
    ASSERT_TRUE(TakeList(offers));
    EXPECT_EQ(m_list.GetCount(), 1000);
    EXPECT_EQ(m_log.Count("Error loading online offboard maps list"), 1u);

    WriteFile(m_folder / "tiles/MapsListBackup.txt", MakeServerList(offers));
    // Without this the 1000 maps from before would still be in memory, and the count would not
    // show what the file gave.
    m_list.Clear(true);
    ASSERT_TRUE(m_list.Reload(true));
    EXPECT_EQ(m_list.GetCount(), 0);
}

// Map 12.3 is on the device when a new list comes. Question 0 is asked if a newer version is
// offered beside it, 1 if there is just the newer one, 2 if the map is gone from the list. A no
// keeps the old map, and for 1 and 2 it costs the online mode. An empty list keeps everything
// without a question. After a yes 12.4 has no star, since none of its tiles are there.
TEST_F(ListInstalledMaps, AsksBeforeMapsOnTheDeviceChange) {
    const struct {
        std::vector<Offer> offers;
        const char* question;
        bool answer;
        const char* maps;
        bool staysOnline;
    } cases[] = {
        {{{12, 3}, {12, 4}, {7, 1}}, "0", false, "12.3* 7.1 ", true},
        {{{12, 3}, {12, 4}, {7, 1}}, "0", true, "12.4 7.1 ", true},
        {{{12, 4}, {7, 1}}, "1", false, "12.3* 7.1 ", false},
        {{{12, 4}, {7, 1}}, "1", true, "7.1 12.4 ", true},
        {{{7, 1}}, "2", false, "12.3* 7.1 ", false},
        {{{7, 1}}, "2", true, "7.1 ", true},
        {{}, "", true, "12.3* 7.1 ", false},
    };
    for (const auto& [offers, question, answer, maps, staysOnline] : cases) {
        SCOPED_TRACE(question + std::string(answer ? " yes" : " no"));
        // The cases share one list and one owner, so the maps, the tiles file, the question and
        // the online mode are set afresh for each.
        m_list.Clear(true);
        AddTilesFile("12_3.map");
        ASSERT_TRUE(TakeList({{12, 3}, {7, 1}}));
        m_owner.question.clear();
        m_owner.answer = answer;
        m_owner.onlineMode.isAllowed = true;
        EXPECT_TRUE(TakeList(offers));
        EXPECT_EQ(m_owner.question, question);
        EXPECT_EQ(GetMaps(), maps);
        EXPECT_EQ(m_owner.onlineMode.isAllowed, staysOnline);
    }
}

TEST_F(ListInstalledMaps, WhoGivesUpOneMapKeepsTheOthers) {
    AddTilesFile("12_3.map");
    AddTilesFile("9_1.map");
    ASSERT_TRUE(TakeList({{12, 3}, {9, 1}}));
    m_owner.refused = IInstalledMapsOwner::TAction::EOnlineModeUpdateOldData;
    ASSERT_TRUE(TakeList({{12, 3}, {12, 4}}));
    // Giving up map 9 was agreed to, the update of map 12 was not, so 9 is gone and 12.3 remains.
    EXPECT_EQ(m_owner.question, "20");
    EXPECT_EQ(GetMaps(), "12.3* ");
    EXPECT_TRUE(HasTilesFile("12_3.map"));
    m_owner.refused = IInstalledMapsOwner::TAction::EOnlineModeUpdateUnsupportedOldData;
    AddTilesFile("9_1.map");
    ASSERT_TRUE(TakeList({{12, 3}, {9, 1}}));
    ASSERT_TRUE(TakeList({{12, 4}}));
    // One action is refused, yet both maps stay: the old list is kept as a whole and not in part.
    EXPECT_EQ(GetMaps(), "12.3* 9.1* ");
}

TEST_F(ListInstalledMaps, OnlyTheNewestVersionStays) {
    WriteFile(m_folder / "tiles/MapsListBackup.txt", MakeServerList({{12, 3}, {12, 4}}));
    ASSERT_TRUE(m_list.Reload(true));
    // The file is taken as it stands, with both versions. It is the server's list that leaves just
    // the newest.
    EXPECT_EQ(GetMaps(), "12.3 12.4 ");
    ASSERT_TRUE(TakeList({{12, 3}, {12, 4}, {12, 5}}));
    EXPECT_EQ(GetMaps(), "12.5 ");
}

TEST_F(ListInstalledMaps, TakesUpRegions) {
    // Two region files of the same map and version make one entry in the list of maps but two
    // regions.
    const std::string path = AddRegion("a.cmap", {.countries = {kSwitzerland}});
    AddRegion("b.cmap", {.countries = {kSwitzerland, kItaly}});
    ASSERT_TRUE(m_list.Reload(true));
    EXPECT_EQ(GetMaps(), m_sample + "1* ");
    ASSERT_EQ(m_list.GetRegions().size(), 2u);
    const TRegion& region = *m_list.GetRegions()[1];
    EXPECT_EQ(region.name, u"Lorngau 2026");
    EXPECT_EQ(region.box, GetSampleRegion().area);
    EXPECT_TRUE(m_list.GetRegionAtPosition(GetSampleRegion().area.GetCenter()));
    EXPECT_FALSE(m_list.GetRegionAtPosition({0, 0}));
    ASSERT_EQ(region.countries.size(), 2u);
    EXPECT_EQ(region.countries[0].areaCount, GetSampleRegion().districts.size() + 1);
    EXPECT_EQ(region.countries[0].name, SampleMap::kCountryName);
    EXPECT_EQ(region.countries[0].values, (std::array<int32_t, 5>{100, -1, 300, -1, -1}));
    ASSERT_EQ(m_list.GetCountryRegions().size(), 2u);
    EXPECT_EQ(m_list.FindCountryRegion(kItaly), 1);
    // Both regions have this type code, and the first of them is found, though the code was taken
    // from the second.
    EXPECT_EQ(m_list.FindRegionByTypeCode(region.GetTypeCode()), 0) << "of the same kind";
    EXPECT_EQ(m_list.FindRegionByTypeCode(-7), -1);
    EXPECT_EQ(m_list.GetCountryMask(), 0x90);
    z48PAString versions;
    m_list.GetInstalledMapVersions(versions);
    EXPECT_EQ(versions, (std::to_string(m_sampleId) + ":1:5,").c_str());

    // The map is remembered, what has not changed is not read again, and everything can be taken up by the tile store.
    EXPECT_TRUE(HasTilesFile("MapsListBackup.txt"));
    const TRegion* const first = m_list.GetRegions()[0].get();
    m_owner.reopened = m_owner.closed = 0;
    ASSERT_TRUE(m_list.Reload(false));
    // The same object as before, so the unchanged file has not been read again.
    EXPECT_EQ(m_list.GetRegions()[0].get(), first);
    fs::rename(m_folder / "maps", m_folder / "away");  // with the card
    ASSERT_TRUE(m_list.Reload(false));
    // A folder that is missing does not mean that its regions were deleted, so they stay until it
    // is back.
    EXPECT_EQ(m_list.GetRegions().size(), 2u);
    fs::rename(m_folder / "away", m_folder / "maps");
    EXPECT_EQ(m_owner.reopened, 0);
    fs::remove(path);
    ASSERT_TRUE(m_list.Reload(false));
    EXPECT_EQ(m_list.GetRegions().size(), 1u);
    // With the folder there, a missing file does count, and the tile store has to be opened anew.
    EXPECT_EQ(m_owner.reopened, 1);
    EXPECT_EQ(m_owner.closed, 0) << "somebody may drive in the other region";
    EXPECT_TRUE(m_list.DeleteRegion(0));
    // Deleting the last region closes the map, and its file goes from the folder as well.
    EXPECT_EQ(m_owner.closed, 1);
    EXPECT_TRUE(fs::is_empty(m_folder / "maps"));
    EXPECT_TRUE(m_list.GetCountryRegions().empty());
}

TEST_F(ListInstalledMaps, OfTheMapsOfACountryTheOneWithARegionIsChosen) {
    AddTilesFile("12_3.map");
    AddRegion("a.cmap", {.countries = {kSwitzerland}});
    ASSERT_TRUE(TakeList({{12, 3, kSwitzerland}}));
    // Both maps cover Switzerland. The region's map comes first, and once its region is deleted
    // map 12 takes its place. The id and the index must lead to the same map.
    for (const uint32_t map : {m_sampleId, 12u}) {
        EXPECT_EQ(m_list.GetMapIdAtPosition({kSwitzerland, 0}), map);
        EXPECT_EQ(m_list.GetEntry(m_list.GetMapIndexAtPosition({kSwitzerland, 0}))->id, map);
        m_list.DeleteRegion(0);
    }
}

TEST_F(ListInstalledMaps, NamesRegionsInTheUsersLanguage) {
    AddRegion("a.cmap", {.zoneId = 1102});
    m_owner.text = u"Canton de Lorne";
    ASSERT_TRUE(m_list.Reload(true));
    // The owner's text replaces the name in the file, while the year is still put behind it.
    EXPECT_EQ(m_list.GetRegions()[0]->name, u"Canton de Lorne 2026");
}

TEST_F(ListInstalledMaps, ANewerRegionReplacesTheOldMap) {
    const std::string old = AddRegion("a.cmap", {.mapVersion = 1});
    ASSERT_TRUE(m_list.Reload(true));
    // Two regions of the newer version arrive together. The old file is deleted, but neither of
    // the new ones may push out the other.
    const std::string first = AddRegion("b.cmap", {.mapVersion = 2}), second = AddRegion("c.cmap", {.mapVersion = 2});
    ASSERT_TRUE(m_list.Reload(false));
    EXPECT_EQ(GetMaps(), m_sample + "2* ");
    EXPECT_FALSE(fs::exists(old));
    EXPECT_TRUE(fs::exists(first) && fs::exists(second));
    AddRegion("d.cmap", {.mapVersion = 1});
    ASSERT_TRUE(m_list.Reload(false));
    EXPECT_FALSE(fs::exists(m_folder / "maps/d.cmap")) << "older than what is there";
    EXPECT_EQ(m_list.GetRegions().size(), 2u);
}

TEST_F(ListInstalledMaps, ANewerRegionThatIsDamagedReplacesNothing) {
    const std::string old = AddRegion("a.cmap", {.mapVersion = 1});
    ASSERT_TRUE(m_list.Reload(true));
    std::string newer = MakeRegionFile(OpenedMap::GetSampleMap(), {.mapVersion = 2});
    uint32_t zoneTable = 0;
    std::memcpy(&zoneTable, newer.data() + 64, sizeof zoneTable);
    // The header holds the position of the zone table at byte 64. Overwriting four bytes within
    // that table leaves the start of the file intact, so the damage shows only when the region
    // itself is read.
    newer.replace(zoneTable + 68, 4, "\xFF\xFF\xFF\xFF");
    WriteFile(m_folder / "maps/b.cmap", newer);
    ASSERT_TRUE(m_list.Reload(false));
    EXPECT_EQ(GetMaps(), m_sample + "1* ");
    // The old region may go only once the newer one has been read in full, or the user would be
    // left with neither.
    EXPECT_TRUE(fs::exists(old));
}

// What was there before says nothing of its maps.
TEST_F(ListInstalledMaps, AnotherCardKeepsItsOlderMap) {
    const std::string newer = AddRegion("a.cmap", {.mapVersion = 2});
    ASSERT_TRUE(m_list.Reload(true));
    fs::remove(newer);
    // An empty tiles folder and another region file are what a change of card looks like. The list
    // in memory still knows version 2, which must not cost the new card its version 1.
    fs::remove_all(m_folder / "tiles");
    fs::create_directory(m_folder / "tiles");
    const std::string older = AddRegion("b.cmap", {.mapVersion = 1});
    ASSERT_TRUE(m_list.Reload(false));
    EXPECT_TRUE(fs::exists(older));
    ASSERT_EQ(m_list.GetRegions().size(), 1u);
    EXPECT_EQ(m_list.GetRegions()[0]->GetMapVersion(), 1u);
    EXPECT_EQ(m_list.GetMapVersion(m_sampleId), 1);
}

// The tiles lie on the phone, which has shown the server's newer map.
TEST_F(ListInstalledMaps, AnOldCardKeepsItsMapInANewPhone) {
    AddTilesFile(std::to_string(m_sampleId) + "_2.map");
    ASSERT_TRUE(TakeList({{m_sampleId, 2}}));
    EXPECT_EQ(GetMaps(), m_sample + "2* ");
    const std::string region = AddRegion("a.cmap", {.mapVersion = 1});
    // First with the list still in memory, then with everything read again from the files. The
    // region wins over the newer map of the server both times.
    for (const bool clear : {false, true}) {
        ASSERT_TRUE(m_list.Reload(clear));
        EXPECT_TRUE(fs::exists(region));
        EXPECT_EQ(m_list.GetRegions().size(), 1u);
        EXPECT_EQ(GetMaps(), m_sample + "1* ");
    }
}

TEST_F(ListInstalledMaps, AnOldRegionBesideANewOneCostsNoTiles) {
    AddRegion("b.cmap", {.mapVersion = 2});
    ASSERT_TRUE(m_list.Reload(true));
    const std::string fetched = std::to_string(m_sampleId) + "_2_7.dat1";
    AddTilesFile(fetched);
    // Its name comes before b.cmap, so it may well be met first. Even then the tiles fetched for
    // version 2 must not be thrown away for the sake of version 1.
    AddRegion("a.cmap", {.mapVersion = 1});
    ASSERT_TRUE(m_list.Reload(true));
    EXPECT_EQ(GetMaps(), m_sample + "2* ");
    EXPECT_TRUE(HasTilesFile(fetched));
    EXPECT_FALSE(fs::exists(m_folder / "maps/a.cmap"));
}

TEST_F(ListInstalledMaps, AnotherCardWithTheSameRegionIsPreparedToo) {
    AddRegion("a.cmap", {});
    ASSERT_TRUE(m_list.Reload(true));
    fs::remove_all(m_folder / "tiles");
    fs::create_directory(m_folder / "tiles");
    m_owner.reopened = 0;
    // The region is the same as the one in memory, but the tiles folder is new. Comparing regions
    // is not enough: the map's file has to be written again and the tile store reopened.
    ASSERT_TRUE(m_list.Reload(false));
    EXPECT_EQ(GetMaps(), m_sample + "1* ");
    EXPECT_TRUE(HasTilesFile(std::to_string(m_sampleId) + "_1.map"));
    EXPECT_EQ(m_owner.reopened, 1);
}

TEST_F(ListInstalledMaps, AnotherCardWithADamagedListIsPreparedToo) {
    AddRegion("a.cmap", {});
    ASSERT_TRUE(m_list.Reload(true));
    WriteFile(m_folder / "tiles/MapsListBackup.txt", "damaged");
    // A damaged list clears the stored tiles, so the map's file has to be there again after that,
    // although the region has not changed.
    ASSERT_TRUE(m_list.Reload(false));
    EXPECT_TRUE(HasTilesFile(std::to_string(m_sampleId) + "_1.map"));
}

TEST_F(ListInstalledMaps, ARegionWithoutRoomForItsMapDoesNotKeepTheEngineOffline) {
    AddRegion("a.cmap", {});
    ASSERT_TRUE(m_list.Reload(true));
    fs::remove_all(m_folder / "tiles");
    // A plain file in place of the folder makes every attempt to write into it fail, as on a card
    // without room.
    WriteFile(m_folder / "tiles", "no folder");
    m_owner.isOnline = true;
    ASSERT_TRUE(m_list.Reload(false));
    // A region whose map can't be stored is not taken up, and so the engine has no reason to go
    // offline.
    EXPECT_TRUE(m_list.GetRegions().empty());
    EXPECT_TRUE(m_owner.isOnline);
    fs::remove(m_folder / "tiles");
    fs::create_directory(m_folder / "tiles");
    // The same file is tried again and succeeds now, so the earlier failure must not have been
    // remembered against it.
    ASSERT_TRUE(m_list.Reload(false));
    EXPECT_EQ(m_list.GetRegions().size(), 1u);
    EXPECT_FALSE(m_owner.isOnline) << "until the server has told what goes with it";
}

TEST_F(ListInstalledMaps, RefusesDamagedRegions) {
    const std::string whole = MakeRegionFile(OpenedMap::GetSampleMap());
    // Flips the lowest bit of one byte and leaves the length as it is.
    const auto change = [&](size_t at) {
        std::string bytes = whole;
        bytes[at] = static_cast<char>(bytes[at] ^ 1);
        return bytes;
    };
    const struct {
        const char* what;
        std::string bytes;
        // Files that are empty, cut short or damaged in the header are deleted. The others are
        // refused too but stay on the card.
        bool stays;
    } cases[] = {
        {"empty", "", false},
        {"cut", whole.substr(0, whole.size() - 1), false},
        {"header", change(10), false},
        {"no region file", change(0), true},
        {"descriptor", change(70), true},
        {"enciphered", MakeRegionFile(OpenedMap::GetSampleMap(), {.enciphered = true}), true},
        {"old format", MakeRegionFile(OpenedMap::GetSampleMap(), {.format = 3}), true},
        {"format of a newer engine", MakeRegionFile(OpenedMap::GetSampleMap(), {.format = 6}), true},
    };
    for (const auto& [what, bytes, stays] : cases) {
        SCOPED_TRACE(what);
        WriteFile(m_folder / "maps/a.cmap", bytes);
        // A file just written may still be arriving and is left alone, as the next test shows. An
        // hour's age makes the damage final.
        fs::last_write_time(m_folder / "maps/a.cmap", fs::file_time_type::clock::now() - std::chrono::hours(1));
        EXPECT_TRUE(m_list.Reload(true));
        EXPECT_TRUE(m_list.GetRegions().empty());
        EXPECT_EQ(fs::exists(m_folder / "maps/a.cmap"), stays);
    }
}

TEST_F(ListInstalledMaps, ARegionMayStillBeOnItsWayToTheCard) {
    const std::string whole = MakeRegionFile(OpenedMap::GetSampleMap());
    // The file is fresh each time, so even an empty or half written one is kept, and the region is
    // taken up as soon as it is whole.
    for (const size_t arrived : {size_t{0}, whole.size() / 2, whole.size()}) {
        WriteFile(m_folder / "maps/a.cmap", whole.substr(0, arrived));
        ASSERT_TRUE(m_list.Reload(false));
        EXPECT_TRUE(fs::exists(m_folder / "maps/a.cmap"));
        EXPECT_EQ(m_list.GetRegions().size(), arrived == whole.size() ? 1u : 0u);
    }
}

TEST_F(ListInstalledMaps, FindsKeyedRecords) {
    // Two regions with the same content, so that each key occurs twice, once for each region.
    AddRegion("a.cmap", {});
    AddRegion("b.cmap", {});
    ASSERT_TRUE(m_list.Reload(true));
    z48std::vector<TKeyedRecord> records;
    TKeyedRecordCursor cursor;
    ASSERT_TRUE(m_list.LoadKeyedRecords(records, m_sampleId));
    const auto& headers = OpenedMap::GetSampleMap().composedHeaders;
    ASSERT_FALSE(headers.empty());
    for (const auto& [tile, header] : headers) {
        const TKeyedRecord* record = cursor.Find(records, tile.GetWord());
        ASSERT_TRUE(record);
        EXPECT_EQ(record->region, 0u);
        EXPECT_EQ(record->values[2], header.info);
        record = cursor.FindNext();
        ASSERT_TRUE(record);
        EXPECT_EQ(record->region, 1u);
        // There is no third record. The cursor stays on the second one after this, so the step
        // back leads to region 0.
        EXPECT_FALSE(cursor.FindNext());
        EXPECT_EQ(cursor.StepBack()->region, 0u);
    }
    // A key that no tile has gives null and not the nearest record.
    EXPECT_FALSE(cursor.Find(records, 12345));
}

}  // namespace
