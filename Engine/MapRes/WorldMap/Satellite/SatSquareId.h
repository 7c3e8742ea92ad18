// Which part of the earth does a satellite square show, and in which file does it lie?
//
// Level 0 has two squares, the western and the eastern half of the earth, and each level halves the sides. Columns
// count from the date line eastward, rows from the south pole. Ids sort by level first, the coarsest in front.
#pragma once

#include <compare>
#include <cstdint>

#include "Platform/Geometry/Envelope.h"

class z48PStream;

class TSatSquareId {
public:
    static constexpr int32_t kFinestLevel = 18;

    constexpr TSatSquareId() = default;
    // As files and the server have it.
    explicit constexpr TSatSquareId(uint64_t word) : m_word(word) {}
    constexpr TSatSquareId(int32_t x, int32_t y, int32_t level)
        : m_word((static_cast<uint64_t>(x) & kMask) | (static_cast<uint64_t>(y) & kMask) << kBits |
                 static_cast<uint64_t>(level) << 2 * kBits) {}
    // For a place on the earth.
    static TSatSquareId At(const vec2i& place, int32_t level);
    // The columns and rows that a part of the earth touches; the upper ends do not belong to them.
    static recti GetRange(const recti& area, int32_t level);

    constexpr uint64_t GetWord() const { return m_word; }
    constexpr uint32_t GetHigh() const { return static_cast<uint32_t>(m_word >> 32); }
    constexpr uint32_t GetLow() const { return static_cast<uint32_t>(m_word); }
    constexpr int32_t GetX() const { return static_cast<int32_t>(m_word & kMask); }
    constexpr int32_t GetY() const { return static_cast<int32_t>(m_word >> kBits & kMask); }
    constexpr int32_t GetLevel() const { return static_cast<int32_t>(m_word >> 2 * kBits); }
    constexpr bool IsValid() const {
        return GetLevel() <= kFinestLevel && GetX() < 2 << GetLevel() && GetY() < 1 << GetLevel();
    }
    constexpr auto operator<=>(const TSatSquareId&) const = default;

    // So many levels coarser; itself where there is no such level.
    constexpr TSatSquareId GetAncestor(int32_t levels) const {
        return levels > GetLevel() ? *this : TSatSquareId(GetX() >> levels, GetY() >> levels, GetLevel() - levels);
    }
    // The shift moves it eastward, round the earth.
    recti GetSquareRect(int32_t shift = 0) const;
    recti GetFineRect() const;  // in 1/32 map units

private:
    static constexpr int32_t kBits = 29;
    static constexpr uint64_t kMask = (uint64_t{1} << kBits) - 1;

    uint64_t m_word = 0;
};

// A zone is a square on level 0, 3, 7 or 13 with its descendants above the next of these levels. Its squares are
// numbered from the finest level to the coarsest, each level in rows from the south. Ids must be valid.
struct TSatZoneLayout {
    struct TPlace {
        TSatSquareId zone;
        uint32_t tile = 0;
        bool operator==(const TPlace&) const = default;
    };

    static TPlace GetZone(TSatSquareId square);
    static uint32_t GetTileCount(TSatSquareId zone);
    // From a reply of the server. False also for a square that the earth does not have.
    static bool ReadSquareKey(z48PStream& stream, TSatSquareId& square, TPlace& place);
};
