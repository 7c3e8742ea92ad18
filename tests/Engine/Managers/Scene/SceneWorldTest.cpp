// The world map in the running engine.
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/PrintText.h"

namespace {

uint32_t GetMiddle(const TestMap& map) {
    return map.surface.GetPixel(map.GetCentre().x, map.GetCentre().y);
}

}  // namespace

TEST(SceneWorld, ShowsLandAndSeaFromEveryHeightByDayAndNight) {
    TestMap map(160, 120);
    // The rectangle spans 70 to 90 across and 50 to 70 down, around the middle of the map at 80,
    // 60, which keeps labels off the pixel that is compared.
    map.GetPreferences().SetNoLabelsRectangles(std::array{z48Api::TRect{70, 50, 20, 20}});
    std::set<uint32_t> colors;
    for (const bool night : {false, true}) {
        map.GetPreferences().SetNightMode(night);
        map.Show(-30, -110, 60);
        const uint32_t sea = GetMiddle(map);
        map.Show(-25, 135, 60);
        const uint32_t land = GetMiddle(map);
        colors.insert({sea, land});
        for (int32_t level = 28; level < 100; level += 10) {  // below the globe
            map.Show(-25, 135, level);
            EXPECT_EQ(GetMiddle(map), land) << level;
            map.Show(-30, -110, level);
            EXPECT_EQ(GetMiddle(map), sea) << level;
        }
    }
    // Four only if land and sea differ from each other and each also differs between day and
    // night, since equal colours would merge in the set.
    EXPECT_EQ(colors.size(), 4u);
}

TEST(SceneWorld, EachViewKeepsItsOwnPartOfTheWorld) {
    TestMap first(160, 120);
    TestMap second(first.phone, 160, 120, &first);
    first.Show(50, 10, 20);
    const std::vector<uint32_t> picture = first.surface.Read();
    // Moves the second view elsewhere between two drawings of one place by the first; if it
    // displaced what the first needs, the pictures could differ.
    second.Show(-25, 135, 40);
    first.Show(50, 10, 20);
    EXPECT_EQ(first.surface.Read(), picture);
    EXPECT_NE(second.surface.Read(), picture);
}

TEST(SceneWorld, WhatWasLookedAtWithoutTheCardIsThereWhenItIsBack) {
    TestMap map(160, 120);
    map.Show(-30, -110, 60);
    const uint32_t sea = GetMiddle(map);
    map.phone.GetEngine().SetSuspended(true);
    // With the folder renamed the world's data cannot be read from it, so the middle keeps the
    // colour of the sea although the map now looks at land.
    std::filesystem::rename(map.phone / "Data", map.phone / "Gone");
    map.Show(-25, 135, 60);
    map->RenderFrame();
    ASSERT_EQ(GetMiddle(map), sea);

    std::filesystem::rename(map.phone / "Gone", map.phone / "Data");
    map.phone.GetEngine().SetSuspended(false);
    // No place is shown again: settling alone must bring in what was missing.
    map.Settle();
    EXPECT_NE(GetMiddle(map), sea);
}

TEST(SceneWorld, TellsCountriesAndTheirMaps) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), z48Api::KNoError);
    // Longitude before latitude, in hundred-thousandths of a degree: 854000, 4738000 is 8.54 east,
    // 47.38 north.
    const vec2i zurich(854000, 4738000), munich(1158000, 4814000), atlantic(-3000000, 3000000);
    CWorldData& world = z48GetSceneMgr()->GetWorldMap().GetWorldData();
    z48PWString text;
    EXPECT_TRUE(world.GetCountryIso3At(munich, text, 0) && text.View() == u"DEU");
    EXPECT_TRUE(world.GetCountryNameAt(zurich, text) && text.View() == u"Switzerland");
    EXPECT_TRUE(world.GetCountryNameByIso3(u"fra", text) && text.View() == u"France");
    EXPECT_FALSE(world.GetCountryNameAt(atlantic, text) || world.GetCountryNameByIso3(u"XYZ", text));

    const CInstalledMapsList& maps = *z48GetSceneMgr()->GetMaps().GetList();
    EXPECT_EQ(maps.GetMapIndexAtPosition(zurich), 0);
    EXPECT_EQ(maps.GetMapIndexNearPosition(zurich, 0), 0);
    // Munich has a country in the world data but no installed map, hence -1 rather than an index.
    EXPECT_EQ(maps.GetMapIndexAtPosition(munich), -1);
}
