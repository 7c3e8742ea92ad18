/*
 * Turns the one field that a node keeps for a key into the key's records, and changes both
 * together. Most methods first ask whether the key is single; if not, LoadChain follows the links
 * in the stream once and leaves the positions in the key, where AddFurther and Remove edit them
 * before LinkBefore brings the links in line. Record content passes through m_buffer on its way
 * out, to a plain place or a chain of clusters. Open has to come first, since the other methods
 * use the database and header unchecked. Changed fields and header values stay in memory until the
 * caller saves them.
 */
#include "Platform/Db/db_key.h"

#include "Platform/Core/Assert.h"
#include "Platform/Db/db_format.h"

bool z48PDbRecordStore::Open(z48PDbDatabase& database, z48PDbTableHeader& header, uint32_t fixedSize) {
    m_database = &database;
    m_header = &header;
    m_fixedSize = fixedSize;
    // Without clusters, records go straight to the database's stream and m_clusters is not needed.
    if (!header.clusterSize) return true;
    // The size comes from the file, and so much memory is taken.
    return header.clusterSize <= kMaxClusterSize &&
           m_clusters.Open(database.GetStream(), header.clusterSize, header.freeCluster,
                           database.GetPositionWidth() == 8);
}

// Once opened, the cluster stream keeps the head of its free list itself, so this has to run
// before the header is saved.
void z48PDbRecordStore::UpdateHeader() {
    if (m_header->clusterSize) m_header->freeCluster = m_clusters.GetFreeHead();
}

bool z48PDbRecordStore::RefreshStream() {
    // Open hands header.freeCluster back to the clusters, so the current head must reach the
    // header first; otherwise they would go on from an outdated one.
    UpdateHeader();
    return Open(*m_database, *m_header, m_fixedSize);
}

uint32_t z48PDbRecordStore::GetCount(z48PDbKey& key) {
    if (IsSingle(key)) return 1;
    return LoadChain(key) ? static_cast<uint32_t>(key.chain->positions.size()) : 0;
}

// Starts at the field and reads link after link. With a field of 100, a link of 200 there and
// 0x8000012C at 200, the positions are 100, 200 and 300; the link at 300 is not read. A loaded
// chain thus has at least two positions.
bool z48PDbRecordStore::LoadChain(z48PDbKey& key) {
    if (key.chain) return true;
    auto chain = std::make_unique<z48PDbKey::TChain>();
    auto& positions = chain->positions;
    positions.push_back(key.field);
    z48PDbLoopCheck check;
    for (bool isLast = false; !isLast;) {
        int64_t link = 0;
        if (!m_database->ReadPosition(positions.back(), link)) return false;
        isLast = (link & kLast) != 0;
        const int64_t next = link & (kLast - 1);
        // Without this check, links that lead back would make the list grow without end.
        if (!check.Follow(next)) return false;
        positions.push_back(next);
    }
    // The key gets the chain after the whole walk has succeeded, so a failure leaves it as it was.
    key.chain = std::move(chain);
    return true;
}

// After a record was added or taken away at that place: the links before it say where the next record is and whether it
// is the last. The later one is written first, so that the chain is whole at every moment.
bool z48PDbRecordStore::LinkBefore(const z48std::vector<int64_t>& positions, size_t index) {
    // Two links can be affected: the one that leads to this place, and the one before it, whose
    // mark tells whether its next is the last. After 300 was added to 100 and 200, the link at 200
    // becomes 300 with the mark, then the one at 100 becomes 200 without it. For index 0 there is
    // nothing to write, as the field leads there.
    for (size_t back = 1; back <= 2 && back <= index; ++back) {
        const size_t at = index - back;
        // When the last record was taken away, the one before it is now the last, and its link
        // means nothing.
        if (at + 1 >= positions.size()) continue;
        const int64_t mark = at + 2 == positions.size() ? kLast : 0;
        if (!m_database->WritePosition(positions[at], positions[at + 1] | mark)) return false;
    }
    return true;
}

bool z48PDbRecordStore::Read(z48PDbKey& key, uint32_t index, z48PDbRecord& record) {
    if (KeepsValues()) {
        int64_t value = GetSingle(key);
        if (!IsSingle(key) && (!LoadChain(key) || !ReadValue(GetPosition(key, index), value))) return false;
        record.SetValue(static_cast<uint64_t>(value));
        return true;
    }
    if (!IsSingle(key) && !LoadChain(key)) return false;
    const int64_t position = GetPosition(key, index);
    if (m_header->clusterSize) {
        // A record's position lies W bytes behind the start of its first cluster (see
        // WriteClusters), and the cluster stream wants that start.
        return m_database->SeekTo(position - m_database->GetPositionWidth()) &&
               m_clusters.BeginReadCluster(GetLinkSize()) && record.Load(m_clusters);
    }
    return m_database->SeekTo(position + GetLinkSize()) && record.Load(m_database->GetStream());
}

// The record keeps its position, so neither links nor field change, except for a single value,
// which is the field itself and has to be saved with the node.
bool z48PDbRecordStore::Rewrite(z48PDbKey& key, uint32_t index, z48PDbRecord& record) {
    if (!IsSingle(key) && !LoadChain(key)) return false;
    const int64_t position = GetPosition(key, index);
    if (KeepsValues()) {
        const auto value = static_cast<int64_t>(record.GetValue());
        if (!Fits(value)) return false;
        if (!IsSingle(key)) return m_database->WritePosition(position + GetLinkSize(), value);
        key.field = AsSingle(value);
        return true;
    }
    if (m_header->clusterSize) return WriteClusters(position - m_database->GetPositionWidth(), false, record) >= 0;
    // Composed without a link and written behind the one in the stream, so that the way to the
    // next record survives.
    if (!Compose(record, 0) || !m_database->SeekTo(position + GetLinkSize())) return false;
    const bool written = WriteBuffer(m_database->GetStream());
    m_database->ForgetEnd();
    return written;
}

bool z48PDbRecordStore::AddFirst(z48PDbKey& key, z48PDbRecord& record) {
    const int64_t field = KeepsValues() ? static_cast<int64_t>(record.GetValue()) : Store(record);
    // Also catches a failed Store: its -1 would pass only as a wide value, and values don't come
    // from Store.
    if (!Fits(field)) return false;
    key.field = AsSingle(field);
    return true;
}

// Not for tables with unique keys, whose records have no room for a link. The new record is
// written first and linked afterwards, so a failure before that leaves the old chain as it was.
bool z48PDbRecordStore::AddFurther(z48PDbKey& key, z48PDbRecord& record) {
    const int64_t value = KeepsValues() ? static_cast<int64_t>(record.GetValue()) : 0;
    if (!Fits(value)) return false;
    std::unique_ptr<z48PDbKey::TChain> chain;  // of a key that had one record so far
    if (IsSingle(key)) {
        // The field is about to hold a position, so a value kept in it must first become a record
        // of its own.
        const int64_t first = KeepsValues() ? StoreValue(GetSingle(key)) : GetSingle(key);
        if (first < 0) return false;
        chain = std::make_unique<z48PDbKey::TChain>();
        chain->positions.push_back(first);
    } else if (!LoadChain(key)) {
        return false;
    }
    auto& positions = (chain ? chain : key.chain)->positions;
    const int64_t position = KeepsValues() ? StoreValue(value) : Store(record);
    if (position < 0) return false;
    positions.push_back(position);
    if (!LinkBefore(positions, positions.size() - 1)) {
        positions.pop_back();
        return false;
    }
    // Now without bit 31: a field of 0x80000064, one record at 100, becomes 100 once a second one
    // is linked.
    key.field = positions[0];
    if (chain) key.chain = std::move(chain);
    return true;
}

// Refuses a key's only record, which goes with the key through FreeAll.
bool z48PDbRecordStore::Remove(z48PDbKey& key, uint32_t index) {
    if (IsSingle(key) || !LoadChain(key) || index >= key.chain->positions.size()) return false;
    auto& positions = key.chain->positions;
    const int64_t removed = positions[index];
    positions.erase(positions.begin() + index);
    int64_t field = positions[0];
    const bool isSingle = positions.size() == 1;
    // If one record remains, no link is needed, but a kept value has to come back from its record
    // into the field. If either step fails, the list is put back as it was.
    if (isSingle ? KeepsValues() && !ReadValue(positions[0], field) : !LinkBefore(positions, index)) {
        positions.insert(positions.begin() + index, removed);
        return false;
    }
    // Only after the links lead past it: Free may write over the record's first bytes.
    Free(removed);
    if (isSingle && KeepsValues()) Free(positions[0]);
    // IsSingle takes a key with a loaded chain for one with several records, whatever its field
    // says.
    if (isSingle) key.chain.reset();
    key.field = isSingle ? AsSingle(field) : field;
    return true;
}

void z48PDbRecordStore::FreeAll(z48PDbKey& key) {
    if (IsSingle(key)) {
        if (!KeepsValues()) Free(GetSingle(key));
    } else if (LoadChain(key)) {
        // All positions are in memory by now, so it does no harm that Free may overwrite the
        // links.
        for (const int64_t position : key.chain->positions) Free(position);
    } else {
        m_header->flags |= z48PDbTableHeader::Holes;
    }
}

// Where keys may repeat, bit 31 is the mark, even in fields of 8 bytes: 0x7FFFFFFF fits, while
// 0x80000005 would be read back as 5.
bool z48PDbRecordStore::Fits(int64_t field) const {
    // Wide positions are never negative, but a wide value may be anything.
    if (!IsUnique()) return field >= 0 && field < kLast;
    return m_database->GetPositionWidth() == 8 ? KeepsValues() || field >= 0 : field >= 0 && field <= UINT32_MAX;
}

// For a key with several records the chain must be loaded before. For a single one the index is
// ignored.
int64_t z48PDbRecordStore::GetPosition(const z48PDbKey& key, uint32_t index) const {
    if (IsSingle(key)) return GetSingle(key);
    return index < key.chain->positions.size() ? key.chain->positions[index] : -1;
}

int64_t z48PDbRecordStore::Store(z48PDbRecord& record) {
    if (!Fits(m_database->GetEnd())) return -1;
    return m_header->clusterSize ? WriteClusters(m_database->GetEnd(), true, record) : WritePlain(record);
}

// The record is put together in memory: a part of it never reaches the file, where a whole one may stand, and its
// length is known.
bool z48PDbRecordStore::Compose(z48PDbRecord& record, uint32_t linkSize) {
    const int64_t noLink = 0;
    // The link is zero until LinkBefore fills it, when another record follows.
    return m_buffer.Create(0, true) && (!linkSize || m_buffer.Write(&noLink, linkSize)) && record.Save(m_buffer);
}

bool z48PDbRecordStore::WriteBuffer(z48PStream& stream) const {
    const std::span<const uint8_t> bytes = m_buffer.GetBytes();
    return stream.Write(bytes.data(), static_cast<uint32_t>(bytes.size())) == bytes.size();
}

int64_t z48PDbRecordStore::WritePlain(z48PDbRecord& record) {
    if (!Compose(record, GetLinkSize())) return -1;
    const std::span<const uint8_t> bytes = m_buffer.GetBytes();
    if (!m_fixedSize) return m_database->Append(bytes);

    // A free place is taken without a look at its size, so all records of the table must be
    // equally long.
    if (!Z48_ASSERT(bytes.size() == m_fixedSize + GetLinkSize())) return -1;
    const int64_t free = m_header->freeRecord;
    if (!free) return m_database->Append(bytes);
    // The first W bytes of a free place hold the position of the next one, 0 at the end, and must
    // be read before the record covers them. With freeRecord 500 and 300 standing there, the
    // record goes to 500 and freeRecord becomes 300.
    int64_t next = 0;
    if (!m_database->ReadPosition(free, next) || !m_database->WriteAt(free, bytes)) return -1;
    m_header->freeRecord = next;
    return free;
}

// Over the chain that stands there, whose clusters are used again, or a new one at the end of the stream, which may go
// to free clusters instead. Answers the record's position.
int64_t z48PDbRecordStore::WriteClusters(int64_t chain, bool isNew, z48PDbRecord& record) {
    if (!Compose(record, 0) || !m_database->SeekTo(chain)) return -1;
    chain = m_clusters.BeginWriteCluster(GetLinkSize());
    if (chain < 0) return -1;
    const bool saved = WriteBuffer(m_clusters);
    const bool ended = m_clusters.EndCluster();
    m_database->ForgetEnd();
    const int64_t position = chain + m_database->GetPositionWidth();
    if (saved && ended && Fits(position)) return position;
    // Nothing refers to a new chain yet, so it can be given back. An old one still belongs to its
    // key and stays.
    if (isNew && m_database->SeekTo(chain)) m_clusters.FreeChain();
    return -1;
}

int64_t z48PDbRecordStore::StoreValue(int64_t value) {
    uint8_t bytes[2 * sizeof(int64_t)];
    z48PDbFieldWriter fields(bytes, m_database->GetPositionWidth());
    fields.Position(0);  // the link
    fields.Position(value);
    return Fits(m_database->GetEnd()) ? m_database->Append({bytes, fields.GetSize()}) : -1;
}

bool z48PDbRecordStore::ReadValue(int64_t position, int64_t& value) {
    return m_database->ReadPosition(position + GetLinkSize(), value);
}

// Clusters return to their own list, and records of fixed size go to the front of the header's.
// Other space, including that of stored values, is not used again; the flag just notes that there
// are holes.
void z48PDbRecordStore::Free(int64_t position) {
    if (m_header->clusterSize && !KeepsValues()) {
        if (m_database->SeekTo(position - m_database->GetPositionWidth())) m_clusters.FreeChain();
    } else if (m_fixedSize && !KeepsValues() && m_database->WritePosition(position, m_header->freeRecord)) {
        m_header->freeRecord = position;
    } else {
        m_header->flags |= z48PDbTableHeader::Holes;
    }
}
