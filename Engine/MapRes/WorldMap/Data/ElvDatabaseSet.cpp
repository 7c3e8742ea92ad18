/*
 * Finds a terrain tile among several database files, each holding a range of columns, and reads it
 * by a shortened key. Open collects the files; GetTile and GetTileHeader both go through ReadTile,
 * which picks the table with FindTable and only then looks up the key. That order matters because
 * tiles far apart can share a key. A missing tile becomes flat ground in GetTile and false in
 * GetTileHeader.
 */
#include "Engine/MapRes/WorldMap/Data/ElvDatabaseSet.h"

#include <algorithm>

#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"

namespace {

constexpr uint32_t GetColumn(uint64_t tile) {
    return tile & 0x1FFFFFFF;
}
constexpr uint32_t GetRow(uint64_t tile) {
    return tile >> 29 & 0x1FFFFFFF;
}
constexpr uint32_t GetLevel(uint64_t tile) {
    return static_cast<uint32_t>(tile >> 58);
}

}  // namespace

uint32_t CElvTable::GetKey(uint64_t tile) {
    // Only the low 14 bits of the column and 13 of the row are kept: column 16389 becomes 5, just
    // as column 5 does. CElvBaseStats takes the key apart by the same layout.
    return (GetColumn(tile) & 0x3FFF) | (GetRow(tile) & 0x1FFF) << 14 | GetLevel(tile) << 27;
}

void CElvTable::SetColumns(uint32_t first, uint32_t last) {
    m_firstColumn = first;
    m_lastColumn = last;
}

bool CElvTable::Covers(uint64_t tile) const {
    const uint32_t level = GetLevel(tile);
    if (level > kDeepestLevel) return false;
    // The tile's first column on the deepest level decides: column 100 of level 11 gives 100 << 2
    // = 400. It takes 64 bits, since 29 bits shifted by up to 13 exceed 32.
    const uint64_t column = uint64_t{GetColumn(tile)} << (kDeepestLevel - level);
    return m_firstColumn <= column && column <= m_lastColumn;
}

bool CElvTable::WriteOwnerHeader(z48PStream& stream) {
    return stream.Write(m_unused) && stream.Write(m_firstColumn) && stream.Write(m_lastColumn);
}

bool CElvTable::ReadOwnerHeader(z48PStream& stream) {
    return stream.Read(m_unused) && stream.Read(m_firstColumn) && stream.Read(m_lastColumn);
}

bool CElvDatabaseSet::Open(z48PWTextRef basePath, size_t cacheSize, bool readOnly) {
    Close();
    z48PWString folder(basePath), pattern(basePath);
    folder.TrimRightChar(u'/');
    pattern.TrimRightChar(u'/');
    z48PFileUtils::GetFolder(folder);
    z48PFileUtils::GetFileName(pattern);
    pattern += u"_*.db";
    if (z48PFileUtils::GetFileSize(folder) < 0) return false;

    z48PDirList list(folder);
    for (list.AddFolder(pattern, true); list.GetName(); list.Next()) {
        // Held on the heap, so that the database and its table stay in place when the vector
        // grows.
        auto file = std::make_unique<TFile>();
        if (!file->database.Open(list.GetName(), readOnly) ||
            !file->table.Open(file->database, u"ELV_TABLE", {.cacheSize = cacheSize})) {
            return false;
        }
        m_files.push_back(std::move(file));
    }
    return true;
}

void CElvDatabaseSet::Close() {
    m_files.clear();
}

CElvTable* CElvDatabaseSet::FindTable(uint64_t id) {
    const auto found =
        std::find_if(m_files.begin(), m_files.end(), [id](const auto& file) { return file->table.Covers(id); });
    return found != m_files.end() ? &(*found)->table : nullptr;
}

bool CElvDatabaseSet::ReadTile(uint64_t id, CElvTile& tile) {
    CElvTable* const table = FindTable(id);
    if (!table) return false;
    const auto found = table->Find(CElvTable::GetKey(id));
    return found && table->ReadRecord(found, tile);
}

void CElvDatabaseSet::GetTile(uint64_t id, CElvTile& tile) {
    // A reused tile may still ask for the header alone, and a failed read may leave it half
    // filled. So this flag and, on failure, the contents are set anew.
    tile.headerOnly = false;
    if (ReadTile(id, tile)) return;
    std::fill(tile.m_ElvData.begin(), tile.m_ElvData.end(), int16_t{0});
    std::fill(tile.m_Errs.begin(), tile.m_Errs.end(), int16_t{0});
    tile.min = tile.max = 0;
    tile.level = 0;
    tile.byColumns = false;
}

bool CElvDatabaseSet::GetTileHeader(uint64_t id, int16_t& max, int16_t& min) {
    CElvTile tile;
    // Makes Unpack stop before the samples, for which this tile has no room, as SetSize was not
    // called.
    tile.headerOnly = true;
    if (!ReadTile(id, tile)) return false;
    max = tile.max;
    min = tile.min;
    return true;
}
