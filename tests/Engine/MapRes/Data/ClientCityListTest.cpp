/*
 * Fills a list of cities from the administrative data of map tiles and searches it by the
 * beginning of a name. The list keeps its cities in a file on the phone, which CloseAndSync brings
 * to the card and Open can fetch back from there. The tests use two temporary folders as phone and
 * card and look at both the answers and the files, also when memory or space runs out.
 */
#include "Engine/MapRes/Data/ClientCityList.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "Platform/Core/System.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/OpenedMap.h"

namespace {

class ClientCityList : public PlatformTest {
protected:
    void SetUp() override {
        const auto toText = [](const std::string& path) { return z48PWString(z48PATextRef(path)); };
        z48Platform::GetSystem()->SetAppResBasePaths(toText(m_phone.Path() + "/"), toText(m_card.Path() + "/"));
        ASSERT_TRUE(m_cities.Open(m_files.region.mapId, true));
    }

    void AddAll(CClientCityList& cities) {
        for (const auto& [id, tile] : m_files.tiles) {
            // Cities are taken from the tiles one level above the finest, and the others are
            // passed over.
            if (id.GetLevel() + 1 != SampleMap::kFinestLevel) continue;
            EXPECT_TRUE(cities.ParseTileAdministrativeData(m_map.GetHeader(id)));
        }
    }
    // "Bern[CH], Biel[CH]"
    static std::u16string Find(CClientCityList& cities, const char16_t* text,
                               uint32_t country = CClientCityList::kAnyCountry) {
        EXPECT_TRUE(cities.SetFilter(text, country));
        std::u16string found;
        for (int32_t i = 0; i < cities.GetCount(); ++i) found += (i ? u", " : u"") + std::u16string(cities.GetName(i));
        return found;
    }

    // Members go in reverse order, so the list is gone before the map it refers to and before the
    // folders with its file.
    const TempFolder m_phone, m_card;
    const std::string m_file = "/Data/Temporary/Tiles/41207_cities.db";
    OpenedMap m_map;
    const SampleMap& m_files = m_map.files;
    CClientCityList m_cities{m_map.database};
};

TEST_F(ClientCityList, FindsTheCitiesOfTheTiles) {
    // No tile has been parsed yet.
    EXPECT_EQ(Find(m_cities, u"Wal"), u"");
    AddAll(m_cities);
    EXPECT_EQ(Find(m_cities, u"wal"), u"Wallern[CH]");
    EXPECT_EQ(Find(m_cities, u"allern"), u"");
    EXPECT_EQ(Find(m_cities, u"  "), u"");
    EXPECT_EQ(Find(m_cities, u"Wallern", 207), u"Wallern[CH]");
    EXPECT_EQ(Find(m_cities, u"Wallern", 82), u"");
    EXPECT_EQ(Find(m_cities, u"Vallorne"), u"");  // for those who read French

    // The last search found nothing, so the filter is set again before the envelope is asked for.
    Find(m_cities, u"Wallern");
    constexpr int32_t kTown = 2;
    recti tiles;
    for (const auto& [id, tile] : m_files.tiles) {
        if (id.GetLevel() + 1 == SampleMap::kFinestLevel && tile.districtPlaces.contains(kTown)) {
            // The envelope expected is the union of the tiles in which the town has a district.
            tiles.Union(m_files.GetTileRect(id));
        }
    }
    ASSERT_TRUE(m_cities.GetEnvelope(0));
    EXPECT_EQ(*m_cities.GetEnvelope(0), tiles);
    EXPECT_FALSE(m_cities.GetEnvelope(1));
    EXPECT_FALSE(m_cities.GetName(-1));

    m_map.userLanguage = TLanguageCode::FromString("fra");
    // The French name is found now, and the line below shows that the local one still is.
    EXPECT_EQ(Find(m_cities, u"Vall"), u"Vallorne[CH]");
    EXPECT_EQ(Find(m_cities, u"Wallern"), u"Wallern[CH]");
    EXPECT_EQ(Find(m_cities, u"villars-le-lac"), u"Villars-le-Lac[CH]");  // longer than a key
    // It begins like Villars-le-Lac, so comparing a shortened key is not enough and the whole name
    // has to be looked at.
    EXPECT_EQ(Find(m_cities, u"villars-le-mont"), u"");
}

TEST_F(ClientCityList, LearnsFromTilesThatArrive) {
    // The other map has a list for the same map id and so the same file, which this one has to let
    // go first.
    m_cities.Close();
    OpenedMap map;
    const TTileId tile(14, 13, 5);
    // x is in the lower half of the first number and y in the upper one, followed by the level:
    // tile (14, 13, 5).
    const std::string place = ByteWriter().Write<uint32_t>(14 | 13 << 16).Write<uint8_t>(5).bytes;
    z48PByteCursor from(place.data(), place.size());
    TTileId announced;
    ASSERT_TRUE(map.database.ReadResponseTileId(from, announced));
    const std::string bytes = m_files.GetTileBytes(tile);
    const std::span data(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
    ASSERT_TRUE(map.database.AddTileData_Offbrd(tile, data, true, false));
    EXPECT_EQ(Find(map.database.GetCities(), u"Wall"), u"Wallern[CH]");
}

TEST_F(ClientCityList, KeepsItsFileOnTheCard) {
    AddAll(m_cities);
    m_cities.Close();
    EXPECT_FALSE(std::filesystem::exists(m_card.Path() + m_file));
    // Close has left the card alone. The copy is made here, even though the list is closed
    // already.
    m_cities.CloseAndSync();
    const std::string file = ReadFile(m_card.Path() + m_file);
    EXPECT_EQ(Find(m_cities, u"See"), u"Seewil[CH]");  // opens again

    // What the tiles tell once more changes nothing.
    AddAll(m_cities);
    m_cities.CloseAndSync();
    EXPECT_EQ(ReadFile(m_card.Path() + m_file), file);

    // The phone's copy is gone, and later the one on the card is damaged.
    WriteFile(m_phone.Path() + m_file, "");
    ASSERT_TRUE(m_cities.Open(m_files.region.mapId, true));
    EXPECT_EQ(Find(m_cities, u"See"), u"Seewil[CH]");
    m_cities.CloseAndSync();
    // A damaged file is no reason for Open to fail. The list just starts empty.
    WriteFile(m_card.Path() + m_file, std::string(100, 'x'));
    ASSERT_TRUE(m_cities.Open(m_files.region.mapId, false));
    EXPECT_EQ(Find(m_cities, u"See"), u"");
}

TEST_F(ClientCityList, IsNotLostForWantOfMemory) {
    AddAll(m_cities);
    const TTileHeader tile = m_map.GetHeader({14, 13, 5});
    bool isRefused = true;
    // Each round refuses a later request, until the parse gets through without any refusal. The
    // tile is in the list already and must not drop out when parsing it again fails halfway.
    for (int64_t granted = 0; isRefused; ++granted) {
        isRefused = RefuseOne(granted, [&] { m_cities.ParseTileAdministrativeData(tile); });
        ASSERT_EQ(Find(m_cities, u"See"), u"Seewil[CH]") << granted;
    }
}

TEST_F(ClientCityList, SurvivesAFullCard) {
    AddAll(m_cities);
    z48PSystem::OverrideFreeSpace(50000);
    for (const auto& [id, tile] : m_files.tiles) {
        if (id.GetLevel() + 1 == SampleMap::kFinestLevel) m_cities.ParseTileAdministrativeData(m_map.GetHeader(id));
    }
    // Now there is less room than before, and whether these tiles are taken is left open. What was
    // there must remain.
    z48PSystem::OverrideFreeSpace(100);
    m_cities.ParseTileAdministrativeData(m_map.GetHeader({14, 13, 5}));
    // The override is static and would outlast this test if it were not taken back.
    z48PSystem::OverrideFreeSpace(-1);
    EXPECT_EQ(Find(m_cities, u"Wallern"), u"Wallern[CH]");
}

}  // namespace
