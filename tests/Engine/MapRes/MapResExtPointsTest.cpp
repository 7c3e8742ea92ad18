/*
 * Checks the point items of a map extension: the warning distance in the user's units, the
 * settings, labels, drawing data and distances. PointExtension owns one PointCategory, which hands
 * out its single item whatever the area. TestExtensionScene stands for the surroundings, and the
 * tests set its units, vehicle and route before they ask the items.
 */
#include "Engine/MapRes/MapResExtPoints.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "tests/support/Engine/TestExtensionScene.h"
#include "tests/support/TestPlatform.h"

namespace {

struct PointItem : CMapResExtPointItem {
    int32_t GetPoiType() const override { return 7; }
};

class PointCategory : public CMapResExtPointCategory {
public:
    using CMapResExtPointCategory::CMapResExtPointCategory;

    bool LoadItemsInEnvelope(const z48PEnvelopei&) override {
        AddItem(item);
        return true;
    }

    PointItem item;
};

struct PointExtension : CMapResExtPoints {
    explicit PointExtension(TestExtensionScene& scene) : CMapResExtPoints(scene, SafetyCameras, u"Test") {
        auto added = std::make_unique<PointCategory>(*this, 5, u"Cameras", 1000.0f);
        // The pointer is taken before the move, which leaves added empty. The category itself
        // stays where it is and belongs to the extension from then on.
        category = added.get();
        AddCategory(std::move(added));
    }
    bool Init() override { return true; }
    void Reset(bool) override {}

    PointCategory* category;
};

class MapResExtPoints : public PlatformTest {
protected:
    TestExtensionScene m_scene;
    PointExtension m_extension{m_scene};
    PointCategory& m_category = *m_extension.category;
};

TEST_F(MapResExtPoints, WarnAtADistanceInTheUsersUnits) {
    // Gives the distance that holds after the call, so a refused value shows as the one before it.
    const auto setAndGet = [&](bool metric, int32_t distance) {
        m_scene.metric = metric;
        m_category.SetWarningDistance(distance);
        return m_category.GetWarningDistance();
    };
    EXPECT_EQ(m_category.GetWarningDistance(), 500);
    m_scene.metric = false;
    // The distance is kept in metres and converted when read: 500 / 0.9144 gives 547 yards.
    // Reading it in other units does not count as a change.
    EXPECT_EQ(m_category.GetWarningDistance(), 547);
    EXPECT_TRUE(m_category.IsDefault());

    EXPECT_EQ(setAndGet(true, 999), 999);
    // In metres 1000 and -1 are refused and 999 stays, while 1000 is accepted in yards and kept as
    // 914.4 metres.
    EXPECT_EQ(setAndGet(true, 1000), 999);
    EXPECT_EQ(setAndGet(true, -1), 999);
    EXPECT_EQ(setAndGet(false, 1000), 1000);
    EXPECT_DOUBLE_EQ(m_category.GetSettings().warningDistance, 914.4);
    EXPECT_FALSE(m_category.IsDefault());

    m_category.SetSettings({.monitor = false, .value = 110});
    EXPECT_FALSE(m_category.IsDefault());
    m_category.ResetSettings();
    EXPECT_TRUE(m_category.IsDefault() && m_category.GetSettings().monitor);
    // The value survives a reset and plays no part in IsDefault, unlike the two monitor switches.
    EXPECT_EQ(m_category.GetSettings().value, 110);
    m_category.SetMonitor(false);
    EXPECT_FALSE(m_category.IsDefault() || m_category.GetSettings().monitor);
    m_category.ResetSettings();
    m_category.SetMonitorOnRoute(false);
    EXPECT_FALSE(m_category.IsDefault() || m_category.GetSettings().monitorOnRoute);
    EXPECT_TRUE(m_category.GetSettings().monitor);
}

TEST_F(MapResExtPoints, AskForOneLabelEach) {
    m_category.item.Set(1, {100, 200}, u"", &m_category);
    TOwnedLabels labels;
    EXPECT_TRUE(m_extension.UpdateVisibility(0));
    // The labels are not cleared between the frames, so the size of 1 shows that a labelled item
    // does not ask again. After ClearLabelled below it does, and the list grows to 2.
    for (int frame = 0; frame < 2; ++frame) {
        EXPECT_TRUE(m_extension.Update({}));
        EXPECT_TRUE(m_extension.AddLabelObjects(labels));
        ASSERT_EQ(labels.size(), 1u);
    }
    EXPECT_EQ(labels[0].kind, 89);
    EXPECT_EQ(labels[0].position, vec2i(100, 200));

    z48ApiImpl::CLandmarkList places;
    EXPECT_TRUE(m_category.item.AppendLandmark(places));
    EXPECT_NEAR(places.Get(0)->GetQualifiedCoordinates().GetCoordinates().GetLatitude(), 0.002, 1e-9);

    labels[0].owner->ClearLabelled();
    EXPECT_TRUE(m_extension.AddLabelObjects(labels));
    EXPECT_EQ(labels.size(), 2u);
}

TEST_F(MapResExtPoints, TellHowTheyAreDrawn) {
    PointItem item;
    item.Set(88, {0, 0}, u"ab", nullptr);
    EXPECT_EQ(item.GetPoi().icon.GetId(), 88);
    EXPECT_EQ(item.GetPoi().key, 0x442u);
    EXPECT_EQ(item.GetPoi().poiType, 7);

    // The icon of the category takes precedence over the item's own 88, which is used above where
    // there is no category.
    m_category.SetIcon(3 << 18 | 5);
    item.Set(88, {0x100, 0x2000}, u"", &m_category);
    EXPECT_EQ(item.GetPoi().icon.GetId(), 3 << 18 | 5);
    EXPECT_EQ(item.GetPoi().key, 0x2103u);
}

TEST_F(MapResExtPoints, TellHowFarAwayAndWhereOnTheScreenTheyAre) {
    PointItem item;
    // The position is given in units 32 times finer, so the item lies at (1000, 5000000). Its box
    // on the screen is 25 wide and 20 high.
    item.Set(88, vec2i(1000, 5000000) * 32, u"", nullptr, EPointUnits::Fine);
    EXPECT_EQ(item.GetScreenEnvelope(m_scene), recti(88, 499990, 113, 500010));

    EXPECT_EQ(item.GetDistance(m_scene, true, 1), std::nullopt);
    // The vehicle is 1000 units, or 0.01 degrees, to the south, which makes about 1112 metres.
    m_scene.vehicle = {1000, 4999000};
    EXPECT_NEAR(*item.GetDistance(m_scene, true, 1), 1112, 5);
    m_scene.hasRoute = true;
    EXPECT_EQ(item.GetDistance(m_scene, true, 1), std::nullopt) << "the route does not lead there";
    // With a route, true asks for the way along it and finds nothing if the route does not pass
    // the item. False measures the straight line even then.
    m_scene.onRoute = TPlaceAhead{4000, {}};
    EXPECT_EQ(item.GetDistance(m_scene, true, 1), 4000);
    EXPECT_NEAR(*item.GetDistance(m_scene, false, 1), 1112, 5);
}

}  // namespace
