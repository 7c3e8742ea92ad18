/*
 * Tests CRoadBlockExt, the map's layer of traffic messages, as it runs inside a CMapResExtMgr.
 * Messages are put into Traffic, which the layer reaches through the scene; Update runs one frame
 * through the manager, and GetIcons, GetItems, PickAt or CollectLabels show what came of it.
 * Warnings take another way, from the messages to SearchAlarms, and need neither a frame nor a
 * visible layer. A change to the messages is told through the observer, and the items made from
 * them go.
 */
#include "Engine/MapResExt/RoadBlock.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/Managers/MapResExtMgr.h"
#include "tests/support/Engine/TestAlarmSearch.h"
#include "tests/support/Engine/TestExtensionScene.h"
#include "tests/support/Engine/TestMapView.h"
#include "tests/support/Engine/TestTileView.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/MapReader.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using z48ApiImpl::TextOf;
using TUpdateType = ITmcObserver::TUpdateType;

// All its messages are the user's.
struct Traffic final : ITmcData {
    struct TEntry {
        std::unique_ptr<CRoadBlockItem> item;
        std::vector<TRoadBlockItem> links;
        bool isActive = true;
        std::vector<TTmcLink> roads{};
        std::vector<vec2i> ends{};
    };

    int32_t GetShownCount(ESet set) const override { return set == ESet::User ? int32_t(messages.size()) : 0; }
    TMessage GetShownMessage(ESet, int32_t index) const override {
        const TEntry& entry = messages.at(index);
        const vec2i place = entry.item->GetPosition();
        return {entry.isActive, !entry.links.empty(), {place, place}, entry.item.get()};
    }
    std::span<const TTmcLink> GetRoads(ESet, int32_t index) const override { return messages.at(index).roads; }
    void GetRoadEnds(ESet, int32_t index, z48std::vector<vec2i>& ends) const override {
        ends.assign(messages.at(index).ends.begin(), messages.at(index).ends.end());
    }
    bool GetMessageLinks(ESet, int32_t index, z48std::vector<TRoadBlockItem>& links) const override {
        links.assign(messages.at(index).links.begin(), messages.at(index).links.end());
        return !links.empty();
    }

    std::vector<TEntry> messages;
};

// The view shows the whole town.
class RoadBlocks : public PlatformTest {
protected:
    RoadBlocks() {
        m_scene.traffic = &m_traffic;
        m_scene.map = &m_map;
        bool complete = false;
        m_map.Culling(m_view, m_tiles, complete);
        EXPECT_TRUE(m_manager.AddExtension(std::make_unique<CRoadBlockExt>(m_scene)));
        m_manager.RestoreState(m_state);
    }

    ITmcObserver& GetObserver() {
        return static_cast<CRoadBlockExt*>(m_manager.GetDataset(CMapResExt::RoadBlocks))->GetTmcObserver();
    }
    // The returned reference stays good when more messages are added, since only the owning
    // pointer moves; clearing the messages ends it.
    CRoadBlockItem& AddMessage(const vec2i& place, z48PWTextRef text, const std::vector<TRoadBlockItem>& links = {}) {
        std::unique_ptr<ITmcItem> item = GetObserver().CreateItem();
        item->SetMessage(675, place, text);
        m_traffic.messages.push_back(
            {std::unique_ptr<CRoadBlockItem>(static_cast<CRoadBlockItem*>(item.release())), links});
        return *m_traffic.messages.back().item;
    }
    // A visible link, other than those found before, on which so many icons have room.
    TRoadBlockItem FindLink(size_t pointCount, z48std::vector<vec2i>& points) {
        const auto& classes = m_map.GetVisibleLinks().all;
        for (uint8_t roadClass = 0; roadClass < classes.size(); ++roadClass) {
            for (const TVisibleLinks::TEntry& entry : classes[roadClass]) {
                points.clear();
                entry.link->GetEvenlySpacedPoints(70, 1, points);
                // The insert runs only if the count fits, so a link is marked as found just when
                // it is returned, and a second search with the same count gets another one.
                if (points.size() != pointCount || !m_found.insert(entry.link->record).second) continue;
                // The size already counts this link: three calls give 99, 98 and 97.
                return {entry.link->record, roadClass, static_cast<uint8_t>(100 - m_found.size())};
            }
        }
        ADD_FAILURE() << "no link with " << pointCount << " points";
        return {};
    }
    const z48std::vector<CMapResExtItem*>& GetItems() {
        return m_manager.GetDataset(CMapResExt::RoadBlocks)->GetCategory(0)->GetItems();
    }
    void Update() {
        EXPECT_TRUE(m_manager.UpdateDatasets(1000) && m_manager.LoadVisibleItems());
        // Every frame ends with a purge, so whatever a test looks at afterwards has outlasted one.
        m_manager.Purge(false);
    }
    std::vector<vec2i> GetIcons() {
        Update();
        std::vector<vec2i> icons;
        for (const CMapResExtItem* item : GetItems()) icons.push_back(item->GetPosition());
        return icons;
    }

    SampleMapOf<CQTMapMgr> m_map;
    TestMapView m_view;
    TestTileView m_tiles;
    Traffic m_traffic;
    TestExtensionScene m_scene;
    // Declared before the manager and so destroyed after it, as the manager is given this state in
    // the constructor.
    TMapResExtState m_state;
    CMapResExtMgr m_manager{m_scene};
    std::set<uint32_t> m_found;
};

TEST_F(RoadBlocks, AreOneIconWhereTheMapDrawsNoneOfTheirRoads) {
    m_scene.visible = {0, 0, 100, 100};
    AddMessage({10, 10}, u"no roads");
    AddMessage({20, 20}, u"roads out of sight", {{1, 0, 50}});
    AddMessage({100, 100}, u"outside");
    AddMessage({30, 30}, u"not matched");
    m_traffic.messages.back().isActive = false;
    // {100, 100} is the far corner of the visible area and already counts as outside. A message
    // whose link isn't on the map falls back to its own position.
    EXPECT_THAT(GetIcons(), ElementsAre(vec2i(10, 10), vec2i(20, 20)));
    EXPECT_THAT(m_map.GetRoadBlocks(), IsEmpty());

    m_scene.acceptsTraffic = false;
    EXPECT_THAT(GetIcons(), IsEmpty());
    m_scene.acceptsTraffic = true;
    m_scene.showsTraffic = false;
    EXPECT_THAT(GetIcons(), IsEmpty());
}

TEST_F(RoadBlocks, StandAlongTheirRoadsAsFarApartAsTheScaleWants) {
    z48std::vector<vec2i> a, b, c;
    AddMessage({}, u"", {FindLink(3, a), FindLink(3, b), FindLink(9, c)});
    m_scene.unitsPerPixel = 1.4;
    // The links have 3, 3 and 9 points. At this scale the long one has icons on every fourth
    // point, c[3] and c[7], and the second has none. The finer scale below takes every odd point;
    // the coarser leaves one icon for the whole message, though all three roads stay marked.
    EXPECT_THAT(GetIcons(), ElementsAre(a[1], c[3], c[7]));
    m_scene.unitsPerPixel = 0.01;
    EXPECT_THAT(GetIcons(), ElementsAre(a[1], b[1], c[1], c[3], c[5], c[7]));
    m_scene.unitsPerPixel = 1000;
    EXPECT_THAT(GetIcons(), ElementsAre(a[1]));
    EXPECT_EQ(m_map.GetRoadBlocks().size(), 3u);

    TOwnedLabels labels;
    EXPECT_TRUE(m_manager.CollectLabels(labels));
    {
        // Update expects success itself, so a frame in which nothing has changed must succeed
        // under the refusal too.
        HeapRefusal refusal(0);
        Update();
    }
    // The list is not emptied in between: an icon that already has its label adds no second one.
    EXPECT_TRUE(m_manager.CollectLabels(labels));
    ASSERT_EQ(labels.size(), 1u) << "it is the same icon in the next frame";
    EXPECT_EQ(labels[0].kind, 102);
    EXPECT_EQ(labels[0].units, EPointUnits::Fine);

    // Its label may ask for it until the label has gone.
    m_traffic.messages[0].isActive = false;
    // The purge at the end of Update must spare the item, which is no longer loaded but still
    // belongs to a label.
    Update();
    EXPECT_FALSE(labels[0].owner->IsLoaded());
    EXPECT_EQ(labels[0].owner->GetPoi().icon.GetId(), 675);
}

TEST_F(RoadBlocks, ArePlacesThatTellTheirMessage) {
    z48std::vector<vec2i> points;
    AddMessage({1, 1}, u"one line");
    CRoadBlockItem& source = AddMessage({}, u"", {FindLink(1, points)});
    // The first line is the name and the rest the description. Without a break the whole text is
    // both; a break at the very end leaves the description empty.
    const struct {
        const char16_t* text;
        std::u16string_view name, description;
    } kCases[] = {{u"A24\nqueue\n3 km", u"A24", u"queue\n3 km"}, {u"A24", u"A24", u"A24"}, {u"A24\n", u"A24", u""}};
    for (const auto& [text, name, description] : kCases) {
        // Only the source's text changes and nothing is announced, so each round has to take the
        // text anew.
        source.Set(675, {}, text, nullptr);
        Update();
        z48ApiImpl::CLandmarkList places;
        EXPECT_TRUE(m_manager.PickAt(recti(points[0], 10, 10), places));
        ASSERT_EQ(places.GetCount(), 1);
        const z48Api::ILandmark& place = *places.Get(0);
        EXPECT_EQ(TextOf(place.GetName()).View(), name);
        EXPECT_EQ(TextOf(place.GetDescription()).View(), description);
        EXPECT_EQ(place.GetStoreId(), 0x9000000);
        // The id ends in the message's index: 1, as the source was added second.
        EXPECT_EQ(place.GetId(), 0x1000001);
        EXPECT_EQ(place.GetIcon().GetId(), 675);
        EXPECT_NEAR(place.GetQualifiedCoordinates().GetCoordinates().GetLatitude(), 46.86, 0.1);
    }
}

TEST_F(RoadBlocks, EachViewHasItsOwnUntilTheMessagesChange) {
    z48std::vector<vec2i> points;
    AddMessage({1, 1}, u"");
    AddMessage({}, u"", {FindLink(1, points)});
    Update();
    const z48std::vector<CMapResExtItem*> first = GetItems();
    ASSERT_EQ(first.size(), 2u);

    TMapResExtState other;
    const auto change = [&](TMapResExtState& from, TMapResExtState& to) {
        const HeapRefusal refusal;
        EXPECT_TRUE(m_manager.SaveState(from, false) && m_manager.RestoreState(to));
    };
    change(m_state, other);
    EXPECT_THAT(GetItems(), IsEmpty());
    Update();
    EXPECT_NE(GetItems()[1], first[1]);
    change(other, m_state);
    EXPECT_EQ(GetItems(), first);
    EXPECT_TRUE(first[1]->IsLoaded());

    // Told while the messages still exist: the items are dropped without waiting for a frame, and
    // the view that isn't active loses its own as well.
    GetObserver().Update(TUpdateType::Changed);
    m_traffic.messages.clear();
    EXPECT_THAT(GetItems(), IsEmpty());
    change(m_state, other);
    EXPECT_THAT(GetItems(), IsEmpty());
}

TEST_F(RoadBlocks, PassOnWhatHappensToTheMessages) {
    const std::pair<TUpdateType, const char*> kCases[] = {
        {TUpdateType::Changed, "blocks views "},     {TUpdateType::Clearing, "blocks clear views "},
        {TUpdateType::Attached, "download views "},  {TUpdateType::DownloadFinished, "download compute views "},
        {TUpdateType::Unchanged, "download views "}, {TUpdateType{7}, "views "},
    };
    for (const auto& [type, told] : kCases) {
        GetObserver().Update(type);
        // The exchange empties the record, so each case sees just its own calls. A type the
        // observer doesn't know still reaches the views.
        EXPECT_EQ(std::exchange(m_scene.told, {}), told);
    }
    EXPECT_EQ(m_log.Count("Update: invalid updateType 7"), 1u);
}

TEST_F(RoadBlocks, WarnOfWhatLiesAheadAlsoWhileNotShown) {
    // Seen from {0, 0}, the first is behind, the second a unit aside and the third, at 500, just
    // too far; 499 still counts.
    for (const vec2i& place : {vec2i(-100, 0), {100, 1}, {500, 0}, {499, 0}}) AddMessage(place, u"A24\nqueue");
    m_scene.showsTraffic = false;
    Update();
    const auto search = [&] {
        TestAlarmSearch alarms({0, 0}, 0x9000000, 0);
        m_manager.SearchAlarms(alarms);
        EXPECT_TRUE(alarms.distances.empty() || alarms.last.GetId() == 0x1000003);
        return alarms.distances;
    };
    EXPECT_THAT(search(), ElementsAre(499));
    m_scene.hasRoute = true;
    EXPECT_THAT(search(), IsEmpty());
    // The scene gives the same answer for each place, hence four times 300, the one behind
    // included.
    m_scene.onRoute = TPlaceAhead{300, {}};
    m_scene.mapId = -1;  // a drive needs no view
    EXPECT_THAT(search(), ElementsAre(300, 300, 300, 300)) << "where the vehicle points doesn't matter";
}

// Its item stands in the middle, out of reach.
TEST_F(RoadBlocks, WarnOfTheBeginningOfALongOne) {
    const TLinkRef road{7, {}};
    AddMessage({700, 0}, u"A24\nroad works", {{7, 0, 50}});
    m_traffic.messages[0].roads = {{.link = road}};
    // Of the ends, the one at 300 is within reach and the one at 1100 is not, and neither is the
    // item at 700.
    m_traffic.messages[0].ends = {{1100, 0}, {300, 0}};
    TestAlarmSearch alarms({0, 0}, 0x9000000, 0);
    const auto search = [&] {
        alarms.distances.clear();
        m_manager.SearchAlarms(alarms);
        return alarms.distances;
    };
    EXPECT_THAT(search(), ElementsAre(300));
    m_scene.vehicleRoad = road;
    EXPECT_THAT(search(), IsEmpty()) << "whoever is on it has its end ahead";

    m_scene.hasRoute = true;
    EXPECT_THAT(search(), IsEmpty());
    // On a route the distance comes from slowRoad, even for a vehicle that is on that road.
    m_scene.slowRoad = 200;
    EXPECT_THAT(search(), ElementsAre(200));
}

}  // namespace
