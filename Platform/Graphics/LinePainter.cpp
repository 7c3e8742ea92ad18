/*
 * Turns each segment into runs of pixels: it is clipped, the axis on which it is longer is chosen,
 * and a walk along that axis calls back to paint across it. Walk gives whole pixels; WalkFine adds
 * the fraction by which smooth lines share their colour between two neighbours. The dash phase and
 * the direction of the last joined thick segment outlive a call, so the segments of a line must
 * come in order through one painter, with FinishThickLine after the last joined one.
 */
#include "Platform/Graphics/LinePainter.h"

#include <cstdlib>

#include "Platform/Geometry/Clipping2D.h"

namespace {

constexpr int32_t kDashLength = 3;
constexpr int32_t kDashPeriod = kDashLength + 2;

// A diagonal is steep or flat, as the kind of line has it.
bool IsSteep(const vec2i& from, const vec2i& to, bool whenDiagonal) {
    // The flag counts as 1 in the sum: a segment of 4 by 4 tests 4 < 5 and is steep when it is
    // set, and 4 < 4 and flat when it is not.
    return std::abs(to.x - from.x) < std::abs(to.y - from.y) + whenDiagonal;
}

}  // namespace

// --- Along a segment

// One pixel more on each side keeps the segments that run along the border.
bool z48PLinePainter::Clip(vec2i& from, vec2i& to, int32_t margin) const {
    // Both points are changed in place, so what callers test afterwards, such as from == to,
    // concerns the limited and clipped segment.
    from = LimitToDrawable(from);
    to = LimitToDrawable(to);
    recti bounds = m_writer.GetClip();
    bounds.Inflate(margin + 1, margin + 1);
    return bounds.Contains(recti(from, to)) ||
           z48PGeometry2D::ClipSegmentToRect(bounds, from, to) != z48PGeometry2D::ESegmentClip::Outside;
}

// Calls visit(along, across) with the nearest pixel of each step.
template <class F>
void z48PLinePainter::Walk(const vec2i& from, const vec2i& to, TAxes axes, F visit) {
    // Integer steps with a doubled error, so that no fraction is needed. From (0, 0) to (5, 2) the
    // error starts at -1 and the rows are 0, 0, 1, 1, 2, 2. Across moves by one at most per step,
    // so the axes must be those on which the drift is no longer than the length.
    const int32_t length = axes.Along(to - from), drift = axes.Across(to - from);
    int32_t across = axes.Across(from), error = 2 * std::abs(drift) - std::abs(length);
    for (int32_t step = 0; step <= std::abs(length); ++step) {
        visit(axes.Along(from) + (length < 0 ? -step : step), across);
        // A tie moves on at once, in the direction of the drift, so the pixels can depend on which
        // end comes first.
        if (error >= 0) {
            across += drift < 0 ? -1 : 1;
            error -= 2 * std::abs(length);
        }
        error += 2 * std::abs(drift);
    }
}

// Calls visit(along, across, fraction) for the steps within the clip rectangle: the segment runs by so many parts of a
// pixel beyond the pixel across.
template <class F>
void z48PLinePainter::WalkFine(const vec2i& from, const vec2i& to, TAxes axes, F visit) const {
    constexpr int64_t kWhole = z48PPixelWriter::kWhole;
    const int32_t start = axes.Along(from), end = axes.Along(to);
    // Callers send vertical segments elsewhere, which leaves at least one step along either axis
    // and keeps the divisor from being zero. The slope comes from the whole segment, before the
    // range is cut, so cutting does not shift the line.
    const int64_t slope = z48Divide<int64_t>(axes.Across(to - from) * kWhole, std::abs(end - start));
    const int32_t first = std::max(std::min(start, end), axes.Along(m_writer.GetClip().GetMin()));
    const int32_t last = std::min(std::max(start, end), axes.Along(m_writer.GetClip().GetMax()));
    for (int32_t along = first; along <= last; ++along) {
        // Measured from the start by distance, so it also holds when the segment runs backwards,
        // though the visits go upward in any case. Shift and mask round down: a quarter of a pixel
        // below zero gives pixel -1 and three quarters.
        const int64_t place = axes.Across(from) * kWhole + slope * std::abs(along - start);
        visit(along, static_cast<int32_t>(place >> z48PPixelWriter::kFractionBits),
              static_cast<int32_t>(place & (kWhole - 1)));
    }
}

// --- Thin lines

bool z48PLinePainter::IsInDash() {
    // Phases 0 to 2 paint and 3 and 4 are the gap. Each call moves the phase on, so it must be
    // asked exactly once per pixel, painted or not.
    const bool isInDash = !m_pen.isDashed || m_dashPhase < kDashLength;
    m_dashPhase = (m_dashPhase + 1) % kDashPeriod;
    return isInDash;
}

// The next segment begins with the pixel that has ended this one.
void z48PLinePainter::StepDashBack() {
    // Adding the period first keeps the remainder from going negative: phase 0 goes back to 4.
    m_dashPhase = (m_dashPhase + kDashPeriod - 1) % kDashPeriod;
}

void z48PLinePainter::DrawPixels(const vec2i& from, const vec2i& to, TAxes axes) {
    Walk(from, to, axes, [&](int32_t along, int32_t across) {
        if (IsInDash()) FillAcross(axes, along, across, across);
    });
    StepDashBack();
}

void z48PLinePainter::DrawPixelPairs(const vec2i& from, const vec2i& to, TAxes axes) {
    // A vertical segment lies on whole pixels and needs no sharing; this also catches a single
    // point, which WalkFine could not divide by.
    if (from.x == to.x) return DrawPixels(from, to, {true});
    WalkFine(from, to, axes, [&](int32_t along, int32_t across, int32_t fraction) {
        if (!IsInDash()) return;
        m_writer.Cover(axes.At(along, across), m_pen.value, z48PPixelWriter::kWhole - fraction);
        m_writer.Cover(axes.At(along, across + 1), m_pen.value, fraction);
    });
    StepDashBack();
}

void z48PLinePainter::DrawThinLine(vec2i from, vec2i to) {
    if (Clip(from, to, 0) && from != to) DrawPixels(from, to, {IsSteep(from, to, true)});
}

void z48PLinePainter::DrawPlainLine(vec2i from, vec2i to) {
    if (!Clip(from, to, 0)) return;
    const TAxes axes{IsSteep(from, to, false)};
    // Ties follow the drift: (0, 0) to (2, 1) would pass through (1, 1), but the way back through
    // (1, 0). A fixed order of the ends makes both the same.
    if (axes.Along(from) > axes.Along(to)) std::swap(from, to);
    DrawPixels(from, to, axes);
}

void z48PLinePainter::DrawThinLineAA(vec2i from, vec2i to) {
    if (!Clip(from, to, 0) || from == to) return;
    const TAxes axes{IsSteep(from, to, false)};
    if (axes.Along(from) > axes.Along(to)) std::swap(from, to);
    DrawPixelPairs(from, to, axes);
}

void z48PLinePainter::DrawThinLineMode2(vec2i from, vec2i to) {
    if (!Clip(from, to, 0)) return;
    if (from.y > to.y) std::swap(from, to);
    DrawPixelPairs(from, to, {IsSteep(from, to, false)});
}

// --- Thick lines

void z48PLinePainter::FillAcross(TAxes axes, int32_t along, int32_t first, int32_t last) const {
    axes.isSteep ? m_writer.FillSpan(first, last, along, m_pen.value)
                 : m_writer.FillColumn(along, first, last, m_pen.value);
}

void z48PLinePainter::FillUpright(const vec2i& from, const vec2i& to) const {
    // The middle column has half on each side, so widths 4 and 5 both cover five columns.
    const int32_t half = m_pen.width / 2;
    m_writer.FillRectValue({from.x - half, std::min(from.y, to.y), from.x + half + 1, std::max(from.y, to.y) + 1},
                           m_pen.value);
}

void z48PLinePainter::DrawThickLine(vec2i from, vec2i to) {
    if (!Clip(from, to, m_pen.width) || from == to) return;
    const TAxes axes{IsSteep(from, to, true)};
    const int32_t half = m_pen.width / 2;
    Join(from, axes, EAntiAliasMode::Off);
    Walk(from, to, axes, [&](int32_t along, int32_t across) { FillAcross(axes, along, across - half, across + half); });
}

void z48PLinePainter::DrawThickLineAA(vec2i from, vec2i to) {
    if (!Clip(from, to, m_pen.width) || from == to) return;
    const TAxes axes{IsSteep(from, to, false)};
    // Must come before the swap below, after which from may be the far end, and before the early
    // return, so that vertical segments are joined too.
    Join(from, axes, EAntiAliasMode::Smooth);
    if (from.x == to.x) return FillUpright(from, to);
    if (axes.Along(from) > axes.Along(to)) std::swap(from, to);
    const int32_t half = m_pen.width / 2;
    const uint32_t fringe = z48PPixelWriter::WithOpacity(m_pen.value, UINT8_MAX);
    WalkFine(from, to, axes, [&](int32_t along, int32_t across, int32_t fraction) {
        // The full body is 2 * half + 1 pixels, and the two fringe pixels outside it share one
        // more: a width of 4 covers six in all.
        FillAcross(axes, along, across - half, across + half);
        m_writer.Cover(axes.At(along, across - half - 1), fringe, z48PPixelWriter::kWhole - fraction);
        m_writer.Cover(axes.At(along, across + half + 1), fringe, fraction);
    });
}

void z48PLinePainter::DrawThickLineMode2(vec2i from, vec2i to) {
    if (!Clip(from, to, m_pen.width)) return;
    if (from.x == to.x) return FillUpright(from, to);
    if (from.y > to.y) std::swap(from, to);
    const TAxes axes{IsSteep(from, to, false)};
    const int32_t half = m_pen.width / 2;
    WalkFine(from, to, axes, [&](int32_t along, int32_t across, int32_t fraction) {
        // Here the shared pixel is taken out of the body: a width of 4 gives four full pixels and
        // two partial ones that add up to one, five in all, as many as FillUpright covers.
        m_writer.Cover(axes.At(along, across - half), m_pen.value, z48PPixelWriter::kWhole - fraction);
        FillAcross(axes, along, across - half + 1, across + half);
        m_writer.Cover(axes.At(along, across + half + 1), m_pen.value, fraction);
    });
}

// Steep segments end level and flat ones upright, which leaves a gap between the two.
void z48PLinePainter::Join(const vec2i& at, TAxes axes, EAntiAliasMode edges) {
    m_jointEdges = edges;
    // Before the first segment the optional is empty and differs from either value, so the start
    // of a line gets a diamond as well.
    if (std::exchange(m_wasSteep, axes.isSteep) != axes.isSteep) FillJoinDiamond(at);
}

void z48PLinePainter::FinishThickLine(const vec2i& end) {
    // Asks whether any segment was joined, not whether the last was steep. The end has not been
    // through Clip, hence the limit here.
    if (m_wasSteep) FillJoinDiamond(LimitToDrawable(end));
}

void z48PLinePainter::FillJoinDiamond(const vec2i& centre) const {
    constexpr int32_t kLeastRadius = 3;
    const int32_t radius = m_pen.width / 2;
    // Widths up to 5 have a radius of 2 or less and get no diamond; 6 is the first that does.
    if (radius < kLeastRadius) return;
    const vec2i across(radius, 0), down(0, radius);
    const vec2i corners[] = {centre - across, centre - down, centre + across, centre + down, centre - across};
    m_converter.Fill(m_writer, {corners}, {.value = m_pen.value, .edges = m_jointEdges});
}
