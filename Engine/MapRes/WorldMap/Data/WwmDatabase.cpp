/*
 * Opens a world map database inside a stream and reads nodes, areas and textures square by square.
 * Open must succeed first, as it sets the header and size that the rest relies on. ReadBlock has
 * LoadBlocks list the squares with data once for a kind and level, then reads the bytes of one
 * into the shared m_block. CWwmRecords decodes nodes and areas from there for a visitor; textures
 * go out as raw bytes. Reads stay within the size noted at opening, and a stream that fails to
 * deliver is reported through Refuse.
 */
#include "Engine/MapRes/WorldMap/Data/WwmDatabase.h"

#include <algorithm>
#include <bit>
#include <iterator>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Retry.h"

namespace {

// Matched exactly: a number between two of these is refused, too.
constexpr uint32_t kVersions[] = {230004, 230007, 230008, 230009, 240001, 240002, 250001};

constexpr char kNoMemoryForTables[] = " All purpose buffer memory allocation error in ReadSquareBase!";
constexpr char kNoMemoryForAreas[] = " All purpose buffer memory allocation error in ReadAreaData!";
constexpr char kNoMemoryForNodes[] = " All purpose buffer memory allocation error in ReadNodeData!";

// The most that a node takes.
constexpr size_t kNodeSize = 1 + 3 * 4 + 4;

// Both the size of a chunk in m_pieces and the limit up to which Read goes through them.
constexpr uint32_t kPieceSize = 4096;

}  // namespace

bool CWwmDatabase::IsVersionSupported(uint32_t version) {
    return std::find(std::begin(kVersions), std::end(kVersions), version) != std::end(kVersions);
}

// The texts stand in the order of the values of EWwmError, so a new error needs its text at the
// same place. A negative code becomes a large unsigned one and gets the fallback.
const char* CWwmDatabase::GetErrorText(EWwmError error) {
    static constexpr const char* kTexts[] = {
        "None",
        "WWM database already open",
        "Could not open the file for read",
        "Could not access version information in database file",
        "World wide map database version not supported",
        "Unknown error",
        "Could not load  square base table",
        "Could not load nodes square main table",
        "Could not load nodes data",
        "Could not load country borders square base table",
        "Could not load country borders square main table",
        "Could not load country borders data",
        "Could not load lands square base table",
        "Could not load lands square main table",
        "Could not load lands data",
        "Could not load waters square base table",
        "Could not load waters square main table",
        "Could not load waters data",
        "Could not load map string",
    };
    const auto code = static_cast<uint32_t>(error);
    return code < std::size(kTexts) ? kTexts[code] : "Unknown error";
}

// The error is the first one of the kind plus the step: Lands is 12 and Blocks is 2, which gives
// 14, "Could not load lands data". Names of waters report as waters, textures as lands. It returns
// false so that callers can return it directly.
bool CWwmDatabase::Fail(EWwmKind kind, EStep step, uint32_t square, uint32_t level) {
    // By the kind.
    static constexpr EWwmError kErrors[] = {EWwmError::Nodes,  EWwmError::Borders, EWwmError::Lands,
                                            EWwmError::Waters, EWwmError::Waters,  EWwmError::Lands};
    const auto index = static_cast<uint32_t>(kind);
    const auto error = static_cast<EWwmError>(static_cast<int32_t>(kErrors[index]) + step);
    Z48_LOG(Error, "%s (kind %u, square %u, level %u)", GetErrorText(error), index, square, level);
    return false;
}

// ---- Opening

EWwmError CWwmDatabase::Open(std::unique_ptr<z48PStream> stream, int64_t start) {
    m_stream = std::move(stream);
    const int64_t size = m_stream->GetSize();
    if (start < 0 || start > size) return EWwmError::NoVersion;
    // Positions elsewhere in the class count from here. Both members must be set before the first
    // Read, which checks against m_size and adds m_start.
    m_start = start;
    m_size = static_cast<uint64_t>(size - start);

    uint8_t version[4], header[sizeof m_header];
    if (!Read(0, version)) return EWwmError::NoVersion;
    // Tested before the header is read, because the bytes are taken over as a TWwmHeader without
    // conversion, which holds just for the versions listed.
    if (!IsVersionSupported(z48LoadUnaligned<uint32_t>(version))) return EWwmError::WrongVersion;
    if (!Read(sizeof version, header)) return EWwmError::NoHeader;
    m_header = z48LoadUnaligned<TWwmHeader>(header);
    return CheckGrid() ? EWwmError::None : EWwmError::NoHeader;
}

// Guarantees what the arithmetic on squares needs: a width that fits int32_t, no side of zero to
// divide by, and at least one square in a row. It also changes the header, so it has to run before
// any square is asked for.
bool CWwmDatabase::CheckGrid() {
    const int64_t width = int64_t{m_header.maxX} - m_header.minX;
    if (width <= 0 || width > INT32_MAX || m_header.squareSize[0] == 0) return false;
    for (uint32_t& side : m_header.squareSize) {
        if (side == 0) side = static_cast<uint32_t>(width);  // a level that the database does not have
        const int64_t perRow = width / side;
        // Half as many rows as columns: a width of 3600 with a side of 100 gives 36 in a row and
        // 648 in all. The number must not pass kWwmNoSquare. A missing level has one in a row and
        // passes.
        if (perRow == 0 || perRow * perRow / 2 > kWwmNoSquare) return false;
    }
    return true;
}

// Call it after Open, which would overwrite the change, and before squares of level 0 are read,
// since tables that are already loaded stay. Nodes have no levels and are left alone, as are
// textures.
void CWwmDatabase::UseSecondLevelAsLowest() {
    const auto lower = [](auto& levels) { levels[0] = levels[1]; };
    lower(m_header.squareCount);
    lower(m_header.squareSize);
    lower(m_header.unknown);
    lower(m_header.maxPoints);
    for (TWwmTables* tables : {&m_header.lands, &m_header.borders, &m_header.waters, &m_header.waterNames}) {
        lower(tables->blocks);
        lower(tables->sizes);
        lower(tables->presence);
    }
}

// ---- Squares

uint32_t CWwmDatabase::GetSquaresPerRow(uint32_t level) const {
    return static_cast<uint32_t>(m_header.maxX - m_header.minX) / m_header.squareSize[level];
}

// Squares are numbered row by row. With 36 in a row and a side of 100, square 75 is column 3 of
// row 2, so its corner lies 300 and 200 from the minimum.
vec2i CWwmDatabase::GetSquareCorner(uint32_t square, uint32_t level) const {
    const uint32_t perRow = GetSquaresPerRow(level), side = m_header.squareSize[level];
    return vec2i(m_header.minX, m_header.minY) +
           vec2i(static_cast<int32_t>(square % perRow * side), static_cast<int32_t>(square / perRow * side));
}

TWwmSquare CWwmDatabase::GetSquare(uint32_t square, uint32_t level) const {
    return {GetSquareCorner(square, level), static_cast<int32_t>(m_header.squareSize[level]),
            m_header.maxPoints[level]};
}

// Nodes have a single set of tables, so the level makes no difference for them.
CWwmDatabase::TTables CWwmDatabase::GetTables(EWwmKind kind, uint32_t level) const {
    const auto of = [level](const TWwmTables& tables) {
        return TTables{tables.blocks[level], tables.sizes[level], tables.presence[level]};
    };
    switch (kind) {
        case EWwmKind::Nodes:
            return {m_header.nodes, m_header.nodeSizes, m_header.nodePresence};
        case EWwmKind::Borders:
            return of(m_header.borders);
        case EWwmKind::Lands:
            return of(m_header.lands);
        case EWwmKind::Waters:
            return of(m_header.waters);
        case EWwmKind::WaterNames:
            return of(m_header.waterNames);
        case EWwmKind::Textures:
            break;
    }
    // This is a copy, so the header keeps its own count. LoadBlocks limits the number of squares
    // by sizes.count, which is why it has to be filled in.
    TTables textures = of(m_header.textures);
    textures.sizes.count = textures.blocks.count;  // their table of sizes does not tell it
    return textures;
}

// The file stores no positions: a bit for each square tells whether it has data, and the sizes of
// those that do follow each other. Adding up the sizes gives the positions. A failed call leaves
// isLoaded false, so the next one tries again.
bool CWwmDatabase::LoadBlocks(EWwmKind kind, uint32_t level) {
    TBlocks& blocks = m_blocks[static_cast<uint32_t>(kind)][level];
    if (blocks.isLoaded) return true;
    const TTables tables = GetTables(kind, level);

    z48std::vector<uint8_t> presence, sizes;
    // The cap keeps a damaged size from asking for more bits than there can be squares.
    const uint64_t presenceSize = std::min(tables.presence.size, kWwmNoSquare / 8 + 1);
    if (!ReadTable(tables.presence.offset, presenceSize, presence, kNoMemoryForTables)) {
        return Fail(kind, Presence, 0, level);
    }
    uint32_t count = 0;
    for (const uint8_t bits : presence) count += static_cast<uint32_t>(std::popcount(bits));
    // A square beyond the last size has no data.
    count = std::min(count, tables.sizes.count);

    if (count > 0) {
        // How long the table is shows when it is read; a size takes four bytes at most.
        const uint64_t remaining = m_size - std::min<uint64_t>(m_size, tables.sizes.offset);
        // The first byte tells the packing, hence the 1: three squares take 13 bytes at most. Near
        // the end of the database fewer may remain, and asking for more would make ReadTable fail.
        const uint64_t most = std::min<uint64_t>(remaining, 1 + 4 * uint64_t{count});
        if (!ReadTable(tables.sizes.offset, most, sizes, kNoMemoryForTables)) return Fail(kind, Sizes, 0, level);
    }
    z48PByteCursor from(sizes);
    const uint32_t packing = count > 0 ? from.Read<uint8_t>() : 0;
    if (!Z48_ASSERT_AS(packing <= 2, "false")) return Fail(kind, Sizes, 0, level);

    // An earlier call that failed may have left entries behind.
    blocks.list.clear();
    blocks.list.reserve(count);
    uint64_t position = tables.blocks.offset;
    // Ends within the presence bits, as count is no more than the number of bits set. Bits count
    // from the lowest: a byte of 5 with sizes 30 and 20 and blocks from 1000 gives square 0 at
    // 1000 and square 2 at 1030.
    for (uint32_t square = 0; blocks.list.size() < count; ++square) {
        if (!(presence[square / 8] >> square % 8 & 1)) continue;
        const uint32_t size = DecodePackedUInt(from, packing);
        blocks.list.push_back({square, size, position});
        position += size;
    }
    // Checked once after the loop: if the sizes ran out, the list holds wrong entries and must not
    // be marked as loaded.
    if (!from.Ok()) return Fail(kind, Sizes, 0, level);
    blocks.isLoaded = true;
    return true;
}

// True with no bytes means that the square has no data or the level does not exist; false means
// damage or a failed read. The bytes lie in m_block and last until the next block is read, so a
// visitor must not ask for another square.
bool CWwmDatabase::ReadBlock(EWwmKind kind, uint32_t square, uint32_t level, std::span<const uint8_t>& bytes) {
    bytes = {};
    if (level >= kWwmLevels) return true;
    if (!LoadBlocks(kind, level)) return false;
    const auto& list = m_blocks[static_cast<uint32_t>(kind)][level].list;
    // The binary search works because LoadBlocks adds the squares in rising order.
    const auto block = std::lower_bound(list.begin(), list.end(), square,
                                        [](const TBlock& b, uint32_t wanted) { return b.square < wanted; });
    if (block == list.end() || block->square != square) return true;
    const char* const noMemory = kind == EWwmKind::Nodes ? kNoMemoryForNodes : kNoMemoryForAreas;
    // A square whose presence bit is set must have bytes, so a size of zero counts as damage.
    if (block->size == 0 || !ReadTable(block->position, block->size, m_block, noMemory)) {
        return Fail(kind, Blocks, square, level);
    }
    bytes = m_block;
    return true;
}

bool CWwmDatabase::ReadAreas(EWwmKind kind, uint32_t square, uint32_t level, const TAreaVisitor& visit) {
    std::span<const uint8_t> bytes;
    if (!ReadBlock(kind, square, level, bytes)) return false;
    if (bytes.empty()) return true;

    const bool isBorder = kind == EWwmKind::Borders;
    // The records do not tell which fields they have; it follows from the kind, the flags of the
    // header and SetBordersHaveKey. A wrong choice here would shift all that is decoded after it.
    const CWwmRecords::TFields fields = {
        .key = isBorder ? m_bordersHaveKey : kind == EWwmKind::Lands,
        .triangles = m_header.flags & TWwmHeader::HasTriangles && kind != EWwmKind::WaterNames,
    };
    const TWwmSquare place = GetSquare(square, level);
    CZ48WWmInfo::TAreaRecord area;
    // Records stand one after another without a count, so the end of the block ends the loop. One
    // record is reused, and a visitor has to copy what it keeps.
    for (z48PByteCursor from(bytes); !from.AtEnd();) {
        if (!(isBorder ? m_records.DecodeBorder(from, place, fields, area)
                       : m_records.DecodeArea(from, place, fields, area))) {
            return Fail(kind, Blocks, square, level);
        }
        visit(area);
    }
    return true;
}

bool CWwmDatabase::ReadNodes(uint32_t square, const TNodeVisitor& visit) {
    std::span<const uint8_t> bytes;
    if (!ReadBlock(EWwmKind::Nodes, square, 0, bytes)) return false;
    // Nodes are decoded relative to the corner of their square, which exists at level 0 alone.
    const vec2i corner = GetSquareCorner(square, 0);
    CZ48WWmInfo::TNodeRecord node;
    for (z48PByteCursor from(bytes); !from.AtEnd();) {
        if (!CWwmRecords::DecodeNode(from, corner, node)) return Fail(EWwmKind::Nodes, Blocks, square, 0);
        visit(node);
    }
    return true;
}

// Finds the square around the offset first, since the node can't be placed without its corner.
// With blocks at 1000 and 1030, offset 35 means position 1035 and so the second block.
bool CWwmDatabase::ReadNode(uint32_t offset, CZ48WWmInfo::TNodeRecord& node) {
    if (!LoadBlocks(EWwmKind::Nodes, 0)) return false;
    const uint64_t position = uint64_t{m_header.nodes.offset} + offset;
    const auto& list = m_blocks[static_cast<uint32_t>(EWwmKind::Nodes)][0].list;
    const auto next = std::upper_bound(list.begin(), list.end(), position,
                                       [](uint64_t wanted, const TBlock& block) { return wanted < block.position; });
    // The first block begins where the offsets count from, so this happens just when no square has
    // nodes.
    if (next == list.begin()) return Fail(EWwmKind::Nodes, Blocks, 0, 0);
    const TBlock& block = *std::prev(next);
    const uint64_t end = block.position + block.size;

    uint8_t buffer[kNodeSize];
    // Limited to the block, so that a damaged node is not completed with bytes of the next square.
    // If the block ends at 1050, position 1035 leaves 15 bytes instead of 17; a position past the
    // end leaves none.
    const std::span<uint8_t> room(buffer, position < end ? std::min<uint64_t>(kNodeSize, end - position) : 0);
    z48PByteCursor from(ReadUpTo(position, room));
    return CWwmRecords::DecodeNode(from, GetSquareCorner(block.square, 0), node) ||
           Fail(EWwmKind::Nodes, Blocks, block.square, 0);
}

// The image lies in m_block, so ReadAreas and ReadNodes can end its life as well.
bool CWwmDatabase::ReadTexture(uint32_t square, uint32_t level, std::span<const uint8_t>& image) {
    return ReadBlock(EWwmKind::Textures, square, level, image);
}

// ---- Bytes

bool CWwmDatabase::Read(uint64_t position, std::span<uint8_t> to) {
    // The position is compared first, as the subtraction would wrap around otherwise. Bytes beyond
    // the end fail without Refuse, because another try could not bring them.
    if (position > m_size || to.size() > m_size - position) return false;
    if (to.size() <= kPieceSize) return ReadUpTo(position, to).size() == to.size();
    // Large reads go straight to the stream and leave the chunks to the small ones.
    const bool isThere = m_stream->Seek(m_start + static_cast<int64_t>(position), z48PStream::Begin);
    const uint32_t read = isThere ? m_stream->Read(to.data(), static_cast<uint32_t>(to.size())) : 0;
    return read == to.size() || Refuse();
}

std::span<const uint8_t> CWwmDatabase::ReadUpTo(uint64_t position, std::span<uint8_t> to) {
    if (position >= m_size) return {};
    const auto count = static_cast<uint32_t>(std::min<uint64_t>(to.size(), m_size - position));
    // Opened at the first small read. After a failure the count of chunks is still zero, so a
    // later read tries again.
    if (m_pieces.GetChunkCount() == 0 && !OpenPieces()) return Refuse(), std::span<uint8_t>();
    m_pieces.Seek(m_start + static_cast<int64_t>(position));
    const uint32_t read = m_pieces.Read(to.data(), count);
    // The count was already cut at the end of the database, so a shortfall comes from the stream.
    // What did arrive is still returned.
    if (read < count) Refuse();
    return to.first(read);
}

// Not before the file tells its size: the card may be away.
bool CWwmDatabase::OpenPieces() {
    constexpr uint32_t kPieces = 16;
    constexpr float kLoad = 0.7f;
    // A stream that now tells less than at opening is refused before chunks are set up on it.
    return m_stream->GetSize() >= m_start + static_cast<int64_t>(m_size) &&
           m_pieces.Open(m_stream.get(), kPieces, true, kPieceSize, kLoad);
}

// Unlike bytes beyond the end, these may come another time.
bool CWwmDatabase::Refuse() {
    z48PRetry::NoteRefusal();
    Z48_RAISE(excFileRead, 0);
    return false;
}

bool CWwmDatabase::ReadTable(uint64_t position, uint64_t size, z48std::vector<uint8_t>& table, const char* noMemory) {
    // Tested before memory is taken, so a damaged size cannot ask for more than the whole
    // database.
    if (size > 0 && (position > m_size || size > m_size - position)) return false;
    if (!z48std::TryResize(table, size)) {
        Z48_LOG(Error, "%s", noMemory);
        Z48_RAISE(excMemory, 0);
        return false;
    }
    return Read(position, table);
}
