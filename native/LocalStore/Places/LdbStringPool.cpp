/*
 * Packs the texts of the slots into one string, each closed by a zero, and keeps the byte offset
 * of its text for each slot. Offset 0 leads to the zero that opens the string, so an empty slot
 * reads like any other. SetString removes the old text, closing the gap, and appends the new one
 * at the end. m_dataCapacity is room in the file, not memory; when it or the number of slots
 * grows, m_hasGrown is set.
 */
#include "native/LocalStore/Places/LdbStringPool.h"

#include <algorithm>
#include <new>
#include <utility>

namespace {

// Offsets are from its start, sizes in bytes.
struct TPoolHeader {
    uint32_t capacity;
    uint32_t count;
    uint32_t offsetsOffset;
    uint32_t dataCapacity;
    uint32_t dataUsed;
    uint32_t dataOffset;
};
static_assert(sizeof(TPoolHeader) == 24);

// Keeps all sizes of the file well within their 32 bits.
constexpr uint64_t kMaxPoolData = 1 << 30;

constexpr uint32_t kUnitSize = sizeof(char16_t);

}  // namespace

// The slots start at offset 0, so they are empty. 1000 slots of 10 characters give 20000 bytes of
// room, 2 of them for the opening zero.
LdbStringPool::LdbStringPool(uint32_t capacity, uint32_t charactersPerString)
    : m_offsets(capacity),
      m_dataCapacity(static_cast<uint32_t>(LdbAlign(capacity * charactersPerString * kUnitSize))) {}

size_t LdbStringPool::Attach(std::span<const uint8_t> image) {
    z48PByteCursor cursor(image);
    TPoolHeader header;
    if (!LdbRead(cursor, header)) return 0;
    const uint64_t end = uint64_t{header.dataOffset} + header.dataCapacity;
    if (end > image.size() || header.dataUsed > header.dataCapacity || header.dataUsed % kUnitSize != 0) return 0;
    if (!LdbReadArray(cursor, header.offsetsOffset, header.capacity, m_offsets)) return 0;
    if (!LdbReadArray(cursor, header.dataOffset, header.dataUsed / kUnitSize, m_data)) return 0;
    m_count = header.count;
    m_dataCapacity = header.dataCapacity;
    m_hasGrown = false;
    return IsPacked() ? static_cast<size_t>(end) : 0;
}

// Whether the data is what the slots say: no text is shared, cut short or left over.
bool LdbStringPool::IsPacked() const {
    std::vector<uint32_t> starts = m_offsets;
    std::erase(starts, 0);
    std::ranges::sort(starts);
    if (starts.size() != m_count || !m_data.starts_with(u'\0')) return false;
    size_t next = 1;
    for (const uint32_t start : starts) {
        const size_t zero = m_data.find(u'\0', next);
        // Each text has to begin where the one before it ended. With the units 0, A, b, 0, C, 0
        // the offsets must be 2 and 8, and next goes from 1 to 4 to 6, the size.
        if (start != next * kUnitSize || zero == m_data.npos) return false;
        next = zero + 1;
    }
    return next == m_data.size();
}

void LdbStringPool::WriteFile(TLdbBytes& bytes) const {
    constexpr uint32_t kHeaderSize = sizeof(TPoolHeader);
    LdbAppend(bytes, TPoolHeader{.capacity = GetStrCapacity(),
                                 .count = m_count,
                                 .offsetsOffset = kHeaderSize,
                                 .dataCapacity = m_dataCapacity,
                                 .dataUsed = GetUsedBytes(),
                                 .dataOffset = kHeaderSize + 4 * GetStrCapacity()});
    LdbAppendArray<uint32_t>(bytes, m_offsets);
    LdbAppendArray<char16_t>(bytes, m_data);
    // Writes out the unused room too, so the size of the file stays the same while names change
    // within it.
    bytes.resize(bytes.size() + m_dataCapacity - GetUsedBytes());
}

std::u16string_view LdbStringPool::GetString(uint32_t slot) const {
    return slot < GetStrCapacity() ? &m_data[m_offsets[slot] / kUnitSize] : u"";
}

ELdbResult LdbStringPool::SetString(uint32_t slot, std::u16string_view text) {
    if (slot >= GetStrCapacity()) return ELdbResult::Invalid;
    std::u16string units;  // the text may be one of the pool's own
    try {
        units = text.substr(0, text.find(u'\0'));
        if ((m_data.size() + units.size()) * kUnitSize >= kMaxPoolData) return ELdbResult::OutOfMemory;
        // Memory is taken before the old text goes, so the append below can't fail. DelString only
        // shortens the data, so this much is enough.
        m_data.reserve(m_data.size() + units.size() + 1);
    } catch (const std::bad_alloc&) {
        return ELdbResult::OutOfMemory;
    }
    DelString(slot);
    if (units.empty()) return ELdbResult::Ok;
    MakeRoom(static_cast<uint32_t>(units.size() + 1) * kUnitSize);
    m_offsets[slot] = GetUsedBytes();
    m_data.append(units).push_back(u'\0');
    ++m_count;
    return ELdbResult::Ok;
}

// In the file: for a hundred more texts like those that are there.
void LdbStringPool::MakeRoom(uint32_t bytes) {
    const uint64_t needed = uint64_t{GetUsedBytes()} + bytes;
    if (needed <= m_dataCapacity) return;
    // The average size of a text plus 1, a hundred times: 20000 bytes in 1000 texts give 2100
    // more. The max avoids a division by 0 when no text is left.
    const uint64_t step = uint64_t{100} * (GetUsedBytes() / std::max(m_count, 1u) + 1);
    m_dataCapacity = static_cast<uint32_t>(LdbAlign(std::max(needed, std::min(m_dataCapacity + step, kMaxPoolData))));
    m_hasGrown = true;
}

void LdbStringPool::DelString(uint32_t slot) {
    if (slot >= GetStrCapacity() || m_offsets[slot] == 0) return;
    // Has to be measured while the offset still leads to the text.
    const auto units = static_cast<uint32_t>(GetString(slot).size() + 1);
    const uint32_t start = std::exchange(m_offsets[slot], 0);
    m_data.erase(start / kUnitSize, units);
    for (uint32_t& offset : m_offsets) {
        // When a text of 3 units at offset 2 goes, the one at 8 moves to 2. Empty slots stay at 0,
        // which is below any start.
        if (offset > start) offset -= units * kUnitSize;
    }
    --m_count;
}

ELdbResult LdbStringPool::ResizeStrCapacity(uint32_t capacity) {
    if (capacity < GetStrCapacity()) return ELdbResult::Invalid;
    try {
        m_offsets.resize(capacity);
    } catch (const std::bad_alloc&) {
        return ELdbResult::OutOfMemory;
    }
    m_hasGrown = true;
    return ELdbResult::Ok;
}
