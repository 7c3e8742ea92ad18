// What a running map shows, as its preferences have it.
#include "Engine/JSR293/Map/MapPreferences.h"

#include <gtest/gtest.h>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/MapLayers.h"
#include "Engine/ApiImpl/Values/ListImpl.h"
#include "Engine/ApiImpl/Values/TimeImpl.h"
#include "Engine/Camera/MapController.h"
#include "Engine/JSR293/Map/MapService.h"
#include "Engine/Layers/LayerMgr.h"
#include "SearchSys/src/Routing/LinkDebugData.h"
#include "tests/support/Engine/TestMap.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// Every test starts with a map of its own, so preferences need not be put back. Most effects are
// judged by the number of changed pixels, because the exact picture is not written down anywhere.
class MapPreferences : public testing::Test {
protected:
    // How many pixels the next frames change.
    template <class Change>
    int32_t CountChanges(Change change) {
        // Read before the change and without settling, so anything still waiting to be drawn would
        // be counted too. Settle first where the exact number matters.
        const std::vector<uint32_t> before = m_map.surface.Read();
        change();
        m_map.Settle();
        return m_map.CountChangedPixels(before);
    }
    // The cast is not checked at run time; it relies on TestMap holding a CMapService.
    CMapService& GetService() { return static_cast<CMapService&>(*m_map.service); }

    // 76,800 pixels, of which night has to change more than 69,120.
    static constexpr int32_t kPixels = 320 * 240;
    // Must stay above the two references, since members are initialised in the order of
    // declaration and both are fetched from this map.
    TestMap m_map;
    IMapPreferences& m_preferences = m_map.GetPreferences();
    IMapPreferences2& m_details = *m_map->GetExtension<IMapPreferences2>();
};

TEST_F(MapPreferences, NightComesAndGoesForOneMapOnly) {
    TestMap other(m_map.phone, 320, 240, &m_map);
    // Serves as the daylight picture for both maps: the second is compared with it during the
    // night of the first, and the first once its own night is over.
    const std::vector<uint32_t> day = other.surface.Read();
    EXPECT_GT(CountChanges([&] { m_preferences.SetNightMode(true); }), kPixels * 9 / 10);
    // Without a new frame the surface would keep its old pixels, and the comparison would prove
    // nothing.
    other->RenderFrame();
    EXPECT_EQ(other.CountChangedPixels(day), 0);
    m_preferences.SetNightMode(false);
    m_map.Settle();
    EXPECT_EQ(m_map.CountChangedPixels(day), 0);
}

TEST_F(MapPreferences, ListAndLoadColourSchemes) {
    const CStringImpl path(z48PWString(z48PATextRef(m_map.phone / "Data/ColorSchemes/Red.lgd")));
    for (uint32_t road = 0; road < eRoadsLayerAll; ++road) {
        for (const ELayerProperty colour : {eColor0, eColor1}) {
            // Only the roads are coloured, so the pixels that change later are those of the roads.
            GetService().GetLayerMgr().SetLayerColor(ILayerManager::eRoads, road, colour, 0xFF0000F8);
        }
    }
    ASSERT_EQ(m_preferences.GetColorScheme().Save(path, false), KNoError);
    // After the reset the red roads exist only in the file, and loading it is what must bring them
    // back.
    m_preferences.GetColorScheme().ResetToDefaults();
    m_map.Settle();

    CListImpl<IString, CStringImpl> names;
    names.Add(CStringImpl(u"what was there"));
    m_preferences.GetColorSchemeNames(names);
    // The entry from before is gone. What remains is the entry for the engine's own colours,
    // followed by the saved file.
    ASSERT_EQ(names.GetCount(), 2);
    const int32_t roads = CountChanges([&] { EXPECT_TRUE(m_preferences.SetColorScheme(*names.Get(1))); });
    EXPECT_GT(roads, 1000);
    // A scheme that cannot be found must leave both the picture and the current name as they were,
    // which the name check below confirms.
    EXPECT_EQ(CountChanges([&] { EXPECT_FALSE(m_preferences.SetColorScheme(CStringImpl(u"None.lgd"))); }), 0);
    CStringImpl name;
    m_preferences.GetColorSchemeName(name);
    EXPECT_EQ(name.Text(), path.Text());

    // The first of the list stands for the engine's own colours.
    EXPECT_EQ(CountChanges([&] { EXPECT_TRUE(m_preferences.SetColorScheme(*names.Get(0))); }), roads);
    m_preferences.GetColorSchemeName(name);
    EXPECT_EQ(name.GetLength(), 0u);
}

TEST_F(MapPreferences, LayersGoAndComeWithTheirLevels) {
    ILayerManager& layers = m_preferences.GetLayerManager();
    const auto setRoads = [&](int32_t level) {
        for (uint32_t road = 0; road < eRoadsLayerAll; ++road) {
            layers.SetStillViewLevel(ILayerManager::eRoads, road, level);
        }
        m_map->RenderFrame();
    };
    // Level 0 lies below the town's level, so the roads are hidden and the next count starts from
    // a map without them.
    setRoads(0);
    // A road is drawn at the town when its level is two above the map's, and hidden when it is two
    // below. Both steps must therefore change the same pixels.
    const int32_t roads = CountChanges([&] { setRoads(TestMap::kTownLevel + 2); });
    EXPECT_GT(roads, 1000);
    // The value -1 does not hide the roads: the picture stays as it was with the higher level.
    EXPECT_EQ(CountChanges([&] { setRoads(-1); }), 0);
    EXPECT_EQ(CountChanges([&] { setRoads(TestMap::kTownLevel - 2); }), roads);
}

TEST_F(MapPreferences, TheUsualFileOfLevelsIsReplacedOnlyWhenAsked) {
    const std::string file = m_map.phone / "Data/Res/LayersVisibilities.dat";
    WriteFile(file, "old");
    ILayerManager& layers = m_preferences.GetLayerManager();
    // The second argument allows overwriting. With false, an existing file is reported and its
    // contents stay.
    EXPECT_EQ(layers.SaveLayersVisibilities(CStringImpl(), false), KAlreadyExists);
    EXPECT_EQ(ReadFile(file), "old");
    EXPECT_EQ(layers.SaveLayersVisibilities(CStringImpl(), true), KNoError);
    EXPECT_NE(ReadFile(file), "old");
}

TEST_F(MapPreferences, SwitchBetweenFlatAndTilted) {
    TestProgress progress;
    m_preferences.Set3DViewAngle(120);
    // An angle above 90 is cut down to 90, which is looking straight down.
    EXPECT_EQ(m_preferences.Get3DViewAngle(), 90);
    m_preferences.Set3DViewAngle(40);
    // Choosing an angle while the map is flat only stores it; the mode has to be switched
    // separately.
    EXPECT_FALSE(m_preferences.Get3DMode());
    for (const bool animate : {false, true}) {
        // Each state is asked for twice, so that a switch to the state already reached is covered
        // as well.
        for (const bool on : {true, true, false, false}) {
            m_preferences.Set3DMode(on, animate, &progress);
            m_map.Settle();
            EXPECT_EQ(m_preferences.Get3DMode(), on);
            EXPECT_NEAR(m_map->GetPitch(), on ? 40 : 90, 0.01);
            EXPECT_TRUE(m_map.Shows(TestMap::GetTown(), m_map.GetCentre()));
            const std::string told = progress.Take();
            // An animated switch reports start and completion even if nothing has to move, so a
            // host may wait for the end. Without animation the listener hears nothing.
            EXPECT_TRUE(animate ? told.starts_with("start") && told.ends_with("complete 0 -; ") : told.empty()) << told;
        }
        EXPECT_EQ(m_map->GetZoomLevel(), TestMap::kTownLevel);
    }
    m_preferences.Set3DMode(true, false, nullptr);
    m_preferences.Set3DViewAngle(55);
    // In 3D mode a new angle takes effect at once, without a frame in between.
    EXPECT_NEAR(m_map->GetPitch(), 55, 0.01);
}

TEST_F(MapPreferences, TheWholeWorldIsFlatButRemembersTheChoice) {
    for (const bool on : {true, false}) {
        // At level 10 the map stays at a pitch of 90 whatever is chosen, while Get3DMode already
        // returns the choice.
        m_map->CenterOnCoordinates(TestMap::GetTown(), 10, m_map.GetCentre(), {}, nullptr);
        m_preferences.Set3DMode(on, false, nullptr);
        EXPECT_EQ(m_preferences.Get3DMode(), on);
        EXPECT_NEAR(m_map->GetPitch(), 90, 0.01);
        m_map->CenterOnCoordinates(TestMap::GetTown(), 80, m_map.GetCentre(), IMapService::TAnimation::Far, nullptr);
        m_map.Settle();
        // Only the nearer view at level 80 acts on the choice: tilted if it was on, still flat if
        // it was off.
        EXPECT_EQ(m_map->GetPitch() < 89, on);
    }
}

TEST_F(MapPreferences, TheSkyHasASwitchAndColours) {
    // The low pitch brings the sky into the picture; the colour and switch checks depend on it.
    m_map->SetPitch(15);
    m_map.Settle();
    EXPECT_GT(CountChanges([&] { m_details.SetSkyBandColors(0xFF0000FF, 0xFF0000FF); }), 320);
    const auto countRed = [&] {
        // Compares the top two bits of each channel: red must be at least 0xC0 and the other two
        // below 0x40. 0xFF0000FF gives 0xC0 and counts, a grey 0xFFC0C0C0 does not.
        return std::ranges::count_if(m_map.surface.Read(), [](uint32_t pixel) { return (pixel & 0xC0C0C0) == 0xC0; });
    };
    const auto red = countRed();
    ASSERT_GT(red, 320);
    m_map->DetachRenderingArea();
    ASSERT_EQ(m_map->AttachRenderingArea(&m_map.surface, {}), KNoError);
    // The new surface needs its rendering started and the pitch set again. The colours are
    // deliberately not repeated, as they have to survive by themselves.
    m_map->StartRendering(false, nullptr);
    m_map->SetPitch(15);
    m_map.Settle();
    EXPECT_GT(countRed(), red / 2) << "on the next surface";
    EXPECT_GT(CountChanges([&] { m_details.SetSkyEnabled(false); }), 320);
}

TEST_F(MapPreferences, FadingOutlastsTheSurfaceAndNeedsNone) {
    EXPECT_GT(CountChanges([&] { m_details.SetFadeEnabled(true); }), 1000);
    EXPECT_GT(CountChanges([&] { m_details.SetRoadFadeLine({0, 0}, {9, 0}); }), 1000);
    m_map->DetachRenderingArea();
    // Set while no surface is attached, and looked for in the controller after the next attach.
    m_details.SetFadeGradient(true, {1, 2}, {3, 4});
    EXPECT_EQ(m_details.SetTransparency(0, 100), KNoError);
    // Each value may run from 0 to 100. A refused pair changes neither of the two, so 0 and 100
    // are still read back below.
    EXPECT_EQ(m_details.SetTransparency(101, 0), KNotSupported);
    EXPECT_EQ(m_details.SetTransparency(0, -1), KNotSupported);
    int32_t near = -1, far = -1;
    m_details.GetTransparency(near, far);
    EXPECT_EQ(std::pair(near, far), std::pair(0, 100));

    ASSERT_EQ(m_map->AttachRenderingArea(&m_map.surface, {}), KNoError);
    const CScreenShading& shading = GetService().GetController().GetShading();
    EXPECT_TRUE(shading.IsScreenShadingOn());
    // The line for the roads was set on the old surface and the gradient without one; both must
    // have reached the shading.
    EXPECT_EQ(shading.GetScreenGradient(CScreenShading::EFeature::Roads).to, vec2i(9, 0));
    EXPECT_EQ(shading.GetFadeLine().to, vec2i(3, 4));
    EXPECT_EQ(shading.GetTransparency().far, 100);
}

TEST_F(MapPreferences, PointsAndBoxesComeBackAsGivenHoweverTheDisplayIsTurned) {
    constexpr TRect kBox = {10, 20, 30, 40};
    for (int32_t quarters = 0; quarters < 4; ++quarters) {
        m_preferences.SetDisplayOrientation(IMapService::TSurfaceOrientation{quarters});
        EXPECT_EQ(m_preferences.SetMapRenderingFeatureRect(IMapPreferences::EMRF_Compass, kBox), KNoError);
        // Moves the box and keeps its size: 30 by 40 stays, and only the corner goes from (10, 20)
        // to (50, 60).
        m_preferences.SetMapRenderingFeaturePosition(IMapPreferences::EMRF_Compass, {50, 60});
        EXPECT_EQ(m_preferences.GetMapRenderingFeatureRect(IMapPreferences::EMRF_Compass), (TRect{50, 60, 30, 40}));
        m_details.SetCenterScreenPoint({70, 80});
        // The host gets back its own numbers in each of the four orientations, so any turning for
        // the display must not show through here.
        EXPECT_EQ(m_details.GetCenterScreenPoint(), vec2i(70, 80));
    }
    for (const uint32_t feature : {0, 3, 8}) {
        EXPECT_EQ(m_preferences.SetMapRenderingFeatureRect(IMapPreferences::EMapRenderingFeature{feature}, kBox),
                  KBadArgument);
    }
}

TEST_F(MapPreferences, TheScaleBarIsDrawnHoweverTheDisplayIsTurned) {
    constexpr auto kScale = IMapPreferences::EMRF_MapScale;
    for (const int32_t quarters : {0, 1, 2, 3, 5}) {
        m_preferences.SetDisplayOrientation(IMapService::TSurfaceOrientation{quarters});
        // An orientation of 5 falls back to 0; it is not wrapped round to 1.
        EXPECT_EQ(static_cast<int32_t>(m_preferences.GetDisplayOrientation()), quarters < 4 ? quarters : 0);
        ASSERT_EQ(m_preferences.SetMapRenderingFeatureRect(kScale, {20, 20, 120, 120}), KNoError);
        // Switched off before the town is shown, so that the pixels counted next come from the
        // scale bar and not from the change of view.
        m_preferences.EnableMapRenderingFeature(kScale, false);
        m_map.ShowTown();
        EXPECT_GT(CountChanges([&] { m_preferences.EnableMapRenderingFeature(kScale, true); }), 200) << quarters;
    }
}

TEST_F(MapPreferences, TheFrameRateIsDrawnWhileItIsOn) {
    const auto show = [this](bool on) { m_preferences.EnableMapRenderingFeature(IMapPreferences::EMRF_Fps, on); };
    const std::vector<uint32_t> before = m_map.surface.Read();
    EXPECT_GT(CountChanges([&] { show(true); }), 200);
    show(false);
    m_map.Settle();
    // Not one pixel of the figures may remain once they are switched off.
    EXPECT_EQ(m_map.CountChangedPixels(before), 0);
}

TEST_F(MapPreferences, DescribesTheRoadUnderTheCursor) {
    IMapPreferences3& debugging = *m_map->GetExtension<IMapPreferences3>();
    TLinkDebugData link;
    ASSERT_TRUE(debugging.GetLinkDebugInfo(link));
    EXPECT_TRUE(link.label == u"Marktplatz");
    // This place lies in the open sea, so there is no road to describe and the call returns false.
    m_map.Show(-40, -120, 70);
    EXPECT_FALSE(debugging.GetLinkDebugInfo(link));
}

TEST_F(MapPreferences, TheFieldOfViewCanBeLopsided) {
    IMapPreferences3& camera = *m_map->GetExtension<IMapPreferences3>();
    camera.SetFrustumAngles(10, 20, 30, 40);
    m_map.Settle();
    // The getters are listed in the order in which SetFrustumAngles takes its values. The
    // horizontal angle comes back as 30, like the right side, and not as the sum of 70.
    EXPECT_EQ((std::array{camera.GetFrustumTop(), camera.GetFrustumBottom(), camera.GetFrustumRight(),
                          camera.GetFrustumLeft(), camera.GetHorizontalViewAngle()}),
              (std::array{10.f, 20.f, 30.f, 40.f, 30.f}));
}

TEST_F(MapPreferences, KeepValuesForTheHost) {
    IMapPreferences3& camera = *m_map->GetExtension<IMapPreferences3>();
    // These two are read before anything is set and thus pin the starting values.
    EXPECT_EQ(m_preferences.GetOverlayValue(), 400);
    EXPECT_EQ(camera.GetCameraFactor(), 1.25f);
    camera.SetCameraFactor(2);
    m_preferences.SetStoredValue(-7);
    m_preferences.SetRedrawFlag(true);
    m_preferences.SetFollowZoomFlag(false);
    EXPECT_EQ(camera.GetCameraFactor(), 2);
    EXPECT_EQ(m_preferences.GetStoredValue(), -7);
    EXPECT_TRUE(m_preferences.GetRedrawFlag());
    EXPECT_FALSE(m_preferences.GetFollowZoomFlag());
    m_map->DetachRenderingArea();
    // Detaching puts the stored value back to 0, while the redraw flag still reads true.
    EXPECT_EQ(m_preferences.GetStoredValue(), 0);
    EXPECT_TRUE(m_preferences.GetRedrawFlag());
}

TEST_F(MapPreferences, TheSunStandsWhereTheHostWantsIt) {
    const z48PTime spring = z48PTime::FromFields(2010, 3, 21, 12, 0, 0, 0);
    // Asks the preferences afresh on each call, so it can be used before and after a change.
    const auto getTime = [&] { return static_cast<const CTimeImpl&>(m_details.GetSceneLightTime()).GetTime(); };
    EXPECT_EQ(getTime(), spring);
    const CTimeImpl winter(z48PTime::FromFields(2026, 12, 27, 9, 0, 0, 0));
    m_details.SetSceneLightTime(winter);
    EXPECT_EQ(getTime(), winter.GetTime());
    // No time at all gives it back to the clock.
    m_details.SetSceneLightTime(CTimeImpl());
    // What returns is the starting value, noon on 21 March 2010, and not the present time.
    EXPECT_EQ(getTime(), spring);
}

TEST_F(MapPreferences, AStoreHasItsOwnDisplayModeUntilTheDefaultChanges) {
    using TMode = ILandmarkDisplayCustomization::TDisplayMode;
    ILandmarkDisplayCustomization& modes = m_preferences.GetDisplayCustomization();
    modes.SetDisplayMode(7, TMode::Icon);
    // A second mode for the same store replaces the first. Store 8 has none of its own and gets
    // the default.
    modes.SetDisplayMode(7, TMode::Pin);
    EXPECT_EQ(modes.GetDisplayMode(7), TMode::Pin);
    EXPECT_EQ(modes.GetDisplayMode(8), TMode::Symbol);
    modes.SetDefaultDisplayMode(TMode::Icon);
    // A new default also drops what stores had for themselves: store 7 goes from Pin to Icon.
    EXPECT_EQ(modes.GetDisplayMode(7), TMode::Icon);
}

TEST_F(MapPreferences, RoadBlocksHaveAColourForEachOfFourLevels) {
    // Levels 0 to 3 give 0xFF000010 to 0xFF000028 in steps of 8. The levels -1 and 4 lie just
    // outside and must not overwrite a neighbour.
    for (int32_t level = -1; level <= 4; ++level) m_details.SetRoadBlockColor(level, 0xFF000010 + 8 * level);
    TRgba colour = 0;
    // Level 0 is kept in eColor3 of the road block layer, so the setter is checked here through
    // the layer manager and not through its own getter.
    GetService().GetLayerMgr().GetLayerColor(ILayerManager::eRoutes, eRouteRoadBlock, eColor3, colour);
    EXPECT_EQ(colour, 0xFF000010);
    EXPECT_EQ(m_details.GetRoadBlockColor(3), 0xFF000028);
    EXPECT_EQ(m_details.GetRoadBlockColor(4), 0u);
}

TEST_F(MapPreferences, TheMapIsDrawnAnewForAnotherLanguageOrDensity) {
    ICommonSettings& settings = *m_map.phone.GetEngine().GetCommonSettings();
    // Starts the count anew, so that only frames caused by the change of language are seen.
    m_map.listener.frames = 0;
    // The pixels stay the same for this language, so the frame counter is the only proof that the
    // map was drawn again.
    EXPECT_EQ(CountChanges([&] { settings.SetLanguage(CStringImpl(u"Deutsch")); }), 0);
    EXPECT_GT(m_map.listener.frames, 0);
    EXPECT_GT(CountChanges([&] { settings.SetDpi(120, 120); }), 1000);
}

}  // namespace
