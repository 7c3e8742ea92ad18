/*
 * Tests labels whose owners are items of a map extension: which of them are drawn, with which pin,
 * and how they follow changes to their owners. A test adds items and keeps references to their
 * points, changes these freely, and calls Update, upon which the extension's category hands out a
 * label for each item. What came of it is read from the label manager and from the icons and texts
 * placed on the map.
 */
#include <deque>

#include "Engine/Managers/Scene/SceneExtensions.h"
#include "Engine/MapRes/Route/RouteTurnArrow.h"
#include "Platform/Core/Edition.h"
#include "tests/Engine/Managers/Labels/LabelledMap.h"
#include "tests/Engine/MapRes/Route/RouteOnMap.h"

namespace {

struct AskingItem : CMapResExtItem {
    TOwnedPoi GetPoi() const override { return poi; }

    ELabelKind kind = ELabelKind::Landmark;
    TOwnedPoi poi;
};

// Asks for a label for each of its items, wherever they are.
class AskingExtension : public CMapResExt {
public:
    explicit AskingExtension(IMapResExtScene& scene) : CMapResExt(scene, Buildings, u"Asking") {}

    bool Init() override {
        AddCategory(std::make_unique<Category>(*this, 1, u"", 1e9f));
        return true;
    }
    void Reset(bool) override {}

    // A deque, because adding at its end leaves the earlier items where they are. The tests hold
    // references to their points, and the labels carry their addresses as owners.
    std::deque<AskingItem> items;

private:
    struct Category : CMapResExtCategory {
        using CMapResExtCategory::CMapResExtCategory;

        bool LoadItemsInEnvelope(const z48PEnvelopei&) override { return true; }
        bool AddLabelObjects(TOwnedLabels& labels) override {
            // The cast holds because these categories are made in AskingExtension::Init and
            // nowhere else.
            for (AskingItem& item : static_cast<AskingExtension&>(GetExtension()).items)
                labels.push_back({static_cast<int32_t>(item.kind), item.poi.position, item.poi.units, &item});
            return true;
        }
    };
};

class OwnedLabels : public testing::Test {
protected:
    static constexpr int32_t kPin = 88, kGroupPin = 90, kStack = 113, kDefaultIcon = 105, kHotel = 9, kCafe = 7;

    void SetUp() override {
        ASSERT_EQ(m_phone.Start(), z48Api::KNoError);
        m_map.emplace(m_phone);
        // LabelledMap has switched the map's own points of interest on. Without them, the icons
        // that a test counts are those of its items.
        m_map->GetPreferences().GetCategoryFilter().RemoveStore(StoreId::kMapPois);
        m_map->SetDpi(160);
        CMapResExtMgr& extensions = z48GetSceneMgr()->GetExtensions().GetManager();
        auto extension = std::make_unique<AskingExtension>(extensions.GetDataset(CMapResExt::RoadBlocks)->GetScene());
        // Taken before the extension is handed over. Moving the unique_ptr does not move the
        // extension, so the pointer stays good for as long as the manager keeps it.
        m_items = &extension->items;
        ASSERT_TRUE(extensions.AddExtension(std::move(extension)));
        m_map->ShowTown(88);
    }

    TOwnedPoi& Add(int32_t icon, const vec2i& pixel, ELabelKind kind = ELabelKind::Landmark) {
        constexpr int32_t kLandmarks = 3;
        const z48ApiImpl::CCoordinatesImpl place = m_map->GetPlace(pixel);
        AskingItem& item = m_items->emplace_back();
        item.kind = kind;
        // Degrees become whole hundred-thousandths: a longitude of 8.12345 is stored as 812345.
        // The pixel is looked up in the view as it is now, so a point added before the map moves
        // will not stay at that pixel.
        item.poi = {
            .icon = z48Api::IconImpl(icon),
            .position = {z48Round<int32_t>(place.GetLongitude() * 1e5), z48Round<int32_t>(place.GetLatitude() * 1e5)},
            .poiType = kLandmarks};
        return item.poi;
    }
    // A changed item tells nobody, so the views have to be asked to collect their labels again
    // before the map settles.
    void Update() {
        z48GetSceneMgr()->RequestUpdateOfAllViews(SU_ALL);
        m_map->Settle();
    }

    // Declared before the map, so that it outlives it.
    TestPhone m_phone;
    std::optional<LabelledMap> m_map;
    std::deque<AskingItem>* m_items = nullptr;
};

TEST_F(OwnedLabels, LandmarksStandInPinsAndOneForItsGroup) {
    CLabelMgr& labels = *z48GetSceneMgr()->GetLabelMgr();
    TOwnedPoi &member = Add(kCafe, {100, 120}), &leader = Add(kHotel, {200, 120}), &alone = Add(kCafe, {300, 300});
    for (TOwnedPoi* poi : {&member, &leader}) {
        poi->group = 1;
        poi->standsForGroup = true;
    }
    // Of the two in the group, the one that leads is drawn and speaks for both. The one without a
    // group gets the ordinary pin, with its number as a text.
    member.isInPin = leader.isInPin = alone.isInPin = leader.leadsGroup = true;
    alone.number = 7;
    TOwnedPoi& plain = Add(kDefaultIcon, {100, 300}, ELabelKind::StoreLandmark);
    plain.growsWithMap = false;
    plain.standsForGroup = true;
    Update();

    EXPECT_TRUE(labels.IsDrawn(leader) && labels.IsDrawn(alone) && labels.IsDrawn(plain));
    EXPECT_FALSE(labels.IsDrawn(member)) << "although it has room";
    EXPECT_EQ(labels.GetPoiBox(leader), m_map->FindIcon(kGroupPin));
    EXPECT_EQ(labels.GetPoiBox(alone), m_map->FindIcon(kPin));
    EXPECT_NEAR(m_map->FindIcon(kPin).GetCenter().x, 300, 3);
    EXPECT_TRUE(m_map->Names(u"7"));
    EXPECT_EQ(m_map->FindIcon(kDefaultIcon).GetSize(), labels.GetSymbolSizes().symbol);
    EXPECT_TRUE(m_map->FindIcon(kStack).Contains(m_map->FindIcon(kDefaultIcon)));

    // The group has another number and another leader, and the map slides: who is drawn stays.
    member.group = leader.group = 2;
    // Chosen afresh, these flags would now favour member. That leader is still drawn shows that
    // the earlier choice is held on to.
    std::swap(member.leadsGroup, leader.leadsGroup);
    (*m_map)->Pan(1, 0);
    Update();
    EXPECT_TRUE(labels.IsDrawn(leader));
    EXPECT_FALSE(labels.IsDrawn(member));
}

TEST_F(OwnedLabels, FollowTheirOwnersWhileTheViewStandsStill) {
    TOwnedPoi& poi = Add(kHotel, {100, 120});
    poi.number = 1;
    Update();
    ASSERT_TRUE(m_map->Names(u"1"));
    poi.number = 2;
    Update();
    EXPECT_TRUE(m_map->Names(u"2"));
    EXPECT_EQ(m_map->CountIcons(kHotel), 1);
    // This ends poi as well, so the reference must not be used from here on.
    m_items->clear();
    Update();
    EXPECT_EQ(m_map->CountIcons(kHotel), 0);
}

TEST_F(OwnedLabels, WhileDrivingLeaveTheTurnFreeAndNearCamerasToTheirBalloons) {
    constexpr int32_t kCamera = 21;
    LabelledMap& map = *m_map;
    z48Platform::SetAppVariant(static_cast<uint32_t>(z48Platform::EEdition::Own));
    TestRouting routing(m_phone);
    ASSERT_EQ(routing.Calculate({TestRouting::kStation, TestRouting::kLindenstrasse}), z48Api::KNoError);
    ASSERT_EQ(map.GetPreferences().GetRoutes()->AddRoute(routing.GetRoute(), 0, 0, 0, {}), z48Api::KNoError);
    ScriptedGuidance guidance;
    guidance.drawing = routing.GetRoute().GetDrawing();
    z48GetSceneMgr()->GetRoutes().SetGuidance(&guidance);
    map->StartFollowingPosition(false, nullptr, -1);
    Update();
    // The expectations below are about driving, and would prove nothing if the labels were still
    // ranked as usual.
    ASSERT_TRUE(z48GetSceneMgr()->GetLabelMgr()->IsRouteRankingActive());

    TOwnedPoi &camera = Add(kCamera, {120, 200}, ELabelKind::Extension), &low = Add(kHotel, {120, 350});
    TOwnedPoi& atTurn = Add(kCafe, {340, 150});
    const vec2i turn = atTurn.position * kFineUnits, none = CRouteTurnArrow::kNoPoint;
    // The arrow comes in along x for 600 fine units, bends at the point of atTurn and leaves along
    // y, so the café stands right on the bend. Positions are coarser than the line and are
    // multiplied by kFineUnits first.
    const vec2i line[] = {none, turn - vec2i(600, 0), turn, turn + vec2i(0, 600), none};
    guidance.drawing->GetTurnArrow(ETurnArrow::Next)->Create(atTurn.position, line);
    guidance.drawing->SetTurnArrowIndex(1, ETurnArrow::Next);
    Update();
    EXPECT_EQ(map.CountIcons(kCamera), 1);
    EXPECT_FALSE(z48GetSceneMgr()->GetLabelMgr()->IsDrawn(low)) << "it lies behind";
    EXPECT_FALSE(z48GetSceneMgr()->GetLabelMgr()->IsDrawn(atTurn));

    // Once the alarm is on, the camera leaves the placed icons but still counts as drawn, which is
    // why both are asked.
    camera.alarm = TOwnedPoi::EAlarm::Nearest;
    camera.alarmDistance = 250;
    Update();
    EXPECT_EQ(map.CountIcons(kCamera), 0);
    EXPECT_TRUE(z48GetSceneMgr()->GetLabelMgr()->IsDrawn(camera));
    // The guidance is a local of this test while the map belongs to the fixture and lives longer,
    // so the pointer has to be taken back.
    z48GetSceneMgr()->GetRoutes().SetGuidance(nullptr);
}

}  // namespace
