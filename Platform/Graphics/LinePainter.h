// Draws the segments of one line, pixel by pixel. Dashes and joints go on from one segment to the next.
#pragma once

#include <optional>

#include "Platform/Graphics/ScanConverter.h"

class z48PLinePainter {
public:
    struct TPen {
        uint32_t value = 0;
        int32_t width = 0;      // a thick line has half of it on each side of its middle pixel
        bool isDashed = false;  // thin lines only
    };

    // The converter draws the joints.
    z48PLinePainter(const z48PPixelWriter& writer, z48PScanConverter& converter, const TPen& pen)
        : m_writer(writer), m_converter(converter), m_pen(pen) {}

    // One pixel wide, with both ends. The first two draw nothing for a segment without a length.
    void DrawThinLine(vec2i from, vec2i to);
    void DrawThinLineAA(vec2i from, vec2i to);
    void DrawThinLineMode2(vec2i from, vec2i to);
    // The same pixels in either direction.
    void DrawPlainLine(vec2i from, vec2i to);

    void DrawThickLine(vec2i from, vec2i to);
    void DrawThickLineAA(vec2i from, vec2i to);
    // Without joints.
    void DrawThickLineMode2(vec2i from, vec2i to);
    // Rounds off the end of what the first two have drawn.
    void FinishThickLine(const vec2i& end);

private:
    // A segment along the axis on which it is longer.
    struct TAxes {
        bool isSteep;

        int32_t Along(const vec2i& point) const { return isSteep ? point.y : point.x; }
        int32_t Across(const vec2i& point) const { return isSteep ? point.x : point.y; }
        vec2i At(int32_t along, int32_t across) const { return isSteep ? vec2i(across, along) : vec2i(along, across); }
    };

    // False when the segment misses the clip rectangle, widened by the margin.
    bool Clip(vec2i& from, vec2i& to, int32_t margin) const;
    template <class F>
    static void Walk(const vec2i& from, const vec2i& to, TAxes axes, F visit);
    template <class F>
    void WalkFine(const vec2i& from, const vec2i& to, TAxes axes, F visit) const;
    void DrawPixels(const vec2i& from, const vec2i& to, TAxes axes);
    void DrawPixelPairs(const vec2i& from, const vec2i& to, TAxes axes);
    void FillAcross(TAxes axes, int32_t along, int32_t first, int32_t last) const;
    void FillUpright(const vec2i& from, const vec2i& to) const;

    bool IsInDash();
    void StepDashBack();
    void Join(const vec2i& at, TAxes axes, EAntiAliasMode edges);
    void FillJoinDiamond(const vec2i& centre) const;

    const z48PPixelWriter& m_writer;
    z48PScanConverter& m_converter;
    const TPen m_pen;

    int32_t m_dashPhase = 0;         // pixels since a dash began
    std::optional<bool> m_wasSteep;  // the last thick segment
    EAntiAliasMode m_jointEdges = EAntiAliasMode::Off;
};
