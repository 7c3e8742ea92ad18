// Which pixels of the screen are taken by labels: one bit for each, so that "is there room?" costs a few bytes' reading
// however many labels there are.
//
// Marks are exact, tests take samples: every few rows of a rectangle, every few pixels of a path. What is marked is
// larger than those steps. Until it has a size nothing is marked and all is free. Engine thread only.
#pragma once

#include <span>

#include "Engine/Managers/Labels/Geometry/LabelPath.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/TextRef.h"

class CLabelRaster {
public:
    // The area begins at (0, 0). The one that it has changes nothing, not even the scale. False without memory.
    [[nodiscard]] bool Resize(const recti& area, float scale);
    // How much larger than usual things are drawn: the samples lie as much farther apart.
    void SetScale(float scale);
    const recti& GetArea() const { return m_area; }

    void Clear();

    // --- Marks. The far edges of a rectangle do not belong to it, the corners of a polygon do.

    void MarkRect(const recti& rect);
    // Of at most ten corners; the first may be repeated at the end.
    void FillPolygon(std::span<const vec2i> corners);
    void FillQuad(const std::array<vec2i, 4>& corners) { FillPolygon(corners); }
    void MarkPolyline(std::span<const vec2i> points, float width);
    void MarkSegment(const vec2i& from, const vec2i& to) { MarkPolyline(std::array{from, to}, 2); }

    // --- Tests: true for "taken"

    // What lies outside the area is free. `fine` looks at twice as many rows.
    bool TestRect(const recti& rect, bool fine = false) const;
    bool TestPath(std::span<const TSegment> segments) const;
    // What lies outside the area is taken.
    bool TestPoint(const vec2i& point) const { return !m_area.Contains(point) || IsSet(point); }
    // The longest stretch of the path that is free and inside the area, to a step.
    double GetLongestFreeRun(const TLabelPath& path) const;

    // A picture for whoever looks into a fault, as a BMP file: what is taken is black.
    bool SaveImage(z48PWTextRef path) const;

private:
    bool IsSet(const vec2i& point) const;
    // Of a row inside the area, both ends included.
    void MarkSpan(int32_t y, int32_t first, int32_t last);
    bool TestSpan(int32_t y, int32_t first, int32_t last) const;
    // False when nothing of it is left, or there are no bits.
    bool Clip(recti& rect) const;

    recti m_area;
    size_t m_stride = 0;
    z48std::vector<uint8_t> m_bits;  // the lowest bit of a byte is its leftmost pixel
    bool m_isDirty = true;

    float m_scale = 1;
    int32_t m_coarseStep = 4;  // rows
    int32_t m_fineStep = 2;
    double m_runStep = 5;  // pixels along a path
};
