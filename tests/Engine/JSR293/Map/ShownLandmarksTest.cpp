// The user's landmarks on the map of a running engine.
#include "Engine/JSR293/Map/ShownLandmarks.h"

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreBase.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "tests/support/Engine/TestMap.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// Checks which landmarks the map draws as their stores and the category filter change. Add and
// Change open a store by its id, do one operation and release it again; GetDrawnIcons then lets
// the map settle and reads the labels of its view. Landmarks are told apart by their icon ids,
// which come back sorted, so expected lists are in ascending order. A store's landmarks appear
// only once its id has been added to the filter.
class ShownLandmarks : public testing::Test {
protected:
    using TIcons = std::vector<int32_t>;

    ShownLandmarks() { m_map.ShowTown(86); }

    // The pixel is turned into a place with the view of this moment, so the same pixel means
    // another place after the map has moved. The returned landmark has been through the store and
    // can be used to update or delete the stored one.
    CLandmarkImpl Add(int32_t storeId, const vec2i& pixel, int32_t icon, int32_t category = -1,
                      EApiResult expected = KNoError) {
        CLandmarkImpl landmark;
        landmark.GetQualifiedCoordinates().GetCoordinates().Assign(m_map.GetPlace(pixel));
        landmark.SetIcon(IconImpl(icon));
        Change(
            storeId, [&](ILandmarkStore& store) { return store.AddLandmark(landmark, category); }, expected);
        return landmark;
    }
    // Nobody but the map holds the store afterwards.
    template <class Operation>
    void Change(int32_t storeId, Operation operation, EApiResult expected = KNoError) {
        ILandmarkStore* store = m_stores.GetLandmarkStore(storeId);
        // A wrong result is reported without leaving the method, so the store is released in that
        // case too.
        EXPECT_EQ(operation(*store), expected);
        m_stores.ReleaseLandmarkStore(store);
    }
    // Of the landmarks that are drawn once the map has come to rest.
    TIcons GetDrawnIcons() {
        m_map.Settle();
        TIcons icons;
        for (const auto& label : z48GetSceneMgr()->GetView()->labels.candidates.GetAll()) {
            // A candidate may have been left out of the frame, for example in favour of a
            // neighbour. The cast below relies on the check of the kind.
            if (!IsLandmarkKind(label->kind) || !label->WasDrawn()) continue;
            icons.push_back(static_cast<const CExtensionLabel&>(*label).poi.icon.GetId());
        }
        std::ranges::sort(icons);
        return icons;
    }

    // Has to stay the first member, because the two references below are taken from it.
    TestMap m_map;
    ILandmarkStoreManager& m_stores = *m_map.phone.GetEngine().GetLandmarkStoreManager();
    ICategoryFilter& m_filter = m_map.GetPreferences().GetCategoryFilter();
};

TEST_F(ShownLandmarks, FollowTheirStoreAndTheFilter) {
    const int32_t store = m_stores.CreateLandmarkStore(CStringImpl(u"Trip"), false, -1, nullptr);
    const std::vector<uint32_t> bare = m_map.surface.Read();
    Add(store, {60, 120}, 1, 2);
    CLandmarkImpl changed = Add(store, {160, 120}, 2, 3);
    // A landmark without an icon is drawn with the default one, whose id sorts behind the others
    // used here.
    const CLandmarkImpl deleted = Add(store, {260, 120}, IIcon::kNoId);
    EXPECT_EQ(GetDrawnIcons(), TIcons());

    m_filter.AddStore(store);
    EXPECT_EQ(GetDrawnIcons(), (TIcons{1, 2, CLandmarkImpl::kDefaultIcon}));
    EXPECT_GT(m_map.CountChangedPixels(bare), 300);
    // Takes out category 2, which is that of the landmark with icon 1; icon 2 belongs to category
    // 3 and stays.
    m_filter.Remove(store, 2);
    EXPECT_EQ(GetDrawnIcons(), (TIcons{2, CLandmarkImpl::kDefaultIcon}));

    changed.SetIcon(IconImpl(7));
    Change(store, [&](ILandmarkStore& open) { return open.UpdateLandmark(changed); });
    EXPECT_EQ(GetDrawnIcons(), (TIcons{7, CLandmarkImpl::kDefaultIcon}));
    Change(store, [&](ILandmarkStore& open) { return open.DeleteLandmark(deleted.GetId()); });
    EXPECT_EQ(GetDrawnIcons(), TIcons{7});

    const CCoordinatesImpl farAway = m_map.GetPlace({1600, 120});
    // Column 1600 is far outside the screen, so the landmark shows up only when the map goes
    // there, and icon 7 is then out of view.
    Add(store, {1600, 120}, 5);
    EXPECT_EQ(GetDrawnIcons(), TIcons{7});
    m_map.Show(farAway.GetLatitude(), farAway.GetLongitude(), 86);
    EXPECT_EQ(GetDrawnIcons(), TIcons{5});

    // Another store takes its id, and its first landmark that of one that was shown.
    EXPECT_EQ(m_stores.DeleteLandmarkStore(store), KNoError);
    ASSERT_EQ(m_stores.CreateLandmarkStore(CStringImpl(u"Walk"), false, -1, nullptr), store);
    Add(store, {60, 60}, 8);
    Add(store, {160, 60}, 9);
    // The filter was not told again: it still holds the id, and that now means the new store.
    EXPECT_EQ(GetDrawnIcons(), (TIcons{8, 9}));
    m_filter.RemoveStore(store);
    EXPECT_EQ(GetDrawnIcons(), TIcons());
}

TEST_F(ShownLandmarks, ThoseOfAPrivateStoreAreDrawnAndFoundAround) {
    const int32_t store = m_stores.CreatePrivateLandmarkStore(CStringImpl(u"Hits"), 0);
    const vec2i near = Add(store, {60, 120}, 1).GetMapPosition();
    Add(store, {260, 120}, 2);
    // Only two pixels from the one before in each direction, so the two labels form a group.
    Add(store, {262, 122}, 3);
    m_filter.AddStore(store);
    EXPECT_EQ(GetDrawnIcons(), (TIcons{1, 2})) << "one stands for its group";

    // Stays open for the searches and is released before the store is deleted.
    auto& list = static_cast<CLandmarkStoreBase&>(*m_stores.GetLandmarkStore(store));
    CLandmarkCategoryList categories;
    categories.Add(CLandmarkCategoryImpl(0, u"", 0));
    list.SetCategoryFilter(categories);
    const auto distance = static_cast<int32_t>(m_map.GetPlace({60, 120}).Distance(m_map.GetPlace({260, 120})));
    // The landmarks are 200 pixels apart. Nine tenths of that reach only the one at the centre of
    // the search; eleven tenths also reach both at the far end, though the map draws just one of
    // them.
    for (const auto& [metres, count] : {std::pair(distance * 9 / 10, 1), std::pair(distance * 11 / 10, 3)}) {
        list.SetMaxDistance(metres);
        list.AsyncSearchAround(near, nullptr, nullptr);
        // Read straight after the call: the search is done when it returns.
        EXPECT_EQ(list.GetResultSource().GetCount(), count) << metres;
    }
    m_stores.ReleaseLandmarkStore(&list);

    EXPECT_EQ(m_stores.DeleteLandmarkStore(store), KNoError);
    EXPECT_EQ(GetDrawnIcons(), TIcons());

    ASSERT_EQ(m_stores.CreatePrivateLandmarkStore(CStringImpl(u"More hits"), 0), store);
    Add(store, {60, 120}, 4);
    m_filter.AddStore(store);
    EXPECT_EQ(GetDrawnIcons(), TIcons{4}) << "the next store with that id";
}

TEST_F(ShownLandmarks, OneThatStaysWithoutItsCategoryIsDrawn) {
    const int32_t store = m_stores.CreateLandmarkStore(CStringImpl(u"Trip"), false, -1, nullptr);
    m_filter.AddStore(store);
    EXPECT_EQ(GetDrawnIcons(), TIcons());
    // The category does not exist and the call reports it, yet the landmark is kept in the store
    // and has to be drawn like one without a category.
    Add(store, {60, 120}, 1, 999, KBadArgument);
    EXPECT_EQ(GetDrawnIcons(), TIcons{1});
}

}  // namespace
