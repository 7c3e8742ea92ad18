/*
 * Tests how names are laid along streets and rivers: where they stand, how they bend, and when
 * they are shortened, stacked in lines, spread out or left away. The roads are given as lines of
 * pixels, placed for a frame, and the resulting texts are read back, with a bar between the pieces
 * of a name unless they are asked for joined. Conditions, obstacles and arrows are set on the
 * fixture before placing. Widths are mostly measured with the font rather than written down, so
 * that a row can be made just too short for a name.
 */
#include <numbers>
#include <random>

#include "Engine/Managers/Labels/Fitting/StackedName.h"
#include "Platform/Geometry/Polyline2D.h"
#include "tests/Engine/Managers/Labels/Streets/StreetFrame.h"
#include "tests/support/HeapRefusal.h"

namespace {

class CurvedNames : public StreetFrame {
protected:
    // Drops the roads of the call before, but not the obstacles, arrows or conditions, which stay
    // in force until the test changes them.
    TTexts PlaceOne(z48PWTextRef name, const TPixels& line, bool joined = false) {
        m_labels.clear();
        AddRoad(name, line);
        PlaceRoads();
        return GetTexts(joined);
    }
    // A straight row from x = 50 with a point halfway: a length of 200 gives 50, 150 and 250.
    static TPixels MakeRow(int32_t length, int32_t y = 300) {
        return {{50, y}, {50 + length / 2, y}, {50 + length, y}};
    }
    static TPixels MakeWinding(std::mt19937& random, int32_t steps) {
        std::uniform_real_distribution<double> share(0, 1);
        vec2d point(share(random) * kSize.x, share(random) * kSize.y);
        double heading = share(random) * 2 * std::numbers::pi;
        TPixels line;
        while (steps-- > 0) {
            line.emplace_back(point);
            // A turn of at most 0.6 radians, about 34 degrees, either way. With steps below 45
            // pixels the road winds without folding back at once, though it may leave the frame.
            heading += (share(random) - 0.5) * 1.2;
            point += vec2d(std::cos(heading), std::sin(heading)) * (share(random) * 45);
        }
        return line;
    }
};

TEST_F(CurvedNames, ANameLiesInTheMiddleOfItsJoinedLinksOrBesideWhatIsInItsWay) {
    // Four links of 60 pixels, out of order and drawn from right to left. Joined, they reach from
    // 140 to 380, so their middle is at 260.
    for (const int32_t x : {260, 140, 200, 320}) AddRoad(u"Rosenweg", {{x + 60, 300}, {x, 300}});
    PlaceRoads();
    ASSERT_EQ(GetTexts(), TTexts{u"Rosenweg"});
    EXPECT_LE(GetBounds().GetCenter().GetDistance({260, 300}), 2);
    for (const CRoadLabel& label : m_labels) EXPECT_TRUE(label.WasDrawn());

    // Leaves 90 pixels on the left and 110 on the right, and the name moves to the right, close to
    // the obstacle. The next one leaves 20 and 30, too little for it on either side.
    m_obstacles = {{230, 280, 270, 320}};
    PlaceRoads();
    EXPECT_NEAR(GetBounds().minX, 273, 3);
    m_obstacles = {{160, 280, 350, 320}};
    PlaceRoads();
    EXPECT_EQ(GetTexts(), TTexts{});
    EXPECT_FALSE(m_labels[0].WasDrawn());
}

TEST_F(CurvedNames, ANameInTwoLinesTellsItsBoxesBeforeItIsDrawn) {
    const TTextBand band = {20, 6};
    const TSegment line = {{100, 50}, {{1, 0}, 30}};
    // A line above lifts the top from 34 to 10 and keeps the bottom at 69; a line below moves the
    // bottom to 96 and the top slightly, to 31. The sides stay at 100 and 130.
    for (const auto& [second, top, bottom] :
         {std::tuple(ESecondLine::None, 34, 69), {ESecondLine::Above, 10, 69}, {ESecondLine::Below, 31, 96}}) {
        const std::array<vec2d, 4> corners = GetLineBox(line, band, second);
        EXPECT_EQ(corners.front(), vec2d(100, top));
        EXPECT_EQ(corners.back(), vec2d(130, bottom));
    }

    CRunLayout layout;
    CStackedName name(layout);
    // One row far narrower than the name and one far wider: both lines are centred on its middle
    // either way, at 305 and at 400.
    for (const int32_t width : {10, 200}) {
        layout.Begin(NewFrame(), u"Rosen Weg", ENameStore::Streets, nullptr);
        const std::span<const recti> boxes = name.LayoutInRow({300, 300}, width, u"Rosen Weg", ELineBreak::Balanced);
        ASSERT_EQ(boxes.size(), 2u);
        EXPECT_NEAR(boxes[0].GetWidth(), GetWidth(u"Rosen"), 1);
        for (const recti& box : boxes) EXPECT_NEAR(box.GetCenter().x, 300 + width / 2, 5);
        EXPECT_LT(boxes[0].maxY, boxes[1].GetCenter().y);
        // The layout so far has told the boxes and placed nothing, so a caller can still give the
        // name up.
        EXPECT_EQ(GetTexts(), TTexts{});
        EXPECT_TRUE(layout.DrawGlyphRuns());
        EXPECT_EQ(GetTexts(), TTexts{u"Rosen|Weg"});
    }
}

TEST_F(CurvedNames, ANameAvoidsCornersAndArrowsWhereItCan) {
    EXPECT_EQ(PlaceOne(u"Rosenweg", {{100, 300}, {200, 300}, {280, 360}}), TTexts{u"Rosenweg"});
    // The legs are now 50 pixels long instead of 100. The name may go round the corner in several
    // pieces, so it is read joined.
    EXPECT_EQ(PlaceOne(u"Rosenweg", {{150, 300}, {200, 300}, {240, 330}}, true), TTexts{u"Rosenweg"});

    m_arrows = {{m_controller.GetGroundPoint({140, 295}), m_controller.GetGroundPoint({160, 305})}};
    EXPECT_EQ(PlaceOne(u"Rosenweg", MakeRow(200)), TTexts{u"Rosenweg"});
    EXPECT_TRUE(GetBounds().IsDisjoint({143, 295, 157, 305}));
    // The row now ends at 190 and the arrow takes more of it. The name is still wanted, wherever
    // it lies: an arrow is avoided, but does not forbid it as an obstacle does.
    EXPECT_EQ(PlaceOne(u"Rosenweg", MakeRow(140)), TTexts{u"Rosenweg"});
}

TEST_F(CurvedNames, OnAnyWindingRoadLettersFollowEachOtherUprightAlongIt) {
    std::mt19937 random(3);
    int32_t named = 0, bent = 0;
    m_conditions.zoomLevel = 97;
    for (int32_t i = 0; i < 400; ++i) {
        const TPixels line = MakeWinding(random, 12);
        const TTexts texts = PlaceOne(u"Philippjakobgasse", line, true);
        if (texts.empty()) continue;
        ++named;
        bent += m_placed.GetTexts().size() > 2;
        EXPECT_EQ(texts[0], u"Philippjakobgasse");
        std::optional<vec2d> end;
        for (const auto& piece : m_placed.GetTexts()) {
            // Looks at the first label alone, as a long road may carry its name again.
            if (piece.label > 0) break;
            const vec2d along(piece.direction), start(piece.at);
            const vec2d middle = start + TSegmentDir{along}.GetUp() * (m_renderer.GetFontAscent() / 2.0);
            // The direction has length one, so -0.25 lets a letter lean some 14 degrees past the
            // vertical before it counts as upside down.
            EXPECT_GT(along.x, -0.25) << i;
            EXPECT_TRUE(z48PGeometry2D::IsPointNearPolyline<int32_t>(line, ToPixel(middle), 6)) << i;
            // The gap between the end of the last piece and the start of this one, measured at
            // half the height of the letters. The first piece is compared with itself and passes.
            EXPECT_LT(end.value_or(middle).GetDistance(middle), 6.5) << i;
            end = middle + along * GetWidth(m_placed.GetText(piece));
        }
    }
    // Roads without a name are skipped above, so these two counts keep the test from passing on
    // next to nothing.
    EXPECT_GT(named, 120);
    EXPECT_GT(bent, 100);
}

TEST_F(CurvedNames, AShortRoadGetsAShorterFormOrTwoLinesOrMoreRoom) {
    m_conditions.countryStyle = GetCountryStyle(14);
    EXPECT_EQ(PlaceOne(u"Hauptstrasse", MakeRow(GetWidth(u"Hauptstr") + 14)), TTexts{u"Hauptstr"});
    // Added beside the short row, not in place of it: the motorway has room for the full name, and
    // the row must not repeat it in its short form.
    AddRoad(u"Hauptstrasse", {{500, 100}, {700, 100}}, ELabelKind::Motorway);
    PlaceRoads();
    EXPECT_EQ(GetTexts(), TTexts{u"Hauptstrasse"});  // and not again in short
    EXPECT_EQ(PlaceOne(u"Hoher Graben", MakeRow(GetWidth(u"Graben") + 6)), TTexts{u"Graben|Hoher"});
    // Piece 0 is the word on the road and piece 1 the one stacked above it. With three words,
    // piece 2 goes below.
    EXPECT_LE(GetPiece(1).at.y, GetPiece(0).at.y - m_renderer.GetTextHeight());
    EXPECT_EQ(PlaceOne(u"Zum Alten Turme", MakeRow(GetWidth(u"Turme") + 6)), TTexts{u"Alten|Zum|Turme"});
    EXPECT_TRUE(GetPiece(1).at.y < GetPiece(0).at.y && GetPiece(0).at.y < GetPiece(2).at.y);

    const int32_t length = GetWidth(u"Bühl") - 5;
    EXPECT_EQ(PlaceOne(u"Bühl", MakeRow(length)), TTexts{});
    EXPECT_EQ(PlaceOne(u"Bühl", {{50, 50}, {50 + length, 50}}), TTexts{u"Bühl"});
    m_conditions.zoomLevel = 97;
    EXPECT_EQ(PlaceOne(u"Hoher Graben", MakeRow(GetWidth(u"Graben") + 6)), TTexts{});
}

TEST_F(CurvedNames, BlanksAreDoubledAndCloseUpWordsAreSpread) {
    EXPECT_EQ(PlaceOne(u"Alte Karl-Gasse", MakeRow(300)), TTexts{u"Alte  Karl - Gasse"});
    EXPECT_EQ(PlaceOne(u"Alte -Max-", MakeRow(300)), TTexts{u"Alte  -Max-"});
    EXPECT_EQ(PlaceOne(u"Triq Tal-Ifran", MakeRow(300)), TTexts{u"Triq  Tal-Ifran"});
    m_conditions.zoomLevel = 101;
    EXPECT_EQ(PlaceOne(u"Hoher Graben", MakeRow(300)), TTexts{u"Hoher|Graben"});
    // Measured from the start of one word to the start of the other, which shows that they stand
    // much further apart than two blanks would put them.
    EXPECT_NEAR(GetPiece(1).at.x - GetPiece(0).at.x, GetWidth(u"Hoher  Graben"), 20);
    EXPECT_EQ(PlaceOne(u"Am Graben", MakeRow(300)), TTexts{u"Am  Graben"});
    // Rather in one piece than shortened.
    m_obstacles = {{50, 290, 175, 310}};
    EXPECT_EQ(PlaceOne(u"Obere Gasse", MakeRow(300)), TTexts{u"Obere  Gasse"});
}

TEST_F(CurvedNames, ArabicIsShapedAsAWholeAndAMapsOwnFormIsNot) {
    const TPixels gentle = {{100, 300}, {200, 296}, {300, 304}}, sharp = {{100, 300}, {150, 275}, {200, 300}};
    EXPECT_EQ(PlaceOne(u"شارع الملك فهد", gentle), TTexts{u"شارع  الملك  فهد"});
    EXPECT_TRUE(GetPiece(0).shaped);
    // Letters that join cannot be bent apart at the peak, and neither slope is long enough for the
    // whole name, so it is left away.
    EXPECT_EQ(PlaceOne(u"المنطقةالصناعية", sharp), TTexts{});
    // These are Arabic presentation forms, characters that already have their joined shape, stored
    // from left to right. They are laid like other letters, and shaping them again would spoil
    // them.
    const std::u16string stored = u"\uFEDA\uFEE0\uFEE4\uFEDF\uFE8D\uFEC9\uFEAD\uFE8E\uFEB7";
    EXPECT_EQ(PlaceOne(stored, gentle, true), TTexts{stored});
    EXPECT_FALSE(GetPiece(0).shaped);

    m_conditions.zoomLevel = 101;
    // The pieces run from left to right, so the word that is read first comes last.
    EXPECT_EQ(PlaceOne(u"شارع الملك", MakeRow(300)), TTexts{u"الملك|شارع"});
    // Only the first word shows in which order the name is.
    EXPECT_EQ(PlaceOne(u"דרך הגדול", MakeRow(300)).size(), 1u);
    EXPECT_TRUE(GetPiece(0).shaped && GetPiece(1).shaped);
}

TEST_F(CurvedNames, ARiverIsNamedOnceOnAScreen) {
    CAreaLabel river({ELabelKind::River});
    river.text = u"Lorne";
    LookAtRoads(0, 90, {}, 500);
    river.outline = ToPlaces({{20, 100}, {300, 120}, {310, 400}, {780, 420}});
    EXPECT_EQ(m_roads.DrawWaterLineName(NewFrame(river.kind), river), EPlacement::Placed);
    EXPECT_EQ(GetTexts(), TTexts{u"Lorne"});
    // The same frame as before, which already has this name. The longer name below therefore gets
    // a new frame.
    EXPECT_EQ(m_roads.DrawWaterLineName(*m_frame, river), EPlacement::None);

    river.text = u"Obere Lorne";
    NewFrame(river.kind);
    river.outline = ToPlaces(MakeRow(GetWidth(u"Lorne") + 6));
    EXPECT_EQ(m_roads.DrawWaterLineName(*m_frame, river), EPlacement::Placed);
    EXPECT_EQ(GetTexts(), TTexts{u"Obere|Lorne"});
    EXPECT_LT(GetPiece(0).at.y, GetPiece(1).at.y);

    LookAtRoads();  // from too far
    // Long enough for the name, so it is the view that rules it out. The outline is made after the
    // view has changed, because it starts from pixels.
    river.outline = ToPlaces(MakeRow(700));
    EXPECT_EQ(m_roads.DrawWaterLineName(NewFrame(river.kind), river), EPlacement::None);
}

TEST_F(CurvedNames, AFrameIsCompleteAndTheNextOneTakesNoMemory) {
    std::mt19937 random(5);
    m_conditions.countryStyle = GetCountryStyle(14);
    for (int32_t i = 0; i < 120; ++i)
        AddRoad(Wide("Alte Nr" + std::to_string(i % 30) + "strasse"), MakeWinding(random, 20));
    AddRoad(u"", MakeRow(700));
    AddRoad(u"   ", MakeRow(700, 100));
    AddRoad(std::u16string(1000, u'm'), MakeRow(700, 200));
    AddRoad(Wide(std::string(500, 'm') + " " + std::string(500, 'w')), MakeRow(700, 400));
    for (const int32_t level : {96, 101, 110}) {
        m_conditions.zoomLevel = level;
        // The first rounds may still enlarge the buffers for this level; the one that is counted
        // has to manage with what they left.
        for (int32_t i = 0; i < 4; ++i) PlaceRoads();
        // Read before the counting starts, since collecting the texts takes memory itself.
        const TTexts texts = GetTexts();
        EXPECT_GT(texts.size(), 20u);
        const HeapRequests requests;
        PlaceRoads();
        EXPECT_EQ(requests.GetCount(), 0);
        // Drawing once more into the finished frame must add nothing, or the frame would have left
        // out a name that had room.
        m_roads.DrawStreetNames(*m_frame);
        EXPECT_EQ(GetTexts(), texts);
    }
}

}  // namespace
