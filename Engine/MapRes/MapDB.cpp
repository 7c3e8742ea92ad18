/*
 * Fetches bytes, sections and strings of the map for whoever asks, from whichever file holds them.
 * A string read goes down through its variants to ReadMapData_Offbrd, which picks a tile or a
 * region, finds the range and lets a cached stream read it. The scene lock guards streams and tile
 * store, while sections and strings land in buffers of the calling thread, where the next read of
 * the same sort overwrites them. Init_Offbrd must have set the layout and the largest section, and
 * AttachCaches the streams, before anything can be read.
 */
#include "Engine/MapRes/MapDB.h"

#include <algorithm>

#include "Engine/Utils/CachedFileStream.h"
#include "Platform/Exception.h"
#include "Platform/Folding.h"
#include "Platform/Log.h"
#include "Platform/Unbuilt.h"

// The base values must be filled before this call, as levels and the section limit come from them.
bool CMapDB::Init_Offbrd(uint32_t mapId, std::span<const uint8_t> strings) {
    m_mapId = mapId;
    Z48_LOG(Info, "Map builder version: %i", m_baseValues.version);
    if (!m_layout.Init(m_baseValues.levelCount)) {
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }
    m_largestSection = m_baseValues.GetLargestSection();
    if (!strings.empty()) {
        m_strings = std::make_unique<CStringReader>();
        // Strings that cannot be loaded do not make the map fail: it goes on without a reader, and
        // each name then comes out empty.
        if (!m_strings || !m_strings->Load(z48PByteCursor(strings))) m_strings.reset();
    }
    // What the threads will need; the other buffers are small.
    Z48_LOG(Info, "The memory used by MapDB is %2d(%.2f MB)", m_largestSection, m_largestSection / 1048576.0);
    return true;
}

void CMapDB::AttachCaches(CCachedFileStream* stream1, CCachedFileStream* stream2, ITileStore* tileStore) {
    z48PMutexLock lock(m_owner.GetSceneLock());
    m_stream1 = stream1;
    // With one stream given, it serves the region tiles as well.
    m_stream2 = stream2 ? stream2 : stream1;
    m_tileStore = tileStore;
}

int32_t CMapDB::ReadMapData_Offbrd(TTileId tile, uint32_t position, std::span<uint8_t> to, TMapDataTypes kind) {
    z48PMutexLock lock(m_owner.GetSceneLock());
    if (!m_tileStore || !m_stream1) return kUnknown;
    // Roads on the level of the composed links are those.
    if (kind == TMapDataTypes::Roads && tile.IsValid() &&
        tile.GetLevel() == m_baseValues.GetLevelOf(TMapDataTypes::ComposedLinks)) {
        kind = TMapDataTypes::ComposedLinks;
    }
    // Decided after the kind may have changed above, so that composed links take the way of their
    // own kind.
    if (kind == TMapDataTypes::Tile || IsTileSection(kind)) return ReadTile(tile, position, to, kind);

    TRegionPart part;
    if (!m_owner.FindRegionPart(kind, tile, part)) return kUnknown;
    // Signed and in 64 bits, so that a position before the part turns negative instead of wrapping
    // to a large offset.
    const int64_t offset = int64_t{position} - part.position;
    if (offset < 0 || offset > part.size) return kUnknown;
    // Reading stops at the end of the part: in one of 1000 bytes, 990 in, a buffer of 30 gets 10.
    // Callers must therefore look at the returned count.
    const auto left = static_cast<size_t>(std::min<uint64_t>(part.size - offset, to.size()));
    return ReadRegionData(part.region, part.begin + offset, to.first(left), kind);
}

// Expects the scene lock to be held and stream and store to be there, as ReadMapData_Offbrd sees
// to. For the kind Tile the position already counts from the tile's beginning; for a section it
// counts through the map and is converted.
int32_t CMapDB::ReadTile(TTileId tile, uint32_t position, std::span<uint8_t> to, TMapDataTypes kind) {
    int64_t offset = position;
    if (kind != TMapDataTypes::Tile) {
        const TTileHeader* header = m_owner.GetTileHeader(tile);
        if (!header) return kUnknown;
        // The caller lets just the kinds of tile sections through, so the pointer is used
        // unchecked.
        const TTileSection& section = *header->GetSection(kind);
        if (!section.IsPresent()) return kNotArrived;
        const int64_t inSection = int64_t{position} - section.position;
        if (inSection < 0 || inSection > section.size) return kUnknown;
        to = to.first(std::min<size_t>(section.size - inSection, to.size()));
        // With a section at position 40000 and offset 2000 in the tile, position 40100 is 100 in
        // and is read at 2100.
        offset = section.offset + inSection;
    }
    const TFilePart file = m_tileStore->GetTileDataInfo(m_layout.GetZone(tile));
    return file ? static_cast<int32_t>(m_stream1->Read(file, offset, to)) : kNotArrived;
}

int32_t CMapDB::ReadRegionData(uint32_t region, int64_t offset, std::span<uint8_t> to, TMapDataTypes kind) {
    // ReadMapData_Offbrd comes here with the same lock held, so the lock must let its own thread
    // in twice.
    z48PMutexLock lock(m_owner.GetSceneLock());
    CCachedFileStream* stream = kind == TMapDataTypes::RegionTiles ? m_stream2 : m_stream1;
    const TFilePart file = stream ? m_tileStore->GetRegionFileInfo(region) : TFilePart();
    return file ? static_cast<int32_t>(stream->Read(file, offset, to)) : kUnknown;
}

std::span<const uint8_t> CMapDB::ReadSection(TTileId tile, const TTileSection& section) {
    // No section may be larger than the limit from the base values; a header that says otherwise
    // gets nothing and no memory.
    if (!section.IsPresent() || section.size > m_largestSection) return {};
    CMemBuffer& buffer = m_threads.Get().section;
    // The buffer grows and is then kept, so most threads stop allocating after a few sections.
    if (buffer.GetSize() < section.size && !buffer.Resize(section.size)) {
        Z48_RAISE(excMemory, 0);
        return {};
    }
    const std::span<uint8_t> bytes(buffer.GetData(), section.size);
    const int32_t read = ReadMapData_Offbrd(tile, section.offset, bytes, TMapDataTypes::Tile);
    // Less than the whole section counts as nothing. The comparison is signed, so that a negative
    // result can't pass for a size.
    return read == static_cast<int64_t>(section.size) ? bytes : std::span<uint8_t>();
}

bool CMapDB::ReadResponseTileId(z48PByteCursor& from, TTileId& tile) {
    // One word holds both coordinates, the second in its upper 16 bits; a byte with the level
    // follows.
    const uint32_t place = from.Read<uint32_t>();
    const uint32_t level = from.Read<uint8_t>();
    if (!from.Ok() || level > m_baseValues.levelCount) return false;
    tile = {place, place >> 16, level};
    // The ancestor on level 0 is tested, so a single pair of limits serves tiles of all levels.
    const TTileId top = tile.GetAncestor(0);
    if (top.GetColumn() >= m_baseValues.topTilesAcross || top.GetRow() >= m_baseValues.topTilesDown) return false;
    z48PMutexLock lock(m_owner.GetSceneLock());
    // True also means that the store is ready to take the tile. After a refusal the tile may
    // already be set, so it must not be used.
    return m_tileStore && m_tileStore->PrepareTileWrite(m_layout.GetZone(tile));
}

bool CMapDB::AddTileData_Offbrd(TTileId tile, std::span<const uint8_t> data, bool bLast, bool bUpdateOnly) {
    z48PMutexLock lock(m_owner.GetSceneLock());
    if (!m_tileStore || !m_tileStore->AddTileData(m_layout.GetZone(tile), data, bLast, bUpdateOnly)) {
        Z48_LOG(Error, "Fail to cache tile %u", tile.GetWord());
        return false;
    }
    // The owner hears of a tile with its last piece and after the store has taken it, never of
    // half a one.
    if (bLast) m_owner.OnTileStored(tile, bUpdateOnly);
    return true;
}

bool CMapDB::IsTileCached(TTileId tile) {
    z48PMutexLock lock(m_owner.GetSceneLock());
    return m_tileStore && m_tileStore->IsTileCached(m_layout.GetZone(tile));
}

void CMapDB::FlushCaches() {
    z48PMutexLock lock(m_owner.GetSceneLock());
    if (m_tileStore) m_tileStore->CloseZoneFiles();
}

void CMapDB::InvalidateFileRange(uint64_t file, int64_t begin, int64_t end) {
    z48PMutexLock lock(m_owner.GetSceneLock());
    for (CCachedFileStream* stream : {m_stream1, m_stream2}) {
        if (stream) stream->DropRange(file, begin, end);
    }
}

TLanguageCode CMapDB::GetWantedLanguage(int32_t language) const {
    // From 2 on, the number is looked up in the map's own list of languages; smaller ones, or a
    // map without strings, mean the user's language.
    return m_strings && language >= 2 ? m_strings->GetLanguages().GetLanguageCode(language) : m_owner.GetUserLanguage();
}

std::span<const TNameVariant> CMapDB::ReadStringVariants(uint32_t position, TTileId tile) {
    if (!m_strings) return {};
    TThread& thread = m_threads.Get();
    const size_t size = m_strings->GetMaxEncodedLength() + 2;
    if (thread.encodedName.GetSize() < size && !thread.encodedName.Resize(size)) return {};
    // An invalid tile is no mistake here: it asks for the strings of locations, which belong to no
    // tile.
    const TMapDataTypes kind = tile.IsValid() ? TMapDataTypes::Strings : TMapDataTypes::LocationStrings;
    const int32_t read = ReadMapData_Offbrd(tile, position, {thread.encodedName.GetData(), size}, kind);
    // Covers error results and an empty read alike.
    if (read < 1) {
        if (tile.IsValid()) Z48_LOG(Error, "Fail read string from (%d) in tile (%u)!", position, tile.GetWord());
        return {};
    }
    if (!m_strings->DecodeString({thread.encodedName.GetData(), static_cast<size_t>(read)}, thread.name)) {
        Z48_LOG(Error, "Failed decompressing string from offset(%i) in tile (%u)!", position, tile.GetWord());
    }
    return thread.name.GetVariants();
}

TNameVariant CMapDB::ReadStringWithVoice(uint32_t position, TTileId tile, int32_t language) {
    const std::span<const TNameVariant> variants = ReadStringVariants(position, tile);
    // Variants exist only when there is a string reader, so m_strings needs no check of its own.
    return variants.empty() ? TNameVariant{0, u"", {}}
                            : m_strings->ChooseLanguage(variants, GetWantedLanguage(language));
}

z48PWTextRef CMapDB::ReadString_Offbrd(uint32_t position, TTileId tile, EMarkedPart markedPart, int32_t language) {
    constexpr char16_t kMarker = 8;
    const z48PWTextRef text = ReadStringWithVoice(position, tile, language).text;
    // A marked part stands at the very front between two marks. With | for the mark, "|Abc|Def"
    // gives "Abc" for Only and "Def" for Drop. Without the first or the second mark the whole text
    // is returned for both. The result points into the thread's buffer and must be copied to
    // outlast the next string read.
    const size_t end = text.IsEmpty() || text.data()[0] != kMarker ? text.View().npos : text.View().find(kMarker, 1);
    if (end == text.View().npos) return text;
    return markedPart == EMarkedPart::Only ? text.View().substr(1, end - 1) : text.View().substr(end + 1);
}

void CMapDB::NormalizeName(z48PWStringBase& name, bool keepPairs) {
    StrOps::Normalize(name, keepPairs);
    name.Trim();
}

uint8_t CMapDB::GetAdminAreaCtry(uint32_t, TTileId) {
    Z48_UNBUILT(0);
}

bool CMapDB::GetAdminAreaNames(uint32_t, TTileId, TAdminNames&, z48PWTextRef, int32_t) {
    Z48_UNBUILT(false);
}

CMapDB::TConLinks CMapDB::GetConLinks(uint8_t scheme) {
    static constexpr TConLinks kSchemes[] = {{2, 2}, {2, 1}, {1, 2}, {1, 1}, {2, 3}, {3, 2}, {2, 0}, {0, 2}};
    // Schemes 0 to 7 are places in the table, so 4 gives {2, 3}. Others are logged and give a
    // default pair.
    if (scheme < std::size(kSchemes)) return kSchemes[scheme];
    Z48_LOG(Error, "Connection scheme is not valid %d", scheme);
    return {};
}
