// Names that keep their place on the ground while the view follows the vehicle or is tilted.
#include "tests/Engine/Managers/Labels/Streets/StreetFrame.h"

namespace {

// Fixture for a view that follows the vehicle. Labels keep their state from one PlaceRoads() to
// the next, so in these tests the order of the calls is part of what is checked.
class StraightNames : public StreetFrame {
protected:
    StraightNames() { m_conditions.isFollowing = true; }
};

TEST_F(StraightNames, ANameStaysOnItsSegmentWhileTheMapTurnsAndIsNeverUpsideDown) {
    AddRoad(u"Rosenweg", {{300, 200}, {340, 250}, {540, 250}});
    PlaceRoads();
    ASSERT_EQ(GetTexts(), TTexts{u"Rosenweg"});
    EXPECT_LE(GetBounds().GetCenter().GetDistance({440, 250}), 2);

    LookAtRoads(2);
    PlaceRoads();
    EXPECT_EQ(GetPiece(0).direction.y, 0);
    int32_t gaps = 0;
    for (int32_t heading = 4; heading < 360; heading += 4) {
        LookAtRoads(static_cast<float>(heading));
        PlaceRoads();
        gaps += GetTexts().empty();
        if (GetTexts().empty()) continue;
        // Pixels count y downward, so y < 0 is a name that runs upward. It may lean back to x =
        // -0.26, about 15 degrees past the vertical, before it turns over; a name that runs level
        // or down may not lean back at all.
        EXPECT_GE(GetPiece(0).direction.x, GetPiece(0).direction.y < 0 ? -0.26 : 0) << heading;
        // The segment's middle (440, 250) is 40 and 50 pixels away from the view's centre (400,
        // 300), so 64 in a straight line, and turning the map must not change that.
        EXPECT_NEAR(GetBounds().GetCenter().GetDistance(kSize / 2), 64, 3) << heading;
    }
    EXPECT_LE(gaps, 4);  // where it would flip over
}

TEST_F(StraightNames, ANameGoesUpAStreetThatIsNearlyParallelToTheWay) {
    AddRoad(u"Rosenweg", {{400, 150}, {415, 400}});
    // The street leans 15 pixels in 250, about 3 degrees, so these headings tip it to both sides
    // of the vertical.
    for (const float heading : {0.0f, 5.0f, -5.0f, 8.0f, -8.0f, 0.0f}) {
        LookAtRoads(heading);
        PlaceRoads();
        ASSERT_EQ(GetTexts(), TTexts{u"Rosenweg"}) << heading;
        EXPECT_LT(GetPiece(0).direction.y, -0.9f) << heading;
    }
}

TEST_F(StraightNames, ANewNameNeedsMoreThanOneThatIsShown) {
    AddRoad(u"Rosenweg", {{300, 300}, {500, 300}});
    const auto isShownWith = [&](const auto& change, const auto& undo) {
        PlaceRoads();
        change();
        PlaceRoads();
        const size_t kept = GetTexts().size();
        // Rank 0 makes the label count as new. Nothing else is changed between the two placings,
        // so the counts differ only by whether the name was shown before.
        m_labels[0].rank = 0;
        PlaceRoads();
        undo();
        return std::pair(kept, GetTexts().size());
    };
    constexpr std::pair<size_t, size_t> kOnlyKept = {1, 0};
    const int32_t end = 400 + GetWidth(u"Rosenweg") / 2;
    // The name is centred at 400, so this obstacle begins 4 pixels past its right end: enough room
    // to stay, too little to come.
    EXPECT_EQ(isShownWith([&] { m_obstacles = {{end + 4, 0, 800, 600}}; }, [&] { m_obstacles = {}; }), kOnlyKept);
    EXPECT_EQ(isShownWith([&] { LookAtRoads(0, 90, {0, 170}); }, [&] { LookAtRoads(); }), kOnlyKept);
    EXPECT_EQ(isShownWith([&] { m_conditions.hasHeadingJumped = true; }, [] {}), kOnlyKept);
}

TEST_F(StraightNames, ALongNameTakesTwoLinesAndKeepsThem) {
    AddRoad(u"Hoher Graben", {{385, 300}, {415, 300}});
    AddRoad(u"Hoher Graben", {{200, 200}, {400, 200}});
    AddRoad(u"Pfistergasse", {{385, 400}, {405, 400}});
    for (const float altitude : {8000.0f, 4000.0f}) {
        LookAtRoads(0, 90, {}, altitude);
        PlaceRoads();
        EXPECT_EQ(GetTexts(), TTexts{u"Hoher|Graben"});
    }
}

TEST_F(StraightNames, ChineseCharactersStandUprightAndRunDownward) {
    m_conditions.isFollowing = false;
    AddRoad(u"中山路", {{300, 400}, {400, 270}});
    AddRoad(u"人民路", {{600, 400}, {610, 200}});  // too steep
    PlaceRoads();
    ASSERT_EQ(GetTexts(), TTexts{u"中|山|路"});
    EXPECT_EQ(GetPiece(1).direction, z48PVec2<float>(1, 0));
    EXPECT_LE(GetPiece(1).at.GetDistance({350, 335}), 2);
    // The street is given from its lower end, yet the third character is below the second and to
    // its left: the text starts at the upper end.
    EXPECT_GT(GetPiece(2).at.y, GetPiece(1).at.y + m_renderer.GetFontAscent());
    EXPECT_LT(GetPiece(2).at.x, GetPiece(1).at.x);
}

class StandingNames : public StreetFrame {
protected:
    StandingNames() {
        m_conditions.isSimple3D = m_conditions.isNearView = true;
        LookAtRoads(0, 40);
    }
};

TEST_F(StandingNames, ANameStandsAboveItsRoadAndMovesWithTheGround) {
    AddRoad(u"Platz der Republik", {{300, 300}, {500, 300}});
    AddRoad(u"Platz der Republik", {{500, 300}, {700, 450}});
    AddRoad(std::u16string(1000, u'm'), {{100, 500}, {700, 500}});
    PlaceRoads();
    ASSERT_EQ(GetTexts(), TTexts{u"Platz der|Republik"});
    EXPECT_LE(GetBounds().GetMidXMaxY().GetDistance({400, 300}), 2);

    LookAtRoads(0, 40, {-380, 0});
    PlaceRoads();
    // 400 - 380 = 20, so the name is held even with its middle this close to the screen's edge.
    EXPECT_NEAR(GetBounds().GetCenter().x, 20, 2);
}

TEST_F(StandingNames, ANewNameKeepsItsDistanceAndAShownOneDoesNotJump) {
    AddRoad(u"Rosenweg", {{100, 300}, {700, 300}});
    m_obstacles = {{390, 200, 410, 400}};
    PlaceRoads();
    EXPECT_NEAR(GetBounds().maxX, 390 - 32, 4);
    // The obstacle now covers the held place, which ended at about 358. The road is still free
    // from 410 to 700, but the name is left out rather than moved there.
    m_obstacles = {{200, 200, 410, 400}};
    PlaceRoads();
    EXPECT_EQ(GetTexts(), TTexts{});

    m_obstacles.clear();
    m_arrows = {{m_controller.GetGroundPoint({390, 295}), m_controller.GetGroundPoint({410, 305})}};
    PlaceRoads();
    EXPECT_TRUE(GetBounds().IsDisjoint({390, 295, 410, 305}));
}

}  // namespace
