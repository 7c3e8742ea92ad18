/*
 * Keeps one list of landmark stores, sorted by id, and opens, counts, removes and reports on them.
 * An entry may stand for a file, which is registered by its header alone and opened by
 * GetLandmarkStore, for a store that the manager owns from the start, or for one that a caller
 * registers and still owns. Callers pair GetLandmarkStore with ReleaseLandmarkStore, and the count
 * of holders decides when a file store closes and how long a deleted one survives. Listeners may
 * change the list while they are told of an event, so code that still needs an entry afterwards
 * looks it up again.
 */
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"

#include <algorithm>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/ServicesManagerImpl.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/GoogleSearch/GoogleLocalSearchStore.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/JSR293/Landmarks/LandmarkStore.h"
#include "Engine/JSR293/Landmarks/MapPoiLandmarkStore.h"
#include "Engine/JSR293/Landmarks/PrivateLandmarkStore.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/Db/db_file.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/LostSectors.h"

using namespace z48Api;
using z48ApiImpl::CatchOutOfMemory;
using z48ApiImpl::TextOf;

namespace {

constexpr char16_t kExtension[] = u".lmk";

int32_t GetDefaultOwner() {
    const CServicesManager* manager = z48GetServicesManager();
    return manager ? manager->GetOwnerTag() : 0;
}

z48PWString GetLandmarksFolder() {
    z48PWString folder;
    z48PSystem::GetAppResBasePath(folder, z48PSystem::Secondary);
    z48PFileUtils::AppendPath(folder, u"Data/Landmarks/");
    return folder;
}

// The names "Home" and "Home.lmk" give the same path, since the extension is added only where it
// is missing.
z48PWString MakePath(z48PWString folder, const IString& name) {
    z48PFileUtils::AppendPath(folder, TextOf(name));
    if (!folder.View().ends_with(kExtension)) folder.Append(kExtension);
    return folder;
}

// Without memory a damaged store stays as it is, and may be repaired another time.
void Repair(const z48PWString& path) {
    static_cast<void>(CatchOutOfMemory([&] { return CLandmarksDatabase::Repair(path) ? KNoError : KNotFound; }));
}

// Operations that answer an id answer a code when they fail.
template <class Operation>
int32_t AnswerId(Operation&& operation) {
    int32_t id = -1;
    const EApiResult code = CatchOutOfMemory([&] { return operation(id); });
    // KNoError must be 0 here: any other code is answered in place of the id, even if the
    // operation has already set one.
    return code ? code : id;
}

}  // namespace

// ---- The list

auto CLandmarkStoreMgr::Find(int32_t storeId) -> TEntries::iterator {
    // The binary search relies on the ascending order that InsertAnyway keeps. If entries share an
    // id, the first of them is found.
    const auto found = std::lower_bound(m_entries.begin(), m_entries.end(), storeId,
                                        [](const TEntry& entry, int32_t id) { return entry.header.storeId < id; });
    return found != m_entries.end() && found->header.storeId == storeId ? found : m_entries.end();
}

bool CLandmarkStoreMgr::HasName(z48PWTextRef name) const {
    return std::any_of(m_entries.begin(), m_entries.end(),
                       [&](const TEntry& entry) { return entry.header.name == name; });
}

bool CLandmarkStoreMgr::Insert(TEntry&& entry) {
    // On refusal the entry has not been moved from, so it stays with the caller.
    if (HasName(entry.header.name) || Find(entry.header.storeId) != m_entries.end()) return false;
    InsertAnyway(std::move(entry));
    return true;
}

void CLandmarkStoreMgr::InsertAnyway(TEntry&& entry) {
    const int32_t id = entry.header.storeId;
    // The place is before the first id that is not smaller: 5 goes between 3 and 8, and a second 5
    // goes ahead of the first. Any other place would break the search in Find.
    const auto place =
        std::ranges::find_if(m_entries, [id](const TEntry& other) { return other.header.storeId >= id; });
    m_entries.insert(place, std::move(entry));
}

bool CLandmarkStoreMgr::InsertOwn(std::unique_ptr<CLandmarkStoreBase> store) {
    // Open comes first because it gives the store the id that the entry is sorted by. A store that
    // fails to open, or whose name or id is taken, is destroyed on return.
    if (store->Open()) return false;
    TEntry entry{{store->GetId(), store->GetName().Text(), store->IsPublic(), store->GetOwnerTag()}};
    entry.store = store.get();
    entry.ownStore = std::move(store);
    return Insert(std::move(entry));
}

int32_t CLandmarkStoreMgr::FindFreeStoreId(int32_t storeClass) const {
    int32_t number = 0;
    // One pass is enough because the ids ascend: with numbers 0, 1 and 3 taken, number grows to 2,
    // entry 3 does not match, and 2 is the answer.
    for (const TEntry& entry : m_entries) {
        if (entry.header.storeId == StoreId::Make(storeClass, number)) ++number;
    }
    // A number has to fit in 24 bits; -1 tells the caller that the class is full.
    return number < 1 << 24 ? StoreId::Make(storeClass, number) : -1;
}

const ILandmarkStoreIdList& CLandmarkStoreMgr::GetLandmarkStores(int32_t ownerTag) {
    // The manager itself is the list it returns, so a call for another owner also changes what
    // earlier callers see through GetCount and GetAt.
    m_visibleOwner = ownerTag == -1 ? GetDefaultOwner() : ownerTag;
    return *this;
}

int32_t CLandmarkStoreMgr::GetCount() const {
    return static_cast<int32_t>(
        std::count_if(m_entries.begin(), m_entries.end(), [this](const TEntry& entry) { return IsVisible(entry); }));
}

int32_t CLandmarkStoreMgr::GetAt(int32_t index) const {
    if (index < 0) return KOutOfRange;
    for (const TEntry& entry : m_entries) {
        // The index falls only at visible entries. For index 1 and the entries visible, hidden,
        // visible, the first lowers it to 0, the second is skipped and the third is answered.
        if (IsVisible(entry) && index-- == 0) return entry.header.storeId;
    }
    return KOutOfRange;
}

// ---- Registration

z48std::vector<z48PWString> CLandmarkStoreMgr::FindFiles() const {
    z48PDirList files(GetLandmarksFolder());
    files.Scan(u"*.lmk", false, true);
    files.Sort(z48PDirList::EOrder::Keep, z48PDirList::EOrder::Ascending, z48PDirList::EKey::Name, false);
    z48std::vector<z48PWString> paths;
    for (; files.GetName(); files.Next()) paths.emplace_back(files.GetName());
    return paths;
}

bool CLandmarkStoreMgr::LoadLandmarkStores() {
    int32_t id;
    // A file that cannot be registered is passed over. If two files carry the same store name or
    // id, the one that sorts first is kept.
    for (const z48PWString& path : FindFiles()) RegisterLandmarkStore(path, id);
    InsertOwn(std::make_unique<CMapPoiLandmarkStore>(GetMapPoiStoreId()));
    InsertOwn(std::make_unique<CGoogleLocalSearchStore>(GetLocalSearchStoreId()));
    return true;
}

void CLandmarkStoreMgr::SaveLandmarkStores() {
    for (const TEntry& entry : m_entries) {
        // Only GetLandmarkStore gives an entry both a path and an owned store, and that store is a
        // CLandmarkStore, which makes the cast valid. Closed files have nothing to flush.
        if (entry.ownStore && !entry.path.IsEmpty()) {
            static_cast<CLandmarkStore&>(*entry.ownStore).GetDatabase().Flush();
        }
    }
}

void CLandmarkStoreMgr::ReloadLandmarkStores() {
    z48std::vector<z48PWString> paths = FindFiles();
    const auto isFile = [](const TEntry& entry) { return !entry.path.IsEmpty(); };
    // The search starts from the beginning each time, because Remove erases from the list and its
    // listeners may change it too, so no iterator survives the call.
    for (auto entry = m_entries.begin(); (entry = std::ranges::find_if(m_entries, isFile)) != m_entries.end();) {
        paths.push_back(Remove(entry->header.storeId));  // it may lie outside the folder
    }
    int32_t id;
    // A file in the folder that was registered before is in paths twice. Its second registration
    // is refused by Insert, so listeners hear of it once.
    for (const z48PWString& path : paths) {
        if (RegisterLandmarkStore(path, id) == KNoError) NotifyListeners(id, ELandmarkStoreEvent::StoreCreated, 0);
    }
}

EApiResult CLandmarkStoreMgr::RegisterLandmarkStore(z48PWTextRef path, int32_t& storeId) {
    if (z48PFileUtils::GetFileSize(path) < 0) return KNotFound;
    CLandmarksDatabase file;
    // This refers into the local database, so its values count only after Open has succeeded. The
    // entry takes the header but no store, and the file is opened again when someone asks for it.
    const TLandmarkStoreHeader& header = file.GetHeader();
    if (!file.Open(path, true) || GetLandmarkStoreType(header.storeId) != EFile) {
        Z48_LOG(Error, "Error loading landmark store %s", z48PAString(path).c_str());
        return KFailed;
    }
    TEntry entry{header};
    entry.path = path;
    if (!Insert(std::move(entry))) return KAlreadyExists;
    storeId = header.storeId;
    return KNoError;
}

bool CLandmarkStoreMgr::RegisterLandmarkStore(ILandmarkStore* store) {
    if (!store || !store->IsPublic() || HasName(TextOf(store->GetName()))) return false;
    // It may have got another name since.
    if (std::ranges::find(m_entries, store, &TEntry::store) != m_entries.end()) return false;
    const int32_t id = store->GetId(), type = GetLandmarkStoreType(id);
    if (type == EFile || type == EPrivate) return false;  // those are known by their ids to be the manager's own
    TEntry entry{{id, z48PWString(TextOf(store->GetName()))}};
    entry.store = store;
    // An id that another entry has does not stop the insertion here; only the name and the pointer
    // must be new. The entry has no ownStore, so the caller must keep the store alive until it is
    // unregistered.
    InsertAnyway(std::move(entry));
    NotifyListeners(id, ELandmarkStoreEvent::StoreCreated, 0);
    return true;
}

bool CLandmarkStoreMgr::UnregisterLandmarkStore(ILandmarkStore* store) {
    const auto find = [&] {
        return std::find_if(m_entries.begin(), m_entries.end(),
                            [store](const TEntry& entry) { return entry.store == store && !entry.ownStore; });
    };
    if (!store || find() == m_entries.end()) return false;
    // Listeners are told while the store is still in the list. The second find is needed because
    // they may have changed the list, even removed this entry.
    NotifyListeners(store->GetId(), ELandmarkStoreEvent::StoreRemoved, 0);
    if (const auto entry = find(); entry != m_entries.end()) m_entries.erase(entry);
    return true;
}

void CLandmarkStoreMgr::ShowToAll(int32_t storeId) {
    const auto entry = Find(storeId);
    // This changes the manager's copy of the header, which visibility and the right to delete are
    // judged by, and not the store's file.
    if (entry != m_entries.end()) entry->header.isPublic = true;
}

int32_t CLandmarkStoreMgr::CreateLandmarkStore(const IString& name, bool isPrivate, int32_t ownerTag,
                                               const IString* folder) {
    return AnswerId([&](int32_t& id) {
        if (!z48PFileUtils::IsValidFileName(TextOf(name))) return KBadArgument;
        const auto known =
            std::ranges::find_if(m_entries, [&](const TEntry& entry) { return entry.header.name == TextOf(name); });
        if (known != m_entries.end()) {
            // An entry without a store is a file that nobody holds open, so it can be repaired in
            // place. The answer is KAlreadyExists whether or not that works.
            if (!known->store) Repair(known->path);
            return KAlreadyExists;
        }
        const z48PWString path = MakePath(folder ? z48PWString(TextOf(*folder)) : GetLandmarksFolder(), name);
        // A file that is there already is taken as it is, unless it is damaged.
        uint32_t refusals = z48PRetry::CountRefusals();
        EApiResult code = RegisterLandmarkStore(path, id);
        // A repair and a second try follow only if the refusal count moved during the first
        // attempt and the lost sectors could be cleared.
        if (code == KFailed && z48PRetry::CountRefusals() != refusals && z48PClearLostSectors(path)) {
            Repair(path);
            // Counted afresh, so that PutAsideDamaged below is given the count from just before
            // the second attempt.
            refusals = z48PRetry::CountRefusals();
            code = RegisterLandmarkStore(path, id);
        }
        // A new file is made only where there was none or where the damaged one has been put
        // aside. KAlreadyExists passes through, so the file of a known store is not replaced.
        if (code == KNotFound || (code == KFailed && z48PFileUtils::PutAsideDamaged(path, refusals))) {
            TLandmarkStoreHeader header{FindFreeStoreId(EFile), z48PWString(TextOf(name)), !isPrivate};
            if (header.storeId < 0) return KOutOfMemory;
            if (isPrivate) header.ownerTag = ownerTag == -1 ? GetDefaultOwner() : ownerTag;
            code = CLandmarkStore::Create(path, header);
            // The new file is registered by reading it back, which also sets the id to answer.
            if (code == KNoError) code = RegisterLandmarkStore(path, id);
        }
        if (code) return code;
        NotifyListeners(id, ELandmarkStoreEvent::StoreCreated, 0);
        return KNoError;
    });
}

int32_t CLandmarkStoreMgr::AddLandmarkStore(const IString& name, const IString& folder) {
    return AnswerId([&](int32_t& id) {
        if (!z48PFileUtils::IsValidFileName(TextOf(name))) return KBadArgument;
        if (HasName(TextOf(name))) return KAlreadyExists;
        // Nothing is created or repaired here. Every refusal becomes KNotFound, also when the file
        // is damaged or its header holds a name or id already in the list.
        return RegisterLandmarkStore(MakePath(z48PWString(TextOf(folder)), name), id) ? KNotFound : KNoError;
    });
}

int32_t CLandmarkStoreMgr::CreatePrivateLandmarkStore(const IString& name, int32_t ownerTag) {
    return AnswerId([&](int32_t& id) {
        if (!z48PFileUtils::IsValidFileName(TextOf(name))) return KBadArgument;
        if (HasName(TextOf(name))) return KAlreadyExists;
        // Asked before the insertion, because afterwards the number is taken. The answer is right
        // only if the store settles on this same id when it is opened.
        id = FindFreeStoreId(EPrivate);
        auto store = std::make_unique<CPrivateLandmarkStore>(*this, TextOf(name), ownerTag);
        return InsertOwn(std::move(store)) ? KNoError : KOutOfMemory;
    });
}

EApiResult CLandmarkStoreMgr::DeleteLandmarkStore(int32_t storeId) {
    return CatchOutOfMemory([&] {
        const auto found = Find(storeId);
        if (found == m_entries.end()) return KNotFound;
        const TLandmarkStoreHeader& header = found->header;
        // A store that is not public can be deleted only by its owner. This reads the header
        // inside the entry, so it must come before Remove, which erases that entry.
        if (!header.isPublic && header.ownerTag != GetDefaultOwner()) return KNotAllowed;
        const int32_t type = GetLandmarkStoreType(storeId);
        if (type != EFile && type != EPrivate) return KNotAllowed;
        if (const z48PWString path = Remove(storeId); !path.IsEmpty()) {
            z48PFileUtils::DeleteFile(path);
            // A store created later under the same name gets the same path, so the undo file must
            // not outlive this one.
            z48PDbFile::DeleteUndoFile(path);
        }
        return KNoError;
    });
}

z48PWString CLandmarkStoreMgr::Remove(int32_t storeId) {
    // Listeners are told first, while the store can still be found by its id. The entry is looked
    // up only afterwards, as they may have changed the list.
    NotifyListeners(storeId, ELandmarkStoreEvent::StoreRemoved, 0);
    const auto entry = Find(storeId);
    if (entry == m_entries.end()) return {};
    TEntry removed = std::move(*entry);
    m_entries.erase(entry);
    z48PWString path = std::move(removed.path);
    // Whoever still holds the store must not write to a file that is about to be deleted or
    // registered anew.
    if (removed.ownStore && !path.IsEmpty()) static_cast<CLandmarkStore&>(*removed.ownStore).Abandon();
    // A held store moves to m_deleted, so its holders' pointers stay valid until the last release.
    // Otherwise an owned store is destroyed on return.
    if (removed.holders > 0) m_deleted.push_back(std::move(removed));
    return path;
}

// ---- Use

ILandmarkStore* CLandmarkStoreMgr::GetLandmarkStore(int32_t storeId) try {
    const auto entry = Find(storeId == GetPoiAliasStoreId() ? GetMapPoiStoreId() : storeId);
    if (entry == m_entries.end()) return nullptr;
    // A file is opened for its first holder, and later callers share that store. The entry changes
    // only after Open succeeds, so a failure leaves it closed and uncounted.
    if (!entry->store) {
        auto store = std::make_unique<CLandmarkStore>(*this, entry->path);
        if (store->Open()) return nullptr;
        entry->store = store.get();
        entry->ownStore = std::move(store);
    }
    ++entry->holders;
    return entry->store;
} catch (const std::bad_alloc&) {
    return nullptr;
}

void CLandmarkStoreMgr::ReleaseLandmarkStore(ILandmarkStore* store) {
    if (!store) return;
    const auto isIt = [store](const TEntry& entry) { return entry.store == store && entry.holders > 0; };
    if (const auto entry = std::find_if(m_entries.begin(), m_entries.end(), isIt); entry != m_entries.end()) {
        // After two calls of GetLandmarkStore the first release leaves the file open and the
        // second closes it. Stores without a path stay open with no holders, as they could not be
        // opened again from a file.
        if (--entry->holders > 0 || entry->path.IsEmpty()) return;
        entry->store = nullptr;
        entry->ownStore.reset();
    } else if (const auto deleted = std::find_if(m_deleted.begin(), m_deleted.end(), isIt);
               deleted != m_deleted.end()) {
        // The last release of a deleted store erases its entry, and an owned store is destroyed
        // with it.
        if (--deleted->holders == 0) m_deleted.erase(deleted);
    }
}

void CLandmarkStoreMgr::AddListener(ILandmarkStoreManagerListener* listener) {
    // Failure leaves as an exception and not as a code, so a caller has to catch it.
    if (!m_listeners.Add(listener)) throw std::bad_alloc();
}

void CLandmarkStoreMgr::NotifyListeners(int32_t storeId, ELandmarkStoreEvent event, int32_t itemId) {
    using TListener = ILandmarkStoreManagerListener;
    // The event's value is the index, so the item events must count from 0 in exactly this order.
    // The two store events are handled before the table is reached, as they have no place in it.
    static constexpr void (TListener::*kItemEvents[])(int32_t, int32_t) = {
        &TListener::LandmarkCreated, &TListener::LandmarkUpdated, &TListener::LandmarkRemoved,
        &TListener::CategoryCreated, &TListener::CategoryUpdated, &TListener::CategoryRemoved,
    };
    z48PWalkList<TListener>::CCursor listeners(m_listeners);
    while (TListener* listener = listeners.Next()) {
        if (event == ELandmarkStoreEvent::StoreCreated) {
            listener->LandmarkStoreCreated(storeId);
        } else if (event == ELandmarkStoreEvent::StoreRemoved) {
            listener->LandmarkStoreRemoved(storeId);
        } else {
            (listener->*kItemEvents[static_cast<size_t>(event)])(storeId, itemId);
        }
    }
    // The map services are refreshed after every event, once the listeners have been told, even if
    // there are none.
    if (CJSRServer* server = z48GetJSRServer()) server->RefreshAllMapServices(storeId);
}
