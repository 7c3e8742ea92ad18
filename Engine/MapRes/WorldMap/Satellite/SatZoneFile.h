// The file of one zone of satellite squares. All numbers are little-endian.
//
//     a table, filled up to whole sectors    32 bits for each square of the zone: where its record begins, or 0
//     records, each on a sector              the square's id in 64 bits, the size of its image in 32, a JPEG image
//
// Records are only added, and enter the table when they are whole: what an interruption leaves, nothing points to.
#pragma once

#include <optional>
#include <span>

#include "Engine/MapRes/WorldMap/Satellite/SatSquareId.h"
#include "Platform/IO/FileStream.h"

class CTempTilesFolder;
class z48POffscreen;

// A part of a square's record, as it comes from the server. The first one holds id and size at least.
struct TSatSquarePiece {
    TSatSquareId square;
    std::span<const uint8_t> bytes;
    bool isFirst = true;
    bool isLast = true;
};

enum class ESatRead : uint8_t {
    Loaded,
    Absent,
    Damaged,
    Failed,  // for now: the card or the memory is not there
};

enum class ESatWrite : uint8_t {
    Added,
    Refused,
    NoRoom,  // the same piece may be tried again
};

class CSatZoneFile {
public:
    CSatZoneFile(CTempTilesFolder& folder, TSatSquareId zone) : m_folder(folder), m_zone(zone) {}

    bool Open(z48PWTextRef path, z48PBinFile::EMode mode) { return m_file.Open(path, mode); }
    bool IsOpen() const { return m_file.IsOpen(); }
    TSatSquareId GetZone() const { return m_zone; }

    // 0 for a square that is absent; nothing when the file can't be read.
    std::optional<uint32_t> GetTileOffset(uint32_t tile);
    // A square without an image leaves it empty.
    ESatRead ReadSquare(TSatSquareId square, z48POffscreen& image);
    bool EraseTile(uint32_t tile) { return SetTileOffset(tile, 0); }

    // A first piece takes the place of a square that was not finished.
    ESatWrite Append(const TSatSquarePiece& piece);
    bool IsWriting() const { return m_writing.has_value(); }
    void AbandonSquare() { m_writing.reset(); }

private:
    struct TWriting {
        TSatSquareId square;
        int64_t position;  // of the next piece
        int64_t leastEnd;  // of the record
    };

    int64_t GetHeaderSize() const;
    bool SetTileOffset(uint32_t tile, uint32_t offset);
    ESatRead ReadImage(uint32_t size, z48POffscreen& image);

    ESatWrite PrepareForWriting();
    bool EraseCutRecords();
    ESatWrite BeginSquare(const TSatSquarePiece& piece);
    bool WriteAt(int64_t position, std::span<const uint8_t> bytes);
    void CountGrowth(int64_t sizeBefore);
    bool CommitTile();

    CTempTilesFolder& m_folder;
    const TSatSquareId m_zone;
    z48PBinFile m_file;
    int64_t m_end = 0;  // where the next record begins; 0 until one is written
    std::optional<TWriting> m_writing;
};
