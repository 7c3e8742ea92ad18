/*
 * Tests CLandmarkData against a fixture that is both its scene and its source of landmarks, so a
 * test decides what exists by filling m_places. DrawFrame updates the data for an area and turns
 * the labels into a short text; Pick then asks for what lies around a pixel of the frame drawn
 * last, so the tests draw first. The fixture counts the reads, and raising m_revision tells the
 * data that its landmarks are out of date.
 */
#include "Engine/MapResExt/LandmarkData.h"

#include <gtest/gtest.h>

#include <map>

#include "Engine/JSR293/Map/CategoryFilterSet.h"
#include "tests/support/Engine/TestAlarmSearch.h"
#include "tests/support/Engine/TestExtensionScene.h"
#include "tests/support/TestPlatform.h"

using z48ApiImpl::CLandmarkImpl;
using z48ApiImpl::ELandmarkFields;

namespace {

// One store, and a view in which a unit of the map is a pixel and an icon has twenty of them.
class LandmarkData : public testing::Test, ILandmarkScene, ILandmarkSources {
protected:
    static constexpr int32_t kStore = 0x1000000, kOwnIcon = 3, kNoIcon = -1;
    struct TPlace {
        vec2i position;
        int32_t icon = kOwnIcon;
        TIds categories = {};
    };

    LandmarkData() { m_shown.Add(kStore, 1); }

    // Their ids; those of one group stand together, with a star at its leader: "2*+4 6* ". "!" is selected.
    std::string DrawFrame(const recti& area = {0, 0, 1000, 1000}) {
        TOwnedLabels labels;
        EXPECT_TRUE(m_data.Update(area) && m_data.AddLabelObjects(labels));
        std::map<uint32_t, std::string> groups;
        for (const TOwnedLabel& label : labels) {
            const TOwnedPoi poi = label.owner->GetPoi();
            std::string& group = groups[poi.group];
            group += (group.empty() ? "" : "+") + std::to_string(poi.order) + (poi.leadsGroup ? "*" : "");
            if (poi.selectionId >= 0) group += '!';
            label.owner->ClearLabelled();
        }
        std::string text;
        for (const auto& group : groups) text += group.second + ' ';
        return text;
    }
    std::vector<int32_t> Pick(const vec2i& pixel) {
        z48ApiImpl::CLandmarkList picked;
        // The box reaches 30 pixels to each side and is handed over in 32nds of a pixel.
        EXPECT_TRUE(m_data.GetItemsInEnvelope({(pixel - vec2i(30, 30)) * 32, (pixel + vec2i(30, 30)) * 32}, picked));
        std::vector<int32_t> ids;
        for (const z48Api::ILandmark& landmark : picked) ids.push_back(landmark.GetId());
        return ids;
    }

    TestPlatform m_platform;
    TestExtensionScene m_scene;
    CCategoryFilterSet m_shown{nullptr};
    CLandmarkData m_data{m_scene, *this};
    std::map<int32_t, TPlace> m_places;
    bool m_isTopDown = true;
    int32_t m_reads = 0;
    uint32_t m_revision = 0;

private:
    ILandmarkSources* GetLandmarkSources() const override { return m_sources; }
    bool IsLandmarkLayerVisible() const override { return true; }
    bool IsTopDown() const override { return m_isTopDown; }
    bool ShowsPoisInPins() const override { return false; }
    std::optional<recti> GetPoiBox(const TOwnedPoi& poi) const override {
        return recti(poi.position - vec2i(10, 10), poi.position + vec2i(10, 10));
    }
    bool IsDrawn(const TOwnedPoi& poi) const override { return poi.leadsGroup; }
    z48PEnvelopei GetPickArea(const z48PEnvelopei& cursorArea, EPickArea) const override { return cursorArea; }
    int32_t GetSelectionId() const override { return 1; }

    const z48Api::ICategoryFilter& GetShown() const override { return m_shown; }
    TDisplayMode GetDisplayMode(int32_t) const override { return TDisplayMode::Symbol; }
    uint32_t GetRevision() const override { return m_revision; }
    bool FindInEnvelope(int32_t, const z48PEnvelopei& area, TIds& ids) override {
        for (const auto& [id, place] : m_places) {
            // Ids go in at the front and so come out descending, 8 before 2; the ascending order
            // in the tests is not the source's doing.
            if (area.Contains(place.position)) ids.insert(ids.begin(), id);
        }
        return true;
    }
    bool GetCategories(const TLandmarkKey& key, TIds& ids) override {
        ids = m_places.at(key.id).categories;
        return true;
    }
    bool Read(const TLandmarkKey& key, ELandmarkFields, CLandmarkImpl& landmark) override {
        ++m_reads;
        if (!m_places.contains(key.id)) return false;
        const TPlace& place = m_places[key.id];
        landmark.SetId(key.id);
        // Latitude comes first, and a unit is 1e-5 degrees: {300, 100} becomes latitude 0.001 and
        // longitude 0.003.
        landmark.GetQualifiedCoordinates().GetCoordinates().Set(place.position.y * 1e-5, place.position.x * 1e-5, 0);
        landmark.SetIcon(z48Api::IconImpl(place.icon));
        return true;
    }

    ILandmarkSources* const m_sources = this;
};

TEST_F(LandmarkData, ReadsOnlyWhatComesIntoItsView) {
    m_places = {
        {2, {{100, 100}}}, {4, {{300, 100}, kOwnIcon, {5, 1}}}, {6, {{200, 100}, kOwnIcon, {5}}}, {8, {{1100, 100}}}};
    TMapResExtState first, second;
    m_data.RestoreState(first);
    EXPECT_EQ(DrawFrame(), "2* 4* ");
    // 6 is in view but has only category 5, which m_shown lacks, and 8 is beyond the right edge,
    // so neither is read. 4 gets in by its second category, and 2 has none at all.
    EXPECT_EQ(m_reads, 2);

    m_data.RestoreState(second);
    EXPECT_EQ(DrawFrame({1000, 0, 2000, 1000}), "8* ");
    m_data.ReleaseState(second);
    m_data.RestoreState(first);
    EXPECT_EQ(DrawFrame({200, 0, 1200, 1000}), "4* 8* ");
    // 4 is still held by the first state, but 8 went with the released second one and is read
    // anew: one more read for the second view and one here.
    EXPECT_EQ(m_reads, 4);
}

TEST_F(LandmarkData, IconsThatOverlapAreOneGroupAndArePickedTogether) {
    m_places = {{2, {{100, 100}}},           {4, {{124, 100}}},  {6, {{148, 100}}}, {8, {{100, 120}, kNoIcon}},
                {10, {{100, 140}, kNoIcon}}, {12, {{176, 100}}}, {14, {{150, 110}}}};
    // Groups form around a leader and don't chain: 4 is 24 from both 2 and 6 but belongs to 2, and
    // 6 leads the next. 12, 28 from 6, stays alone. 8 is only 20 from 2 but has another icon.
    EXPECT_EQ(DrawFrame(), "2*+4 6*+14 8*+10 12* ");
    using TPicked = std::vector<int32_t>;
    EXPECT_EQ(Pick({100, 105}), (TPicked{2, 4}));
    EXPECT_EQ(Pick({100, 115}), (TPicked{8, 10}));
    EXPECT_EQ(Pick({140, 100}), (TPicked{6, 14}));
    // 6 and 14 are within the 30 pixels as well, but 12 is nearer and is a group of its own.
    EXPECT_EQ(Pick({170, 100}), TPicked{12});
    EXPECT_EQ(Pick({100, 160}), TPicked()) << "what is there is not drawn";

    // Away from the top-down view, 4 comes along with 6 and 14 although it was drawn in the group
    // of 2.
    m_isTopDown = false;
    EXPECT_EQ(Pick({140, 100}), (TPicked{6, 4, 14}));
    m_places.erase(6);
    // No frame is drawn in between: 6 drops out because its source no longer has it.
    EXPECT_EQ(Pick({140, 100}), (TPicked{4, 14}));
}

TEST_F(LandmarkData, APickedOneStaysSelectedWhenItIsReadAgain) {
    m_places = {{2, {{100, 100}}}, {4, {{300, 100}}}};
    DrawFrame();
    Pick({100, 100});
    ++m_revision;
    EXPECT_EQ(DrawFrame(), "2*! 4* ");
    // The same id 400 units further on counts as another landmark, so the selection isn't carried
    // over.
    m_places[2] = {{500, 100}};
    ++m_revision;
    EXPECT_EQ(DrawFrame(), "2* 4* ") << "another one with its id";
}

TEST_F(LandmarkData, WarnsOfThoseAheadThatTheSearchWants) {
    m_places = {
        {2, {{300, 100}, kOwnIcon, {5}}}, {4, {{200, 100}, kOwnIcon, {1}}}, {6, {{50, 100}}}, {8, {{700, 100}}}};
    TestAlarmSearch search({100, 100}, kStore, 5);
    // No frame has been drawn, and category 5 is not among those shown, so the search depends on
    // neither. 2 is 300 - 100 = 200 ahead; 4 is nearer but only of category 1.
    m_data.FindAlarms(search);
    EXPECT_EQ(search.distances, std::vector<int32_t>{200});
    EXPECT_EQ(search.last.GetId(), 2);
}

}  // namespace
