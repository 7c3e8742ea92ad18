/*
 * Runs the manager of landmark stores inside a real engine on a test phone, restarting it where
 * something has to outlast the run. The fixture listens to the manager and collects events in
 * m_heard, which Heard hands out and empties; List puts the stores an owner can see into one line.
 * The tests cover names, ids and ownership, files that are damaged, copied or lost, stores that
 * other parts register, and private stores in memory. The top byte of an id tells the kind of
 * store and the rest is its number, so 0x1000002 is the third store with a file.
 */
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"

#include <filesystem>

#include "Engine/Api/TypeImplementation.h"
#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/LandmarkCategoryImpl.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/JSR293/Map/CategoryFilterSet.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/LostSector.h"
#include "tests/support/PrintText.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

constexpr int32_t kPois = 0x06000000;

CStringImpl Text(const std::string& text) {
    return CStringImpl(z48PWString(z48PATextRef(text)));
}

// A store of another part of the engine.
class TestStore final : public CLandmarkStoreBase {
public:
    TestStore(z48PWTextRef name, int32_t id) : CLandmarkStoreBase(name, -1) { m_id = id; }
    // Changes the name without telling the manager, as a change of language would.
    void Rename(z48PWTextRef name) { m_name.Text() = name; }
};

// The stores of a running engine, and what its listeners hear. The card has no safety cameras, which are a store, too.
class LandmarkStoreManager : public testing::Test, protected ILandmarkStoreManagerListener {
    std::string m_heard;  // until the phone has gone

protected:
    LandmarkStoreManager() {
        // Has to come before the start, which would find the cameras there.
        std::filesystem::remove_all(m_phone / "Data/Res/Extras");
        Start();
    }

    // The manager belongs to the engine, so after a restart the old pointer is void: it is fetched
    // again, and the listener added again.
    void Start() {
        ASSERT_EQ(m_phone.Start(), KNoError);
        m_manager = static_cast<CLandmarkStoreMgr*>(m_phone.GetEngine().GetLandmarkStoreManager());
        ASSERT_NE(m_manager, nullptr);
        m_manager->AddListener(this);
    }
    void Restart() {
        m_phone.Stop();
        Start();
    }

    // Returns the id of the new store or an error code, so tests compare both against the one
    // result.
    int32_t Create(const std::string& name, bool isPrivate = false, int32_t owner = -1) {
        return m_manager->CreateLandmarkStore(Text(name), isPrivate, owner, nullptr);
    }
    // The slash binds before the plus: the name is appended to the path as plain text, and an
    // empty one gives the folder.
    std::string FileOf(const std::string& name) { return m_phone / "Data/Landmarks/" + name; }
    // "Trip=1000000 MapPoi=6000000 ". Last comes that of the local search, always.
    std::string List(int32_t owner = -1) {
        std::string list;
        const ILandmarkStoreIdList& ids = m_manager->GetLandmarkStores(owner);
        for (int32_t i = 0; i < ids.GetCount(); ++i) {
            ILandmarkStore* store = m_manager->GetLandmarkStore(ids.GetAt(i));
            char id[16];
            snprintf(id, sizeof id, "=%x ", ids.GetAt(i));
            // An id in the list whose store can't be had shows up as "?" and does not end the
            // test.
            list += (store ? z48PAString(store->GetName().GetData()).c_str() : "?") + std::string(id);
            m_manager->ReleaseLandmarkStore(store);
        }
        // The list answers for an index on either side of its range with a code.
        EXPECT_EQ(ids.GetAt(ids.GetCount()), KOutOfRange);
        EXPECT_EQ(ids.GetAt(-1), KOutOfRange);
        const std::string last = "Google Local Search=d000000 ";
        EXPECT_TRUE(list.ends_with(last)) << list;
        return list.substr(0, list.size() - last.size());
    }
    std::string Heard() { return std::exchange(m_heard, {}); }

    void LandmarkCreated(int32_t, int32_t id) override { Hear("landmark+", id); }
    void LandmarkUpdated(int32_t, int32_t id) override { Hear("landmark~", id); }
    void LandmarkRemoved(int32_t, int32_t id) override { Hear("landmark-", id); }
    void CategoryCreated(int32_t, int32_t id) override { Hear("category+", id); }
    void CategoryUpdated(int32_t, int32_t id) override { Hear("category~", id); }
    void CategoryRemoved(int32_t, int32_t id) override { Hear("category-", id); }
    // The mask takes off the kind, so 0x1000002 is heard as 2.
    void LandmarkStoreCreated(int32_t id) override { Hear("store+", id & 0xFFFFFF); }
    void LandmarkStoreRemoved(int32_t id) override { Hear("store-", id & 0xFFFFFF); }

    TestPhone m_phone;
    CLandmarkStoreMgr* m_manager = nullptr;

private:
    void Hear(const char* event, int32_t id) { m_heard += event + std::to_string(id) + ' '; }
};

}  // namespace

TEST_F(LandmarkStoreManager, FindsTheStoresAgain) {
    EXPECT_EQ(List(), "MapPoi=6000000 ");
    EXPECT_EQ(Create("Trip"), 0x1000000);
    EXPECT_EQ(Create("Home.lmk"), 0x1000001);
    EXPECT_EQ(Create("Mine", true, 5), 0x1000002);
    EXPECT_EQ(Create("Trip"), KAlreadyExists);
    EXPECT_EQ(Heard(), "store+0 store+1 store+2 ");
    // The private store of owner 5 is missing here and present in his own list below. "Home.lmk"
    // does not get a second ending: its file has this very name.
    EXPECT_EQ(List(), "Trip=1000000 Home.lmk=1000001 MapPoi=6000000 ");
    EXPECT_EQ(List(5), "Trip=1000000 Home.lmk=1000001 Mine=1000002 MapPoi=6000000 ");

    // A copy holds an id that is taken.
    std::filesystem::copy(FileOf("Trip.lmk"), FileOf("Trip2.lmk"));
    Restart();
    // Trip2.lmk is left out, as the id in it belongs to Trip.
    EXPECT_EQ(List(5), "Trip=1000000 Home.lmk=1000001 Mine=1000002 MapPoi=6000000 ");

    // A file that has gone is not made anew.
    std::filesystem::remove(FileOf("Home.lmk"));
    EXPECT_EQ(m_manager->GetLandmarkStore(0x1000001), nullptr);
    EXPECT_FALSE(std::filesystem::exists(FileOf("Home.lmk")));

    EXPECT_EQ(m_manager->DeleteLandmarkStore(0x1000002), KNotAllowed);
    EXPECT_EQ(m_manager->DeleteLandmarkStore(kPois), KNotAllowed);
    EXPECT_EQ(m_manager->DeleteLandmarkStore(0x1000003), KNotFound);
    // Must go together with the store. Left behind, it could be applied to a later store of the
    // same name.
    WriteFile(FileOf("Trip.lmk.undo"), "of a change that was cut short");
    EXPECT_EQ(m_manager->DeleteLandmarkStore(0x1000000), KNoError);
    EXPECT_FALSE(std::filesystem::exists(FileOf("Trip.lmk")) || std::filesystem::exists(FileOf("Trip.lmk.undo")));
    // The lowest number is free again and is used, although the copy that still lies in the folder
    // holds it too.
    EXPECT_EQ(Create("New"), 0x1000000);
}

TEST_F(LandmarkStoreManager, ShowsStoresThatBecomePublic) {
    const int32_t id = Create("Mine", true, 5);
    EXPECT_EQ(List(), "MapPoi=6000000 ");
    ILandmarkStore* store = m_manager->GetLandmarkStore(id);
    EXPECT_FALSE(store->IsPublic());
    EXPECT_EQ(store->MakePublic(), KNoError);
    m_manager->ReleaseLandmarkStore(store);
    EXPECT_EQ(List(), "Mine=1000000 MapPoi=6000000 ");
    Restart();
    // The store has noted in its file that it is public, or the restart would have hidden it
    // again.
    EXPECT_EQ(List(), "Mine=1000000 MapPoi=6000000 ");
}

TEST_F(LandmarkStoreManager, ChecksNamesThatBecomePaths) {
    // Separators, the names of folders, and characters that file systems refuse, control
    // characters among them. The three ways to make a store have to check alike.
    for (const char* name : {"a/b", "/etc/x", "..", ".", "../x", "a:b", "a?", "a\\b", "a\tb", "\x7F"}) {
        EXPECT_EQ(Create(name), KBadArgument) << name;
        EXPECT_EQ(m_manager->AddLandmarkStore(Text(name), Text(m_phone / "Data")), KBadArgument) << name;
        EXPECT_EQ(m_manager->CreatePrivateLandmarkStore(Text(name), -1), KBadArgument) << name;
    }
    // Gets number 0, so the refused names have used up none.
    EXPECT_EQ(Create("Straße 7, ~x"), 0x1000000);
}

TEST_F(LandmarkStoreManager, OnlyWhoMakesAStoreReplacesADamagedOne) {
    const std::string noStore = "something else";
    WriteFile(FileOf("Trip.lmk"), noStore);
    // One that claims to be the store of the points of interest.
    EXPECT_EQ(Create("Pois"), 0x1000000);
    std::string pois = ReadFile(FileOf("Pois.lmk"));
    // The id follows the four FF bytes with its low byte first. Its top byte is therefore at 7,
    // and 0x1000000 becomes 0x6000000.
    pois[pois.find("\xFF\xFF\xFF\xFF") + 7] = 6;
    WriteFile(FileOf("Pois.lmk"), pois);
    Restart();
    EXPECT_EQ(List(), "MapPoi=6000000 ");
    EXPECT_TRUE(m_phone.log.Has("Error loading landmark store " + FileOf("Trip.lmk")));

    // Adding is meant for a store that exists, so it leaves the file as it found it. Create,
    // below, puts it aside under another name and begins a new one.
    EXPECT_EQ(m_manager->AddLandmarkStore(Text("Trip"), Text(FileOf(""))), KNotFound);
    EXPECT_EQ(ReadFile(FileOf("Trip.lmk")), noStore);
    EXPECT_EQ(Create("Trip"), 0x1000000);
    EXPECT_EQ(ReadFile(FileOf("Trip.lmk.damaged")), noStore);
    ILandmarkStore* const store = m_manager->GetLandmarkStore(0x1000000);
    CLandmarkImpl place;
    place.SetQualifiedCoordinates(CQualifiedCoordinatesImpl(CCoordinatesImpl(47, 8)));
    EXPECT_EQ(store->AddLandmark(place, 0), KNoError);
    m_manager->ReleaseLandmarkStore(store);
    // Shows that the new store is a real one that is found again, not just an entry in memory.
    Restart();
    EXPECT_EQ(List(), "Trip=1000000 MapPoi=6000000 ");

    // One that opens all the same is made anew of the rest.
    std::string damaged = ReadFile(FileOf("Trip.lmk"));
    damaged.replace(damaged.size() - 512, 512, 512, '\xFF');
    WriteFile(FileOf("Trip.lmk"), damaged);
    // The store is still there, hence the code. The damaged bytes are put aside all the same, in
    // place of the earlier damaged file.
    EXPECT_EQ(Create("Trip"), KAlreadyExists);
    EXPECT_EQ(ReadFile(FileOf("Trip.lmk.damaged")), damaged);
}

TEST_F(LandmarkStoreManager, WhatTheCardHasLostIsInTheWayForOneStart) {
    double latitude = 47;
    const auto add = [&] {
        CLandmarkImpl place;
        // Moves on by 0.01 degrees with each call, so no two places are alike. The long names make
        // the file grow over many sectors.
        place.SetQualifiedCoordinates(CQualifiedCoordinatesImpl(CCoordinatesImpl(latitude += 0.01, 8)));
        place.SetName(Text(std::string(400, 'n')));
        ILandmarkStore* const store = m_manager->GetLandmarkStore(0x1000000);
        // Tells of a missing store with false, so the caller can say which sector was to blame.
        const bool isAdded = store && store->AddLandmark(place, 0) == KNoError;
        m_manager->ReleaseLandmarkStore(store);
        return isAdded;
    };
    ASSERT_EQ(Create("Trip"), 0x1000000);
    for (int i = 0; i < 20; ++i) ASSERT_TRUE(add());
    m_phone.Stop();
    const std::string whole = ReadFile(FileOf("Trip.lmk"));
    // Loses one sector after the other, each time from a whole file. The first start may still
    // stumble over it, but after the second the store has to take a landmark.
    for (size_t begin = 0; begin < whole.size(); begin += LostSector::kSize) {
        WriteFile(FileOf("Trip.lmk"), whole);
        const LostSector lost(FileOf("Trip.lmk"), static_cast<int64_t>(begin));
        for (int start = 0; start < 2; ++start) {
            if (start > 0) m_phone.Stop();
            m_phone.clock.AdvanceMs(1000);
            Start();
            Create("Trip");
        }
        EXPECT_TRUE(add()) << begin;
        m_phone.Stop();
    }
    // The loop ends with the phone stopped; the test leaves it running, as the others do.
    Start();
}

TEST_F(LandmarkStoreManager, AStoreThatThereIsNoMemoryForIsNotDamaged) {
    ILandmarkStore* const store = m_manager->GetLandmarkStore(Create("Trip"));
    CLandmarkImpl place;
    place.SetQualifiedCoordinates(CQualifiedCoordinatesImpl(CCoordinatesImpl(47, 8)));
    EXPECT_EQ(store->AddLandmark(place, 0), KNoError);
    m_manager->ReleaseLandmarkStore(store);
    m_phone.Stop();
    const std::string whole = ReadFile(FileOf("Trip.lmk"));
    // Out of the way while the engine starts, so that the manager does not know the store and
    // Create has to open the file.
    std::filesystem::remove(FileOf("Trip.lmk"));
    Start();
    WriteFile(FileOf("Trip.lmk"), whole);
    const CStringImpl name = Text("Trip");
    // Once it has been taken up, it is looked through.
    bool isRefused = true;
    // Refuses one request later with each round. A round that made no more requests than were
    // granted met no refusal, and ends the loop.
    for (int64_t granted = 0; isRefused; ++granted) {
        const HeapRequests requests;
        {
            const HeapRefusal refusal(granted, 1);
            m_manager->CreateLandmarkStore(name, false, -1, nullptr);
        }
        isRefused = requests.GetCount() > granted;
        // Read after the refusal has ended. Mistaking the want of memory for damage would have put
        // the file aside or written it anew.
        ASSERT_TRUE(ReadFile(FileOf("Trip.lmk")) == whole) << granted;
    }
}

TEST_F(LandmarkStoreManager, TellsOfEveryChange) {
    ILandmarkStore* store = m_manager->GetLandmarkStore(Create("Trip"));
    ASSERT_NE(store, nullptr);
    CLandmarkImpl landmark;
    landmark.GetQualifiedCoordinates().GetCoordinates().Set(48, 11, 0);
    CLandmarkCategoryImpl category(-1, u"Home", 1);
    EXPECT_EQ(store->AddCategory(category), KNoError);
    // Works because AddCategory has put the new id, 30, into the object. AddLandmark does so too,
    // which is why the later calls mean landmark 2 and don't make another.
    EXPECT_EQ(store->UpdateCategory(category), KNoError);
    EXPECT_EQ(store->AddLandmark(landmark, 30), KNoError);
    EXPECT_EQ(store->AddLandmark(landmark, 30), KNoError);  // is there already
    EXPECT_EQ(store->AddLandmark(landmark, 1), KNoError);
    EXPECT_EQ(store->UpdateLandmark(landmark), KNoError);
    EXPECT_EQ(store->DeleteCategory(30), KNoError);
    EXPECT_EQ(store->DeleteLandmark(2), KNoError);
    // Nine calls and eight events: the second AddLandmark changes nothing and is not heard. Adding
    // the landmark to a further category counts as an addition.
    EXPECT_EQ(Heard(), "store+0 category+30 category~30 landmark+2 landmark+2 landmark~2 category-30 landmark-2 ");
    m_manager->ReleaseLandmarkStore(store);
}

TEST_F(LandmarkStoreManager, DeletesAStoreThatIsInUse) {
    const int32_t id = Create("Trip");
    ILandmarkStore* first = m_manager->GetLandmarkStore(id);
    ILandmarkStore* second = m_manager->GetLandmarkStore(id);
    EXPECT_EQ(first, second);
    EXPECT_EQ(m_manager->DeleteLandmarkStore(id), KNoError);
    // No longer found by its id, while the two who hold it may still use and release it.
    EXPECT_EQ(m_manager->GetLandmarkStore(id), nullptr);
    m_manager->ReleaseLandmarkStore(second);

    // What replaces it is another one.
    EXPECT_EQ(Create("Trip"), id);
    CLandmarkImpl landmark;
    landmark.GetQualifiedCoordinates().GetCoordinates().Set(48, 11, 0);
    // The id is the same as that of the new store, but the old object must not write into the new
    // file.
    EXPECT_LT(first->AddLandmark(landmark, -1), 0);
    CLandmarkCategoryList categories;
    first->EnumerateCategories(categories);
    EXPECT_EQ(categories.GetCount(), 0);
    m_manager->ReleaseLandmarkStore(first);
}

TEST_F(LandmarkStoreManager, HoldsStoresOfOthers) {
    TestStore cameras(u"Cameras", 0x08000003), sameName(u"Cameras", 0x08000004), sameId(u"More", 0x08000003);
    EXPECT_TRUE(m_manager->RegisterLandmarkStore(&cameras));
    EXPECT_FALSE(m_manager->RegisterLandmarkStore(&sameName));
    // Names have to differ, ids need not. Of two stores with one id the later one is found, until
    // it is taken out again.
    EXPECT_TRUE(m_manager->RegisterLandmarkStore(&sameId));
    sameId.Rename(u"Mehr");
    EXPECT_FALSE(m_manager->RegisterLandmarkStore(&sameId)) << "it is there already";
    EXPECT_EQ(m_manager->GetLandmarkStore(0x08000003), &sameId);
    EXPECT_TRUE(m_manager->UnregisterLandmarkStore(&sameId));
    EXPECT_EQ(List(), "MapPoi=6000000 Cameras=8000003 ");
    EXPECT_EQ(m_manager->GetLandmarkStore(0x08000003), &cameras);
    EXPECT_EQ(m_manager->DeleteLandmarkStore(0x08000003), KNotAllowed);
    EXPECT_FALSE(m_manager->UnregisterLandmarkStore(&sameId));
    // The manager holds plain pointers to these local objects, so both have to be taken out before
    // the test ends.
    EXPECT_TRUE(m_manager->UnregisterLandmarkStore(&cameras));
    // A store that was handed out may be released even after it has left the manager.
    m_manager->ReleaseLandmarkStore(&cameras);
    EXPECT_EQ(Heard(), "store+3 store+3 store-3 store-3 ");
    EXPECT_EQ(List(), "MapPoi=6000000 ");
}

TEST_F(LandmarkStoreManager, APrivateStoreIsAListInMemory) {
    const int32_t id = m_manager->CreatePrivateLandmarkStore(Text("Hits"), 0);
    EXPECT_EQ(id, 0x0A000000);
    EXPECT_EQ(m_manager->CreatePrivateLandmarkStore(Text("Hits"), 0), KAlreadyExists);
    EXPECT_EQ(m_manager->CreatePrivateLandmarkStore(Text("Foreign"), 7), id + 1);
    // That of owner 7 is hidden from others, and can't be deleted by them.
    EXPECT_EQ(List(), "MapPoi=6000000 Hits=a000000 ");
    EXPECT_EQ(m_manager->DeleteLandmarkStore(id + 1), KNotAllowed);

    auto* store = static_cast<CLandmarkStoreBase*>(m_manager->GetLandmarkStore(id));
    CLandmarkImpl landmark;
    for (const char* name : {"Old mill", "MILL", "Windmills"}) {
        landmark.SetName(Text(name));
        EXPECT_EQ(store->AddLandmark(landmark, -1), KNoError);
    }
    EXPECT_EQ(store->AddLandmark(landmark, 5), KNotSupported);
    EXPECT_EQ(store->DeleteLandmark(0), KNotSupported);
    CApiPtr<ILandmarkList> listed;
    // The list is made even though the category is refused; the next line fills it.
    EXPECT_EQ(store->GetLandmarks(listed.Out(), 5), KNotAllowed);
    EXPECT_EQ(store->FillLandmarks(*listed, -1), KNoError);
    EXPECT_EQ(listed->GetCount(), 3);
    int32_t count = 0;
    EXPECT_EQ(store->GetCount(count, 5), KNotSupported);
    EXPECT_EQ(store->GetCount(count, -1), KNoError);
    EXPECT_EQ(count, 3);
    // Neither the stores nor their landmarks are announced to listeners.
    EXPECT_EQ(Heard(), "");

    ISearchResultSource& found = store->GetResultSource();
    store->AsyncSearchText(Text("mill"), nullptr);
    EXPECT_EQ(found.GetCount(), 0) << "its filter is empty";
    CLandmarkCategoryList categories;
    categories.Add(CLandmarkCategoryImpl(0, u"", 0));
    store->SetCategoryFilter(categories);
    store->AsyncSearchText(Text("mill"), nullptr);
    // "Old mill" and "Windmills" are found: the text may stand inside a word, but its case counts,
    // so MILL is not. The results are there as soon as the call returns.
    ASSERT_EQ(found.GetCount(), 2);
    EXPECT_TRUE(found.FillResult(1, landmark, ISearchResultSource::kAllFields));
    EXPECT_EQ(landmark.GetName().Text(), z48PWString(u"Windmills"));
    EXPECT_FALSE(found.FillResult(2, landmark, ISearchResultSource::kAllFields));

    m_manager->ReleaseLandmarkStore(store);
    EXPECT_EQ(m_manager->DeleteLandmarkStore(id), KNoError);
    EXPECT_EQ(List(), "MapPoi=6000000 ");
}

TEST_F(LandmarkStoreManager, ShowsTheTypesOfPointsOfInterest) {
    ILandmarkStore* pois = m_manager->GetLandmarkStore(m_manager->GetPoiAliasStoreId());
    ASSERT_NE(pois, nullptr);
    EXPECT_EQ(pois->GetId(), kPois);
    EXPECT_EQ(pois->GetStoreClass(), 6);
    const auto textOf = [](int32_t id) { return z48PWString(z48GetStringResourceManager()->GetString(id)); };

    CLandmarkCategoryList categories;
    EXPECT_EQ(pois->EnumerateCategories(categories), KNoError);
    ASSERT_EQ(categories.GetCount(), 88);
    for (int32_t i = 0; i < 88; ++i) {
        EXPECT_EQ(categories.Get(i)->GetId(), 256 + i);
        EXPECT_EQ(categories.Get(i)->GetIcon()->GetId(), i);
        EXPECT_EQ(z48PWString(categories.Get(i)->GetName().GetData()), textOf(197 + i));
    }
    // The ids next to the range on either side, 256 to 343. The list still holds the 88 categories
    // at first, and has to be emptied although the call fails.
    for (const int32_t id : {255, 344}) {
        EXPECT_EQ(pois->GetCategories(categories, id), KNotFound);
        EXPECT_EQ(categories.GetCount(), 0);
    }
    EXPECT_EQ(pois->GetCategories(categories, 300), KNoError);
    EXPECT_EQ(categories.GetCount(), 1);
    CLandmarkImpl landmark;
    EXPECT_EQ(pois->AddLandmark(landmark, -1), KNotSupported);

    // The categories that a store begins with are named by the engine, too.
    ILandmarkStore* store = m_manager->GetLandmarkStore(Create("Trip"));
    CLandmarkCategoryImpl category;
    EXPECT_EQ(store->GetCategory(category, 3), KNoError);
    // Text 587 is 584 plus the id 3.
    EXPECT_EQ(category.GetName().Text(), textOf(587));
    EXPECT_EQ(category.GetIcon()->GetId(), 146);
    m_manager->ReleaseLandmarkStore(store);
}

TEST_F(LandmarkStoreManager, FiltersHearOfCategories) {
    class TestObserver final : public IDisplayContentObserver {
    public:
        void OnDisplayContentChanged() override { heard += '+'; }
        void OnDisplayContentCleared() override { heard += '-'; }
        std::string heard;
    } observer;
    const int32_t id = Create("Trip");
    CCategoryFilterSet filter(m_manager);
    EXPECT_EQ(filter.AddStore(id), KNoError);
    EXPECT_EQ(filter.GetCategoryCount(id), 15);
    // Set after the store was added, so this addition is not heard.
    filter.SetObserver(&observer);
    ILandmarkStore* store = m_manager->GetLandmarkStore(id);
    EXPECT_EQ(store->DeleteCategory(3), KNoError);
    m_manager->ReleaseLandmarkStore(store);
    EXPECT_EQ(m_manager->DeleteLandmarkStore(id), KNoError);
    // One for the category and one for the store: either takes something off the display, and
    // nothing is added.
    EXPECT_EQ(observer.heard, "--");
}
