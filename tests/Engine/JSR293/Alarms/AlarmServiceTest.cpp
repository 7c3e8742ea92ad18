/*
 * Runs the alarm service on a test map with a vehicle that the tests move by setting its place and
 * heading. Wait lets one second pass and returns what the listener has written down since it was
 * last asked, so a test reads as a row of moves and the words they cause. Tunnels, sunrise and
 * speed come from guidance, which the tests stand in for by calling the client's alarm services
 * directly. The listener can run an action within each call, to change or even release the service
 * that is just calling it.
 */
#include "Engine/JSR293/Alarms/AlarmService.h"

#include <functional>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/JSR293/JSRServer.h"
#include "sample/map/SampleCameras.h"
#include "sample/map/SampleRegion.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/Engine/TestVehicle.h"

using namespace z48Api;
using z48ApiImpl::CCoordinatesImpl;

namespace {

constexpr int32_t kCameras = 0x8000000 | kSampleCamerasId;

// Writes down what it hears: "Speed 50 km/h 120; ".
class AlarmListener : public IAlarmListener {
public:
    void LandmarkAlarmsUpdated(const ILandmarkAlarms& alarms) override {
        std::string names;
        z48ApiImpl::CLandmarkImpl landmark;
        // Goes on until an index gives an error. The distance loses its fraction, so 200.7 would
        // be written as 200.
        for (uint32_t i = 0; alarms.GetLandmark(landmark, i) == KNoError; ++i) {
            names += (i > 0 ? ", " : "") + std::string(z48PAString(landmark.GetName().Text()).c_str()) + ' ' +
                     std::to_string(static_cast<int32_t>(alarms.GetDistance(i)));
        }
        Add(names);
    }
    void BoundaryCrossed(const IList<IGeographicArea>& areas, const IPosition&) override {
        Add("border " + std::to_string(areas.GetCount()));
    }
    void MonitoringStateChanged(bool isOn) override { Add(isOn ? "on" : "off"); }
    void TunnelEntered() override { Add("tunnel"); }
    void TunnelLeft() override { Add("light"); }
    void Sunrise() override { Add("sunrise"); }
    void Sunset() override { Add("sunset"); }
    // Speeds are told in metres per second and written in km/h, so 30 / 3.6 comes out as "low 30".
    void LowSpeed(double speed) override { Add("low " + std::to_string(std::lround(speed * 3.6))); }
    void HighSpeed(double speed) override { Add("high " + std::to_string(std::lround(speed * 3.6))); }
    void NormalSpeed() override { Add("normal"); }

    // Empties the notes as well, so each check sees only what is new.
    std::string Take() { return std::exchange(m_told, ""); }
    std::function<void()> action = [] {};  // done with every call

private:
    // The text is noted before the action runs, so it is kept even when the action releases the
    // service.
    void Add(const std::string& text) {
        m_told += text + "; ";
        const std::function<void()> next = action;  // it may replace itself
        next();
    }

    std::string m_told;
};

// On the Ringstrasse, 200 metres south of the light at the Torgasse and heading for it.
class AlarmService : public testing::Test {
protected:
    AlarmService() {
        EXPECT_EQ(m_map.phone.GetEngine().Produce(m_service), KNoError);
        // The light is 200 metres away, within these 300, so a test starts with a camera to tell
        // of unless it removes the store.
        m_service->SetLookAheadDistance(300);
        m_service->GetCategoryFilter().AddStore(kCameras);
        m_service->SetListener(&m_listener);
    }
    ~AlarmService() override {
        // Tests that release the service within a call leave null here, so it isn't released
        // twice.
        if (m_service) m_service->Release();
    }

    // What is told in the next second.
    std::string Wait() {
        m_map.phone.Tick(1000);
        return m_listener.Take();
    }

    TestMap m_map;
    TestVehicle m_vehicle{GetTownPlace({550, -200})};
    AlarmListener m_listener;
    IAlarmService* m_service = nullptr;
};

}  // namespace

TEST_F(AlarmService, WarnsOfCamerasAhead) {
    EXPECT_EQ(Wait(), "Red light 200; ");
    m_vehicle.place = GetTownPlace({550, -100});
    EXPECT_EQ(Wait(), "Red light 100; ");
    // Turned round, the vehicle has the light behind it, and the alarm ends with an empty list.
    m_vehicle.degrees = 180;
    EXPECT_EQ(Wait(), "; ") << "that there is none any more is told once";
    EXPECT_EQ(Wait(), "");

    m_vehicle.degrees = 0;
    // The light is 100 metres ahead, beyond the 50. A negative distance is refused, while a huge
    // one is accepted and told without waiting for the next tick.
    m_service->SetLookAheadDistance(50);
    EXPECT_EQ(Wait(), "");
    EXPECT_EQ(m_service->SetLookAheadDistance(-1), KBadArgument);
    EXPECT_EQ(m_service->SetLookAheadDistance(1e300), KNoError);
    EXPECT_NE(m_listener.Take(), "") << "a change is followed at once";
}

TEST_F(AlarmService, SurvivesPlacesThatAreNone) {
    Wait();
    const double headings[] = {0, std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()};
    // Places are in 1e-5 degrees, so 18000001 is just past the longitude of 180 degrees and
    // 18000000, 9000000 is the very corner of the world. Each is tried with a plain heading, one
    // that is no number and an endless one.
    const std::optional<vec2i> places[] = {std::nullopt,       vec2i(INT32_MAX, INT32_MAX), vec2i(INT32_MIN, INT32_MIN),
                                           vec2i(18000001, 0), vec2i(18000000, 9000000),    vec2i(-17000000, -3000000)};
    for (const double heading : headings) {
        for (const auto& place : places) {
            m_vehicle.degrees = heading;
            m_vehicle.place = place;
            Wait();
        }
    }
    // Back at a real place the service must warn as before, so none of those may have left
    // anything behind.
    m_vehicle.degrees = 0;
    m_vehicle.place = GetTownPlace({550, -200});
    EXPECT_EQ(Wait(), "Red light 200; ");
}

TEST_F(AlarmService, WarnsOfPlacesOfTheMap) {
    constexpr int32_t kPois = 0x6000000, kPetrol = 256 + 2;
    m_service->GetCategoryFilter().RemoveStore(kCameras);
    m_service->GetCategoryFilter().Add(kPois, kPetrol);
    const std::string told = Wait();
    // Other petrol stations may be told as well, so only this name is looked for.
    EXPECT_NE(told.find("Tankstelle Ring"), told.npos) << told;
    m_vehicle.place = vec2i(0, 0);
    EXPECT_EQ(Wait(), "; ") << "no map is there";
}

TEST_F(AlarmService, WarnsOfSingleLandmarks) {
    m_service->GetCategoryFilter().RemoveStore(kCameras);
    z48ApiImpl::CLandmarkImpl landmark;
    landmark.SetName(z48ApiImpl::CStringImpl(u"Home"));
    const vec2i place = GetTownPlace({550, -50});
    landmark.SetQualifiedCoordinates(
        z48ApiImpl::CQualifiedCoordinatesImpl(CCoordinatesImpl(place.y / 1e5, place.x / 1e5)));
    landmark.SetStoreId(0x1000077);  // of a store that has been closed
    m_service->GetWatchedLandmarks().Add(landmark);
    m_service->GetWatchedLandmarks().Add(z48ApiImpl::CLandmarkImpl());  // nowhere
    // From 200 south to 50 south of the light are 150 metres. The landmark without coordinates is
    // passed over.
    EXPECT_EQ(Wait(), "Home 150; ");
}

TEST_F(AlarmService, TellsOfBorders) {
    m_service->GetCategoryFilter().RemoveStore(kCameras);
    const vec2i centre = GetTownPlace({550, 0});
    // With a radius of 100 the vehicle, 200 metres from the centre, starts outside. That is no
    // crossing, so the first wait tells nothing.
    const z48ApiImpl::CCircleGeographicArea circle(CCoordinatesImpl(centre.y / 1e5, centre.x / 1e5), 100);
    EXPECT_EQ(m_service->AddArea(circle), KNoError);
    EXPECT_EQ(m_service->AddArea(circle), KAlreadyExists);
    EXPECT_EQ(Wait(), "");
    m_vehicle.place = centre;
    EXPECT_EQ(Wait(), "border 1; ");
    EXPECT_EQ(Wait(), "");
    // Leaving counts as a crossing just as entering does; staying inside was silent.
    m_vehicle.place = GetTownPlace({550, 500});
    EXPECT_EQ(Wait(), "border 1; ");

    m_vehicle.place = centre;
    // The area is removed while its crossing is being told, and is gone when the call returns.
    m_listener.action = [&] { m_service->RemoveArea(circle); };
    EXPECT_EQ(Wait(), "border 1; ");
    EXPECT_EQ(m_service->RemoveArea(circle), KNotFound);
}

TEST_F(AlarmService, LetsItsListenerDoAnything) {
    // The vehicle stands still, yet the light is told again on the next wait, since the route mode
    // has changed meanwhile. The two actions after this one take away the listener and the service
    // itself in the middle of a call.
    m_listener.action = [this] { m_service->SetRouteMode(!m_service->GetRouteMode()); };
    EXPECT_EQ(Wait(), "Red light 200; ");
    m_listener.action = [this] { m_service->SetListener(nullptr); };
    EXPECT_EQ(Wait(), "Red light 200; ");
    EXPECT_EQ(Wait(), "");
    m_service->SetListener(&m_listener);
    // m_service becomes null before the release, so the destructor leaves it alone.
    m_listener.action = [this] { std::exchange(m_service, nullptr)->Release(); };
    EXPECT_EQ(Wait(), "Red light 200; ");
    EXPECT_EQ(Wait(), "");
}

TEST_F(AlarmService, HearsWhatGuidanceNotices) {
    m_service->GetCategoryFilter().RemoveStore(kCameras);
    CAlarmServices& all = z48GetJSRServer()->GetClient().GetAlarmServices();
    all.NotifyTunnelEntered();
    all.NotifyTunnelLeft();
    all.NotifySunrise();
    all.NotifySunset();
    // Monitoring was off already, so this says nothing, and of the two that follow only the first
    // is a change.
    all.NotifyMonitoringState(false);
    all.NotifyMonitoringState(true);
    all.NotifyMonitoringState(true);
    EXPECT_EQ(m_listener.Take(), "tunnel; light; sunrise; sunset; on; ");
    // The look-ahead of all services together is that of the only one here, 300 from the fixture.
    EXPECT_EQ(all.GetLookAhead(), 300);

    // The rows follow on from each other, as the service remembers whether it last told of a high
    // or low speed. What is told is the limit that was passed, not the speed. 119 is still high
    // after 121 at the same limit, and only 117 is normal again; under a new limit of 100, 99 is
    // normal at once. From low to high there is no "normal" in between, and without a limit or a
    // real speed nothing is told.
    const struct {
        double speed;
        std::optional<int32_t> limit;
        const char* told;
    } cases[] = {
        {120, 120, ""},
        {121, 120, "high 120; "},
        // Whoever keeps to the limit from now on is a little faster at times, as the receiver has it.
        {119, 120, "high 120; "},
        {117, 120, "normal; "},
        {120, 120, ""},
        {200, std::nullopt, ""},
        {20, 50, "low 30; "},
        {51, 50, "high 50; "},
        {51, 80, "normal; "},
        {81, 80, "high 80; "},
        {99, 100, "normal; "},
        {std::nan(""), std::nullopt, ""},
    };
    // From here on 20 km/h is below the least speed, while without it no row could give "low".
    m_service->SetMinSpeed(30 / 3.6);
    for (const auto& [speed, limit, told] : cases) {
        all.CheckSpeedAlarms(speed, limit);
        EXPECT_EQ(m_listener.Take(), told) << speed;
    }
    EXPECT_LT(m_service->GetMaxSpeed(), 0) << "the limit of the road counts";
    m_service->SetMaxSpeed(80 / 3.6);
    EXPECT_EQ((std::pair{m_service->GetMinSpeed(), m_service->GetMaxSpeed()}), (std::pair{30 / 3.6, 80 / 3.6}));
    // The service's own maximum of 80 now counts, although the road allows 120.
    all.CheckSpeedAlarms(90, 120);
    EXPECT_EQ(m_listener.Take(), "high 80; ");
    // The first check tells and releases the service; the second finds none, so there is one entry
    // and not two.
    m_listener.action = [this] { std::exchange(m_service, nullptr)->Release(); };
    all.CheckSpeedAlarms(90, 120);
    all.CheckSpeedAlarms(90, 120);
    EXPECT_EQ(m_listener.Take(), "high 80; ");
}
