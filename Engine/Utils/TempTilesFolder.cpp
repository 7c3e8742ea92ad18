/*
 * Keeps the folder of temporary tiles within its limit and names the files in it. SetPath comes
 * before Init, which clears out old files and adds up the sizes of the rest in m_usedBytes.
 * MakeRoom then compares that sum with the limit of the online mode and lets DeleteOldest remove
 * files, oldest first, after the registered owners have been asked. When no room can be made, it
 * ends the online mode.
 */
#include "Engine/Utils/TempTilesFolder.h"

#include <algorithm>

#include "Engine/Utils/TilesDiskCache.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"

namespace {

constexpr int64_t kMostDeleted = 0x200000;  // at once, so that nobody waits long
constexpr double kShareDeleted = 0.11;      // of the used bytes, so that it does not happen at every tile

// Init sums up these files and DeleteOldest picks from the same ones, so that m_usedBytes stays in
// step with what is deleted.
void ListCountedFiles(z48PDirList& files) {
    files.AddFolder(u"*.sat", true);
    files.AddFolder(u"*.dat1", false);
}

// What other versions of the satellite squares were kept in.
void PurgeOldSatelliteFiles(z48PWTextRef folder) {
    z48PDirList files(folder);
    for (files.AddFolder(u"*.sat*", true); files.GetName(); files.Next()) {
        z48PWString extension(files.GetName());
        z48PFileUtils::GetFileExt(extension);
        if (extension.CompareNoCase(u"sat") != 0) z48PFileUtils::DeleteFile(files.GetName());
    }
}

// Takes the digits from the beginning of the text. False when there are none, or too many.
bool TakeNumber(std::u16string_view& text, uint32_t& number) {
    uint64_t value = 0;
    size_t digits = 0;
    for (; digits < text.size() && text[digits] >= u'0' && text[digits] <= u'9'; ++digits) {
        value = value * 10 + (text[digits] - u'0');
        // Checked at each digit, so the 64-bit value cannot overflow itself: 4294967295 passes,
        // 4294967296 does not.
        if (value > UINT32_MAX) return false;
    }
    text.remove_prefix(digits);
    number = static_cast<uint32_t>(value);
    return digits > 0;
}

}  // namespace

void CTempTilesFolder::SetPath() {
    z48PWString folder;
    if (const z48PSystem* system = z48Platform::GetSystem()) {
        system->GetAppResBasePathNS(folder, system->GetResourceStorage());
    }
    SetPath(folder + u"Data/Temporary/Tiles/");
}

void CTempTilesFolder::SetPath(z48PWTextRef path) {
    m_path.Assign(path);
    // GetFilePath joins names directly to the path. An empty path stays empty, and Init refuses
    // it.
    if (!m_path.IsEmpty() && !m_path.View().ends_with(u'/')) m_path.AppendChar(u'/');
}

z48PWString CTempTilesFolder::GetFilePath(uint32_t mapId, uint32_t number, const char16_t* extension) const {
    z48PWString path;
    path.Format(u"%s%u_%u.%s", m_path.c_str(), mapId, number, extension);
    return path;
}

// The reverse of GetFilePath: "Tiles/7_42.sat" gives 7 and 42 for the extension "sat". The outputs
// may have changed even when it returns false.
bool CTempTilesFolder::ParseFilePath(z48PWTextRef path, const char16_t* extension, uint32_t& mapId, uint32_t& number) {
    std::u16string_view name = path.View();
    name.remove_prefix(name.rfind(u'/') + 1);  // the whole text when there is none
    if (!TakeNumber(name, mapId) || !name.starts_with(u'_')) return false;
    name.remove_prefix(1);
    return TakeNumber(name, number) && name.starts_with(u'.') &&
           z48PWString(name.substr(1)).CompareNoCase(extension) == 0;
}

bool CTempTilesFolder::Init(int64_t neededBytes) {
    if (m_initialized) return true;
    // A failure leaves m_initialized false, so the next call tries again. After a success
    // neededBytes is not looked at any more.
    if (m_path.IsEmpty() || !z48PFileUtils::CreateFolder(m_path) || !HasFreeSpace(neededBytes)) {
        m_onlineMode.NotifyOnlineModeFailed(IOnlineMode::TFailure::NoSpaceForTiles);
        return false;
    }
    PurgeOldSatelliteFiles(m_path);
    TTilesDiskCache::PurgeOldCacheFiles(m_path);
    z48PDirList files(m_path);
    ListCountedFiles(files);
    m_usedBytes = 0;
    for (; files.GetName(); files.Next()) m_usedBytes += files.GetSize();
    m_initialized = true;
    return true;
}

bool CTempTilesFolder::HasFreeSpace(int64_t bytes) const {
    int64_t space = std::max<int64_t>(z48PSystem::GetDiskFreeSpace(m_path), 0);
    if (space >= bytes) return true;
    z48PDirList files(m_path);
    // Files already in the folder count as room: 30 MB free and 25 MB of files suffice for 50 MB.
    for (files.AddFolder(u"*", true); files.GetName() && space < bytes; files.Next()) space += files.GetSize();
    return space >= bytes;
}

bool CTempTilesFolder::MakeRoom(bool force) {
    const int64_t limit = m_onlineMode.GetTilesMaxBytes();
    const bool isVolumeFull = z48PSystem::GetSpaceToFill(m_path) == 0;
    if (!force && !isVolumeFull && (limit == 0 || m_usedBytes <= limit)) return true;
    if (m_onlineMode.GetTilesAutoCleanup()) {
        const auto share = static_cast<int64_t>(static_cast<double>(m_usedBytes) * kShareDeleted);
        // With 10000000 bytes used and a limit of 9500000, about 1100000 for the share and 500000
        // for the surplus are wanted, which is below the cap of 2097152.
        const bool isDeleted = DeleteOldest(std::min(share + std::max<int64_t>(m_usedBytes - limit, 0), kMostDeleted));
        // Being over the limit alone is no failure here. With cleanup on, only a full volume on
        // which nothing was gained ends the online mode, and not when forced.
        if (isDeleted || force || !isVolumeFull) return true;
    }
    m_onlineMode.EndOnlineMode();
    m_onlineMode.NotifyOnlineModeFailed(IOnlineMode::TFailure::NoSpaceForTiles);
    return false;
}

ITempFileOwner::EAnswer CTempTilesFolder::AskOwners(z48PWTextRef path) const {
    using enum ITempFileOwner::EAnswer;
    for (ITempFileOwner* owner : m_owners) {
        // The first answer other than Delete decides, and later owners are not asked. The loop
        // walks m_owners, so an owner must not register or unregister from within this call.
        if (const ITempFileOwner::EAnswer answer = owner->OnTempFileDelete(path); answer != Delete) return answer;
    }
    return Delete;
}

bool CTempTilesFolder::DeleteOldest(int64_t bytes) {
    using enum ITempFileOwner::EAnswer;
    const int64_t wanted = bytes;
    z48PDirList files(m_path);
    ListCountedFiles(files);
    files.Sort(z48PDirList::EOrder::Keep, z48PDirList::EOrder::Ascending, z48PDirList::EKey::Time, false);
    for (files.First(); files.GetName() && bytes > 0; files.Next()) {
        const ITempFileOwner::EAnswer answer = AskOwners(files.GetName());
        if (answer == Keep) continue;
        if (answer == Delete) {
            if (!z48PFileUtils::DeleteFile(files.GetName())) continue;
            m_usedBytes -= files.GetSize();
        }
        // Also reached for an answer that is neither Keep nor Delete: the size counts as gained,
        // while the file and m_usedBytes are left alone here.
        bytes -= files.GetSize();
    }
    return bytes < wanted;
}

void CTempTilesFolder::RegisterOwner(ITempFileOwner& owner) {
    // Each owner stands in the list once. Only its address is kept, so it has to unregister before
    // it is destroyed.
    if (std::find(m_owners.begin(), m_owners.end(), &owner) == m_owners.end()) m_owners.push_back(&owner);
}

void CTempTilesFolder::UnregisterOwner(ITempFileOwner& owner) {
    m_owners.erase(std::remove(m_owners.begin(), m_owners.end(), &owner), m_owners.end());
}
