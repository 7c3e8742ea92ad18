/*
 * Cuts lines and outlines of the map to the visible area and turns what is left into pixels. Clip
 * works in map coordinates and writes to the two cut arrays; Project then fills m_pixels from its
 * result. NextRun cuts pixels once more, to a rectangle, and hands out one piece for each call. It
 * has an array of its own, so ForEachRun can walk a projected line without overwriting it.
 */
#include "Engine/Managers/Labels/Geometry/ViewClipper.h"

#include "Engine/Camera/MapController.h"
#include "Platform/Geometry/Clipping2D.h"

namespace {

// Each of the four sides of the view may add a corner of its own.
constexpr size_t kViewCorners = 8;

// The arrays never shrink and may be longer than the present answer, so results are cut to their
// own count. Growing may move the memory and end earlier spans.
void GrowPoints(z48std::vector<vec2i>& points, size_t count) {
    if (points.size() < count) points.resize(count);
}

}  // namespace

std::span<const vec2i> CViewClipper::ClipLine(const CMapController& controller, std::span<const vec2i> line) {
    return Clip(controller, line, false);
}

std::span<const vec2i> CViewClipper::ProjectLine(const CMapController& controller, std::span<const vec2i> line) {
    return Project(controller, ClipLine(controller, line));
}

std::span<const vec2i> CViewClipper::ProjectOutline(const CMapController& controller, std::span<const vec2i> outline) {
    // An outline that is closed already is used in place, without a copy.
    if (!outline.empty() && outline.front() != outline.back()) {
        m_closed.assign(outline.begin(), outline.end());
        m_closed.push_back(outline.front());
        outline = m_closed;
    }
    return Project(controller, Clip(controller, outline, true));
}

std::span<const vec2i> CViewClipper::Clip(const CMapController& controller, std::span<const vec2i> points,
                                          bool closed) {
    using namespace z48PGeometry2D;
    const CVisibleArea& area = controller.GetVisibleArea();
    if (points.size() < 2 || !area.IsValid()) return {};
    // A line that leaves the view and comes back at each of its points has three for every one.
    GrowPoints(m_cutA, 3 * points.size() + kViewCorners);
    // Sized after m_cutA, which may be longer than this call needs, so that both are equally long.
    GrowPoints(m_cutB, m_cutA.size());
    TClipShape<int32_t> shape = {points, {}, closed};
    shape.box.SetFromPoints(points);
    // Seen from straight above, the visible area is its box, and the clip to a rectangle is
    // enough.
    if (controller.IsTopDown()) return ClipPolygonToRect<int32_t>(shape, area.GetBox(), {m_cutA, m_cutB});
    return ClipPolygonToConvexPolygon<int32_t>(shape, area.GetTrapezium(), area.GetBox(), ELineSide::Right,
                                               {m_cutA, m_cutB});
}

std::span<const vec2i> CViewClipper::Project(const CMapController& controller, std::span<const vec2i> points) {
    GrowPoints(m_pixels, points.size());
    controller.GetCamera().WorldToScreenBatch(points.data(), points.size(), m_pixels.data());
    return std::span(m_pixels).first(points.size());
}

std::span<vec2i> CViewClipper::NextRun(std::span<const vec2i> pixels, const recti& rect, int32_t& cursor) {
    // The piece is written to m_run, so a caller may change it and leave the input as it was. A
    // nested ForEachRun on the same clipper would overwrite it.
    GrowPoints(m_run, pixels.size());
    return std::span(m_run).first(z48PGeometry2D::ClipPolylineToRect<int32_t>(pixels, cursor, m_run, rect).size());
}
