// The regions of the list of installed maps.
#include <algorithm>
#include <cstdlib>
#include <functional>

#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/QTMap/Data/MapInfo.h"
#include "Engine/Utils/TilesDiskCache.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/LocalProjection.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileStamp.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/Text/ObjectTypeNames.h"
#include "Platform/Time/Clock.h"

namespace {

// A region file found in the folder. Its size is what later tells whether the file has changed
// since it was loaded.
struct TListedFile {
    z48PWString path;
    int64_t size = 0;
    // Stays 0 for a file that doesn't open as valid, so that it is sorted behind all readable
    // ones.
    uint32_t mapVersion = 0;
};

z48std::vector<TListedFile> ListFiles(z48PWTextRef folder) {
    z48std::vector<TListedFile> listed;
    z48PDirList files(folder);
    for (files.Scan(u"*.cmap", false, true); files.GetName(); files.Next()) {
        listed.push_back({z48PWString(files.GetName()), files.GetSize()});
    }
    return listed;
}

// An old region that came first would cost the phone the tiles that it has fetched for a newer one.
void PutNewestFirst(z48std::vector<TListedFile>& files) {
    for (TListedFile& file : files) {
        CRegionFile region;
        if (region.Open(file.path) == CRegionFile::EForm::Valid) file.mapVersion = region.GetDescriptor().mapVersion;
    }
    // Stable, so that files of the same map version keep the order in which the folder listed
    // them.
    std::ranges::stable_sort(files, std::ranges::greater(), &TListedFile::mapVersion);
}

// Takes the object and its reference count in one block from the allocator of z48std instead of
// the global heap.
template <class T>
std::shared_ptr<T> MakeShared() {
    return std::allocate_shared<T>(z48std::allocator<T>());
}

z48PAString ToLog(z48PWTextRef path) {
    return z48PAString(path);
}

// Whoever copies maps to a new phone looks whether they are there yet.
bool IsBeingCopied(z48PWTextRef path) {
    constexpr int64_t kNanosecondsPerMicrosecond = 1000, kPause = 600'000'000;
    const int64_t lastChange = z48PFileStamp::Of(path).time / kNanosecondsPerMicrosecond;
    // 600,000,000 microseconds are ten minutes. The absolute value also covers a stamp slightly
    // ahead of the phone's clock, as a file from another device may have.
    return std::abs(z48PClock::Wall() - lastChange) < kPause;
}

// "Region 2026" gets another name and keeps its year.
void ReplaceName(z48PWString& name, z48PWTextRef text) {
    // In "Region 2026" the first '2' is at 7, so the tail is taken from 6, " 2026", with its
    // blank. Without a '2', or with one at the very start, the new text stands alone. As the year
    // survives, the name can be replaced again at the next change of language.
    const int32_t year = name.FindChar(u'2');
    z48PWString renamed(text);
    if (year > 0) renamed.Append(name.View().substr(static_cast<size_t>(year) - 1));
    name = std::move(renamed);
}

}  // namespace

// Works in two passes: first it drops regions whose files have gone or changed and strikes the
// unchanged ones off the file list, then it loads what remains on that list. The slow work on
// files that are new happens outside the scene's lock.
void CInstalledMapsList::ReloadRegionList_Offbrd(bool& newMaps) {
    z48std::vector<TListedFile> files = ListFiles(m_folder);
    {
        z48PMutexLock lock(m_owner.GetSceneLock());
        // On another card the same file may lie that no engine has used yet.
        const auto isPrepared = [&](const TRegion& region) {
            // An unknown map gives -1 and then null, which counts as not prepared.
            const TMapEntry* const map = GetEntry(FindMap(region.GetMapId(), region.GetMapVersion()));
            return map && map->isPresent;
        };
        const auto isGone = [&](const std::shared_ptr<TRegion>& region) {
            const auto file = std::find_if(files.begin(), files.end(), [&](const TListedFile& listed) {
                return listed.size == region->fileSize && listed.path.CompareNoCase(region->file->GetPath()) == 0;
            });
            if (file != files.end()) {
                // The region is dropped but its file stays listed, so the second pass loads it
                // again and PrepareMapOf gets its chance to write the map's file.
                if (!isPrepared(*region)) return true;
                // Struck off, or the second pass would install the same region twice.
                files.erase(file);
                return false;
            }
            // A folder that can't be read looks empty, too.
            const int64_t size = z48PFileUtils::GetFileSize(region->file->GetPath());
            // With a size, the file exists: the same size keeps the region, another one drops it
            // so that it is loaded anew. Without a size, only a file that is positively missing
            // counts as gone; a mere read error keeps the region.
            return size >= 0 ? size != region->fileSize : z48PFileUtils::IsMissing(region->file->GetPath());
        };
        m_regions.erase(std::remove_if(m_regions.begin(), m_regions.end(), isGone), m_regions.end());
        // The index holds positions in m_regions, which the removal has shifted. It must be right
        // again before the lock is released.
        RebuildCountryRegionIndex();
    }
    PutNewestFirst(files);
    for (const TListedFile& file : files) {
        if (LoadRegionData_Offbrd(file.path, file.size, newMaps)) {
            // A successful load has just appended its region, so it is the last one. This holds
            // only because sorting by name waits until the loop is done.
            m_owner.UpdateMapServicesView(m_regions.back()->box);
        } else {
            Z48_RAISE(excInvalidValue, 0);
            Z48_LOG(Error, "Fail loading region: %s", ToLog(file.path).c_str());
        }
    }
    z48PMutexLock lock(m_owner.GetSceneLock());
    NameRegions();
    RebuildCountryRegionIndex();
}

// Takes in one file step by step and gives up at the first that fails. The region is appended
// last, under the lock, so other threads never see one that is half loaded.
bool CInstalledMapsList::LoadRegionData_Offbrd(z48PWTextRef path, int64_t size, bool& newMaps) {
    const std::shared_ptr<TRegion> region = MakeShared<TRegion>();
    region->file = MakeShared<CRegionFile>();
    region->fileSize = size;
    if (!CheckRegionForm(*region->file, region->file->Open(path)) || !region->Load()) return false;

    // Has to come before PrepareMapOf, which deletes all other versions of the map. With a region
    // of version 12 installed, a file of version 11 ends here and is deleted.
    if (IsOutdated(*region->file)) {
        Z48_LOG(Error, "Unsupported cmap version %s", ToLog(path).c_str());
        RemoveUselessFile(*region->file);
        return false;
    }
    // Must be asked before PrepareMapOf and AddMapOf: they mark this version as present, after
    // which the two would be equal.
    const bool isOther = GetMapVersion(region->GetMapId(), true) != region->GetMapVersion();
    if (!PrepareMapOf(*region) || !AddMapOf(*region, newMaps)) return false;
    // The server has to tell what goes with this map. Its list brings the engine here again, so that a region for
    // which the card has no room would keep it offline for ever.
    if (isOther && m_owner.GetTilesFolder().GetOnlineMode().IsConnectionAllowed()) m_owner.GoOffline();
    region->file->Close();
    z48PMutexLock lock(m_owner.GetSceneLock());
    m_regions.push_back(region);
    return true;
}

// Newer tiles that have come from the server don't count: they can be fetched again. The region may be all that its
// user has, on a card that was in another phone.
bool CInstalledMapsList::IsOutdated(const CRegionFile& region) const {
    // Only a strictly newer version counts, so several regions of one map version can be installed
    // side by side.
    return std::ranges::any_of(m_regions, [&](const std::shared_ptr<TRegion>& installed) {
        return installed->GetMapId() == region.GetDescriptor().mapId &&
               installed->GetMapVersion() > region.GetDescriptor().mapVersion;
    });
}

bool CInstalledMapsList::IsDamaged(z48PWTextRef path) const {
    z48PMutexLock lock(m_owner.GetSceneLock());  // searches find damage, too
    return std::any_of(m_regions.begin(), m_regions.end(), [&](const std::shared_ptr<TRegion>& region) {
        return region->file->IsDamaged() && region->file->GetPath() == path;
    });
}

// Lets only valid files pass. Of the other forms, just a damaged one costs the user the file; the
// rest are refused and stay on the card.
bool CInstalledMapsList::CheckRegionForm(CRegionFile& file, CRegionFile::EForm form) {
    using enum CRegionFile::EForm;
    const z48PAString path = ToLog(file.GetPath());
    switch (form) {
        case Valid:
            return true;
        case Damaged:
            // The file stays and is not installed, so the next reload finds it in the folder and
            // tries it again.
            if (IsBeingCopied(file.GetPath())) break;
            Z48_LOG(Error, "Corrupted cmap %s. Delete it ! File pos: %d, valid size: %d", path.c_str(),
                    static_cast<int32_t>(TContentHeader::kSize), static_cast<int32_t>(file.GetHeader().GetEnd()));
            RemoveUselessFile(file);
            break;
        case OtherFormat:
            // Another version of the engine reads it, and the user may get that one again.
            Z48_LOG(Error, "Unsupported cmap version %s", path.c_str());
            break;
        case BadCheck:
            Z48_LOG(Error, "CRC failed for %s", path.c_str());
            break;
        case Unreadable:
        case NotForUs:
            break;
    }
    return false;
}

void CInstalledMapsList::RemoveUselessFile(CRegionFile& file) {
    // Closed first, so that the list's own handle doesn't stand in the way of the deletion.
    file.Close();
    z48PFileUtils::DeleteFile(file.GetPath());
    m_owner.RefreshInstalledItems();
}

// Makes sure that the region's map can be opened. What there is of other versions goes.
bool CInstalledMapsList::PrepareMapOf(TRegion& region) {
    const uint32_t mapId = region.GetMapId(), version = region.GetMapVersion();
    CTempTilesFolder& folder = m_owner.GetTilesFolder();
    // A size of 0 or more means that the file for exactly this map version exists.
    const bool isPrepared = z48PFileUtils::GetFileSize(folder.GetFilePath(mapId, version, u"map")) >= 0;
    // The second case: tiles of version 14 are present but no region of them, and a region of
    // version 12 arrives. IsOutdated lets it through, and here version 14 has to make way.
    if (!isPrepared || GetMapVersion(mapId, true) > version) {
        // One that is damaged must not cost the user all others of its map.
        if (!TTilesDiskCache::HasRegionLevel0_Data(*region.file)) return false;
        // Must run before SaveRegionLevel0_Data below, since the cached files are deleted by map
        // id alone, without regard to the version to be kept.
        DeleteOffboardMapCache(mapId, version);
        const auto isOld = [&](const TMapEntry& map) { return map.id == mapId && map.version != version; };
        const auto old = std::remove_if(m_maps.begin(), m_maps.end(), isOld);
        if (old != m_maps.end()) {
            m_maps.erase(old, m_maps.end());
            // The current map is kept by id only, and the entry it was chosen from may just have
            // been removed.
            if (m_currentMap == mapId) m_currentMap = -1;
        }
        if (!TTilesDiskCache::SaveRegionLevel0_Data(folder, *region.file)) return false;
    }
    // Covers a map that the list already has, for instance from the server. If there is none yet,
    // AddMapOf creates it as present.
    if (const int32_t map = FindMap(mapId, version); map >= 0) m_maps[static_cast<size_t>(map)].isPresent = true;
    return true;
}

// Finds or creates the list's entry for the region's map, then copies the region's country values
// into it. PrepareMapOf must have succeeded before, because a new entry is marked present at once.
bool CInstalledMapsList::AddMapOf(const TRegion& region, bool& newMaps) {
    int32_t index = FindMap(region.GetMapId(), region.GetMapVersion());
    if (index < 0) {
        // Read from the region's file, which LoadRegionData_Offbrd therefore closes only after
        // this call.
        const z48std::vector<uint8_t> bytes = region.file->ReadBlock(CRegionFile::EBlock::MapInfo);
        CZ48MapInfo info;
        if (!info.FillOffboardInfo(z48PByteCursor(bytes))) {
            Z48_RAISE(excFileRead, 0);
            return false;
        }
        TMapEntry& map = m_maps.emplace_back();
        map.name = std::move(info.name);
        map.id = region.GetMapId();
        map.version = region.GetMapVersion();
        map.kind = info.kind;
        for (const uint8_t country : info.countries) map.countries.push_back({country, 0});
        map.isPresent = true;
        newMaps = true;
        index = GetCount() - 1;
    }
    // Only countries that the map already lists get a value. With map countries 73 and 82 and a
    // record of value 3 for 82, 82 becomes 3 and 73 keeps what it had; a record for 14 is ignored.
    for (const TCountryRecord& record : region.countries) {
        for (auto& [country, value] : m_maps[static_cast<size_t>(index)].countries) {
            if (country == record.country) value = record.value;
        }
    }
    return true;
}

void CInstalledMapsList::DeleteOffboardMapCache(uint32_t mapId, int64_t keptVersion) {
    // The map is closed before its files are deleted, so that nothing open still uses them.
    m_owner.CloseMap(mapId);
    Z48_LOG(Info, "Delete old version data for map %d", static_cast<int32_t>(mapId));
    TTilesDiskCache::DeleteMapCacheFiles(m_owner.GetTilesFolder(), mapId);
    {
        z48PMutexLock lock(m_owner.GetSceneLock());
        std::erase_if(m_regions, [&](const std::shared_ptr<TRegion>& region) {
            // With kAnyVersion, -1, no region's version matches and all regions of the map go.
            if (region->GetMapId() != mapId || region->GetMapVersion() == keptVersion) return false;
            region->file->Close();
            z48PFileUtils::DeleteFile(region->file->GetPath());
            return true;
        });
        RebuildCountryRegionIndex();
    }
    m_owner.RefreshInstalledItems();
}

bool CInstalledMapsList::DeleteRegion(int32_t index) {
    // Commands may hold positions in the list or the bare pointers that GetRegionAtPosition
    // returns. Neither survives the removal.
    Z48_ASSERT_AS(m_owner.DrainCommands(), "m_pSceneMgr->GetEngine()->GetJSRServer()->WaitUntilIsFinished()");
    uint32_t mapId = 0;
    {
        z48PMutexLock lock(m_owner.GetSceneLock());
        if (index < 0 || static_cast<size_t>(index) >= m_regions.size()) return false;
        // Noted now, because the region is gone when the map id is needed below.
        mapId = m_regions[static_cast<size_t>(index)]->GetMapId();
        CRegionFile& file = *m_regions[static_cast<size_t>(index)]->file;
        file.Close();
        // If the file can't be deleted, the region stays listed. Otherwise the next reload would
        // find the file and bring the region back.
        if (!z48PFileUtils::DeleteFile(file.GetPath())) return false;
        m_regions.erase(m_regions.begin() + index);
        RebuildCountryRegionIndex();
    }
    // Whoever drives or searches there has no roads any more. Views open it again, for what the server has.
    if (!HasRegionOf(mapId)) m_owner.CloseMap(mapId);
    // False here concerns only the reopening; the region and its file are already gone.
    return Z48_LOG_UNLESS(m_owner.ReopenServerMaps(), "Error updating 2nd level tiles cache");
}

bool CInstalledMapsList::UpdateStrings() {
    // Renaming sorts the regions anew, so any position that a running command has kept would mean
    // another region.
    Z48_ASSERT_AS(m_owner.DrainCommands(), "m_pSceneMgr->GetEngine()->GetJSRServer()->WaitUntilIsFinished()");
    {
        z48PMutexLock lock(m_owner.GetSceneLock());
        NameRegions();
        RebuildCountryRegionIndex();
    }
    return Z48_LOG_UNLESS(m_owner.ReopenServerMaps(), "Error updating 2nd level tiles cache");
}

// Takes the regions off the list but leaves their files, so a later reload installs them again.
void CInstalledMapsList::ForgetRegions(uint32_t mapId) {
    z48PMutexLock lock(m_owner.GetSceneLock());
    const auto isOfMap = [&](const std::shared_ptr<TRegion>& region) { return region->GetMapId() == mapId; };
    m_regions.erase(std::remove_if(m_regions.begin(), m_regions.end(), isOfMap), m_regions.end());
    RebuildCountryRegionIndex();
}

// The caller must hold the scene's lock and rebuild the country index afterwards, because sorting
// changes the positions.
void CInstalledMapsList::NameRegions() {
    for (const std::shared_ptr<TRegion>& region : m_regions) {
        const int32_t id = GetObjectTypeStringId(region->GetTypeCode());
        const char16_t* const text = id >= 0 ? m_owner.FindString(id) : nullptr;
        // Without a text for its type, the region keeps the name it has.
        if (text) ReplaceName(region->name, text);
    }
    std::stable_sort(
        m_regions.begin(), m_regions.end(),
        [](const std::shared_ptr<TRegion>& a, const std::shared_ptr<TRegion>& b) { return a->name < b->name; });
}

// Builds one entry per country. Where several regions have the same country, the first stays
// unless a later record replaces it. Every change to the content or order of m_regions needs a new
// call, under the same lock.
void CInstalledMapsList::RebuildCountryRegionIndex() {
    m_countryRegions.clear();
    for (size_t i = 0; i < m_regions.size(); ++i) {
        for (const TCountryRecord& record : m_regions[i]->countries) {
            const TCountryRegion region{static_cast<uint32_t>(i), record};
            const auto known = std::find_if(m_countryRegions.begin(), m_countryRegions.end(),
                                            [&](const auto& any) { return any.record.country == record.country; });
            if (known == m_countryRegions.end()) {
                m_countryRegions.push_back(region);
            } else if (record.Replaces(known->record)) {
                *known = region;
            }
        }
    }
}

const TRegion* CInstalledMapsList::GetRegionAtPosition(const vec2i& position) const {
    // Where boxes overlap, the first region by name wins.
    const auto region = std::find_if(m_regions.begin(), m_regions.end(),
                                     [&](const std::shared_ptr<TRegion>& any) { return any->Contains(position); });
    return region == m_regions.end() ? nullptr : region->get();
}

const TRegion* CInstalledMapsList::FindNearestRegion(const vec2i& position) const {
    const auto rank = [&](const std::shared_ptr<TRegion>& region) {
        // False sorts before true, so any box holding the position beats all others, and distance
        // decides only among equals. A region that holds it with its centre 80,000 m away ranks
        // (false, 80000), ahead of (true, 5000).
        return std::pair(!region->box.Contains(position), GetApproxDistanceM(region->box.GetCenter(), position));
    };
    const auto best = std::min_element(m_regions.begin(), m_regions.end(),
                                       [&](const auto& a, const auto& b) { return rank(a) < rank(b); });
    return best == m_regions.end() ? nullptr : best->get();
}

bool CInstalledMapsList::HasRegionOf(uint32_t mapId, std::optional<uint8_t> country) const {
    return std::any_of(m_regions.begin(), m_regions.end(), [&](const std::shared_ptr<TRegion>& region) {
        // A record with value 0 names the country but doesn't count as covering it.
        const auto covers = [&](const TCountryRecord& any) { return any.country == country && any.value != 0; };
        return region->GetMapId() == mapId &&
               (!country || std::any_of(region->countries.begin(), region->countries.end(), covers));
    });
}

int32_t CInstalledMapsList::FindRegionByTypeCode(int32_t typeCode) const {
    const auto region = std::find_if(m_regions.begin(), m_regions.end(), [&](const std::shared_ptr<TRegion>& any) {
        return any->GetTypeCode() == typeCode;
    });
    return region == m_regions.end() ? -1 : static_cast<int32_t>(region - m_regions.begin());
}

void CInstalledMapsList::CloseRegionFiles(uint32_t mapId) {
    // The regions stay listed; the lock keeps the files from being closed under a search on
    // another thread.
    z48PMutexLock lock(m_owner.GetSceneLock());
    for (const std::shared_ptr<TRegion>& region : m_regions) {
        if (region->GetMapId() == mapId) region->file->Close();
    }
}

void CInstalledMapsList::GetInstalledMapVersions(z48PAStringBase& text) const {
    z48std::map<uint32_t, std::pair<uint16_t, uint16_t>> versions;
    for (const std::shared_ptr<TRegion>& region : m_regions) {
        const TContentHeader& header = region->file->GetHeader();
        auto& highest = versions[region->GetMapId()];
        // Pairs compare by major first, then minor. A new entry starts at 0, 0; of 3.9 and 4.1 the
        // latter remains.
        highest = std::max(highest, std::pair(header.major, header.minor));
    }
    for (const auto& [mapId, version] : versions) {
        z48PAString entry;
        // Minor comes before major: map 7 at 4.1 gives "7:1:4,". Entries are appended to the
        // caller's text by ascending map id, each with its comma.
        entry.Format("%u:%d:%d,", mapId, version.second, version.first);
        text.Append(entry);
    }
}

bool CInstalledMapsList::LoadKeyedRecords(z48std::vector<TKeyedRecord>& records, uint32_t mapId) const {
    z48PMutexLock lock(m_owner.GetSceneLock());
    // Collected apart, so that the caller's records stay untouched when a region can't be read.
    z48std::vector<TKeyedRecord> read;
    for (size_t i = 0; i < m_regions.size(); ++i) {
        if (m_regions[i]->GetMapId() != mapId) continue;
        const uint32_t begin = m_regions[i]->file->GetDescriptor().keyedRecords;
        const z48std::vector<uint8_t> countBytes = m_regions[i]->file->ReadBytes(begin, sizeof(uint32_t));
        // The count is followed by records of 16 bytes each, so 100 records take 1,600 bytes from
        // begin + 4. Computed in 64 bits, since a count of 300,000,000 would already overflow 32.
        const uint64_t size = uint64_t{z48PByteCursor(countBytes).Read<uint32_t>()} * 4 * sizeof(uint32_t);
        const z48std::vector<uint8_t> bytes =
            m_regions[i]->file->ReadBytes(int64_t{begin} + static_cast<int64_t>(sizeof(uint32_t)), size);
        // One incomplete region fails the whole call. A map without regions, however, succeeds
        // with no records.
        if (countBytes.size() != sizeof(uint32_t) || bytes.size() != size) return false;
        for (z48PByteCursor from(bytes); !from.AtEnd();) {
            TKeyedRecord& record = read.emplace_back();
            record.key = from.Read<uint32_t>();
            for (uint32_t& value : record.values) value = from.Read<uint32_t>();
            // A position in m_regions, valid only until the list changes.
            record.region = static_cast<uint32_t>(i);
        }
    }
    std::stable_sort(read.begin(), read.end());
    records = std::move(read);
    return true;
}

// The result is a position in m_countryRegions, not in m_regions; the entry's region field leads
// on to the latter.
int32_t CInstalledMapsList::FindCountryRegion(uint8_t country) const {
    const auto region = std::find_if(m_countryRegions.begin(), m_countryRegions.end(), [&](const TCountryRegion& any) {
        return any.record.country == country && any.record.value != 0;
    });
    return region == m_countryRegions.end() ? -1 : static_cast<int32_t>(region - m_countryRegions.begin());
}

uint16_t CInstalledMapsList::GetCountryMask() const {
    // United Kingdom, Netherlands, Germany, France, Italy, Spain, Austria, Switzerland, Belgium, Sweden, Denmark,
    // Norway, United States, Finland, Czech Republic, Australia
    static constexpr uint8_t kCountries[] = {226, 152, 82, 73, 106, 198, 14, 207, 21, 206, 57, 162, 227, 72, 56, 13};
    uint16_t mask = 0;
    for (const std::shared_ptr<TRegion>& region : m_regions) {
        for (const TRegion::TZone& zone : region->zones) {
            const auto* bit = std::find(std::begin(kCountries), std::end(kCountries), zone.country);
            // The bit is the country's place in the table, so the order there must not change.
            // Germany, 82, is at 2 and gives 4; with France, 73, at 3 the mask is 12. Countries
            // outside the table set nothing.
            if (bit != std::end(kCountries)) mask = static_cast<uint16_t>(mask | 1u << (bit - kCountries));
        }
    }
    return mask;
}
