/*
 * Keeps the line of a link as a view of points with the envelope around them, and answers what
 * others ask of it: walking, nearest place, rough length, visibility. Pointer, count and envelope
 * are set together in SetPoints, so that they agree. A link with points of its own is made in
 * three steps: SetMidVerticesBuffer, filling GetOwnPoints, then Create, which takes the envelope
 * anew. Culling writes the Visible flag; areas are first built as an outline in the view's shared
 * buffer and then handed to the renderer.
 */
#include "Engine/MapRes/Link.h"

#include "Engine/Graphics/Renderer.h"
#include "Engine/MapRes/LineWalk.h"
#include "Engine/MapRes/TilePayload.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/OctagonalLength.h"

// The envelope is taken here and nowhere else. Whoever changes coordinates afterwards must come
// back here, or Culling judges by the old box.
void CLink::SetPoints(std::span<const vec2i> points) {
    m_points = points.data();
    m_numPoints = static_cast<uint32_t>(points.size());
    if (points.empty()) return m_envelope.Reset();
    vec2i min = points[0], max = points[0];
    for (const vec2i& point : points) {
        min.Min(point);
        max.Max(point);
    }
    m_envelope.SetCorners(min, max);
}

// The old buffer goes first and the link is empty until the new one is there, so a failed
// allocation leaves no pointer to freed points. A count of 0 empties the link and succeeds.
bool CLink::SetMidVerticesBuffer(uint32_t count) {
    m_ownPoints.reset();
    SetPoints({});
    if (count == 0) return true;
    m_ownPoints.reset(static_cast<vec2i*>(z48PMemMgr::Get().AllocateZeroed(count, sizeof(vec2i))));
    if (!Z48_LOG_UNLESS(m_ownPoints, "Memory allocation failed!")) return false;
    SetPoints({m_ownPoints.get(), count});
    return true;
}

// With room for 10 points of which 6 were filled, a call with 6 keeps those and takes their
// envelope. The count can shrink but not grow again, as it is also the limit for the next call.
bool CLink::Create(uint32_t ofRecord, uint32_t numPoints) {
    record = ofRecord;
    if (!Z48_LOG_UNLESS(numPoints <= m_numPoints, "CLink::Create(): Invalid points buffer!")) return false;
    SetPoints(GetPoints().first(numPoints));
    return true;
}

vec2i CLink::GetPoint(int32_t nPosID) const {
    const bool isThere = nPosID >= 0 && static_cast<uint32_t>(nPosID) < m_numPoints;
    return Z48_ASSERT_AS(isThere, "nPosID < GetNumPoints()") ? m_points[nPosID] : vec2i();
}

int32_t CLink::GetForwardPos(int32_t nPosID) const {
    if (nPosID == -1) return 0;
    Z48_ASSERT(CanGetForwardPos(nPosID));
    return nPosID + 1;
}

int32_t CLink::GetBackwardPos(int32_t nPosID) const {
    // Without points this gives 0 - 1 = -1, so the walk stays where it began.
    if (nPosID == -1) return static_cast<int32_t>(m_numPoints) - 1;
    Z48_ASSERT(CanGetBackwardPos(nPosID));
    return nPosID - 1;
}

vec2i CLink::GetForwardVector(int32_t nPosID) const {
    if (!Z48_ASSERT(CanGetForwardPos(nPosID))) return {};
    return GetPoint(nPosID + 1) - GetPoint(nPosID);
}

vec2i CLink::GetBackwardVector(int32_t nPosID) const {
    if (!Z48_ASSERT(CanGetBackwardPos(nPosID))) return {};
    return GetPoint(nPosID - 1) - GetPoint(nPosID);
}

CLink::TNearest CLink::GetNearestPoint(const vec2i& place, bool bFine) const {
    const int32_t units = bFine ? kFineUnits : 1;
    TNearest nearest;
    // Not i < m_numPoints - 1, which would wrap around for an empty link. With fewer than two
    // points the distance stays INT32_MAX.
    for (uint32_t i = 0; i + 1 < m_numPoints; ++i) {
        const vec2i foot =
            z48PGeometry2D::GetNearestPointOnSegment(m_points[i] * units, m_points[i + 1] * units, place);
        const int32_t distance = z48PGeometry2D::GetDistance(foot, place);
        // Strictly less: at a point that two segments share, the earlier segment is kept.
        if (distance < nearest.distance) nearest = {distance, foot, i};
    }
    return nearest;
}

uint32_t CLink::GetChordLength(const vec2i& scale) const {
    if (m_numPoints == 0) return 0;
    constexpr int32_t kScaleBits = 24;
    const vec2i chord = m_points[m_numPoints - 1] - m_points[0];
    // Multiplied in 64 bits, then shifted down: a chord of 1000 units at a scale of 2^23, half a
    // pixel each, gives 500.
    const auto x = static_cast<uint32_t>(std::abs(int64_t{chord.x} * scale.x >> kScaleBits));
    const auto y = static_cast<uint32_t>(std::abs(int64_t{chord.y} * scale.y >> kScaleBits));
    return static_cast<uint32_t>(GetOctagonalLength(x, y));
}

void CLink::GetEvenlySpacedPoints(float spacing, float longitudeScale, z48std::vector<vec2i>& places) const {
    const int32_t step = z48Round<int32_t>(spacing);
    if (m_numPoints < 2 || step <= 0) return;
    const CLineWalk walk(GetPoints(), flags & OneWayForward, longitudeScale);
    const auto count = static_cast<size_t>(walk.GetLength() / step);
    // A way of 1000 units with a step of 300 asks for 3 places, the first one 150 units in.
    walk.VisitPlaces(step / 2, step, count, [&](const CLineWalk::TSegment& segment, double place, double next) {
        // The next segment counts as well, so that a bend close by does not drop a place.
        if (segment.length - place + next < step / 4) return;  // too near to the end
        places.push_back(walk.ToMap(segment.start + segment.way * place, kFineUnits));
    });
}

bool CLink::Culling(const IMapView& view, size_t roadClass, bool bTileInView, ETileRelation eDisplayRelation) {
    const auto isVisible = [&] {
        if (m_numPoints == 0) return false;
        if (view.IsWorldView()) return view.IsLinkInWorldView(*this, roadClass);
        if (!bTileInView && !view.IsRectVisible(m_envelope)) return false;
        // Outside is enough by itself, Partly also needs an envelope that is not far, and any
        // other relation hides the link.
        return eDisplayRelation == ETileRelation::Outside ||
               (eDisplayRelation == ETileRelation::Partly && !view.IsRectFar(m_envelope));
    };
    const bool visible = isVisible();
    flags = static_cast<uint8_t>(visible ? flags | Visible : flags & ~Visible);
    return visible;
}

void CLink::RenderLine(IMapView& view) const {
    if (m_numPoints > 0) view.GetRenderer().DrawThickPolyline(GetPoints(), false, true);
}

bool CLink::RenderSurface(IMapView& view, CLineOffsets::EWidth width, const TOutlineForm& form) const {
    if (m_numPoints < 2) return true;
    TOutline& outline = view.GetOutlineBuffer();
    if (!Z48_LOG_UNLESS(ComputeMrgnPoints(view.GetLineOffsets(), width, form, GetPoints(), outline),
                        "Compute margine points failed!")) {
        return false;
    }
    // Success with an empty outline means that nothing is to be drawn at this detail.
    return outline.empty() || view.GetRenderer().DrawAreaOGL(outline, TDrawAraType::Strip, true, true);
}

bool CLink::RenderMarginLine(IMapView& view, std::span<const vec2i> line, const TMargin& margin) {
    TOutline& outline = view.GetOutlineBuffer();
    const bool isLine =
        margin.exactWidth
            ? ComputeStrip(line, *margin.exactWidth * kFineUnits, view.GetLineOffsets().GetLongitudeScale(), outline)
            : ComputeMrgnPoints(view.GetLineOffsets(), CLineOffsets::Second, {}, line, outline);
    if (!isLine) return false;
    CRenderer& renderer = view.GetRenderer();
    const TRgba color = renderer.GetColor();
    if (margin.edge) {
        // The edge comes before the area, which is drawn over it. The former colour must be back
        // by then, as the area is filled with it.
        if (margin.fill) renderer.SetColor(margin.edgeColor);
        renderer.DrawAreaOGL(outline, TDrawAraType::LineStrip, true, true);
        renderer.SetColor(color);
    }
    return !margin.fill || renderer.DrawAreaOGL(outline, TDrawAraType::Strip, true, true);
}
