/*
 * Holds one object for each store id, whether it comes from a file on the device or from a record
 * of the store. Make is the only place where the map grows, so both sources meet in the same item,
 * and ForgetRecords is the only one where it shrinks. Files enter through ScanInstalledContent and
 * ImportContentFile, records through TakeRecords. Code that calls out to others looks items up
 * again by id afterwards, because they may have been deleted meanwhile.
 */
#include "Engine/Extras/Store/ContentItems.h"

#include <algorithm>
#include <new>
#include <utility>

#include "Engine/Extras/Items/ContentFile.h"
#include "Engine/Extras/Items/ContentFolders.h"
#include "Engine/Extras/Items/StoreRecord.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Platform/Core/System.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"

using namespace z48Api;

namespace {

constexpr int32_t kFirstStoreType = 2;

// Each folder once; several types share one.
z48std::set<z48PWString> ListContentFolders() {
    z48std::set<z48PWString> folders;
    for (int32_t type = kFirstStoreType; type <= StoreType::kLast; ++type) {
        for (const int32_t storage : {z48PSystem::Secondary, z48PSystem::Primary}) {
            folders.insert(GetContentFolder(type, storage));
        }
    }
    return folders;
}

// A part has the name of what it will be, with a suffix.
z48PWTextRef WithoutPartSuffix(z48PWTextRef path) {
    constexpr auto kSuffix = CContentStoreItem::kPartSuffix;
    return path.View().ends_with(kSuffix) ? z48PWTextRef(path.View().substr(0, path.size() - kSuffix.size())) : path;
}

// The engine was ended when a download had arrived, and before it was put in place.
z48PWString FinishPart(const IOnlineEngine& engine, z48PWTextRef path) {
    const z48PWString target(WithoutPartSuffix(path));
    if (target == path) return target;
    TContentFile file;
    // The part takes its final name only if it can be read, has content, is complete and is
    // accepted by the engine. Otherwise, or when the replacement fails, the path of the part is
    // returned and it stays as it is.
    const bool isWhole = file.Read(path, {}) == KNoError && file.header.contentSize > 0 && file.IsComplete() &&
                         engine.CanUse(file.header.type, path);
    return isWhole && z48PFileUtils::ReplaceFile(path, target) ? target : z48PWString(path);
}

// Within a storage, or to the other one. What stands at the target stays until the new file is complete.
EApiResult PutFile(z48PWTextRef source, const z48PWString& target) {
    if (target == source) return KNoError;
    z48PFileUtils::CreateFolder(target);
    // A rename is tried first; where it fails, as between two storages, the file is copied, and
    // the source is deleted only after the copy has succeeded.
    if (z48PFileUtils::RenameFile(source, target, true)) return KNoError;
    if (!z48PFileUtils::CopyFile(source, target)) return KIoError;
    z48PFileUtils::DeleteFile(source);
    return KNoError;
}

}  // namespace

CContentStoreItem* CContentItems::Find(int32_t storeId) const {
    const auto found = m_items.find(storeId);
    return found == m_items.end() ? nullptr : found->second.get();
}

CContentStoreItem& CContentItems::Make(int32_t storeId) {
    if (CContentStoreItem* const known = Find(storeId)) return *known;
    auto item = std::make_unique<CContentStoreItem>(&m_owner, storeId);
    return *m_items.emplace(storeId, std::move(item)).first->second;
}

CContentItems::TItems CContentItems::TakeRecords(z48std::vector<TStoreRecord>& records) {
    const CPreviewFiles previews(m_owner.GetEngine().GetSavePolicy());
    TItems items;
    items.reserve(records.size());
    // The records are moved from, so the caller's vector holds nothing useful afterwards. Two
    // records with the same id yield the same pointer twice.
    for (TStoreRecord& record : records) {
        CContentStoreItem& item = Make(record.id);
        item.ReadRecord(std::move(record), previews);
        items.push_back(&item);
    }
    return items;
}

// Pointers to the erased items become invalid here, so lists that hold them must be emptied first,
// as the catalogue's Reset does.
void CContentItems::ForgetRecords() {
    for (auto entry = m_items.begin(); entry != m_items.end();) {
        CContentStoreItem& item = *entry->second;
        // Folders and items without content go, unless they are busy; what is kept loses only its
        // record. Erasing returns the next entry, hence no increment in this branch.
        if (!item.IsBusy() && (item.IsCatalog() || !item.HasContent())) {
            entry = m_items.erase(entry);
            continue;
        }
        item.Pause(nullptr);  // if it is being downloaded
        item.ForgetRecord();
        ++entry;
    }
}

// --- What is on the device

void CContentItems::ScanInstalledContent() {
    for (const z48PWString& folder : ListContentFolders()) {
        z48PDirList files(folder);
        for (files.AddFolder(u"*.*", true); files.GetName(); files.Next()) {
            const z48PWString path = FinishPart(m_owner.GetEngine(), files.GetName());
            CContentStoreItem* const item = TakeFile(path);
            // The path differs only when FinishPart has just put a download in place. TakeFile
            // must come before, since it tells the item of the file that is then installed.
            if (item && path != files.GetName()) item->InstallContent();
        }
    }
}

CContentStoreItem* CContentItems::TakeFile(z48PWTextRef path) {
    TContentFile file;
    if (file.Read(path, {}) != KNoError || file.header.id == 0) return nullptr;
    // The engine was ended while z48PFileReplacement made a copy.
    if (path.View().ends_with(u'~')) {
        z48PFileUtils::DeleteFile(path);
        return nullptr;
    }
    CContentStoreItem& item = Make(file.header.id);
    return item.UpdateItemFromFile(path) == KNoError ? &item : nullptr;
}

template <class Visitor>
void CContentItems::VisitInstalled(Visitor visit) const {
    // The ids are collected before the first visit, since a visit that erases items would
    // invalidate an iterator into the map. Each id is then looked up anew, and items that have
    // gone or lost their content are skipped.
    z48std::vector<int32_t> ids;
    for (const auto& [id, item] : m_items) {
        if (item->HasContent()) ids.push_back(id);
    }
    for (const int32_t id : ids) {
        CContentStoreItem* const item = Find(id);
        if (item && item->HasContent()) visit(*item);
    }
}

void CContentItems::RegisterItemsOfType(EExtrasType type) {
    VisitInstalled([&](CContentStoreItem& item) {
        if (item.GetType() == type) m_owner.OnItemAdded(item);
    });
}

// An item whose files have gone is kept until the session ends: someone may be looking at it.
void CContentItems::PruneMissingItems() {
    VisitInstalled([](CContentStoreItem& item) {
        // Busy items are left alone, as their files may be changing just now.
        if (!item.IsBusy() && !item.VerifyInstalledFile()) item.TakeWhatIsLeft();
    });
}

void CContentItems::RefreshInstalledTexts() {
    VisitInstalled([](CContentStoreItem& item) { item.RefreshNames(); });
}

bool CContentItems::IsDownloading(EExtrasType type, const IProgressListener* listener) const {
    return std::any_of(m_items.begin(), m_items.end(), [&](const auto& entry) {
        return entry.second->GetType() == type && entry.second->IsDownloadingFor(listener);
    });
}

// Every check comes before the file is moved, so a refusal leaves the installed content as it was.
// Then the order is fixed: put the file in place, delete the other versions, let the item read the
// file, install it.
EApiResult CContentItems::ImportContentFile(z48PWTextRef path) {
    TContentFile file;
    if (file.Read(path, {}) || file.header.id == 0 || !file.IsComplete()) return KBadArgument;
    if (!m_owner.GetEngine().CanUse(file.header.type, path)) return KBadArgument;
    CContentStoreItem* const known = Find(file.header.id);
    if (known && known->IsBusy()) return KInUse;
    const bool isFixed =
        known && known->HasContent() && z48PFileUtils::GetFileAttributes(known->GetInstalledPath().Text()).readOnly;
    if (isFixed) return KReadOnly;

    z48PWString name(WithoutPartSuffix(path));
    z48PFileUtils::GetFileName(name);
    const z48PWString folder = GetTargetFolder(file.header.type, m_owner.GetEngine().GetSavePolicy(), file.size);
    const z48PWString target = GetFreePath(folder, name, file.header.id);
    const int64_t replaced = known ? known->GetAvailableSize() : 0;
    // What the known item occupies counts as free. With 300 bytes to fill and 200 replaced, a file
    // of 499 bytes passes and one of 500 is refused. A file that is already at its target needs no
    // space.
    if (target != path && z48PSystem::GetSpaceToFill(target) + replaced <= file.size) return KStorageFull;
    if (const EApiResult code = PutFile(path, target)) return code;

    if (const EApiResult code = DeleteAllBut(target, file.header.id)) return code;
    CContentStoreItem& item = Make(file.header.id);
    if (item.UpdateItemFromFile(target)) return KIoError;
    const bool isInstalled = item.InstallContent();
    // Installing may have changed what is known, so the item is looked up again. The owner is told
    // whenever content is left, even if the installation failed.
    CContentStoreItem* const left = Find(file.header.id);
    if (left && left->HasContent()) m_owner.OnItemAdded(*left);
    return isInstalled ? KNoError : KBadArgument;
}

// The host wants this version, even when it is older than the one that is there. Beside that may lie a part of yet
// another one.
EApiResult CContentItems::DeleteAllBut(const z48PWString& path, int32_t storeId) {
    // An item may have several files, and each round deletes what it currently stands on. The loop
    // ends when the item has no content left or stands on the file to keep. KNotFound is no error
    // here, because the file is gone anyway.
    for (;;) {
        CContentStoreItem* const item = Find(storeId);
        if (!item || !item->HasContent() || item->GetInstalledPath().Text() == path) return KNoError;
        const EApiResult code = item->DeleteContentBut(path);
        if (code != KNoError && code != KNotFound) return code;
    }
}

// --- The check for updates

void CContentItems::ClearUpdateCounts() {
    for (const auto& [id, item] : m_items) item->ClearCounts();
}

CContentItems::TUpdates CContentItems::GetInstalledVersions() const {
    TUpdates versions;
    for (const auto& [id, item] : m_items) {
        const bool isInstalled = id != 0 && item->HasContent() && item->IsContentAvailable();
        // Only the version is set; the count stays 0 until the check has found something newer.
        if (isInstalled) versions[id].version = item->GetClientVersion();
    }
    return versions;
}

void CContentItems::AddUpdateCounts(const TUpdates& updates) {
    // An id without an item gets one here, as Make creates what it does not find.
    for (const auto& [id, update] : updates) Make(id).AddCount(update.count);
}
