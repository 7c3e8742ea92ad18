// The records of a key, and how they lie in the database's stream.
//
// A node stores one field of W bytes for each key:
//     unique keys     the record's position, or the value itself in tables that keep values
//     one record      the same with bit 31 set
//     more records    the first record's position
// Where keys may have several records, each record begins with a link of W bytes to the next one. Bit 31 in a link says
// that the next one is the last; the last record's own link means nothing. So positions in such tables stay below 2 GB.
// A table that keeps values stores them as records of W bytes as soon as a key has more than one.
//
// A record lies in one piece or, in tables with clusters, in a chain of them.
#pragma once

#include <cstdint>
#include <memory>

#include "Platform/Core/Z48Std.h"
#include "Platform/Db/db_database.h"
#include "Platform/Db/db_record.h"
#include "Platform/Db/db_table_header.h"
#include "Platform/IO/ClusterStream.h"

// What a node knows of a key's records.
struct z48PDbKey {
    struct TChain : z48PHeapObject {
        z48std::vector<int64_t> positions;
    };

    int64_t field = 0;
    // Where all of them lie, once that was needed. Only for keys with more than one.
    std::unique_ptr<TChain> chain;
};

// Stores, finds and frees the records of one table. What changes a key's field is for the caller to save with the node.
class z48PDbRecordStore {
public:
    static constexpr uint32_t kMaxClusterSize = 1 << 16;

    // The size of every record, where they have one; otherwise 0.
    bool Open(z48PDbDatabase& database, z48PDbTableHeader& header, uint32_t fixedSize);
    void Close() { m_clusters.Close(); }
    bool RefreshStream();
    // Takes what only the clusters know into the header.
    void UpdateHeader();

    // 0 when the records can't be found.
    uint32_t GetCount(z48PDbKey& key);
    bool Read(z48PDbKey& key, uint32_t index, z48PDbRecord& record);
    // Without clusters the new content is no longer than the old.
    bool Rewrite(z48PDbKey& key, uint32_t index, z48PDbRecord& record);
    // For a new key.
    bool AddFirst(z48PDbKey& key, z48PDbRecord& record);
    // Behind the records that the key has.
    bool AddFurther(z48PDbKey& key, z48PDbRecord& record);
    // One of several.
    bool Remove(z48PDbKey& key, uint32_t index);
    // Gives back the space of all records of a key that is to go.
    void FreeAll(z48PDbKey& key);

private:
    static constexpr int64_t kLast = int64_t{1} << 31;

    bool KeepsValues() const { return m_header->Has(z48PDbTableHeader::InlineValues); }
    bool IsUnique() const { return m_header->Has(z48PDbTableHeader::UniqueKeys); }
    uint32_t GetLinkSize() const { return IsUnique() ? 0 : m_database->GetPositionWidth(); }
    // Whether a field can hold the position or value.
    bool Fits(int64_t field) const;

    bool IsSingle(const z48PDbKey& key) const { return IsUnique() || (!key.chain && (key.field & kLast) != 0); }
    int64_t AsSingle(int64_t field) const { return IsUnique() ? field : field | kLast; }
    int64_t GetSingle(const z48PDbKey& key) const { return IsUnique() ? key.field : key.field & (kLast - 1); }
    bool LoadChain(z48PDbKey& key);
    bool LinkBefore(const z48std::vector<int64_t>& positions, size_t index);
    int64_t GetPosition(const z48PDbKey& key, uint32_t index) const;  // -1 beyond the last record

    // Into the buffer, behind a link of that size.
    bool Compose(z48PDbRecord& record, uint32_t linkSize);
    bool WriteBuffer(z48PStream& stream) const;
    int64_t Store(z48PDbRecord& record);
    int64_t WritePlain(z48PDbRecord& record);
    int64_t WriteClusters(int64_t chain, bool isNew, z48PDbRecord& record);
    int64_t StoreValue(int64_t value);
    bool ReadValue(int64_t position, int64_t& value);
    void Free(int64_t position);

    z48PDbDatabase* m_database = nullptr;
    z48PDbTableHeader* m_header = nullptr;
    z48PClusterStream m_clusters;
    z48PBinMem m_buffer;  // a record on its way to the stream
    uint32_t m_fixedSize = 0;
};
