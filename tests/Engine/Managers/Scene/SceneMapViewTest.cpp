// The sample town as the running engine shows it.
#include <gtest/gtest.h>

#include <algorithm>

#include "Engine/Api/MapPreferences2.h"
#include "Engine/Layers/LayerMgr.h"
#include "sample/map/SampleRegion.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/HeapRefusal.h"

using enum z48Api::ILayerManager::EGroup;

namespace {

class SceneMapView : public testing::Test {
protected:
    static constexpr int32_t kSide = 400;

    // GetTownPlace gives map units of 1e-5 degrees with x as the longitude, while the map wants
    // degrees with the latitude first.
    void Show(const vec2d& metres, int32_t level) {
        const vec2i place = GetTownPlace(metres);
        m_map.Show(place.y * 1e-5, place.x * 1e-5, level);
    }
    CLayerMgr& GetLayers() const { return static_cast<CLayerMgr&>(m_map.GetPreferences().GetLayerManager()); }
    TRgba GetColor(ELayerGroup group, uint32_t layer) const {
        TRgba color = 0;
        EXPECT_TRUE(GetLayers().GetLayerColor(group, layer, eColor1, color));
        return color;
    }
    // Alpha is set to 0xFF, so that a pixel compares with a layer's opaque colour whatever alpha
    // the surface holds.
    TRgba GetPixel(int32_t x = kSide / 2, int32_t y = kSide / 2) const {
        return m_map.surface.GetPixel(x, y) | 0xFF000000;
    }
    // One pixel of exactly the layer's colour is enough; blended edges don't count. The colour is
    // asked for at each call, so a changed one is looked for at once.
    bool Shows(ELayerGroup group, uint32_t layer) const {
        return std::ranges::count(m_map.surface.Read(), GetColor(group, layer)) > 0;
    }

    TestMap m_map{kSide, kSide};
};

TEST_F(SceneMapView, APlaceIsWhatItIsFromAnyHeightAndSide) {
    for (const bool isTilted : {false, true}) {
        m_map.GetPreferences().Set3DMode(isTilted, false, nullptr);
        // The second pass changes tilt, rotation and night colours together. The expected colours
        // are read after that, so they are those of the look just set.
        m_map->Rotate(m_map.GetCentre(), isTilted ? 130 : 0, 0);
        m_map.GetPreferences().SetNightMode(isTilted);
        for (const int32_t level : {66, 69, 73, 78, 88, 104}) {
            Show({300, -1900}, level);
            m_map->RenderFrame();
            EXPECT_EQ(GetPixel(), GetColor(eAreas, SampleArea::Water)) << level << (isTilted ? " tilted" : "");
            Show({-7500, 6200}, level);
            EXPECT_EQ(GetPixel(), GetColor(eAreas, SampleArea::Green)) << level << (isTilted ? " tilted" : "");
        }
    }
}

TEST_F(SceneMapView, SmallerRoadsComeAsTheViewGetsNearer) {
    Show({300, 520}, 68);
    EXPECT_TRUE(Shows(eRoads, SampleLink::Motorway));
    EXPECT_TRUE(Shows(eRoads, SampleLink::MainRoad));
    EXPECT_FALSE(Shows(eRoads, SampleLink::Street));
    Show({300, 520}, 84);
    EXPECT_TRUE(Shows(eRoads, SampleLink::Street));
}

TEST_F(SceneMapView, ChangesOfTheLayersShowInTheNextFrame) {
    Show({300, 520}, 84);
    constexpr int32_t kMainRoads = 1;
    // The main roads now begin at level 90, so they must vanish from the view at 84.
    ASSERT_EQ(GetLayers().SetStillViewLevel(eRoads, kMainRoads, 90), z48Api::KNoError);
    m_map.Settle();
    EXPECT_FALSE(Shows(eRoads, SampleLink::MainRoad));
    GetLayers().SetLayerColor(eAreas, SampleArea::BuiltUp, eColor1, 0xFF8000F8);
    m_map.Settle();
    EXPECT_TRUE(Shows(eAreas, SampleArea::BuiltUp));

    Show({300, 520}, 80);
    // Takes back both changes, the level of the main roads and the colour of the built-up area.
    GetLayers().GetColorScheme().ResetToDefaults();
    m_map.Settle();
    EXPECT_TRUE(Shows(eRoads, SampleLink::MainRoad));
    EXPECT_FALSE(Shows(eAreas, SampleArea::Building)) << "not from so far away";
}

TEST_F(SceneMapView, ShadingDarkensTheLakeTowardTheLowerEdge) {
    m_map.GetPreferences().GetExtension<z48Api::IMapPreferences2>()->SetFadeEnabled(true);
    Show({300, -1900}, 78);
    // Compares the lowest colour byte 40 pixels above and below the middle of the lake. It must
    // fall by more than 5, so that a rounding difference doesn't pass for shading.
    EXPECT_GT((GetPixel(kSide / 2, kSide / 2 - 40) & 0xFF) - 5, GetPixel(kSide / 2, kSide / 2 + 40) & 0xFF);
}

TEST_F(SceneMapView, TheSkyShowsInAFlatLookUnlessItIsSwitchedOff) {
    m_map.GetPreferences().Set3DMode(true, false, nullptr);
    m_map->SetPitch(15);
    Show({0, 0}, 88);
    // The second row from the top lies above the horizon at this low pitch.
    const TRgba sky = GetPixel(kSide / 2, 1);
    EXPECT_GT(sky >> 16 & 0xFF, (sky & 0xFF) + 60);
    m_map.GetPreferences().GetExtension<z48Api::IMapPreferences2>()->SetSkyEnabled(false);
    m_map.Settle();
    EXPECT_NE(GetPixel(kSide / 2, 1), sky);
}

TEST_F(SceneMapView, ASteadyFrameTakesNoMemory) {
    for (const bool isTilted : {false, true}) {
        m_map.GetPreferences().Set3DMode(isTilted, false, nullptr);
        Show({0, 0}, 92);
        // The first frame after a change of view may still ask for memory. The second shows the
        // same view and must do without.
        m_map->RenderFrame();
        const int32_t frames = m_map.listener.frames;
        const HeapRequests requests;
        m_map->RenderFrame();
        EXPECT_EQ(requests.GetCount(), 0);
        // Proves that the frame was drawn and not skipped, which would also have taken no memory.
        EXPECT_EQ(m_map.listener.frames, frames + 1);
    }
}

}  // namespace
