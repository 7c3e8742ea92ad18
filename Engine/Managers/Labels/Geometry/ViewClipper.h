// What is in view of a line or an outline on the map, in pixels of the screen.
//
// Clipping comes first because a place behind the camera has a pixel too. The arrays keep their memory; an answer is
// good until the next call.
#pragma once

#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"

class CMapController;

class CViewClipper {
public:
    // The pieces of a line come out joined along the border of the visible area, which lies outside the screen.
    std::span<const vec2i> ProjectLine(const CMapController& controller, std::span<const vec2i> line);
    // The same as places on the map.
    std::span<const vec2i> ClipLine(const CMapController& controller, std::span<const vec2i> line);
    // The outline need not repeat its first point; the answer does.
    std::span<const vec2i> ProjectOutline(const CMapController& controller, std::span<const vec2i> outline);

    // Calls `use` with each piece of a line of pixels that lies inside the rectangle, until it answers true. It may
    // change the piece's points.
    template <class Use>
    bool ForEachRun(std::span<const vec2i> pixels, const recti& rect, Use use) {
        for (int32_t cursor = 0; cursor >= 0;) {
            const std::span<vec2i> run = NextRun(pixels, rect, cursor);
            if (run.size() >= 2 && use(run)) return true;
        }
        return false;
    }

private:
    std::span<const vec2i> Clip(const CMapController& controller, std::span<const vec2i> points, bool closed);
    std::span<const vec2i> Project(const CMapController& controller, std::span<const vec2i> points);
    std::span<vec2i> NextRun(std::span<const vec2i> pixels, const recti& rect, int32_t& cursor);

    z48std::vector<vec2i> m_closed;
    z48std::vector<vec2i> m_cutA;
    z48std::vector<vec2i> m_cutB;
    z48std::vector<vec2i> m_pixels;
    z48std::vector<vec2i> m_run;
};
