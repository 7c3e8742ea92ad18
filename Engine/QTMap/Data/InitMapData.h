// The package with which a map of the map server is opened: what must be known before its first tile is read.
//
// It is kept in the folder of temporary tiles as "map_version.map": a byte that tells its contents, then blocks, each
// behind its length. The map itself knows what is in them.
#pragma once

#include <cstdint>
#include <span>

#include "Platform/Core/Platform.h"
#include "Platform/IO/ByteCursor.h"

class z48PStream;

class CInitMapData {
public:
    // The blocks lie in this order; the two codes come behind the block of data.
    enum EContent : uint8_t {
        BaseValues = 0x04,
        Names = 0x08,  // how names are stored, and the codes of roads and of words for the search
        Info = 0x40,   // CZ48MapInfo
        DataBlock = 0x20,
        Buildings = 0x10,
    };

    // The newest version there is.
    bool Load(z48PWTextRef folder, uint32_t mapId);
    // Up to the end of the stream.
    bool Load(z48PStream& from);
    bool Load(uint8_t contents, z48PStream& blocks);

    bool Has(EContent content) const { return m_contents & content; }
    // The next block, which lives as long as this object. False when the package ends within it.
    bool GetNextData(std::span<const uint8_t>& data);
    void GoToBegin();

    // In the place of the package of that version.
    bool Save(z48PWTextRef folder, uint32_t mapId, uint32_t version) const;

private:
    CMemBuffer m_bytes;
    z48PByteCursor m_next;
    uint8_t m_contents = 0;  // bits of EContent
};
