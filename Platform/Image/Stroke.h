// The outline of a wide line, handed to the rasteriser point by point: a quadrilateral for each segment, and what
// closes its corners and ends.
//
// Lines of more than two pixels have round ends. Where they turn by more than 60 degrees their corners are round as
// well, otherwise pointed.
#pragma once

#include "Platform/Image/ScanRasterizer.h"

class z48PStroke {
public:
    // The rasteriser has begun. When its cells fill up, the sink already gets what is complete.
    z48PStroke(z48PScanRasterizer& rasterizer, z48PSpanSink& sink, int32_t width)
        : m_rasterizer(rasterizer), m_sink(sink), m_halfWidth(width / 2.0), m_hasCaps(width > 2) {}

    // A point that equals the one before it is left out.
    void AddPoint(const vec2d& point);
    // Closes the end and draws everything.
    void Finish();

private:
    enum class EBegun { Nothing, Point, Segment };

    // Adds the shapes of one step as a whole, in an empty rasteriser when they have no room in this one.
    template <class F>
    void Add(F addShapes);
    bool AddSegment(const vec2d& from, const vec2d& to, const vec2d& direction);
    bool AddCorner(const vec2d& corner, const vec2d& in, const vec2d& out);
    bool AddCap(const vec2d& end, const vec2d& direction);
    bool AddArc(const vec2d& center, vec2d radius, double angle);

    z48PScanRasterizer& m_rasterizer;
    z48PSpanSink& m_sink;
    double m_halfWidth;
    bool m_hasCaps;

    EBegun m_begun = EBegun::Nothing;
    vec2d m_point;      // the last one
    vec2d m_direction;  // of the last segment, with length 1
};
