/*
 * Keeps positions with their lids in memory, sorted by longitude, and stores them in a file of
 * fixed size. The constructor loads that file or makes an empty one; changes then touch only
 * m_records and set m_isDirty, and Flush writes the whole file anew. AddRecord, RemoveRecord and
 * EditRecord first ask MayChange, which refuses them while the table is locked or when nothing is
 * loaded. In the file the records are split into an array for each field.
 */
#include "native/LocalStore/Places/LdbNearbyIndex.h"

#include <algorithm>
#include <cstdio>
#include <new>

#include "native/Log.h"

namespace {

constexpr uint32_t kIndexCapacity = 1000;

// The three arrays that follow have room for all records, whatever the count.
struct SNearbyIndexHeader {
    uint32_t magic = kLdbMagic;
    uint32_t version = kLdbVersion;
    uint32_t reserved[2] = {};
    uint32_t count = 0;
    uint32_t freeCount = kIndexCapacity;
    // 44 is the size of this header. The arrays begin at 44, 4044 and 8044, and the 2000 bytes of
    // lids end at 10044, the size that getDefaultFileSize answers.
    uint32_t longitudesOffset = 44;
    uint32_t latitudesOffset = longitudesOffset + 4 * kIndexCapacity;
    uint32_t lidsOffset = latitudesOffset + 4 * kIndexCapacity;
    uint32_t spareBytes = 0;
    uint32_t lastReserved = 0;
};
static_assert(sizeof(SNearbyIndexHeader) == 44);

int32_t GetIndexedLongitude(const CLdbNearbyIndex::_RecordInfo& record) {
    return record.position.longitude;
}

}  // namespace

CLdbNearbyIndex::CLdbNearbyIndex(std::string path) : m_file(std::move(path)) {
    BRIDGE_LOG("CLdbNearbyIndex::CLdbNearbyIndex()");
    // Room for as many records as AddRecord and parseBuf let in, so later inserts don't have to
    // allocate.
    m_records.reserve(kIndexCapacity);
    if (loadIndexFile()) return;
    BRIDGE_LOG("CLdbNearbyIndex::CLdbNearbyIndex(), ERROR: failed to load index file %s", m_file.GetPath());
}

CLdbNearbyIndex::~CLdbNearbyIndex() {
    BRIDGE_LOG("CLdbNearbyIndex::~CLdbNearbyIndex()");
    static_cast<void>(Flush());  // it logs its failure
}

// --- The file

bool CLdbNearbyIndex::loadIndexFile() {
    TLdbBytes bytes;
    if (!m_file.FileExist()) {
        if (!createCleanIdxFile()) {
            BRIDGE_LOG("CLdbNearbyIndex::loadIndexFile(), ERRORL failed to create index file.");
            return false;
        }
    } else if (m_file.Read(bytes) != LdbFile::EOutcome::Done) {
        BRIDGE_LOG("CLdbNearbyIndex::loadIndexFile(), ERROR: failed to open file %s", m_file.GetPath());
        // m_isLoaded stays false, so added or edited records can't lead Flush to write over a file
        // that merely couldn't be read.
        return false;
    } else if (!parseBuf(bytes)) {
        BRIDGE_LOG("CLdbNearbyIndex::loadIndexFile(), ERROR: failed to read file for size %u", getDefaultFileSize());
        // Bad content counts as an empty index that takes records again. m_isDirty stays false, so
        // loading alone doesn't overwrite the file.
        resetBuf();
        return false;
    }
    m_isLoaded = true;
    BRIDGE_LOG("CLdbNearbyIndex::loadIndexFile(), end");
    return true;
}

bool CLdbNearbyIndex::createCleanIdxFile() {
    BRIDGE_LOG("CLdbNearbyIndex::createCleanIdxFile()");
    // There are no records yet, so this writes a header with 0 used and 1000 free, and zeros
    // behind it.
    const LdbFile::EOutcome outcome = WriteFile();
    if (outcome == LdbFile::EOutcome::NotOpened) {
        BRIDGE_LOG("CLdbNearbyIndex::createCleanIdxFile(), ERROR: failed to open file %s", m_file.GetPath());
        return false;
    }
    resetBuf();
    if (outcome != LdbFile::EOutcome::Done) {
        BRIDGE_LOG("CLdbNearbyIndex::createCleanIdxFile(), ERROR: failed to write file for size %u",
                   getDefaultFileSize());
        return false;
    }
    BRIDGE_LOG("CLdbNearbyIndex::createCleanIdxFile(), end");
    return true;
}

void CLdbNearbyIndex::resetBuf() {
    BRIDGE_LOG("CLdbNearbyIndex::resetBuf()");
    m_records.clear();
    // Makes the index usable even if no file was loaded. The dirty flag is left to the caller:
    // Reset sets it, loading doesn't.
    m_isLoaded = true;
    BRIDGE_LOG("CLdbNearbyIndex::resetBuf(), end");
}

// Magic and version are taken as they are.
bool CLdbNearbyIndex::parseBuf(std::span<const uint8_t> bytes) {
    BRIDGE_LOG("CLdbNearbyIndex::parseBuf()");
    if (bytes.size() < getDefaultFileSize()) return false;
    z48PByteCursor cursor(bytes.first(getDefaultFileSize()));
    SNearbyIndexHeader header;
    std::vector<int32_t> longitudes, latitudes;
    std::vector<uint16_t> lids;
    // The sum is taken in 64 bits, because in 32 a count of 4294967295 with 1001 free would wrap
    // to 1000. It also holds the count to 1000 at most. The longitudes must be sorted, as
    // AddRecord relies on it.
    if (!LdbRead(cursor, header) || uint64_t{header.count} + header.freeCount != kIndexCapacity ||
        !LdbReadArray(cursor, header.longitudesOffset, header.count, longitudes) ||
        !LdbReadArray(cursor, header.latitudesOffset, header.count, latitudes) ||
        !LdbReadArray(cursor, header.lidsOffset, header.count, lids) || !std::ranges::is_sorted(longitudes)) {
        return false;
    }
    // Runs after all checks, so a refused file adds no records.
    for (uint32_t i = 0; i < header.count; ++i) m_records.push_back({{latitudes[i], longitudes[i]}, lids[i]});
    BRIDGE_LOG("CLdbNearbyIndex::parseBuf(), end");
    return true;
}

LdbFile::EOutcome CLdbNearbyIndex::WriteFile() const try {
    const SNearbyIndexHeader header = {.count = GetRecordCount(), .freeCount = kIndexCapacity - GetRecordCount()};
    TLdbBytes bytes;
    LdbAppend(bytes, header);
    for (const _RecordInfo& record : m_records) LdbAppend(bytes, record.position.longitude);
    // Fills up with zeros to the next array: 3 longitudes end at 56, and the latitudes begin at
    // 4044.
    bytes.resize(header.latitudesOffset);
    for (const _RecordInfo& record : m_records) LdbAppend(bytes, record.position.latitude);
    bytes.resize(header.lidsOffset);
    for (const _RecordInfo& record : m_records) LdbAppend(bytes, record.lid);
    bytes.resize(getDefaultFileSize());
    return m_file.Replace(bytes);
} catch (const std::bad_alloc&) {
    return LdbFile::EOutcome::OutOfMemory;
}

ELdbResult CLdbNearbyIndex::Flush() {
    if (!m_isDirty) return ELdbResult::Ok;
    const LdbFile::EOutcome outcome = WriteFile();
    if (outcome == LdbFile::EOutcome::Done) return ELdbResult::Ok;
    BRIDGE_LOG("CLdbNearbyIndex::Flush(), ERROR: failed to %s file.",
               outcome == LdbFile::EOutcome::NotOpened ? "open" : "write");
    return ELdbResult::FileError;
}

ELdbResult CLdbNearbyIndex::ConvertTxt(const std::string& path) const {
    if (!m_isLoaded) return ELdbResult::Invalid;
    std::string text;
    for (const _RecordInfo& record : m_records) {
        char line[40];
        std::snprintf(line, sizeof line, "%05d %10d %10d\n", record.lid, record.position.latitude,
                      record.position.longitude);
        text += line;
    }
    return LdbFile(path).ReplaceText(text) == LdbFile::EOutcome::Done ? ELdbResult::Ok : ELdbResult::FileError;
}

// --- Changes

bool CLdbNearbyIndex::MayChange(const char* operation) const {
    BRIDGE_LOG("CLdbNearbyIndex::%s()", operation);
    if (m_isLoaded && !isLocked()) return true;
    BRIDGE_LOG("CLdbNearbyIndex::%s(), ERROR: file locked or no file loaded", operation);
    return false;
}

ELdbResult CLdbNearbyIndex::AddRecord(const _RecordInfo& record) {
    if (!MayChange(__func__)) return ELdbResult::Invalid;
    if (m_records.size() == kIndexCapacity) {
        BRIDGE_LOG("CLdbNearbyIndex::AddRecord(), ERROR: no free space");
        return ELdbResult::Invalid;
    }
    // Goes behind records of the same longitude: with 10, 20, 20, 30 a new 20 lands just before
    // the 30, and the order holds.
    m_records.insert(std::ranges::upper_bound(m_records, record.position.longitude, {}, GetIndexedLongitude), record);
    m_isDirty = true;
    BRIDGE_LOG("CLdbNearbyIndex::AddRecord(), end");
    return ELdbResult::Ok;
}

ELdbResult CLdbNearbyIndex::RemoveRecord(uint16_t lid) {
    if (!MayChange(__func__)) return ELdbResult::Invalid;
    if (m_records.empty()) BRIDGE_LOG("CLdbNearbyIndex::RemoveRecord(), ERROR: no item for removing");
    const auto record = std::ranges::find(m_records, lid, &_RecordInfo::lid);
    if (record == m_records.end()) return ELdbResult::Invalid;
    m_records.erase(record);
    m_isDirty = true;
    BRIDGE_LOG("CLdbNearbyIndex::RemoveRecord(), end");
    return ELdbResult::Ok;
}

ELdbResult CLdbNearbyIndex::EditRecord(const _RecordInfo& record) {
    if (!MayChange(__func__)) return ELdbResult::Invalid;
    m_isDirty = true;
    // A new longitude may belong elsewhere in the order, so the record is taken out and put in
    // afresh. Taking it out first also lets a full index be edited, from 1000 to 999 and back.
    if (RemoveRecord(record.lid) != ELdbResult::Ok || AddRecord(record) != ELdbResult::Ok) return ELdbResult::Invalid;
    BRIDGE_LOG("CLdbNearbyIndex::EditRecord(), end");
    return ELdbResult::Ok;
}

void CLdbNearbyIndex::Reset() {
    BRIDGE_LOG("CLdbNearbyIndex::Reset()");
    resetBuf();
    m_isDirty = true;
    BRIDGE_LOG("CLdbNearbyIndex::Reset(), end");
}

CLdbNearbyIndex::_IndexTable CLdbNearbyIndex::LockIndexTable() {
    // The answer looks straight at m_records, where an insert or erase would shift entries under
    // the reader. Locks are counted, so two of them need two unlocks.
    ++m_locks;
    return m_records;
}

void CLdbNearbyIndex::UnLockIndexTable() {
    // Without the check, one unlock too many would wrap the counter to 4294967295 and leave the
    // index locked.
    if (m_locks > 0) --m_locks;
}
