#include <gtest/gtest.h>

#include <random>

#include "Engine/Managers/Labels/Candidates/LabelOrder.h"
#include "Engine/Managers/Labels/Candidates/PoiGroups.h"
#include "Engine/MapRes/NodData.h"
#include "tests/support/TestPlatform.h"

namespace {

using enum ELabelKind;
using ERanking = TLabelOrder::ERanking;

class Candidates : public testing::Test {
protected:
    struct TSample {
        ELabelKind kind;
        int16_t rank = 0;
        int32_t detail = 0;  // a place: whether it is important; a symbol: its row; others: their importance
    };

    CLabel& Add(const TSample& sample) {
        const TLabelKey key = {.kind = sample.kind, .item = ++m_count};
        CLabel* label = nullptr;
        if (IsCityKind(key.kind) || IsPoiKind(key.kind)) {
            auto* const point = &m_candidates.Collect<CNodeLabel>(key);
            point->node = &m_node;
            point->isImportant = sample.detail;
            point->pixel.y = sample.detail;
            label = point;
        } else if (IsOwnedKind(key.kind)) {
            auto* const owned = &m_candidates.Collect<CExtensionLabel>(key);
            owned->poi.leadsGroup = sample.detail;
            label = owned;
        } else if (IsWorldKind(key.kind)) {
            auto* const world = &m_candidates.Collect<CWorldLabel>(key);
            world->importance = static_cast<uint8_t>(sample.detail);
            label = world;
        } else if (key.kind == Waypoint) {
            auto* const waypoint = &m_candidates.Collect<CWaypointLabel>(key);
            waypoint->sortNumber = static_cast<uint16_t>(sample.detail);
            label = waypoint;
        } else {
            label = &m_candidates.Collect<CRoadLabel>(key);
        }
        label->rank = sample.rank;
        return *label;
    }

    CNodeLabel& AddSymbol(const vec2i& pixel, ELabelKind kind = Logo, TTileId tile = {}) {
        auto* const symbol = &m_candidates.Collect<CNodeLabel>({kind, tile, ++m_count});
        symbol->pixel = pixel;
        return *symbol;
    }
    size_t CountGroup(const CNodeLabel& label) const {
        z48std::vector<const CNodeLabel*> group;
        CPoiGroups::FindPoiGroup(m_candidates, label, group);
        return group.size();
    }

    TestPlatform m_platform;
    CNodData m_node;
    CLabelCandidates m_candidates;
    uint32_t m_count = 0;
};

TEST_F(Candidates, TheMoreImportantOneComesFirst) {
    const struct {
        TLabelOrder order;
        TSample first, second;
    } cases[] = {
        {{}, {Motorway}, {SmallestRoad, 9}},
        {{}, {Motorway, 7}, {Motorway, 5}},
        {{ERanking::Ranked}, {SmallestRoad, 9}, {Motorway}},
        {{ERanking::Ranked}, {Hamlet}, {Motorway, 9}},
        {{ERanking::Driving}, {SmallestRoad, 9}, {Motorway, 8}},
        {{ERanking::Driving}, {SmallestRoad, 1}, {Logo}},
        {{ERanking::Driving}, {Logo, 1}, {SmallestRoad, 9}},
        {{ERanking::Driving}, {CountyNumber}, {Logo, 9}},
        {{}, {Hamlet, 0, true}, {Metropolis}},
        {{}, {Waypoint}, {Metropolis, 0, true}},
        {{}, {Metropolis, 0, true}, {Landmark}},
        {{}, {Country}, {StoreLandmark}},
        {{.landmarksFirst = true}, {StoreLandmark}, {Country}},
        {{.landmarksFirst = true}, {Landmark}, {Metropolis, 0, true}},
        {{}, {Landmark, 1}, {Landmark, 0, true}},
        {{}, {StoreLandmark, 1, true}, {StoreLandmark, 9}},
        {{}, {ImportantPoi, 0, 10}, {ImportantPoi, 9, 12}},
        {{}, {Waypoint, 0, 4}, {Waypoint, 0, 3}},
        {{}, {WorldCity, 0, 80}, {WorldCity, 0, 3}},
    };
    for (const auto& [order, first, second] : cases) {
        SCOPED_TRACE(m_count / 2);
        const CLabel &later = Add(second), &earlier = Add(first);
        EXPECT_TRUE(order.LabelPrecedes(earlier, later));
        EXPECT_FALSE(order.LabelPrecedes(later, earlier));
    }
}

TEST_F(Candidates, GetTheSameOrderHoweverTheyWereFound) {
    std::mt19937 random(1);
    constexpr ELabelKind kKinds[] = {Hamlet, City, Logo, ImportantPoi, Motorway, Ferry, MotorwayNumber, Green, Country};
    for (int32_t i = 0; i < 300; ++i)
        Add({kKinds[random() % std::size(kKinds)], static_cast<int16_t>(random() % 3),
             static_cast<int32_t>(random() % 5)});
    const auto sort = [&](ERanking ranking) {
        std::ranges::shuffle(m_candidates.GetAll(), random);
        TLabelOrder{ranking}.SortLabels(m_candidates.GetAll());
        std::vector<TLabelKey> keys;
        for (const auto& label : m_candidates.GetAll()) keys.push_back(label->key);
        return keys;
    };
    for (const ERanking ranking : {ERanking::WithinKind, ERanking::Ranked}) EXPECT_TRUE(sort(ranking) == sort(ranking));
    EXPECT_EQ(sort(ERanking::Driving).size(), 300u);
}

TEST_F(Candidates, SymbolsThatAreCloseTogetherStandForEachOther) {
    CPoiGroups groups;
    CPoiGroups::TView view = {.symbolSize = {24, 24}};
    CNodeLabel &first = AddSymbol({-1, 47}), &member = AddSymbol({22, 70}), &drawn = AddSymbol({0, 48});
    drawn.state = CNodeLabel::EState::Drawn;
    const CNodeLabel* const apart[] = {&AddSymbol({-25, 47}), &AddSymbol({0, 47}, ImportantPoi),
                                       &AddSymbol({0, 47}, Logo, {1, 1, 1}), &drawn};
    groups.GroupPoiIcons(m_candidates, view);
    EXPECT_EQ(member.representative, first.key);
    EXPECT_EQ(CountGroup(first), 2u);
    EXPECT_TRUE(first.standsForGroup);
    for (const CNodeLabel* other : apart) EXPECT_EQ(CountGroup(*other), 0u);

    // It leaves farther out than it has joined, and only when the view zooms in.
    drawn.pixel.x = 500;
    for (const auto& [x, hasZoomedIn, stays] : {std::tuple{26, true, true}, {27, false, true}, {27, true, false}}) {
        member.pixel.x = x;
        view.hasZoomedIn = hasZoomedIn;
        groups.GroupPoiIcons(m_candidates, view);
        EXPECT_EQ(member.state == CNodeLabel::EState::Grouped, stays) << x;
        EXPECT_EQ(first.standsForGroup, stays) << x;
    }

    member.pixel.x = 22;
    groups.GroupPoiIcons(m_candidates, view);
    ASSERT_EQ(CountGroup(member), 2u);
    m_candidates.RemoveIf([&](const CLabel& label) { return &label == &first; });
    groups.GroupPoiIcons(m_candidates, view);
    EXPECT_EQ(member.state, CNodeLabel::EState::Free);
}

}  // namespace
