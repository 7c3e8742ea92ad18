/*
 * Puts a scripted position source into a running engine and judges the vehicle by the pixels of
 * the surface, the zoom level, the rotation and the followed position. A test fills in the source,
 * mostly through DriveTo, then lets the map tick, so that the engine can take up the fix and draw.
 * The picture of the bare town serves as the baseline for counting changed pixels. Where behaviour
 * depends on elapsed time, the phone's clock is advanced instead of waiting. Sources and listeners
 * belong to the tests, so the service is stopped or the listener taken off before they go.
 */
#include "Engine/Managers/Position/VehicleOnMap.h"

#include "Engine/Api/Compass.h"
#include "Engine/Api/Landmark.h"
#include "Engine/Api/MapPreferences2.h"
#include "Engine/Api/MapPreferences3.h"
#include "Engine/Api/Path.h"
#include "Engine/Api/PositionStream.h"
#include "Platform/Core/Platform.h"
#include "sample/card/WorldMapWriter.h"
#include "sample/map/SampleRegion.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/TestPositions.h"

using namespace z48Api;

namespace {

constexpr double kLatitude = TestMap::kTownLatitude, kLongitude = TestMap::kTownLongitude;

class Listener : public IPositionListener {
public:
    void PositionInfoUpdated(const IPosition& position, IPositionSource::TStatus status) override {
        EXPECT_EQ(status, IPositionSource::TStatus::Available);
        longitude = position.GetQualifiedCoordinates().GetCoordinates().GetLongitude();
    }

    double longitude = 0;
};

// Keeps the listener that the engine registers, so that a test can send states and headings
// through it. The pointer is null until then, and again once it is unregistered.
class TestCompass : public ICompassSource {
public:
    void RegisterListener(ICompassListener* newListener) override { listener = newListener; }
    void UnregisterListener(ICompassListener*) override { listener = nullptr; }

    ICompassListener* listener = nullptr;
};

// MakePosition replaces the whole position, so course, speed and times have to be set after it,
// and a method that a test has set before is lost. Both times are the current ones, which makes
// the fix a fresh one.
void DriveTo(TestMap& map, TestPositionSource& source, double latitude, double longitude, double heading,
             double speed) {
    source.status = IPositionSource::TStatus::Available;
    source.position = MakePosition(latitude, longitude);
    source.position.hasCourse = source.position.hasSpeed = true;
    source.position.course = heading;
    source.position.speed = speed;
    source.position.fixTime.SetCurrentTime();
    source.position.satelliteTime.SetCurrentTime();
    map.Tick(30);
}

// The town with a phone in it, whose source goes before the engine does.
class Vehicle : public testing::Test {
protected:
    // The surface is read before the first fix, so town is the picture without a vehicle. The
    // source then reports no fix until a test drives.
    Vehicle() {
        EXPECT_EQ(map.phone.GetEngine().Produce(positions, &source), KNoError);
        town = map.surface.Read();
        source.status = IPositionSource::TStatus::NoFix;
        source.position.isValid = false;
    }
    // Runs before the members are destroyed, so the service stops while the source and the engine
    // still exist.
    ~Vehicle() override { positions->Stop(); }

    void Drive(double latitude, double longitude, double heading = 0, double speed = 10) {
        DriveTo(map, source, latitude, longitude, heading, speed);
    }
    IMapPreferences2& GetLook() { return *map->GetExtension<IMapPreferences2>(); }

    TestPositionSource source;
    TestMap map;
    IPositionService* positions = nullptr;
    std::vector<uint32_t> town;
};

}  // namespace

TEST_F(Vehicle, IsAnArrowOnTheMapAndANewsToListeners) {
    Listener listener;
    positions->AddPositionListener(&listener, 100);
    Drive(kLatitude, kLongitude);
    const std::vector<uint32_t> north = map.surface.Read();
    EXPECT_GT(map.CountChangedPixels(town), 200);
    Drive(kLatitude, kLongitude, 90);
    EXPECT_GT(map.CountChangedPixels(north), 200) << "the arrow doesn't turn";
    // By now the vehicle has gone on.
    EXPECT_NEAR(listener.longitude, kLongitude, 0.0003);
    EXPECT_NEAR(map->GetFollowedPosition().GetLongitude(), kLongitude, 0.0003);
    positions->RemovePositionListener(&listener);

    // Without the marker the surface must equal the bare town to the pixel, so nothing else of the
    // vehicle may stay behind.
    GetLook().SetPositionMarkerMode(0);
    map.Tick(5);
    EXPECT_EQ(map.CountChangedPixels(town), 0);
    EXPECT_EQ(GetLook().GetPositionMarkerMode(), 0);
    GetLook().SetPositionMarkerMode(1);
    // 20 by 20 makes 400 pixels: between 50 and 500 changed ones show that the marker is back and
    // has about this size.
    GetLook().SetPositionIconSize({20, 20});
    map.Tick(5);
    EXPECT_GT(map.CountChangedPixels(town), 50);
    EXPECT_LT(map.CountChangedPixels(town), 500);
}

// In cities satellites and networks alternate. An estimate is better than a network's position at first.
TEST_F(Vehicle, LooksRoughWhereANetworkHasPlacedIt) {
    constexpr int32_t kDriversView = 4, kPlainMap = 0, kForgottenMs = 11000;
    // Draws the vehicle with the plain map's icon, then with the driver's, and compares the two
    // surfaces pixel by pixel. A call takes 60 ticks and leaves the driver's view behind.
    const auto looksRough = [&] {
        map->SetPositionIconMode(kPlainMap);  // there it always does
        map.Tick(30);
        const std::vector<uint32_t> rough = map.surface.Read();
        map->SetPositionIconMode(kDriversView);
        map.Tick(30);
        return map.surface.Read() == rough;
    };
    // With a speed of 0 the vehicle stays put between the two pictures; a moving one would make
    // them differ by itself.
    Drive(kLatitude, kLongitude, 0, 0);
    EXPECT_FALSE(looksRough());
    source.position.method = IPosition::EMethod::NetworkWifi;
    map.Tick();
    EXPECT_FALSE(looksRough()) << "for a moment";
    map.phone.clock.AdvanceMs(kForgottenMs);
    map.Tick(30);
    EXPECT_TRUE(looksRough());
}

// One for each of eight states.
TEST_F(Vehicle, HasTheHostsIcons) {
    const IconImpl usual(93), other(97);
    std::array<const IIcon*, 8> icons;
    const auto draw = [&] {
        GetLook().SetPositionMarkerIcons(icons);
        map.Tick(5);
        return map.surface.Read();
    };
    // The circle is hidden and the vehicle stands still, so that a difference between two pictures
    // comes from the icons.
    GetLook().SetAccuracyCircleVisible(false);
    EXPECT_FALSE(GetLook().IsAccuracyCircleVisible());
    map.GetPreferences().Set3DViewAngle(40);
    Drive(kLatitude, kLongitude, 0, 0);
    constexpr int32_t kDriversView = 4, kStill = 0;
    // The bits of the state choose the look: 2 stands for the still mode, 4 for 3D. State 5 is
    // thus the driver's view in 3D, state 3 the still one without it. The lowest bit is set in all
    // four.
    for (const size_t state : {1, 3, 5, 7}) {
        map->SetPositionIconMode(state & 2 ? kStill : kDriversView);
        map.GetPreferences().Set3DMode(state & 4, false, nullptr);
        icons.fill(&usual);
        const std::vector<uint32_t> before = draw();
        for (size_t i = 0; i < icons.size(); ++i) {
            // One icon at a time differs from the usual one, and the picture may change for the
            // icon of the current state alone.
            icons.fill(&usual);
            icons[i] = &other;
            EXPECT_EQ(draw() != before, i == state) << i << " in state " << state;
        }
    }
}

TEST_F(Vehicle, IsFollowedWithTheMapTurnedAndAsHighAsItsSpeedAsks) {
    Drive(kLatitude, kLongitude, 90, 30);
    map->StartFollowingPosition(false, nullptr, -1);
    map.Tick(10);
    const vec2i cursor = GetLook().GetCenterScreenPoint();
    // The 0.001 degrees leave room for the way the vehicle is taken to go on after a fix. On the
    // screen it must stand within 2 pixels of the cursor.
    const auto expectFollowed = [&](double latitude, double longitude) {
        const ICoordinates& shown = map->GetFollowedPosition();
        EXPECT_NEAR(shown.GetLatitude(), latitude, 0.001);
        EXPECT_NEAR(shown.GetLongitude(), longitude, 0.001);
        EXPECT_TRUE(map.Shows(shown, cursor, 2));
    };
    for (int32_t i = 0; i < 5; ++i) {
        const double longitude = kLongitude + i * 0.0005;
        Drive(kLatitude, longitude, 90, 30);
        expectFollowed(kLatitude, longitude);
    }
    // The last fix was 0.002 degrees east of the town's middle, so this point lies another 0.002
    // ahead. With a course of 90 it must appear above the cursor, where y is smaller, and hardly
    // to the side.
    const vec2i ahead = map.GetPixel(z48ApiImpl::CCoordinatesImpl(kLatitude, kLongitude + 0.004));
    EXPECT_LT(ahead.y, cursor.y - 20) << "east is not at the top";
    EXPECT_NEAR(ahead.x, cursor.x, 12);

    const int32_t level = map->GetZoomLevel();
    // The user's level holds for the next fix. After 11 seconds the automatic zoom takes over
    // again, and the same speed must lead back to the same level.
    map->SetZoomLevel(level - 10, false);
    Drive(kLatitude, kLongitude + 0.0001, 90, 30);
    EXPECT_EQ(map->GetZoomLevel(), level - 10) << "the user wants it so";
    map.phone.clock.AdvanceMs(11000);
    Drive(kLatitude, kLongitude, 90, 30);
    EXPECT_EQ(map->GetZoomLevel(), level) << "the automatic zoom sleeps";

    // A continent away
    Drive(-30, 100, 90, 30);
    expectFollowed(-30, 100);
    map->StopFollowingPosition();
    const z48ApiImpl::CCoordinatesImpl left(-30, 100);
    // The map has to stay where it was left: the old place keeps its pixel although the vehicle
    // jumps home.
    const vec2i before = map.GetPixel(left);
    Drive(kLatitude, kLongitude);
    EXPECT_TRUE(map.Shows(left, before, 2));
}

// The world map tells borders coarsely: here half of the town is abroad, where no map is installed.
TEST(VehicleAtTheBorder, IsFollowedFromNearbyWhereTheMapHasRoads) {
    // Map units are 1e-5 degrees, so the border runs at 7.2 degrees east. The second land ends at
    // 2 * 720000 - 500000 = 940000, which makes it as wide as the first, 220000.
    constexpr int32_t kFar = 500000, kBorder = 720000;
    WorldMapWriter world;
    const uint32_t square = world.GetSquare(0, {kBorder, 4686000});
    const auto addLand = [&](uint8_t country, int32_t west, int32_t east) {
        const std::vector<vec2i> ring = {
            {west, 4600000}, {east, 4600000}, {east, 4700000}, {west, 4700000}, {west, 4600000}};
        world.AddArea(WorldMapWriter::Lands, 0, square, {.country = country, .points = ring});
    };
    const uint8_t home = GetSampleRegion().country;
    addLand(home, kFar, kBorder);
    addLand(home + 1, kBorder, 2 * kBorder - kFar);
    TestPhone phone;
    // Written before Start, so that the engine comes up with these borders.
    WriteFile(phone / "Data/Res/WWM.mmd", world.Pack());
    ASSERT_EQ(phone.Start(), KNoError);

    TestPositionSource source;
    TestMap map(phone);
    IPositionService* positions = nullptr;
    ASSERT_EQ(phone.GetEngine().Produce(positions, &source), KNoError);
    for (const double longitude : {kLongitude - 0.002, kLongitude + 0.002}) {
        DriveTo(map, source, kLatitude, longitude, 90, 10);
        // Following ends first, so that the second place, too, is approached from a new start.
        map->StopFollowingPosition();
        map->StartFollowingPosition(false, nullptr, -1);
        EXPECT_GE(map->GetZoomLevel(), TestMap::kTownLevel) << longitude;
    }
    // The source is declared after the phone and destroyed before it, so the service has to let go
    // of it here.
    positions->Stop();
}

TEST_F(Vehicle, DoesNotTurnAMapThatIsOnlyLookedAt) {
    constexpr int32_t kPlainMap = 0;
    map->SetPositionIconMode(kPlainMap);
    Drive(kLatitude, kLongitude, 90, 30);
    map->StartFollowingPosition(false, nullptr, -1);
    map->SetZoomLevel(map->GetZoomLevel() - 5, true);
    for (int32_t i = 0; i < 5; ++i) {
        Drive(kLatitude, kLongitude, 90, 30);
        EXPECT_EQ(map->GetRotation(), 0);
    }
}

TEST_F(Vehicle, TurnsTheMapAlsoOnASurfaceThatIsTurned) {
    map->StartFollowingPosition(false, nullptr, -1);
    // Both measurements drive the same stretch at the same course, so the difference comes from
    // the turned surface: a quarter adds 90 degrees.
    const auto getRotation = [&] {
        for (int32_t i = 0; i < 5; ++i) Drive(kLatitude, kLongitude + i * 0.0005, 90, 30);
        return map->GetRotation();
    };
    const int32_t upright = getRotation();
    map->SetSurfaceOrientation(IMapService::TSurfaceOrientation::Quarter);
    EXPECT_NEAR(getRotation(), upright + 90, 3);
}

TEST_F(Vehicle, InTheHandTurnsTheMapWithItsCompass) {
    constexpr int32_t kInTheHand = 3;
    TestCompass compass;
    ICompassService& service = *map.phone.GetEngine().GetCompassService();
    ASSERT_EQ(service.SetCompassSource(&compass), KNoError);
    compass.listener->OnState(TCompassState::Active);
    map->SetPositionIconMode(kInTheHand);
    map->StartFollowingPosition(false, nullptr, -1);
    // The compass points south while the course is east, so the top of the map tells which of the
    // two turns it.
    compass.listener->OnData({.heading = 180});
    for (int32_t i = 0; i < 10; ++i) Drive(kLatitude, kLongitude + i * 0.00004, 90, 3);
    const vec2i cursor = GetLook().GetCenterScreenPoint();
    const vec2i south = map.GetPixel(z48ApiImpl::CCoordinatesImpl(kLatitude - 0.002, kLongitude));
    EXPECT_LT(south.y, cursor.y - 20) << "south is not at the top";
    service.ResetCompassSource(&compass);
}

TEST_F(Vehicle, IsFollowedAsCloselyBesideASecondMap) {
    // Both maps share one phone and its positions. The smaller one beside it must not sway the
    // zoom of the first.
    TestMap beside(map.phone, 320, 240, &map);
    Drive(kLatitude, kLongitude, 90, 30);
    map->StartFollowingPosition(false, nullptr, -1);
    const int32_t level = map->GetZoomLevel();
    map.phone.clock.AdvanceMs(11000);  // the speed chooses the altitude again
    for (int32_t i = 0; i < 10; ++i) {
        Drive(kLatitude, kLongitude + i * 0.0002, 90, 30);
        EXPECT_NEAR(map->GetZoomLevel(), level, 2);
    }
}

// Whatever is drawn although it looks the same drains the battery, for as long as the phone lies there.
TEST_F(Vehicle, CostsNoFrameAsLongAsItLooksTheSame) {
    // Returns the frames of 100 ticks together with those counted since the last reset, and sets
    // the counter back to 0.
    const auto countFrames = [&] {
        map.Tick(100);
        return std::exchange(map.listener.frames, 0);
    };
    for (const bool follows : {false, true}) {
        SCOPED_TRACE(follows);
        if (follows) map->StartFollowingPosition(false, nullptr, -1);
        for (int32_t i = 0; i < 10; ++i) Drive(kLatitude, kLongitude + i * 0.0002, 90, 20);
        EXPECT_GT(countFrames(), 0);
        source.status = IPositionSource::TStatus::NoFix;
        source.position.isValid = false;
        map.Tick(500);  // at first the vehicle is taken to drive on
        map.listener.frames = 0;
        EXPECT_EQ(countFrames(), 0) << "without a position";

        Drive(kLatitude, kLongitude, 90, 0);
        map.Tick(500);
        map.listener.frames = 0;
        EXPECT_EQ(countFrames(), 0) << "parked";
        // The first pass leaves mode 3 behind, so the second has to choose another one, 2, to
        // bring about a change.
        map->SetPositionIconMode(follows ? 2 : 3);
        EXPECT_GT(countFrames(), 0) << "with another icon";
    }
}

// The list of maps, or the first position, may come long after the view was told to follow.
TEST_F(Vehicle, IsFollowedFromNearbyAlsoWhenItIsFoundLate) {
    constexpr int32_t kGlobe = 0;
    map->SetZoomLevel(kGlobe, false);
    map->StartFollowingPosition(false, nullptr, -1);
    // Following began without a position, so this first fix must bring the map down from the
    // globe. That happens once: a later fix leaves the user's level alone.
    Drive(kLatitude, kLongitude, 0, 0);
    EXPECT_GE(map->GetZoomLevel(), TestMap::kTownLevel);
    EXPECT_TRUE(map.Shows(map->GetFollowedPosition(), GetLook().GetCenterScreenPoint(), 2));

    map->SetZoomLevel(kGlobe, false);
    Drive(kLatitude, kLongitude + 0.0001, 0, 0);
    EXPECT_EQ(map->GetZoomLevel(), kGlobe) << "the user wants it so";
}

TEST_F(Vehicle, TellsTheTimeOfTheSatellitesWhileTheySeeIt) {
    const auto getTime = [] { return z48Platform::GetHostServices()->GetTime(true); };
    Drive(kLatitude, kLongitude);
    EXPECT_GT(getTime(), 0);
    // The status stays Available, so the missing validity alone must take the time away.
    source.position.isValid = false;
    map.Tick(30);
    EXPECT_EQ(getTime(), 0);
}

// As after a journey, on a map without automatic zoom: it flies to where the phone was before.
TEST_F(Vehicle, IsFollowedFromNearbyAlsoWhenItIsFoundDuringTheFlight) {
    constexpr int32_t kContinent = 20;
    map.GetPreferences().SetFollowZoomFlag(false);
    Drive(kLatitude + 20, kLongitude, 0, 0);
    map->SetZoomLevel(kContinent, false);
    map->StartFollowingPosition(true, nullptr, -1);
    // The next fix has to arrive while the map still flies to the first place, 20 degrees further
    // north; otherwise the test would miss its case.
    ASSERT_TRUE(map->IsAnimating());
    Drive(kLatitude, kLongitude, 0, 0);
    map.Settle();
    EXPECT_GE(map->GetZoomLevel(), TestMap::kTownLevel);
}

TEST_F(Vehicle, LeavesTheMapWithItsSource) {
    Drive(kLatitude, kLongitude);
    // The fixture's destructor stops the service again, so Stop has to bear a second call.
    positions->Stop();
    map.Tick(10);
    EXPECT_EQ(map.CountChangedPixels(town), 0);
}

TEST_F(Vehicle, LeavesALineThatGrows) {
    IPositionStream* track = nullptr;
    IPath* path = nullptr;
    const z48ApiImpl::CStringImpl file(z48PWString((map.phone / "track").c_str()));
    ASSERT_EQ(map.phone.GetEngine().Produce(track, file), KNoError);
    const auto record = [&](double longitude) { return track->Append(MakePosition(kLatitude, longitude)); };
    record(kLongitude - 0.004);
    record(kLongitude);
    ASSERT_EQ(map.phone.GetEngine().Produce(path, track), KNoError);
    ASSERT_EQ(map.GetPreferences().GetPaths()->Add(*path, 0xFF0000FF, 0xFF00FFFF), KNoError);
    map.Tick(5);
    const std::vector<uint32_t> drawn = map.surface.Read();
    EXPECT_GT(map.CountChangedPixels(town), 50);
    // This point goes into the track after the path was made from it and drawn. The line must grow
    // without being added anew.
    record(kLongitude + 0.004);
    map.Tick(5);
    EXPECT_GT(map.CountChangedPixels(drawn), 50);
    map.GetPreferences().GetPaths()->Remove(0);
    map.Tick(5);
    EXPECT_EQ(map.CountChangedPixels(town), 0);
    path->Release();
    track->Release();
}
