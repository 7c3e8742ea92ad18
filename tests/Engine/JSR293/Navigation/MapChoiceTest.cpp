/*
 * Checks which map is chosen for a single place and for a whole trip. Two route nets are laid side
 * by side and installed as region files, while a country lookup draws its border 2000 units too
 * far east, so that in the strip between, the area of a map and the country of a place disagree.
 * The tables then put places at distances from the true border and compare the ids chosen. At the
 * end a map of both countries is offered, which changes the answers for trips across.
 */
#include "Engine/JSR293/Navigation/MapChoice.h"

#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestLandmarks.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/InstalledMap.h"
#include "tests/support/map/RouteNet.h"

namespace {

using MapChoice = PlatformTest;

TEST_F(MapChoice, APlaceNearABorderBelongsToTheMapThatHoldsIt) {
    constexpr uint8_t kWestland = 207, kEastland = 71;
    constexpr int32_t kPen = 2000, kFar = 100000;  // the world's border lies so far to the east of the real one
    RouteNet west, east;
    east.mapId = west.mapId + 1;
    east.country = kEastland;
    east.area.Offset(west.area.GetWidth(), 0);
    for (SampleDistrict& district : east.districts) district.centre.x += west.area.GetWidth();
    for (RouteNet* net : {&west, &east}) net->Add({{100, 100}, {200, 100}});
    InstalledMap maps({MakeRegionFile(SampleMap(west)), MakeRegionFile(SampleMap(east), {.id = 2, .zoneId = 1})});
    ASSERT_EQ(maps.GetList().GetCount(), 2);
    const vec2i border(east.area.minX, east.area.GetCenter().y);
    // A place 100 east of the border is answered as Westland although the eastern map holds it.
    // From 2000 on it is Eastland, and past the eastern edge there is no country, told as -1.
    maps.SetCountries([&](const vec2i& place) {
        return place.x < border.x + kPen ? kWestland : place.x < east.area.maxX ? int32_t{kEastland} : -1;
    });

    const struct {
        const char* what;
        int32_t eastward;
        std::optional<uint32_t> map;
    } cases[] = {
        {"in the west", -100, west.mapId},
        {"in the east, where the world has the west", 100, east.mapId},
        {"in the east, with the west around it", kPen + 100, east.mapId},
        {"off the eastern coast", east.area.GetWidth() + 3000, east.mapId},
        {"in the ocean", east.area.GetWidth() + 2 * kFar, std::nullopt},
    };
    for (const auto& each : cases) {
        // kFar bounds how far off a map a place may lie: 3000 past the eastern edge still counts
        // as the east, 200000 past it has no map.
        EXPECT_EQ(CMapChoice::GetMapIdAtPosition(maps.GetList(), border + vec2i(each.eastward, 0), kFar), each.map)
            << each.what;
    }

    // A route lies on one map, of which the device may have a part.
    const auto choose = [&](const std::vector<int32_t>& eastward, const std::optional<vec2i>& vehicle = {},
                            bool isOnline = false) {
        z48ApiImpl::CLandmarkList waypoints;
        for (const int32_t way : eastward) {
            const vec2i place = border + vec2i(way, 0);
            EXPECT_EQ(waypoints.Add(MakePlace(u"", place.y / 1e5, place.x / 1e5)), z48Api::KNoError);
        }
        return CMapChoice::ChooseMapForWaypoints(maps.GetList(), waypoints, vehicle, isOnline);
    };
    const struct {
        const char* what;
        std::vector<int32_t> eastward;
        // Offline a trip needs one map for all its places. Online, one across the border takes the
        // map of its first place, so {100, -100, 200} gives the east.
        std::optional<uint32_t> map, online;
    } trips[] = {
        {"within the east", {100, kPen + 100}, east.mapId, east.mapId},
        {"to the eastern coast", {100, east.area.GetWidth() + 3000}, east.mapId, east.mapId},
        {"across the border", {-100, 100}, std::nullopt, west.mapId},
        {"there and back", {100, -100, 200}, std::nullopt, east.mapId},
        {"to the ocean", {100, east.area.GetWidth() + 3 * kFar}, std::nullopt, std::nullopt},
    };
    for (const auto& each : trips) {
        EXPECT_EQ(choose(each.eastward), each.map) << each.what;
        EXPECT_EQ(choose(each.eastward, {}, true), each.online) << each.what;
    }
    for (const bool isOnline : {false, true}) {
        EXPECT_EQ(choose({100}, border + vec2i(-100, 0), isOnline), std::nullopt) << "nor does one from the vehicle";
    }
    // A vehicle 300000 past the coast lies in no map and leaves the choice to the waypoints.
    EXPECT_EQ(choose({100}, border + vec2i(east.area.GetWidth() + 3 * kFar, 0)), east.mapId) << "which is at sea";

    constexpr uint32_t kBoth = 99;
    maps.OfferMap(kBoth, {kWestland, kEastland});
    EXPECT_EQ(choose({-100, 100}), kBoth);
    EXPECT_EQ(choose({100}, border + vec2i(-100, 0)), kBoth);
    EXPECT_EQ(choose({100, kPen + 100}), east.mapId) << "the device has it";
}

}  // namespace
