/*
 * Draws lines, outlines and filled shapes into its own surface with the pen, brush and fill mode
 * of the present state. Areas go through the scan converter, lines either to the span renderer for
 * thick smooth ones or to a z48PLinePainter. Whenever the surface is made, ResetSurface has to
 * renew the span renderer, the clip and the anti-alias mode, which depend on its size and depth.
 * Shapes are filled first and outlined afterwards, so the pen lies on top.
 */
#include "Platform/Graphics/SoftDrawContext.h"

#include <numbers>

#include "Platform/Core/Assert.h"
#include "Platform/Graphics/LinePainter.h"
#include "Platform/Image/SpanRenderer.h"

namespace {

// The writer cuts this down to the surface, so it stands for no clipping at all.
constexpr recti kEverywhere(0, 0, INT32_MAX, INT32_MAX);

}  // namespace

z48PSoftDrawContext::z48PSoftDrawContext(z48POffscreen::PColorDepth depth) : m_depth(depth) {}

z48PSoftDrawContext::~z48PSoftDrawContext() = default;

// --- The surface

bool z48PSoftDrawContext::Create(int32_t width, int32_t height, bool memory) {
    m_surface.Destroy();
    m_savedStates.clear();
    m_state = {};
    const bool isMade = memory ? m_surface.Create(width, height, m_depth, z48POffscreen::clrTypeBGR, 1)
                               : m_surface.CreateSys(width, height, m_depth);
    // ResetSurface comes first so that it runs even when the surface could not be made; otherwise
    // the renderer and the clip would still belong to the former one.
    return ResetSurface() && isMade;
}

// The renderer is made before the clip is set, because SetClip hands the clip on to it. Below 16
// bits there is none, and that counts as success.
bool z48PSoftDrawContext::ResetSurface() {
    const z48POffscreen::PColorDepth depth = m_surface.GetColorDepth();
    m_thickLines.reset();
    if (depth == z48POffscreen::clrDepth64k) m_thickLines.reset(new z48PSpanRenderer16(m_surface));
    if (depth > z48POffscreen::clrDepth64k) m_thickLines.reset(new z48PSpanRenderer24(m_surface));
    if (m_thickLines && !m_thickLines->AttachRasterizer()) m_thickLines.reset();
    SetClipRect({});
    SetAntiAliasMode(m_antiAlias);
    return m_thickLines || depth < z48POffscreen::clrDepth64k;
}

// --- States

void z48PSoftDrawContext::SaveState() {
    m_savedStates.push_back(m_state);
    // The saved copy keeps the pattern. Until SetPatternBrushEx is called again, a pattern style
    // without a pattern makes Fill draw nothing.
    m_state.pattern.reset();
}

// Asking for more states than were saved ends with the defaults: with two saved, a count of 3
// takes both back and then resets. The clip and the anti-alias mode are not part of the state and
// stay.
void z48PSoftDrawContext::RestoreState(int32_t count) {
    for (; count > 0 && !m_savedStates.empty(); --count) {
        m_state = m_savedStates.back();
        m_savedStates.pop_back();
    }
    if (count > 0) m_state = {};
}

void z48PSoftDrawContext::SetBrush(PBrushStyle style, uint32_t color) {
    Z48_ASSERT_AS(style == bsSolid || style == bsNull, "Style == bsSolid || Style == bsNull");
    m_state.brushStyle = style;
    m_state.brushColor = color;
}

bool z48PSoftDrawContext::SetPatternBrushEx(const z48POffscreen& pattern, z48PPatternBrush::EKind kind,
                                            const z48PPatternBrush::TOptions& options) {
    // On failure the brush that was set before stays in use.
    if (!z48PPatternBrush::Fits(pattern, m_surface)) return false;
    if (!m_state.pattern) m_state.pattern.emplace(kind);
    // The brush refers to the pattern by pointer, so the caller has to keep the offscreen alive as
    // long as any state, also a saved one, may use it.
    m_state.pattern->Init(pattern, options);
    m_state.brushStyle = bsPattern;
    return true;
}

void z48PSoftDrawContext::SetPen(PPenStyle style, int32_t width, uint32_t color) {
    constexpr int32_t kWidest = 1 << 15;
    Z48_ASSERT_AS(style == psSolid || style == psDash || style == psNull,
                  "Style == psSolid || Style == psDash || Style == psNull");
    m_state.penStyle = style;
    // Negative widths become 0, the thinnest line.
    m_state.penWidth = std::clamp(width, 0, kWidest);
    m_state.penColor = color;
}

void z48PSoftDrawContext::SetAntiAliasMode(EAntiAliasMode mode) {
    // Before there is a surface, the depth it is going to have decides. Indices cannot be blended,
    // so 256 colours force the mode to Off.
    const z48POffscreen::PColorDepth depth = m_surface.IsEmpty() ? m_depth : m_surface.GetColorDepth();
    m_antiAlias = depth == z48POffscreen::clrDepth256 ? EAntiAliasMode::Off : mode;
}

bool z48PSoftDrawContext::CanDrawInMode() const {
    return Z48_ASSERT_AS(m_antiAlias != EAntiAliasMode::Shifted || HasAllLines(), "false");
}

// --- Clipping

void z48PSoftDrawContext::SetClipRect(const std::optional<recti>& rect) {
    const int32_t width = m_surface.GetWidth(), height = m_surface.GetHeight();
    const recti wanted = rect.value_or(kEverywhere);
    // The first rectangle includes both corners and serves lines and polygons; the second excludes
    // its maximum and serves FillRectColor. On a surface 100 wide they end at 99 and 100, and both
    // mean the last column.
    SetClip(GetOverlap(wanted, {0, 0, width - 1, height - 1}), GetOverlap(wanted, {0, 0, width, height}));
}

// Can only narrow the clip; SetClipRect is the way to widen it again. A degenerate rectangle
// changes nothing.
bool z48PSoftDrawContext::IntersectClipRect(const recti& rect) {
    if (rect.IsDegenerate()) return false;
    SetClip(GetOverlap(m_clip, rect), GetOverlap(m_visible, rect));
    return true;
}

void z48PSoftDrawContext::SetClip(const recti& clip, const recti& visible) {
    // An empty clip gets one fixed form, which stays empty in further intersections.
    m_clip = clip.minX <= clip.maxX && clip.minY <= clip.maxY ? clip : recti(0, 0, -1, -1);
    m_visible = visible;
    if (m_thickLines) m_thickLines->SetClipRect(m_clip);
}

// --- Pixels

uint32_t z48PSoftDrawContext::GetPixel(const vec2i& pixel) {
    // Reads anywhere on the surface, whatever the clip.
    return z48PPixelWriter(m_surface, kEverywhere).ReadPixel(pixel);
}

uint32_t z48PSoftDrawContext::SetPixel(const vec2i& pixel, uint32_t color) {
    const z48PPixelWriter writer(m_surface, kEverywhere);
    // Has to be read before the pixel is overwritten. Outside the surface it is 0 and nothing is
    // written.
    const uint32_t old = writer.ReadPixel(pixel);
    writer.PutPixel(pixel, writer.MapColor(color));
    return old;
}

// --- Lines

// Null unless it is to draw with this pen.
z48PSpanRenderer* z48PSoftDrawContext::GetThickLineRenderer() const {
    return IsAntiAliased() && m_state.penStyle != psNull && m_state.penWidth > 0 ? m_thickLines.get() : nullptr;
}

uint32_t z48PSoftDrawContext::MapPenColor() {
    return z48PPixelWriter(m_surface, m_clip).MapColor(m_state.penColor);
}

// Runs one method of the line painter over all segments with a single writer, so the surface stays
// locked and the colour is mapped once. Where mayDash is false, a dashed pen draws solid lines.
void z48PSoftDrawContext::DrawSegments(std::span<const vec2i> points, TDrawSegment draw, bool mayDash) {
    const bool isDashed = mayDash && m_state.penStyle == psDash;
    if (points.empty() || m_state.penStyle == psNull || (isDashed && !HasAllLines())) return;
    const z48PPixelWriter writer(m_surface, m_clip);
    z48PLinePainter painter(writer, m_converter, {writer.MapColor(m_state.penColor), m_state.penWidth, isDashed});
    for (size_t i = 1; i < points.size(); ++i) (painter.*draw)(points[i - 1], points[i]);
    // Called once after the last segment, also for a single point, where the loop does not run.
    // The test for empty points above makes back() valid.
    painter.FinishThickLine(points.back());
}

void z48PSoftDrawContext::DrawLine(vec2i from, vec2i to) {
    if (m_state.penStyle == psNull || from == to) return;
    // The position moves only when a line is drawn, not for a null pen or a line without length.
    m_position = to;
    const vec2i points[] = {from, to};
    if (GetThickLineRenderer()) {
        Polyline(points);
    } else if (m_state.penWidth > 0) {
        DrawSegments(points, IsAntiAliased() ? &z48PLinePainter::DrawThickLineAA : &z48PLinePainter::DrawThickLine,
                     false);
    } else {
        DrawSegments(points, IsAntiAliased() ? &z48PLinePainter::DrawThinLineAA : &z48PLinePainter::DrawThinLine,
                     false);
    }
}

void z48PSoftDrawContext::DrawSegmentAA(const vec2i& from, const vec2i& to, float share) {
    z48PSpanRenderer* const renderer = GetThickLineRenderer();
    // MapPenColor makes a writer with a lock of its own, so locks on the surface have to nest.
    const z48POffscreenLock lock(m_surface);
    // Without the renderer, so with a null pen or a width of 0 too, nothing is drawn.
    if (renderer) renderer->DrawSegmentPart(from, to, share, m_state.penWidth, MapPenColor());
}

void z48PSoftDrawContext::Polyline(std::span<const vec2i> points) {
    z48PSpanRenderer* const renderer = GetThickLineRenderer();
    const z48POffscreenLock lock(m_surface);
    // The renderer takes the points as one line, while DrawOutline goes from segment to segment.
    renderer ? renderer->DrawPolyline(points, m_state.penWidth, MapPenColor()) : DrawOutline(points);
}

void z48PSoftDrawContext::DrawOutline(std::span<const vec2i> points) {
    if (m_state.penStyle == psNull || !CanDrawInMode()) return;
    const bool isThin = m_state.penWidth < 2;
    if (m_antiAlias == EAntiAliasMode::Off) {
        DrawSegments(points, isThin ? &z48PLinePainter::DrawThinLine : &z48PLinePainter::DrawThickLine, isThin);
    } else if (IsAntiAliased()) {
        DrawSegments(points, isThin ? &z48PLinePainter::DrawThinLineAA : &z48PLinePainter::DrawThickLineAA, isThin);
    } else {
        // What remains is neither Off nor smooth, and has painters of its own that do not dash.
        DrawSegments(points, isThin ? &z48PLinePainter::DrawThinLineMode2 : &z48PLinePainter::DrawThickLineMode2,
                     false);
    }
}

void z48PSoftDrawContext::PolyPolyline(const z48PSoftPolygon& lines) {
    lines.ForEachContour([this](std::span<const vec2i> line) { Polyline(line); });
}

void z48PSoftDrawContext::FramePolygon(const z48PSoftPolygon& polygon) {
    const bool isThin = m_state.penWidth < 2;
    // Thin frames need the full set of lines; thick ones are drawn without it.
    if (isThin && !HasAllLines()) return;
    const TDrawSegment thin = IsAntiAliased() ? &z48PLinePainter::DrawThinLineAA : &z48PLinePainter::DrawPlainLine;
    const TDrawSegment thick = IsAntiAliased() ? &z48PLinePainter::DrawThickLineAA : &z48PLinePainter::DrawThickLine;
    polygon.ForEachContour(
        [&](std::span<const vec2i> contour) { DrawSegments(contour, isThin ? thin : thick, isThin); });
}

// Draws each side once, although neighbouring triangles share one. The first line is 0-1, then
// each triangle adds its two new sides. Four points give 0-2-1 and 1-3-2 as a strip, 0-2-1 and
// 0-3-2 as a fan.
bool z48PSoftDrawContext::DrawTriangles(std::span<const vec2i> points, bool isFan) {
    if (points.size() < 3) return false;
    DrawLine(points[0], points[1]);
    for (size_t i = 0; i + 2 < points.size(); ++i) {
        const vec2i sides[] = {points[isFan ? 0 : i], points[i + 2], points[i + 1]};
        Polyline(sides);
    }
    return true;
}

// --- Areas

void z48PSoftDrawContext::FillRect(const recti& rect) {
    if (m_state.brushStyle != bsNull) FillRectColor(rect, m_state.brushColor);
}

void z48PSoftDrawContext::FillRectColor(const std::optional<recti>& rect, uint32_t color) {
    const z48PPixelWriter writer(m_surface, kEverywhere);
    // Already limited to the visible part, which is why the writer needs no clip. Without a
    // rectangle all of that part is filled.
    const recti area = rect ? GetOverlap({rect->GetMin(), rect->GetMax()}, m_visible) : m_visible;
    writer.FillRectValue(area, writer.MapColor(color));
}

void z48PSoftDrawContext::Rectangle(const recti& rect) {
    FillRect(rect);
    // The pen runs through the maximum, which the filling leaves out: from 0 to 10 the columns 0
    // to 9 are filled and the right side is drawn at 10.
    const vec2i corners[] = {rect.GetMin(), rect.GetMaxXMinY(), rect.GetMax(), rect.GetMinXMaxY(), rect.GetMin()};
    Polyline(corners);
}

void z48PSoftDrawContext::Ellipse(const recti& rect) {
    const vec2d corner(rect.GetMin()), opposite(rect.GetMax());
    // The centre is the middle of both corners and the radii are half the distance between them.
    DrawOval((corner + opposite) * 0.5, (opposite - corner) * 0.5);
}

void z48PSoftDrawContext::Circle(const vec2i& centre, int32_t radius) {
    DrawOval(vec2d(centre), vec2d(radius, radius));
}

// Approximates the oval by a polygon with a corner every 15 degrees. With radius 100 around the
// origin the second corner is (97, 26).
void z48PSoftDrawContext::DrawOval(const vec2d& centre, const vec2d& radii) {
    constexpr size_t kCorners = 24;
    std::array<vec2i, kCorners + 1> points;
    for (size_t i = 0; i < kCorners; ++i) {
        const double angle = 2 * std::numbers::pi * static_cast<double>(i) / kCorners;
        points[i] = {z48Round<int32_t>(centre.x + radii.x * std::cos(angle)),
                     z48Round<int32_t>(centre.y + radii.y * std::sin(angle))};
    }
    // Copied, not calculated again, so that the contour closes exactly, as Polygon expects.
    points.back() = points.front();
    Polygon(points);
}

void z48PSoftDrawContext::Polygon(std::span<const vec2i> points) {
    if (points.empty()) return;
    Z48_ASSERT_AS(points.front() == points.back(), "pVecs[0] == pVecs[nVecs - 1]");
    Fill({points}, points, m_state.penStyle != psNull);
    // Goes straight to the line painters, whereas PolyPolygon outlines through Polyline and so may
    // use the span renderer.
    DrawOutline(points);
}

void z48PSoftDrawContext::PolyPolygon(const z48PSoftPolygon& polygon) {
    Fill(polygon, polygon.points, m_state.penStyle != psNull);
    PolyPolyline(polygon);
}

void z48PSoftDrawContext::DrawPolygon(const z48PSoftPolygon& polygon) {
    FillWithColor(polygon, m_state.penStyle != psNull);
    FramePolygon(polygon);
}

// The corners are the points the pattern is laid on; for several contours these are the points of
// all of them in a row.
void z48PSoftDrawContext::Fill(const z48PSoftPolygon& polygon, std::span<const vec2i> patternCorners, bool isOutlined) {
    if (m_state.brushStyle != bsPattern) return FillWithColor(polygon, isOutlined);
    // The pattern may have been made anew since it was set.
    if (!m_state.pattern || !z48PPatternBrush::Fits(m_state.pattern->GetPattern(), m_surface)) return;
    // Taken before Begin and held until the polygon is filled, as the brush reads the pattern's
    // pixels all that time.
    const z48POffscreenLock lock(m_state.pattern->GetPattern());
    if (!m_state.pattern->Begin(patternCorners)) return;
    m_converter.Fill(z48PPixelWriter(m_surface, m_clip), polygon,
                     {.pattern = &*m_state.pattern,
                      .fillMode = m_state.fillMode,
                      .drawsLevelEdges = m_antiAlias == EAntiAliasMode::Off});
}

void z48PSoftDrawContext::FillWithColor(const z48PSoftPolygon& polygon, bool isOutlined) {
    if (m_state.brushStyle == bsNull || !CanDrawInMode()) return;
    const z48PPixelWriter writer(m_surface, m_clip);
    m_converter.Fill(writer, polygon,
                     {.value = writer.MapColor(m_state.brushColor),
                      .edges = IsAntiAliased() && isOutlined ? EAntiAliasMode::Off : m_antiAlias,
                      .fillMode = m_state.fillMode,
                      .drawsLevelEdges = m_antiAlias == EAntiAliasMode::Off});
}

bool z48PSoftDrawContext::Blit(const recti& to, const z48POffscreen& source, const recti& from) {
    using EFilter = z48POffscreen::EFilter;
    // Equal sizes need no scaling, so the pixels are taken from the corner on and the filter plays
    // no part.
    if (to.GetSize() == from.GetSize()) return Blit(to, source, from.GetMin());
    return m_surface.Stretch(to, source, from, m_isHighQuality ? EFilter::Bilinear : EFilter::Nearest);
}
