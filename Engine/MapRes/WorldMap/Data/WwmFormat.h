// How the world map database is laid out. Everything is little-endian.
//
// A database may start anywhere in a larger file: at its start stands the version, then the header; all offsets count
// from that start. The world is cut into a grid of squares, row by row from the south-west corner, on three levels of
// which level 0 has the smallest. Each kind of data has three tables for each level:
//
//     blocks     the data of all squares that have any, one block behind the other
//     sizes      a byte that tells how the sizes are packed, then the size of each block
//     presence   one bit for each square, the lowest first: whether it has a block
#pragma once

#include <cstddef>
#include <cstdint>

#include "Platform/IO/ByteCursor.h"

struct TWwmTable {
    uint32_t offset;
    uint32_t count;
    uint32_t size;  // in bytes
};

constexpr uint32_t kWwmLevels = 3;
// Squares are numbered below it, everywhere in the engine.
constexpr uint32_t kWwmNoSquare = 16383;

struct TWwmTables {
    TWwmTable blocks[kWwmLevels];
    TWwmTable sizes[kWwmLevels];
    TWwmTable presence[kWwmLevels];
};

struct TWwmHeader {
    enum EFlag : uint32_t {
        HasTriangles = 1,  // lands and waters come with their triangles
        PlainLands = 2,    // lands are never drawn with textures
        SingleLevel = 4,   // of the base database: see CWwmDatabase::UseSecondLevelAsLowest
    };

    uint32_t squareCount[kWwmLevels];
    uint32_t squareSize[kWwmLevels];  // length of a side
    int32_t minX;
    int32_t minY;
    int32_t maxX;
    uint32_t unused[2];
    uint32_t unknown[kWwmLevels];
    uint32_t maxPoints[kWwmLevels];  // of one area or border
    TWwmTables lands;
    TWwmTables borders;
    TWwmTables waters;
    TWwmTables waterNames;
    TWwmTable nodes;  // cities, on level 0 only
    TWwmTable nodeSizes;
    TWwmTable nodePresence;
    TWwmTable nameVariants;
    TWwmTable texts;
    TWwmTable languages;
    TWwmTable nameIndex;
    TWwmTables textures;
    uint32_t flags;
    uint32_t textureSide;  // pixels
};
static_assert(offsetof(TWwmHeader, lands) == 4 * 17 && offsetof(TWwmHeader, nodes) == 4 * 125 &&
              offsetof(TWwmHeader, textures) == 4 * 146 && sizeof(TWwmHeader) == 4 * 175);

// Besides the compact numbers of Platform/IO/CompactInt.h the records hold two forms of their own.

namespace z48WwmDetail {

inline uint32_t ReadNumber(z48PByteCursor& from, uint32_t length) {
    uint32_t value = 0, shift = 0;
    for (const uint8_t byte : from.ReadBytes(length)) {
        value |= uint32_t{byte} << shift;
        shift += 8;
    }
    return value;
}

inline uint32_t PeekByte(const z48PByteCursor& from) {
    return from.AtEnd() ? 0 : *from.Current();
}

}  // namespace z48WwmDetail

// Kind 0 is a plain byte. Kind 1 has 7 bits and ends with its first byte when bit 0 is set, else it has 15. In kind 2
// the lowest two bits are the length, and 0 stands for four bytes.
inline uint32_t DecodePackedUInt(z48PByteCursor& from, uint32_t kind) {
    const uint32_t first = z48WwmDetail::PeekByte(from);
    if (kind == 0) return z48WwmDetail::ReadNumber(from, 1);
    if (kind == 1) return z48WwmDetail::ReadNumber(from, first & 1 ? 1 : 2) >> 1;
    return z48WwmDetail::ReadNumber(from, first & 3 ? first & 3 : 4) >> 2;
}

// The lowest two bits are the number of further bytes, bit 2 is the sign and the rest the magnitude.
inline int32_t ReadPackedInt(z48PByteCursor& from) {
    const uint32_t word = z48WwmDetail::ReadNumber(from, 1 + (z48WwmDetail::PeekByte(from) & 3));
    const auto magnitude = static_cast<int32_t>(word >> 3);
    return word & 4 ? -magnitude : magnitude;
}
