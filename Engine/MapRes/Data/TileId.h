// Names one tile of a map.
//
// A map is divided into square tiles, coarsest on level 0 and finest on level N. Columns count from the west edge and
// rows from the south edge; a tile has four children on the next level.
#pragma once

#include <compare>
#include <cstdint>
#include <functional>

class TTileId {
public:
    static constexpr uint32_t kMaxAcross = 1 << 13;  // columns or rows of a level

    constexpr TTileId() = default;  // no tile
    constexpr TTileId(uint32_t column, uint32_t row, uint32_t level)
        : m_word((column & (kMaxAcross - 1)) | (row & (kMaxAcross - 1)) << 13 | level << 26) {}

    // As files, the map server and the search know it. All bits set mean no tile.
    static constexpr TTileId FromWord(uint32_t word) {
        TTileId tile;
        tile.m_word = word;
        return tile;
    }
    constexpr uint32_t GetWord() const { return m_word; }

    constexpr bool IsValid() const { return m_word != kNone; }
    constexpr uint32_t GetColumn() const { return m_word & (kMaxAcross - 1); }
    constexpr uint32_t GetRow() const { return m_word >> 13 & (kMaxAcross - 1); }
    constexpr uint32_t GetLevel() const { return m_word >> 26; }

    // The tile of that level, which is no finer one, that this tile lies in.
    constexpr TTileId GetAncestor(uint32_t level) const {
        const uint32_t steps = GetLevel() - level;
        return {GetColumn() >> steps, GetRow() >> steps, level};
    }
    constexpr TTileId GetParent() const { return GetAncestor(GetLevel() - 1); }
    // Each 0 or 1, from the west and from the south.
    constexpr TTileId GetChild(uint32_t column, uint32_t row) const {
        return {GetColumn() << 1 | column, GetRow() << 1 | row, GetLevel() + 1};
    }

    constexpr auto operator<=>(const TTileId&) const = default;

private:
    static constexpr uint32_t kNone = UINT32_MAX;
    uint32_t m_word = kNone;
};

template <>
struct std::hash<TTileId> {
    size_t operator()(TTileId tile) const noexcept { return tile.GetWord(); }
};
