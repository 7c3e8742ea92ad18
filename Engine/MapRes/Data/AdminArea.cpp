/*
 * Reads the record of one administrative area and spreads the names of the areas above it over
 * their levels.
 */
#include "Engine/MapRes/Data/AdminArea.h"

#include <bit>

#include "Platform/Core/Assert.h"
#include "Platform/IO/CompactInt.h"

bool TAdminArea::Read(z48PByteCursor& from) {
    constexpr uint32_t kNUM_ADM_PARENT_LEVELS = 4;
    *this = {};
    const uint32_t name = DecodeCompactInt(from);
    // The lowest bit announces an extra byte; the rest is the place of the name.
    if (name & 1) from.Skip(1);
    country = from.Read<uint8_t>();
    const uint32_t shape = from.Read<uint8_t>();
    const uint32_t parents = shape & 7;
    const uint32_t levels = shape >> 3;
    // The highest level bit is the area's own, the others are its parents'. Levels 01101 with two
    // parents fill names[0] and names[2], the area itself takes names[3], and treeType becomes 3.
    const auto above = static_cast<uint32_t>(levels ? std::popcount(levels) - 1 : 0);
    const bool isSound = Z48_ASSERT_AS(parents <= kNUM_ADM_PARENT_LEVELS, "nLevels <= kNUM_ADM_PARENT_LEVELS");
    Z48_ASSERT_AS(parents == above, "nLevels == 0");

    uint32_t level = 0;
    for (uint32_t i = 0; i < parents; ++i) {
        const uint32_t parent = DecodeCompactInt(from);
        // Parents that can't be placed are still read, so the next record begins where it should.
        if (!isSound || i >= above) continue;
        while (!(levels >> level & 1)) ++level;
        names[level++] = parent;
    }
    treeType = static_cast<uint8_t>(level);
    if (levels) names[std::bit_width(levels) - 1] = name >> 1;
    treeOffset = DecodeCompactInt(from);
    return from.Ok() && isSound;
}
