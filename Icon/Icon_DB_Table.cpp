/*
 * Stores the bytes of icons in a database table and gives out the ids they are found under. The
 * writer borrows its bytes and can only save; the reader owns a buffer and can only load, so one
 * reader serves a whole walk over the table. The next index and the resource id travel in the
 * owner header, which lets numbering go on after the table is opened again.
 */
#include "Icon/Icon_DB_Table.h"

#include <cstring>

#include "Icon/Icon_Id.h"
#include "Platform/Api/ApiResult.h"
#include "Platform/Core/Retry.h"

namespace z48Api::Icon::DB {
namespace {

constexpr char kSignature[6] = {'b', 'r', 'i', 's', 'e', 'l'};
constexpr int32_t kVersion = 1;
constexpr int32_t kTag = 0x4F56161E;

}  // namespace

bool IconRecordReader::Load(z48PStream& stream) {
    uint8_t type;
    uint32_t size;
    // The byte count comes from the file, so it is held against what the stream still has before
    // the buffer grows; a damaged count ends in false, not in a huge allocation.
    if (!stream.Read(type) || !stream.Read(size) || size > stream.GetRemaining() || !m_bytes.Resize(size)) return false;
    m_type = static_cast<IconFormat>(type);
    return stream.Read(m_bytes.GetData(), size) == size;
}

bool IconRecordWriter::Save(z48PStream& stream) {
    const auto size = static_cast<uint32_t>(m_bytes.size());
    return stream.Write(static_cast<uint8_t>(m_type)) && stream.Write(size) &&
           stream.Write(m_bytes.data(), size) == size;
}

bool IconTable::Create(z48PDbDatabase& database, uint32_t resourceId) {
    constexpr uint32_t kClusterSize = 512;
    m_nextIndex = 0;
    m_resourceId = resourceId;
    return z48PDbTable::Create(database, kName, {.uniqueKeys = true, .clusterSize = kClusterSize});
}

bool IconTable::WriteOwnerHeader(z48PStream& stream) {
    return stream.Write(kSignature, sizeof kSignature) == sizeof kSignature && stream.Write(kVersion) &&
           stream.Write(kTag) && stream.Write(m_nextIndex) && stream.Write(m_resourceId);
}

bool IconTable::ReadOwnerHeader(z48PStream& stream) {
    char signature[sizeof kSignature];
    int32_t version;
    int32_t tag;
    if (stream.Read(signature, sizeof signature) != sizeof signature || !stream.Read(version) || !stream.Read(tag) ||
        !stream.Read(m_nextIndex) || !stream.Read(m_resourceId)) {
        return false;
    }
    const bool isKnown = std::memcmp(signature, kSignature, sizeof signature) == 0 && version == kVersion;
    // Other programs have written databases with tags of their own, but never those that come with the engine.
    return isKnown && (m_resourceId != 0 || tag == kTag);
}

int32_t IconTable::AddRecord(std::span<const uint8_t> bytes, IconFormat format) {
    if (m_nextIndex >= kIndexCount) return KOutOfRange;
    // The index moves on before the insert, so a failed insert leaves a gap, not an id to be used
    // again. Resource 3 with index 5 gives 3 * 262144 + 5 = 786437; an index of 262144 would spill
    // into the bits of the resource, hence the check above.
    const auto id = static_cast<uint32_t>(MakeId(InDatabase, m_resourceId, m_nextIndex++));
    IconRecordWriter record(format, bytes);
    const int64_t space = static_cast<int64_t>(bytes.size()) + kSpareSpace;
    return Insert(id, record, space) ? static_cast<int32_t>(id) : KFailed;
}

bool IconTable::IsWhole() {
    uint32_t count = 0;
    IconRecordReader record;
    for (auto icon = Begin(); icon; icon.Next()) {
        if (!ReadRecord(icon, record)) return false;
        ++count;
    }
    // Finds records that the table counts but the walk no longer reaches.
    return count == GetRecordCount();
}

bool IconTable::TakeRest(IconTable& damaged) {
    // Comes from the damaged header and not from the highest key copied, as the last icons may be
    // among the unreadable ones.
    m_nextIndex = damaged.m_nextIndex;
    const uint32_t refusals = z48PRetry::CountRefusals();
    IconRecordReader record;
    for (auto icon = damaged.Begin(); icon; icon.Next()) {
        if (!damaged.ReadRecord(icon, record)) continue;
        IconRecordWriter copy(record.GetType(), record.GetBytes());
        if (!Insert(icon.GetKey(), copy)) return false;
    }
    // Unreadable records are skipped without failing the copy, but a refusal counted since the
    // start does fail it.
    return z48PRetry::CountRefusals() == refusals;
}

}  // namespace z48Api::Icon::DB
