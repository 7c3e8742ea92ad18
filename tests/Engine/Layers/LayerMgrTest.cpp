/*
 * Drives one CLayerMgr through a view whose altitude, mode, scale and night flag are set by hand,
 * and checks colours, widths, fonts, visibility and the file of levels. Visibility follows the
 * altitude passed to UpdateVisibility, so that call comes after the view has moved; widths and
 * fonts follow SetLineWidthZoomStep instead. Refused calls are recognised by their result, by
 * outputs that keep their old value and by messages counted in the log.
 */
#include "Engine/Layers/LayerMgr.h"

#include "tests/support/Engine/TestLayerView.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;
using enum ILayerManager::EGroup;
using ELine = CLayerMgr::ELine;

namespace {

class LayerMgr : public PlatformTest {
protected:
    // The view has to move first, because its new altitude is what UpdateVisibility is given.
    void Show(int32_t level, bool topDown = true) {
        m_view.GoTo(level);
        m_layers.UpdateVisibility(m_view.altitude, topDown);
    }

    TestLayerView m_view;
    CLayerMgr m_layers{m_view};
};

TEST_F(LayerMgr, GivesTheColoursOfDayAndNight) {
    TRgba color = 0;
    EXPECT_TRUE(m_layers.GetLayerColor(eRoutes, eRouteRoadBlock, eColor1, color));
    EXPECT_EQ(color, 0xFF08E4F8u);
    m_view.night = true;
    EXPECT_TRUE(m_layers.GetLayerColor(eRoads, 0, eColor0, color));
    EXPECT_EQ(color, 0xFF101C30u);
    // At night only the night value is replaced; the day value is read back unchanged below. Red
    // and blue keep their upper five bits and green its upper six, so 0xFF becomes 0xF8 or 0xFC,
    // while alpha 0x12 stays whole.
    EXPECT_TRUE(m_layers.SetLayerColor(eRoads, 0, eColor0, 0x12FFFFFF));
    EXPECT_EQ(m_view.redraws, 1);
    EXPECT_TRUE(m_layers.GetLayerColor(eRoads, 0, eColor0, color));
    EXPECT_EQ(color, 0x12F8FCF8u);
    m_view.night = false;
    EXPECT_TRUE(m_layers.GetLayerColor(eRoads, 0, eColor0, color));
    EXPECT_EQ(color, 0xFF187CC8u);

    m_log.Clear();
    // A layer without this colour is refused silently, but a layer or group out of range is logged
    // too. None of the three calls touches the output.
    EXPECT_FALSE(m_layers.GetLayerColor(eRoads, 0, eColor3, color));
    EXPECT_TRUE(m_log.GetLines().empty());
    EXPECT_FALSE(m_layers.GetLayerColor(eRoads, 12, eColor0, color));
    EXPECT_FALSE(m_layers.GetLayerColor(static_cast<ELayerGroup>(7), 0, eColor0, color));
    EXPECT_EQ(color, 0xFF187CC8u);
    EXPECT_EQ(m_log.Count("nLayerID < eRoadsLayerAll"), 1u);
    EXPECT_EQ(m_log.Count("Invalid layer group!"), 1u);
}

TEST_F(LayerMgr, FollowsTheZoomWithWidthsAndFonts) {
    EXPECT_EQ(m_layers.GetLineWidth(eRoads, 0, ELine::Inner), 0) << "no zoom step yet";
    TLayerFont font;
    // Levels 46 and 47, like 117 and 118, lie on either side of a change of step. Road widths are
    // halved and outlines are not: level 118 gives 13.225 / 2 * 4 = 26.45 and 0.6876 * 4 = 2.7504.
    static constexpr struct {
        int32_t level;
        float road, outline, font;
        int32_t fontLevel;
    } kCases[] = {{17, 0.0529f / 2, 0.2116f, 2.02f, 29},
                  {46, 0.0529f / 2, 0.2116f, 2.02f, 29},
                  {47, 0.2664f / 2, 0, 2.02f, 37},
                  {117, 9.258f / 2, 0.5819f, 3.05f, 100},
                  {118, 13.225f / 2, 0.6876f, 3.05f, 105}};
    for (const auto& test : kCases) {
        m_view.GoTo(test.level);
        // The argument stays 0; the step comes from the view's level, so GoTo has to precede this
        // call.
        m_layers.SetLineWidthZoomStep(0);
        EXPECT_FLOAT_EQ(m_layers.GetLineWidth(eRoads, 0, ELine::Inner), test.road * 4) << test.level;
        EXPECT_FLOAT_EQ(m_layers.GetLineWidth(eRoads, 0, ELine::Outline), test.outline * 4) << test.level;
        EXPECT_TRUE(m_layers.GetLayerFontItemProperty(eSymbols, 4, font));
        EXPECT_EQ(font.size, test.font) << test.level;
        EXPECT_EQ(font.zoomLevel, test.fontLevel) << test.level;
    }
    EXPECT_FLOAT_EQ(m_layers.GetScaledLineWidth(eRoutes, eRoute, ELine::Inner), 6.8779f * 4 * 100);
    EXPECT_EQ(m_layers.GetLineWidth(eRoutes, 2, ELine::Inner), 0) << "drawn with the route's own";

    // Less than a hundredth of a millimetre is nothing, and so is what is no number.
    for (const float width : {0.015f, std::nanf(""), -5.0f}) {
        // Four colours come before the widths, so item 4 + 21 is the width of step 21, in use
        // since level 118. The 0.015 falls under the limit because it is halved, to 0.0075.
        m_layers.GetLayers().Find(eRoads, 0)->GetItems()[4 + 21].GetCurrentValue().Set(TLayerWidth{width, width, 1});
        EXPECT_EQ(m_layers.GetLineWidth(eRoads, 0, ELine::Inner), 0) << width;
    }
    EXPECT_EQ(m_layers.GetLineWidth(eCities, 0, ELine::Inner), 0);
    EXPECT_EQ(m_log.Count("Invalid group = 4"), 1u);
}

TEST_F(LayerMgr, KnowsTheLayersOfNodesAndLabels) {
    static constexpr struct {
        uint32_t kind, modifier;
        int32_t group;
        uint32_t layer;
    } kNodes[] = {{0, 0, eCities, 0}, {4, 0, eCities, 2}, {7, 0, eCities, 4},          {8, 0, eGps, 99},
                  {11, 0, ePois, 0},  {13, 0, ePois, 4},  {13, 1, ePois, eWeatherPoi}, {14, 1, eSymbols, 0}};
    for (const auto& test : kNodes) {
        // Kind 8 succeeds without writing either output, so its row expects these starting values.
        ELayerGroup group = eGps;
        uint32_t layer = 99;
        EXPECT_TRUE(CLayerMgr::GetLayerFromMapNode(test.kind, group, layer, test.modifier));
        EXPECT_EQ(group, test.group) << test.kind;
        EXPECT_EQ(layer, test.layer) << test.kind;
    }
    ELayerGroup group = eGps;
    uint32_t layer = 99;
    EXPECT_FALSE(CLayerMgr::GetLayerFromMapNode(16, group, layer, 0));
    EXPECT_FALSE(CLayerMgr::GetLayerFromLabelType(42, group, layer));
    EXPECT_EQ(layer, 99u);
    EXPECT_TRUE(CLayerMgr::GetLayerFromLabelType(36, group, layer));
    EXPECT_EQ(group, eSymbols);
    EXPECT_EQ(layer, 12u);
    EXPECT_TRUE(CLayerMgr::GetRoadNameLayer(eTunnel, layer));
    EXPECT_EQ(layer, 15u);
    EXPECT_FALSE(CLayerMgr::GetRoadNameLayer(12, layer));
}

TEST_F(LayerMgr, ShowsLayersFromTheirLevelsOn) {
    // The level is a strict limit: this road has 62 in the file of levels, so it is still hidden
    // at 62 and shows at 63.
    Show(62);
    EXPECT_FALSE(m_layers.GetLayerVisibility(eRoads, eMotorWay)) << "only below the altitude of its level";
    Show(63);
    EXPECT_TRUE(m_layers.GetLayerVisibility(eRoads, eMotorWay));
    EXPECT_FALSE(m_layers.GetLayerVisibility(eRoads, 1));
    EXPECT_FALSE(m_layers.GetLayerVisibility(eAreas, 17));
    EXPECT_TRUE(m_layers.IsLayerInZoomRange(eRoads, eMotorWay));
    EXPECT_FALSE(m_layers.IsLayerInZoomRange(eRoads, 1));

    m_view.altitude = 8000;
    EXPECT_FALSE(m_layers.IsBelowLowAltitudeLimit());
    m_view.altitude = 7999;
    EXPECT_TRUE(m_layers.IsBelowLowAltitudeLimit());

    // The view that moves has levels of its own.
    EXPECT_EQ(m_layers.SetMovingLevel(eRoads, 0, 110), KNoError);
    EXPECT_EQ(m_view.levelChanges, 1);
    m_view.mode = CLayer::eMoving;
    // User levels are 17 below those of Show and the file. The 110 set above reads back as 104
    // further down, which is 121 here, so even at 121 the moving view does not show the road.
    Show(121);
    EXPECT_FALSE(m_layers.GetLayerVisibility(eRoads, eMotorWay));
    m_view.mode = CLayer::eZooming;
    Show(121);
    EXPECT_TRUE(m_layers.GetLayerVisibility(eRoads, eMotorWay));
    // Switched off for the still view, a layer is off.
    EXPECT_EQ(m_layers.SetStillViewLevel(eRoads, 0, -1), KNoError);
    // The new level counts without another Show, and the -1 of the still view counts although the
    // mode is zooming.
    EXPECT_FALSE(m_layers.GetLayerVisibility(eRoads, eMotorWay));
    EXPECT_EQ(m_layers.SetStillViewLevel(eRoads, 0, 45), KNoError);
    EXPECT_TRUE(m_layers.GetLayerVisibility(eRoads, eMotorWay));
    EXPECT_EQ(m_layers.GetStillViewLevel(eRoads, 0), 45);
    EXPECT_EQ(m_layers.GetMovingLevel(eRoads, 0), 104);
    EXPECT_EQ(m_layers.GetDefaultMovingLevel(eRoads, 0), 45);

    // Waters are one thing for the user.
    EXPECT_EQ(m_layers.SetStillViewLevel(eAreas, 7, -1), KNoError);
    // Layer 9 goes off together with the entry that was set. Index 14 finds nothing although there
    // is an area layer 14, because the index runs over the fourteen listed areas, 0 to 13.
    EXPECT_EQ(m_layers.GetLayers().Find(eAreas, 9)->GetLevels()[CLayer::eStill], -1);
    EXPECT_EQ(m_layers.GetStillViewLevel(eAreas, 14), KNotFound);
    EXPECT_EQ(m_layers.SetZoomingLevel(7, 0, 1), KNotSupported);
    EXPECT_EQ(m_layers.GetStillViewLevel(ePois, 0), 93);
}

TEST_F(LayerMgr, LeavesOutNamesOfSmallRoadsInAViewThatLooksAhead) {
    m_view.following = true;
    for (const auto& [altitude, topDown, visible] :
         {std::tuple(400.0f, false, false), {400.0f, true, true}, {380.0f, false, true}}) {
        // Symbol layer 8 is hidden only at 400 when not seen from the top; coming down to 380 or
        // looking straight down brings it back.
        m_layers.UpdateVisibility(altitude, topDown);
        EXPECT_EQ(m_layers.GetLayerVisibility(eSymbols, 8), visible) << altitude;
        EXPECT_TRUE(m_layers.GetLayerVisibility(eSymbols, 7));
    }
}

TEST_F(LayerMgr, ShowsPointsOfInterestThatAreLargeEnough) {
    // 2.6 mm are 26 pixels.
    for (const auto& [scale, important, simple] :
         {std::tuple(0.3f, true, true), {0.26f, false, true}, {0.25f, false, false}}) {
        m_view.scale = scale;
        Show(121);
        // At 0.26 the simple points just reach the limit of 26 pixels and at 0.25 they miss it;
        // the very important ones are already gone at 0.26.
        EXPECT_EQ(m_layers.GetLayerVisibility(ePois, eVeryImportantPoi), important) << scale;
        EXPECT_EQ(m_layers.GetLayerVisibility(ePois, eSimplePoi), simple) << scale;
    }
    EXPECT_TRUE(m_layers.PoiIconFits(26));
    EXPECT_FALSE(m_layers.PoiIconFits(25));

    m_view.scale = 1;
    m_view.poiTypes = {5};
    Show(121);
    // With only type 5 switched on, layers 0 and 2 refuse type 6, but layer 3 shows it all the
    // same. Modifier 88 is hidden in layer 0 and shown in layer 2.
    static constexpr struct {
        ELayerGroup group;
        uint32_t layer, modifier;
        bool isVisible;
    } kCases[] = {
        {ePois, 0, 5, true},   {ePois, 0, 6, false},   {ePois, 2, 5, true},   {ePois, 2, 6, false},
        {ePois, 0, 88, false}, {ePois, 2, 88, true},   {ePois, 3, 6, true},   {ePois, 4, 117, false},
        {ePois, 8, 0, false},  {eCities, 0, 2, false}, {eCities, 1, 2, true}, {eCities, 0, 5, true},
        {eCities, 0, 0, true},
    };
    for (const auto& test : kCases) {
        EXPECT_EQ(m_layers.GetLayerVisibility(test.group, test.layer, test.modifier), test.isVisible)
            << test.group << '/' << test.layer << '/' << test.modifier;
    }
}

TEST_F(LayerMgr, KeepsItsLevelsInAFile) {
    TempFolder folder;
    const std::string file = folder / "levels.dat";
    const CStringImpl path(z48PWString{z48PATextRef(file)});
    EXPECT_EQ(m_layers.SetZoomingLevel(eRoads, 0, 3), KNoError);
    ASSERT_EQ(m_layers.SaveLayersVisibilities(path, false), KNoError);
    EXPECT_EQ(m_layers.SaveLayersVisibilities(path, false), KAlreadyExists);
    const std::string text = ReadFile(file);
    // The numbers are the still, moving and zooming levels. The 3 set above is written as 3 + 17 =
    // 20.
    EXPECT_EQ(text.substr(0, 34), "R100: 62, 62, 20\r\nR080: 87, 87, 87");
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 72);

    m_layers.SetZoomingLevel(eRoads, 0, 4);
    ASSERT_EQ(m_layers.LoadLayersVisibilities(path), KNoError);
    EXPECT_EQ(m_layers.GetZoomingLevel(eRoads, 0), 3);
    // Loading replaces the default as well as the level in use.
    EXPECT_EQ(m_layers.GetDefaultZoomingLevel(eRoads, 0), 3);

    // Lines may be missing; those with the same letters count in their order.
    WriteFile(file, "ROUT: 20, 21, 22\r\nROUT: 30, -1, 32\r\n");
    ASSERT_EQ(m_layers.LoadLayersVisibilities(path), KNoError);
    // The 21 of the first line becomes 21 - 17 = 4. The -1 of the second is kept as it is, and
    // entries without a line keep their levels.
    EXPECT_EQ(m_layers.GetMovingLevel(eRoutes, 0), 4);
    EXPECT_EQ(m_layers.GetMovingLevel(eRoutes, 2), -1);
    EXPECT_EQ(m_layers.GetMovingLevel(eRoutes, 3), 51);
    EXPECT_EQ(m_layers.GetZoomingLevel(eRoads, 0), 3);

    // A bare line feed, no line end, too few numbers and bytes that are no digits each make the
    // load fail, and the still level stays 45 even where its own number is readable.
    for (const char* damaged : {"R100: 1, 2, 3\n", "R100: 1, 2", "R100: 1,", "R100: 1\xFF\xFF, 2, 3\r\n"}) {
        WriteFile(file, damaged);
        EXPECT_EQ(m_layers.LoadLayersVisibilities(path), KIoError);
        EXPECT_EQ(m_layers.GetStillViewLevel(eRoads, 0), 45) << "as it was";
    }
    EXPECT_EQ(m_layers.LoadLayersVisibilities(CStringImpl(u"/no/such/file")), KIoError);
}

}  // namespace
