// What no command of Java's reaches, or not on a sound map.
#include "native/Search/SearchManager.h"

#include <thread>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/LandmarkStore.h"
#include "Engine/Api/SearchPreferences.h"
#include "Engine/ApiImpl/Values/AdminAreaImpl.h"
#include "native/ApiValues.h"
#include "native/Search/Kinds/FreeTextSearch.h"
#include "tests/support/native/JavaPhone.h"

namespace {

using namespace z48Api;

// Gives the tests an engine and a list of the calls that Java gets. Searches go on while the
// engine ticks, so a test starts one and then waits in TickUntil.
class SearchBridge : public JavaPhone {
protected:
    static constexpr TSearchPosition kMarketPlace = {46.86, 7.2};

    // The areas differ in name, key and parent alone, as the level is City throughout. What a
    // parent number means is up to the call that takes the area.
    static z48ApiImpl::CAdminAreaImpl MakeArea(const char16_t* name, uint32_t key, int32_t parent = -1) {
        z48ApiImpl::CAdminAreaImpl area;
        area.level = IAdminArea::TAdminLevel::City;
        area.name.Text() = name;
        area.keyA = key;
        area.parentId = parent;
        return area;
    }

    // Asks first and waits after, for at least ten seconds in all (5000 rounds of 2 ms) before it
    // gives up. A condition that calls TakeCalls uses those calls up, so they can't be looked at
    // again afterwards.
    template <class Condition>
    bool TickUntil(Condition isThere) {
        for (int32_t i = 0; i < 5000; ++i) {
            if (isThere()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            Tick(5);  // or a search times out on a busy machine
        }
        return false;
    }
};

// An area is known again by its name and key together: "Au" with key 1 gets index 0 twice, with
// key 2 it gets 1. Areas without a name are never taken for the same, so the two with key 3 get 2
// and 3.
TEST_F(SearchBridge, ThePoolKnowsAnAreaAgainAndRefusesWhenFull) {
    AdminCacheManager pool;
    const auto add = [&](const char16_t* name, uint32_t key) { return pool.addAdmin2Pool(MakeArea(name, key), -1); };
    const std::vector<int32_t> indices = {add(u"Au", 1), add(u"Au", 2), add(u"Au", 1), add(u"", 3), add(u"", 3)};
    EXPECT_EQ(indices, (std::vector{0, 1, 0, 2, 3}));

    pool.cleanAdminPool();
    EXPECT_EQ(pool.GetPoolAdmin(0), nullptr);
    // Indices go on from 4 after cleaning and don't start at 0 again, so an index from before
    // can't lead to a new area.
    EXPECT_EQ(add(u"Au", 1), 4);
    while (pool.GetCount() < pool.kCapacity) add(u"", 3);
    // "Au" with key 2 went with the cleaning and would need a new place. Key 1 is still there and
    // is found even in a full pool.
    EXPECT_EQ(add(u"Au", 2), pool.kNone);
    EXPECT_EQ(add(u"Au", 1), 4);
}

// With InList a parent is a place in the same list. For a it is b, which comes later; 77 lies
// outside, so b hangs on the given root; c and d name each other.
TEST_F(SearchBridge, ParentsMayComeLateLieOutsideTheListOrFormARing) {
    AdminCacheManager pool;
    const int32_t root = pool.addAdmin2Pool(MakeArea(u"root", 9), -1);
    const auto areas = ProduceValue<IAdminAreaList>();
    uint32_t key = 0;
    for (const auto& [name, parent] : {std::pair{u"a", 1}, {u"b", 77}, {u"c", 3}, {u"d", 2}}) {
        areas->Add(MakeArea(name, key++, parent));
    }

    const auto indices = pool.addList2AdminPool(*areas, root, AdminCacheManager::EParents::InList);
    std::string chains;
    for (const int32_t index : indices.value()) {
        for (const IAdminArea* area : pool.GetChain(index)) chains += ToUtf8(area->GetName()) + '/';
        chains += ' ';
    }
    // A chain runs from the area up through its parents. In the ring it stops before an area would
    // come a second time, so GetChain ends.
    EXPECT_EQ(chains, "a/b/root/ b/root/ c/d/ d/c/ ");
}

// The second "near" lies 0.000005 degrees, about half a metre, from the first and is dropped. The
// third is about two metres off and stays. "other" shares its place with the first but not its
// name, so it stays too, and behind it, as in the list.
TEST_F(SearchBridge, MergedResultsComeOnceAndNearestFirst) {
    const auto places = ProduceValue<ILandmarkList>();
    for (const auto& [name, north] :
         {std::pair{u"far", 0.01}, {u"near", 0.001}, {u"near", 0.001005}, {u"near", 0.00102}, {u"other", 0.001}}) {
        ILandmark& place = *places->AddNew();
        ThrowIfOutOfMemory(place.SetName(TString(name)));
        place.GetQualifiedCoordinates().GetCoordinates().Set(kMarketPlace.latitude + north, kMarketPlace.longitude, 0);
    }
    const auto merged = mergeCurrentItems(*places, kMarketPlace);
    std::string names;
    for (const ILandmark& place : *merged) names += ToUtf8(place.GetName()) + ' ';
    EXPECT_EQ(names, "near other near far ");
}

TEST_F(SearchBridge, ASearchTakesFuelOnlyOrAllThatTheMapHas) {
    constexpr int32_t kFuel = 258, kTrainStation = 259, kTypes = 88;
    const PoiCategories categories(*GetEngine());
    const auto preferences = ProduceValue<ISearchPreferences>();
    // A reference into the preferences, so it shows what each of the three calls leaves there. As
    // they work on the same object, each has to replace the choice of the one before.
    const ICategoryFilter& chosen = preferences->GetStoreSelection();
    const int32_t store = GetEngine()->GetServicesManager().GetLandmarkStoreManager()->GetMapPoiStoreId();
    categories.EnablePoiSearch(*preferences);
    EXPECT_TRUE(chosen.HasStore(store));
    categories.EnablePoiGasStationSearch(*preferences);
    EXPECT_TRUE(chosen.Contains(store, kFuel) && !chosen.Contains(store, kTrainStation));
    categories.EnablePoiALLSearch(*preferences);
    EXPECT_EQ(chosen.GetCategoryCount(store), kTypes);
}

// The first call returns 1 and ends in callbackContinue, the second takes the same request,
// returns 0 and ends in callbackFinal. Java hears callbackStart once for both.
TEST_F(SearchBridge, TheAddressAtAPositionInTwoSteps) {
    SearchManager& manager = GetEngine()->GetSearchManager();
    TSearchRequest request;
    request.position = kMarketPlace;
    request.maxCount = 1;
    EXPECT_EQ(manager.ReverseGeoCodeInTwoSteps(request), 1);
    ASSERT_TRUE(TickUntil([&] { return TakeCalls(u"callbackContinue") != "[]"; }));
    EXPECT_EQ(manager.ReverseGeoCodeInTwoSteps(request), 0);
    ASSERT_TRUE(TickUntil([&] { return TakeCalls(u"callbackFinal") != "[]"; }));
    EXPECT_EQ(TakeCalls(u"callbackStart"), "[[1]]");
}

TEST_F(SearchBridge, StepsDownTheTreeOfAreasInSilence) {
    SearchManager& manager = GetEngine()->GetSearchManager();
    const TStepPath& path = manager.GetStepPath();
    // There is no list yet from which index 0 could be chosen.
    EXPECT_EQ(manager.StepSearch(TString(), 0), -1);
    // -1 asks for the topmost list, 0 then steps into its first area. That is why one country
    // stands in the chosen path at the end.
    for (const int32_t index : {-1, 0}) {
        ASSERT_EQ(manager.StepSearch(TString(), index), 0);
        ASSERT_TRUE(TickUntil([&] { return bool(path.areas); }));
    }
    ASSERT_EQ(path.chosen.size(), 1u);
    EXPECT_EQ(path.chosen[0]->GetLevel(), IAdminArea::TAdminLevel::Country);
    EXPECT_EQ(TakeCalls(u"callbackFinal"), "[]");
}

}  // namespace
