#include "native/Routing/NavigationAlarms.h"

#include "Engine/Api/CategoryFilter.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/JSR293/JSRServer.h"
#include "native/ApiValues.h"
#include "native/Landmarks/LandmarkManager.h"
#include "native/Map/MapRenderManager.h"
#include "native/Routing/RoutingManager.h"
#include "sample/map/SampleRegion.h"
#include "tests/support/Engine/TestVehicle.h"
#include "tests/support/native/JavaPhone.h"

namespace {

class AlarmsForJava : public JavaPhone {
protected:
    void SetUp() override {
        JavaPhone::SetUp();
        ShowMap(320, 240);
        const vec2i place = GetTownPlace({});
        GetEngine()->GetMapService().CenterOnCoordinates(*ProduceCoordinates(place.y / 1e5, place.x / 1e5), 90,
                                                         {160, 120}, {}, nullptr);
        Tick(100);
    }
    std::string WaitForPlaces() {
        Tick(1000);
        return TakeCalls(u"updateNavigationLandmark") + TakeCalls(u"updateNavigationLandmarkZero");
    }
};

}  // namespace

TEST_F(AlarmsForJava, TellOfPlacesAhead) {
    TestVehicle vehicle(GetTownPlace({550, -150}));
    EXPECT_EQ(WaitForPlaces(), "[][]") << "who only looks at the map is not warned";
    GetEngine()->GetRoutingManager().SetDriversView(true);
    NavigationAlarms& alarms = GetEngine()->GetRoutingManager().GetAlarms();
    EXPECT_EQ(WaitForPlaces(), "[[[0], [23], [Red light], [150.0], [-1]]][]");

    // While its start looks for a way, nothing lies on it.
    alarms.SetRouteMissing(true);
    EXPECT_EQ(WaitForPlaces(), "[][[]]");
    alarms.SetRouteMissing(false);
    alarms.GetPreferences().monitorSafetyCamera = false;
    alarms.ApplyAlarmPreferences();
    TakeCalls(u"updateNavigationLandmark");  // of before
    EXPECT_EQ(WaitForPlaces(), "[][[]]");
    EXPECT_EQ(WaitForPlaces(), "[][]");
}

TEST_F(AlarmsForJava, TellOfTheSpeed) {
    CAlarmServices& services = z48GetJSRServer()->GetClient().GetAlarmServices();
    for (const double speed : {108, 50, 47}) services.CheckSpeedAlarms(speed, 50);
    EXPECT_EQ(TakeCalls(u"updateNavigationSpeedAlarm"), "[[1, 13.88888888888889], [1, 13.88888888888889], [0, 0.0]]");

    GetEngine()->GetRoutingManager().GetAlarms().GetPreferences().speedAlarm = false;
    services.CheckSpeedAlarms(108, 50);
    EXPECT_EQ(TakeCalls(u"updateNavigationSpeedAlarm"), "[]");
}

TEST_F(AlarmsForJava, KnowTheKindOfAPlace) {
    const LandmarkManager& landmarks = GetEngine()->GetLandmarkManager();
    const int32_t cameras = landmarks.GetSafetyCameraStoreIds().at(0);
    const int32_t pois = landmarks.GetMapPoiStoreId(), traffic = landmarks.GetTrafficStoreId();
    const struct {
        int32_t store, id, kind;
    } places[] = {
        {cameras, 1, NavigationAlarms::SafetyCamera},
        {traffic, 1, NavigationAlarms::Traffic},
        {pois, z48Api::MapPoi::kRestArea, NavigationAlarms::RestArea},
        {pois, z48Api::MapPoi::kTollStation, NavigationAlarms::TollStation},
        {pois, z48Api::MapPoi::kFuelStation, NavigationAlarms::KindCount},
        {landmarks.GetGreenPinStoreId(), 1, NavigationAlarms::KindCount},
    };
    for (const auto& [store, id, kind] : places) {
        z48ApiImpl::CLandmarkImpl place;
        place.SetStoreId(store);
        place.SetId(id);
        EXPECT_EQ(GetEngine()->GetRoutingManager().GetAlarms().GetLandmarkType(place), kind) << store << ' ' << id;
    }
}
