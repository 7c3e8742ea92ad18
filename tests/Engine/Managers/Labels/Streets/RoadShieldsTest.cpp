/*
 * Checks the way of a road number onto its shield: the text is cleaned, a picture is chosen by
 * country and category, and the shield is set on a segment of its road. The first two tests call
 * the functions for text and picture directly with tables of cases. The others add numbered roads,
 * let the street fixture place them, and then compare the text pieces and icons that come out.
 */
#include "tests/Engine/Managers/Labels/Streets/StreetFrame.h"

namespace {

class RoadShields : public StreetFrame {
protected:
    void AddNumber(z48PWTextRef text, const TPixels& line, const TRoadNumberClass& number = {56, 1}) {
        AddRoad(text, line, ELabelKind::MotorwayNumber).nameKind = number.category;
        // Has to follow AddRoad(), as it relies on the link just added being the last one.
        m_links.back().country = static_cast<uint8_t>(number.country);
    }
    // Places the roads itself, so a change made before the call takes effect in it, and each call
    // starts from the position the last one left.
    testing::AssertionResult StandsAt(const vec2i& pixel) {
        PlaceRoads();
        if (GetTexts().size() != 1) return testing::AssertionFailure() << GetTexts().size() << " shields";
        const vec2i at = GetPiece(0).at;
        return testing::AssertionResult(at.GetDistance(pixel) <= 2) << at.x << ", " << at.y;
    }
};

TEST_F(RoadShields, NumbersLoseWhatTheirShieldTells) {
    const struct {
        TRoadNumberClass number;
        const char16_t *text, *shown;
        // Index at which the second line starts, 0 for a single line: in "12 34" it is 3, just
        // after the space.
        int32_t secondLine = 0;
    } cases[] = {{{100, 9}, u"12-34", u"12 34", 3},
                 {{30, 1}, u"BR116", u"BR116"},
                 {{82, 3}, u"B22a Ring", u"22"},
                 {{82, 1}, u"E51", u"E51"},
                 {{177, 4}, u"DK 7 Nord", u"7 Nord"},
                 {{13, 5}, u"M1", u"M1"},
                 {{13, 8}, u"M1", u"1"},
                 {{38, 1}, u"TCH", u""},
                 {{38, 2}, u"", u""}};
    for (const auto& [number, text, shown, secondLine] : cases) {
        // A copy, because the number is cleaned in place; the text is compared only after the
        // call.
        z48PWString cleaned(text);
        EXPECT_EQ(NormalizeRoadNumber(cleaned, number), secondLine);
        EXPECT_EQ(ToText(cleaned), shown);
    }
}

TEST_F(RoadShields, EachCountryHasItsPictures) {
    constexpr TRgba kInk = z48MakeRgba(0, 0, 0), kPaper = z48MakeRgba(255, 255, 255);
    const struct {
        TRoadNumberClass number;
        int32_t icon;
        TRgba color;
        std::optional<recti> box = {};
        bool hasTwoLines = false;
    } cases[] = {{{2, 1}, 253, kPaper},
                 {{2, 2}, 285, kInk},
                 {{245, 1}, 285, kInk},
                 {{13, 5}, 439, z48MakeRgba(253, 227, 82)},
                 {{43, 7}, 285, kInk, recti(-4, -4, 24, 14)},
                 {{209, 1}, 333, kInk, recti(-8, -14, 28, 20)},
                 {{30, 1}, 322, kInk, recti(-4, 2, 24, 28), true},
                 {{100, 4}, 353, kInk, recti(-4, 1, 24, 19), true}};
    for (const auto& [number, icon, color, box, hasTwoLines] : cases) {
        // The text box is 20 by 10. An expected box of (-4, -4, 24, 14) is thus 4 pixels larger on
        // each side, and a case without one expects the shield to bring no box of its own.
        const std::optional<TRoadShield> shield = ChooseRoadShield(number, {{0, 0, 20, 10}, 2, 12, hasTwoLines});
        ASSERT_TRUE(shield);
        EXPECT_EQ(std::tuple(shield->icon, shield->textColor, shield->ownBox), std::tuple(icon, color, box));
    }
}

TEST_F(RoadShields, AShieldTakesTheLongestFreeSegmentAndStaysThere) {
    AddNumber(u"1", {{100, 100}, {200, 100}, {400, 100}, {400, 250}});
    AddNumber(u"1", {{400, 250}, {400, 300}});
    m_obstacles = {{290, 90, 310, 110}};
    // The obstacle covers the middle of the longest segment, x 200 to 400. The next longest runs
    // from y 100 to 250, and its middle is 175.
    EXPECT_TRUE(StandsAt({400, 175}));
    // Even a single digit gets a shield wider than two digits.
    EXPECT_GT(GetBounds().GetWidth(), GetWidth(u"88"));
    EXPECT_EQ(m_placed.GetIcons().at(0).id, 261);
    m_obstacles.clear();
    EXPECT_TRUE(StandsAt({400, 175}));
    // Without its remembered position the shield is placed anew and now takes the longest segment.
    m_labels[0].position.reset();
    EXPECT_TRUE(StandsAt({300, 100}));
}

TEST_F(RoadShields, FromFarAboveAShieldStandsNearTheMiddleOfItsRoad) {
    LookAtRoads(0, 90, {}, 20000);
    AddNumber(u"A1", {{20, 100}, {300, 100}, {360, 100}, {460, 100}, {780, 100}});
    // The middle one of the five points is (360, 100). The shield takes the segment before it,
    // with its middle at 330, and once that is covered the one after it, at 410. The much longer
    // segments at both ends are passed over.
    EXPECT_TRUE(StandsAt({330, 100}));
    m_obstacles = {{320, 90, 340, 110}};
    EXPECT_TRUE(StandsAt({410, 100}));
}

TEST_F(RoadShields, BothLinesOfANumberLieOnItsShield) {
    for (const int32_t category : {1, 5}) {
        m_labels.clear();
        AddNumber(u"12-345", {{100, 100}, {200, 100}}, {100, category});
        PlaceRoads();
        ASSERT_EQ(GetTexts(), TTexts{u"12|345"});
        const vec2i half(GetWidth(u"345") / 2, m_renderer.GetFontAscent() / 2);
        // Half the width of the longer line and half the ascent are taken off the upper piece's
        // position and added to the lower one's, which gives a box around both lines.
        EXPECT_TRUE(m_placed.GetIcons().at(0).box.Contains(recti(GetPiece(0).at - half, GetPiece(1).at + half)));
    }
}

}  // namespace
