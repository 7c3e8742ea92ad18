/*
 * Lets cairo draw straight into the memory of a 32-bit offscreen. Path calls go to cairo and at
 * the same time widen a box, in the coordinates the caller gives, before the matrix applies. Fill
 * and Stroke hand that box and the path's points to IsTooMuch and draw only if it agrees; they
 * keep the path, so one shape can be filled and then stroked, and BeginPath has to come before the
 * next. Until the destructor has run, the pixels hold colours multiplied by alpha.
 */
#include "Platform/Image/CairoMgr.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

namespace {

struct TCairoColor {
    // cairo's blue is the first byte of a pixel. Where the offscreen has red there, the two trade names.
    TCairoColor(uint32_t color, const z48POffscreen& target)
        : red((color >> 16 & 0xFF) / 255.0), green((color >> 8 & 0xFF) / 255.0), blue((color & 0xFF) / 255.0) {
        if (target.GetColorType() == z48POffscreen::clrTypeRGB) std::swap(red, blue);
    }
    double red;
    double green;
    double blue;
};

// cairo stores colours multiplied by their alpha, everyone else expects them as they are.
void DivideByAlpha(z48POffscreen& offscreen) {
    uint8_t* at = offscreen.GetBits();
    const uint8_t* end = at + offscreen.GetInfo().GetSize();
    // The loop ends on equality, so the size has to be a multiple of four bytes.
    for (; at != end; at += 4) {
        const uint32_t alpha = at[3];
        if (alpha == 0 || alpha == 255) continue;
        // Adding half of alpha rounds to the nearest value: 64 at alpha 128 becomes (16320 + 64) /
        // 128 = 128. The limit keeps a colour byte larger than its alpha from wrapping around.
        for (int32_t i = 0; i < 3; ++i) at[i] = static_cast<uint8_t>(std::min(255u, (at[i] * 255 + alpha / 2) / alpha));
    }
}

// With curves as the lines that they are drawn with.
int32_t CountPoints(cairo_t* cairo) {
    // A flat path stores a move or a line as a header and a point, two entries. A close is a
    // header alone, so it counts as half a point.
    constexpr int32_t kWordsOfPoint = 2;
    cairo_path_t* const path = cairo_copy_path_flat(cairo);
    const int32_t count = path->num_data / kWordsOfPoint;
    cairo_path_destroy(path);
    return count;
}

}  // namespace

CCairoMgr::CCairoMgr(z48POffscreen& target, const std::optional<TColorReplacement>& replacement)
    : m_target(target), m_lock(target), m_replacement(replacement) {
    // Cairo blends over what the surface holds, so old pixels would show through the picture and
    // be divided by alpha at the end.
    std::memset(target.GetBits(), 0, target.GetInfo().GetSize());
    m_surface.reset(cairo_image_surface_create_for_data(target.GetBits(), CAIRO_FORMAT_ARGB32, target.GetWidth(),
                                                        target.GetHeight(), target.GetLineSize()));
    m_cairo.reset(cairo_create(m_surface.get()));
    BeginPath();
}

CCairoMgr::~CCairoMgr() {
    // Cairo has to be done with the memory before its pixels are converted: the context goes
    // first, then finishing the surface ends all access to them. The lock is a member and is held
    // until after this body.
    m_cairo.reset();
    cairo_surface_finish(m_surface.get());
    DivideByAlpha(m_target);
}

void CCairoMgr::BeginPath() {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    cairo_new_path(m_cairo.get());
    m_point = m_start = {};
    // An inverted box lets the first Extend set both corners without a special case.
    m_min = {kInfinity, kInfinity};
    m_max = -m_min;
}

void CCairoMgr::Extend(const vec2d& p) {
    m_min = {std::min(m_min.x, p.x), std::min(m_min.y, p.y)};
    m_max = {std::max(m_max.x, p.x), std::max(m_max.y, p.y)};
}

void CCairoMgr::MoveTo(const vec2d& p) {
    cairo_move_to(m_cairo.get(), p.x, p.y);
    Extend(p);
    m_point = m_start = p;
}

void CCairoMgr::LineTo(const vec2d& p) {
    cairo_line_to(m_cairo.get(), p.x, p.y);
    Extend(p);
    m_point = p;
}

void CCairoMgr::CurveTo(const vec2d& control1, const vec2d& control2, const vec2d& p) {
    cairo_curve_to(m_cairo.get(), control1.x, control1.y, control2.x, control2.y, p.x, p.y);
    constexpr int32_t kSteps = 10;
    for (int32_t i = 0; i <= kSteps; ++i) {
        const double t = static_cast<double>(i) / kSteps;
        const double u = 1 - t;
        // The box comes from eleven points on the curve, not from the control points, which the
        // curve needn't reach. At i = 5 the weights are 0.125, 0.375, 0.375 and 0.125. They start
        // from m_point, which therefore changes only after the loop.
        Extend(m_point * (u * u * u) + control1 * (3 * u * u * t) + control2 * (3 * u * t * t) + p * (t * t * t));
    }
    m_point = p;
}

void CCairoMgr::ClosePath() {
    cairo_close_path(m_cairo.get());
    // Cairo goes back to the start of the part as well, and that point is in the box already.
    m_point = m_start;
}

void CCairoMgr::Rectangle(const vec2d& corner, const vec2d& size) {
    MoveTo(corner);
    LineTo({corner.x + size.x, corner.y});
    LineTo(corner + size);
    LineTo({corner.x, corner.y + size.y});
    ClosePath();
}

// Four curves, which stay within a pixel in three thousand of a true ellipse.
void CCairoMgr::Ellipse(const vec2d& center, const vec2d& radii) {
    if (radii.x <= 0 || radii.y <= 0) return;
    // The distance of a control point along the tangent, as a share of the radius. The first
    // quarter runs from (1, 0) by way of (1, 0.55) and (0.55, 1) to (0, 1).
    constexpr double kBend = 0.5522847;
    constexpr vec2d kSides[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}, {1, 0}};
    MoveTo(center + kSides[0] * radii);
    for (int32_t i = 0; i < 4; ++i) {
        const vec2d& from = kSides[i];
        const vec2d& to = kSides[i + 1];
        CurveTo(center + (from + to * kBend) * radii, center + (to + from * kBend) * radii, center + to * radii);
    }
    ClosePath();
}

void CCairoMgr::SetSourceColour(uint32_t color, float opacity) {
    // The whole value is compared, its high byte included, although that byte isn't drawn:
    // transparency comes from opacity alone.
    if (m_replacement && color == m_replacement->from) color = m_replacement->to;
    const TCairoColor source(color, m_target);
    cairo_set_source_rgba(m_cairo.get(), source.red, source.green, source.blue, opacity);
}

void CCairoMgr::AddStop(cairo_pattern_t* pattern, float offset, uint32_t color, float opacity) const {
    const TCairoColor stop(color, m_target);
    cairo_pattern_add_color_stop_rgba(pattern, offset, stop.red, stop.green, stop.blue, opacity);
}

void CCairoMgr::SetSourcePattern(cairo_pattern_t* pattern) {
    cairo_set_source(m_cairo.get(), pattern);
    // The context holds its own reference by now, so this gives up the caller's, who must not use
    // the pattern again without another one.
    cairo_pattern_destroy(pattern);
}

// Work is counted in pairs of points, since cairo may have to look where each line crosses each other one. Beside these
// a path costs something by itself and for its pixels.
bool CCairoMgr::IsTooMuch(double lineWidth) {
    // The work adds up over the life of the object. In a 64 by 64 picture a path of 1000 points
    // costs at most 1000000 + 512 + 500, so sixteen of them pass and the seventeenth is refused.
    constexpr double kMostPixels = 1 << 15, kMostWork = 1 << 24, kForPath = 500, kForPixel = 0.125;
    if (m_min.x > m_max.x) return false;  // there is no path
    const vec2d reach(std::max(std::abs(m_min.x), std::abs(m_max.x)) + std::abs(lineWidth),
                      std::max(std::abs(m_min.y), std::abs(m_max.y)) + std::abs(lineWidth));
    cairo_matrix_t matrix;
    cairo_get_matrix(m_cairo.get(), &matrix);
    // Absolute values give the size of a box around the turned box: at a right angle, 10 by 4
    // becomes 4 by 10.
    const auto toPixels = [&matrix](const vec2d& size) {
        return vec2d(std::abs(matrix.xx) * size.x + std::abs(matrix.xy) * size.y,
                     std::abs(matrix.yx) * size.x + std::abs(matrix.yy) * size.y);
    };
    const vec2d farthest = toPixels(reach) + vec2d(std::abs(matrix.x0), std::abs(matrix.y0));
    if (farthest.x > kMostPixels || farthest.y > kMostPixels) return true;

    const vec2d size = toPixels(m_max - m_min + vec2d(std::abs(lineWidth), std::abs(lineWidth)));
    // Pixels outside the offscreen aren't drawn and cost nothing here, so each side is cut to that
    // of the target.
    const double pixels = std::min(size.x, 1.0 * m_target.GetWidth()) * std::min(size.y, 1.0 * m_target.GetHeight());
    const double points = CountPoints(m_cairo.get());
    m_work += points * points + kForPixel * pixels + kForPath;
    return m_work > kMostWork;
}

bool CCairoMgr::Fill(bool evenOdd) {
    if (IsTooMuch(0)) return false;
    cairo_set_fill_rule(m_cairo.get(), evenOdd ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
    cairo_fill_preserve(m_cairo.get());
    return true;
}

bool CCairoMgr::Stroke(float width, uint8_t lineCap, uint8_t lineJoin) {
    if (IsTooMuch(width)) return false;
    cairo_set_line_width(m_cairo.get(), width);
    // The numbers are cast as they are, so those in the header must agree with cairo's enums. A
    // value above 2 leaves the setting of the stroke before.
    if (lineCap <= CAIRO_LINE_CAP_SQUARE) cairo_set_line_cap(m_cairo.get(), cairo_line_cap_t(lineCap));
    if (lineJoin <= CAIRO_LINE_JOIN_BEVEL) cairo_set_line_join(m_cairo.get(), cairo_line_join_t(lineJoin));
    cairo_stroke_preserve(m_cairo.get());
    return true;
}
