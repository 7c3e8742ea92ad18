/*
 * Draws a sample town with the test renderer and checks single pixels, pixel counts and runs of
 * equal colour against what the layers tell. Show places the camera, brings the layers up to date,
 * culls the map and ends in Render, which draws and copies the pixels; the helpers that look at
 * the picture use that copy. Settings in m_painting, m_view and the layers outlast a Render, so a
 * test can change one of them and render again to see its effect alone.
 */
#include "Engine/QTMap/MapPainter.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "Engine/Camera/ScreenShading.h"
#include "tests/support/Engine/TestCamera.h"
#include "tests/support/Engine/TestLayerView.h"
#include "tests/support/Engine/TestMapView.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/Engine/TestTileView.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/map/MapReader.h"

using enum z48Api::ILayerManager::EGroup;

namespace {

constexpr vec2i kScreen(400, 400);

// The sample town from straight above, in the engine's own style at a zoom level where everything is shown.
class MapPainter : public RendererTest {
protected:
    struct LayerView : TestLayerView {
        float GetPixelsPerMm() const override { return 10; }
        float GetMapUnitsPerPixel() const override { return unitsPerPixel; }
        float unitsPerPixel = 1;
    };

    // The log is emptied last, so that a test sees only what comes after the setup.
    MapPainter() : RendererTest(kScreen.x, kScreen.y) {
        m_camera.SetRenderer(&m_renderer);
        m_layerView.GoTo(110);
        m_log.Clear();
    }

    // Works from the camera outward: its origin gives the units per pixel, which the layer view
    // gets before UpdateVisibility, and the longitude scale, which the view gets before culling.
    // The painted and the culled box become the same one, made from place and height, which
    // replaces what a test has put there; settings such as fadeLevel or isMoving stay.
    void Show(const vec2i& place, double height = 200) {
        LookAt(m_camera, kScreen, place, height);
        m_scene.camera = m_camera.GetOrigin();
        m_layerView.unitsPerPixel = m_scene.camera.unitsPerPixel;
        m_layers.SetLineWidthZoomStep(0);
        m_layers.UpdateVisibility(m_layerView.altitude, true);
        m_view.offsets.SetLongitudeScale(m_scene.camera.longitudeScale);
        m_painting.visibleBox = m_view.visible =
            recti(place, static_cast<int32_t>(height), static_cast<int32_t>(height));
        bool complete = false;
        m_map.Culling(m_view, m_tiles, complete);
        Render();
    }
    void Render() {
        Draw([&] { EXPECT_TRUE(m_map.Render(m_painting)); });
        m_pixels = m_surface.Read();
    }

    TRgba GetColor(ELayerGroup group, uint32_t layer, CLayer::EProperty property = eColor1) const {
        TRgba color = 0;
        EXPECT_TRUE(m_layers.GetLayerColor(group, layer, property, color));
        return color;
    }
    // Pixels lie row by row: the middle of 400 by 400 is 200 * 400 + 200 = 80200.
    TRgba GetMiddle() const { return m_pixels[kScreen.y / 2 * kScreen.x + kScreen.x / 2]; }
    int32_t Count(TRgba color) const { return static_cast<int32_t>(std::ranges::count(m_pixels, color)); }
    // The colours that one passes from the middle of the screen northward, with their pixels.
    std::vector<std::pair<TRgba, int32_t>> GoNorth() const {
        std::vector<std::pair<TRgba, int32_t>> runs;
        // Rows go from the middle down to 0, 201 pixels in all. The first run therefore starts
        // inside whatever lies in the middle and covers just its northern part.
        for (int32_t y = kScreen.y / 2; y >= 0; --y) {
            const TRgba color = m_pixels[y * kScreen.x + kScreen.x / 2];
            if (runs.empty() || runs.back().first != color) runs.emplace_back(color, 0);
            ++runs.back().second;
        }
        return runs;
    }

    // The middle of the street's longest straight piece.
    vec2i OnStreet(const std::u16string& name) const {
        vec2i place;
        int64_t longest = 0;
        for (const SampleLink& link : m_region.links) {
            for (size_t i = 1; i < link.points.size() && link.street == m_region.FindStreet(name); ++i) {
                const int64_t length = (link.points[i] - link.points[i - 1]).GetSquaredLength();
                // The place is chosen before longest is raised; the other way round no piece would
                // ever be longer.
                if (length > longest) place = (link.points[i] + link.points[i - 1]) / 2;
                longest = std::max(longest, length);
            }
        }
        return place;
    }
    std::vector<CLink*> GetLinks(size_t roadClass) const {
        std::vector<CLink*> links;
        for (const TVisibleLinks::TEntry& entry : m_map.GetVisibleLinks().all[roadClass]) links.push_back(entry.link);
        return links;
    }

    // Members are built in this order, and later ones refer to earlier ones: m_region to m_map,
    // m_layers to m_layerView, m_painting to m_view, m_layers and m_shading.
    SampleMapOf<CQTMapMgr> m_map;
    const SampleRegion& m_region = m_map.map.files.region;
    C3DCamera m_camera{true};
    LayerView m_layerView;
    CLayerMgr m_layers{m_layerView};
    TestMapView m_view{&m_renderer};
    TestTileView m_tiles;
    CScreenShading m_shading;
    TMapPainting m_painting{m_view, m_layers, m_shading};
    std::vector<uint32_t> m_pixels;
};

TEST_F(MapPainter, AreasHaveTheColoursOfTheirLayers) {
    const struct {
        vec2d metres;
        SampleArea::EType type;
    } cases[] = {
        {{0, -1500}, SampleArea::Water},     {{3700, 1900}, SampleArea::Green},  {{1650, 1300}, SampleArea::Industry},
        {{-1100, 120}, SampleArea::BuiltUp}, {{185, 105}, SampleArea::Building}, {{-1200, -1570}, SampleArea::Green},
    };
    for (const bool night : {false, true}) {
        m_layerView.night = night;
        for (const auto& [metres, type] : cases) {
            Show(GetTownPlace(metres));
            EXPECT_EQ(GetMiddle(), GetColor(eAreas, type)) << metres.x << ", " << metres.y;
        }
    }
    for (const TestLog::TLine& line : m_log.GetLines()) EXPECT_LT(line.level, ELogLevel::Warning) << line.text;
}

TEST_F(MapPainter, AreasGiveWayToWhatLiesBelowTheMap) {
    Show(GetTownPlace({0, -1500}));
    m_painting.fadeLevel = 0;
    Render();
    EXPECT_EQ(GetMiddle(), m_scene.background);
    // The level goes back to 255 before the imagery is switched on, so that each setting alone has
    // to keep the water away.
    m_painting.fadeLevel = 255;
    m_painting.isOverImagery = true;
    Render();
    EXPECT_EQ(GetMiddle(), m_scene.background);
}

// These streets run from west to east.
TEST_F(MapPainter, RoadsAreAsWideAsTheirLayersTell) {
    const struct {
        std::u16string name;
        SampleLink::EClass roadClass;
    } cases[] = {{u"Neuenburgstrasse", SampleLink::MainRoad},
                 {u"Torgasse", SampleLink::LocalRoad},
                 {u"Parkstrasse", SampleLink::Street}};
    for (const auto& [name, roadClass] : cases) {
        Show(OnStreet(name));
        const auto runs = GoNorth();
        ASSERT_GE(runs.size(), 3u);
        EXPECT_EQ(runs[0].first, GetColor(eRoads, roadClass));
        // The run starts at the street's middle, so the inner width is compared with the distance
        // from there to the outline, not with the whole street.
        EXPECT_NEAR(runs[0].second, m_layers.GetLineWidth(eRoads, roadClass, CLayerMgr::ELine::Inner), 1.5);
        EXPECT_EQ(runs[1].first, GetColor(eRoads, roadClass, eColor0));
        EXPECT_NEAR(runs[1].second, m_layers.GetLineWidth(eRoads, roadClass, CLayerMgr::ELine::Outline), 1);
    }
}

TEST_F(MapPainter, TollRoadsHaveAnOutlineOfTheirOwn) {
    Show(OnStreet(u"Neue Brücke"));
    EXPECT_EQ(GoNorth()[1].first, GetColor(eSymbols, eTollWay));
    m_layers.GetLayers().Find(eSymbols, eTollWay)->SetEnabled(false);
    Render();
    EXPECT_EQ(GoNorth()[1].first, GetColor(eRoads, SampleLink::MainRoad, eColor0));
}

TEST_F(MapPainter, TunnelsAreOrdinaryRoadsWithoutTheirLayer) {
    Show(OnStreet(u"Buchwaldtunnel"));
    EXPECT_EQ(GetMiddle(), GetColor(eRoads, eTunnel));
    EXPECT_EQ(Count(GetColor(eRoads, eMotorWay)), 0);
    m_layers.GetLayers().Find(eRoads, eTunnel)->SetEnabled(false);
    Render();
    EXPECT_EQ(GetMiddle(), GetColor(eRoads, eMotorWay));
}

// The road to the marsh passes below the motorway and crosses the railway.
TEST_F(MapPainter, WhatCrossesLiesInItsOrder) {
    Show(GetTownPlace({-2900, 1650}));
    const int32_t motorway = Count(GetColor(eRoads, eMotorWay, eColor0));
    // Leaves out the classes after the motorway. The same tiles are rendered again without
    // culling, so only the other roads can make a difference.
    m_view.lastClass = eMotorWay;
    Render();
    EXPECT_EQ(Count(GetColor(eRoads, eMotorWay, eColor0)), motorway) << "no road hides any of its outline";

    m_view.lastClass = SIZE_MAX;
    Show(GetTownPlace({-3190, 950}));
    const auto countRailway = [&] {
        return Count(GetColor(eAreas, eRailway, eColor0)) + Count(GetColor(eAreas, eRailway, eColor1));
    };
    const int32_t below = countRailway();
    EXPECT_NEAR(Count(GetColor(eAreas, eRailway, eColor1)), below / 2, below / 10) << "dashes as long as their gaps";
    // Drawn above the roads, the railway regains the pixels that the crossing road had covered,
    // more than 100 of them.
    m_painting.hasRailwaysAboveRoads = true;
    Render();
    EXPECT_GT(countRailway(), below + 100);
}

// Neither condition is enough alone: moving with the values untouched keeps the outline, and so do
// values of 0 once the view rests.
TEST_F(MapPainter, LayersMayDoWithoutOutlinesWhileTheViewMoves) {
    m_painting.isMoving = true;
    Show(OnStreet(u"Neue Brücke"));
    const TRgba outline = GetColor(eRoads, SampleLink::MainRoad, eColor0);
    EXPECT_GT(Count(outline), 0);
    for (CLayerItem& item : m_layers.GetLayers().Find(eRoads, SampleLink::MainRoad)->GetItems()) {
        item.GetCurrentValue().Set(int32_t{0});
    }
    Render();
    EXPECT_EQ(Count(outline), 0);
    m_painting.isMoving = false;
    Render();
    EXPECT_GT(Count(outline), 0);
}

// The values stand on both sides of each step: 25 and 101 get eColor3, 26 and 74 eColor2, 75 and
// 99 eColor1, and 100 alone eColor0.
TEST_F(MapPainter, RoadBlocksShowBesideTheirRoad) {
    const std::pair<uint8_t, CLayer::EProperty> cases[] = {{25, eColor3}, {26, eColor2},  {74, eColor2}, {75, eColor1},
                                                           {99, eColor1}, {100, eColor0}, {101, eColor3}};
    for (const auto& [value, property] : cases) {
        Show(OnStreet(u"Neue Brücke"));
        // Show has culled anew, which drops the blocks of the case before, so only this value is
        // drawn.
        for (const CLink* link : GetLinks(SampleLink::MainRoad)) {
            const TRoadBlockItem block = {link->record, SampleLink::MainRoad, value};
            m_map.AddRoadBlocks({&block, 1}, 0);
        }
        Render();
        EXPECT_EQ(GetMiddle(), GetColor(eRoads, SampleLink::MainRoad));
        EXPECT_EQ(GoNorth()[2].first, GetColor(eRoutes, eRouteRoadBlock, property)) << +value;
    }
}

// The coarser tile has the shore a few map units away from where the finer ones have it.
TEST_F(MapPainter, ACoarserTileStandsInOnlyWhereOneIsMissing) {
    const SampleMap& files = m_map.map.files;
    m_view.lastClass = eMotorWay;
    m_tiles.level = 3;
    const TTileId parent = files.GetTileAt(GetTownPlace({0, 0}), 2);
    const vec2i place = GetTownPlace({0, -480});
    const TTileId here = files.GetTileAt(place, 3);
    // The sibling in the same column and the other row: for row 5, 1 - 5 % 2 = 0 picks the child
    // in row 4.
    const TTileId other = parent.GetChild(here.GetColumn() % 2, 1 - here.GetRow() % 2);
    const auto show = [&] {
        Show(place);
        // The box of Show is replaced by one just inside the coarser tile, so that its four
        // children are wanted and no neighbour is.
        m_view.visible = files.GetTileRect(parent);
        m_view.visible.Deflate(1, 1);
        bool complete = false;
        m_map.Culling(m_view, m_tiles, complete);
        Render();
        return m_pixels;
    };
    const std::vector<uint32_t> fine = show();
    m_tiles.level = 2;
    const std::vector<uint32_t> coarse = show();
    ASSERT_NE(fine, coarse);

    m_tiles.level = 3;
    m_map.RemoveTile(other);
    EXPECT_TRUE(show() == fine);
    EXPECT_FALSE(m_map.GetCoveredNodes().empty());
    m_map.RemoveTile(here);
    EXPECT_TRUE(show() == coarse);
}

TEST_F(MapPainter, TilesThatAreToComeAreChequered) {
    const vec2i place = GetTownPlace({0, -1500});
    const TTileId tile = m_map.map.files.GetTileAt(place, SampleMap::kFinestLevel);
    m_map.RemoveTile(tile);
    Show(m_map.map.files.GetTileRect(tile).GetCenter());
    const TRgba water = GetColor(eAreas, SampleArea::Water);
    const int32_t all = Count(water);
    m_painting.marksMissingTiles = true;
    Render();
    EXPECT_NEAR(Count(water), all / 2, all / 50);
    // The first run may start within a square, the third is a whole one of about 6 pixels.
    EXPECT_NEAR(GoNorth()[2].second, 6, 1);

    // Once, however many tiles are missing there.
    m_map.RemoveTile(tile.GetParent());
    Show(m_map.map.files.GetTileRect(tile).GetCenter());
    // std::unique drops only equal neighbours, so the pixels are sorted first; what is left is the
    // number of different colours.
    std::ranges::sort(m_pixels);
    EXPECT_EQ(std::unique(m_pixels.begin(), m_pixels.end()) - m_pixels.begin(), 2);
}

TEST_F(MapPainter, TheWholeTownTakesFewCallsAndNoMemory) {
    Show(GetTownPlace({0, 0}), 3000);
    ASSERT_TRUE(m_map.GetCoveredNodes().empty());
    constexpr uint32_t kColours = 40;
    const TFrameCounts counts = m_renderer.GetFrameCounts();
    EXPECT_GT(counts.vertices, 10000u);
    // The division allows a further call for each full buffer of vertices, on top of one per
    // colour.
    EXPECT_LE(counts.drawCalls, kColours + counts.vertices / COpenGLBuffer::kMaxVertices);
    // Counting starts after Show has drawn the same picture once, by when the buffers have grown.
    const HeapRequests requests;
    Render();
    EXPECT_EQ(requests.GetCount(), 0);
}

}  // namespace
