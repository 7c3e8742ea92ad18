// The terrain of the world map: elevation tiles in any number of files, each for a range of tile columns.
//
// A tile is known by 64 bits: its column (29), its row (29) and its level (6). A file stores it under 32 of them, so
// that columns 16384 apart share a key; the ranges of the files keep them apart.
#pragma once

#include <cstdint>
#include <memory>

#include "Engine/MapRes/WorldMap/Data/ElvTile.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Db/db_table.h"

// The table "ELV_TABLE" of one file.
class CElvTable : public z48PDbTable<uint32_t, 33> {
public:
    static constexpr uint32_t kDeepestLevel = 13;

    static uint32_t GetKey(uint64_t tile);

    ~CElvTable() override { Close(); }

    // The columns that the file covers, counted on the deepest level. They are stored with the table.
    void SetColumns(uint32_t first, uint32_t last);
    bool Covers(uint64_t tile) const;

private:
    bool WriteOwnerHeader(z48PStream& stream) override;
    bool ReadOwnerHeader(z48PStream& stream) override;

    uint32_t m_unused = 0;  // kept as it was read
    uint32_t m_firstColumn = UINT32_MAX;
    uint32_t m_lastColumn = 0;
};

class CElvDatabaseSet : public z48PHeapObject {
public:
    ~CElvDatabaseSet() { Close(); }

    // All files of a folder whose names begin as the path does: "Terrain/World" stands for "Terrain/World_*.db". The
    // cache size is for each of them. False when one does not open; those before it stay open.
    bool Open(z48PWTextRef basePath, size_t cacheSize, bool readOnly);
    void Close();

    // The tile in the size that was set for it; flat and at sea level where nothing is stored.
    void GetTile(uint64_t id, CElvTile& tile);
    // False where nothing is stored.
    bool GetTileHeader(uint64_t id, int16_t& max, int16_t& min);

private:
    struct TFile : z48PHeapObject {
        z48PDbDatabase database{z48PDbDatabase::EPositions::Bits64};
        CElvTable table;
    };

    CElvTable* FindTable(uint64_t id);
    bool ReadTile(uint64_t id, CElvTile& tile);

    z48std::vector<std::unique_ptr<TFile>> m_files;
};
