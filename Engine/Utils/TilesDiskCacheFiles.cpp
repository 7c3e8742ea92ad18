// The operations of the tile store that work on files, no matter which maps are open.
#include <algorithm>
#include <iterator>

#include "Engine/MapRes/Data/MapBaseValues.h"
#include "Engine/Utils/TilesDiskCache.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/System.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"

namespace {

// The tile in a dat1 file is padded to whole sectors of this size.
constexpr uint32_t kSector = z48PSystem::GetSectorSize();
// The size word read from a region file may be damaged. This limit of 1,048,576 bytes is checked
// before a buffer of that size is asked for.
constexpr uint32_t kLargestBaseValues = 1 << 20;

// The steps of the extraction, as the log tells which one has failed.
enum EStep : int32_t {
    kDone = 0,
    kReadPackage = 1,
    kCreatePackage = 2,
    kCopyPackage = 3,
    kReadBaseValues = 5,
    kReadZones = 7,
    kReadZone = 8,
    kCreateTiles = 12,
    kReadTile = 14,
    kCopyTile = 15,
};

// Reads the block of base values, which lies at kPackageBlocks behind a word with its length, and
// sets up the layout from the level count alone. Whatever fails, the answer is the same step, and
// the layout must then not be used.
EStep ReadLayout(const TFilePart& region, TZoneLayout& layout) {
    uint32_t size = 0;
    z48std::vector<uint8_t> bytes;
    // The order counts: the length is compared with the limit before the buffer grows, and a block
    // that ends early is refused before anything is parsed.
    if (!region.file->Seek(CRegionFile::kPackageBlocks, z48PStream::Begin) || !region.file->Read(size) ||
        size > kLargestBaseValues || !z48std::TryResize(bytes, size) || region.file->Read(bytes.data(), size) != size) {
        return kReadBaseValues;
    }
    CMapBaseValues values;
    z48PByteCursor from(bytes);
    return values.Read(from) && layout.Init(values.levelCount) ? kDone : kReadBaseValues;
}

// A tile begins with its size, measured from that word itself. The offset is compared with the end
// first, or the subtraction could wrap around. With the end at 1000 and an offset of 900, sizes up
// to 100 pass.
bool ReadTileSize(const TFilePart& region, uint32_t offset, uint32_t& size) {
    return offset < region.end && region.file->Seek(offset, z48PStream::Begin) && region.file->Read(size) &&
           size <= region.end - offset;
}

// A file of tiles with the coarsest one of the zone alone.
EStep SaveTopTile(CTempTilesFolder& folder, const TFilePart& region, uint32_t offset, const TZoneLayout& layout,
                  z48PWTextRef path, uint32_t index) {
    uint32_t size = 0;
    if (!ReadTileSize(region, offset, size)) return kReadTile;
    // The tile follows the table directly, so the size of the table is also the offset that goes
    // into the tile's entry.
    const uint32_t begin = layout.GetTableSize();
    z48PFileReplacement file(path);
    if (!file.IsOpen()) return kCreateTiles;
    z48PBinFile& to = file.GetFile();
    // First room for the table, then the tile, then padding, and at last the way back to the entry
    // at four bytes times the index. If sectors had 512 bytes, a tile of 1300 would leave 276 in
    // its last one and get 236 more. The outer remainder makes that zero, not a whole sector, when
    // the tile fits exactly.
    const bool isWritten = to.Extend(begin) && region.file->CopyTo(to, offset, begin, size) && to.SeekToEnd() &&
                           to.Extend((kSector - size % kSector) % kSector) &&
                           to.Seek(index * int64_t{sizeof begin}, z48PStream::Begin) && to.Write(begin);
    // Taken before the commit but counted only after it, so that a failed file adds nothing to the
    // used bytes. It covers table, tile and padding.
    const int64_t written = to.GetSize();
    if (!isWritten || !file.CommitUnsynced()) return kCopyTile;
    folder.AddUsedBytes(written);
    return kDone;
}

// The step gets the zone, where its coarsest tile lies, and the number of that tile.
template <class F>
EStep ForEachTopTile(CRegionFile& region, const TZoneLayout& layout, F step) {
    z48std::vector<CRegionFile::TZone> zones;
    if (!region.ReadZones(zones)) return kReadZones;
    z48std::vector<uint32_t> tiles;
    for (const CRegionFile::TZone& zone : zones) {
        const TTileId top = TTileId::FromWord(zone.key);
        // Only zones of level 0 are visited; the others are passed over before their tables are
        // read.
        if (top.GetLevel() != 0) continue;
        if (!region.ReadZone(zone.table, tiles, layout.GetTileCount(top))) return kReadZone;
        // The coarsest tile is the last of its zone, and its position is also its index in the
        // table of the new file.
        const auto last = static_cast<uint32_t>(tiles.size() - 1);
        // Both values stand for a tile that is not there. Such a zone is skipped and is no
        // failure.
        if (tiles[last] == 0 || tiles[last] == UINT32_MAX) continue;
        // The first failure ends the walk. What the step has done for earlier zones is not undone.
        const EStep failed = step(zone.key, tiles[last], last);
        if (failed != kDone) return failed;
    }
    return kDone;
}

// Writes one file for each zone visited, named by the map id and the key of the zone. The region's
// part must be valid and the layout read before.
EStep SaveTopTiles(CTempTilesFolder& folder, CRegionFile& region, const TZoneLayout& layout) {
    return ForEachTopTile(region, layout, [&](uint32_t zone, uint32_t offset, uint32_t index) {
        const z48PWString path = folder.GetFilePath(region.GetDescriptor().mapId, zone, u"dat1");
        return SaveTopTile(folder, region.GetPart(), offset, layout, path, index);
    });
}

// What the map is opened with.
EStep SavePackage(CRegionFile& region, z48PWTextRef path) {
    const z48std::vector<uint8_t> package = region.ReadPackage();
    if (package.empty()) return kReadPackage;
    z48PFileReplacement file(path);
    if (!file.IsOpen()) return kCreatePackage;
    const auto size = static_cast<uint32_t>(package.size());
    // A package that was written short is not committed.
    return file.GetFile().Write(package.data(), size) == size && file.Commit() ? kDone : kCopyPackage;
}

// Answers the bytes of the files that were really deleted, so that a file that resists stays in
// the caller's count.
int64_t DeleteFiles(z48PWTextRef folder, std::initializer_list<z48PWTextRef> patterns) {
    int64_t deleted = 0;
    z48PDirList files(folder);
    for (const z48PWTextRef pattern : patterns) files.AddFolder(pattern, false);
    for (files.First(); files.GetName(); files.Next()) {
        if (z48PFileUtils::DeleteFile(files.GetName())) deleted += files.GetSize();
    }
    return deleted;
}

}  // namespace

// A rehearsal of SaveRegionLevel0_Data: it reads the same things but writes nothing, and of each
// tile it checks only the size. A region without any coarsest tile passes, too, if its package can
// be read.
bool TTilesDiskCache::HasRegionLevel0_Data(CRegionFile& region) {
    const TFilePart part = region.GetPart();
    TZoneLayout layout;
    const auto check = [&](uint32_t, uint32_t offset, uint32_t) {
        uint32_t size = 0;
        return ReadTileSize(part, offset, size) ? kDone : kReadTile;
    };
    return part && ReadLayout(part, layout) == kDone && ForEachTopTile(region, layout, check) == kDone &&
           !region.ReadPackage().empty();
}

// The package comes last: where it is, the rest is, too.
bool TTilesDiskCache::SaveRegionLevel0_Data(CTempTilesFolder& folder, CRegionFile& region) {
    const TFilePart part = region.GetPart();
    const CRegionFile::TDescriptor& map = region.GetDescriptor();
    TZoneLayout layout;
    // A region without a valid part is logged as step 1, like a package that can't be read. Each
    // later step runs only while none has failed.
    EStep failed = part ? ReadLayout(part, layout) : kReadPackage;
    if (failed == kDone) failed = SaveTopTiles(folder, region, layout);
    if (failed == kDone) failed = SavePackage(region, folder.GetFilePath(map.mapId, map.mapVersion, u"map"));
    return Z48_LOG_UNLESS(failed == kDone, "Error saving level 0 data: %d", failed);
}

void TTilesDiskCache::DeleteAllCacheFiles(CTempTilesFolder& folder) {
    // Only the dat1 files count as used bytes, so they are deleted by a call of their own whose
    // sum is taken off.
    folder.AddUsedBytes(-DeleteFiles(folder.GetPath(), {u"*.dat1"}));
    DeleteFiles(folder.GetPath(), {u"*.db", u"*.map", u"*.txt"});
}

void TTilesDiskCache::DeleteMapCacheFiles(CTempTilesFolder& folder, uint32_t mapId) {
    z48PWString prefix;
    // The underscore keeps maps apart: the prefix of map 12 is "12_*.", which does not match the
    // files of map 123.
    prefix.Format(u"%u_*.", mapId);
    // These must go before the wider pattern below, which would delete them without taking their
    // bytes off the count.
    folder.AddUsedBytes(-DeleteFiles(folder.GetPath(), {prefix + u"dat1"}));
    DeleteFiles(folder.GetPath(), {prefix + u"*"});
}

// What an import that was killed has left goes, too, but tells nothing about the format of the others. What is noted of
// lost sectors (LostSectors.h) is for this start.
void TTilesDiskCache::PurgeOldCacheFiles(z48PWTextRef folder) {
    z48PDirList files(folder);
    bool isOld = false;
    for (files.AddFolder(u"*.dat*", true); files.GetName(); files.Next()) {
        z48PWString extension(files.GetName());
        z48PFileUtils::GetFileExt(extension);
        // The pattern also finds names with something behind the "dat" part, so the real extension
        // decides. Files of the present format and the notes stay.
        if (extension.CompareNoCase(u"dat1") == 0 || extension == u"unread") continue;
        z48PFileUtils::DeleteFile(files.GetName());
        // Any "dat" extension that gets here is of another format, such as "dat" or "dat2". One of
        // them is enough to make the maps and databases go as well, even if the file itself could
        // not be deleted.
        isOld = isOld || extension.Left(3).CompareNoCase(u"dat") == 0;
    }
    if (isOld) DeleteFiles(folder, {u"*.map", u"*.db", u"MapsListBackup.txt"});
}
