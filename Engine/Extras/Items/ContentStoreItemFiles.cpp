// The file of an item: how it is read, installed, deleted and moved.
#include <algorithm>
#include <utility>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/ApiImpl/Values/OutOfMemory.h"
#include "Engine/Extras/Items/ContentFile.h"
#include "Engine/Extras/Items/ContentFolders.h"
#include "Engine/Extras/Items/ContentStoreItem.h"
#include "Engine/Extras/Items/ItemDownload.h"
#include "Engine/Extras/Items/ItemMove.h"
#include "Engine/Extras/Items/StoreRecord.h"
#include "Engine/Extras/OnlineEngine.h"
#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/ObjectTypeNames.h"

using namespace z48Api;

namespace {

TLanguageCode GetUserLanguage() {
    const CStringResourceManager* const strings = z48GetStringResourceManager();
    return strings ? strings->GetCurrentLanguage().code : TLanguageCode();
}

// Regions have names in the engine's texts.
const char16_t* FindResourceName(int32_t zoneId, int32_t typeCode) {
    // Null without a string manager or when the pair has no string, which a negative id tells.
    const CStringResourceManager* const strings = z48GetStringResourceManager();
    const int32_t id = GetObjectTypeStringId(zoneId, typeCode);
    return strings && id >= 0 ? strings->FindString(id) : nullptr;
}

// An empty file exists, with size 0; a negative size means that there is none.
bool FileExists(z48PWTextRef path) {
    return !path.IsEmpty() && z48PFileUtils::GetFileSize(path) >= 0;
}

// The index is what DeleteRegion takes. -1 for a map that is not in the engine's list.
int32_t FindRegion(const CInstalledMapsList& maps, const z48PWString& path) {
    const auto regions = maps.GetRegions();
    const auto found = std::find_if(regions.begin(), regions.end(),
                                    [&](const auto& region) { return region->file->GetPath() == path; });
    return found == regions.end() ? -1 : static_cast<int32_t>(found - regions.begin());
}

}  // namespace

// --- Reading

CContentStoreItem& CContentStoreItem::MakeCompanion() {
    // One companion at most, made when first needed and then reused: it holds the complete file
    // while this item stands for a part.
    if (!m_completeContent) m_completeContent.reset(new CContentStoreItem(m_owner, m_storeId));
    return *m_completeContent;
}

// Chooses between the file at m_path and the given one. If m_path names no existing file, or the
// same one, the given file is simply taken. Otherwise the keys must match; a part takes over the
// item, and of two complete files the newer stays. KNoError tells only that the file could be
// read: it may have been ignored or deleted.
EApiResult CContentStoreItem::UpdateItemFromFile(z48PWTextRef path) {
    // A copy, since RestoreFile passes the text of m_path itself, which TakeFile overwrites.
    const z48PWString given(path);
    TContentFile file;
    if (const EApiResult code = file.Read(given, GetUserLanguage())) return code;
    const bool isPart = given.View().ends_with(kPartSuffix);
    if (m_path.Text() != given && FileExists(m_path.Text())) {
        const int64_t id = MakeItemKey(StoreTypeToItemType(file.header.type), file.header.id, file.header.zoneId);
        if (id != GetId()) {
            Z48_LOG(Warning, "'%s' and '%s' dont have the same ID !", z48PAString(m_path.Text()).c_str(),
                    z48PAString(given).c_str());
            return KNoError;
        }
        // The item stands for a part already: a complete file goes to the companion, a second part
        // is ignored.
        if (IsPartial()) {
            if (!isPart) MakeCompanion().UpdateItemFromFile(given);
            return KNoError;
        }
        const TVersion version{file.header.major, file.header.minor};
        if (isPart) {
            // The companion must read the file in use while m_path still names it; TakeFile below
            // puts the part's path there.
            MakeCompanion().UpdateItemFromFile(m_path.Text());
        } else if (!file.IsComplete()) {
            return KNoError;  // somebody has copied half of it
        } else if (m_isComplete && version < m_clientVersion) {
            // With 10.2 installed and 10.1 given, the given file goes. A temporary item takes it
            // first, because RemoveContent works from an item's type and path.
            CContentStoreItem old(m_owner, m_storeId);
            old.TakeFile(given, file);
            old.RemoveContent();
            return KNoError;
        } else if (!m_isComplete || version > m_clientVersion) {
            // Must come before TakeFile, as it deletes what m_path names. CItemDownload::Start
            // clears m_isComplete, so a finished download replaces the old file whatever the two
            // versions are.
            RemoveContent();
        }
    }
    TakeFile(given, file);
    return KNoError;
}

void CContentStoreItem::TakeFile(z48PWTextRef path, const TContentFile& file) {
    const TContentHeader& header = file.header;
    m_isCatalog = false;
    m_path.Text() = path;
    m_fileName = path;
    z48PFileUtils::GetFileName(m_fileName);
    // Without the suffix this is the name of the finished file, which a resumed download asks for
    // again.
    if (IsPartial()) m_fileName.SetLength(m_fileName.GetLength() - static_cast<int32_t>(kPartSuffix.size()));

    m_storeId = header.id;
    m_typeCode = header.type;
    m_zoneId = header.zoneId;
    m_clientVersion = {header.major, header.minor};
    m_availableSize = file.size;
    // A file with all its bytes but still under the part suffix is not complete. It sets
    // m_hasArrived instead, which the download passes on in its request.
    m_isComplete = file.IsComplete() && !IsPartial();
    const bool isPart = IsPartial() && header.contentSize > 0;
    // A part no longer than the header has no content to go on from.
    m_isResumable = isPart && file.size > static_cast<int64_t>(TContentHeader::kSize);
    m_hasArrived = isPart && file.IsComplete();
    // The store tells the size of its own version.
    if (m_storeVersion != TVersion()) {
        m_compatibleSize = header.GetEnd();
        if (m_size == 0) m_size = header.GetEnd();
    } else {
        m_size = header.GetEnd();
    }
    TakeTexts(file);
    // A part ends here: the companion stays, and so do the country, language and parameters known
    // before.
    if (!m_isComplete) return;
    if (file.countryCode) m_countryCode.Text() = *file.countryCode;
    if (file.language) m_language.SetParts(MakeContentLanguage(*file.language, z48PAString(m_countryCode.Text())));
    if (file.languageName) m_language.SetName(*file.languageName);
    for (const auto& [name, value] : file.params) m_params.SetText(name, value);
    if (m_owner) ScanPreview();
    // The version that was in use meanwhile, unless this one has taken its place.
    const std::unique_ptr<CContentStoreItem> replaced = std::move(m_completeContent);
    if (replaced && replaced->m_path.Text() != m_path.Text() && replaced->m_clientVersion < m_clientVersion) {
        replaced->RemoveContent();
    }
}

// The file's own name wins over the engine's text, and that over the name the item had. Only if
// all are empty does the file name serve, without its extension.
void CContentStoreItem::TakeTexts(const TContentFile& file) {
    if (const char16_t* const name = FindResourceName(m_zoneId, m_typeCode)) m_name.Text() = name;
    if (file.name) m_name.Text() = *file.name;
    if (file.info) m_info.Text() = *file.info;
    if (!m_name.Text().IsEmpty()) return;
    m_name.Text() = m_fileName;
    z48PFileUtils::RemoveExt(m_name.Text());
}

// Reads the item's state anew from its file, which also sets m_isComplete again after a failed
// download. If that file can't be read, the companion's takes its place. ForgetFile has to come
// first: with m_path empty, UpdateItemFromFile takes the file without comparing.
void CContentStoreItem::RestoreFile() {
    if (UpdateItemFromFile(m_path.Text()) == KNoError) return;
    const std::unique_ptr<CContentStoreItem> complete = std::move(m_completeContent);
    ForgetFile();
    if (complete) UpdateItemFromFile(complete->m_path.Text());
}

void CContentStoreItem::TakeWhatIsLeft() {
    RestoreFile();
    if (m_owner && !HasContent()) m_owner->OnItemRemoved(*this);
}

void CContentStoreItem::RefreshNames() {
    TContentFile file;
    if (file.Read(m_path.Text(), GetUserLanguage()) == KNoError) TakeTexts(file);
    if (m_completeContent) m_completeContent->RefreshNames();
}

// Looks only at whether the files exist, not at what is in them. A companion whose file has gone
// is dropped, but the answer is for this item's own file.
bool CContentStoreItem::VerifyInstalledFile() {
    if (m_completeContent && !m_completeContent->VerifyInstalledFile()) m_completeContent.reset();
    return FileExists(m_path.Text());
}

// The file on disk is not touched, and the ids, type and texts stay.
void CContentStoreItem::ForgetFile() {
    m_isComplete = m_isResumable = m_hasArrived = false;
    m_clientVersion = {};
    m_availableSize = 0;
    m_fileName.Clear();
    m_path.Text().Clear();
}

// --- Installing and deleting

bool CContentStoreItem::InstallContent() {
    // Other types need no step by the engine, so they count as installed if their file is there.
    bool isInstalled = true;
    {
        const z48PScopeExit changed([this] { m_isChanging = false; });
        m_isChanging = true;
        if (m_typeCode == StoreType::kSafetyCameras) isInstalled = m_owner->GetEngine().ImportExtras(m_path.Text());
        if (m_typeCode == StoreType::kRoadMap) isInstalled = m_owner->GetEngine().ReloadMaps();
    }
    if (VerifyInstalledFile()) return isInstalled;
    // The engine deletes what it can't use.
    TakeWhatIsLeft();
    return false;
}

// Cameras and listed maps go through the engine; a camera file that it does not remove, an
// unlisted map and other types are deleted as plain files. The item's fields still describe the
// old file afterwards, so callers follow with TakeFile or TakeWhatIsLeft.
bool CContentStoreItem::RemoveContent() {
    if (m_owner) {
        IOnlineEngine& engine = m_owner->GetEngine();
        if (m_typeCode == StoreType::kSafetyCameras && engine.RemoveDataset(m_typeCode, m_path.Text())) return true;
        CInstalledMapsList* const maps = m_typeCode == StoreType::kRoadMap ? engine.GetInstalledMaps() : nullptr;
        const int32_t region = maps ? FindRegion(*maps, m_path.Text()) : -1;
        // The list may fail to show the maps that remain: what counts is that this one has gone.
        if (region >= 0) return maps->DeleteRegion(region) || !VerifyInstalledFile();
    }
    return z48PFileUtils::DeleteFile(m_path.Text());
}

// The engine was ended when it had moved a copy to the other storage, and before this one went.
void CContentStoreItem::RemoveSameOnOtherStorage(z48PWTextRef kept) {
    // Relies on m_fileName, m_storeId and m_clientVersion, so it must run before TakeWhatIsLeft
    // can clear or replace them.
    for (const int32_t storage : {z48PSystem::Primary, z48PSystem::Secondary}) {
        const z48PWString path = GetContentFolder(m_typeCode, storage) + m_fileName;
        TContentFile file;
        const bool isSame = path != kept && file.Read(path, {}) == KNoError && file.header.id == m_storeId &&
                            TVersion{file.header.major, file.header.minor} == m_clientVersion;
        if (!isSame) continue;
        CContentStoreItem copy(m_owner, m_storeId);
        copy.TakeFile(path, file);
        copy.RemoveContent();
    }
}

EApiResult CContentStoreItem::DeleteContentBut(z48PWTextRef kept) {
    if (!HasContent()) return KNotFound;
    if (IsBusy()) return KInUse;
    // The file may have gone without the item learning of it.
    if (!VerifyInstalledFile()) {
        TakeWhatIsLeft();
        return KNotFound;
    }
    // Only complete content is protected by the attribute; a part is deleted without this check.
    if (m_isComplete && z48PFileUtils::GetFileAttributes(m_path.Text()).readOnly) return KReadOnly;
    bool isDeleted;
    {
        const z48PScopeExit changed([this] { m_isChanging = false; });
        m_isChanging = true;
        isDeleted = m_isComplete ? RemoveContent() : z48PFileUtils::DeleteFile(m_path.Text());
        if (isDeleted && m_isComplete) RemoveSameOnOtherStorage(kept);
    }
    if (!isDeleted) return KInUse;
    // After a part of 10.2 is deleted, a complete 10.1 in the companion becomes the content again,
    // and the owner is not told of a removal.
    TakeWhatIsLeft();
    return KNoError;
}

// --- Moving

IExtrasItem::EStorage CContentStoreItem::GetStorage() const {
    // Worked out from the path at each call, so it is right as soon as a move has changed m_path.
    return FindStorageOf(m_typeCode, m_path.Text());
}

EApiResult CContentStoreItem::MoveContent(EStorage storage, IProgressListener* listener) {
    if (!listener || !m_isComplete || !m_owner) return KBadArgument;
    if (storage != EStorage::Primary && storage != EStorage::Secondary) return KBadArgument;
    if (m_download && m_download->IsBusy()) return KInUse;
    return z48ApiImpl::CatchOutOfMemory([&] {
        // Made for the first move and kept for later ones.
        if (!m_move) m_move.reset(new CItemMove(*this));
        return m_move->Start(storage, listener);
    });
}

EApiResult CContentStoreItem::CancelMove(IProgressListener* listener) {
    return m_move ? m_move->Cancel(listener) : KBadArgument;
}
