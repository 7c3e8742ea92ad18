#include "Engine/ApiImpl/Values/PositionImpl.h"

#include <functional>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"
#include "tests/support/StreamForm.h"
#include "tests/support/TestClock.h"

using namespace z48ApiImpl;
using Z48::TAdvancedLocation;

namespace {

TAdvancedLocation MakeLocation(int32_t satellitesUsed = 1) {
    TAdvancedLocation location;
    location.latitude = 48;
    location.longitude = 11;
    location.altitude = 500;
    location.isValid = true;
    location.hasSpeed = true;
    location.speed = 10;
    location.fixTime = z48PTime(TestClock::kStart);
    location.horizontalAccuracy = 5;
    location.satellitesUsed = satellitesUsed;
    location.satellites[0] = {.signal = 5, .elevation = 45, .azimuth = 90};
    location.satellites[1].signal = 150;
    location.satellites[2].signal = 250;
    return location;
}

CPositionImpl MakePosition(int32_t satellitesUsed = 1) {
    CPositionImpl position;
    position.SetFromLocation(MakeLocation(satellitesUsed), 0);
    return position;
}

}  // namespace

TEST(ApiPosition, TakesAFix) {
    CPositionImpl position = MakePosition();
    EXPECT_TRUE(position.IsValid());
    EXPECT_EQ(position.GetMethod(), z48Api::IPosition::EMethod::Satellite);
    EXPECT_EQ(position.GetSpeed(), 10);
    EXPECT_FALSE(position.HasCourse());
    EXPECT_EQ(position.GetQualifiedCoordinates().GetCoordinates(), CCoordinatesImpl(48, 11, 500));
    EXPECT_FALSE(position.GetQualifiedCoordinates().HasVerticalAccuracy());
    EXPECT_EQ(position.GetFixTime().GetYear(), 2024);

    const auto& satellites = position.GetSatellites();
    ASSERT_EQ(satellites.GetCount(), 2);
    EXPECT_EQ(satellites.Get(0)->GetSatelliteId(), 1);
    EXPECT_TRUE(satellites.Get(0)->GetInUse());
    EXPECT_EQ(satellites.Get(0)->GetSignalStrength(), 5);
    EXPECT_EQ(satellites.Get(0)->GetAzimuth(), 90);
    EXPECT_EQ(satellites.Get(0)->GetElevation(), 45);
    EXPECT_EQ(satellites.Get(1)->GetSatelliteId(), 2);
    EXPECT_FALSE(satellites.Get(1)->GetInUse());
    EXPECT_EQ(satellites.Get(1)->GetSignalStrength(), 50);

    TAdvancedLocation location = MakeLocation(0);
    location.kind = TAdvancedLocation::EKind::NetworkWifi;
    position.SetFromLocation(location, 1);
    EXPECT_EQ(position.GetMethod(), z48Api::IPosition::EMethod::NetworkWifi);
    EXPECT_EQ(satellites.GetCount(), 0);
}

TEST(ApiPosition, IsEqualUntilSomethingChanges) {
    const CPositionImpl position = MakePosition();
    const struct {
        const char* change;
        std::function<void(CPositionImpl&)> apply;
        bool isEqual = false;
    } cases[] = {
        {"nothing", [](CPositionImpl&) {}, true},
        {"a millionth", [](CPositionImpl& p) { p.coordinates.GetCoordinates().SetLatitude(48.0000005); }, true},
        {"place", [](CPositionImpl& p) { p.coordinates.GetCoordinates().SetLatitude(48.001); }},
        {"no place", [](CPositionImpl& p) { p.coordinates.GetCoordinates().Reset(); }, true},
        {"accuracy", [](CPositionImpl& p) { p.coordinates.SetVerticalAccuracy(3); }},
        {"signal", [](CPositionImpl& p) { p.satellites.Get(1)->Assign(*p.satellites.Get(0)); }},
        {"satellites", [](CPositionImpl& p) { p.satellites.Remove(0); }},
        {"time", [](CPositionImpl& p) { p.satelliteTime.SetTimeMs(1); }},
        {"status", [](CPositionImpl& p) { p.status = 2; }},
        {"street", [](CPositionImpl& p) { p.address.SetField(u"Main Street", CAddressInfoImpl::Street); }},
        {"message", [](CPositionImpl& p) { p.address.SetField(u"Ice", CAddressInfoImpl::FreeText); }, true},
    };
    for (const auto& c : cases) {
        CPositionImpl other = position;
        c.apply(other);
        EXPECT_EQ(position.IsEqual(other), c.isEqual) << c.change;
        EXPECT_EQ(other.IsEqual(position), c.isEqual) << c.change;
    }
}

TEST(TravelStatistics, AddUp) {
    CTravelStatisticsImpl statistics;
    CPositionImpl position = MakePosition();
    const auto drive = [&](int64_t ms, double speed) {
        position.fixTime.SetTimeMs(position.fixTime.GetTimeMs() + ms);
        position.speed = speed;
        statistics.Update(position);
    };
    drive(0, 99);  // where it begins
    drive(2000, 10);
    EXPECT_EQ(statistics.GetDistance(), 20);
    EXPECT_EQ(statistics.GetTravelTime(), 2);
    EXPECT_EQ(statistics.GetAverageSpeed(), 10);
    EXPECT_EQ(statistics.GetMaximumSpeed(), 10);

    const auto copy = FromStreamForm<CTravelStatisticsImpl>(StreamFormOf(statistics));
    EXPECT_EQ(copy.GetDistance(), 20);
    EXPECT_EQ(copy.GetTravelTime(), 2);
    EXPECT_EQ(StreamFormOf(statistics).size(), 24u);

    // A walk counts too. The same moment adds nothing, however many frames show it, and one before it takes nothing
    // away.
    for (int i = 0; i < 10; ++i) drive(500, 1);
    for (int i = 0; i < 3000; ++i) drive(0, 1);
    drive(-5000, 1);
    EXPECT_NEAR(statistics.GetDistance(), 25, 0.001);
    EXPECT_EQ(statistics.GetTravelTime(), 7);

    statistics.Reset();
    drive(1000, 5);
    EXPECT_EQ(statistics.GetDistance(), 0);
}

TEST(SatelliteInfo, StreamForm) {
    CSatelliteInfoImpl satellite;
    satellite.Assign(*MakePosition().GetSatellites().Get(0));
    const TBytes form = {1, 90, 0, 0, 0, 45, 0, 0, 0, 5, 0, 0, 0, 1, 0, 0, 0};
    EXPECT_EQ(StreamFormOf(satellite), form);
    EXPECT_TRUE(FromStreamForm<CSatelliteInfoImpl>(form).inUse);
}
