/*
 * Exercises a landmark store that lives in one file, both through its calls and through the
 * database beneath it. The fixture creates a file in a temporary folder and opens a store on it; a
 * test then changes the store, reopens it or rewrites the bytes of the file, and looks at what is
 * answered. A derived fixture makes long random runs and mirrors them in plain containers. The
 * other tests take single rules: ids, refusals, search filters, the file format, memory that runs
 * out, files that are damaged or emptied, and a full or read-only volume.
 */
#include "Engine/JSR293/Landmarks/LandmarkStore.h"

#include <functional>
#include <map>
#include <random>
#include <set>

#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/System.h"
#include "Platform/Geometry/MapUnits.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/PrintText.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/TestVolume.h"

using namespace z48Api;
using namespace z48ApiImpl;
using namespace std::string_literals;

namespace {

using TIds = std::vector<int32_t>;

// Positions are whole numbers of 1/100000 degree, x for longitude and y for latitude, while the
// coordinates take degrees with latitude first. The default place thus becomes latitude 48.0,
// longitude 11.0.
CLandmarkImpl MakeLandmark(const std::string& name, vec2i place = {1100000, 4800000}) {
    CLandmarkImpl landmark;
    landmark.SetName(CStringImpl(Wide(name)));
    landmark.SetQualifiedCoordinates(CQualifiedCoordinatesImpl(CCoordinatesImpl(place.y / 1e5, place.x / 1e5)));
    return landmark;
}

TIds IdsOf(const ILandmarkList& landmarks) {
    TIds ids;
    for (const ILandmark& landmark : landmarks) ids.push_back(landmark.GetId());
    return ids;
}

// The order of the members matters: m_path is built from m_folder, and because members are
// destroyed in reverse, the store goes before its manager and before the folder that holds its
// file.
class LandmarkStore : public PlatformTest, protected ISearchListener {
protected:
    // The members are initialised by now, so m_path can be used. Reopen() is a method of its own
    // because a fatal assertion returns from its function, which a constructor does not allow.
    LandmarkStore() {
        EXPECT_EQ(CLandmarkStore::Create(Wide(m_path), {0x1000000, z48PWString(u"Places")}), KNoError);
        Reopen();
    }

    void Reopen() {
        // The old store has to be gone before the new one opens the same file. Assigning alone
        // would construct the new one first.
        m_store.reset();
        m_store = std::make_unique<CLandmarkStore>(m_manager, Wide(m_path));
        ASSERT_EQ(m_store->Open(), KNoError);
    }
    // Takes the landmark by value: the id that the store gives goes into the copy and is returned,
    // and the caller's landmark keeps the ids it had. A category of -1 files it nowhere. A
    // landmark that was read from the store already has its id, and adding it files the stored one
    // again instead of making a second.
    int32_t Add(CLandmarkImpl landmark, int32_t category = -1) {
        EXPECT_EQ(m_store->AddLandmark(landmark, category), KNoError);
        return landmark.GetId();
    }
    // The list belongs to the caller and is released here once its ids are copied. A null list
    // counts as no results.
    TIds Search(const ILandmarkStore::TSearch& search) {
        ILandmarkList* landmarks = nullptr;
        EXPECT_EQ(m_store->Search(landmarks, search), KNoError);
        const TIds ids = landmarks ? IdsOf(*landmarks) : TIds();
        if (landmarks) landmarks->Release();
        return ids;
    }
    // Reads the results of the last asynchronous search by index, from 0 until FillResult()
    // answers false. The number of ids gathered so far is the next index.
    TIds Results() {
        TIds ids;
        CLandmarkImpl landmark;
        CLandmarkIdList& results = m_store->GetResultSource();
        while (results.FillResult(static_cast<int32_t>(ids.size()), landmark, ISearchResultSource::kAllFields)) {
            ids.push_back(landmark.GetId());
        }
        return ids;
    }

    // Keeps the type of the store that reported; m_finished stays -1 as long as no search has.
    void OnSearchableFinished(ISearchable& store) override { m_finished = store.GetSearchableType(); }

    TempFolder m_folder;
    const std::string m_path = m_folder / "places.lmk";
    CLandmarkStoreMgr m_manager;
    std::unique_ptr<CLandmarkStore> m_store;
    int32_t m_finished = -1;
};

// ---- Long runs beside the same places in plain containers

struct TPlace {
    std::string name, street;
    vec2i position;
    // Empty when the place is filed nowhere, which is allowed.
    std::set<int32_t> categories;
};

// Makes random changes to the store and the same changes to m_places and m_categories, so that the
// two can be compared at any point. A step that fails an assertion leaves them apart, and the run
// has to end there.
class LandmarkStoreRun : public LandmarkStore {
protected:
    LandmarkStoreRun() {
        // The default categories have the ids 0 to 14. Their names are words and read as the
        // number 0; categories added later are named from 1 upwards, so the two kinds cannot be
        // confused.
        for (int32_t id = 0; id < 15; ++id) m_categories[id] = 0;
    }

    // Runs one step picked at random. A step that is listed more often comes more often: adding
    // has 3 of the 14 entries and deleting has 1, so the store grows by about one place in seven
    // steps.
    void TakeStep() {
        using Run = LandmarkStoreRun;
        static constexpr void (Run::*kSteps[])() = {
            &Run::AddPlace,       &Run::AddPlace,     &Run::AddPlace,     &Run::ChangePlace,  &Run::ChangePlace,
            &Run::DeletePlace,    &Run::FilePlace,    &Run::UnfilePlace,  &Run::AddCategory,  &Run::DeleteCategory,
            &Run::ChangeCategory, &Run::SearchPlaces, &Run::SearchPlaces, &Run::SearchPlaces,
        };
        (this->*kSteps[m_places.empty() ? 0 : Pick(std::size(kSteps))])();
        // About once in a hundred steps the run goes on from what the file holds instead of what
        // is in memory.
        if (Pick(100) == 0) Reopen();
    }
    // Compares the whole store with the containers. The map is sorted by id, so FillLandmarks() is
    // also held to ascending ids.
    void CompareAll() {
        TIds all;
        for (const auto& [id, place] : m_places) all.push_back(id);
        CLandmarkList landmarks;
        EXPECT_EQ(m_store->FillLandmarks(landmarks, -1), KNoError);
        EXPECT_EQ(IdsOf(landmarks), all);

        CLandmarkCategoryList categories;
        EXPECT_EQ(m_store->EnumerateCategories(categories), KNoError);
        // Has to come before the loop, because m_categories[id] inserts an entry for an id that it
        // lacks and would change the size.
        EXPECT_EQ(categories.GetCount(), static_cast<int32_t>(m_categories.size()));
        for (const ILandmarkCategory& category : categories) {
            const int32_t id = category.GetId();
            EXPECT_EQ(z48PWString(category.GetName().GetData()).ToInt(), m_categories[id]);
            int32_t count = 0;
            EXPECT_EQ(m_store->GetCount(count, id), KNoError);
            // The count that the store gives for a category has to match the places that name the
            // category in their own sets.
            EXPECT_EQ(count, std::count_if(m_places.begin(), m_places.end(),
                                           [id](const auto& place) { return place.second.categories.contains(id); }));
        }
    }

    std::map<int32_t, TPlace> m_places;

private:
    // Gives 0 to count - 1; count must not be 0.
    int32_t Pick(size_t count) { return static_cast<int32_t>(m_random() % count); }
    template <class Container>
    auto& PickFrom(Container& container) {
        // Returns a reference to the element itself, so a step can change the place it picked. The
        // container must not be empty.
        return *std::next(container.begin(), Pick(container.size()));
    }
    // Few words and few places: much is found, and much lies on edges.
    std::string PickWord() { return std::string(1, static_cast<char>('a' + Pick(4))) + (Pick(2) ? "Xy" : "xY"); }
    // Two times in three the place lies in a square of 200 by 200 units, where places crowd
    // together. Otherwise it comes from the table, with y halved to stay in range: 18000000 gives
    // 9000000, which is the pole, and -1 gives 0.
    vec2i PickPosition() {
        constexpr int32_t kX[] = {-18000000, -6000000, -1, 0, 100000, 6000000, 18000000};
        return Pick(3) ? vec2i(Pick(200), Pick(200)) : vec2i(kX[Pick(7)], kX[Pick(7)] / 2);
    }

    void AddPlace() {
        const TPlace place{PickWord() + PickWord(), PickWord(), PickPosition(), {PickFrom(m_categories).first}};
        CLandmarkImpl landmark = MakeLandmark(place.name, place.position);
        landmark.GetAddressInfo().SetField(Wide(place.street), CAddressInfoImpl::Street);
        const int32_t id = Add(landmark, *place.categories.begin());
        // emplace() fails if the id is already there, so this also checks that no two living
        // landmarks share an id.
        ASSERT_TRUE(m_places.emplace(id, place).second) << id;
    }
    // Reads a place back and compares it before changing it, which checks what earlier steps left
    // behind. The street is not touched and must survive the update, as later searches by address
    // show.
    void ChangePlace() {
        auto& [id, place] = PickFrom(m_places);
        CLandmarkImpl landmark;
        ASSERT_EQ(m_store->GetLandmark(landmark, id), KNoError);
        EXPECT_EQ(landmark.GetName().Text(), Wide(place.name));
        EXPECT_EQ(landmark.GetMapPosition(), place.position);
        // Now and then it needs more space than it has.
        place.name = std::string(Pick(5) ? 0 : 2000, 'n') + PickWord();
        if (Pick(2)) place.position = PickPosition();
        landmark.SetName(CStringImpl(Wide(place.name)));
        // A nameless landmark is made just to turn the position into coordinates in the same way
        // as when places are added.
        landmark.SetQualifiedCoordinates(MakeLandmark("", place.position).GetQualifiedCoordinates());
        ASSERT_EQ(m_store->UpdateLandmark(landmark), KNoError);
    }
    void DeletePlace() {
        // Copied, not referenced: the element it comes from is erased below.
        const int32_t id = PickFrom(m_places).first;
        ASSERT_EQ(m_store->DeleteLandmark(id), KNoError);
        m_places.erase(id);
    }
    void FilePlace() {
        auto& [id, place] = PickFrom(m_places);
        const int32_t category = PickFrom(m_categories).first;
        CLandmarkImpl landmark;
        ASSERT_EQ(m_store->GetLandmark(landmark, id), KNoError);
        // The landmark was read from the store, so adding it must give back its own id. The
        // category may be one that it is in already; then neither the store nor the set changes.
        ASSERT_EQ(Add(landmark, category), id);
        place.categories.insert(category);
    }
    void UnfilePlace() {
        auto& [id, place] = PickFrom(m_places);
        const int32_t category = PickFrom(m_categories).first;
        // erase() tells whether the place was in the category, and so which answer the store owes:
        // success if it was, KBadArgument if not.
        const EApiResult expected = place.categories.erase(category) ? KNoError : KBadArgument;
        ASSERT_EQ(m_store->RemoveLandmarkFromCategory(id, category), expected);
        if (Pick(4)) return;
        // One time in four the place leaves the rest of its categories too. This has to succeed
        // even when none are left.
        ASSERT_EQ(m_store->RemoveLandmarkFromAllCategories(id), KNoError);
        place.categories.clear();
    }
    void AddCategory() {
        // The number grows with each use, so a name is not repeated; the store refuses a second
        // category of the same name.
        CLandmarkCategoryImpl category(-1, Wide(std::to_string(++m_named)), 1);
        ASSERT_EQ(m_store->AddCategory(category), KNoError);
        ASSERT_TRUE(m_categories.emplace(category.GetId(), m_named).second);
    }
    void ChangeCategory() {
        auto& [id, name] = PickFrom(m_categories);
        const CLandmarkCategoryImpl category(id, Wide(std::to_string(++m_named)), 1);
        // Default categories cannot be changed. Ids below 15 mean a default one even late in a
        // run, as the ids of deleted default categories are not given out again.
        ASSERT_EQ(m_store->UpdateCategory(category), id < 15 ? KNotAllowed : KNoError);
        if (id >= 15) name = m_named;
    }
    void DeleteCategory() {
        // At least 7 categories remain, so PickFrom(m_categories) does not meet an empty map.
        // Default categories may be deleted like others.
        if (m_categories.size() < 8) return;
        const int32_t category = PickFrom(m_categories).first;
        ASSERT_EQ(m_store->DeleteCategory(category), KNoError);
        m_categories.erase(category);
        // Deleting a category leaves its places in the store and just takes them out of it.
        for (auto& [id, place] : m_places) place.categories.erase(category);
    }

    // By area, category and texts, each of them or not.
    void SearchPlaces() {
        // The corners of the rectangle are the north-west one, from maxY and minX, and the
        // south-east one, from minY and maxX, each with latitude first.
        const z48PEnvelopei area(PickPosition(), PickPosition());
        const CRectangleGeographicArea rectangle(CCoordinatesImpl(area.maxY / 1e5, area.minX / 1e5),
                                                 CCoordinatesImpl(area.minY / 1e5, area.maxX / 1e5));
        // Two letters such as "aX" are sought anywhere in a name and without regard to case, so
        // they are found in "bXyaxY" as well.
        const CStringImpl name(Wide(PickWord().substr(0, 2)));
        CAddressInfoImpl address;
        address.SetField(Wide(PickWord()), CAddressInfoImpl::Street);
        ILandmarkStore::TSearch search;
        // Each condition is set half of the time. About one search in sixteen has none and must
        // find all places.
        if (Pick(2)) search.area = &rectangle;
        if (Pick(2)) search.categoryId = PickFrom(m_categories).first;
        if (Pick(2)) search.name = &name;
        if (Pick(2)) search.address = &address;

        const auto contains = [](const std::string& text, const CStringImpl& part) {
            return Wide(text).FindNoCase(part.Text()) >= 0;
        };
        TIds expected;
        for (const auto& [id, place] : m_places) {
            const vec2i& at = place.position;
            // The area includes its lower edges and excludes its upper ones: with minX 0 and maxX
            // 100000 a place at x = 0 is found and one at 100000 is not. An area without width or
            // height finds nothing.
            if ((!search.area || (area.minX <= at.x && at.x < area.maxX && area.minY <= at.y && at.y < area.maxY)) &&
                (search.categoryId == -1 || place.categories.contains(search.categoryId)) &&
                (!search.name || contains(place.name, name)) &&
                (!search.address || contains(place.street, address.GetField(CAddressInfoImpl::Street)))) {
                expected.push_back(id);
            }
        }
        TIds found = Search(search);
        // The expected ids come from a map in ascending order; the order of the found ones is not
        // what is checked here.
        std::sort(found.begin(), found.end());
        ASSERT_EQ(found, expected);
    }

    // A fixed seed, so a failing step can be reached again by running the test once more.
    std::mt19937 m_random{7};
    std::map<int32_t, int32_t> m_categories;  // the number that is the category's name
    int32_t m_named = 0;
};

}  // namespace

TEST_F(LandmarkStoreRun, FindsWhatIsThere) {
    // A fatal assertion inside a step leaves just that method, so the loop has to ask for it.
    // Going on would report the same difference again and again.
    for (int step = 0; step < 4000 && !HasFatalFailure(); ++step) {
        SCOPED_TRACE(step);
        TakeStep();
    }
    // Makes sure that the run built up a store of some size before the comparison, which would
    // mean little on a few places.
    EXPECT_GT(m_places.size(), 100u);
    CompareAll();
    Reopen();
    CompareAll();
}

// Whichever request for memory is refused: a change is made or not made, and whoever tries again makes it once.
TEST_F(LandmarkStore, WhatIsTriedAgainWithMemoryIsThereOnce) {
    // These are set anew in each round, and the steps below refer to them, so that each step works
    // on what the one before it left.
    CLandmarkCategoryImpl category;
    CLandmarkImpl place;
    CLandmarkImpl moved = MakeLandmark("A mill that has moved", {700, 9});
    const auto move = [&] {
        moved.SetId(place.GetId());
        moved.SetStoreId(place.GetStoreId());
        return m_store->UpdateLandmark(moved);
    };
    // The steps build on each other, and the text says what describe() must give after each. The
    // last one leaves the store as it was at the start, so a round can follow another. Pins gets
    // the id 30 each time because a freed category id is given out again.
    const struct {
        std::function<EApiResult()> change;
        const char* outcome;
    } steps[] = {
        {[&] { return m_store->AddCategory(category); }, "16 categories"},
        {[&] { return m_store->AddLandmark(place, -1); }, "16 categories, Mill 1,1"},
        {[&] { return m_store->AddLandmark(place, category.GetId()); }, "16 categories, Mill 1,1 in 30 with 1"},
        {move, "16 categories, A mill that has moved 700,9 in 30 with 1"},
        {[&] { return m_store->RemoveLandmarkFromCategory(place.GetId(), 30); },
         "16 categories, A mill that has moved 700,9"},
        {[&] { return m_store->AddLandmark(place, 30); }, "16 categories, Mill 1,1 in 30 with 1"},
        {[&] { return m_store->DeleteCategory(30); }, "15 categories, Mill 1,1"},
        {[&] { return m_store->DeleteLandmark(place.GetId()); }, "15 categories"},
    };
    // Gathers the text from separate parts of the store: names from the landmarks, positions from
    // the index of places, membership and counts from the categories. A change that reached one
    // part and not another shows up in the text.
    const auto describe = [&] {
        CLandmarksDatabase& database = m_store->GetDatabase();
        std::string text = std::to_string(database.GetCategories().GetCategoryCount()) + " categories";
        CLandmarkList places;
        EXPECT_EQ(m_store->FillLandmarks(places, -1), KNoError);
        for (const ILandmark& found : places) text += ", " + std::string(z48PAString(TextOf(found.GetName())).c_str());
        database.GetPlaces().Query(kWorldBox, [&](const TLandmarkSpot& spot) {
            text += ' ' + std::to_string(spot.place.x) + ',' + std::to_string(spot.place.y);
            return true;
        });
        for (const ILandmark& found : places) {
            CLandmarkCategoryList filed;
            EXPECT_EQ(m_store->GetCategories(filed, found.GetId()), KNoError);
            for (const ILandmarkCategory& in : filed) {
                int32_t count = 0;
                EXPECT_EQ(m_store->GetCount(count, in.GetId()), KNoError);
                text += " in " + std::to_string(in.GetId()) + " with " + std::to_string(count);
            }
        }
        return text;
    };
    // For each step in turn, refuses its first request for memory, then its second, and so on,
    // while the other steps run unhindered. If a step makes 3 requests, granted goes through 0, 1
    // and 2, and at 3 nothing is refused and the loop ends.
    for (size_t refused = 0; refused < std::size(steps); ++refused) {
        bool isRefused = true;
        for (int64_t granted = 0; isRefused; ++granted) {
            category = CLandmarkCategoryImpl(-1, u"Pins", 1);
            place = MakeLandmark("Mill", {1, 1});
            for (size_t step = 0; step < std::size(steps); ++step) {
                if (step != refused) {
                    ASSERT_EQ(steps[step].change(), KNoError);
                    continue;
                }
                const HeapRequests requests;
                EApiResult code;
                {
                    // The refusal ends with this block, so the second try below has its memory.
                    const HeapRefusal refusal(granted, 1);
                    code = CatchOutOfMemory(steps[step].change);
                }
                // Asked before the second try, whose requests would be counted too.
                isRefused = requests.GetCount() > granted;
                // The answer of the second try is ignored: a deletion that was made although an
                // error was reported has nothing left to delete. What counts is the state that is
                // described next.
                if (code) steps[step].change();
                ASSERT_EQ(describe(), steps[step].outcome) << "step " << step << ", request " << granted;
            }
        }
    }
    Reopen();
    EXPECT_EQ(describe(), "15 categories");
}

TEST_F(LandmarkStore, KeepsItsFormat) {
    // The suffix s keeps the zero bytes; without it the text would end at the first of them. Just
    // the beginning of the file is compared, as long as this text is.
    const std::string start =
        "ASDB1\4\0\0\0BRISEL.LMK\4\0\0\0\0\0\0\0\6\0\0\0P\0l\0a\0c\0e\0s\0\3\0\0\0p\0b\0l\0\xFF\xFF\xFF\xFF\0\0\0\1"
        "L\0a\0n\0d\0m\0a\0r\0k\0s\0.\0t\0a\0b\0l\0e\0"s;
    EXPECT_EQ(ReadFile(m_path).substr(0, start.size()), start);
}

// Ids of landmarks go up in steps of two. While the store is open a deleted id is not used again:
// after 4 is deleted, the next is 6. After reopening, numbering goes on from the highest id left,
// here 2, so the next is 4.
TEST_F(LandmarkStore, GivesIds) {
    EXPECT_EQ(Add(MakeLandmark("a")), 2);
    EXPECT_EQ(Add(MakeLandmark("b")), 4);
    EXPECT_EQ(m_store->DeleteLandmark(4), KNoError);
    EXPECT_EQ(Add(MakeLandmark("c")), 6);
    EXPECT_EQ(m_store->DeleteLandmark(6), KNoError);
    Reopen();
    EXPECT_EQ(Add(MakeLandmark("d")), 4);

    // The numbers of default categories stay theirs.
    EXPECT_EQ(m_store->DeleteCategory(3), KNoError);
    const auto add = [this](z48PWTextRef name) {
        CLandmarkCategoryImpl category(-1, name, 0);
        EXPECT_EQ(m_store->AddCategory(category), KNoError);
        return category.GetId();
    };
    // Own categories begin at 30 and also go up by two, but a freed id is used again at once. The
    // deleted default category 3 leaves its number unused.
    EXPECT_EQ(add(u"x"), 30);
    EXPECT_EQ(add(u"y"), 32);
    EXPECT_EQ(m_store->DeleteCategory(30), KNoError);
    EXPECT_EQ(add(u"z"), 30);
}

TEST_F(LandmarkStore, RefusesWhatItCannotKeep) {
    const auto add = [this](vec2i place, int32_t category) {
        CLandmarkImpl landmark = MakeLandmark("a", place);
        return m_store->AddLandmark(landmark, category);
    };
    // The corner at 180 degrees east and 90 degrees south is still allowed; one unit further in
    // either direction is refused.
    EXPECT_EQ(add({18000000, -9000000}, -1), KNoError);
    EXPECT_EQ(add({18000001, 0}, -1), KBadArgument);
    EXPECT_EQ(add({0, 9000001}, -1), KBadArgument);
    // The landmark stays without it.
    EXPECT_EQ(add({0, 0}, 30), KBadArgument);
    int32_t count = 0;
    EXPECT_EQ(m_store->GetCount(count, -1), KNoError);
    EXPECT_EQ(count, 2);

    // Not stored yet, so it has no id that could be updated. Add() works on a copy and leaves it
    // so; GetLandmark() then fills it with the stored one. Its id is 6 because the two landmarks
    // kept above took 2 and 4, and the refused ones took none.
    CLandmarkImpl landmark = MakeLandmark("a");
    EXPECT_EQ(m_store->UpdateLandmark(landmark), KBadArgument);
    Add(landmark);
    EXPECT_EQ(m_store->GetLandmark(landmark, 6), KNoError);
    EXPECT_EQ(m_store->DeleteLandmark(6), KNoError);
    EXPECT_EQ(m_store->DeleteLandmark(6), KBadArgument);
    // Now the landmark carries an id, but one that is gone, hence KNotFound where a landmark
    // without an id got KBadArgument.
    EXPECT_EQ(m_store->UpdateLandmark(landmark), KNotFound);
    EXPECT_EQ(m_store->GetLandmark(landmark, 6), KNotFound);

    CLandmarkCategoryImpl category(-1, u"Home", 1);
    EXPECT_EQ(m_store->AddCategory(category), KNoError);
    // Names are compared without regard to case, and an empty name is refused with the same answer
    // as a taken one.
    for (const char16_t* name : {u"Home", u"hoME", u""}) {
        category.SetName(name);
        EXPECT_EQ(m_store->AddCategory(category), KAlreadyExists);
    }
    // Ids that no category has: below zero, between the default ones and 30, the odd 31, and 32,
    // which has not been given out yet. Home itself took 30.
    for (const int32_t id : {-2, 15, 16, 28, 31, 32, 100000}) {
        EXPECT_EQ(m_store->GetCategory(category, id), KNotFound) << id;
        EXPECT_EQ(m_store->DeleteCategory(id), KNotFound) << id;
    }
    EXPECT_EQ(m_store->GetCategory(category, 14), KNoError);
    EXPECT_EQ(m_store->UpdateCategory(category), KNotAllowed);
}

TEST_F(LandmarkStore, BeginsWithTheCategoriesThatAreListedWithoutIt) {
    CLandmarkCategoryList listed, stored;
    ASSERT_TRUE(CLandmarksCategoriesTable::ListDefaultCategories(listed));
    ASSERT_EQ(m_store->EnumerateCategories(stored), KNoError);
    // Fatal, since the loop takes the same index from both lists.
    ASSERT_EQ(listed.GetCount(), stored.GetCount());
    for (int32_t i = 0; i < listed.GetCount(); ++i) {
        EXPECT_EQ(listed.Get(i)->GetId(), stored.Get(i)->GetId());
        EXPECT_EQ(listed.Get(i)->GetIcon()->GetId(), stored.Get(i)->GetIcon()->GetId());
    }
}

// Indexes and ids agree for the 15 default categories and part after them: index 15 is the first
// own category, with id 30.
TEST_F(LandmarkStore, HandsOutCategoriesAndTheirLandmarksByIndex) {
    CLandmarkCategoryImpl own(-1, u"Own", 1);
    ASSERT_EQ(m_store->AddCategory(own), KNoError);
    Add(MakeLandmark("a"), 30);
    Add(MakeLandmark("b"), 3);
    const int32_t last = Add(MakeLandmark("c"), 30);
    Reopen();
    CLandmarksDatabase& database = m_store->GetDatabase();
    EXPECT_EQ(database.GetCategories().GetCategoryId(14), 14);
    EXPECT_EQ(database.GetCategories().GetCategoryId(15), 30);
    // One past the end gives -1 and logs the failed condition. The count of 1 also shows that the
    // calls with valid indexes logged nothing.
    EXPECT_EQ(database.GetCategories().GetCategoryId(16), -1);
    EXPECT_EQ(m_log.Count("nCategoryIndex < (int32)m_vCategoryId.size()"), 1u);

    CLandmarkImpl landmark;
    EXPECT_TRUE(database.GetCategoryLandmark(30, 1, landmark));
    // In order: past the two landmarks of category 30, a negative index, a category that does not
    // exist, and one that is empty.
    for (const auto& [category, index] : {std::pair{30, 2}, {30, -1}, {31, 0}, {4, 0}}) {
        EXPECT_FALSE(database.GetCategoryLandmark(category, index, landmark)) << category << ' ' << index;
    }
    // The landmark is still the one from the successful call, so the calls that failed left it
    // alone.
    EXPECT_EQ(landmark.GetId(), last);
    EXPECT_EQ(landmark.GetStoreId(), m_store->GetId());
}

TEST_F(LandmarkStore, RecordsWhyALandmarkIsNotFiled) {
    const int32_t id = Add(MakeLandmark("a"));
    CLandmarksDatabase database;
    ASSERT_TRUE(database.Open(Wide(m_path), true));
    for (const auto& [category, cause] :
         {std::pair{40, z48PException::excInvalidValue}, {3, z48PException::excFileAccess}}) {
        // The last error outlives the call that set it; without this the second case could pass on
        // the cause of the first.
        z48PSystem::ClearLastError();
        EXPECT_FALSE(database.GetCategories().AddMember(category, id));
        ASSERT_TRUE(z48PSystem::GetLastError());
        EXPECT_EQ(z48PSystem::GetLastError()->type, cause);
    }
}

TEST_F(LandmarkStore, CategoriesThatCannotBeReadAreNotNone) {
    TIds ids;
    // Enough members that the categories do not fit into the few nodes an open store holds in
    // memory.
    for (int i = 0; i < 100; ++i) ids.push_back(Add(MakeLandmark("a"), 3));
    Reopen();
    WriteFile(m_path, "");  // under the open store, which has few of its nodes in memory
    size_t refused = 0;
    for (const int32_t id : ids) {
        CLandmarkCategoryList categories;
        CLandmarksCategoriesTable::TIds found;
        // What is in memory may still be answered, and then it must be the one category. What
        // would need the file has to fail, and not pass for a landmark without categories.
        if (m_store->GetDatabase().GetCategories().GetCategoriesOf(id, found)) {
            EXPECT_EQ(found.size(), 1u) << id;
        } else {
            ++refused;
            EXPECT_EQ(m_store->GetCategories(categories, id), KFailed);
        }
    }
    // If nothing were refused, the file would not have been needed and the test would have shown
    // nothing.
    EXPECT_GT(refused, 0u);

    m_store->Abandon();
    int32_t count = 0;
    EXPECT_EQ(m_store->GetCount(count, 4), KNotFound);
}

TEST_F(LandmarkStore, JoinsTheTextsThatALandmarkIsFoundBy) {
    CLandmarkImpl landmark;
    // Empty texts leave no spaces behind: without a description the result begins with the name.
    EXPECT_EQ(GetLandmarkSearchText(landmark), u"");
    landmark.SetName(CStringImpl(u"Depot"));
    landmark.GetAddressInfo().SetField(u"Lyon", IAddressInfo::City);
    EXPECT_EQ(GetLandmarkSearchText(landmark), u"Depot Lyon");
    landmark.SetDescription(CStringImpl(u"blue door"));
    // Gives each field its own number as text, so the result below shows which fields are searched
    // and in what order. The city set above is overwritten on the way.
    for (int32_t field = 0; field < IAddressInfo::FieldCount; ++field) {
        landmark.GetAddressInfo().SetField(Wide(std::to_string(field)), field);
    }
    EXPECT_EQ(GetLandmarkSearchText(landmark), u"blue door Depot 5 7 9 10 11 12");
}

TEST_F(LandmarkStore, SearchesOnlyTheCategoriesOfItsFilter) {
    const int32_t inside = Add(MakeLandmark("Mill", {1100000, 4800000}), 2);
    Add(MakeLandmark("Old mill", {1100000, 4800000}), 3);
    Add(MakeLandmark("Mill", {1100000, 4800000}));
    const int32_t outside = Add(MakeLandmark("Coal mill", {1130000, 4800000}), 2);  // 22 km to the east

    const vec2i here(1100000, 4800000);
    const CStringImpl text(u"MILL");
    // Without a category filter nothing is found, yet the listener is told that the search has
    // finished.
    m_store->AsyncSearchAround(here, this, nullptr);
    EXPECT_EQ(Results(), TIds());
    EXPECT_EQ(m_finished, 5);

    CLandmarkCategoryList categories;
    categories.Add(CLandmarkCategoryImpl(2, u"", 0));
    m_store->SetCategoryFilter(categories);
    // The filter drops the mills in category 3 and in none, and the distance drops the one in the
    // east.
    m_store->AsyncSearchAround(here, nullptr, nullptr);
    EXPECT_EQ(Results(), TIds{inside});
    // In metres. 30000 units are 0.3 degrees of longitude, about 22 km at 48 degrees north, so the
    // second mill now lies within reach.
    m_store->SetMaxDistance(25000);
    m_store->AsyncSearchAround(here, nullptr, nullptr);
    EXPECT_EQ(Results().size(), 2u);
    m_store->AsyncSearchText(text, nullptr);
    // The coal mill comes first although its id is the higher one, so results are not in the order
    // of ids. An empty text, tried next, finds nothing rather than everything.
    EXPECT_EQ(Results(), (TIds{outside, inside}));
    m_store->AsyncSearchText(CStringImpl(), nullptr);
    EXPECT_EQ(Results(), TIds());
}

TEST_F(LandmarkStore, LeavesDamagedFilesAlone) {
    Add(MakeLandmark("a"));
    m_store.reset();
    const std::string whole = ReadFile(m_path);
    const size_t version = whole.find("02.00");
    // One byte is changed per case. Opening must then fail unless the case says otherwise, as the
    // reserved byte does. The case with the version has to stay last, because the last error is
    // looked at after the loop.
    const struct {
        const char* what;
        size_t offset;
        char byte;
        EApiResult result = KFailed;
    } cases[] = {
        {"container", 0, 'B'},           {"signature", 18, 'l'}, {"version", 19, 5},
        {"reserved", 23, 7, KNoError},   {"access", 47, 'P'},    {"table", whole.find("S\0p\0"s), 's'},
        {"landmarks", version + 4, '1'},
    };
    const auto open = [this](const std::string& bytes) {
        WriteFile(m_path, bytes);
        // The store is a temporary and is gone at the end of this statement, so the bytes compared
        // next include whatever closing it may have written.
        const EApiResult result = CLandmarkStore(m_manager, Wide(m_path)).Open();
        EXPECT_TRUE(result == KNoError || ReadFile(m_path) == bytes);
        return result;
    };
    for (const auto& c : cases) {
        std::string damaged = whole;
        damaged[c.offset] = c.byte;
        EXPECT_EQ(open(damaged), c.result) << c.what;
    }
    EXPECT_EQ(z48PSystem::GetLastError()->type, z48PException::excWrongVersion);
    for (const size_t size : {0, 1, 30, 60, 500}) EXPECT_EQ(open(whole.substr(0, size)), KFailed) << size;
}

// Each byte of a small store in turn: what then answers success answers the whole truth.
TEST_F(LandmarkStore, DamageIsNoShortAnswer) {
    for (const char* name : {"a", "b", "c"}) Add(MakeLandmark(name, {2000000, 2000000}));
    m_store.reset();
    const std::string whole = ReadFile(m_path);
    size_t refused = 0;
    for (size_t at = 0; at < whole.size(); ++at) {
        if (whole[at] == 0) continue;  // most of them, and unused
        // Turns over all bits of the byte, so it is sure to differ from what was there.
        WriteFile(m_path, std::string(whole).replace(at, 1, 1, static_cast<char>(~whole[at])));
        CLandmarkStore store(m_manager, Wide(m_path));
        if (store.Open()) continue;
        ILandmarkList* found = nullptr;
        // A search may fail, but if it hands out a list, that list must hold all three landmarks.
        // A shorter one would hide the damage.
        refused += store.Search(found, {}) != KNoError;
        if (!found) continue;
        EXPECT_EQ(found->GetCount(), 3) << "byte " << at;
        found->Release();
    }
    EXPECT_GT(refused, 0u);
}

// A card loses a sector at a time. Whichever it is, most places stay, and new ones find room.
TEST_F(LandmarkStore, IsMadeAnewOfWhatIsLeft) {
    constexpr int32_t kPlaces = 40;
    constexpr size_t kSector = 512;
    CLandmarkCategoryImpl pins(-1, u"Pins", 0);
    ASSERT_EQ(m_store->AddCategory(pins), KNoError);
    // Each landmark is named after the id it will get, so after a repair its name can be checked
    // against its id.
    for (int32_t i = 1; i <= kPlaces; ++i) EXPECT_EQ(Add(MakeLandmark(std::to_string(2 * i)), pins.GetId()), 2 * i);
    m_store.reset();
    EXPECT_FALSE(CLandmarksDatabase::Repair(Wide(m_path))) << "it is whole";

    const std::string whole = ReadFile(m_path);
    int32_t renamed = 0, closed = 0;
    for (size_t at = 0; at < whole.size(); at += kSector) {
        const size_t size = std::min(kSector, whole.size() - at);
        // The last piece may be shorter than a sector; the file keeps its length.
        WriteFile(m_path, std::string(whole).replace(at, size, size, '\xFF'));
        if (CLandmarkStore(m_manager, Wide(m_path)).Open() != KNoError) {
            ++closed;  // who makes the store replaces it
            continue;
        }
        // The answer is not checked, because it depends on the sector whether there is anything to
        // repair. What matters is how the store does afterwards.
        CLandmarksDatabase::Repair(Wide(m_path));
        Reopen();
        CLandmarkList places;
        EXPECT_EQ(m_store->FillLandmarks(places, pins.GetId()), KNoError) << at;
        EXPECT_GE(places.GetCount(), kPlaces / 2) << at;
        for (const ILandmark& place : places) {
            // Counted over all sectors, not for each one: a name that no longer matches its id was
            // hit by the damage itself.
            renamed += TextOf(place.GetName()) != z48PWString(Wide(std::to_string(place.GetId())));
        }
        Add(MakeLandmark("new"), pins.GetId());
        // Closes the store before the next round writes over its file.
        m_store.reset();
    }
    EXPECT_LE(closed, 4);
    EXPECT_LE(renamed, 2);
}

TEST_F(LandmarkStore, AWrongCountHidesNoLandmark) {
    for (const char* name : {"a", "b", "c"}) Add(MakeLandmark(name));
    m_store.reset();
    std::string bytes = ReadFile(m_path);
    // A reference into bytes, so setting it in the loop changes what is written to the file. The
    // assertion makes sure that this is the place where the 3 landmarks are counted.
    char& count = bytes[bytes.find("ASBT2") + 34];
    ASSERT_EQ(count, 3);
    const CStringImpl name(u"b");
    // One too few and one too many. In both cases the search has to go by the entries and not by
    // their count.
    for (const char wrong : {2, 4}) {
        count = wrong;
        WriteFile(m_path, bytes);
        Reopen();
        EXPECT_EQ(Search({.name = &name}).size(), 1u);
        EXPECT_EQ(Search({}).size(), 3u);
    }
}

TEST_F(LandmarkStore, WhileItsFileCannotBeReadNothingPassesForEmpty) {
    constexpr int32_t kCategories = 15, kEach = 8;
    TIds ids;
    for (int32_t i = 0; i < kCategories * kEach; ++i) {
        // Eight landmarks for each default category: numbers 0 to 7 go to category 0, and 112 to
        // 119 to category 14.
        ids.push_back(Add(MakeLandmark("n" + std::to_string(i), {i, i}), i / kEach));
    }
    Reopen();
    const std::string whole = ReadFile(m_path);
    WriteFile(m_path, "");
    // Just the last of the 120 landmarks has this text in its name.
    const CStringImpl name(u"n119");
    ILandmarkList* found = nullptr;
    // Success with no list would say that there is no such landmark.
    EXPECT_NE(m_store->Search(found, {.name = &name}), KNoError);
    CLandmarkCategoryList categories;
    for (const int32_t id : ids) {
        EXPECT_TRUE(m_store->GetCategories(categories, id) != KNoError || categories.GetCount() == 1) << id;
    }

    // The same open store has to work again once its file is back, so failed reads must not be
    // remembered as empty results.
    WriteFile(m_path, whole);
    EXPECT_EQ(Search({.name = &name}).size(), 1u);
    for (int32_t category = 0; category < kCategories; ++category) {
        EXPECT_EQ(Search({.categoryId = category}).size(), size_t{kEach}) << category;
    }
}

TEST_F(LandmarkStore, ALandmarkThatCannotBeReadLeavesNoPlaceBehind) {
    const int32_t id = Add(MakeLandmark("unreadable", {2000000, 2000000}));
    m_store.reset();
    std::string bytes = ReadFile(m_path);
    // The name may be stored with one or two bytes to a letter. A search that finds nothing gives
    // the largest size_t, so the smaller result is the real one. The four bytes before the text
    // are replaced.
    bytes.replace(std::min(bytes.find("unreadable"), bytes.find("u\0n\0r\0"s)) - 4, 4, "\xFF\xFF\xFF\x7F");
    WriteFile(m_path, bytes);
    Reopen();
    CLandmarkImpl landmark;
    ASSERT_NE(m_store->GetLandmark(landmark, id), KNoError);
    // Deleting has to work without reading the landmark, and its position must go from the index
    // of places as well.
    EXPECT_EQ(m_store->DeleteLandmark(id), KNoError);
    m_store.reset();

    // Opened afresh, so the index is read from the file and not from what the store had in memory.
    CLandmarksDatabase database;
    ASSERT_TRUE(database.Open(Wide(m_path)));
    z48std::vector<int32_t> placed;
    EXPECT_TRUE(database.GetPlaces().FindInEnvelope(kWorldBox, placed));
    EXPECT_TRUE(placed.empty());
}

// Whatever a file holds, using it ends and harms nothing but the file.
TEST_F(LandmarkStore, SurvivesDamage) {
    for (int i = 0; i < 40; ++i) Add(MakeLandmark(std::to_string(i), {i * 400000, i * 100000}), i % 4);
    m_store.reset();
    const std::string whole = ReadFile(m_path);
    std::mt19937 random(1);
    int opened = 0;
    for (int round = 0; round < 300; ++round) {
        std::string damaged = whole;
        // Changes 1 to 30 bytes, more from round to round and then from 1 again; round 31 changes
        // 2.
        for (int i = 0; i < 1 + round % 30; ++i) damaged[random() % damaged.size()] = static_cast<char>(random());
        WriteFile(m_path, damaged);
        CLandmarkStore store(m_manager, Wide(m_path));
        if (store.Open()) continue;
        ++opened;
        // The answers below are not checked: any is allowed as long as each call returns. Listing,
        // searching, changing, adding and deleting are all tried on the damaged file.
        CLandmarkList landmarks;
        store.FillLandmarks(landmarks, -1);
        const CStringImpl name(u"1");
        ILandmarkList* found = nullptr;
        store.Search(found, {.name = &name});
        if (found) found->Release();
        CLandmarkCategoryList categories;
        store.EnumerateCategories(categories);
        for (int32_t id = 2; id < 20; id += 2) {
            CLandmarkImpl landmark;
            if (store.GetLandmark(landmark, id) == KNoError) store.UpdateLandmark(landmark);
            // If the landmark could not be read, this adds an empty one; otherwise it files the
            // one just read.
            store.AddLandmark(landmark, id % 4);
            store.DeleteLandmark(id);
        }
        store.DeleteCategory(1);
    }
    // Files that do not open skip all the calls above, so enough of them have to open for the test
    // to mean anything.
    EXPECT_GT(opened, 50);
}

TEST_F(LandmarkStore, TellsThatTheStorageIsFull) {
    TestVolume volume(300 * 1024);
    if (!volume) GTEST_SKIP() << volume.Reason();
    const z48PWString path = Wide(volume / "places.lmk");
    int32_t added = 0;
    {
        ASSERT_EQ(CLandmarkStore::Create(path, {0x1000000}), KNoError);
        CLandmarkStore store(m_manager, path);
        ASSERT_EQ(store.Open(), KNoError);
        CLandmarkImpl landmark = MakeLandmark("a");
        while (store.AddLandmark(landmark, -1) == KNoError) {
            // Without a store the landmark counts as new again. Otherwise the next call would
            // store the same one once more, and the volume would not fill up.
            landmark.SetStoreId(-1);
            ++added;
        }
        // Full stays full: a second try gets the same answer. The block then closes the store
        // before the volume becomes read-only.
        EXPECT_EQ(store.AddLandmark(landmark, -1), KStorageFull);
    }
    volume.MakeReadOnly();
    CLandmarkStore store(m_manager, path);
    ASSERT_EQ(store.Open(), KNoError);
    int32_t count = 0;
    EXPECT_EQ(store.GetCount(count, -1), KNoError);
    // The landmarks that found no room left nothing behind that is counted.
    EXPECT_EQ(count, added);
    EXPECT_GT(added, 20);
    // Reading still works on a read-only volume, and changes fail with an error that differs from
    // the one for a full storage.
    EXPECT_EQ(store.DeleteLandmark(2), KIoError);
    EXPECT_EQ(store.MakePublic(), KIoError);
}
