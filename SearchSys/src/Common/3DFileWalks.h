// Going over all links or all points of a tile, and over the tiles around a place. For the readers of C3DFile.
#pragma once

#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Common/NodeRecord.h"

//     CLinkWalk links(file, "GetTileLinks", flags);
//     if (links.Open(tile) != IReader::Success) ...
//     while (links.Next()) use(links.Get(), links.GetClass());
//
//     if (links.IsBroken()) ...
//
// Damaged records are left out, with a message that names the search. Where the end of one cannot be told, the rest of
// the tile is lost and the walk is broken.
class C3DFile::CLinkWalk {
public:
    CLinkWalk(C3DFile& file, const char* search, uint16_t flags)
        : m_file(file), m_thread(file.m_threads.Get()), m_search(search), m_flags(flags) {}

    // NoResult for a tile without roads.
    TReadMapError Open(TTileId tile);
    bool Next();
    bool IsBroken() const { return m_isBroken; }

    TLinkAllData& Get() { return m_thread.link; }
    uint8_t GetClass() const { return m_class; }
    TLocAddressRecord& GetAddress() { return m_address; }  // with kRLT_ADDRESS
    TTileId GetNameTile() const { return m_roads.nameTile; }

private:
    static constexpr uint8_t kClasses = 11;

    C3DFile& m_file;
    TThread& m_thread;
    const char* const m_search;
    const uint16_t m_flags;
    TRoads m_roads;
    std::array<uint32_t, kClasses> m_left{};  // links of each class that are still to come
    uint8_t m_class = 0;
    z48PByteCursor m_from;
    bool m_isBroken = false;
    TLocAddressRecord m_address;
};

class C3DFile::CNodeWalk {
public:
    CNodeWalk(C3DFile& file, const char* search) : m_file(file), m_thread(file.m_threads.Get()), m_search(search) {}

    // NoResult for a tile without points.
    TReadMapError Open(TTileId tile);
    // The next point up to that type.
    bool Next(uint8_t lastType);
    bool IsBroken() const { return m_isBroken; }

    const TNodeAllData& Get() const { return m_node; }
    uint32_t GetPosition() const { return m_position; }
    TTileId GetNameTile() const { return m_nameTile; }

private:
    C3DFile& m_file;
    TThread& m_thread;
    const char* const m_search;
    TTileId m_nameTile;
    uint32_t m_section = 0;   // its position
    uint32_t m_position = 0;  // of the point
    uint32_t m_names = TTileSection::kNone;
    uint32_t m_administrative = TTileSection::kNone;
    vec2i m_origin;
    uint32_t m_left = 0;
    int32_t m_type = -1;
    z48PByteCursor m_from;
    bool m_isBroken = false;
    TNodeAllData m_node;
};

// The finest tiles around a place, each once, in squares that grow.
class C3DFile::CTileRings {
public:
    explicit CTileRings(C3DFile& file) : m_file(file) {}

    // Finds the tiles that the square, in absolute map units, adds. False when the map cannot be searched.
    bool Grow(const recti& square);
    std::span<const TTileId> GetTiles() const { return m_tiles; }

private:
    C3DFile& m_file;
    z48std::vector<TTileId> m_tiles;
    z48std::unordered_set<TTileId> m_seen;
};
