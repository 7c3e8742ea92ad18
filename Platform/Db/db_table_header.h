// The header of a B-tree table.
#pragma once

#include <cstdint>
#include <cstring>

#include "Platform/Db/db_format.h"

struct z48PDbTableHeader {
    static constexpr size_t kMaxSize = 70;  // with wide positions and clusters

    enum EVersion : uint8_t {
        Unsigned = 0,  // the oldest tables begin without a signature
        Plain = 1,
        Reserving = 2,  // nodes get their space several at a time
    };
    enum EFlags : uint32_t {
        UniqueKeys = 1,    // one record a key
        InlineValues = 2,  // a value in place of a record
        ReuseRecords = 4,  // deleted records are listed and their space is used again
        Holes = 8,         // space of deleted records is lost until the table is copied
    };

    EVersion version = Reserving;
    int64_t root = 0;
    uint32_t flags = 0;
    uint32_t clusterSize = 0;   // 0: records lie in one piece
    int64_t freeCluster = -1;   // -1 for none
    uint32_t reserveStep = 0;   // nodes that get their space together; 0 and 1 mean each on its own
    int64_t reserveNext = 0;    // the next one that is not in use
    uint32_t reserveCount = 0;  // how many there are from it on
    uint32_t keyCount = 0;
    uint32_t recordCount = 0;
    int64_t freeNode = 0;    // each free one begins with the position of the next, 0 for none
    int64_t freeRecord = 0;  // likewise

    bool Has(EFlags flag) const { return (flags & flag) != 0; }

    template <class Fields>
    void Describe(Fields& fields) {
        if (version != Unsigned) {
            char signature[4] = {'A', 'S', 'B', 'T'};
            auto digit = static_cast<uint8_t>('0' + version);
            uint8_t end = 0;
            fields.Bytes(signature, sizeof signature);
            fields.Value(digit);
            fields.Value(end);
            version = digit == '1' ? Plain : Reserving;
            if (std::memcmp(signature, "ASBT", 4) != 0 || digit != '0' + version || end) fields.Fail();
        }
        fields.Position(root);
        fields.Value(flags);
        fields.Value(clusterSize);
        if (clusterSize) fields.Link(freeCluster);
        if (version == Reserving) {
            fields.Value(reserveStep);
            fields.Position(reserveNext);
            fields.Value(reserveCount);
        }
        fields.Value(keyCount);
        fields.Value(recordCount);
        fields.Position(freeNode);
        fields.Position(freeRecord);
    }
};
