/*
 * Works out which ground a camera sees and answers whether points, segments and rectangles lie in
 * it. Compute intersects the frustum with the ground, adds the point below the camera, cuts off
 * the horizon, widens the four corners and closes the ring; the queries only read what it stored.
 * A camera that sees just the sky gets corners too but stays invalid, so the active polygon still
 * answers while the visibility tests say no.
 */
#include "Engine/Camera/VisibleArea.h"

#include "Engine/Camera/3DCamera.h"
#include "Engine/Camera/CameraPose.h"
#include "Platform/Geometry/Clipping2D.h"
#include "Platform/Geometry/Intersection2D.h"

namespace {

// Far outside the world, but so that the products of TGroundEdge hold for every point.
constexpr double kFarthest = 500000000;

// Clamping comes before rounding, since a far point may not fit into int32_t. Two corners then
// differ by about 10^9 at most on an axis, and the product of two such differences, 10^18, fits
// into int64_t.
vec2i ToCorner(vec2d place) {
    place.Clamp(kFarthest);
    return {z48Round<int32_t>(place.x), z48Round<int32_t>(place.y)};
}
vec2i ToCorner(const vec3d& point) {
    return ToCorner(vec2d(point.x, point.z));
}

// Whether it lies wholly outside one of the edges.
template <class TShape>
bool IsOutside(std::span<const vec2i> ring, const TShape& shape) {
    // The ring must be closed, convex and counter-clockwise. A rectangle off a sharp corner may
    // lie wholly to the right of no edge, so callers with rectangles compare the boxes as well.
    for (size_t i = 1; i < ring.size(); ++i) {
        if (TGroundEdge{ring[i - 1], ring[i]}.HasOnRight(shape)) return true;
    }
    return false;
}

}  // namespace

// ---- From the camera

bool CVisibleArea::Compute(const C3DCamera& camera, int32_t horizonLimit) {
    std::array<vec3d, 6> points;
    m_groundPoints = camera.GetFrustum().IntersectPlane({vec3d::UnitY(), 0.0}, points);
    m_valid = m_groundPoints == 4;
    m_hasApex = false;
    if (m_valid) {
        for (size_t i = 0; i < 4; ++i) m_corners[i] = ToCorner(points[i]);
    } else if (m_groundPoints < 4 && camera.GetAngles().x < 0) {
        FindCornersInSky(camera);
    } else {
        // Corners and boxes of the last computation stay, but m_valid is already false.
        return false;
    }

    // Runs before the cut and the widening, so the polygon with the apex keeps the corners as they
    // are here.
    FindApex(camera);
    if (horizonLimit != 0 && !camera.IsTopDown()) CutAtRow(camera, horizonLimit);
    Widen();
    m_corners.back() = m_corners.front();
    m_box.SetFromPoints(m_corners);
    m_fillsBox = camera.IsTopDown() && camera.IsHeadingZero();
    return true;
}

// The camera looks up and sees no ground. What stands below the line of sight may still rise into the view.
void CVisibleArea::FindCornersInSky(const C3DCamera& camera) {
    using Frustum = C3DFrustum;
    const Frustum& frustum = camera.GetFrustum();
    constexpr size_t kFarBottom = Frustum::AtFar + Frustum::AtBottom;
    constexpr double kAlmostHalf = 0.49;
    // A little below the middle of the far side: heights of 100 and 300 give 196.
    const double height = kAlmostHalf * (frustum.GetCorner(Frustum::AtFar).y + frustum.GetCorner(kFarBottom).y);

    std::array<vec3d, 6> points;
    if (frustum.IntersectPlane({-vec3d::UnitY(), height}, points) == 4) {
        // This plane faces down, unlike the ground plane above, so the points come the other way
        // round and are swapped into the order of ECorner.
        points = {points[1], points[0], points[3], points[2]};
    } else {
        points = {frustum.GetCorner(0), frustum.GetCorner(kFarBottom), frustum.GetCorner(kFarBottom + Frustum::AtLeft),
                  frustum.GetCorner(Frustum::AtLeft)};
    }
    for (size_t i = 0; i < 4; ++i) m_corners[i] = ToCorner(points[i]);
}

void CVisibleArea::FindApex(const C3DCamera& camera) {
    vec3d sum;
    for (size_t corner = 0; corner < C3DFrustum::AtFar; ++corner) sum += camera.GetFrustum().GetCorner(corner);
    const vec2i apex = ToCorner(sum * 0.25);
    // To the right of this edge is outside the trapezium. When the point falls inside, as it does
    // looking straight down, there is nothing to add.
    m_hasApex = TGroundEdge{m_corners[NearLeft], m_corners[NearRight]}.HasOnRight(apex);
    m_withApex = {m_corners[0], m_corners[1], m_corners[2], m_corners[3], apex, m_corners[0]};
    m_apexBox.SetFromPoints(m_withApex);
}

void CVisibleArea::CutAtRow(const C3DCamera& camera, int32_t row) {
    const vec2i screen = camera.GetViewport();
    // Rows grow downward, so a far corner at or below the row needs no cut.
    if (row >= screen.y || camera.WorldToScreen(m_corners[FarRight]).y >= row) return;
    vec3d right, left;
    if (!camera.FindPoint({screen.x, row}, 0, right) || !camera.FindPoint({0, row}, 0, left)) return;
    m_corners[FarRight] = ToCorner(right);
    m_corners[FarLeft] = ToCorner(left);
}

// Along both diagonals, so that no rounding takes away what is just in view.
void CVisibleArea::Widen() {
    constexpr double kMargin = 5;
    for (const auto& [near, far] : {std::pair(NearRight, FarLeft), std::pair(NearLeft, FarRight)}) {
        vec2d diagonal(m_corners[far] - m_corners[near]);
        diagonal.SetLength(kMargin);
        // A diagonal of (30, 40) is shortened to (3, 4), which moves the two corners apart by 5
        // units each.
        m_corners[near] -= ToCorner(diagonal);
        m_corners[far] += ToCorner(diagonal);
    }
}

// ---- Its shape

recti CVisibleArea::GetClippedBox() const {
    constexpr recti kWorlds(-2 * kWorldWidth, -kWorldWidth / 4, 2 * kWorldWidth, kWorldWidth / 4);
    std::array<vec2i, 10> first, second;
    // Clipping the polygon instead of its box drops the width that only the part beyond a pole
    // has. With fewer than three points left, the unclipped box is the answer.
    const auto clipped = z48PGeometry2D::ClipPolygonToRect({m_corners, m_box, true}, kWorlds, {first, second});
    recti box = m_box;
    if (clipped.size() >= 3) box.SetFromPoints(clipped);
    return box;
}

TGroundEdge CVisibleArea::GetNearLine() const {
    constexpr double kShareOfDepth = 0.01;
    const vec2i right = m_corners[NearRight], left = m_corners[NearLeft], across = left - right;
    const vec2d depth = (vec2d(m_corners[FarRight] + m_corners[FarLeft]) - vec2d(right + left)) * 0.5;
    const vec2i nearer = ToCorner(depth * -kShareOfDepth);
    // With right = (100, 0), left = (0, 0) and the far edge at y = 1000, the line runs from (200,
    // -10) to (-100, -10). The area lies to its right, not to its left as with the ring.
    return {right + nearer - across, left + nearer + across};
}

std::span<const vec2i> CVisibleArea::GetActivePolygon() const {
    if (m_hasApex) return m_withApex;
    return m_corners;
}

// ---- What is in it

int32_t CVisibleArea::ShiftRectForWrap(recti& rect, const recti& range) {
    // Were the world 360 wide, a range from 170 to 190 would move a rectangle from -180..-170 to
    // 180..190. The first half of each condition makes sure that the moved rectangle does not end
    // up wholly past the other side.
    int32_t shift = 0;
    if (int64_t{rect.maxX} - range.minX > kWorldWidth && rect.minX > range.maxX) {
        shift = -kWorldWidth;
    } else if (int64_t{range.maxX} - rect.minX > kWorldWidth && range.minX > rect.maxX) {
        shift = kWorldWidth;
    }
    rect.Offset(shift, 0);
    return shift;
}

bool CVisibleArea::IsRectVisible(recti rect) const {
    if (!m_valid) return false;
    // HasOnRight picks the corner to test by minimum and maximum, so these must be in order.
    rect.Normalize();
    if (m_wraps) ShiftRectForWrap(rect, m_box);
    return m_box.Intersects(rect) && (m_fillsBox || !IsOutside(m_corners, rect));
}

bool CVisibleArea::IsPointVisible(const vec2i& point) const {
    return m_valid && (m_fillsBox ? m_box.Contains(point) : !IsOutside(m_corners, point));
}

// The area is convex, so four corners inside put the whole rectangle inside.
bool CVisibleArea::IsRectInside(const recti& rect) const {
    return IsPointVisible(rect.GetMin()) && IsPointVisible(rect.GetMax()) && IsPointVisible(rect.GetMinXMaxY()) &&
           IsPointVisible(rect.GetMaxXMinY());
}

bool CVisibleArea::IsSegmentVisible(const vec2i& a, const vec2i& b) const {
    using namespace z48PGeometry2D;
    if (!m_valid) return false;
    if (IsPointVisible(a) || IsPointVisible(b)) return true;
    // Both ends are outside here, so the segment is seen only if it crosses an edge.
    for (size_t i = 1; i < m_corners.size(); ++i) {
        if (GetSegmentIntersection(a, b, m_corners[i - 1], m_corners[i]) == intersectFirst + intersectSecond) {
            return true;
        }
    }
    return false;
}

// Holds for a camera that sees only the sky as well.
bool CVisibleArea::IsRectTouchingArea(const recti& rect) const {
    if (m_box.IsEmpty() || !GetActiveBox().Intersects(rect)) return false;
    const std::span<const vec2i> polygon = GetActivePolygon();
    return std::any_of(polygon.begin(), polygon.end(), [&](const vec2i& corner) { return rect.Contains(corner); }) ||
           !IsOutside(polygon, rect);
}
