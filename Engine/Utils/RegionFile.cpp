/*
 * Checks a region file and reads its tables, package and blocks. Open validates the content header
 * first, which yields the end of the content, and then the descriptor, which yields the place of
 * the zone table. Nearly all reading goes through ReadBytes, which stops at that end and may
 * return less than was asked for, so callers compare sizes. ReadZones lists the zones with the
 * places of their tables, and ReadZone takes such a place to find the single tiles.
 */
#include "Engine/Utils/RegionFile.h"

#include <algorithm>

#include "Engine/Utils/CachedFileStream.h"
#include "Platform/Core/Exception.h"
#include "Platform/IO/ByteCursor.h"

namespace {

constexpr uint16_t kOldestFormat = 4;
constexpr uint16_t kNewestFormat = 5;

constexpr size_t kDescriptorSize = 32;
constexpr int64_t kLargestTable = 64 << 20;
constexpr uint32_t kZoneTableBase = TContentHeader::kSize + 4;  // from which the descriptor tells its place

}  // namespace

CRegionFile::EForm CRegionFile::Open(z48PWTextRef path) {
    m_path.Assign(path);
    if (!m_file.Open(path, z48PBinFile::ReadOnly)) return EForm::Unreadable;
    const EForm form = ReadHeader();
    return form == EForm::Valid ? ReadDescriptor() : form;
}

CRegionFile::EForm CRegionFile::ReadHeader() {
    const int64_t size = m_file.GetSize();
    uint8_t bytes[TContentHeader::kSize];
    if (size < 0) return EForm::Unreadable;
    if (size < static_cast<int64_t>(sizeof bytes)) return EForm::Damaged;
    if (m_file.Read(bytes, sizeof bytes) != sizeof bytes) return EForm::Unreadable;
    switch (m_header.Read(bytes)) {
        case TContentHeader::EForm::Unknown:
            return EForm::NotForUs;
        case TContentHeader::EForm::Damaged:
            return EForm::Damaged;
        case TContentHeader::EForm::Valid:
            break;
    }
    if (m_header.type != TContentHeader::kMap && m_header.type != TContentHeader::kOlderMap) return EForm::NotForUs;
    if (m_header.major < kOldestFormat || m_header.major > kNewestFormat) return EForm::OtherFormat;
    if (m_header.enciphered) return EForm::NotForUs;
    // Has to be set before ReadDescriptor runs, because ReadBytes returns nothing from m_end on. A
    // file may be longer than its content, but not shorter.
    m_end = m_header.GetEnd();
    return m_end <= size ? EForm::Valid : EForm::Damaged;
}

CRegionFile::EForm CRegionFile::ReadDescriptor() {
    const z48std::vector<uint8_t> bytes = ReadBytes(TContentHeader::kSize, kPackage - TContentHeader::kSize);
    z48PByteCursor from(bytes);
    m_descriptor.zoneTable = from.Read<uint32_t>() + kZoneTableBase;
    for (uint32_t* value :
         {&m_descriptor.mapId, &m_descriptor.mapVersion, &m_descriptor.locationTable, &m_descriptor.keyedRecords,
          &m_descriptor.countries, &m_descriptor.countriesEnd, &m_descriptor.locationArea}) {
        *value = from.Read<uint32_t>();
    }
    uint8_t check = from.Read<uint8_t>();
    from.Skip(8);
    // Also guards the loop below: when all fields could be read, the 32 bytes that it runs over
    // are there.
    if (!from.Ok()) return EForm::Unreadable;
    // The stored check byte is the XOR of the descriptor's bytes as they lie in the file, so the
    // sum is taken before kZoneTableBase plays a part.
    for (size_t i = 0; i < kDescriptorSize; ++i) check ^= bytes[i];
    return check == 0 ? EForm::Valid : EForm::BadCheck;
}

TFilePart CRegionFile::GetPart() {
    // After Close the next access opens the file again by its path. m_number stays the same then.
    if (!m_file.IsOpen() && !m_file.Open(m_path, z48PBinFile::ReadOnly)) return {};
    return {&m_file, m_number, 0, m_end};
}

z48std::vector<uint8_t> CRegionFile::ReadBytes(int64_t begin, uint64_t count, CCachedFileStream* chunks) {
    z48std::vector<uint8_t> bytes;
    const TFilePart part = GetPart();
    if (!part || begin >= part.end) return bytes;
    // The part's end is beyond begin here, so the difference is positive and the cast can't turn
    // it into a huge count.
    count = std::min<uint64_t>(count, std::min(part.end - begin, kLargestTable));
    if (!z48std::TryResize(bytes, count)) {
        Z48_RAISE(excMemory, 0);
        return bytes;
    }
    // A short read leaves a shorter vector, never a tail of zeros that would pass for data.
    bytes.resize(ReadFilePart(part, begin, bytes, chunks));
    return bytes;
}

// The file has two more bytes between the flags and the size, which counts them, and the blocks.
z48std::vector<uint8_t> CRegionFile::ReadPackage() {
    const z48std::vector<uint8_t> head = ReadBytes(kPackage, kPackageBlocks - kPackage);
    z48PByteCursor from(head);
    const auto contents = from.Read<uint8_t>();
    const auto size = from.Read<uint32_t>();
    // Size counts two bytes before the blocks, so less than 2 is invalid and would wrap below.
    // With 102 there are 100 bytes of blocks; 101 are read, from one byte earlier, and that first
    // byte is replaced by the flags. The result is the flags with the blocks right behind them.
    if (head.size() != kPackageBlocks - kPackage || size < 2) return {};
    z48std::vector<uint8_t> package = ReadBytes(kPackageBlocks - 1, size - 1);
    if (package.size() != size - 1) return {};
    package.front() = contents;
    return package;
}

z48std::vector<uint8_t> CRegionFile::ReadBlock(EBlock block) {
    int64_t begin = kPackageBlocks;
    // Blocks can only be reached by walking over those before them. If blocks 0 and 1 have 10 and
    // 20 bytes, the size of block 2 lies at 114 + 14 + 24 = 152 and its data at 156.
    for (auto left = static_cast<uint8_t>(block);; --left) {
        const z48std::vector<uint8_t> sizeBytes = ReadBytes(begin, sizeof(uint32_t));
        const uint32_t size = z48PByteCursor(sizeBytes).Read<uint32_t>();
        begin += sizeof size;
        if (sizeBytes.size() != sizeof size || size > m_end - begin) {
            Z48_RAISE(excFileRead, 0);
            return {};
        }
        if (left == 0) return ReadBytes(begin, size);
        begin += size;
    }
}

bool CRegionFile::ReadZones(z48std::vector<TZone>& zones) {
    zones.clear();
    const z48std::vector<uint8_t> countBytes = ReadBytes(m_descriptor.zoneTable, sizeof(uint32_t));
    const uint64_t count = z48PByteCursor(countBytes).Read<uint32_t>();
    const int64_t begin = int64_t{m_descriptor.zoneTable} + static_cast<int64_t>(sizeof(uint32_t));
    // The order matters: once the count has been read in full, begin is not beyond m_end and the
    // difference can't be negative. Count has 64 bits so that the product can't overflow.
    const uint64_t size = count * sizeof(TZone);
    // Nothing is read of a table that can't be there: who asks again may do so every second.
    const bool fits = countBytes.size() == sizeof(uint32_t) && size <= static_cast<uint64_t>(m_end - begin);
    const z48std::vector<uint8_t> bytes = fits ? ReadBytes(begin, size) : z48std::vector<uint8_t>();
    if (!fits || bytes.size() != size) {
        Z48_RAISE(excFileRead, 0);
        return false;
    }
    zones.reserve(count);
    for (z48PByteCursor from(bytes); !from.AtEnd();) {
        const uint32_t key = from.Read<uint32_t>();
        zones.push_back({key, from.Read<uint32_t>()});
    }
    return true;
}

// A table is one byte that tells whether the zone is full, then, only if it is not, a bit for each
// tile, then a place for each tile that is present. On false, tiles may be filled in part and must
// not be used.
bool CRegionFile::ReadZone(uint32_t table, z48std::vector<uint32_t>& tiles, uint32_t tileCount,
                           CCachedFileStream* chunks) {
    const uint32_t flagBytes = (tileCount + 7) / 8;
    // Not by ReadBytes: a lack of memory must not pass for a damaged table.
    const TFilePart part = GetPart();
    if (!part || table >= part.end) return false;
    // The most that a table can take: 1 + 3 + 84 = 88 bytes for 21 tiles. Real ones are often
    // shorter, so reading past the table is normal, but not past the end of the content.
    z48std::vector<uint8_t> bytes(std::min<uint64_t>(1 + flagBytes + sizeof(uint32_t) * tileCount, part.end - table));
    bytes.resize(ReadFilePart(part, table, bytes, chunks));
    z48PByteCursor from(bytes);
    const bool isFull = from.Read<uint8_t>() != 0;
    const std::span<const uint8_t> present = isFull ? std::span<const uint8_t>() : from.ReadBytes(flagBytes);
    tiles.assign(tileCount, 0);
    for (uint32_t i = 0; i < tileCount && from.Ok(); ++i) {
        // Bits count from the lowest: tile 10 is bit 2 of byte 1. The check of the cursor in the
        // loop's condition keeps present from being indexed when its bytes were cut off.
        if (isFull || (present[i / 8] >> i % 8 & 1)) tiles[i] = from.Read<uint32_t>();
    }
    return from.Ok();
}
