// Draws lines, rectangles and polygons into an offscreen, without a graphics device: for the small pictures that become
// icons and textures, and for bitmaps of the host.
//
//     z48PSoftDrawContext32 context;
//     if (!context.Create(64, 32, true)) return false;
//     context.FillRectColor({}, 0);
//     context.SetPen(psSolid, 3, color);
//     context.DrawLine({2, 2}, {60, 28});
//
// Colours are those of z48POffscreen. An alpha of 0 is as opaque as 255; of a 32-bit pixel only opaque rectangles set
// the alpha. Points may lie anywhere. A context belongs to one thread, and with smooth wide lines to that of the
// engine.
#pragma once

#include <memory>
#include <optional>

#include "Platform/Graphics/PatternBrush.h"
#include "Platform/Graphics/ScanConverter.h"

class z48PLinePainter;
class z48PSpanRenderer;

enum PBrushStyle : int32_t { bsNull = 0, bsSolid = 1, bsPattern = 8 };
// Dashes are for thin polylines and outlines, and only 16 bits have them.
enum PPenStyle : int32_t { psNull = 0, psSolid = 1, psDash = 3 };

class z48PSoftDrawContext : public z48PHeapObject {
public:
    // The depth is that of the surfaces that Create makes.
    explicit z48PSoftDrawContext(z48POffscreen::PColorDepth depth);
    ~z48PSoftDrawContext();
    z48PSoftDrawContext(const z48PSoftDrawContext&) = delete;
    z48PSoftDrawContext& operator=(const z48PSoftDrawContext&) = delete;

    // --- The surface

    // In memory, or as a system offscreen. All states go. False without memory.
    bool Create(int32_t width, int32_t height, bool memory);
    // Whoever attaches other pixels to it calls ResetSurface.
    z48POffscreen& GetSurface() { return m_surface; }
    // Nothing is clipped any more.
    bool ResetSurface();

    // --- What is drawn with

    // A saved state keeps its pattern for itself.
    void SaveState();
    void RestoreState(int32_t count = 1);

    void SetBrush(PBrushStyle style, uint32_t color);
    // For polygons of points. False for a pattern of another format. A state keeps the kind that it was given first.
    bool SetPatternBrush(const z48POffscreen& pattern) {
        return SetPatternBrushEx(pattern, z48PPatternBrush::EKind::Tiled, {});
    }
    bool SetPatternBrushEx(const z48POffscreen& pattern, z48PPatternBrush::EKind kind,
                           const z48PPatternBrush::TOptions& options);
    void SetPen(PPenStyle style, int32_t width, uint32_t color);
    void SetFillMode(PFillMode mode) { m_state.fillMode = mode; }
    void SetUserValue(int32_t value) { m_state.userValue = value; }

    PBrushStyle GetBrushStyle() const { return m_state.brushStyle; }
    uint32_t GetBrushColor() const { return m_state.brushColor; }
    PPenStyle GetPenStyle() const { return m_state.penStyle; }
    int32_t GetPenWidth() const { return m_state.penWidth; }
    uint32_t GetPenColor() const { return m_state.penColor; }
    PFillMode GetFillMode() const { return m_state.fillMode; }
    int32_t GetUserValue() const { return m_state.userValue; }

    // Smoothing and quality are no part of a state. Indices are never smoothed.
    void SetAntiAliasMode(EAntiAliasMode mode);
    EAntiAliasMode GetAntiAliasMode() const { return m_antiAlias; }
    bool IsAntiAliased() const { return m_antiAlias == EAntiAliasMode::Smooth; }
    // Blit smooths what it stretches.
    void SetHighQuality(bool on) { m_isHighQuality = on; }
    bool GetHighQuality() const { return m_isHighQuality; }

    // --- Clipping. Lines and polygons may touch the right and the lower edge, rectangles end before them.

    // None for the whole surface.
    void SetClipRect(const std::optional<recti>& rect);
    // False for one without an area, which changes nothing.
    bool IntersectClipRect(const recti& rect);
    const recti& GetClipRect() const { return m_clip; }
    bool IsRectVisible(const recti& rect) const { return !rect.IsDegenerate() && m_visible.Intersects(rect); }
    bool IsPointVisible(const vec2i& point) const { return m_visible.Contains(point); }

    // --- Pixels. They are not clipped; outside the surface the answer is 0.

    uint32_t GetPixel(const vec2i& pixel);
    // Answers the colour that it had.
    uint32_t SetPixel(const vec2i& pixel, uint32_t color);

    // --- With the pen

    void MoveTo(const vec2i& point) { m_position = point; }
    void LineTo(const vec2i& point) { DrawLine(m_position, point); }
    // Never dashed.
    void DrawLine(vec2i from, vec2i to);
    // As far as the share says, and only where lines are smooth and have a width.
    void DrawSegmentAA(const vec2i& from, const vec2i& to, float share);
    void Polyline(std::span<const vec2i> points);
    void PolyPolyline(const z48PSoftPolygon& lines);
    // The sides of the triangles. False for less than three points.
    bool DrawTriangleStrip(std::span<const vec2i> points) { return DrawTriangles(points, false); }
    bool DrawTriangleFan(std::span<const vec2i> points) { return DrawTriangles(points, true); }
    // Thin outlines of these only 16 bits have.
    void FramePolygon(const z48PSoftPolygon& polygon);

    // --- With the brush

    // A pattern brush gives its colour.
    void FillRect(const recti& rect);
    // Whatever the brush is; without a rectangle all that is not clipped.
    void FillRectColor(const std::optional<recti>& rect, uint32_t color);
    // A projective pattern fills nothing.
    void FillPolygon(const z48PSoftPolygon& polygon) { Fill(polygon, {}, false); }

    // --- With both. The edges of a fill are smoothed only where no outline covers them.

    // The outline runs through the maximum, beside the fill.
    void Rectangle(const recti& rect);
    void Ellipse(const recti& rect);
    void Circle(const vec2i& centre, int32_t radius);
    // The last point is the first one again.
    void Polygon(std::span<const vec2i> points);
    void PolyPolygon(const z48PSoftPolygon& polygon);
    // FillPolygon and FramePolygon, but a pattern brush gives its colour.
    void DrawPolygon(const z48PSoftPolygon& polygon);

    // --- Other offscreens

    bool Blit(const recti& to, const z48POffscreen& source, const recti& from);
    bool Blit(const recti& to, const z48POffscreen& source, const vec2i& from) {
        return m_surface.Blit(to, source, from);
    }

private:
    struct TDrawState {
        PBrushStyle brushStyle = bsSolid;
        uint32_t brushColor = 0xFFFFFFFF;
        std::optional<z48PPatternBrush> pattern;
        PPenStyle penStyle = psSolid;
        uint32_t penColor = 0;
        int32_t penWidth = 1;
        int32_t userValue = 0;
        PFillMode fillMode = fmWinding;
    };
    using TDrawSegment = void (z48PLinePainter::*)(vec2i, vec2i);

    bool HasAllLines() const { return m_surface.GetColorDepth() == z48POffscreen::clrDepth64k; }
    bool CanDrawInMode() const;
    void SetClip(const recti& clip, const recti& visible);
    z48PSpanRenderer* GetThickLineRenderer() const;
    uint32_t MapPenColor();
    void DrawSegments(std::span<const vec2i> points, TDrawSegment draw, bool mayDash);
    void DrawOutline(std::span<const vec2i> points);
    bool DrawTriangles(std::span<const vec2i> points, bool isFan);
    void DrawOval(const vec2d& centre, const vec2d& radii);
    void Fill(const z48PSoftPolygon& polygon, std::span<const vec2i> patternCorners, bool isOutlined);
    void FillWithColor(const z48PSoftPolygon& polygon, bool isOutlined);

    const z48POffscreen::PColorDepth m_depth;
    z48POffscreen m_surface;
    std::unique_ptr<z48PSpanRenderer> m_thickLines;  // none for indices
    z48PScanConverter m_converter;

    TDrawState m_state;
    z48std::vector<TDrawState> m_savedStates;
    EAntiAliasMode m_antiAlias = EAntiAliasMode::Off;
    bool m_isHighQuality = false;
    recti m_clip = {0, 0, -1, -1};  // with its maximum
    recti m_visible;                // without
    vec2i m_position;
};

template <z48POffscreen::PColorDepth Depth>
class z48PSoftDrawContextOf final : public z48PSoftDrawContext {
public:
    z48PSoftDrawContextOf() : z48PSoftDrawContext(Depth) {}
};
using z48PSoftDrawContext8 = z48PSoftDrawContextOf<z48POffscreen::clrDepth256>;
using z48PSoftDrawContext16 = z48PSoftDrawContextOf<z48POffscreen::clrDepth64k>;
using z48PSoftDrawContext24 = z48PSoftDrawContextOf<z48POffscreen::clrDepthRGB>;
using z48PSoftDrawContext32 = z48PSoftDrawContextOf<z48POffscreen::clrDepthRGBA>;
