// Bringing places and areas into view on a running map.
#include <gtest/gtest.h>

#include "Engine/Api/MapPreferences2.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/JSR293/Map/MapService.h"
#include "tests/support/Engine/TestMap.h"

using namespace z48Api;
using namespace z48ApiImpl;
using TAnimation = IMapService::TAnimation;

namespace {

// Lies away from the centre of the map, so a place that merely lands in the middle does not pass.
constexpr vec2i kPixel(90, 170);

TEST(MapCentring, ChoosesTheLevel) {
    TestMap map;
    // The defaults are replaced by a range of 30 to 95, from which the expected 30 and 95 below
    // follow.
    map->GetExtension<IMapPreferences2>()->SetZoomRangeMin(30);
    map->GetExtension<IMapPreferences2>()->SetZoomRangeMax(95);
    const struct {
        const char* what;
        CCoordinatesImpl place;
        // A level from 0 to 104 is cut to the range, so 104 gives 95. With -1, -2 or 105 the map
        // chooses for itself: 15625 as the altitude gives 73, and 0.9 is too little to count as
        // one.
        int32_t given, reached;
    } cases[] = {
        {"as given", {46.87, 7.21}, 70, 70},
        {"below the range", {46.87, 7.21}, 0, 30},
        {"above the range", {46.87, 7.21}, 104, 95},
        {"by the altitude", {46.87, 7.21, 15625}, -1, 73},
        {"without an altitude", {46.87, 7.21, 0.9}, -1, 88},
        {"any on the map", {46.87, 7.21}, 105, 85},
        {"any at sea", {-40, -120}, -2, 41},
    };
    for (const auto& at : cases) {
        map->CenterOnCoordinates(at.place, at.given, kPixel, TAnimation::None, nullptr);
        EXPECT_EQ(map->GetZoomLevel(), at.reached) << at.what;
        EXPECT_TRUE(map.Shows(at.place, kPixel)) << at.what;
    }
}

TEST(MapCentring, IgnoresWhatIsNotOnEarth) {
    TestMap map;
    TestProgress progress;
    // No coordinates at all, a longitude just past 180, a latitude beyond the pole, and NAN, for
    // which every ordinary comparison with a limit is false.
    for (const CCoordinatesImpl& place : {CCoordinatesImpl(), {0, 180.000001}, {-90.1, 0}, {NAN, 7}}) {
        map->CenterOnCoordinates(place, 50, kPixel, TAnimation::Far, &progress);
        map->CenterOnArea(CRectangleGeographicArea(place, place), 50, kPixel, TAnimation::None, nullptr);
        map.Settle();
        EXPECT_TRUE(map.Shows(TestMap::GetTown(), map.GetCentre()));
    }
    // A refused place does not even report a start, so the listener is not left with a flight that
    // never ends.
    EXPECT_EQ(progress.Take(), "");
}

TEST(MapCentring, FliesThereAndTellsTheListener) {
    TestMap map;
    const CCoordinatesImpl place(46.9, 7.3);
    const double heading = 45, pitch = 60;
    TestProgress progress;
    map->CenterOnCoordinatesOriented(place, &heading, &pitch, 70, kPixel, TAnimation::Far, &progress);
    // The start is told within the call itself, before any frame has been drawn.
    EXPECT_EQ(progress.Take(), "start 1; ");
    map.Settle();
    EXPECT_TRUE(progress.Take().ends_with("; complete 0 -; "));
    EXPECT_EQ(map->GetZoomLevel(), 70);
    EXPECT_EQ(map->GetRotation(), 45);
    EXPECT_NEAR(map->GetPitch(), 60, 0.01);
    EXPECT_TRUE(map.Shows(place, kPixel));

    // Angles and level stay. The second flight takes the place of the first.
    TestProgress second;
    map->CenterOnCoordinates(CCoordinatesImpl(46.8, 7.1), -1, kPixel, TAnimation::Near, &progress);
    map->CenterOnCoordinates(TestMap::GetTown(), -1, kPixel, TAnimation::Near, &second);
    // The first listener is released as soon as the second flight begins, with -3 where a finished
    // flight has 0.
    EXPECT_EQ(progress.Take(), "start 1; complete -3 -; ");
    map.Settle();
    EXPECT_TRUE(second.Take().ends_with("; complete 0 -; "));
    EXPECT_EQ(map->GetZoomLevel(), 70);
    EXPECT_EQ(map->GetRotation(), 45);
    EXPECT_TRUE(map.Shows(TestMap::GetTown(), kPixel));

    // There is nowhere to go, and the listener must not wait for ever.
    map->CenterOnCoordinates(TestMap::GetTown(), -1, kPixel, TAnimation::Near, &progress);
    map.Settle();
    EXPECT_TRUE(progress.Take().ends_with("; complete 0 -; "));

    map->StopRendering();
    // While rendering is stopped no flight begins, and StopAnimation then has nothing to report
    // either.
    map->CenterOnCoordinates(place, 70, kPixel, TAnimation::Far, &progress);
    map->StopAnimation();
    EXPECT_EQ(progress.Take(), "");
}

TEST(MapCentring, TakesTheMapOfThePlaceAndKeepsItAtSea) {
    TestMap map;
    CMapService& service = static_cast<CMapService&>(*map.service);
    const uint32_t town = service.GetCurrentMapId();
    ASSERT_NE(town, 0u);
    map.Show(-40, -120, 70);
    // Where there is no map to change to, the current one is kept.
    EXPECT_EQ(service.GetCurrentMapId(), town);
    service.DropCurrentMap();
    // With the current map dropped, centring on an area around the town has to find it again.
    map->CenterOnArea(CCircleGeographicArea(TestMap::GetTown(), 500), -1, kPixel, TAnimation::None, nullptr);
    EXPECT_EQ(service.GetCurrentMapId(), town);
}

TEST(MapCentring, FitsAnAreaIntoAPartOfTheScreenNorthUp) {
    TestMap map;
    const CCoordinatesImpl northWest(46.87, 7.18), southEast(46.85, 7.22);
    const CRectangleGeographicArea area(northWest, southEast);
    constexpr TRect kPart = {40, 100, 200, 120};
    for (const TAnimation animation : {TAnimation::None, TAnimation::Far}) {
        for (const double pitch : {90, 60}) {
            SCOPED_TRACE(testing::Message() << static_cast<int32_t>(animation) << ", pitch " << pitch);
            map.ShowTown(50);
            map->SetPitch(pitch);
            // Turned on purpose, so that a rotation of 0 afterwards shows that fitting an area
            // puts north up.
            map->Rotate(map.GetCentre(), 100, 0);
            map->CenterOnAreaInRect(area, -1, kPart, animation, nullptr);
            map.Settle();
            EXPECT_EQ(map->GetRotation(), 0);
            const recti shown(map.GetPixel(northWest), map.GetPixel(southEast));
            // The part reaches from (40, 100) to (240, 220); one pixel more is allowed on each
            // side for rounding.
            EXPECT_TRUE(recti(39, 99, 241, 221).Contains(shown));
            // Seen from above, the area must nearly fill the height of 120, so a level that is too
            // far out fails. Tilting shortens the area, hence the lower limit of 50.
            EXPECT_GT(shown.GetHeight(), pitch == 90 ? 115 : 50);
        }
    }
    map->SetPitch(90);
    map->CenterOnArea(area, -1, map.GetCentre(), TAnimation::None, nullptr);
    // The area is about 1.37 times as wide as high (0.04 degrees times cos 46.86 is 0.027, against
    // 0.02), a little more than the 320 by 240 screen. The width therefore decides, and the
    // western edge meets x = 0.
    EXPECT_NEAR(map.GetPixel(northWest).x, 0, 3);
    map->CenterOnAreaInRect(area, 66, kPart, TAnimation::None, nullptr);
    EXPECT_EQ(map->GetZoomLevel(), 66);
    // A given level replaces the fitted one, but the area is still centred in the part: 40 + 200 /
    // 2 is 140 and 100 + 120 / 2 is 160.
    EXPECT_TRUE(map.Shows(TestMap::GetTown(), {140, 160}));
}

}  // namespace
