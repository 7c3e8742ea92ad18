// Hosts call at the wrong time and with wild numbers. Every operation that moves or sets a view goes through both.
#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "Engine/Api/MapPreferences2.h"
#include "Engine/Api/MapPreferences3.h"
#include "Engine/ApiImpl/Values/ByteBufferImpl.h"
#include "Engine/ApiImpl/Values/GeographicAreaImpl.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "SearchSys/src/Routing/LinkDebugData.h"
#include "tests/support/Engine/TestMap.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// Draws arguments, about half of them such as a sane host has, and calls one operation after the other with them.
class WildHost {
public:
    // The seed fixes the sequence of random numbers, so a failure can be had again with the seed
    // that SCOPED_TRACE prints.
    WildHost(TestMap& map, uint32_t seed) : m_map(map), m_random(seed) {}

    // A failed assertion leaves only this method; the caller goes on with its own checks.
    void Play(int32_t calls) {
        for (int32_t i = 0; i < calls; ++i) {
            m_operations[m_random() % m_operations.size()]();
            // About one call in eight is followed by a tick, so several operations often pile up
            // before the engine gets to work on them.
            if (m_random() % 8 == 0) m_map.Tick();
            ASSERT_TRUE(std::isfinite(m_map->GetPitch())) << i;
            // The cast lets one comparison check both ends: -1 becomes 4294967295 and fails just
            // as 360 does.
            ASSERT_LT(static_cast<uint32_t>(m_map->GetRotation()), 360u) << i;
        }
    }

private:
    // The list must not be empty, as its size is the divisor. Types are mixed in some lists, and
    // then T has to be named, as Real does with OneOf<double>.
    template <class T>
    T OneOf(std::initializer_list<T> values) {
        return values.begin()[m_random() % values.size()];
    }
    bool Flag() { return m_random() & 1; }
    // Gives 0 to limit - 1; the limit must be above zero.
    int32_t Small(int32_t limit) { return static_cast<int32_t>(m_random() % limit); }
    // Half of the draws lie from 0 to sane - 1, so Int(105) often gives a zoom level from 0 to
    // 104. The other half comes from the list of edge values, whatever the argument.
    int32_t Int(int32_t sane = 240) {
        return Flag() ? Small(sane) : OneOf({0, 1, -1, -5000, 100000, 1 << 30, INT32_MAX, INT32_MIN});
    }
    double Real(double sane, double around) {
        constexpr double kInfinite = std::numeric_limits<double>::infinity();
        // Small(201) - 100 runs from -100 to 100, so Real(50, 40) gives 10 to 90 in steps of 0.4.
        if (Flag()) return sane + around * (Small(201) - 100) / 100;
        return OneOf<double>({0, 90, -90, 180, -180, 1e-30, 1e9, -1e30, 1e300, kInfinite, -kInfinite, NAN});
    }
    // Converting a double that is too large for a float is undefined, so 1e300 and the infinities
    // are brought to 1e38 first, which a float can hold.
    float Angle() { return static_cast<float>(std::clamp(Real(30, 25), -1e38, 1e38)); }
    // Braces evaluate from left to right, so the two draws keep their order. The arguments of an
    // ordinary call have no such order.
    vec2i Point() { return {Int(), Int()}; }
    TRect Rect() { return {Int(), Int(), Int(), Int()}; }
    CCoordinatesImpl Place() { return {Real(46.86, 0.02), Real(7.2, 0.02), Real(2000, 2000)}; }
    // Int may leave the range it is asked for, so values that no enumerator has get through as
    // well. The same goes for the other enumerations that are drawn here.
    IMapService::TAnimation Animation() { return IMapService::TAnimation{Int(3)}; }
    IMapPreferences::EMapRenderingFeature Feature() {
        return static_cast<IMapPreferences::EMapRenderingFeature>(Int(5));
    }
    // Three whole numbers and two real ones with blanks between them, as text for SetViewState.
    // Wild values make it odd: 1e300 becomes more than 300 digits, 1e-30 becomes 0.000000, and an
    // infinity becomes a word.
    CByteBufferImpl State() {
        const std::string text = std::to_string(Int()) + ' ' + std::to_string(Int()) + ' ' + std::to_string(Int()) +
                                 ' ' + std::to_string(Real(1, 1)) + ' ' + std::to_string(Real(3, 3));
        CByteBufferImpl state;
        state.Assign(reinterpret_cast<const uint8_t*>(text.data()), static_cast<uint32_t>(text.size()));
        return state;
    }

    // Must stay above the references below, which are initialized from it in the order of their
    // declaration.
    TestMap& m_map;
    IMapPreferences& m_preferences = m_map.GetPreferences();
    // The result is dereferenced unchecked, so the service has to offer these extensions.
    IMapPreferences2& m_details = *m_map->GetExtension<IMapPreferences2>();
    IMapPreferences3& m_debugging = *m_map->GetExtension<IMapPreferences3>();
    std::mt19937 m_random;
    // Receive the answers of the operations that convert points. They keep their values from one
    // call to the next.
    CCoordinatesImpl m_place;
    vec2i m_pixel;

    // The functions capture this, so a WildHost must not be copied: the copy would play on the old
    // object. The draw is taken modulo the number of entries, so adding or removing one changes
    // what each seed plays.
    const std::vector<std::function<void()>> m_operations = {
        [this] { m_map->StopAnimation(); },
        [this] { m_map->SetViewState(State()); },
        [this] { m_map->GetViewState(); },
        [this] { m_map->StartPanning(Flag()); },
        [this] { m_map->Pan(Int(), Int()); },
        [this] { m_map->PanFromTo(Point(), Point()); },
        [this] { m_map->StopPanning(); },
        [this] { m_map->FitPoints(Point(), Point(), Point(), Point(), Flag()); },
        [this] { m_map->StartTimedRedraw(); },
        [this] { m_map->StartZoom(IMapService::EZoomMotion{Int(2)}); },
        [this] { m_map->StartMove(Int(4)); },
        [this] { m_map->StartCameraMove(Int(8)); },
        [this] { m_map->StopZoom(), m_map->StopMove(), m_map->StopCameraMove(), m_map->StopAnimation(); },
        [this] { m_map->SetZoomLevel(Int(105), Flag()); },
        [this] { m_map->SetZoomLevelAt(Point(), Int(105), Int()); },
        [this] { m_map->Rotate(Point(), Int(360), Int()); },
        [this] { m_map->SetPitch(Real(50, 40)); },
        [this] { m_map->StartFollowingPosition(Flag(), nullptr, Int(105)); },
        [this] { m_map->SetCursorPosition(Point(), Flag()); },
        [this] { m_map->GetCursorCoordinates(m_place); },
        [this] { EXPECT_TRUE(m_map->ScreenToCoordinates(m_place, Point()) || m_place.IsValid()); },
        [this] { m_map->CoordinatesToScreen(m_pixel, Place()); },
        [this] { m_map->IsNight(Place(), nullptr); },
        [this] { m_map->SaveScreenshot(CStringImpl(), Rect(), nullptr); },
        [this] { m_map->CenterOnCoordinates(Place(), Int(105), Point(), Animation(), nullptr); },
        [this] {
            // Named variables, because the call takes heading and pitch by pointer.
            const double heading = Real(180, 180), pitch = Real(50, 40);
            m_map->CenterOnCoordinatesOriented(Place(), &heading, &pitch, Int(105), Point(), Animation(), nullptr);
        },
        [this] { m_map->CenterOnArea(CCircleGeographicArea(Place(), Int()), Int(105), Point(), Animation(), nullptr); },
        [this] {
            m_map->CenterOnAreaInRect(CRectangleGeographicArea(Place(), Place()), Int(105), Rect(), Animation(),
                                      nullptr);
        },
        [this] { m_map->ShowRouteInstruction(nullptr, Int(), Point(), Animation(), nullptr); },
        [this] { m_preferences.SetNightMode(Flag()); },
        [this] { m_preferences.Set3DMode(Flag(), Flag(), nullptr); },
        [this] { m_preferences.Set3DViewAngle(Int(90)); },
        [this] { m_preferences.SetDisplayOrientation(IMapService::TSurfaceOrientation{Int(4)}); },
        [this] { m_preferences.SetCursorVisible(Flag()); },
        [this] {
            m_preferences.SetNoLabelsRectangles(std::array{Rect(), Rect()});
        },
        [this] { m_preferences.EnableMapRenderingFeature(Feature(), Flag()); },
        [this] { m_preferences.SetMapRenderingFeatureRect(Feature(), Rect()); },
        [this] { m_preferences.SetMapRenderingFeaturePosition(Feature(), Point()); },
        [this] { m_details.SetCenterScreenPoint(Point()); },
        [this] { m_details.SetZoomRangeMin(Int(105)), m_details.SetZoomRangeMax(Int(105)); },
        [this] { m_details.SetZoomRangeMin(0), m_details.SetZoomRangeMax(104); },
        [this] { m_details.SetFadeEnabled(Flag()), m_details.SetFadeGradient(Flag(), Point(), Point()); },
        [this] { m_details.SetAreaFadeLine(Point(), Point()), m_details.SetRoadFadeLine(Point(), Point()); },
        [this] { m_details.SetSceneLight(Flag(), Int()), m_details.SetSceneLightTime(CTimeImpl()); },
        [this] { m_details.SetScaleBarTextStyle(Int(30), Int(3)), m_details.SetSkyBandColors(Int(), Int()); },
        [this] { m_preferences.SetAreaPrePass(Flag()), m_preferences.SetPoisAlongRouteOnly(Flag()); },
        [this] { m_preferences.SetImageryMode(Int(2)); },
        [this] { m_details.SetBuildingFadeLine(Point(), Point()); },
        [this] { m_details.SetPositionMarkerMode(Int(3)), m_details.SetAccuracyCircleVisible(Flag()); },
        [this] {
            // Reading the size straight after setting it lets the getter meet the wild values too.
            m_details.SetPositionIconSize({Int(), Int()});
            m_details.GetPositionIconSize();
        },
        [this] { m_details.SetPoiLabelFont(Int(30), Int()), m_details.SetHighlightedPoiLabelFont(Int(30), Int()); },
        [this] { m_details.SetPoiLabelSide(IMapPreferences2::EPoiLabelSide{Int(4)}); },
        [this] { m_debugging.SetFrustumAngles(Angle(), Angle(), Angle(), Angle()); },
        [this] { m_debugging.ToggleSky(), m_debugging.ToggleSatelliteUpdates(), m_debugging.ToggleWorldMapFlag(); },
        [this] { m_debugging.SetTripTourValue(Int(2)), m_debugging.GetSatelliteMemory(); },
        [this] {
            TLinkDebugData link;
            m_debugging.GetLinkDebugInfo(link);
        },
    };
};

TEST(MapMisuse, WildNumbersLeaveTheViewSound) {
    TestMap map;
    map.GetPreferences().EnableMapRenderingFeature(IMapPreferences::EMRF_Compass, false);  // its box will move
    map.Settle();
    // The picture to which the map must return after each seed.
    const std::vector<uint32_t> town = map.surface.Read();
    for (uint32_t seed = 0; seed < 3; ++seed) {
        SCOPED_TRACE(seed);
        // The host is a temporary and is gone after this line, while all that it has set on the
        // map remains.
        WildHost(map, seed).Play(500);

        // From here on, what the host may have left running or switched on is undone. An operation
        // added to WildHost that changes the picture needs its counterpart here, or the comparison
        // below fails.
        map->StopAnimation();
        map->StopPanning();
        map->StopZoom();
        map->StopMove();
        map->StopCameraMove();
        IMapPreferences2& details = *map->GetExtension<IMapPreferences2>();
        // A range that the host has narrowed could keep the view from reaching kTownLevel.
        details.SetZoomRangeMin(0);
        details.SetZoomRangeMax(104);
        details.SetFadeEnabled(false);
        // This has to be repeated for each seed, since the host may have switched the features on
        // again, even the compass that was off at first.
        for (const uint32_t feature : {1, 2, 4}) map.GetPreferences().EnableMapRenderingFeature(feature, false);
        map.GetPreferences().SetNoLabelsRectangles({});
        map.GetPreferences().SetAreaPrePass(false);
        map.GetPreferences().SetPoisAlongRouteOnly(false);
        map.GetPreferences().SetImageryMode(0);
        map.GetPreferences().SetNightMode(false);
        map.GetPreferences().Set3DMode(false, false, nullptr);
        map.GetPreferences().SetDisplayOrientation({});
        // Lets the restored settings take effect before the view is placed.
        map.Settle();
        // Heading 0 and pitch 90 give the upright view from straight above with which the
        // reference picture was taken.
        const double north = 0, down = 90;
        map->CenterOnCoordinatesOriented(TestMap::GetTown(), &north, &down, TestMap::kTownLevel, map.GetCentre(), {},
                                         nullptr);
        map.Settle();
        // Not one pixel may differ. The assertion ends the test at the first seed that leaves a
        // trace.
        ASSERT_EQ(map.CountChangedPixels(town), 0);
    }
}

TEST(MapMisuse, WithoutASurfaceNothingMovesAndAllAnswersAreNeutral) {
    TestMap map;
    // These settings are made while there is a surface. They must survive the wild calls that
    // follow without one.
    map->SetPitch(40);
    map->Rotate(map.GetCentre(), 30, 0);
    map->StartFollowingPosition(false, nullptr, -1);
    IMapPreferences& preferences = map.GetPreferences();
    preferences.SetNightMode(true);
    preferences.SetStoredValue(5);
    map->DetachRenderingArea();
    // The checks in Play hold here as well, because a service without a surface answers with
    // rotation 0 and pitch 90.
    WildHost(map, 0).Play(500);

    EXPECT_FALSE(map->IsAnimating() || map->IsZooming() || map->IsMoving() || map->IsCameraMoving() ||
                 map->IsTimedRedrawActive() || map->IsFollowingPosition());
    // Night mode was switched on above and is still denied: without a surface the getters give
    // neutral values, not the stored ones.
    EXPECT_FALSE(preferences.GetNightMode() || preferences.Get3DMode() || preferences.IsCursorVisible() ||
                 preferences.IsMapRenderingFeatureEnabled(7) || preferences.SetColorScheme(CStringImpl()));
    // A zoom level of -1 tells that there is no view, while the highest level, the lowest pitch
    // and the overlay value still have answers of their own.
    EXPECT_EQ((std::array{map->GetZoomLevel(), map->GetMaxZoomLevel(), map->GetRotation(), map->GetMinPitch(),
                          preferences.Get3DViewAngle(), preferences.GetStoredValue(), preferences.GetOverlayValue()}),
              (std::array{-1, 104, 0, 15, 0, 0, 400}));
    EXPECT_EQ(map->GetPitch(), 90);
    CCoordinatesImpl place;
    vec2i pixel;
    for (const EApiResult result :
         {map->Rotate({}, 0, 0), map->SaveScreenshot(CStringImpl(), {}, nullptr), map->GetCursorCoordinates(place),
          map->GetCursorPosition(pixel), map->SetCursorPosition({}, false), map->ScreenToCoordinates(place, {}),
          map->CoordinatesToScreen(pixel, place), preferences.SetImageryMode(1)}) {
        EXPECT_EQ(result, KNotAttached);
    }
    // Not every call answers KNotAttached. These two have codes of their own, on which a host may
    // rely.
    EXPECT_EQ(preferences.SetDisplayOrientation({}), KBadArgument);
    EXPECT_EQ(preferences.SetMapRenderingFeatureRect(IMapPreferences::EMRF_Fps, {}), KNotSupported);

    IMapPreferences2& details = *map->GetExtension<IMapPreferences2>();
    // The range of zoom levels is checked without a surface too. 0 and 104 are the outermost
    // values that pass.
    EXPECT_EQ(details.SetZoomRangeMin(-1), KOutOfRange);
    EXPECT_EQ(details.SetZoomRangeMax(105), KOutOfRange);
    EXPECT_EQ(details.SetZoomRangeMin(0), KNoError);
    EXPECT_EQ(details.SetZoomRangeMax(104), KNoError);
    // With the surface the view from before comes back: rotation 30, night mode and the town in
    // the middle. Nothing that the wild host did in between has replaced it.
    ASSERT_EQ(map->AttachRenderingArea(&map.surface, {}), KNoError);
    EXPECT_EQ(map->GetRotation(), 30);
    EXPECT_TRUE(preferences.GetNightMode());
    EXPECT_TRUE(map.Shows(TestMap::GetTown(), map.GetCentre()));
}

}  // namespace
