/*
 * Gives access to one landmark store, kept in a CLandmarksDatabase, and searches it. Open has to
 * come first, as it loads the id by which the store recognizes its landmarks and names itself to
 * listeners. Most changes go to the tables first and then through Save, which flushes the file and
 * notifies the listeners. A search collects candidate ids from an index or a category, then reads
 * each landmark and tests it against the texts. The asynchronous searches keep only ids in
 * m_results, from which landmarks are read one by one on request.
 */
#include "Engine/JSR293/Landmarks/LandmarkStore.h"

#include <algorithm>
#include <iterator>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/ApiImpl/Values/Produce.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Platform/Core/Exception.h"
#include "Platform/IO/FileUtils.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

constexpr int32_t kNoCategory = -1;

bool IsLandmarkInStore(const CLandmarkStore& store, const ILandmark& landmark) {
    // Compares the store ids only. Whether the landmark still exists has to be asked of the table.
    return landmark.GetStoreId() == store.GetId();
}

z48PEnvelopei GetMapBounds(const IGeographicArea& area) {
    const CRectangleGeographicArea bounds(area);
    const vec2i northWest = GeoCoordinatesToVec2i(bounds.GetFirstCorner());
    const vec2i southEast = GeoCoordinatesToVec2i(bounds.GetSecondCorner());
    // West and north come from the first corner, east and south from the second.
    return {northWest.x, southEast.y, southEast.x, northWest.y};
}

bool Contains(const CStringImpl& text, const IString* part) {
    // A criterion that was not given fits any landmark.
    return !part || text.Text().FindNoCase(TextOf(*part)) >= 0;
}

bool Matches(const CLandmarkImpl& landmark, const ILandmarkStore::TSearch& search) {
    // All given criteria have to fit. Area and category are not tested here, because
    // ListCandidates has already applied them.
    for (int32_t field = 0; search.address && field < IAddressInfo::FieldCount; ++field) {
        if (!Contains(landmark.GetAddressInfo().GetField(field), &search.address->GetField(field))) return false;
    }
    return Contains(landmark.GetName(), search.name) && Contains(landmark.GetDescription(), search.description) &&
           Contains(landmark.GetPicturePath(), search.picturePath);
}

// Whoever has added a landmark knows by them that it is here, and would otherwise add another. So it must take no
// memory, as copying the rest would. Only the engine makes landmarks.
void TellIds(const CLandmarkImpl& stored, ILandmark& landmark) {
    auto& own = static_cast<CLandmarkImpl&>(landmark);
    own.SetId(stored.GetId());
    own.SetStoreId(stored.GetStoreId());
    own.SetTimestamp(stored.GetTimestamp());
}

// A text that is in whatever the search finds, and by which landmarks can be found; empty when it has none.
z48PWTextRef GetIndexedText(const ILandmarkStore::TSearch& search) {
    z48PWTextRef longest = u"";
    const auto consider = [&longest](const IString* text) {
        // Any one of the texts would do, since Matches tests them all afterwards. Of "Inn" and "by
        // the lake" the second is taken, with 11 units against 3. A picture path is not
        // considered, so a search for that alone goes through all landmarks.
        if (text && TextOf(*text).size() > longest.size()) longest = TextOf(*text);
    };
    consider(search.name);
    consider(search.description);
    for (const int32_t field : kSearchedAddressFields) {
        if (search.address) consider(&search.address->GetField(field));
    }
    return longest;
}

}  // namespace

bool CLandmarkIdList::FillResult(int32_t index, CLandmarkImpl& landmark, uint32_t) {
    // The list holds ids only and reads the landmark now. It returns false for an index out of
    // range, and also when the landmark can't be read any more.
    return index >= 0 && index < GetCount() && m_database.ReadLandmark(m_ids[static_cast<size_t>(index)], landmark);
}

EApiResult CLandmarkStore::Create(z48PWTextRef path, const TLandmarkStoreHeader& header) {
    return CatchOutOfMemory(
        [&] { return CLandmarksDatabase::Create(path, header) ? KNoError : GetStorageError(path); });
}

EApiResult CLandmarkStore::Open() {
    return CatchOutOfMemory([&] {
        if (!m_database.Open(m_path)) return KFailed;
        const TLandmarkStoreHeader& header = m_database.GetHeader();
        m_id = header.storeId;
        m_name.Text() = header.name;
        m_ownerTag = header.ownerTag;
        return KNoError;
    });
}

EApiResult CLandmarkStore::MakePublic() {
    return CatchOutOfMemory([&] {
        // The file comes first: when it can't be changed, the owner stays and the manager is not
        // told.
        if (!m_database.MakePublic()) return KIoError;
        m_ownerTag = -1;
        m_manager.ShowToAll(m_id);
        return KNoError;
    });
}

EApiResult CLandmarkStore::GetStorageError(z48PWTextRef path) {
    // Raised before the storage is checked, so that there is an error to return whatever the check
    // finds.
    Z48_RAISE(excFileWrite, 0);
    z48PFileUtils::CheckStorageFull(0, path, CLandmarksTable::kSpareSpace);
    return z48GetLastErrorCode();
}

// The open store has the change even when its file has not, and maps keep what they have read until they are told.
EApiResult CLandmarkStore::Save(ELandmarkStoreEvent event, int32_t itemId) {
    const EApiResult code = CatchOutOfMemory([&] { return m_database.Flush() ? KNoError : GetStorageError(); });
    m_manager.NotifyListeners(m_id, event, itemId);
    return code;
}

// ---- Categories

bool CLandmarkStore::ReadCategory(int32_t id, CLandmarkCategoryImpl& category) {
    // The table has to know the id even for a default category, whose name is then replaced by the
    // one from GetDefaultCategory.
    if (!m_database.GetCategories().FindCategory(id, category)) return false;
    if (id < CLandmarksCategoriesTable::kDefaultCategories) {
        category.SetName(CLandmarksCategoriesTable::GetDefaultCategory(id).GetName());
    }
    return true;
}

EApiResult CLandmarkStore::AddCategory(ILandmarkCategory& category) {
    return CatchOutOfMemory([&] {
        CLandmarksCategoriesTable& categories = m_database.GetCategories();
        for (int32_t i = 0; i < categories.GetCategoryCount(); ++i) {
            CLandmarkCategoryImpl other;
            if (!categories.FindCategory(categories.GetCategoryId(i), other)) return KIoError;
            // Compares with the names in the table, not with those that ReadCategory gives to
            // default categories. A user's category can therefore have the same name as a default
            // one has on display.
            if (other.GetName().CompareCaseInsensitive(category.GetName()) == 0) return KAlreadyExists;
        }
        CLandmarkCategoryImpl added;
        added.Assign(category);
        if (!categories.InsertCategory(added)) return GetStorageError();
        // The caller learns the id before the file is flushed, because the open store has the
        // category even if Save then fails.
        static_cast<CLandmarkCategoryImpl&>(category).SetId(added.GetId());
        return Save(ELandmarkStoreEvent::CategoryCreated, added.GetId());
    });
}

EApiResult CLandmarkStore::UpdateCategory(const ILandmarkCategory& category) {
    const int32_t id = category.GetId();
    // The ids below kDefaultCategories belong to the built-in categories, which can't be changed.
    if (id < CLandmarksCategoriesTable::kDefaultCategories) return KNotAllowed;
    return CatchOutOfMemory([&] {
        CLandmarksCategoriesTable& categories = m_database.GetCategories();
        // Tells an unknown id from a failed write, which has a code of its own below.
        if (!categories.HasCategory(id)) return KNotFound;
        CLandmarkCategoryImpl changed;
        changed.Assign(category);
        return categories.UpdateCategory(changed) ? Save(ELandmarkStoreEvent::CategoryUpdated, id) : GetStorageError();
    });
}

EApiResult CLandmarkStore::DeleteCategory(int32_t categoryId) {
    return CatchOutOfMemory([&] {
        if (!m_database.GetCategories().DeleteCategory(categoryId)) return KNotFound;
        return Save(ELandmarkStoreEvent::CategoryRemoved, categoryId);
    });
}

EApiResult CLandmarkStore::GetCategory(ILandmarkCategory& category, int32_t categoryId) {
    return CatchOutOfMemory([&] {
        CLandmarkCategoryImpl found;
        // Read into an object of its own, so the caller's category is left as it was when there is
        // none with this id.
        if (!ReadCategory(categoryId, found)) return KNotFound;
        category.Assign(found);
        return KNoError;
    });
}

EApiResult CLandmarkStore::EnumerateCategories(IList<ILandmarkCategory>& categories) {
    // Adds to what the list already holds, unlike GetCategories, which clears it first.
    return CatchOutOfMemory([&] { return AddCategories(m_database.GetCategories().GetCategoryIds(), categories); });
}

EApiResult CLandmarkStore::GetCategories(IList<ILandmarkCategory>& categories, int32_t landmarkId) {
    return CatchOutOfMemory([&] {
        // Cleared before the table is read, so after a failure the list does not show the
        // categories of another landmark.
        categories.Clear();
        TIds ids;
        return m_database.GetCategories().GetCategoriesOf(landmarkId, ids) ? AddCategories(ids, categories) : KFailed;
    });
}

EApiResult CLandmarkStore::AddCategories(const TIds& ids, IList<ILandmarkCategory>& categories) {
    for (const int32_t id : ids) {
        CLandmarkCategoryImpl category;
        // A category that can't be read is left out. A list that can't take one more ends the call
        // with its code.
        if (!ReadCategory(id, category)) continue;
        if (const EApiResult code = categories.Add(category)) return code;
    }
    return KNoError;
}

// ---- Landmarks

EApiResult CLandmarkStore::AddLandmark(ILandmark& landmark, int32_t categoryId) {
    if (!landmark.GetQualifiedCoordinates().GetCoordinates().IsValid()) return KBadArgument;
    return CatchOutOfMemory([&] {
        CLandmarksCategoriesTable& categories = m_database.GetCategories();
        // Both are needed: an id from another store could by chance exist here, and a landmark of
        // this store may have been deleted. In either case it is added as a new one.
        const bool isHere = IsLandmarkInStore(*this, landmark) && m_database.GetLandmarks().Has(landmark.GetId());
        TIds present;
        if (isHere && !categories.GetCategoriesOf(landmark.GetId(), present)) return KIoError;
        // A landmark that is already in the category is not written again, and nobody is notified.
        // If it is in category 3, adding it to 3 ends here, while adding it to 5 updates it and
        // makes it a member of 5 as well. For a new landmark the list is empty.
        if (std::find(present.begin(), present.end(), categoryId) != present.end()) return KNoError;

        // The work is done on a copy, so a failure to store it leaves the caller's landmark
        // without ids that don't exist.
        CLandmarkImpl added(landmark);
        added.SetStoreId(m_id);
        CTimeImpl now;
        now.SetCurrentLocalTime();
        added.SetTimestamp(now);
        if (!(isHere ? m_database.UpdateLandmark(added) : m_database.AddLandmark(added))) return GetStorageError();
        // Done before the landmark is filed under its category. The caller then has the ids even
        // if that fails, and a second call finds the stored landmark.
        TellIds(added, landmark);

        // Without its category the landmark stays.
        const EApiResult unfiled = CatchOutOfMemory([&] {
            if (categoryId == kNoCategory || categories.AddMember(categoryId, added.GetId())) return KNoError;
            // Separates a failed write from a category that does not exist.
            return categories.HasCategory(categoryId) ? GetStorageError() : KBadArgument;
        });
        const EApiResult unsaved = Save(ELandmarkStoreEvent::LandmarkCreated, added.GetId());
        // Both steps may have failed; the error of the file is reported first.
        return unsaved ? unsaved : unfiled;
    });
}

EApiResult CLandmarkStore::UpdateLandmark(const ILandmark& landmark) {
    // A landmark of another store is a bad argument, while one of this store that is gone is
    // reported as not found below.
    if (!IsLandmarkInStore(*this, landmark) || !landmark.GetQualifiedCoordinates().GetCoordinates().IsValid()) {
        return KBadArgument;
    }
    return CatchOutOfMemory([&] {
        if (!m_database.GetLandmarks().Has(landmark.GetId())) return KNotFound;
        // The new timestamp goes to the copy that is stored. The caller's landmark is const and
        // keeps its old one.
        CLandmarkImpl changed(landmark);
        CTimeImpl now;
        now.SetCurrentLocalTime();
        changed.SetTimestamp(now);
        if (!m_database.UpdateLandmark(changed)) return GetStorageError();
        return Save(ELandmarkStoreEvent::LandmarkUpdated, changed.GetId());
    });
}

EApiResult CLandmarkStore::DeleteLandmark(int32_t landmarkId) {
    return CatchOutOfMemory([&] {
        // Tested on its own, so that an unknown id is told apart from a removal that failed.
        if (!m_database.GetLandmarks().Has(landmarkId)) return KBadArgument;
        if (!m_database.RemoveLandmark(landmarkId)) return KIoError;
        return Save(ELandmarkStoreEvent::LandmarkRemoved, landmarkId);
    });
}

EApiResult CLandmarkStore::RemoveLandmarkFromCategory(int32_t landmarkId, int32_t categoryId) {
    return CatchOutOfMemory([&] {
        // Flushes only after something was removed. It does so directly and not through Save, so
        // no listener is notified.
        const bool removed = m_database.GetCategories().RemoveMember(categoryId, landmarkId) && m_database.Flush();
        return removed ? KNoError : KBadArgument;
    });
}

EApiResult CLandmarkStore::RemoveLandmarkFromAllCategories(int32_t landmarkId) {
    return CatchOutOfMemory([&] {
        const bool removed = m_database.GetCategories().RemoveFromAll(landmarkId) && m_database.Flush();
        return removed ? KNoError : KIoError;
    });
}

EApiResult CLandmarkStore::GetLandmark(ILandmark& landmark, int32_t landmarkId) {
    return CatchOutOfMemory([&] {
        CLandmarkImpl found;
        // Uses its own landmark for reading, so the caller's is not changed when the id is not
        // found.
        if (!m_database.ReadLandmark(landmarkId, found)) return KNotFound;
        landmark.Assign(found);
        return KNoError;
    });
}

EApiResult CLandmarkStore::GetCount(int32_t& count, int32_t categoryId) {
    return CatchOutOfMemory([&] {
        if (categoryId == kNoCategory) {
            // Taken from the table without reading the landmarks. ExportStoreToFile compares it
            // with the length of the list to notice those that could not be read.
            count = m_database.GetLandmarks().GetCount();
            return KNoError;
        }
        const TIds* members = m_database.GetCategories().GetMembers(categoryId);
        if (!members) return KNotFound;
        count = static_cast<int32_t>(members->size());
        return KNoError;
    });
}

// ---- Searches

bool CLandmarkStore::ListLandmarks(int32_t categoryId, TIds& ids) {
    if (!m_database.IsOpen()) return false;
    if (categoryId == kNoCategory) return m_database.GetLandmarks().GetIds(ids);
    const TIds* members = m_database.GetCategories().GetMembers(categoryId);
    if (!members) return false;
    z48std::unordered_set<int32_t> seen;
    ids.clear();
    // Keeps the first of equal ids and the order of the members: 4, 9, 4 becomes 4, 9. Sorting
    // would lose that order.
    std::ranges::copy_if(*members, std::back_inserter(ids), [&](int32_t id) { return seen.insert(id).second; });
    return true;
}

bool CLandmarkStore::ListCandidates(const TSearch& search, TIds& ids) {
    if (!search.area) {
        const z48PWTextRef text = GetIndexedText(search);
        // The text index covers the whole store, so it is used only when no category is given.
        // With a category its members are listed, and Matches tests their texts.
        if (text.IsEmpty() || search.categoryId != kNoCategory) return ListLandmarks(search.categoryId, ids);
        if (!m_database.GetLandmarks().FindText(text, ids)) {
            // The index may have delivered some ids before it failed. They are dropped, and all
            // landmarks become candidates.
            ids.clear();
            return ListLandmarks(kNoCategory, ids);  // the search then meets the fault itself
        }
        // Puts the candidates in the order of their ids.
        std::sort(ids.begin(), ids.end());
        return true;
    }
    // With an area the place index decides alone which landmarks lie in it; no later step tests
    // the coordinates.
    if (!m_database.GetPlaces().FindInEnvelope(GetMapBounds(*search.area), ids)) return false;
    std::sort(ids.begin(), ids.end());
    if (search.categoryId == kNoCategory) return true;
    TIds members, both;
    if (!ListLandmarks(search.categoryId, members)) return false;
    std::sort(members.begin(), members.end());
    // Both ranges have to be sorted for this. From 2, 5, 9 and the members 2, 7, 9 it leaves 2, 9.
    std::set_intersection(ids.begin(), ids.end(), members.begin(), members.end(), std::back_inserter(both));
    ids = std::move(both);
    return true;
}

EApiResult CLandmarkStore::FillLandmarks(ILandmarkList& landmarks, int32_t categoryId) {
    return CatchOutOfMemory([&] {
        landmarks.Clear();
        TIds ids;
        // Fails when the ids can't be listed, for example for an unknown category. The list has
        // been emptied by then.
        if (!ListLandmarks(categoryId, ids)) return KFailed;
        CLandmarkImpl landmark;
        for (const int32_t id : ids) {
            if (!m_database.ReadLandmark(id, landmark)) continue;  // the others are still of use
            if (const EApiResult code = landmarks.Add(landmark)) return code;
        }
        return KNoError;
    });
}

EApiResult CLandmarkStore::AddLandmarks(const TIds& ids, const TSearch& search, ILandmarkList& landmarks) {
    CLandmarkImpl landmark;
    for (const int32_t id : ids) {
        // Stricter than FillLandmarks: a candidate that can't be read ends the search, since it
        // might have been a match.
        if (!m_database.ReadLandmark(id, landmark)) return KIoError;
        if (!Matches(landmark, search)) continue;
        if (const EApiResult code = landmarks.Add(landmark)) return code;
    }
    return KNoError;
}

EApiResult CLandmarkStore::GetLandmarks(ILandmarkList*& landmarks, int32_t categoryId) {
    EApiResult code = Make<CLandmarkList>(landmarks);
    if (!code) code = FillLandmarks(*landmarks, categoryId);
    // After an error, a list that was filled in part is deleted and the pointer set to null, so
    // the caller gets a whole list or none.
    if (code) delete std::exchange(landmarks, nullptr);
    return code;
}

EApiResult CLandmarkStore::Search(ILandmarkList*& landmarks, const TSearch& search) {
    EApiResult code = Make<CLandmarkList>(landmarks);
    if (!code) {
        // The ids need memory outside the list. Catching the failure here lets the code below
        // still delete the list.
        code = CatchOutOfMemory([&] {
            TIds ids;
            return ListCandidates(search, ids) ? AddLandmarks(ids, search, *landmarks) : KFailed;
        });
    }
    if (code) delete std::exchange(landmarks, nullptr);
    return code;
}

void CLandmarkStore::AsyncSearchAround(const vec2i& point, ISearchListener* listener, const IString*) {
    // Both asynchronous searches use this one list, so a new search replaces the ids that an
    // earlier one left.
    TIds& ids = m_results.GetIds();
    ids.clear();
    m_database.GetPlaces().FindInEnvelope(GetSquareAround(point), ids);
    // Has to come before the listener is told, as it shortens the same list of results.
    ApplyCategoryFilter(ids);
    TellFinished(listener);
}

void CLandmarkStore::AsyncSearchText(const CStringImpl& text, ISearchListener* listener) {
    TIds& ids = m_results.GetIds();
    ids.clear();
    // The listener can't be told of a failure; what was read is still of use.
    static_cast<void>(m_database.GetLandmarks().FindText(text.Text(), ids));
    ApplyCategoryFilter(ids);
    TellFinished(listener);
}

void CLandmarkStore::ApplyCategoryFilter(TIds& ids) {
    TIds categories;
    std::erase_if(ids, [&](int32_t id) {
        // The vector is used again for each id; emptying it keeps the categories of the landmark
        // before from counting.
        categories.clear();
        m_database.GetCategories().GetCategoriesOf(id, categories);
        // True, and so erased, when the landmark shares no category with the filter. With the
        // filter 5, 8 a landmark in 2 and 5 stays and one in 2 alone goes. A landmark without
        // categories goes too, and an empty filter leaves nothing.
        return std::find_first_of(categories.begin(), categories.end(), m_categoryFilter.begin(),
                                  m_categoryFilter.end()) == categories.end();
    });
}
