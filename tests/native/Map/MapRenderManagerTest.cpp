#include "native/Map/MapRenderManager.h"

#include <gmock/gmock.h>

#include "Engine/Api/MapLayers.h"
#include "Engine/Api/MapPreferences.h"
#include "Engine/Api/MapPreferences2.h"
#include "Platform/Time/Time.h"
#include "native/ApiValues.h"
#include "native/Positions/PositionManager.h"
#include "tests/support/native/JavaPhone.h"

using namespace z48Api;
using testing::StartsWith;

namespace {

class MapRenderManagerTest : public JavaPhone {
protected:
    static MapRenderManager& GetView() { return GetEngine()->GetMapRenderManager(); }
    static IMapService& GetMap() { return GetEngine()->GetMapService(); }
    static IMapPreferences2& GetLook() { return *GetMap().GetExtension<IMapPreferences2>(); }
};

}  // namespace

TEST_F(MapRenderManagerTest, TheNavigationViewShowsTheVehicleLowerDown) {
    ShowMap(120, 200);
    EXPECT_EQ(GetLook().GetCenterScreenPoint(), TScreenPoint(60, 100));
    GetView().SetMapViewMode(false);
    ShowMap(120, 200);
    EXPECT_EQ(GetLook().GetCenterScreenPoint(), TScreenPoint(60, 150));
    EXPECT_EQ(GetMap().GetPositionIconMode(), 4);
}

TEST_F(MapRenderManagerTest, TheVehicleSlidesWhileTheMapTilts) {
    ShowMap(120, 200);
    IProgressListener& listener =
        *GetView().getMapControlProgressListener(MapRenderManager::TProgressListenerType::Perspective);
    for (const auto& [is3D, y] : {std::pair{true, 110}, {false, 140}}) {
        GetEngine()->GetSettings().is3D = is3D;
        listener.NotifyProgress(20);
        EXPECT_EQ(GetLook().GetCenterScreenPoint(), TScreenPoint(60, y));
    }
}

TEST_F(MapRenderManagerTest, TheIconGoesByTheSpeedUnlessTheMapWasTurned) {
    using enum MapRenderManager::TGPSIconMode;
    const struct {
        MapRenderManager::TGPSIconMode before;
        bool hasSpeed;
        double speed;
        MapRenderManager::TGPSIconMode after;
    } kCases[] = {
        {MapMoving, true, 0, MapStanding},
        {MapStanding, true, 1, MapMoving},
        {NavigationMoving, false, 9, NavigationStanding},
        {NavigationStanding, true, 9, NavigationMoving},
        {Turned, true, 9, Turned},
    };
    for (const auto& [before, hasSpeed, speed, after] : kCases) {
        GetView().SetGPSIconMode(before);
        GetView().SetGPSIconBySpeed(hasSpeed, speed);
        EXPECT_EQ(GetView().GetGPSIconMode(), after);
    }
}

TEST_F(MapRenderManagerTest, JumpsToAPositionThatIsFarAway) {
    TMapSettings& settings = GetEngine()->GetSettings();
    settings = {.latitude = 46.86, .longitude = 7.2, .detailLevel = 78};
    ShowMap(120, 200);
    EXPECT_EQ(TakeCalls(u"sendMapControlNotify"), "[]") << "it does not follow yet";
    GetView().StartFollowingPosition(true);
    EXPECT_TRUE(GetMap().IsFollowingPosition());
    EXPECT_THAT(TakeCalls(u"sendMapControlNotify"), StartsWith("[[16, 78, "));
}

TEST_F(MapRenderManagerTest, AFlightHasArrivedWhenThePhoneIsTurned) {
    GetEngine()->GetSettings() = {.latitude = 46.86, .longitude = 7.2, .detailLevel = 78};
    ShowMap(120, 200);
    const auto place = ProduceCoordinates(46.9, 7.3);
    GetMap().CenterOnCoordinates(*place, 83, {60, 100}, IMapService::TAnimation::Far, nullptr);
    Tick(100);
    ASSERT_TRUE(GetMap().IsAnimating());
    ShowMap(200, 120);
    TScreenPoint point;
    EXPECT_EQ(GetMap().CoordinatesToScreen(point, *place), KNoError);
    EXPECT_NEAR(point.x, 100, 2);
    EXPECT_NEAR(point.y, 60, 2);
    EXPECT_EQ(GetMap().GetZoomLevel(), 83);
}

TEST_F(MapRenderManagerTest, AZoomReachesItsLevelAlsoWhenTheFreePartChangesMeanwhile) {
    GetEngine()->GetSettings() = {.latitude = 46.86, .longitude = 7.2, .detailLevel = 78};
    ShowMap(120, 200);
    const int64_t now = z48PTime::GetCurrentTime().GetMicroseconds() / z48PTime::kPerMillisecond;
    GetEngine()->GetPositionManager().SetGpsPosition(
        {.satelliteTime = now, .fixTime = now, .latitude = 46.86, .longitude = 7.2, .accuracy = 5});
    Tick(100);
    GetView().StartFollowingPosition(true);
    Tick(5000);
    GetMap().SetZoomLevel(86, true);
    Tick(100);
    ASSERT_TRUE(GetMap().IsAnimating());
    GetView().FollowAnew();
    Tick(5000);
    EXPECT_TRUE(GetMap().IsFollowingPosition());
    EXPECT_EQ(GetMap().GetZoomLevel(), 86);
}

TEST_F(MapRenderManagerTest, OnlyTheViewForNavigationFollowsByItself) {
    ShowMap(120, 200);
    const auto follows = [&](std::initializer_list<bool> modes) {
        for (const bool isMapView : modes) GetView().SetMapViewMode(isMapView);
        ShowMap(120, 200);
        return GetMap().IsFollowingPosition();
    };
    EXPECT_FALSE(follows({false, true}));
    EXPECT_TRUE(follows({false}));
    GetMap().StopFollowingPosition();
    EXPECT_FALSE(follows({}));
    EXPECT_TRUE(follows({true, false}));
}

TEST_F(MapRenderManagerTest, TheGlobeStaysAsItWasOnTheNextSurface) {
    for (const bool is3D : {false, true}) {
        GetEngine()->GetSettings() = {.is3D = is3D, .latitude = 30, .longitude = 7.2, .detailLevel = 0};
        ShowMap(120, 200);
        const auto before = ProduceCoordinates(), after = ProduceCoordinates();
        EXPECT_EQ(GetMap().ScreenToCoordinates(*before, {60, 100}), KNoError);
        for (int32_t i = 0; i < 3; ++i) ShowMap(120, 200);
        EXPECT_EQ(GetMap().ScreenToCoordinates(*after, {60, 100}), KNoError);
        EXPECT_NEAR(after->GetLatitude(), before->GetLatitude(), 1) << is3D;
        EXPECT_NEAR(after->GetLongitude(), before->GetLongitude(), 1) << is3D;
    }
}

TEST_F(MapRenderManagerTest, AutomaticZoomIsToldInJavasLevels) {
    ShowMap(120, 200);
    for (const auto& [detailLevel, calls] : {std::pair{80, "[[5]]"}, {79, "[[6]]"}, {20, "[]"}}) {
        GetMap().SetZoomLevel(detailLevel, false);
        GetView().AutomaticZoomLevelUpdate();
        EXPECT_EQ(TakeCalls(u"updateAutoZoomLevelChange"), calls);
    }
}

TEST_F(MapRenderManagerTest, TheTiltGoesBackToWhatTheSurfaceBeganWith) {
    ShowMap(120, 200);
    const int32_t before = GetView().GetPreferences().Get3DViewAngle();
    GetView().Set3DModeViewAngle(before + 10);
    EXPECT_EQ(GetView().GetPreferences().Get3DViewAngle(), before + 10);
    GetView().Set3DModeViewAngle(-1);
    EXPECT_EQ(GetView().GetPreferences().Get3DViewAngle(), before);
}

TEST_F(MapRenderManagerTest, ANewMapServiceIsReadyForTheNextSurface) {
    ShowMap(120, 200);
    ASSERT_TRUE(GetView().IsAttachedSurface());
    GetView().resetMapService();
    EXPECT_FALSE(GetView().IsAttachedSurface());
    ShowMap(120, 200);
    EXPECT_TRUE(GetView().IsAttachedSurface());
    EXPECT_EQ(GetLook().GetCenterScreenPoint(), TScreenPoint(60, 100));
}

TEST_F(MapRenderManagerTest, BuildingsComeBackWhenTheyAreSwitchedOnAgain) {
    const auto getLevel = [] {
        return GetView().GetPreferences().GetLayerManager().GetStillViewLevel(ILayerManager::eAreas, 12);
    };
    ShowMap(120, 200);
    EXPECT_EQ(getLevel(), -1);
    GetView().GetFilters().Set3DBuildingFilter(true);
    ShowMap(120, 200);
    EXPECT_GT(getLevel(), 0);
}
