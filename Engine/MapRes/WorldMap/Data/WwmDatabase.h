// One world map database: its header, and the squares that it holds. See WwmFormat.h for the layout.
//
// Every count, size and place that the file tells is checked before it is used. Data that is missing or damaged fails
// the call with a line in the log; what stands before the damage has been handed out by then.
//
// The tables of a level are read when its first square is asked for, and stay. A database is used by one thread at a
// time; another one opens the file for itself, which costs no more than the header.
#pragma once

#include <functional>
#include <memory>

#include "Engine/MapRes/WorldMap/Data/WwmRecords.h"
#include "Platform/IO/CachedFileStream.h"

enum class EWwmError : int32_t {
    None = 0,
    AlreadyOpen = 1,
    FileOpen = 2,
    NoVersion = 3,
    WrongVersion = 4,
    NoHeader = 5,
    // Three for each kind of data: its sizes, its presence bits, its blocks.
    Nodes = 6,
    Borders = 9,
    Lands = 12,
    Waters = 15,
    Text = 18,
};

enum class EWwmKind : uint32_t { Nodes, Borders, Lands, Waters, WaterNames, Textures };

class CWwmDatabase : public z48PHeapObject {
public:
    using TAreaVisitor = std::function<void(const CZ48WWmInfo::TAreaRecord& area)>;
    using TNodeVisitor = std::function<void(const CZ48WWmInfo::TNodeRecord& node)>;

    static bool IsVersionSupported(uint32_t version);
    static const char* GetErrorText(EWwmError error);

    // The database begins somewhere in the stream.
    EWwmError Open(std::unique_ptr<z48PStream> stream, int64_t start = 0);
    // For the overlay of a base that has a single level: its second level, which matches that one, becomes its lowest.
    void UseSecondLevelAsLowest();
    // As it is in a base that has a single level.
    void SetBordersHaveKey(bool haveKey) { m_bordersHaveKey = haveKey; }

    const TWwmHeader& GetHeader() const { return m_header; }
    uint32_t GetSquaresPerRow(uint32_t level) const;
    vec2i GetSquareCorner(uint32_t square, uint32_t level) const;

    // A square without data succeeds. The kind is one of borders, lands, waters and names of waters. A visitor may ask
    // for names but not for another square.
    bool ReadAreas(EWwmKind kind, uint32_t square, uint32_t level, const TAreaVisitor& visit);
    bool ReadNodes(uint32_t square, const TNodeVisitor& visit);
    // The node that stands at that place among those of all squares.
    bool ReadNode(uint32_t offset, CZ48WWmInfo::TNodeRecord& node);
    // An image file, valid until the next call; empty when the square has none.
    bool ReadTexture(uint32_t square, uint32_t level, std::span<const uint8_t>& image);

    // The tables that tell where the squares lie, unless they are there.
    bool LoadBlocks(EWwmKind kind, uint32_t level);

    uint64_t GetSize() const { return m_size; }
    // Any bytes of the database. What lies beyond its end, or does not come, fails.
    bool Read(uint64_t position, std::span<uint8_t> to);
    // As many as there are.
    std::span<const uint8_t> ReadUpTo(uint64_t position, std::span<uint8_t> to);
    // A table of a size that the file tells. The message is for the log when memory runs out.
    bool ReadTable(uint64_t position, uint64_t size, z48std::vector<uint8_t>& table, const char* noMemory);

private:
    struct TBlock {
        uint32_t square;
        uint32_t size;
        uint64_t position;  // in the database
    };
    struct TBlocks {
        bool isLoaded = false;
        z48std::vector<TBlock> list;  // by square, and so by position
    };
    struct TTables {
        TWwmTable blocks, sizes, presence;
    };
    enum EStep : int32_t { Sizes, Presence, Blocks };

    bool OpenPieces();
    static bool Refuse();
    bool CheckGrid();
    TTables GetTables(EWwmKind kind, uint32_t level) const;
    TWwmSquare GetSquare(uint32_t square, uint32_t level) const;
    // The bytes of the square, none when it has no data.
    bool ReadBlock(EWwmKind kind, uint32_t square, uint32_t level, std::span<const uint8_t>& bytes);
    static bool Fail(EWwmKind kind, EStep step, uint32_t square, uint32_t level);

    std::unique_ptr<z48PStream> m_stream;
    z48PChunkReader m_pieces;  // for what is small: a lost sector can hold hundreds of names and squares
    int64_t m_start = 0;
    uint64_t m_size = 0;
    TWwmHeader m_header{};
    bool m_bordersHaveKey = true;
    TBlocks m_blocks[6][kWwmLevels];
    z48std::vector<uint8_t> m_block;  // the last one read
    CWwmRecords m_records;
};
