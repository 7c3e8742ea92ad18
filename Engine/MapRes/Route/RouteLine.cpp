/*
 * Draws the links of a route as connected strips, as few as it can. Draw walks them from the
 * destination to the start and feeds their points, last to first, through Begin and Add into
 * m_points; Flush renders what has gathered and empties it. A strip goes on across links until the
 * colour, the unit or the position changes, a turn is too sharp or the buffer's limit is reached.
 * The helpers rely on the view, width and precision that Draw sets first.
 */
#include "Engine/MapRes/Route/RouteLine.h"

#include "Engine/Camera/MapController.h"
#include "Engine/Graphics/Renderer.h"

namespace {

// Whether a line that goes on to the third point comes back the way it went, which no joint can show.
bool DoublesBack(const vec2i& before, const vec2i& at, const vec2i& next) {
    constexpr double kLeastCosine = 0.9;
    // Both vectors lead away from the middle point, so a straight road has the cosine -1 and a
    // full reversal 1. From (0,0) to (10,0) and on to (0,1) the product is 100, above 0.9 * 10 *
    // 10.05 = 90.4: it doubles back.
    const vec2d back(before - at), on(next - at);
    return back.Dot(on) > kLeastCosine * back.GetLength() * on.GetLength();
}

}  // namespace

void CRouteLine::Draw(const TRouteLinks& links, const TPass& pass, IMapView& view, const CMapController& controller) {
    // From nearer than these, whole map units and the outlines of roads are too coarse.
    constexpr int32_t kLastCoarseLevel = 99;
    constexpr float kCoarsestForExactEnds = 0.3f;
    m_view = &view;
    m_width = pass.width;
    m_hasExactEnds = controller.GetCamera().GetOrigin().unitsPerPixel < kCoarsestForExactEnds;
    const bool isNear = m_hasExactEnds || controller.GetZoomLevel() > kLastCoarseLevel;
    view.GetLineOffsets().SetWidths(pass.width, 0);
    CRenderer& renderer = view.GetRenderer();
    renderer.GetBuffer().Begin(EBatch::Triangles, true);

    const bool showsPassed = pass.vehicle && pass.passed != pass.ahead;
    for (const auto& [index, link] : links) {
        if (!link.isDrawn || link.GetPoints().size() < 2) continue;
        // Points of two units must not meet in one strip, and Flush reads m_isFine for those that
        // have gathered, so it runs before the change.
        if (const bool isFine = isNear || link.GetSource() == CRouteLink::ESource::Spline; isFine != m_isFine) {
            Flush();
            m_isFine = isFine;
        }
        const bool isPassed = showsPassed && index > pass.vehicle->match.link;
        SetColor(isPassed ? pass.passed : link.HasOtherColor() ? pass.other : pass.ahead);
        const size_t last = link.GetPoints().size() - 1;
        Begin(link.GetFinePoint(last, m_hasExactEnds));
        if (showsPassed && index == pass.vehicle->match.link) {
            AddSplit(link, *pass.vehicle, pass.passed);
        } else {
            AddMidVertPoints(link, last, 0);
        }
    }
    Flush();
    renderer.GetBuffer().End();
}

// Those before `from`.
void CRouteLine::AddMidVertPoints(const CRouteLink& link, size_t from, size_t downTo) {
    for (size_t i = from; i-- > downTo;) Add(link.GetFinePoint(i, m_hasExactEnds));
}

void CRouteLine::AddSplit(const CRouteLink& link, const TRouteVehicle& vehicle, TRgba passed) {
    // With five points and the vehicle on segment 2, Begin has already added point 4; 3 and the
    // foot follow, then the passed part runs from the foot through 2, 1 and 0.
    const size_t segment = link.GetSegment(vehicle.match.segment);
    const vec2i foot = z48PGeometry2D::GetNearestPointOnSegment(
        link.GetFinePoint(segment, true), link.GetFinePoint(segment + 1, true), vehicle.position * kFineUnits);
    AddMidVertPoints(link, link.GetPoints().size() - 1, segment + 1);
    Add(foot);
    SetColor(passed);
    Begin(foot);
    AddMidVertPoints(link, segment + 1, 0);
}

vec2i CRouteLine::ToLineUnits(const vec2i& finePoint) const {
    // Coarse strips never ask for exact ends, so except for the vehicle's foot this gives back the
    // whole map units.
    return m_isFine ? finePoint : finePoint / kFineUnits;
}

// The line goes on if it ends there.
void CRouteLine::Begin(const vec2i& finePoint) {
    if (!m_points.empty() && m_points.back() != ToLineUnits(finePoint)) Flush();
    Add(finePoint);
}

void CRouteLine::Add(const vec2i& finePoint) {
    // A sharp turn takes four vertices, and the ends a few more.
    constexpr size_t kMostPoints = COpenGLBuffer::kMaxVertices / 4 - 4;
    const vec2i point = ToLineUnits(finePoint);
    const size_t count = m_points.size();
    if (count > 0 && m_points.back() == point) return;
    if (count == kMostPoints || (count > 1 && DoublesBack(m_points[count - 2], m_points.back(), point))) {
        // Flush empties the points, so the joint is copied first; the next strip starts on it and
        // leaves no gap.
        const vec2i joint = m_points.back();
        Flush();
        m_points.push_back(joint);
    }
    m_points.push_back(point);
}

void CRouteLine::SetColor(TRgba color) {
    // Gathered points belong to the old colour and have to go out before it changes.
    if (color == m_view->GetRenderer().GetColor()) return;
    Flush();
    m_view->GetRenderer().SetColor(color);
}

void CRouteLine::Flush() {
    if (m_points.size() > 1) {
        CLink::RenderMarginLine(*m_view, m_points, {.exactWidth = m_isFine ? std::optional(m_width) : std::nullopt});
    }
    m_points.clear();
}
