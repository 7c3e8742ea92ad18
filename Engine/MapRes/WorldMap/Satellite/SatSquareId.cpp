/*
 * Converts between places on the map, satellite squares and their positions in zone files. Sides
 * of squares are computed with 16 bits of fraction, because on fine levels they need not be whole
 * map units. GetZone and GetTileCount both rest on the table of level ranges, which therefore
 * fixes the layout of files that exist already.
 */
#include "Engine/MapRes/WorldMap/Satellite/SatSquareId.h"

#include <algorithm>

#include "Engine/MapRes/WorldMap/WorldGrid.h"
#include "Platform/IO/StreamBase.h"

namespace {

constexpr int32_t kCellBits = 16;  // of fractions

constexpr int64_t GetCell(int32_t level) {
    return (int64_t{kWorldWidth} << kCellBits) >> (level + 1);
}

struct TLevelRange {
    int32_t top;
    int32_t bottom;
};

TLevelRange GetLevelRange(int32_t level) {
    constexpr TLevelRange kRanges[] = {{13, TSatSquareId::kFinestLevel}, {7, 12}, {3, 6}, {0, 2}};
    // The ranges run from fine to coarse, so the first whose top is not below the level is not
    // enough: the level must have reached the top. Level 8 fails 13 and stops at 7.
    return *std::ranges::find_if(kRanges, [level](const TLevelRange& range) { return level >= range.top; });
}

// In a zone, on so many levels from its top.
constexpr uint32_t CountSquares(int32_t levels) {
    // The sum 1 + 4 + 16 and so on: three levels give (64 - 1) / 3 = 21.
    return ((1u << 2 * levels) - 1) / 3;
}

}  // namespace

TSatSquareId TSatSquareId::At(const vec2i& place, int32_t level) {
    const recti range = GetRange({place, place}, level);
    return {range.minX, range.minY, level};
}

recti TSatSquareId::GetRange(const recti& area, int32_t level) {
    const int64_t cell = GetCell(level);
    const auto count = [cell](int32_t at, int32_t origin, int64_t roundUp) {
        return static_cast<int32_t>((((int64_t{at} - origin) << kCellBits) + roundUp) / cell);
    };
    // Lower ends round down and upper ends up: an area from 1.2 to 3.0 cells gives 1 to 3, thus
    // columns 1 and 2.
    return {count(area.minX, kWorldBox.minX, 0), count(area.minY, kWorldBox.minY, 0),
            count(area.maxX, kWorldBox.minX, cell - 1), count(area.maxY, kWorldBox.minY, cell - 1)};
}

recti TSatSquareId::GetSquareRect(int32_t shift) const {
    const auto edge = [cell = GetCell(GetLevel())](int32_t index) {
        // Rounded to the nearest unit. Neighbours compute their common edge from the same index,
        // so no gap opens between them.
        return static_cast<int32_t>((cell * index + (1 << (kCellBits - 1))) >> kCellBits);
    };
    return recti(edge(GetX()), edge(GetY()), edge(GetX() + 1), edge(GetY() + 1)) + kWorldBox.GetMin() + vec2i(shift, 0);
}

recti TSatSquareId::GetFineRect() const {
    constexpr int32_t kFineBits = 5;
    const auto edge = [cell = GetCell(GetLevel())](int32_t index) {
        return static_cast<int32_t>(cell * index >> (kCellBits - kFineBits));
    };
    return recti(edge(GetX()), edge(GetY()), edge(GetX() + 1), edge(GetY() + 1)) +
           kWorldBox.GetMin() * (1 << kFineBits);
}

TSatZoneLayout::TPlace TSatZoneLayout::GetZone(TSatSquareId square) {
    const int32_t depth = square.GetLevel() - GetLevelRange(square.GetLevel()).top, side = 1 << depth;
    const TSatSquareId zone = square.GetAncestor(depth);
    // A zone from level 7 to 12 has 1365 squares. For level 8 the depth is 1, so 1365 - 5 = 1360
    // finer ones come first and its four squares are 1360 to 1363; the zone's own square is 1364.
    const uint32_t finer = GetTileCount(zone) - CountSquares(depth + 1);
    return {zone, finer + static_cast<uint32_t>(square.GetY() % side * side + square.GetX() % side)};
}

uint32_t TSatZoneLayout::GetTileCount(TSatSquareId zone) {
    const TLevelRange range = GetLevelRange(zone.GetLevel());
    return CountSquares(range.bottom - range.top + 1);
}

bool TSatZoneLayout::ReadSquareKey(z48PStream& stream, TSatSquareId& square, TPlace& place) {
    uint64_t word = 0;
    if (!stream.Read(word) || !TSatSquareId(word).IsValid()) return false;
    square = TSatSquareId(word);
    place = GetZone(square);
    return true;
}
