// What the application's pins and places offer beyond its natives.
#include <gmock/gmock.h>

#include <cmath>

#include "Engine/Api/Icon.h"
#include "Engine/Api/List.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "native/ApiValues.h"
#include "native/Landmarks/LandmarkManager.h"
#include "tests/support/native/JavaPhone.h"

namespace {

using namespace z48Api;

class Places : public JavaPhone {
protected:
    static LandmarkManager& GetLandmarks() { return GetEngine()->GetLandmarkManager(); }
    static int32_t AddPin(int32_t id, double latitude) {
        TIndicatorInfo info;
        info.id = id;
        info.latitude = latitude;
        info.longitude = 7.2;
        return GetLandmarks().GetIndicatorPins().addIndicatorPinFromLandmarkInfo(info);
    }
};

TEST_F(Places, APinIsFoundByItsNumberAndByItsExactPlace) {
    IndicatorPins& pins = GetLandmarks().GetIndicatorPins();
    const int32_t first = AddPin(70, 46.86);
    const int32_t second = AddPin(71, 46.87);
    ASSERT_TRUE(first >= 0 && second >= 0);
    EXPECT_EQ(pins.getLandmarkID(71), second);
    EXPECT_EQ(pins.getExternalID(first), 70);
    EXPECT_EQ(pins.getLandmarkIDByCoord(46.87, 7.2), second);
    EXPECT_EQ(pins.getLandmarkIDByCoord(std::nextafter(46.87, 47), 7.2), -1);
    ASSERT_TRUE(pins.removeIndicatorPinbyID(71));
    EXPECT_EQ(pins.getLandmarkID(71), -1);
}

TEST_F(Places, ASavedPlaceMovesAndKeepsItsIcon) {
    WendmarkPlaces& places = GetLandmarks().GetWendmarks();
    const int32_t id = places.addWendmark({.name = u"Inn", .latitude = 46.86, .longitude = 7.2});
    ASSERT_GE(id, 0);
    ILandmarkStoreManager& stores = *GetEngine()->GetServicesManager().GetLandmarkStoreManager();
    ILandmarkStore* const store = stores.GetLandmarkStore(GetLandmarks().GetWendmarkStoreId());
    const auto before = ProduceValue<ILandmark>(), after = ProduceValue<ILandmark>();
    ASSERT_EQ(store->GetLandmark(*before, id), KNoError);

    EXPECT_TRUE(places.setWendmark(id, {.name = u"New inn", .latitude = 46.87, .longitude = 7.21}));
    EXPECT_FALSE(places.setWendmark(id + 1, {.name = u"No inn"}));
    ASSERT_EQ(store->GetLandmark(*after, id), KNoError);
    EXPECT_EQ(ToUtf8(after->GetName()), "New inn");
    EXPECT_NEAR(after->GetQualifiedCoordinates().GetCoordinates().GetLatitude(), 46.87, 1e-5);
    EXPECT_EQ(after->GetIcon().GetId(), before->GetIcon().GetId());
    stores.ReleaseLandmarkStore(store);
}

TEST(WendmarkTable, ALandmarkMayStandForAnotherPlace) {
    WendmarkTable table;
    table.AddWendMarkTable({.landmarkId = 2, .wendmarkId = 20, .sourceId = 0});
    table.AddWendMarkTable({.landmarkId = 4, .wendmarkId = 40, .sourceId = 0});
    table.ModifyWendMarkTable({.landmarkId = 4, .wendmarkId = 50, .sourceId = 1});
    table.ModifyWendMarkTable({.landmarkId = 6, .wendmarkId = 60, .sourceId = 1});
    EXPECT_EQ(table.GetWendmarkTableCount(), 2);
    EXPECT_EQ(table.GetLandmarkID(50), 4);
    EXPECT_EQ(table.GetLandmarkID(40), -1);
    EXPECT_EQ(table.GetWendmarSourceID(4), 1);
}

}  // namespace
