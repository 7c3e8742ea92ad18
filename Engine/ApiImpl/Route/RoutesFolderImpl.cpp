/*
 * Manages a folder of trip files as an indexed list that can be sorted, read, written and deleted
 * from. The getters go through GetTrip, which holds the one trip that was loaded last. Saving and
 * deleting work on the files themselves and then call Rescan, which lists the folder anew, so an
 * index is good only until the next change or sort.
 */
#include "Engine/ApiImpl/Route/RoutesFolderImpl.h"

#include "Engine/ApiImpl/Route/TripFileService.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Navigation/WaypointLandmarks.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/FileUtils.h"
#include "SearchSys/src/Routing/PRWaypoints.h"

using namespace z48Api;

namespace z48ApiImpl {

CRoutesFolderImpl::CRoutesFolderImpl(const IString& folder) : m_files(TextOf(folder)) {
    Rescan();
}

// --- The files

void CRoutesFolderImpl::Rescan() {
    constexpr char16_t kTripFiles[] = u"*.wpt";
    m_tripIndex = -1;  // its file has changed, also when there is no memory for the rest
    // The new list is built apart and moved in when complete. If memory runs out on the way, the
    // former list is still there.
    z48PDirList files(m_files.GetFolder());
    files.AddFolder(kTripFiles, true);
    m_files = std::move(files);
    ApplySortOrder();
    if (GetCount() == 0) {
        Z48_LOGW(Warning, u"CRoutesFolderImpl::Update: No route files (%s) found (in %s)!", kTripFiles,
                 m_files.GetFolder());
    }
}

void CRoutesFolderImpl::SetSortOrder(ESortOrder order) {
    m_order = order;
    ApplySortOrder();
}

void CRoutesFolderImpl::ApplySortOrder() {
    using EOrder = z48PDirList::EOrder;
    // Sorting gives the indices new meanings, so the loaded trip no longer belongs to its number.
    // The trip itself is not freed here, and pointers into it hold until another one is loaded.
    m_tripIndex = -1;
    if (m_order == ESortOrder::NewestFirst) {
        m_files.Sort(EOrder::Descending, EOrder::Descending, z48PDirList::EKey::Time, false);
    } else if (Z48_ASSERT_AS(m_order == ESortOrder::FileName, "false")) {
        m_files.Sort(EOrder::Ascending, EOrder::Ascending, z48PDirList::EKey::Name, false);
    }
}

std::optional<z48PWString> CRoutesFolderImpl::GetTripWithName(const IString& name) const {
    // Reads the name out of each file in turn until one fits, so the cost grows with the folder.
    // Files whose name can't be read are passed over, and among equal names the first in the
    // current order wins.
    for (int32_t i = 0; i < GetCount(); ++i) {
        const char16_t* path = m_files.GetNameAt(i);
        if (z48PWString stored; IWaypointsEng::LoadNameFromTrip(path, stored) && stored == TextOf(name)) return path;
    }
    return std::nullopt;
}

z48PWString CRoutesFolderImpl::MakeFileName() const {
    const z48PSystemTime today = z48PTime::GetCurrentLocalTime().GetSystemTime();
    z48PWString path;
    // The test for number 0 lets the first pass run while the path is still empty. After that,
    // each pass tries the next number as long as the file exists: if the one ending in _0 is
    // there, _1 is made, and it is returned if no such file is found.
    for (int32_t number = 0; number == 0 || z48PFileUtils::GetFileSize(path) != -1; ++number) {
        path.Format(u"%s%d%02d%02d_%d.wpt", m_files.GetFolder(), today.year, today.month, today.day, number);
    }
    return path;
}

// --- Reading

std::unique_ptr<CRoutesFolderImpl::TTrip> CRoutesFolderImpl::LoadTrip(int32_t index) const try {
    // The path is null for an index that is not in the list. Each failure in this method ends in a
    // null result, and memory errors are caught by the handler of the whole function.
    const char16_t* path = m_files.GetNameAt(index);
    if (!Z48_LOG_UNLESS(path,
                        "CRoutesFolderImpl::LoadTrip: Requested index is too big (there are fewer trip files)!")) {
        return nullptr;
    }
    auto trip = std::make_unique<TTrip>();
    CSSWaypoints file;
    // Has to come before Load, so that the preferences read from the file end up in the trip.
    file.SetPreferences(&trip->preferences);
    if (!file.Load(path)) {
        Z48_LOGW(Error, u"CRoutesFolderImpl::LoadTrip: Could not load trip file %s!", path);
        return nullptr;
    }
    // Any failure here is turned into bad_alloc, so that it takes the same way out as a real lack
    // of memory.
    if (AddAsLandmarks(trip->waypoints, file) != KNoError) throw std::bad_alloc();
    trip->path.Text() = path;
    trip->name.Text() = file.GetName();
    trip->timestamp.SetTime(*m_files.GetTimeAt(index));
    return trip;
} catch (const std::bad_alloc&) {
    Z48_LOG(Error, "CRoutesFolderImpl::LoadTrip: Could not create landmark list (not enough memory)!");
    return nullptr;
}

const CRoutesFolderImpl::TTrip* CRoutesFolderImpl::GetTrip(int32_t index, const char* operation) {
    // The test for 0 matters because m_tripIndex is -1 when no trip is valid. Without it, an index
    // of -1 would match and return a trip that has been set aside.
    if (index >= 0 && index == m_tripIndex) return m_trip.get();
    std::unique_ptr<TTrip> trip = LoadTrip(index);
    if (!trip) {
        Z48_LOG(Error, "CRoutesFolderImpl::%s: Could not load trip file (index=%d)!", operation, index);
        return nullptr;
    }
    // Replaced only after a successful load, so a failed one leaves the former trip and its index
    // in place. From here on, pointers into the former trip are dead.
    m_trip = std::move(trip);
    m_tripIndex = index;
    return m_trip.get();
}

// The result points into the loaded trip, as with the getters below. Asking for another index can
// free it, so copy what is needed longer.
const IString* CRoutesFolderImpl::GetName(int32_t index) {
    const TTrip* trip = GetTrip(index, "GetName");
    return trip ? &trip->name : nullptr;
}

const IRoutePreferences* CRoutesFolderImpl::GetPreferences(int32_t index) {
    const TTrip* trip = GetTrip(index, "GetPreferences");
    return trip ? &trip->preferences : nullptr;
}

const ILandmarkList* CRoutesFolderImpl::GetWaypoints(int32_t index) {
    const TTrip* trip = GetTrip(index, "GetWaypoints");
    return trip ? &trip->waypoints : nullptr;
}

const IString* CRoutesFolderImpl::GetFilePath(int32_t index) {
    const TTrip* trip = GetTrip(index, "Update");
    return trip ? &trip->path : nullptr;
}

const ITime* CRoutesFolderImpl::GetTimestamp(int32_t index) {
    const TTrip* trip = GetTrip(index, "GetTimestamp");
    return trip ? &trip->timestamp : nullptr;
}

// --- Writing

EApiResult CRoutesFolderImpl::Save(z48PWTextRef path, const IString& name, const ILandmarkList& waypoints,
                                   const IRoutePreferences* preferences, bool overwrite) {
    CSSWaypoints file;
    // Stays at its defaults when the caller gives no preferences.
    CRoutePreferencesImpl chosen;
    if (preferences) ThrowIfOutOfMemory(chosen.Assign(*preferences));
    file.SetPreferences(&chosen);
    file.SetName(TextOf(name));
    // The name is read back to find out whether it was stored in full. A difference is reported as
    // lack of memory, and nothing has been written by then.
    if (file.GetName() != TextOf(name) || !InsertTripWaypoints(file, waypoints)) return KOutOfMemory;
    const EApiResult result = SaveTrip(file, path, overwrite);
    if (result == KNoError) z48PTryStep([this] { Rescan(); });  // it is saved in any case
    return result;
}

EApiResult CRoutesFolderImpl::Add(const IString& name, const ILandmarkList& waypoints,
                                  const IRoutePreferences* preferences, bool overwrite) {
    return CatchOutOfMemory([&] {
        const std::optional<z48PWString> namesake = GetTripWithName(name);
        // A trip of the same name is left alone unless overwriting is allowed. If it is, its file
        // is used again, so that no second trip gets the name.
        if (namesake && !overwrite) return KFailed;
        return Save(namesake ? *namesake : MakeFileName(), name, waypoints, preferences, overwrite);
    });
}

// Under a new name it gets a new file, or that of the trip which has had the name.
EApiResult CRoutesFolderImpl::Update(int32_t index, const IString* name, const ILandmarkList* waypoints,
                                     const IRoutePreferences* preferences) {
    // The arguments may be parts of the trip that was asked for last.
    const std::unique_ptr<TTrip> old = LoadTrip(index);
    if (!Z48_LOG_UNLESS(old, "CRoutesFolderImpl::Update: Could not load trip file (index=%d)!", index)) return KIoError;
    // What the caller leaves out is taken from the old trip. This copy was loaded separately, so
    // it stays whole while the files are rescanned.
    if (!waypoints) waypoints = &old->waypoints;
    if (!preferences) preferences = &old->preferences;
    return CatchOutOfMemory([&] {
        // With the name unchanged the trip is written back to its own file.
        if (!name || old->name.Text() == TextOf(*name)) {
            return Save(old->path.Text(), old->name, *waypoints, preferences, true);
        }
        // The new file is saved before the old one is deleted, so a failed save leaves the old
        // trip. The old one is deleted by path, because Add rescans the folder and the index may
        // then mean another file.
        const EApiResult code = Add(*name, *waypoints, preferences, true);
        return code ? code : RemoveFile(old->path.Text());
    });
}

// The path may come from the file list that Rescan replaces, so it must not be used after that. If
// the rescan fails, the file is still gone and the result is still KNoError.
EApiResult CRoutesFolderImpl::RemoveFile(z48PWTextRef path) {
    if (!z48PFileUtils::DeleteFile(path)) return KFailed;
    z48PTryStep([this] { Rescan(); });
    return KNoError;
}

EApiResult CRoutesFolderImpl::RemoveItem(int32_t index) {
    const char16_t* path = m_files.GetNameAt(index);
    if (!Z48_LOG_UNLESS(path,
                        "CRoutesFolderImpl::RemoveItem: Requested index is too big (there are fewer trip files)!")) {
        return KFailed;
    }
    return CatchOutOfMemory([&] { return RemoveFile(path); });
}

// One that can't be deleted does not save the others.
void CRoutesFolderImpl::RemoveAll() {
    CatchOutOfMemory([this] {
        // The list is scanned again only after the loop, so the indices hold while the files are
        // being deleted.
        for (int32_t i = 0; i < GetCount(); ++i) z48PFileUtils::DeleteFile(m_files.GetNameAt(i));
        Rescan();
        return KNoError;
    });
}

}  // namespace z48ApiImpl
