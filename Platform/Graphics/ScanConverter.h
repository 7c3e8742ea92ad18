// Fills polygons row by row. A pixel is filled when its upper left corner lies in the polygon or on its left or upper
// edge. The converter keeps its memory from one polygon to the next.
#pragma once

#include <span>

#include "Platform/Graphics/PixelWriter.h"

class z48PPatternBrush;

// How the edges of lines and polygons are drawn.
enum class EAntiAliasMode : int32_t {
    Off = 0,
    Smooth = 1,
    Shifted = 2,  // smooth too, with the edges a little further right; for 16 bits
};

enum PFillMode : int32_t { fmAlternate = 0, fmWinding = 1 };

// Contours that each end with their first point. Without counts all points are one contour.
struct z48PSoftPolygon {
    std::span<const vec2i> points;
    std::span<const int32_t> counts = {};

    template <class F>
    void ForEachContour(F visit) const {
        if (counts.empty()) return visit(points);
        std::span<const vec2i> rest = points;
        for (const int32_t count : counts) {
            const size_t size = std::min(static_cast<size_t>(std::max(count, 0)), rest.size());
            visit(rest.first(size));
            rest = rest.subspan(size);
        }
    }
};

// Points are brought this near to the surface, so that nothing overflows.
constexpr vec2i LimitToDrawable(const vec2i& point) {
    constexpr int32_t kLimit = 1 << 24;
    return {std::clamp(point.x, -kLimit, kLimit), std::clamp(point.y, -kLimit, kLimit)};
}

class z48PScanConverter {
public:
    struct TPaint {
        uint32_t value = 0;
        const z48PPatternBrush* pattern = nullptr;  // in place of the value
        EAntiAliasMode edges = EAntiAliasMode::Off;
        PFillMode fillMode = fmWinding;
        bool drawsLevelEdges = true;  // whole, also the lower ones, but for the last row
    };
    void Fill(const z48PPixelWriter& writer, const z48PSoftPolygon& polygon, const TPaint& paint);

private:
    struct TEdge {
        vec2i top;
        vec2i bottom;
        bool runsDown;
    };
    // Where an edge crosses the present row: x and error / dy of a pixel.
    struct TActiveEdge {
        int32_t endY;
        int32_t x;
        int32_t dx;
        int32_t dy;
        int32_t error;
        bool runsDown;
        // In parts of a pixel, for smooth edges.
        int64_t fineX;
        int64_t fineSlope;

        void Step();
    };

    bool FindBounds(std::span<const vec2i> points);
    void AddEdges(std::span<const vec2i> contour);
    void StepActiveEdges(int32_t y);
    void FillRow(int32_t y) const;
    void FillBetween(const TActiveEdge& left, const TActiveEdge& right, int32_t y) const;
    void FillSpanAA(const TActiveEdge& left, const TActiveEdge& right, int32_t y) const;
    // Answers the first pixel to its right or left that it leaves to the inside.
    int32_t CoverEdge(const TActiveEdge& edge, bool isLeft, int32_t y) const;
    void FillSpan(int32_t x1, int32_t x2, int32_t y) const;

    // Of the polygon that is being filled.
    const z48PPixelWriter* m_writer = nullptr;
    TPaint m_paint;
    recti m_bounds;  // with both corners

    z48std::vector<TEdge> m_edges;  // from the top
    size_t m_nextEdge = 0;
    z48std::vector<TActiveEdge> m_active;  // from the left
};
