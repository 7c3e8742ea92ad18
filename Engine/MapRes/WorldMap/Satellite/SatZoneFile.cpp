/*
 * Reads squares from a zone file and appends new ones. Reading goes from the table to the record,
 * and checks offset, id and size against the file before the image is decoded. Writing takes the
 * pieces of one square in order, puts them behind m_end and enters the record in the table after
 * the last piece. Until then m_end stays where it is, so the next square overwrites whatever an
 * unfinished one left.
 */
#include "Engine/MapRes/WorldMap/Satellite/SatZoneFile.h"

#include <algorithm>

#include "Engine/Utils/TempTilesFolder.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/System.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/Image/Offscreen.h"

namespace {

constexpr int64_t kRecordHeader = sizeof(uint64_t) + sizeof(uint32_t);
constexpr int64_t kTableEntry = sizeof(uint32_t);

// The codes of the error record, which the log shows.
enum EReadStep : int32_t { kReadTable = 0, kReadId = 1, kCheckId = 2, kReadSize = 3, kReadImage = 4, kDecode = 6 };

constexpr int64_t ToWholeSectors(int64_t size) {
    // With sectors of 512 bytes, 512 stays as it is and 513 becomes 1024.
    constexpr int64_t kSector = z48PSystem::GetSectorSize();
    return (size + kSector - 1) / kSector * kSector;
}

ESatRead FailReading(EReadStep step) {
    Z48_RAISE(excFileAccess, step);
    return ESatRead::Failed;
}

ESatRead RefuseRecord(EReadStep step) {
    // Damaged condemns the record for good, while Failed leaves it for a later attempt. The two
    // must not be mixed up, or a missing card would cost good squares.
    Z48_RAISE(excInvalidValue, step);
    return ESatRead::Damaged;
}

ESatWrite RefusePiece() {
    Z48_RAISE(excInvalidValue, 0);
    return ESatWrite::Refused;
}

}  // namespace

int64_t CSatZoneFile::GetHeaderSize() const {
    return ToWholeSectors(TSatZoneLayout::GetTileCount(m_zone) * kTableEntry);
}

std::optional<uint32_t> CSatZoneFile::GetTileOffset(uint32_t tile) {
    uint32_t offset = 0;
    if (m_file.Seek(tile * kTableEntry, z48PStream::Begin) && m_file.Read(offset)) return offset;
    const int64_t size = m_file.GetSize();
    // A file shorter than its table, such as a new one, has no squares yet. That is an answer, not
    // a failure to read.
    return m_file.IsOpen() && size >= 0 && size < GetHeaderSize() ? std::optional(0u) : std::nullopt;
}

bool CSatZoneFile::SetTileOffset(uint32_t tile, uint32_t offset) {
    return m_file.Seek(tile * kTableEntry, z48PStream::Begin) && m_file.Write(offset) && m_file.Flush();
}

// ---- Reading

ESatRead CSatZoneFile::ReadSquare(TSatSquareId square, z48POffscreen& image) {
    const std::optional<uint32_t> offset = GetTileOffset(TSatZoneLayout::GetZone(square).tile);
    const int64_t end = m_file.GetSize();
    if (!offset || end < 0) return FailReading(kReadTable);
    if (*offset == 0) return ESatRead::Absent;
    // An offset inside the table can't be a record, and id and size must lie within the file
    // before they are read.
    if (*offset < GetHeaderSize() || *offset + kRecordHeader > end) return RefuseRecord(kReadId);

    uint64_t id = 0;
    uint32_t size = 0;
    if (!m_file.Seek(*offset, z48PStream::Begin) || !m_file.Read(id)) return FailReading(kReadId);
    if (id != square.GetWord()) return RefuseRecord(kCheckId);
    if (!m_file.Read(size)) return FailReading(kReadSize);
    if (*offset + kRecordHeader + size > end) return RefuseRecord(kReadImage);
    return size > 0 ? ReadImage(size, image) : ESatRead::Loaded;
}

ESatRead CSatZoneFile::ReadImage(uint32_t size, z48POffscreen& image) {
    const z48PWorkBuffer buffer(z48PWorkBuffer::Half);
    if (!buffer) return FailReading(kReadImage);
    if (size >= buffer.Bytes().size()) return RefuseRecord(kReadImage);
    if (m_file.Read(buffer.Bytes().data(), size) != size) return FailReading(kReadImage);

    // The cause of a failure is taken from the last error below, so an older one must not be left
    // there.
    z48PSystem::ClearLastError();
    if (image.LoadJpegFromBuffer(buffer.Bytes().first(size), z48POffscreen::typeMemory, z48POffscreen::clrDepth64k,
                                 z48POffscreen::clrTypeBGR, 1)) {
        return ESatRead::Loaded;
    }
    const z48PException* const error = z48PSystem::GetLastError();
    // Only these types blame the bytes themselves. After anything else, or without an error, the
    // record is kept.
    const bool isRefused =
        error && (error->type == z48PException::excExternal || error->type == z48PException::excInvalidValue);
    return isRefused ? RefuseRecord(kDecode) : ESatRead::Failed;
}

// ---- Writing

ESatWrite CSatZoneFile::Append(const TSatSquarePiece& piece) {
    if (const ESatWrite begun = piece.isFirst ? BeginSquare(piece) : ESatWrite::Added; begun != ESatWrite::Added)
        return begun;
    if (!m_writing || m_writing->square != piece.square) return RefusePiece();
    // The position moves only after a successful write, so the same piece can be sent again and
    // lands in the same place.
    if (!WriteAt(m_writing->position, piece.bytes)) return ESatWrite::NoRoom;
    m_writing->position += std::ssize(piece.bytes);
    if (!piece.isLast) return ESatWrite::Added;
    const bool isCommitted = CommitTile();
    m_writing.reset();
    return isCommitted ? ESatWrite::Added : ESatWrite::Refused;
}

ESatWrite CSatZoneFile::BeginSquare(const TSatSquarePiece& piece) {
    m_writing.reset();
    z48PByteCursor header(piece.bytes);
    const auto id = header.Read<uint64_t>();
    const auto imageSize = header.Read<uint32_t>();
    if (!header.Ok() || id != piece.square.GetWord()) return RefusePiece();
    const ESatWrite prepared = m_end == 0 ? PrepareForWriting() : ESatWrite::Added;
    // For a record that begins at 8192 with an image of 1000 bytes, the least end is 8192 + 12 +
    // 1000 = 9204.
    if (prepared == ESatWrite::Added) m_writing = {piece.square, m_end, m_end + kRecordHeader + imageSize};
    return prepared;
}

ESatWrite CSatZoneFile::PrepareForWriting() {
    const int64_t size = m_file.GetSize(), header = GetHeaderSize();
    if (size < 0 || (size >= header && !EraseCutRecords())) {
        Z48_RAISE(excFileWrite, 0);
        return ESatWrite::Refused;
    }
    if (size < header) {
        // Zeros mark all squares as absent. The growth is counted even if this fails, as a part
        // may have been written.
        const bool isFilled = z48PStreamFill(m_file, 0, header, 0) && m_file.Flush();
        CountGrowth(size);
        if (!isFilled) return ESatWrite::NoRoom;
    }
    // The size is the one from before the table was filled, so the header's size is the lower
    // limit.
    m_end = std::max(ToWholeSectors(size), header);
    return ESatWrite::Added;
}

// A loss of power may have saved the table and not the end of the file. Once the file has grown again, nothing would
// tell that its last records are not whole.
bool CSatZoneFile::EraseCutRecords() {
    const int64_t end = m_file.GetSize();
    z48std::vector<uint32_t> table;
    if (!z48std::TryResize(table, TSatZoneLayout::GetTileCount(m_zone))) return false;
    const auto tableSize = static_cast<uint32_t>(std::ssize(table) * kTableEntry);
    if (!m_file.SeekToBegin() || m_file.Read(table.data(), tableSize) != tableSize) return false;
    // Records are appended, so those with the highest offsets are the ones cut off. If the file
    // ends at 10000, a record at 8192 with 3000 bytes of image would end at 11204 and is erased;
    // one at 4096 with 2000 ends at 6108, and the search stops, since all others lie before it.
    for (auto last = std::ranges::max_element(table); *last != 0; last = std::ranges::max_element(table)) {
        uint32_t size = 0;
        if (*last + kRecordHeader <= end) {
            if (!m_file.Seek(*last + int64_t{sizeof(uint64_t)}, z48PStream::Begin) || !m_file.Read(size)) return false;
            if (*last + kRecordHeader + size <= end) break;
        }
        if (!EraseTile(static_cast<uint32_t>(last - table.begin()))) return false;
        *last = 0;
    }
    return true;
}

bool CSatZoneFile::WriteAt(int64_t position, std::span<const uint8_t> bytes) {
    const auto size = static_cast<uint32_t>(bytes.size());
    const int64_t before = m_file.GetSize();
    const bool isWritten =
        m_file.Seek(position, z48PStream::Begin) && m_file.Write(bytes.data(), size) == size && m_file.Flush();
    CountGrowth(before);
    return isWritten;
}

void CSatZoneFile::CountGrowth(int64_t sizeBefore) {
    // Writing over an unfinished record need not make the file longer, and then nothing is added.
    if (sizeBefore >= 0) m_folder.AddUsedBytes(std::max<int64_t>(m_file.GetSize() - sizeBefore, 0));
}

bool CSatZoneFile::CommitTile() {
    // A record shorter than its header promised is not entered, nor one that ends beyond 2 GB.
    // Here m_end has not moved, and its space is used again.
    if (m_writing->position < m_writing->leastEnd || m_writing->position > INT32_MAX) return Z48_REFUSE();
    const auto start = static_cast<uint32_t>(m_end);
    // Moved before the table is written: should that fail halfway, the entry may point to this
    // record already, and the next one must not overwrite it.
    m_end = ToWholeSectors(m_writing->position);
    if (SetTileOffset(TSatZoneLayout::GetZone(m_writing->square).tile, start)) return true;
    Z48_RAISE(excFileWrite, 0);
    return false;
}
