/*
 * Keeps the places in parallel arrays with one entry for each slot, and their names in a string
 * pool under the same slot number. Attach copies all of it out of the file's bytes and checks it,
 * WriteFile lays it out again, and changes in between touch only the copies. AddRecord picks a
 * free slot, growing a full table first, and stores the data through ModifyData as EdtRecord does.
 * A slot holds a place only while its flag is set, and m_count has to equal the number of set
 * flags.
 */
#include "native/LocalStore/Places/LdbDataTable.h"

#include <algorithm>
#include <cstdio>
#include <new>

#include "native/Jni/TString.h"
#include "native/Log.h"

namespace {

// Offsets are from its start.
struct TTableHeader {
    uint32_t count;
    uint32_t capacity;
    uint32_t nextId;
    uint32_t flagsOffset;
    uint32_t externalIdsOffset;
    uint32_t positionsOffset;
    uint32_t categoriesOffset;
    uint32_t poolOffset;
};
// WriteFile reckons with 8 bytes for a position when it works out the offsets, so a change of
// either size changes the file's layout.
static_assert(sizeof(TTableHeader) == 32 && sizeof(TLdbPosition) == 8);

constexpr uint32_t kSlotsPerGrowth = 1000;
// An average, not a limit for one name: 1000 slots share 1000 * 10 * 2 = 20000 bytes.
constexpr uint32_t kCharactersPerName = 10;

}  // namespace

LdbDataTable::LdbDataTable(uint32_t capacity) : m_names(capacity, kCharactersPerName) {
    Resize(capacity);
}

// The flags tell the capacity, so they come last: memory may run out on the way.
void LdbDataTable::Resize(uint32_t capacity) {
    m_externalIds.resize(capacity);
    m_positions.resize(capacity);
    m_categories.resize(capacity);
    m_isUsed.resize(capacity);
}

// --- The file

size_t LdbDataTable::Attach(std::span<const uint8_t> image) {
    BRIDGE_LOG("LdbDataTable::ParseBuffer()");
    z48PByteCursor cursor(image);
    TTableHeader header;
    // The cap makes lids fit 16 bits, 0 to 65535. nextId must be a real slot, as GetFreeId starts
    // there; this also refuses a table with no slots.
    if (!LdbRead(cursor, header) || header.capacity > kMaxCapacity || header.nextId >= header.capacity) return 0;
    if (!LdbReadArray(cursor, header.flagsOffset, header.capacity, m_isUsed) ||
        !LdbReadArray(cursor, header.externalIdsOffset, header.capacity, m_externalIds) ||
        !LdbReadArray(cursor, header.positionsOffset, header.capacity, m_positions) ||
        !LdbReadArray(cursor, header.categoriesOffset, header.capacity, m_categories) ||
        !cursor.Seek(header.poolOffset)) {
        return 0;
    }
    m_count = header.capacity - static_cast<uint32_t>(std::ranges::count(m_isUsed, 0));
    m_nextId = header.nextId;
    m_hasGrown = false;
    const size_t poolSize = m_names.Attach(image.subspan(header.poolOffset));
    // The pool may have more slots than the table but not fewer, since each lid needs one for its
    // name. When the answer is 0 the members are already overwritten, so the caller has to drop
    // the object.
    const bool isSound = poolSize > 0 && m_count == header.count && m_names.GetStrCapacity() >= header.capacity;
    return isSound ? header.poolOffset + poolSize : 0;
}

void LdbDataTable::WriteFile(TLdbBytes& bytes) const {
    constexpr uint32_t kHeaderSize = sizeof(TTableHeader);
    const uint32_t capacity = GetCapacity();
    // Offsets count from the table's own header. With 1000 slots the flags end at 1032, and the
    // arrays follow at 1032, 5032 and 13032, the pool at 17032.
    const auto flagsEnd = static_cast<uint32_t>(kHeaderSize + LdbAlign(capacity));
    LdbAppend(bytes, TTableHeader{.count = m_count,
                                  .capacity = capacity,
                                  .nextId = m_nextId,
                                  .flagsOffset = kHeaderSize,
                                  .externalIdsOffset = flagsEnd,
                                  .positionsOffset = flagsEnd + 4 * capacity,
                                  .categoriesOffset = flagsEnd + 12 * capacity,
                                  .poolOffset = flagsEnd + 16 * capacity});
    LdbAppendArray<uint8_t>(bytes, m_isUsed);
    bytes.resize(bytes.size() + LdbAlign(capacity) - capacity);
    // A Resize that ran out of memory can leave these arrays longer than the flags, but the
    // offsets above reckon with the flags.
    LdbAppendArray(bytes, std::span(m_externalIds).first(capacity));
    LdbAppendArray(bytes, std::span(m_positions).first(capacity));
    LdbAppendArray(bytes, std::span(m_categories).first(capacity));
    m_names.WriteFile(bytes);
}

std::string LdbDataTable::ConvertTxt() const {
    std::string text;
    for (uint32_t lid = 0; lid < GetCapacity(); ++lid) {
        if (!m_isUsed[lid]) continue;
        char numbers[64];
        std::snprintf(numbers, sizeof numbers, "%05u %10d %10d %10d %08x ", lid,
                      static_cast<int32_t>(m_externalIds[lid]), m_positions[lid].latitude, m_positions[lid].longitude,
                      m_categories[lid]);
        text += numbers + z48Api::ToUtf8(m_names.GetString(lid)) + " \n";
    }
    return text;
}

// --- Changes

ELdbResult LdbDataTable::AddRecord(uint16_t& lid, const TLdbRecord& record) {
    if (GetCapacity() == 0) {
        BRIDGE_LOG("LdbDataTable::AddRecord(), ERROR: no header");
        return ELdbResult::Invalid;
    }
    if (m_count == GetCapacity()) {
        if (const ELdbResult result = Grow(); result != ELdbResult::Ok) return result;
    }
    const uint16_t id = GetFreeId();
    // The slot is claimed only once its data is in, so a failure leaves the flag, the count and
    // the caller's lid alone.
    if (const ELdbResult result = ModifyData(id, record); result != ELdbResult::Ok) return result;
    // The next search starts behind this record and wraps: after slot 999 of 1000 it starts at 0.
    m_nextId = (id + 1u) % GetCapacity();
    m_isUsed[id] = 1;
    ++m_count;
    lid = id;
    return ELdbResult::Ok;
}

ELdbResult LdbDataTable::Grow() {
    if (GetCapacity() == kMaxCapacity) return ELdbResult::OutOfMemory;
    const uint32_t capacity = std::min(GetCapacity() + kSlotsPerGrowth, kMaxCapacity);
    // The names go first: if the arrays then run out of memory, the pool merely has spare slots.
    // Such a pool may already be larger than the new capacity, and ResizeStrCapacity refuses to
    // shrink, hence the max.
    const ELdbResult result = m_names.ResizeStrCapacity(std::max(capacity, m_names.GetStrCapacity()));
    if (result != ELdbResult::Ok) return result;
    try {
        Resize(capacity);
    } catch (const std::bad_alloc&) {
        return ELdbResult::OutOfMemory;
    }
    m_hasGrown = true;
    return ELdbResult::Ok;
}

// There is one.
uint16_t LdbDataTable::GetFreeId() const {
    auto slot = std::find(m_isUsed.begin() + m_nextId, m_isUsed.end(), 0);
    if (slot == m_isUsed.end()) slot = std::ranges::find(m_isUsed, 0);
    return static_cast<uint16_t>(slot - m_isUsed.begin());
}

ELdbResult LdbDataTable::ModifyData(uint16_t lid, const TLdbRecord& record) {
    // Storing the name is the one step that can fail, so it comes before the fields are changed.
    if (const ELdbResult result = m_names.SetString(lid, record.name); result != ELdbResult::Ok) return result;
    m_externalIds[lid] = record.externalId;
    m_positions[lid] = record.position;
    m_categories[lid] = record.categories;
    return ELdbResult::Ok;
}

ELdbResult LdbDataTable::EdtRecord(uint16_t lid, const TLdbRecord& record) {
    BRIDGE_LOG("LdbDataTable::EdtRecord()");
    if (GetCapacity() == 0) {
        BRIDGE_LOG("LdbDataTable::EdtRecord(), no hearder");
        return ELdbResult::Invalid;
    }
    if (!IsLidValid(lid)) {
        BRIDGE_LOG("LdbDataTable::EdtRecord(), invalid lid %d", lid);
        return ELdbResult::Invalid;
    }
    const ELdbResult result = ModifyData(lid, record);
    BRIDGE_LOG("LdbDataTable::EdtRecord(), end");
    return result;
}

ELdbResult LdbDataTable::DelRecord(uint16_t lid) {
    BRIDGE_LOG("LdbDataTable::DelRecord(%d)", lid);
    if (GetCapacity() == 0) {
        BRIDGE_LOG("LdbDataTable::DelRecord(%d), no header", lid);
        return ELdbResult::Invalid;
    }
    if (!IsLidValid(lid)) {
        BRIDGE_LOG("LdbDataTable::DelRecord(%d), invalid lid", lid);
        return ELdbResult::Invalid;
    }
    m_isUsed[lid] = 0;
    --m_count;
    // Closes the gap in the pool, so views of other names go bad too.
    m_names.DelString(lid);
    BRIDGE_LOG("LdbDataTable::DelRecord(%d), end", lid);
    return ELdbResult::Ok;
}

// --- Questions

std::optional<uint16_t> LdbDataTable::GetLid(uint32_t externalId) const {
    for (uint32_t lid = 0; lid < GetCapacity(); ++lid) {
        // A freed slot keeps its old id, so the flag has to be checked as well. If several places
        // share an id, the lowest lid wins.
        if (m_isUsed[lid] && m_externalIds[lid] == externalId) return static_cast<uint16_t>(lid);
    }
    return std::nullopt;
}

std::optional<std::u16string_view> LdbDataTable::GetName(uint16_t lid) const {
    if (!IsLidValid(lid)) return std::nullopt;
    return m_names.GetString(lid);
}
