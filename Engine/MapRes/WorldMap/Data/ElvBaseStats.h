// What a run that packs elevation tiles achieves: counts and compression, in all and by level, and a report of each
// tile in a file if one is wanted.
#pragma once

#include <array>
#include <optional>

#include "Platform/IO/FileStream.h"

class CElvBaseStats : public z48PHeapObject {
public:
    // An empty path asks for no report. False when the file cannot be written.
    bool Init(uint32_t levelCount, z48PWTextRef reportPath);

    // Names the tile that is packed next by its key: 14 bits of column, 13 of row, 5 of level.
    void SetTile(uint32_t key) { m_key = key; }
    // Around the packing of a tile that takes that many bytes as it stands.
    void BeginTile(const z48PStream& out, uint32_t rawBytes);
    void EndTile(const z48PStream& out, bool noData);

    // Ends the report. The database is the one that the tiles went to, or null.
    void WriteReport(const z48PStream* database);

private:
    struct TCounts {
        int32_t tiles = 0;
        int32_t noDataTiles = 0;
        int64_t rawBytes = 0;
        int64_t packedBytes = 0;
    };

    void Print(const char* format, ...) __attribute__((format(printf, 2, 3)));

    z48PBinFile m_report;
    uint32_t m_levelCount = 0;
    std::array<TCounts, 32> m_levels;
    TCounts m_total;
    std::optional<uint32_t> m_key;
    uint32_t m_rawBytes = 0;  // of the tile being packed
    int64_t m_start = 0;
};
