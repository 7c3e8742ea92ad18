// The squares into which one level of the world map cuts the earth, numbered row by row from the south-west.
#pragma once

#include <algorithm>
#include <array>

#include "Platform/Geometry/MapUnits.h"

// How far to the east lies each of the copies in which the earth is drawn.
inline constexpr std::array<int32_t, 3> kWorldCopyShifts = {0, -kWorldWidth, kWorldWidth};

class CWorldGrid {
public:
    // With smaller squares there would be more than the database can number.
    static constexpr bool IsSideUsable(int32_t side) { return side >= kWorldWidth / 181 && side <= kWorldWidth; }

    explicit constexpr CWorldGrid(int32_t side) : m_side(side) {}

    constexpr uint32_t GetSquaresPerRow() const { return static_cast<uint32_t>(kWorldWidth / m_side); }

    // Beyond the date line the earth goes on at its other end. Its eastern and northern edges belong to the last
    // squares.
    constexpr uint32_t GetSquareIndex(vec2i point) const {
        if (point.x < kWorldBox.minX) point.x += kWorldWidth;
        if (point.x > kWorldBox.maxX) point.x -= kWorldWidth;
        return GetSquareAt(GetColumn(point.x), GetRow(point.y));
    }
    constexpr uint32_t GetSquareAt(int32_t column, int32_t row) const {
        return static_cast<uint32_t>(row) * GetSquaresPerRow() + static_cast<uint32_t>(column);
    }
    // The first and the last column and row that the box touches.
    constexpr recti GetSquareRange(const recti& box) const {
        return {GetColumn(box.minX), GetRow(box.minY), GetColumn(box.maxX), GetRow(box.maxY)};
    }

    constexpr vec2i GetSquareOrigin(uint32_t index) const {
        const vec2i place(static_cast<int32_t>(index % GetSquaresPerRow()),
                          static_cast<int32_t>(index / GetSquaresPerRow()));
        return kWorldBox.GetMin() + place * m_side;
    }
    constexpr recti GetSquareEnvelope(uint32_t index) const {
        return {GetSquareOrigin(index), GetSquareOrigin(index) + vec2i(m_side, m_side)};
    }

private:
    constexpr int32_t GetColumn(int32_t x) const {
        return std::min((std::clamp(x, kWorldBox.minX, kWorldBox.maxX) - kWorldBox.minX) / m_side,
                        kWorldWidth / m_side - 1);
    }
    constexpr int32_t GetRow(int32_t y) const {
        return (std::clamp(y, kWorldBox.minY, kWorldBox.maxY - 1) - kWorldBox.minY) / m_side;
    }

    int32_t m_side;
};
