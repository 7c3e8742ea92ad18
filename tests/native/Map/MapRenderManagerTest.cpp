#include "native/Map/MapRenderManager.h"

#include <gmock/gmock.h>

#include "Engine/Api/MapLayers.h"
#include "Engine/Api/MapPreferences.h"
#include "Engine/Api/MapPreferences2.h"
#include "native/Positions/PositionManager.h"
#include "native/Util.h"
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
    EXPECT_THAT(TakeCalls(u"sendMapControlNotify"), StartsWith("[[16, 78, "));
    GetView().StartFollowingPosition(true);
    EXPECT_TRUE(GetMap().IsFollowingPosition());
    EXPECT_THAT(TakeCalls(u"sendMapControlNotify"), StartsWith("[[16, 78, "));
}

TEST_F(MapRenderManagerTest, TheNextSurfaceFollowsAsTheLastDidUnlessItIsToShowAnotherPlace) {
    const auto follows = [&] {
        ShowMap(120, 200);
        return GetMap().IsFollowingPosition();
    };
    GetEngine()->GetSettings() = {.latitude = 46.86, .longitude = 7.2, .detailLevel = 78};
    const int64_t now = Util::GetLocalTime();
    GetEngine()->GetPositionManager().SetGpsPosition(
        {.satelliteTime = now, .fixTime = now, .latitude = 46.8605, .longitude = 7.2, .accuracy = 5});
    EXPECT_FALSE(follows());
    Tick(100);
    GetView().StartFollowingPosition(true);
    EXPECT_TRUE(GetMap().IsAnimating());
    EXPECT_TRUE(follows()) << "the flight to the vehicle has ended";
    GetView().NameNextPlace();
    EXPECT_FALSE(follows());
    GetView().NameNextPlace();
    GetView().StartFollowingPosition(true);
    EXPECT_TRUE(follows()) << "it was asked for since";
    GetView().NameNextPlace();
    EXPECT_FALSE(follows());
    GetView().SetMapViewMode(false);
    EXPECT_TRUE(follows()) << "the view for navigation always does";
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
