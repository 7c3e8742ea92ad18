/*
 * Fills polygons by following their edges down the rows and painting between neighbouring
 * crossings. Fill collects the edges that touch the bounds, sorts them by their top and then, for
 * each row, lets StepActiveEdges move the crossings and FillRow pick the gaps that lie inside.
 * Smooth edges are blended pixel by pixel in CoverEdge, which also tells where the whole pixels
 * begin. Writer, paint and bounds are members that have to be set before any edge is added.
 */
#include "Platform/Graphics/ScanConverter.h"

#include <algorithm>

#include "Platform/Graphics/PatternBrush.h"

namespace {

// In 64 bits, since a coordinate of 1 << 24 times 1024 is more than 32 bits hold.
constexpr int64_t kWholePixel = z48PPixelWriter::kWhole;

}  // namespace

void z48PScanConverter::Fill(const z48PPixelWriter& writer, const z48PSoftPolygon& polygon, const TPaint& paint) {
    m_writer = &writer;
    m_paint = paint;
    if (!FindBounds(polygon.points)) return;
    m_edges.clear();
    m_active.clear();
    m_nextEdge = 0;
    // This already draws the level edges, which never become active.
    polygon.ForEachContour([this](std::span<const vec2i> contour) { AddEdges(contour); });
    std::ranges::sort(m_edges, {}, [](const TEdge& edge) { return edge.top.y; });
    for (int32_t y = m_bounds.minY; y <= m_bounds.maxY; ++y) {
        StepActiveEdges(y);
        FillRow(y);
    }
}

bool z48PScanConverter::FindBounds(std::span<const vec2i> points) {
    if (points.empty()) return false;
    recti box;
    box.SetFromPoints(points);
    m_bounds = GetOverlap(box, m_writer->GetClip());
    return m_bounds.minX <= m_bounds.maxX && m_bounds.minY <= m_bounds.maxY;
}

void z48PScanConverter::AddEdges(std::span<const vec2i> contour) {
    for (size_t i = 1; i < contour.size(); ++i) {
        const vec2i from = LimitToDrawable(contour[i - 1]), to = LimitToDrawable(contour[i]);
        if (from.y != to.y) {
            const TEdge edge = from.y < to.y ? TEdge{from, to, true} : TEdge{to, from, false};
            // The lower end does not belong to an edge, so a corner between two edges counts once,
            // and dy of an active edge is at least 1.
            if (edge.top.y <= m_bounds.maxY && edge.bottom.y > m_bounds.minY) m_edges.push_back(edge);
        } else if (m_paint.drawsLevelEdges && m_bounds.minY <= from.y && from.y < m_bounds.maxY) {
            FillSpan(std::min(from.x, to.x), std::max(from.x, to.x), from.y);
        }
    }
}

void z48PScanConverter::TActiveEdge::Step() {
    error += dx;
    if (error > dy || error < 0) {
        // Afterwards error lies in 0..dy again. With dy 3 an error of 7 gives 2 pixels and leaves
        // 1; -7 gives -3 pixels and leaves 2.
        const int32_t pixels = error > 0 ? (error - 1) / dy : (error - dy + 1) / dy;
        x += pixels;
        error -= pixels * dy;
    }
    // The slope is rounded, so fineX would drift; it is held within the pixel that the exact x
    // gives.
    fineX = std::clamp(fineX + fineSlope, x * kWholePixel, (x + 1) * kWholePixel - 1);
}

void z48PScanConverter::StepActiveEdges(int32_t y) {
    std::erase_if(m_active, [y](const TActiveEdge& edge) { return edge.endY <= y; });
    // Stepping comes before new edges are added, as those already stand at their place in this
    // row.
    for (TActiveEdge& edge : m_active) edge.Step();
    bool isSorted = std::ranges::is_sorted(m_active, {}, &TActiveEdge::x);
    // An edge that comes from above the first row begins where it crosses that.
    for (; m_nextEdge < m_edges.size() && m_edges[m_nextEdge].top.y <= y; ++m_nextEdge) {
        const auto& [top, bottom, runsDown] = m_edges[m_nextEdge];
        // Calculated as double because the product may exceed 32 bits. From (0, -4) to (20, 6) the
        // edge crosses row 0 at 8, with dx 12 and dy 6 left.
        const auto x = static_cast<int32_t>(top.x + (bottom.x - top.x) * 1.0 * (y - top.y) / (bottom.y - top.y));
        const int32_t dx = bottom.x - x, dy = bottom.y - y;
        m_active.push_back({bottom.y, x, dx, dy, 0, runsDown, x * kWholePixel, dx * kWholePixel / dy});
        isSorted = false;
    }
    // Edges that start at the same pixel are ordered by slope, so that the one leaning further
    // left comes first.
    if (!isSorted)
        std::ranges::sort(m_active, {}, [](const TActiveEdge& edge) { return std::pair(edge.x, edge.fineSlope); });
}

void z48PScanConverter::FillRow(int32_t y) const {
    int32_t winding = 0;
    for (size_t i = 0; i + 1 < m_active.size(); ++i) {
        winding += m_active[i].runsDown ? 1 : -1;
        // Two nested contours of the same direction give windings of 1, 2, 1: winding mode fills
        // all three gaps, alternate mode the first and the last.
        if (m_paint.fillMode == fmAlternate ? i % 2 == 0 : winding != 0) FillBetween(m_active[i], m_active[i + 1], y);
    }
}

void z48PScanConverter::FillBetween(const TActiveEdge& left, const TActiveEdge& right, int32_t y) const {
    if (m_paint.pattern) {
        FillSpan(left.x, right.x, y);
    } else if (m_paint.edges == EAntiAliasMode::Off) {
        // Spans that meet at an edge share no pixel: with an error above 0 one ends at x and the
        // next begins at x + 1.
        FillSpan(left.x + (left.error > 0), right.x - (right.error == 0), y);
    } else {
        FillSpanAA(left, right, y);
    }
}

void z48PScanConverter::FillSpanAA(const TActiveEdge& left, const TActiveEdge& right, int32_t y) const {
    const int32_t first = CoverEdge(left, true, y);
    FillSpan(first, CoverEdge(right, false, y), y);
}

// Within a row an edge runs from its pixel through some more to the one where it leaves the row. It cuts a triangle off
// the first and the last of them, and from one to the next the part on either side changes evenly.
int32_t z48PScanConverter::CoverEdge(const TActiveEdge& edge, bool isLeft, int32_t y) const {
    const int32_t shift = isLeft && m_paint.edges == EAntiAliasMode::Shifted, inward = isLeft ? 1 : -1;
    const auto cover = [&](int64_t x, int64_t weight) {
        if (x + shift < m_bounds.minX || x + shift >= m_bounds.maxX) return;
        m_writer->Cover({static_cast<int32_t>(x + shift), y}, m_paint.value, z48Saturate<int32_t>(weight));
    };
    const int64_t inPixel = edge.fineX - edge.x * kWholePixel, slope = edge.fineSlope;
    const auto exit = static_cast<int32_t>((edge.fineX + slope) >> z48PPixelWriter::kFractionBits);
    if (exit == edge.x) {
        // The edge stays in one pixel, so its middle height tells the share. From 200 with slope
        // 400 the middle is 400: a left edge covers 624 parts, a right one 400.
        const int64_t middle = inPixel + (slope >> 1);
        cover(edge.x, isLeft ? kWholePixel - middle : middle);
        return edge.x + inward + shift;
    }

    const bool leansRight = slope > 0, movesInward = leansRight == isLeft;
    const int32_t low = std::min(edge.x, exit), high = std::max(edge.x, exit);
    if (low > m_bounds.maxX || high < m_bounds.minX + (isLeft || !leansRight)) {
        return edge.x + (isLeft && leansRight ? 0 : inward) + shift;
    }
    const int64_t inExit = edge.fineX + slope - exit * kWholePixel;
    // Its height is width / slope of the row. From 512 with slope 2048 the edge leaves two pixels
    // further on; both triangles are 512 * 512 / 4096 = 64, and a left edge covers 64, 576 and 960
    // parts.
    const auto getTriangle = [&](int64_t width) { return width * width / (2 * std::abs(slope)); };
    const int64_t first = getTriangle(leansRight ? kWholePixel - inPixel : inPixel), step = kWholePixel / (high - low);
    const int64_t last = getTriangle(leansRight ? inExit : kWholePixel - inExit);
    // Limited to the bounds, so a nearly level edge costs no more than their width. One column
    // more on the left may be shifted into them.
    for (int32_t x = std::max(low, m_bounds.minX - 1); x <= std::min(high, m_bounds.maxX); ++x) {
        const int64_t passed = x == exit ? kWholePixel - last : first + std::abs(x - edge.x) * step;
        cover(x, movesInward ? passed : kWholePixel - passed);
    }
    return (isLeft ? high : low) + inward + shift;
}

void z48PScanConverter::FillSpan(int32_t x1, int32_t x2, int32_t y) const {
    x1 = std::max(x1, m_bounds.minX);
    x2 = std::min(x2, m_bounds.maxX);
    m_paint.pattern ? m_paint.pattern->FillSpan(*m_writer, x1, x2, y) : m_writer->FillSpan(x1, x2, y, m_paint.value);
}
