// Draws paths into an offscreen with cairo. Shapes are built out of few steps, all in absolute coordinates, and the box
// around what has been built is known on the way.
#pragma once

#include <cairo.h>

#include <memory>

#include "Platform/Image/CVGRenderer.h"

class CCairoMgr {
public:
    // The offscreen has 32 bits and no padding. It is cleared now and holds the picture when this object is gone.
    CCairoMgr(z48POffscreen& target, const std::optional<TColorReplacement>& replacement);
    ~CCairoMgr();
    CCairoMgr(const CCairoMgr&) = delete;
    CCairoMgr& operator=(const CCairoMgr&) = delete;

    // False once cairo has met an error; it draws nothing any more then.
    bool Ok() const { return cairo_status(m_cairo.get()) == CAIRO_STATUS_SUCCESS; }

    // Of everything that follows.
    void Transform(const cairo_matrix_t& matrix) { cairo_transform(m_cairo.get(), &matrix); }

    void BeginPath();
    void MoveTo(const vec2d& p);
    void LineTo(const vec2d& p);
    void CurveTo(const vec2d& control1, const vec2d& control2, const vec2d& p);
    void ClosePath();
    void Rectangle(const vec2d& corner, const vec2d& size);
    void Ellipse(const vec2d& center, const vec2d& radii);
    // Where the path stands.
    const vec2d& GetPoint() const { return m_point; }
    // Min above max when there is no path.
    const vec2d& GetMin() const { return m_min; }
    const vec2d& GetMax() const { return m_max; }

    // What Fill and Stroke draw with. They keep the path.
    void SetSourceColour(uint32_t color, float opacity);
    void AddStop(cairo_pattern_t* pattern, float offset, uint32_t color, float opacity) const;
    // Takes the pattern.
    void SetSourcePattern(cairo_pattern_t* pattern);
    // False when the path can't belong to an icon: it is too large, or there is so much to draw that cairo would be
    // busy for seconds.
    bool Fill(bool evenOdd);
    // 0, 1 and 2 are butt, round and square ends, and miter, round and bevel joins.
    bool Stroke(float width, uint8_t lineCap, uint8_t lineJoin);

private:
    bool IsTooMuch(double lineWidth);
    void Extend(const vec2d& p);

    struct TDeleter {
        void operator()(cairo_t* cairo) const { cairo_destroy(cairo); }
        void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
    };

    z48POffscreen& m_target;
    const z48POffscreenLock m_lock;
    const std::optional<TColorReplacement> m_replacement;
    std::unique_ptr<cairo_surface_t, TDeleter> m_surface;
    std::unique_ptr<cairo_t, TDeleter> m_cairo;
    vec2d m_point;
    vec2d m_start;  // of the part of the path that is under way
    vec2d m_min;
    vec2d m_max;
    double m_work = 0;  // see IsTooMuch
};
