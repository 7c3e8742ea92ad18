// The roads of the sample town, named by the running engine.
#include <map>
#include <set>

#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Layers/LayerMgr.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/TestText.h"

namespace {

// Runs the whole engine on the sample town and reads back what it made of the roads. ShowTown()
// sets the level; after that the tests look either at the candidates of the view or at the labels
// finally placed.
class TownRoadLabels : public testing::Test {
protected:
    using TNames = std::set<std::u16string>;
    static constexpr recti kMapRect = {0, 0, 640, 480};

    TownRoadLabels() { m_map.phone.GetEngine().GetCommonSettings()->SetDpi(160, 160); }

    // Candidates are the labels to choose from, so a name found here need not be on the screen.
    // GetStreetNames() tells what was really placed.
    static TNames GetCandidates(bool (*isOfKind)(ELabelKind)) {
        TNames names;
        for (const auto& label : z48GetSceneMgr()->GetView()->labels.candidates.GetAll()) {
            if (isOfKind(label->kind)) names.insert(ToText(label->text));
        }
        return names;
    }
    // What is written along streets or stands above them, with the room it takes.
    static std::multimap<std::u16string, recti> GetStreetNames() {
        const CPlacedLabels& placed = z48GetSceneMgr()->GetLabelMgr()->GetPlacedLabels();
        std::map<uint32_t, std::u16string> texts;
        for (const auto& name : placed.GetNames()) {
            // The bare operator[] is there for its side effect: it enters the label with an empty
            // text, which the next loop fills.
            if (name.store == ENameStore::Streets) texts[name.label];
        }
        for (const auto& piece : placed.GetTexts()) {
            // Without the check, operator[] would also enter labels that are not street names.
            // Pieces are joined with nothing between them, so a name in several pieces counts as
            // one text.
            if (texts.contains(piece.label)) texts[piece.label] += ToText(placed.GetText(piece));
        }
        // A multimap, because the same street name can stand in several places at once.
        std::multimap<std::u16string, recti> names;
        for (const auto& [label, text] : texts) names.emplace(text, placed.GetLabels()[label].bounds);
        return names;
    }
    void HideSymbols(std::initializer_list<uint32_t> layers, int32_t level) {
        CLayerTable& table = z48GetSceneMgr()->GetLayerMgr()->GetLayers();
        // Each layer must exist in the table, since the result of Find() is used at once. Layers
        // stay off for later calls in the same test.
        for (const uint32_t layer : layers) table.Find(ELayerGroup::eSymbols, layer)->SetEnabled(false);
        m_map.ShowTown(level);
    }

    TestMap m_map{kMapRect.maxX, kMapRect.maxY};
};

TEST_F(TownRoadLabels, TheNearerTheViewTheMoreRoadsAreNamed) {
    m_map.ShowTown(72);
    EXPECT_EQ(GetCandidates(IsStreetKind), TNames{});
    EXPECT_TRUE(GetCandidates(IsRoadNumberKind).contains(u"A24"));

    m_map.ShowTown(80);
    EXPECT_TRUE(GetCandidates(IsStreetKind).contains(u"Ringstrasse"));
    EXPECT_FALSE(GetCandidates(IsStreetKind).contains(u"Fischergasse"));
    EXPECT_TRUE(GetCandidates(IsRoadNumberKind).contains(u"10"));

    m_map.ShowTown(82);
    EXPECT_TRUE(GetCandidates(IsStreetKind).contains(u"Fischergasse"));
    EXPECT_FALSE(GetCandidates(IsStreetKind).contains(u"Schlossgasse"));  // too short
    m_map.ShowTown(86);
    EXPECT_TRUE(GetCandidates(IsStreetKind).contains(u"Schlossgasse"));
}

TEST_F(TownRoadLabels, ARoadGoesOnInTheNextTile) {
    m_map.ShowTown(80);
    std::map<std::u16string, std::set<TTileId>> tiles;
    std::map<std::u16string, std::set<uint64_t>> roads;
    for (const auto& label : z48GetSceneMgr()->GetView()->labels.candidates.GetAll()) {
        if (!IsStreetKind(label->kind)) continue;
        tiles[ToText(label->text)].insert(label->key.tile);
        // The cast relies on the check above, which lets only street kinds through.
        roads[ToText(label->text)].insert(static_cast<const CRoadLabel&>(*label).road);
    }
    // At least one name must come from two tiles, or the check of the road ids below would prove
    // nothing. There, all parts of a name must carry the same id, whichever tile they come from.
    EXPECT_TRUE(std::ranges::any_of(tiles, [](const auto& of) { return of.second.size() > 1; }));
    for (const auto& [name, ids] : roads) EXPECT_EQ(ids.size(), 1u) << z48PAString(z48PWTextRef(name)).c_str();
}

TEST_F(TownRoadLabels, NumbersAndNamesAreHiddenEachByTheirOwnLayers) {
    HideSymbols({17, 18}, 82);
    EXPECT_FALSE(GetCandidates(IsRoadNumberKind).contains(u"10"));
    EXPECT_TRUE(GetStreetNames().contains(u"Fischergasse"));
    HideSymbols({4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14}, 83);
    EXPECT_TRUE(GetStreetNames().empty());
}

TEST_F(TownRoadLabels, NamesMoveWithTheMapInASlowPanAndNoneComesOrGoesInItsMiddle) {
    constexpr vec2i kStep = {3, -2};
    recti middle = kMapRect;
    // Leaves x 150 to 490 and y 150 to 330, the part in which no name may come up during the pan.
    middle.Deflate(150, 150);
    for (const int32_t level : {83, 86}) {
        m_map.ShowTown(level);
        ASSERT_GT(GetStreetNames().size(), 5u);
        m_map->StartPanning(false);
        for (int32_t frame = 0; frame < 40; ++frame) {
            const auto before = GetStreetNames();
            // The place under the centre is taken before the pan and looked up again after the
            // tick, so the shift is what the map really moved by and not what was asked for.
            const z48ApiImpl::CCoordinatesImpl place = m_map.GetPlace(kMapRect.GetCenter());
            m_map->Pan(kStep.x, kStep.y);
            m_map.Tick();
            const vec2i shift = m_map.GetPixel(place) - kMapRect.GetCenter();
            ASSERT_NE(shift, vec2i());
            // The same text within 1 pixel of the expected centre counts as the same name; the
            // tolerance takes up rounding.
            const auto holds = [](const auto& names, const std::u16string& text, const recti& box) {
                const auto [first, end] = names.equal_range(text);
                return std::any_of(first, end, [&](const auto& name) {
                    return name.second.GetCenter().GetDistance(box.GetCenter()) <= 1;
                });
            };
            const auto after = GetStreetNames();
            for (const auto& [text, box] : before) {
                // A name may go only if its moved box no longer touches the map.
                EXPECT_TRUE(!kMapRect.Intersects(box + shift) || holds(after, text, box + shift))
                    << testing::PrintToString(text) << " has gone in frame " << frame;
            }
            for (const auto& [text, box] : after) {
                // The reverse check: a name lying wholly in the middle must have been there a
                // frame earlier, one shift back. Nearer to the edges new names are allowed.
                EXPECT_TRUE(!middle.Contains(box) || holds(before, text, box - shift))
                    << testing::PrintToString(text) << " has come in frame " << frame;
            }
        }
        m_map->StopPanning();
        m_map.Settle();
    }
}

TEST_F(TownRoadLabels, NoNameFlickersInASlowPanOfTheTiltedView) {
    m_map.GetPreferences().Set3DMode(true, false, nullptr);
    m_map.ShowTown(86);
    std::map<std::u16string, std::string> shown;  // a sign for each frame
    m_map->StartPanning(false);
    for (size_t frame = 0; frame < 60; ++frame) {
        m_map->Pan(2, -2);
        m_map.Tick();
        // try_emplace() makes the row of 60 blanks only when a name is first seen; later frames
        // just set their sign in it. The 60 must not be less than the number of frames, or the
        // index would run past the string.
        for (const auto& name : GetStreetNames()) shown.try_emplace(name.first, 60, ' ').first->second[frame] = '#';
    }
    m_map->StopPanning();
    EXPECT_GT(shown.size(), 3u);
    for (const auto& [name, frames] : shown) {
        // A name that comes or goes once is fine, as in "  ####". What must not occur is one shown
        // for only one or two frames between gaps, or missing for one or two between frames that
        // show it.
        for (const char* blink : {" # ", " ## ", "# #", "#  #"}) {
            EXPECT_EQ(frames.find(blink), frames.npos) << testing::PrintToString(name) << frames;
        }
    }
}

}  // namespace
