#include "Engine/Gps/GpsSys.h"

#include <cmath>
#include <limits>
#include <string>

#include "Engine/Navigation/GPSLogGenerator.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestPositions.h"
#include "tests/support/TestVolume.h"
#include "tests/support/ZoneScope.h"

using namespace z48Api;
using Z48::TAdvancedLocation;
using z48ApiImpl::CPositionImpl;

namespace {

constexpr double kNone = std::numeric_limits<double>::quiet_NaN();
constexpr double kEndless = std::numeric_limits<double>::infinity();

// Writes down what it is told: "fix ".
class Guidance final : public IGpsGuidance {
public:
    const TAdvancedLocation* GetSimulatedLocation() const override { return simulated; }
    void GpsDataUpdated(const TAdvancedLocation& fix, bool) override {
        last = fix;
        heard += fix.isValid ? "fix " : "nothing ";
    }
    void ResetFromGps() override { heard += "reset "; }
    void ClearVehiclePosition() override { heard += "clear "; }
    void SetGpsSourceKind(int32_t) override {}

    std::string Heard() { return std::exchange(heard, {}); }

    const TAdvancedLocation* simulated = nullptr;
    TAdvancedLocation last;

private:
    std::string heard;
};

class Gps : public PlatformTest {
protected:
    Gps() {
        m_gps.SetGuidance(&m_guidance);
        m_gps.SetPositionSource(&m_source);
    }

    const TAdvancedLocation& Take(const CPositionImpl& position) {
        m_source.position = position;
        m_gps.ProcessFix(false, false);
        return m_guidance.last;
    }

    TestClock m_clock;
    Guidance m_guidance;
    TestPositionSource m_source;
    CGpsSys m_gps;
};

}  // namespace

TEST_F(Gps, KnowsHowGoodAFixIs) {
    using EDimension = TAdvancedLocation::EDimension;
    const struct {
        double accuracy;
        int32_t satellites;
        bool isValid;
        int32_t estimated;
        EDimension dimension;
    } cases[] = {{-1, 2, false, 2, EDimension::Two},  {-1, 3, true, 3, EDimension::Two},
                 {-1, 4, true, 4, EDimension::Three}, {25, 0, true, 7, EDimension::Three},
                 {10, 0, true, 9, EDimension::Three}, {500, 0, true, 3, EDimension::Two}};
    for (const auto& each : cases) {
        CPositionImpl position = MakePosition(46.86, 7.2, each.accuracy);
        position.satellitesUsed = each.satellites;
        const TAdvancedLocation& fix = Take(position);
        EXPECT_EQ(fix.isValid, each.isValid) << each.accuracy << ' ' << each.satellites;
        EXPECT_EQ(fix.satellitesUsed, each.estimated);
        EXPECT_EQ(fix.dimension, each.dimension);
    }
}

TEST_F(Gps, BringsEachNumberIntoItsRange) {
    CPositionImpl position = MakePosition(46.86, 7.2);
    position.hasCourse = position.hasSpeed = true;
    position.course = 400;
    position.speed = 300;
    EXPECT_EQ(Take(position).course, 360);
    EXPECT_EQ(Take(position).speed, 255);
    position.method = IPosition::EMethod::NetworkWifi;
    EXPECT_EQ(Take(position).kind, TAdvancedLocation::EKind::NetworkWifi);
    EXPECT_EQ(m_guidance.last.speed, 0);
    EXPECT_FALSE(m_guidance.last.hasSpeed || m_guidance.last.hasCourse);
}

TEST_F(Gps, NoSenselessNumberReachesGuidance) {
    const double numbers[] = {kNone, kEndless, -kEndless, 1e300, 91, -181, 0};
    for (const double first : numbers) {
        for (const double second : numbers) {
            CPositionImpl position = MakePosition(first, second, first);
            position.coordinates.GetCoordinates().SetAltitude(second);
            position.hasCourse = position.hasSpeed = true;
            position.course = first;
            position.speed = second;
            const TAdvancedLocation& fix = Take(position);
            for (const double number : {fix.latitude, fix.longitude, double{fix.altitude}, double{fix.course},
                                        double{fix.speed}, double{fix.horizontalAccuracy}}) {
                EXPECT_TRUE(std::isfinite(number)) << first << ' ' << second;
            }
            EXPECT_TRUE(!fix.isValid || (std::abs(fix.latitude) < 90.1 && std::abs(fix.longitude) < 180.1));
        }
    }
}

TEST_F(Gps, TellsThatThereIsNoFix) {
    m_gps.ProcessFix(false, false);
    m_source.status = IPositionSource::TStatus::OutOfService;
    m_gps.ProcessFix(false, false);
    m_gps.SetPositionSource(nullptr);
    m_gps.ProcessFix(false, false);
    EXPECT_EQ(m_guidance.Heard(), "fix reset nothing clear ");
}

TEST_F(Gps, ASourceMayGoWhileItIsAsked) {
    class Leaving : public TestPositionSource {
    public:
        explicit Leaving(CGpsSys& gps) : m_gps(gps) {}
        TStatus GetStatus() const override {
            if (leavesAtOnce) m_gps.SetPositionSource(nullptr);
            return TStatus::Available;
        }
        const IPosition& GetPosition() override {
            m_gps.SetPositionSource(nullptr);
            return position;
        }
        bool leavesAtOnce = false;

    private:
        CGpsSys& m_gps;
    } source(m_gps);
    for (const bool atOnce : {false, true}) {
        source.leavesAtOnce = atOnce;
        m_gps.SetPositionSource(&source);
        m_gps.ProcessFix(false, false);
        m_gps.ProcessFix(false, false);
        EXPECT_EQ(m_guidance.Heard(), atOnce ? "reset nothing clear " : "fix clear ");
    }
}

TEST_F(Gps, ASimulatedDriveTakesThePhonesPlace) {
    TAdvancedLocation simulated;
    simulated.latitude = 50;
    simulated.isValid = true;
    Take(MakePosition(46.86, 7.2, 25));
    m_guidance.simulated = &simulated;
    m_gps.ProcessFix(false, true);
    EXPECT_EQ(m_guidance.last.latitude, 50);
    EXPECT_EQ(m_guidance.last.horizontalAccuracy, 25);
    simulated.isValid = false;
    m_gps.ProcessFix(false, false);
    EXPECT_EQ(m_guidance.Heard(), "fix fix ");
}

TEST_F(Gps, PutsPlacesOnTheGridOfMapsOfChina) {
    const struct {
        double latitude, longitude, toLatitude, toLongitude;
    } places[] = {{39.9, 116.4, 39.901404, 116.406243},
                  {22.5, 114, 22.497131, 114.004992},
                  {43.8, 87.6, 43.801212, 87.602839},
                  {46.86, 7.2, 46.86, 7.2}};
    for (const auto& place : places) {
        m_source.position = MakePosition(place.latitude, place.longitude);
        m_gps.ProcessFix(false, true);
        const double latitude = m_guidance.last.latitude, longitude = m_guidance.last.longitude;
        EXPECT_NEAR(latitude, place.toLatitude, 3e-5);
        EXPECT_NEAR(longitude, place.toLongitude, 3e-5);
        m_clock.AdvanceMs(1000);
        m_gps.ProcessFix(false, true);
        EXPECT_EQ(m_guidance.last.latitude, latitude) << "a standing vehicle trembles";
    }
    CPositionImpl airborne = MakePosition(39.9, 116.4);
    airborne.coordinates.GetCoordinates().SetAltitude(6000);
    m_source.position = airborne;
    m_gps.ProcessFix(false, true);
    EXPECT_EQ(m_guidance.last.latitude, 39.9);
}

namespace {

// The storage card, with or without the file that asks for a log.
class TrackLog : public PlatformTest {
protected:
    // Drives for so many seconds and answers the name of the log, if there is one.
    void Drive(const std::string& card, int seconds) {
        const z48PWString folder((card + "/").c_str());
        z48Platform::GetSystem()->SetAppResBasePaths(folder, folder);
        Guidance guidance;
        TestPositionSource source;
        CGpsSys gps;
        gps.Create(nullptr);
        gps.StartTrackLog();
        gps.SetGuidance(&guidance);
        gps.SetPositionSource(&source);
        source.position = MakePosition(-33.5, 7.25, -1);
        source.position.satellitesUsed = 4;
        source.position.hasSpeed = source.position.hasCourse = true;
        source.position.speed = 10;
        source.position.course = 5;
        for (int i = 0; i < seconds; ++i) {
            m_clock.AdvanceMs(1000);
            source.position.satelliteTime.SetCurrentTime();
            gps.ProcessFix(false, false);
            gps.ProcessFix(false, false);
        }
        gps.SaveExtrapolatedFix(gps.GetLastLocation());
        gps.SaveNewFixDrawTime();
    }

    TestClock m_clock;
    const ZoneScope m_zone{"UTC0"};  // the log tells local time
};

}  // namespace

TEST_F(TrackLog, HasASentenceForEachFix) {
    TempFolder card;
    Drive(card.Path(), 1);
    WriteFile(card / "TrackGPS.txt", "");
    Drive(card.Path(), 1);
    const std::string log = ReadFile(card / "GpsLog_2024.03.05_07.08.10.txt");
    EXPECT_EQ(log,
              "$ZORVA48 GPS TRACK*57\r\n"
              "$TYPE New Satellite,070811.042================*24\r\n"
              "$GPGGA,070811.042,3330.0000,S,00715.0000,E,1,04,-1.0,0.0,M,,,,0000*33\r\n"
              "$GPRMC,070811.042,A,3330.0000,S,00715.0000,E,19.4,005.0,050324,,*2e\r\n"
              "$TYPE LOCATION PROCESSED - 070811.042,Lat 3330.0000,S,Long 00715.0000,E,Speed 10.0,*58\r\n"
              "$TYPE DRAWING OPERATION - 070811.042,*1b\r\n");
}

TEST_F(TrackLog, TellsTheCompass) {
    TempFolder card;
    const std::string path = card / "log.txt";
    {
        GPSLogGenerator log(z48PWString(path.c_str()));
        ASSERT_TRUE(log.Init() && log.AddCompass(z48PTime(m_clock.GetWall()), -12, 340, -5));
    }
    EXPECT_EQ(ReadFile(path), "$COMPASS,070809.042,-12,340,-5*4f\r\n");
}

TEST_F(TrackLog, DrivesOnWithAFullCard) {
    TestVolume card(256 * 1024);
    if (!card) GTEST_SKIP() << card.Reason();
    WriteFile(card / "TrackGPS.txt", "");
    card.Fill();
    Drive(card / "", 700);
    EXPECT_GT(m_log.Count("GPSLog"), 0u);
}
