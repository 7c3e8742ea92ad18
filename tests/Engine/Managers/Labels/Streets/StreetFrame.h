// Frames of labels over an empty map, on which a test lays its own roads, in pixels of the screen.
#pragma once

#include <deque>

#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Labels/Streets/RoadLabels.h"
#include "Engine/MapRes/Link.h"
#include "Platform/Core/System.h"
#include "sample/card/SampleCard.h"
#include "tests/Engine/Camera/MapControllerFixture.h"
#include "tests/support/Engine/TestLayerView.h"
#include "tests/support/Engine/TestRenderer.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestText.h"

using TPixels = std::vector<vec2i>;
using TTexts = std::vector<std::u16string>;

// Roads are given as pixels and kept as places on the map: AddRoad converts them with the camera
// as it stands, PlaceRoads puts all of them through a new frame, and the getters read the result
// from m_placed. A camera that moves after AddRoad therefore sees the same roads elsewhere on the
// screen.
class StreetFrame : public RendererTest {
protected:
    static constexpr vec2i kSize = {800, 600};

    StreetFrame() : RendererTest(kSize.x, kSize.y) {
        // The font is written and the resource path set before the rendering API starts again, so
        // that texts are measured with the sample font.
        m_renderer.ReleaseFonts();
        EXPECT_TRUE(WriteFont(m_folder.Path(), kSampleFont));
        z48Platform::GetSystem()->SetAppResBasePaths(Wide(m_folder.Path()), Wide(m_folder.Path()));
        EXPECT_TRUE(m_renderer.InitRenderingAPI());
        m_layers.SetLineWidthZoomStep(m_layerView.GetAltitudeOfZoomLevel(104));
        m_controller.SetScreenSize(kSize.x, kSize.y);
        LookAtRoads();
        m_conditions = {.screen = {vec2i(), kSize}, .viewport = kSize, .zoomLevel = 99};
        EXPECT_TRUE(m_room.raster.Resize(m_conditions.screen, 1));
        m_room.placeNames.SetDistances(1, kSize.x, kSize.y);
        m_room.streetNames.SetDistances(1, kSize.x, kSize.y);
        // Comes last, as the frame is built from the conditions, the view and the room set up
        // above.
        NewFrame();
    }

    // Puts one fixed map point at pixel 400, 300, moved by the shift. Angles are in degrees, and
    // only a pitch of exactly 90 counts as flat. No new frame is made here; NewFrame or PlaceRoads
    // does that.
    void LookAtRoads(float heading = 0, float pitch = 90, const vec2i& shift = {}, float altitude = 8000) {
        m_controller.CentreOnMapPoint({720000, 0}, kSize / 2 + shift, EMoveMode::Jump, altitude,
                                      TCameraAngles{ToRadians(pitch), ToRadians(heading)});
        m_controller.UpdateView();
        m_conditions.isFlat = pitch == 90;
    }

    // Nothing of the last one is kept.
    CLabelFrame& NewFrame(ELabelKind kind = ELabelKind::SmallestRoad) {
        m_placed.Clear();
        m_room.raster.Clear();
        m_room.placeNames.Clear();
        m_room.streetNames.Clear();
        // Ends the frame before it, in the same storage, so a reference from an earlier call no
        // longer stands for that frame.
        m_frame.emplace(m_conditions, m_renderer, m_controller, TLabelStyles{m_layers, 140}, m_room, m_placed);
        m_frame->SetCurrentKind(kind);
        m_frame->oneWayArrows = m_arrows;
        // Obstacles take their room before any road is placed, so a test fills m_obstacles before
        // it calls NewFrame or PlaceRoads.
        for (const recti& box : m_obstacles) m_frame->Reserve(box);
        return *m_frame;
    }

    // The result points into m_lines and lives as long as the fixture.
    std::span<const vec2i> ToPlaces(const TPixels& pixels) {
        std::vector<vec2i>& places = m_lines.emplace_back(pixels);
        for (vec2i& point : places) point = (m_controller.GetGroundPoint(point) + vec2i(16, 16)) / kFineUnits;
        return places;
    }
    // Links of the same text are one road.
    CRoadLabel& AddRoad(z48PWTextRef text, const TPixels& pixels, ELabelKind kind = ELabelKind::SmallestRoad) {
        // The last part of the key is the index of the label: 0 for the first road, 1 for the
        // second.
        CRoadLabel& label = m_labels.emplace_back(TLabelKey{kind, {}, static_cast<uint32_t>(m_labels.size())});
        m_links.emplace_back().SetPoints(ToPlaces(pixels));
        label.link = &m_links.back();
        label.text = text;
        label.road = HashText(text);
        return label;
    }

    // A new frame with all roads.
    void PlaceRoads() {
        CLabelFrame& frame = NewFrame();
        m_roads.PrepareFrame();
        for (CRoadLabel& label : m_labels) {
            // Labels go in the order in which they were added, and the kind is set only where it
            // differs from the one before.
            if (label.kind != frame.GetCurrentKind()) frame.SetCurrentKind(label.kind);
            frame.AssignDrawOrder(m_roads.Place(frame, label), label);
        }
        // Names are drawn once all labels have had their turn, not road by road.
        m_roads.DrawStreetNames(frame);
    }

    // Of each label, with a "|" between its pieces unless they are to be joined.
    TTexts GetTexts(bool joined = false) const {
        // A label without any text keeps an empty entry, so the indices match those of the labels.
        // Two pieces "Alter" and "Markt" of label 0 give "Alter|Markt", or "AlterMarkt" when
        // joined.
        TTexts texts(m_placed.GetLabels().size());
        for (const auto& piece : m_placed.GetTexts()) {
            std::u16string& text = texts[piece.label];
            text += (joined || text.empty() ? u"" : u"|") + ToText(m_placed.GetText(piece));
        }
        return texts;
    }
    // at() throws for a piece that was not placed, which fails the test instead of reading past
    // the end.
    const CPlacedLabels::TText& GetPiece(size_t index) const { return m_placed.GetTexts().at(index); }
    recti GetBounds(size_t label = 0) const { return m_placed.GetLabels().at(label).bounds; }
    int32_t GetWidth(z48PWTextRef text) const { return MeasureName(m_renderer, text); }

    TempFolder m_folder;
    TestLayerView m_layerView;
    CLayerMgr m_layers{m_layerView};
    TestControllerScene m_controllerScene;
    CMapController m_controller{m_controllerScene};

    TLabelConditions m_conditions;
    std::vector<recti> m_obstacles;
    std::vector<recti> m_arrows;
    TLabelRoom m_room;
    CPlacedLabels m_placed;
    // Declared below all that it is built from, so it is destroyed before them.
    std::optional<CLabelFrame> m_frame;

    // Deques, since links point into the lines and labels point to links: adding at the end leaves
    // the earlier elements where they are, which a vector would not.
    std::deque<std::vector<vec2i>> m_lines;
    std::deque<CLink> m_links;
    std::deque<CRoadLabel> m_labels;
    CRoadLabels m_roads;
};
