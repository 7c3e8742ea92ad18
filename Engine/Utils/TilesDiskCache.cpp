/*
 * Finds, adds and drops the tiles of one map, in a file for each zone and in region files, and
 * hands them out as stretches of open files. A request goes from the zone's entry in m_zones to
 * one of a few lent TZoneFile objects, whose table is filled from the region files first and then
 * from the zone's own file. A write runs from PrepareTileWrite through the parts given to
 * AddTileData, while the cache of zone files asks back for the stream and the final table entry.
 * m_newTile marks the unfinished write, which lending and retrying take into account. SetMapLoader
 * has to give the layout before Open.
 */
#include "Engine/Utils/TilesDiskCache.h"

#include <algorithm>
#include <span>

#include "Engine/QTMap/Data/TileHeader.h"
#include "Engine/Utils/CachedFileStream.h"
#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/LostSectors.h"

// A zone whose tiles can be found at once.
struct TZoneFile {
    struct TTile {
        // All 31 bits of region set: the tile lies in the zone's own file. Other values are
        // indices into m_regions.
        static constexpr uint32_t kOwnFile = 0x7FFFFFFF;

        // In a zone's own file no tile can begin at 0, because the table lies there.
        uint32_t offset = 0;  // 0: not there
        uint32_t region : 31 = kOwnFile;
        uint32_t isChecked : 1 = 0;  // it has been found there
    };

    z48PBinFile stream;
    // The stream may be longer than this while a new tile is being written. 0 means that no own
    // file with a table is open, which OpenZone and GetTileDataInfo rely on.
    int64_t size = 0;  // with all complete tiles
    TTileId key;
    // The entry whose open member points back here. LendFile sets both pointers and CloseZone
    // clears both, so neither outlives the other.
    TZoneInfo* zone = nullptr;
    uint64_t lastUse = 0;
    z48std::vector<TTile> tiles;
    z48PRetry retry;  // of region files that could not tell their tiles
};

namespace {

constexpr uint32_t kZones = 5300;  // that have come from the server; those of region files are counted on top
constexpr float kZonesPerSlot = 0.7f;
constexpr size_t kOpenZones = 6;
constexpr uint32_t kKeptLevels = 2;  // the overview of a map

enum class EFound : uint8_t { Yes, No, Unreadable };

// Whether the tile begins there, and is whole.
EFound FindTile(const TFilePart& part, TTileId tile, CCachedFileStream* chunks) {
    uint8_t bytes[TTileHeader::kEmptySize];
    // Also catches a table entry at or behind the end of the file, as one left by a tile that was
    // cut off again.
    if (part.end - part.begin < static_cast<int64_t>(sizeof bytes)) return EFound::No;
    if (ReadFilePart(part, 0, bytes, chunks) != sizeof bytes) return EFound::Unreadable;
    z48PByteCursor from(bytes, sizeof bytes);
    const int64_t size = from.Read<uint32_t>();
    const uint32_t place = from.Read<uint32_t>();
    const TTileId found(place, place >> 16, from.Read<uint8_t>());
    // The size in the header must cover at least the header and end within the file. With 500
    // bytes left in the part, a tile that claims 600 is not whole.
    const bool isWhole = size >= static_cast<int64_t>(sizeof bytes) && size <= part.end - part.begin;
    return isWhole && found == tile ? EFound::Yes : EFound::No;
}

// No file is known to have the tile, which may lie in one that has told nothing yet.
TFilePart MissTile(const z48PRetry& untold) {
    if (untold.IsPending()) z48PRetry::NoteRefusal();
    return {};
}

}  // namespace

TTilesDiskCache::TTilesDiskCache(CTempTilesFolder& folder) : m_folder(folder), m_zones(folder, *this) {
    // TZoneInfo::open keeps addresses of these objects. They are made once here, and a list
    // doesn't move its elements.
    for (size_t i = 0; i < kOpenZones; ++i) m_files.emplace_back();
}

TTilesDiskCache::~TTilesDiskCache() {
    // First of all, so that the folder no longer asks about files while they are being closed. The
    // unfinished tile goes before m_zones closes, since its entry is looked up there.
    m_folder.UnregisterOwner(*this);
    DropNewTile();
    m_zones.Close(true);
}

bool TTilesDiskCache::SetMapLoader(ITileStoreOwner* owner, const TZoneLayout& layout) {
    // Comes before the new owner and layout are set: an unfinished tile is dropped with the old
    // layout, and the old owner is told of the changed bytes.
    CloseZoneFiles();
    m_owner = owner;
    m_layout = layout;
    return std::all_of(m_files.begin(), m_files.end(),
                       [&](TZoneFile& file) { return z48std::TryResize(file.tiles, layout.GetMaxTilesPerZone()); });
}

bool TTilesDiskCache::Open(uint32_t mapId, uint32_t version, TRegions regions) {
    m_mapId = mapId;
    m_version = version;
    m_regions = std::move(regions);
    m_renewals.clear();
    bool isOpen = false;
    // Two results are kept apart: the map counts as open even when some region files could not be
    // read, but the retry is then still pending, and RetryRegions takes it up later.
    m_retry.Try([&] { return (isOpen = TakeUpFiles()) && m_unreadRegions.empty(); }, z48PRetry::kSecond);
    return isOpen;
}

bool TTilesDiskCache::TakeUpFiles() {
    DropNewTile();
    // Loaded before the entries are made, because the table is sized by their number. A zone that
    // lies in three region files is counted three times though it takes one entry, so the room is
    // rather too large than too small.
    const z48std::vector<TRegionZone> zones = LoadRegionZones();
    m_zones.Close(false);
    if (!m_zones.Init(static_cast<uint32_t>(kZones + zones.size()), kZonesPerSlot)) return false;
    m_zones.Open(m_mapId);
    if (!std::ranges::all_of(zones, [&](const TRegionZone& zone) { return AddRegionZone(zone); })) return false;
    m_folder.RegisterOwner(*this);
    Z48_LOG(Info, "Map %d online cache memory size: %d", static_cast<int32_t>(m_mapId),
            static_cast<int32_t>(GetMemorySize()));
    return true;
}

void TTilesDiskCache::RetryRegions() {
    // Taking up the files drops an unfinished tile and makes all entries anew, so this waits until
    // no tile is being written.
    if (!m_retry.IsPending() || !m_retry.IsDue() || m_newTile.begin >= 0) return;
    z48std::vector<CRegionFile::TZone> zones;
    const auto isReadable = [&](uint32_t region) { return m_regions[region]->ReadZones(zones); };
    const auto takeUp = [&] {
        // With no unread regions noted, it was the whole take-up that failed, and it is simply
        // repeated. Otherwise the entries are rebuilt only if at least one of the unread files
        // answers now; rebuilding for nothing would close all zones.
        const bool isBetter = m_unreadRegions.empty() || std::ranges::any_of(m_unreadRegions, isReadable);
        return isBetter && TakeUpFiles() && m_unreadRegions.empty();
    };
    m_retry.Try(takeUp, z48PRetry::kSecond);
}

z48std::vector<TTilesDiskCache::TRegionZone> TTilesDiskCache::LoadRegionZones() {
    m_unreadRegions.clear();
    z48std::vector<TRegionZone> all;
    z48std::vector<CRegionFile::TZone> zones;
    for (uint32_t i = 0; i < m_regions.size(); ++i) {
        CRegionFile* region = m_regions[i].get();
        if (!region || region->GetDescriptor().mapId != m_mapId || region->GetDescriptor().mapVersion != m_version)
            continue;
        const bool isRead = region->ReadZones(zones);
        region->Close();  // until a tile is wanted: a map may have many regions
        if (!isRead) {
            Z48_LOG(Error, "Error loading zones of %s", z48PAString(z48PWTextRef(region->GetPath())).c_str());
            // The index in m_regions, as in the slots below, so the list must not be reordered
            // while entries exist.
            m_unreadRegions.push_back(i);
            continue;
        }
        for (const CRegionFile::TZone& zone : zones) all.push_back({zone.key, {i, zone.table}});
    }
    return all;
}

bool TTilesDiskCache::AddRegionZone(const TRegionZone& zone) {
    // A damaged entry hides its own tiles only.
    if (!m_layout.GetTileId(TTileId::FromWord(zone.key), 0).IsValid()) {
        Z48_LOG(Error, "Region %u has no zone %u", zone.slot.region, zone.key);
        return true;
    }
    TNode* node = nullptr;
    m_zones.GetEntry(zone.key, node);
    if (!node) {
        Z48_LOG(Error, "Offboard tiles cache full !");
        return false;
    }
    // Further region files are left out for this zone, which is no failure. False is returned only
    // when there is no entry left, and that ends the whole take-up.
    if (node->data.regions.size() < TZoneInfo::kMostRegions) {
        node->data.regions.push_back(zone.slot);
    } else if (TTileId::FromWord(zone.key).GetLevel() != 0) {  // those reach over many regions
        Z48_LOG(Error, "Not free region slot in zone info");
    }
    return true;
}

void TTilesDiskCache::AttachCaches(CCachedFileStream* tiles, CCachedFileStream* tables) {
    m_tileChunks = tiles;
    m_tableChunks = tables;
}

size_t TTilesDiskCache::GetMemorySize() const {
    return m_zones.GetTable().GetCount() * sizeof(TNode) + m_zones.GetTable().GetSlotCount() * sizeof(void*) +
           m_files.size() * (sizeof(TZoneFile) + m_layout.GetMaxTilesPerZone() * sizeof(TZoneFile::TTile));
}

bool TTilesDiskCache::Fail(const TPlace& place, EZoneError error) {
    Z48_LOG(Error, "Error loading zone %d tile %d ( Err : %d )", static_cast<int32_t>(place.zone.GetWord()),
            static_cast<int32_t>(place.index), error);
    const auto raise = [&](z48PException::PTypes type) { z48PRaise(type, error, __LINE__, Z48_SOURCE); };
    switch (error) {
        case kNoMemory:
            raise(z48PException::excMemory);
            break;
        case kRegionTable:
        case kReadTable:
            raise(z48PException::excFileRead);
            break;
        case kOpenFile:
            raise(z48PException::excFileOpen);
            break;
        case kWriteTable:
            raise(z48PException::excFileWrite);
            break;
    }
    // False in every case, so that callers can log, raise and return in one expression.
    return false;
}

// Opening zones.

TZoneFile* TTilesDiskCache::OpenZone(const TPlace& place, TZoneInfo& zone, bool create) {
    // Keeps the index within the table of tiles, which GetTileDataInfo uses without another check.
    if (place.index >= m_layout.GetTileCount(place.zone) || m_layout.GetMaxTilesPerZone() == 0) return nullptr;
    // Also when memory runs out: half a table would hide the other tiles for as long as the zone is open.
    bool isLoaded = false;
    const z48PScopeExit closeUnlessLoaded([&] {
        if (!isLoaded) CloseZone(zone);
    });
    const bool isIncomplete = zone.open && zone.open->retry.IsPending();
    // A table that lacks the tiles of an unreadable region file is thrown away once its retry is
    // due, and LoadZone below builds it again from all sources. Not during a write, which needs
    // the open stream.
    if (isIncomplete && zone.open->retry.IsDue() && !IsBeingWritten(place.zone)) CloseZone(zone);
    if (!zone.open) {
        LendFile(place.zone, zone);
        isLoaded = LoadZone(place, zone, *zone.open, create);
    } else {
        // The zone was opened for reading, with tiles of region files alone or with an empty file.
        // Only the own file is added now; the entries that are there stay.
        const bool needsTable = create && zone.open->size == 0;
        isLoaded = !needsTable || OpenZoneFile(place, zone, *zone.open, true);
    }
    if (!isLoaded) return nullptr;
    // Counts up from 1, so an open zone always ranks behind a closed one, whose lastUse is 0.
    zone.open->lastUse = ++m_uses;
    return zone.open;
}

// The one used longest ago, but none to which a tile is being written.
void TTilesDiskCache::LendFile(TTileId key, TZoneInfo& zone) {
    const auto rank = [&](const TZoneFile& file) { return std::pair(IsBeingWritten(file.key), file.lastUse); };
    // Pairs compare the flag first. With ranks (false, 0), (false, 7) and (true, 3) the closed
    // file is taken, then the one with 7, and the one being written last. As one tile is written
    // at a time and there are several files, its turn never comes.
    TZoneFile& file = *std::min_element(m_files.begin(), m_files.end(),
                                        [&](const TZoneFile& a, const TZoneFile& b) { return rank(a) < rank(b); });
    if (file.zone) CloseZone(*file.zone);
    file.key = key;
    file.zone = &zone;
    zone.open = &file;
}

void TTilesDiskCache::CloseZone(TZoneInfo& zone) {
    if (!zone.open) return;
    // Only the lent object is given back. hasFile, number and regions stay in the entry, so the
    // zone can be opened again and chunks read from its file remain valid.
    TZoneFile& file = *std::exchange(zone.open, nullptr);
    file.stream.Close();
    file.size = 0;
    file.key = {};
    file.lastUse = 0;
    file.zone = nullptr;
}

void TTilesDiskCache::CloseZoneFiles() {
    // Has to come first, since the unfinished tile can be cut off only while the stream is open.
    DropNewTile();
    for (TZoneFile& file : m_files) {
        if (file.zone) CloseZone(*file.zone);
    }
}

bool TTilesDiskCache::LoadZone(const TPlace& place, TZoneInfo& zone, TZoneFile& file, bool create) {
    if (!z48std::TryResize(file.tiles, m_layout.GetMaxTilesPerZone())) return Fail(place, kNoMemory);
    // The object may still hold the table of the zone that had it before.
    std::fill(file.tiles.begin(), file.tiles.end(), TZoneFile::TTile());
    const bool isComplete = TakeRegionTiles(place, zone, file);
    if (!create && !zone.hasFile) return true;
    // Region files come first, so with all tiles from them the own file would add nothing, and
    // opening it is saved. A renewal changes that, as the own copy then goes before that of the
    // region.
    if (!create && isComplete && !HasRenewals(place.zone)) return true;
    return OpenZoneFile(place, zone, file, create);
}

bool TTilesDiskCache::TakeRegionTiles(const TPlace& place, const TZoneInfo& zone, TZoneFile& file) {
    const uint32_t count = m_layout.GetTileCount(place.zone);
    const std::span tiles(file.tiles.data(), count);
    z48std::vector<uint32_t> offsets;
    bool isComplete = false;
    const auto read = [&] {
        bool isRead = true;
        for (const TZoneInfo::TRegionSlot& slot : zone.regions) {
            if (!m_regions[slot.region]->ReadZone(slot.table, offsets, count, m_tableChunks)) {
                // The error makes read return false, which leaves the retry pending, unless the
                // other region files turn out to have every tile.
                isRead = Fail(place, kRegionTable);  // the others may have the tile
                continue;
            }
            for (uint32_t i = 0; i < count; ++i) {
                // Entries of 0 don't overwrite. If one region file tells 100, 0, 300 and the next
                // 0, 250, 0, the table becomes 100, 250, 300 with the region of each, and the
                // remaining files are not asked.
                if (offsets[i] != 0) tiles[i] = {offsets[i], slot.region, 0};
            }
            isComplete = std::ranges::all_of(tiles, [](const TZoneFile::TTile& tile) { return tile.offset != 0; });
            if (isComplete) return true;
        }
        return isRead;
    };
    file.retry.Try(read, z48PRetry::kSecond);
    return isComplete;
}

bool TTilesDiskCache::OpenZoneFile(const TPlace& place, TZoneInfo& zone, TZoneFile& file, bool create) {
    const z48PWString path = m_zones.GetFileName(place.zone.GetWord());
    const auto open = [&](z48PBinFile::EMode mode) { return file.stream.Open(path, mode, z48PBinFile::kUnbuffered); };
    // An existing file is opened without being created anew, which would lose its tiles.
    const bool isNew = create && z48PFileUtils::GetFileSize(path) < 0;
    // A card that has had errors can often still be read.
    if (!open(isNew ? z48PBinFile::CreateReadWrite : z48PBinFile::ReadWrite) &&
        (create || !open(z48PBinFile::ReadOnly))) {
        return Fail(place, kOpenFile);
    }
    zone.hasFile = true;
    file.size = file.stream.GetSize();
    if (file.size >= m_layout.GetTableSize()) {
        if (ReadTileTable(place, file)) return true;
        file.stream.Close();
        // The file is tried once more, but only after z48PClearLostSectors has succeeded.
        return z48PClearLostSectors(path) && OpenZoneFile(place, zone, file, create);
    }
    zone.number = TFilePart::NewNumber();  // what was read of an older file is of no use
    if (file.size > 0) {
        // The table was never finished, so there are no tiles.
        Fail(place, kReadTable);
        // The bytes of the unfinished table leave the folder's count here; CreateTileTable counts
        // the full table again.
        if (!file.stream.SetSize(0)) return false;
        m_folder.AddUsedBytes(-file.size);
        file.size = 0;
    }
    // For reading, an empty file is no error: size stays 0 and the tiles of the region files
    // remain usable.
    return !create || CreateTileTable(file) || Fail(place, kWriteTable);
}

bool TTilesDiskCache::CreateTileTable(TZoneFile& file) {
    const uint32_t size = m_layout.GetTableSize();
    const auto write = [&] { return file.stream.SetSize(0) && file.stream.Extend(size); };
    if (!write()) {
        // The folder may ask this cache which files can go. This zone's own file is not among
        // them, because CanDeleteFile refuses while its stream is open.
        m_folder.MakeRoom(true);
        if (!write()) {
            // No partial table stays behind, and nothing has been added to the used bytes yet.
            file.stream.SetSize(0);
            return false;
        }
    }
    file.size = size;
    m_folder.AddUsedBytes(size);
    return true;
}

bool TTilesDiskCache::ReadTileTable(const TPlace& place, TZoneFile& file) {
    z48std::vector<uint32_t> offsets(m_layout.GetTileCount(place.zone));
    const auto size = static_cast<uint32_t>(offsets.size() * sizeof(uint32_t));
    if (!file.stream.SeekToBegin() || file.stream.Read(offsets.data(), size) != size) return Fail(place, kReadTable);
    const bool hasRenewals = HasRenewals(place.zone);
    for (uint32_t i = 0; i < offsets.size(); ++i) {
        const bool isRenewed = hasRenewals && offsets[i] != 0 && FindRenewal({place.zone, i});
        // Own tiles fill the gaps that the region files left. Only a tile with a renewal replaces
        // an entry that is there, and only if the own file has a copy. The new entry is unchecked,
        // so its header is read before it is used.
        if (file.tiles[i].offset == 0 || isRenewed) file.tiles[i] = {offsets[i]};
    }
    return true;
}

// Reading.

TFilePart TTilesDiskCache::GetTileDataInfo(const TPlace& place) {
    // Must precede the lookup: it may make all entries anew, and a node found earlier would be
    // gone.
    RetryRegions();
    TNode* node = m_zones.Lookup(place.zone.GetWord());
    if (!node || (!node->data.hasFile && node->data.regions.empty())) return MissTile(m_retry);
    TZoneInfo& zone = node->data;
    TZoneFile* file = OpenZone(place, zone, false);
    if (!file) return {};
    TZoneFile::TTile& tile = file->tiles[place.index];
    if (tile.offset == 0) return MissTile(file->retry);

    const bool isOwn = tile.region == TZoneFile::TTile::kOwnFile;
    // The end is file->size and not the length of the stream, so that nothing of an unfinished
    // tile can be read.
    TFilePart part = isOwn ? TFilePart{&file->stream, zone.number, 0, file->size} : GetRegionFileInfo(tile.region);
    part.begin = tile.offset;
    part.isOfRegion = !isOwn;
    // The header is read once for as long as the zone stays open; after that the table entry is
    // enough.
    if (!part || tile.isChecked) return part;
    switch (FindTile(part, m_layout.GetTileId(place.zone, place.index), isOwn ? nullptr : m_tileChunks)) {
        case EFound::Yes:
            tile.isChecked = 1;
            return part;
        case EFound::No:
            // Before the entry is cleared, since it tells which region file is damaged.
            NoteDamage(*file, place.index);
            tile = {};
            // It may have been fetched again before.
            if (isOwn || !zone.hasFile) break;
            // The cleared entry is now a gap that the own table can fill. The second pass then
            // finds an own tile or none, and an own tile that is damaged as well ends at the break
            // above.
            if (file->size > 0 ? ReadTileTable(place, *file) : OpenZoneFile(place, zone, *file, false))
                return GetTileDataInfo(place);
            CloseZone(zone);
            break;
        case EFound::Unreadable:
            // The card may come back.
            CloseZone(zone);
            break;
    }
    return {};
}

void TTilesDiskCache::NoteDamage(const TZoneFile& file, uint32_t tile) {
    Z48_LOG(Error, "Tile %u is damaged", m_layout.GetTileId(file.key, tile).GetWord());
    const uint32_t region = file.tiles[tile].region;
    if (region != TZoneFile::TTile::kOwnFile) m_regions[region]->SetDamaged();
}

// Renewing.

TTilesDiskCache::ERenewal* TTilesDiskCache::FindRenewal(const TPlace& place) {
    const auto renewal = m_renewals.find(m_layout.GetTileId(place.zone, place.index));
    return renewal == m_renewals.end() ? nullptr : &renewal->second;
}

bool TTilesDiskCache::HasRenewals(TTileId zone) const {
    return std::ranges::any_of(m_renewals,
                               [&](const auto& renewal) { return m_layout.GetZone(renewal.first).zone == zone; });
}

bool TTilesDiskCache::IsTileWanted(const TPlace& place) {
    const ERenewal* const renewal = FindRenewal(place);
    // A tile that could not be decoded still lies in the store, so being cached is not enough to
    // refuse its replacement.
    return (renewal && *renewal == ERenewal::Awaited) || !IsTileCached(place);
}

bool TTilesDiskCache::RenewTile(const TPlace& place) {
    const TFilePart stored = GetTileDataInfo(place);
    TNode* const node = stored ? m_zones.Lookup(place.zone.GetWord()) : nullptr;
    if (!node) return true;  // it is gone
    // A tile goes from HasCopy to Awaited, and CommitChunk sets Done. For example, a bad tile of a
    // region file with a copy in the own file: the first call switches to the copy and returns
    // false, the second finds the copy bad too and returns true, and after a new one has been
    // stored the third returns false.
    const auto [renewal, isNew] =
        m_renewals.try_emplace(m_layout.GetTileId(place.zone, place.index), ERenewal::HasCopy);
    if (isNew) {
        NoteDamage(*node->data.open, place.index);
        // The server may have sent it before the region file came, or in an earlier run.
        const bool mayHaveCopy = stored.isOfRegion && node->data.hasFile && !IsBeingWritten(place.zone);
        // The renewal has just been entered, so when the zone is opened again, ReadTileTable
        // prefers the own copy.
        if (mayHaveCopy) CloseZone(node->data);
        if (mayHaveCopy && !GetTileDataInfo(place).isOfRegion) {
            if (m_owner) m_owner->UnloadTile(renewal->first);
            return false;
        }
    }
    if (renewal->second == ERenewal::HasCopy) renewal->second = ERenewal::Awaited;
    return renewal->second == ERenewal::Awaited;
}

TFilePart TTilesDiskCache::GetRegionFileInfo(uint32_t region) {
    if (region < m_regions.size() && m_regions[region]) return m_regions[region]->GetPart();
    Z48_LOG(Error,
            "GetCmapsExtendedSectionsInfo() - region index invalid: map_id(%d), zone(%d), tile_idx(%d), reg_idx(%d)",
            static_cast<int32_t>(m_zones.GetMapId()), 0, 0, static_cast<int32_t>(region));
    return {};
}

// Writing.

bool TTilesDiskCache::PrepareTileWrite(const TPlace& place) {
    DropNewTile();
    if (!place.zone.IsValid()) return false;
    const int64_t begin = m_zones.GetWritePosition(place.zone.GetWord(), place.index);
    // The table has 32 bits for an offset, so a tile that would begin beyond 4 GB can't be
    // entered.
    if (begin < 0 || begin > UINT32_MAX) return false;
    m_newTile = {place, begin, 0};
    return true;
}

bool TTilesDiskCache::AddTileData(const TPlace& place, std::span<const uint8_t> data, bool last, bool updateOnly) {
    if (!Z48_ASSERT_AS(m_newTile.begin >= 0 && m_newTile.place == place, "m_nNewDataPosition != -1")) return false;
    if (!m_zones.ChunkCacheAdd(place.zone.GetWord(), place.index, data, last, updateOnly)) {
        DropNewTile();
        return false;
    }
    m_newTile.size += static_cast<int64_t>(data.size());
    if (!last) return true;
    // Not earlier, because CommitChunk takes the place and offset from it. The tile is complete
    // now and must not be cut off by DropNewTile.
    m_newTile = {};
    m_folder.MakeRoom(false);
    return true;
}

// What was written of the new tile gives its room back.
void TTilesDiskCache::DropNewTile() {
    if (m_newTile.begin < 0) return;
    // Cleared at once, so that a second call does nothing.
    const TNewTile tile = std::exchange(m_newTile, {});
    const TNode* node = m_zones.Lookup(tile.place.zone.GetWord());
    TZoneFile* file = node ? node->data.open : nullptr;
    if (!file || !file->stream.IsOpen()) return;
    const int64_t end = file->stream.GetSize();
    // If the tile began at 5000 and the stream ends at 7000, the file is cut to 5000 and the owner
    // hears that 5000 to 7000 changed, as the next tile will be written there.
    if (end <= tile.begin || !file->stream.SetSize(tile.begin)) return;
    file->size = tile.begin;
    m_folder.AddUsedBytes(-tile.size);
    if (m_owner) m_owner->OnFileChanged(node->data.number, tile.begin, end);
}

z48PStream* TTilesDiskCache::GetChunkStream(uint32_t key, TZoneInfo& zone, uint32_t tile) {
    TZoneFile* file = OpenZone({TTileId::FromWord(key), tile}, zone, true);
    return file ? &file->stream : nullptr;
}

bool TTilesDiskCache::CommitChunk(uint32_t tile, TZoneInfo& zone, bool merge) {
    TZoneFile& file = *zone.open;
    // The data are already in the file and the table entry follows. If writing stops in between,
    // the table still tells the old state, and the new bytes are merely unused.
    const int64_t end = file.stream.GetSize();
    if (merge) {
        if (!UpdateTile(zone, file, tile)) return false;
    } else {
        const auto offset = static_cast<uint32_t>(m_newTile.begin);
        // Tile 5 has its entry at byte 20.
        const int64_t entry = int64_t{tile} * static_cast<int64_t>(sizeof offset);
        if (!file.stream.Seek(entry, z48PStream::Begin) || !file.stream.Write(offset)) return false;
        file.tiles[tile] = {offset};
        if (ERenewal* const renewal = FindRenewal(m_newTile.place)) *renewal = ERenewal::Done;
    }
    // Only now may readers reach the new bytes.
    file.size = end;
    return file.stream.Flush();
}

// The new data are the buildings of a tile that is there.
bool TTilesDiskCache::UpdateTile(const TZoneInfo& zone, TZoneFile& file, uint32_t tile) {
    const int64_t offset = file.tiles[tile].offset;
    // Buildings are joined to a tile through its header, which can be rewritten in the own file
    // but not in a region file.
    if (offset == 0 || file.tiles[tile].region != TZoneFile::TTile::kOwnFile) return false;
    std::array<uint8_t, TTileHeader::kSize> stored, added;
    const auto read = [&](int64_t from, std::array<uint8_t, TTileHeader::kSize>& header) {
        return file.stream.Seek(from, z48PStream::Begin) &&
               file.stream.Read(header.data(), TTileHeader::kSize) == TTileHeader::kSize;
    };
    // The header gets the distance to the new data: for a tile at 4096 and buildings at 10000 it
    // is 5904. The buildings stay where they were appended, and only the header is written over.
    if (!read(offset, stored) || !read(m_newTile.begin, added) ||
        !TTileHeader::UpdateTileData(stored, added, static_cast<uint32_t>(m_newTile.begin - offset)) ||
        !file.stream.Seek(offset, z48PStream::Begin) ||
        file.stream.Write(stored.data(), TTileHeader::kSize) != TTileHeader::kSize) {
        return false;
    }
    if (m_owner) m_owner->OnFileChanged(zone.number, offset, offset + static_cast<int64_t>(TTileHeader::kSize));
    return true;
}

// Files that come and go.

void TTilesDiskCache::ReleaseEntry(TZoneInfo& zone) {
    // Before the entry is cleared, or the lent file would keep pointing to a zone that no longer
    // knows it.
    CloseZone(zone);
    zone = {};
}

// Nothing else knows where the region files have the zone.
bool TTilesDiskCache::CanEvictEntry(uint32_t key, const TZoneInfo& zone) {
    return zone.regions.empty() && CanDeleteFile(key, zone);
}

bool TTilesDiskCache::CanDeleteFile(uint32_t key, const TZoneInfo& zone) const {
    const TTileId id = TTileId::FromWord(key);
    if ((zone.open && zone.open->stream.IsOpen()) || id.GetLevel() < kKeptLevels) return false;
    if (!m_owner) return true;
    const uint32_t count = m_layout.GetTileCount(id);
    // One loaded tile is enough to keep the whole file, since a zone can only be deleted as a
    // whole.
    for (uint32_t i = 0; i < count; ++i) {
        if (m_owner->IsTileLoaded(m_layout.GetTileId(id, i))) return false;
    }
    return true;
}

void TTilesDiskCache::OnFileDelete(uint32_t key) {
    if (!m_owner) return;
    const TTileId id = TTileId::FromWord(key);
    const uint32_t count = m_layout.GetTileCount(id);
    for (uint32_t i = 0; i < count; ++i) m_owner->UnloadTile(m_layout.GetTileId(id, i));
}

ITempFileOwner::EAnswer TTilesDiskCache::OnTempFileDelete(z48PWTextRef path) {
    uint32_t key = 0, mapId = 0;
    // The name is not that of a zone's file, so this cache has no objection.
    if (!z48PChunkCache::ParseFileName(path, key, mapId)) return EAnswer::Delete;
    if (mapId != m_zones.GetMapId()) {
        // Nothing is known here about the zones of other maps, so the level alone decides. The
        // coarsest tiles are kept.
        return TTileId::FromWord(key).GetLevel() < kKeptLevels ? EAnswer::Keep : EAnswer::Delete;
    }
    TNode* node = m_zones.Lookup(key);
    if (node && !CanDeleteFile(key, node->data)) return EAnswer::Keep;
    // It can still be open with tiles of region files alone, and is closed so that its table is
    // built again without the deleted file.
    if (node) CloseZone(node->data);
    OnFileDelete(key);
    // Asked before the file is deleted, as the used bytes have to go down by just this much.
    const int64_t size = z48PFileUtils::GetFileSize(path);
    if (size < 0 || !z48PFileUtils::DeleteFile(path)) return EAnswer::Keep;
    m_folder.AddUsedBytes(-size);
    if (node && node->data.regions.empty()) {
        ReleaseEntry(node->data);
        m_zones.Forget(*node);
    } else if (node) {
        // Region files still have tiles of the zone.
        node->data.hasFile = false;
        // A file made later under the same name must not be taken for this one, whose chunks may
        // still be in memory.
        node->data.number = TFilePart::NewNumber();
    }
    return EAnswer::Deleted;
}
