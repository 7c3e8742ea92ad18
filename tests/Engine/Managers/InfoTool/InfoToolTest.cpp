#include <gmock/gmock.h>

#include "Engine/ApiImpl/Route/RouteInstructionImpl.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Managers/InfoTool/InfoToolMgr.h"
#include "Engine/Managers/Scene/SceneView.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TappedMap.h"
#include "tests/support/TestClock.h"

using namespace z48Api;
using namespace z48ApiImpl;
using testing::ElementsAre;

namespace {

struct TLook {
    int32_t angle, heading;
};
constexpr TappedMap::TPlace kNearGarage{1690, 1740};
constexpr TLook kLooks[] = {{0, 0}, {0, 130}, {40, 250}};

std::u16string GetName(const CLandmarkList& landmarks, int32_t index = 0) {
    return landmarks.Get(index) ? landmarks.Get(index)->GetName().GetData() : u"nothing";
}

std::u16string GetField(const ILandmark& landmark, int32_t field) {
    return landmark.GetAddressInfo().GetField(field).GetData();
}

CInfoToolMgr& GetTool(TappedMap& map) {
    return *static_cast<CMapService*>(map.service)->GetView().infoTool;
}

}  // namespace

TEST(InfoTool, ATapSelectsWhatLiesUnderItInEveryView) {
    constexpr TappedMap::TPlace kPin{1640, 1790};
    TappedMap map;
    map.AddPin(kPin, u"Home");
    for (const auto& [angle, heading] : kLooks) {
        SCOPED_TRACE(heading);
        map.Look(kNearGarage, angle, heading);
        const vec2i garage = map.GetPixelOf(TappedMap::kGarage);
        const CLandmarkList selection = map.Tap(garage + vec2i(4, -4));
        ASSERT_EQ(GetName(selection), u"Tankstelle A24");
        EXPECT_EQ(selection.Get(0)->GetStoreId(), StoreId::kMapPois);
        const vec2i place = static_cast<const CLandmarkImpl*>(selection.Get(0))->GetMapPosition();
        EXPECT_TRUE(GetTool(map).IsInSelectionBox(place));
        EXPECT_FALSE(GetTool(map).IsInSelectionBox(place + vec2i(1, 0)));
        EXPECT_EQ(std::u16string(selection.Get(0)->GetDescription().GetData()), u"Petrol station");
        TRect box;
        EXPECT_GT(map->GetCursorSelectionRect(box), 10);
        EXPECT_TRUE(map.Shows(TappedMap::kGarage.ToCoordinates(), {box.x + box.width / 2, box.y + box.height / 2}, 3));

        EXPECT_EQ(GetName(map.Tap(map.GetPixelOf(kPin) - vec2i(0, 12))), u"Home");

        map.Look(TappedMap::kLake, angle, heading);
        map.listener.Take();
        EXPECT_EQ(GetName(map.Tap(map.GetCentre())), u"nothing");
        EXPECT_EQ(map.listener.Take(), "selection; ") << "once, when it becomes empty";
        EXPECT_FALSE(GetTool(map).IsInSelectionBox(place));
    }
}

TEST(InfoTool, WhatIsNotShownOrMovesIsNotSelected) {
    TappedMap map;
    map.Look(kNearGarage);
    ASSERT_EQ(GetName(map.Tap(map.GetPixelOf(TappedMap::kGarage))), u"Tankstelle A24");
    map->StartPanning(false);
    EXPECT_EQ(GetName(map.Tap(map.GetCentre())), u"nothing");
    map->StopPanning();
    map.GetPreferences().GetCategoryFilter().RemoveStore(StoreId::kMapPois);
    EXPECT_NE(GetName(map.Tap(map.GetPixelOf(TappedMap::kGarage))), u"Tankstelle A24");

    map.Look(TappedMap::kGarage, 10);
    EXPECT_EQ(GetName(map.Tap({240, 1})), u"nothing") << "in the sky";
}

TEST(InfoTool, HousesStandOnTheSideThatWasTapped) {
    TappedMap map;
    map.GetPreferences().GetCategoryFilter().RemoveStore(StoreId::kMapPois);
    map.Look({230, 20}, 0, 0, 90);
    const CLandmarkList north = map.Tap(map.GetPixelOf({230, 15})), south = map.Tap(map.GetPixelOf({230, -8}));
    ASSERT_EQ(north.GetCount() * south.GetCount(), 1);
    const std::u16string number = GetField(*north.Get(0), IAddressInfo::HouseNumber);
    EXPECT_EQ(GetName(north), u"<" + number + u"> Marktgasse");
    EXPECT_EQ(GetField(*north.Get(0), IAddressInfo::CountryCode), u"CHE");
    EXPECT_NE(number.back() % 2, GetField(*south.Get(0), IAddressInfo::HouseNumber).back() % 2);
    const auto getRow = [&](const CLandmarkList& list) {
        return map.GetPixel(list.Get(0)->GetQualifiedCoordinates().GetCoordinates()).y;
    };
    EXPECT_LT(getRow(north) + 5, getRow(south));
}

// The form for drawing may run back to front.
TEST(InfoTool, ANameThatIsStoredTwiceIsToldAsItIsRead) {
    SampleRegion town = GetSampleRegion();
    town.hasDrawnNames = true;
    TestPhone phone;
    ASSERT_TRUE(InstallRegion(phone / "", town));
    ASSERT_EQ(phone.Start(), KNoError);
    TappedMap map(phone);
    map.GetPreferences().GetCategoryFilter().RemoveStore(StoreId::kMapPois);
    map.Look({230, 20}, 0, 0, 90);
    const CLandmarkList house = map.Tap(map.GetPixelOf({230, 15}));
    ASSERT_EQ(house.GetCount(), 1);
    EXPECT_EQ(GetField(*house.Get(0), IAddressInfo::Street), u"Marktgasse");
    EXPECT_EQ(GetField(*house.Get(0), IAddressInfo::City), u"Wallern");
    EXPECT_EQ(GetName(house), u"<" + GetField(*house.Get(0), IAddressInfo::HouseNumber) + u"> Marktgasse");
}

TEST(InfoTool, ARouteIsSelectedWhileItIsShown) {
    TappedMap map;
    TestRouting routing(map.phone);
    ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), KNoError);
    map.GetPreferences().GetRoutesObject()->Add(routing.GetRoute());
    const auto countRoutes = [&] {
        IRouteList* routes = nullptr;
        EXPECT_EQ(map->CreateCursorRouteList(routes), KNoError);
        const int32_t count = routes->GetCount();
        routes->Release();
        return count;
    };
    const auto findInstruction = [&] {
        IRouteInstruction* instruction = nullptr;
        const EApiResult code = map->GetCursorRouteInstruction(instruction, routing.GetRoute());
        instruction->Release();
        return code;
    };
    for (const auto& [angle, heading] : kLooks) {
        map.Look(TappedMap::kLake, angle, heading);
        map.Tap(map.GetCentre());
        EXPECT_EQ(countRoutes(), 0);
        EXPECT_EQ(findInstruction(), KNotFound);
        map.Look(TestRouting::kStation, angle, heading);
        map.Tap(map.GetPixelOf(TestRouting::kStation));
        EXPECT_EQ(countRoutes(), 1);
        EXPECT_EQ(findInstruction(), KNoError);
    }
    map.GetPreferences().GetRoutesObject()->Clear();
    routing.routes.Clear();
    EXPECT_EQ(countRoutes(), 0);
}

TEST(InfoTool, TheSelectionOutlastsItsStoreAndItsMap) {
    TappedMap map;
    map.AddPin(TappedMap::kLake, u"Buoy");
    map.Look(TappedMap::kLake);
    const vec2i pin = map.GetCentre() - vec2i(0, 12);
    CLandmarkList selection = map.Tap(pin, true);
    map->HighlightLandmark(selection.Get(0));
    map->SetMarkedLandmarks(selection, true);
    ASSERT_EQ(map.GetStores().DeleteLandmarkStore(map.pinStore), KNoError);
    map->GetCursorLandmarks(selection);
    EXPECT_EQ(GetName(selection), u"Buoy");
    EXPECT_EQ(GetName(map.Tap(pin)), u"nothing");
    map.Settle();

    map.Look(kNearGarage);
    selection = map.Tap(map.GetPixelOf(TappedMap::kGarage), true);
    map->HighlightLandmark(selection.Get(0));
    static_cast<CMapService*>(map.service)->DropCurrentMap();
    TRect box;
    map->GetCursorSelectionRect(box);
    EXPECT_NE(GetName(map.Tap(map.GetPixelOf(TappedMap::kGarage))), u"Tankstelle A24");
    map.Settle();
    map->DetachRenderingArea();
    EXPECT_EQ(map->GetCursorLandmarks(selection), KNotAttached);
    EXPECT_EQ(map->GetCursorSelectionRect(box), -1);
    EXPECT_FALSE(map->IsLandmarkHighlighted());
}

TEST(InfoTool, TheSelectedSymbolBeatsAndComesBack) {
    TappedMap map;
    map.Look(kNearGarage);
    const std::vector<uint32_t> before = map.surface.Read();
    map.Tap(map.GetPixelOf(TappedMap::kGarage), true);
    map.Tick(10);
    EXPECT_GT(map.CountChangedPixels(before), 100);
    map.Tick(15);
    EXPECT_FALSE(GetTool(map).IsPulsing());
    EXPECT_LT(map.CountChangedPixels(before), 10);
}

TEST(InfoTool, WhatIsNoLongerSelectedDoesNotBeat) {
    TappedMap map;
    map.Look(kNearGarage);
    map.Tap(map.GetPixelOf(TappedMap::kGarage));
    map->StartPanning(false);
    map.Tick(5);
    const std::vector<uint32_t> before = map.surface.Read();
    ASSERT_EQ(GetName(map.Tap({20, 20}, true)), u"nothing");
    map.Tick(10);
    EXPECT_LT(map.CountChangedPixels(before), 10);
}

TEST(InfoTool, MarksAreDrawnUntilTheyAreCleared) {
    TappedMap map;
    map.Look(TappedMap::kLake);
    const std::vector<uint32_t> before = map.surface.Read();
    CLandmarkImpl place;
    place.GetQualifiedCoordinates().GetCoordinates().Assign(TappedMap::kLake.ToCoordinates());
    place.SetIcon(IconImpl(CLandmarkImpl::kDefaultIcon));
    const auto countMarked = [&](int32_t store) {
        place.SetStoreId(store);
        CLandmarkList marks;
        marks.Add(place);
        map->SetMarkedLandmarks(marks, false);
        map.Settle();
        return map.CountChangedPixels(before);
    };
    EXPECT_EQ(countMarked(-1), 0) << "of no store";
    EXPECT_GT(countMarked(StoreId::kMapPois), 100);
    map->ClearMarkedLandmarks();
    map.Settle();
    EXPECT_EQ(map.CountChangedPixels(before), 0);
}

TEST(InfoTool, ThePulseFollowsItsCurve) {
    TestClock clock;
    CSelectionPulse pulse;
    pulse.Start(800);
    int32_t now = 0;
    for (const auto& [time, percent] : {std::pair{0, 100}, {88, 86}, {176, 60}, {624, 60}, {712, 86}, {800, 100}}) {
        clock.AdvanceMs(time - std::exchange(now, time));
        EXPECT_EQ(pulse.GetScale(), percent) << time;
    }
    EXPECT_FALSE(pulse.IsRunning());
}

TEST(InfoTool, TheBalloonTellsOfThePlaceAndKeepsOffWhatMatters) {
    TappedMap map;
    const TRect lowerHalf[] = {{0, 200, 480, 200}};
    map.GetPreferences().SetNoLabelsRectangles(lowerHalf);
    map.Look(TappedMap::kLake);
    const std::vector<uint32_t> before = map.surface.Read();
    CLandmarkImpl place;
    place.GetQualifiedCoordinates().GetCoordinates().Assign(TappedMap::kLake.ToCoordinates());
    place.SetName(CStringImpl(u"Buoy"));
    for (const auto& [field, text] :
         {std::pair{8, u"X"}, {9, u"X"}, {11, u"Y"}, {6, u"12"}, {1, u"b"}, {5, u"High St"}, {7, u"1000"}}) {
        place.GetAddressInfo().SetField(z48PWTextRef(text), field);
    }
    for (const auto& [type, value, label] :
         {std::tuple{0, u"a", u""}, {0, u"b", u""}, {3, u"d", u""}, {1, u"c", u"Fax:"}}) {
        place.GetContactInfo().Add(type, value, label);
    }
    map->HighlightLandmark(&place);
    map.Settle();

    const CLandmarkMarks& marks = GetTool(map).GetMarks();
    std::vector<std::u16string> lines;
    for (const z48PWString& line : marks.GetBalloonLines()) lines.emplace_back(line.View());
    EXPECT_THAT(lines, ElementsAre(u"Buoy", u"X", u"Y", u"<12, b> High St (1000)", u"a", u"Fax: c"));
    const recti box = marks.GetBalloonRect();
    EXPECT_TRUE(recti(5, 5, 475, 200).Contains(box));
    EXPECT_FALSE(box.Intersects(recti(map.GetCentre(), 20, 20)));
    EXPECT_GT(map.CountChangedPixels(before), box.GetArea() * 9 / 10);

    place.SetName(CStringImpl(std::u16string(500, u'W').c_str()));
    map->HighlightLandmark(&place);
    map.Settle();
    EXPECT_LE(marks.GetBalloonRect().GetWidth(), 470);

    map->ClearHighlightedLandmark();
    map.Settle();
    EXPECT_EQ(map.CountChangedPixels(before), 0);
}

TEST(InfoTool, APositionIsNamedAfterItsRoadOrItsCountry) {
    TappedMap map;
    const auto getPlace = [&](const ICoordinates& position, int32_t field) {
        ILandmarkList* places = nullptr;
        EXPECT_EQ(map->GetPlacesAt(places, position), KNoError);
        const std::u16string text = places->GetCount() == 1 ? GetField(*places->Get(0), field) : u"nothing";
        places->Release();
        return text;
    };
    EXPECT_EQ(getPlace(TestRouting::kLindenstrasse.ToCoordinates(), IAddressInfo::Street), u"Lindenstrasse");
    EXPECT_EQ(getPlace(CCoordinatesImpl(), IAddressInfo::CountryCode), u"nothing");
    EXPECT_EQ(getPlace(CCoordinatesImpl(48.85, 2.35), IAddressInfo::CountryCode), u"FRA");
    EXPECT_EQ(getPlace(CCoordinatesImpl(30, -40), IAddressInfo::CountryCode), u"nothing");
}
