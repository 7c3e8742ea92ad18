/*
 * Checks the geometry that labels rest on, using small shapes whose results can be worked out by
 * hand. Lines are measured, cut into readable runs and joined from links; polygons are scanned row
 * by row to score and find a place for an area's name; boxes are pushed into free cells. Where a
 * camera takes part, outlines go from pixels to the ground and the answer comes back to pixels, so
 * those checks allow 2 pixels. Colours are compared with the layers of the shared street fixture.
 */
#include "Engine/Graphics/Software/pgonclip.h"
#include "Engine/Managers/Labels/Geometry/AreaAnchor.h"
#include "Engine/Managers/Labels/Geometry/FreeRegions.h"
#include "tests/Engine/Managers/Labels/Streets/StreetFrame.h"

namespace {

class LabelGeometry : public StreetFrame {
protected:
    // Each as its corners.
    static std::vector<TPixels> CutRuns(const TPixels& line) {
        CLabelPathList runs;
        CutIntoRuns(line, runs);
        std::vector<TPixels> all;
        for (const TLabelPath& run : runs.Get()) {
            vec2d corner = run.GetStart();
            all.push_back({ToPixel(corner)});
            // The corner is summed up unrounded and only its copy is turned into a pixel, so
            // rounding errors do not add up along the run.
            for (const TSegmentDir& step : run.GetSteps()) all.back().push_back(ToPixel(corner += step.GetWay()));
        }
        return all;
    }

    CAreaAnchorFinder m_areas;
};

TEST_F(LabelGeometry, PathsAreWalkedByDistance) {
    // The steps are 5, 0 and 20 long, 25 in all. The repeated point gives a step without length,
    // which must not upset the walk.
    const TPixels line = {{10, 10}, {13, 14}, {13, 14}, {13, 34}};
    TLabelPath path, part;
    path.Assign(line);
    EXPECT_EQ(PolylineLength(line), 25);
    // Distance 15 is 5 along the first step and 10 down the last, so (13, 24). Past the end the
    // last point is returned, and a negative distance gives the last point too, not the first.
    const std::pair<double, vec2i> points[] = {
        {0, {10, 10}}, {15, {13, 24}}, {25, {13, 34}}, {99, {13, 34}}, {-1, {13, 34}}};
    for (const auto& [distance, point] : points) {
        EXPECT_EQ(path.PointAt(distance), point) << distance;
        EXPECT_EQ(PointAtDistance(line, distance), point) << distance;
    }
    part.ExtractSubPath(path, 10, 20);
    EXPECT_EQ(part.GetLength(), 10);
    EXPECT_EQ(part.PointAt(0), vec2i(13, 19));
}

TEST_F(LabelGeometry, LinesAreCutIntoRunsFromLeftToRight) {
    // The second line, a U on its side, shows the rule: its lower arm is drawn from right to left
    // and comes out reversed, and the upright between the arms becomes a run of its own that goes
    // up.
    const std::pair<TPixels, std::vector<TPixels>> cases[] = {
        {{{90, 0}, {50, 0}, {30, 0}, {0, 0}}, {{{0, 0}, {90, 0}}}},
        {{{0, 0}, {100, 0}, {100, 50}, {0, 50}}, {{{0, 0}, {100, 0}}, {{0, 50}, {100, 50}}, {{100, 50}, {100, 0}}}},
        // Upward, whichever way they lean.
        {{{0, 0}, {4, 100}}, {{{4, 100}, {0, 0}}}},
        {{{4, 0}, {0, 100}}, {{{0, 100}, {4, 0}}}},
        // Nearly vertical, a little backward.
        {{{0, 0}, {40, 60}, {37, 120}}, {{{0, 0}, {40, 60}, {37, 120}}}},
        // A slight turn, a short step, and a point twice.
        {{{0, 0}, {10, 0}, {80, 6}}, {{{0, 0}, {80, 6}}}},
        {{{0, 0}, {50, 0}, {53, 2}, {100, 10}, {100, 10}}, {{{0, 0}, {50, 0}, {100, 10}}}},
        {{{5, 5}, {5, 5}}, {}},
    };
    for (const auto& [line, runs] : cases) EXPECT_EQ(CutRuns(line), runs);
}

TEST_F(LabelGeometry, LinksAreJoinedAtTheirEnds) {
    const vec2i a(100, 100), b(200, 100), c(300, 100), d(0, 100), between(150, 50);
    // The second link starts at an inner point of the first, not at one of its ends, so it must
    // stay out of the chain. The third is drawn against the direction of the walk and has to be
    // turned round.
    CRoadLabel* const links[] = {&AddRoad(u"", {a, between, b}), &AddRoad(u"", {between, {150, 0}}),
                                 &AddRoad(u"", {c, b}), &AddRoad(u"", {d, a})};
    CLinkChain chain;
    chain.Begin(links);
    EXPECT_TRUE(std::ranges::equal(chain.ChainRoadLinks(), ToPlaces({d, a, between, b, c})));
    // The links are listed in the order they were given, 0, 2, 3, although the walk from d to c
    // passes them as 3, 0, 2.
    EXPECT_TRUE(std::ranges::equal(chain.GetChained(), std::array{links[0], links[2], links[3]}));
    // Links already used are not offered again: the second call yields the one left over, and an
    // empty result means that none remain.
    EXPECT_EQ(chain.ChainRoadLinks().size(), 2u);
    EXPECT_TRUE(chain.ChainRoadLinks().empty());
}

TEST_F(LabelGeometry, RowsCrossPolygons) {
    const TPixels cup = {{0, 0}, {10, 0}, {10, 20}, {30, 20}, {30, 0}, {40, 0}, {40, 30}, {0, 30}, {0, 0}};
    const recti envelope(0, 0, 40, 30);
    z48std::vector<int32_t> crossings;
    ScanlineCrossings(cup, 5, crossings);
    EXPECT_EQ(crossings, (z48std::vector<int32_t>{0, 10, 30, 40}));
    // A row on the bottom edge crosses nothing, and the four crossings of the previous call are
    // gone from the list.
    ScanlineCrossings(cup, 30, crossings);
    EXPECT_TRUE(crossings.empty());

    const recti inside[] = {{2, 21, 38, 28}}, across[] = {{2, 10, 38, 28}};
    EXPECT_EQ(m_areas.ScoreAreaLabelPosition({inside, 40}, envelope, cup, m_conditions.screen), 10000);
    EXPECT_EQ(m_areas.ScoreAreaLabelPosition({across, 40, 0.25}, envelope, cup, m_conditions.screen), 710);
    // With the last flag set, neither the gap in the cup nor a left end at 2, outside a screen
    // that begins at 10, takes anything off the full score.
    EXPECT_EQ(m_areas.ScoreAreaLabelPosition({across, 40, 0.25, true}, envelope, cup, {10, 0, 90, 90}), 10000);
}

TEST_F(LabelGeometry, AnAreaIsNamedWhereTheScreenShowsItWidest) {
    const auto findAnchor = [&](const TPixels& outline) -> std::optional<vec2i> {
        const auto place = m_areas.FindAreaLabelAnchor(ToPlaces(outline), m_controller, m_conditions.screen, 1);
        return place ? std::optional(m_controller.GetCamera().WorldToScreen(*place)) : std::nullopt;
    };
    // The slanted side is the line x = y, so at row 400 the visible part runs from 0 to 400 and
    // its middle is 200. The bottom edge at 500 is wider still but is not chosen.
    const std::optional<vec2i> anchor = findAnchor({{-900, 100}, {100, 100}, {500, 500}, {-900, 500}});
    ASSERT_TRUE(anchor);
    EXPECT_LE(anchor->GetDistance({200, 400}), 2);
    EXPECT_NEAR(findAnchor({{100, 100}, {300, 100}, {290, 500}, {110, 500}}).value().y, 200, 2);
    // Only 28 pixels wide, which is too narrow for a name. The next outline is wide enough but
    // lies wholly to the left of the screen.
    EXPECT_FALSE(findAnchor({{100, 100}, {128, 100}, {128, 500}, {100, 500}}));
    EXPECT_FALSE(findAnchor({{-900, 100}, {-500, 100}, {-500, 500}, {-900, 500}}));
}

TEST_F(LabelGeometry, WhatIsNamedHasItsColours) {
    using enum ELabelKind;
    using enum z48Api::ILayerManager::EGroup;
    const auto getColor = [&](ELayerGroup group, uint32_t layer, ELayerProperty property) {
        TRgba color = 0;
        EXPECT_TRUE(m_layers.GetLayerColor(group, layer, property, color));
        return color;
    };
    const TRgba black = z48MakeRgba(0, 0, 0), grey = z48MakeRgba(128, 128, 128);
    const struct {
        ELabelKind kind;
        TRgba color, outline;
    } cases[] = {
        {Motorway, getColor(eRoads, 0, eColor1), getColor(eRoads, 0, eColor0)},
        {MotorwayNumber, z48MakeRgba(200, 0, 0), black},
        {OneWay, grey, grey},
        {Railway, z48MakeRgba(255, 255, 255), black},
        {WorldWater, getColor(eAreas, 9, eColor1), getColor(eAreas, 9, eColor1)},
        {Route, getColor(eRoutes, 0, eColor1), getColor(eRoutes, 0, eColor1)},
        {City, black, black},
    };
    const TLabelStyles styles{m_layers};
    for (const auto& test : cases) {
        EXPECT_EQ(styles.GetKindColour(test.kind, false), test.color) << GetKindInfo(test.kind).code;
        EXPECT_EQ(styles.GetKindColour(test.kind, true), test.outline) << GetKindInfo(test.kind).code;
    }
}

TEST_F(LabelGeometry, ABoxMovesIntoTheNearestFreeCells) {
    const uint8_t bits[] = {0b11011110, 0b11011110, 0b11000110};
    z48std::vector<recti> regions;
    FindFreeRuns({bits, 7, 2, 10}, 25, 1, regions);
    EXPECT_EQ(regions, (z48std::vector<recti>{{3, 0, 7, 1}}));
    regions.emplace_back(0, 9, 7, 10);
    recti box(0, 4, 20, 12);
    // Regions are in cells of 10 pixels, so the first one covers x 30 to 70 and y 0 to 10. The box
    // gets there by moving 30 right and 2 up; the other region begins at y 90.
    MoveToNearestRegion(box, regions, 10, {});
    EXPECT_EQ(box, recti(30, 2, 50, 10));
    // The box is larger than its target both ways. It ends up with its left edge at 35 and its
    // bottom edge at 6.
    ShiftRectInto(box, {35, 4, 40, 6});
    EXPECT_EQ(box, recti(35, -2, 55, 6));
}

}  // namespace
