// How far the edges of a drawn line lie from its middle.
//
// A line is drawn as an area. Its segments are taken to run in one of 16 directions, numbered counter-clockwise from
// east, for which the scene keeps the offsets of edges and of the joins between two segments. Offsets are 1/32 map
// units; they are corrected for the view's longitude scale.
#pragma once

#include <array>
#include <cstdint>

#include "Platform/Geometry/Vector2.h"

class CLineOffsets {
public:
    static constexpr uint32_t kDirections = 16;

    // Lines have two widths, such as that of a road and that of its outline.
    enum EWidth : uint8_t { First, Second };
    void SetWidths(float first, float more);

    // What a map unit eastward measures, in map units northward.
    void SetLongitudeScale(float scale);
    float GetLongitudeScale() const { return m_scale; }

    static uint32_t GetDirectionSector(int32_t dx, int32_t dy);
    // Of a way on the map.
    uint32_t GetDirection(const vec2i& way) const;

    // Across the line to its right, and along it to its end.
    vec2i GetSideOffset(EWidth width, uint32_t direction) const { return m_sides[width][direction]; }
    vec2i GetEndOffset(EWidth width, uint32_t direction) const { return m_ends[width][direction]; }
    // Where the edges of two segments meet. A sharp turn is cut off: there are two corners then.
    struct TJoin {
        vec2i offset;
        vec2i second;
        bool hasSecond = false;
    };
    TJoin GetJoinOffset(EWidth width, uint32_t from, uint32_t to) const;

    // The edges of a line that sets out from p1 toward p2, and the middle of its end.
    struct TSides {
        vec2i left;
        vec2i right;
        vec2i end;
    };
    TSides GetRoadSidePoints(EWidth width, const vec2i& p1, const vec2i& p2) const;

private:
    using TOffsets = std::array<vec2i, kDirections>;

    vec2i Scale(const vec2i& offset, EWidth width) const { return vec2i(vec2d(offset) * m_widths[width]); }
    void ScaleEnds();

    std::array<float, 2> m_widths{};
    float m_scale = -1;
    TOffsets m_normals;
    TOffsets m_alongs;
    std::array<TOffsets, 2> m_sides;  // both as wide as the lines: each line needs them, and there are thousands
    std::array<TOffsets, 2> m_ends;
    std::array<std::array<TJoin, kDirections>, kDirections> m_joins;
};
