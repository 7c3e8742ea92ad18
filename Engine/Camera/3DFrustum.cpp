/*
 * Works out the corners and planes that bound a camera's view, tests boxes, spheres and points
 * against them, clips lines and polygons to them and finds where their edges meet another plane.
 * SetParams supplies the tangents and distances from which UpdateGeometry fills m_corners and
 * m_planes, so new parameters reach the tests only with the next update. The normals point
 * outward: a distance above 0 is outside, and 0 or less is inside. Clipping works on the planes,
 * while the intersections walk along edges between corners.
 */
#include "Engine/Camera/3DFrustum.h"

#include <cmath>

#include "Engine/Camera/CameraPose.h"

namespace {

using TEdge = std::pair<size_t, size_t>;  // two corners

// The order matters: it goes along the right side and returns along the left, so the points that
// IntersectPlane finds follow the outline.
constexpr TEdge kSideEdges[] = {{2, 6}, {4, 6}, {4, 0}, {1, 5}, {5, 7}, {3, 7}};
constexpr TEdge kAllEdges[] = {{2, 6}, {4, 6}, {4, 0}, {4, 5}, {1, 5}, {5, 7},
                               {3, 7}, {6, 7}, {0, 1}, {1, 3}, {2, 3}, {0, 2}};

// What differs from zero by rounding only, is zero.
vec3d Clean(const vec3d& point) {
    return vec3d::Each([](double value) { return std::abs(value) < 0.0001 ? 0 : value; }, point);
}

}  // namespace

void C3DFrustum::SetParams(const TFrustumParams& params) {
    m_params = params;
    if (params.IsParallel()) {
        // Left and right count as 0 here too, whatever their angles, so all corners will fall on
        // the line of sight.
        m_tangents = {0, 0, 0, 0};
        return;
    }
    const auto tangent = [](double degrees) { return std::tan(ToRadians(degrees)); };
    m_tangents = {tangent(params.top), tangent(params.bottom), tangent(params.left), tangent(params.right)};
}

void C3DFrustum::UpdateGeometry(const TViewAxes& axes, const vec3d& eye, double longitudeScale) {
    // Axes and tangents describe the drawn world, so the eastward part is divided by the scale to
    // reach map units. The scale must not be 0.
    const auto place = [&](const vec3d& offset) { return eye + vec3d(offset.x / longitudeScale, offset.y, offset.z); };
    for (size_t corner = 0; corner < m_corners.size(); ++corner) {
        // Corner 5, for example, is AtFar + AtLeft: it takes +top, -left and the far distance.
        const double up = corner & AtBottom ? -m_tangents.bottom : m_tangents.top;
        const double right = corner & AtLeft ? -m_tangents.left : m_tangents.right;
        const double distance = corner & AtFar ? m_params.far : m_params.near;
        m_corners[corner] = place((axes.forward + axes.up * up + axes.right * right) * distance);
    }

    // The near corners may lie too close together for a plane of their own.
    vec3d towardEye = -axes.forward;
    // Points had x divided by the scale, so a normal needs it multiplied to stay perpendicular.
    // With 0.5, the direction (1, 0, 1) becomes (2, 0, 1) and the normal (1, 0, -1) becomes (0.5,
    // 0, -1): their product is still 0.
    towardEye.x *= longitudeScale;
    towardEye.Normalize();
    m_planes[Near] = TPlane(towardEye, place(axes.forward * m_params.near));
    // The order of the three corners decides which way the normal points. Swapping two would turn
    // the plane round and make its outside count as inside.
    const auto through = [&](size_t a, size_t b, size_t c) { return TPlane(m_corners[a], m_corners[b], m_corners[c]); };
    m_planes[Far] = through(5, 7, 4);
    m_planes[Right] = through(4, 6, 0);
    m_planes[Left] = through(1, 7, 5);
    m_planes[Bottom] = through(2, 6, 7);
    m_planes[Top] = through(4, 0, 5);
}

C3DFrustum::EVisibility C3DFrustum::TestBox(const vec3d& min, const vec3d& max) const {
    bool whole = true;
    for (const TPlane& plane : m_planes) {
        // Picks the box corner that lies farthest behind the plane; if even that is in front, the
        // whole box is outside. With min and max swapped it picks the opposite corner. A box
        // beyond no single plane counts as Intersecting, even if it misses the space near an edge.
        const auto low = [](double normal, double a, double b) { return normal > 0 ? a : b; };
        if (plane.GetDistance(vec3d::Each(low, plane.normal, min, max)) > 0) return EVisibility::Outside;
        whole = whole && plane.GetDistance(vec3d::Each(low, plane.normal, max, min)) <= 0;
    }
    return whole ? EVisibility::Inside : EVisibility::Intersecting;
}

C3DFrustum::EVisibility C3DFrustum::TestSphere(const vec3d& centre, double radius) const {
    for (const TPlane& plane : m_planes) {
        const double distance = plane.GetDistance(centre);
        if (distance > radius) return EVisibility::Outside;
        // With radius 5, a distance of 6 is outside, 5 to -5 intersects, and -6 leaves the
        // decision to the next plane.
        if (distance >= -radius) return EVisibility::Intersecting;
    }
    return EVisibility::Inside;
}

bool C3DFrustum::IsInside(const vec3d& point) const {
    return std::all_of(m_planes.begin(), m_planes.end(),
                       [&](const TPlane& plane) { return IsBehindPlane(point, plane); });
}

bool C3DFrustum::ClipPolygonToPlane(const TPlane& plane, std::span<const vec3d> points, bool closed,
                                    z48std::vector<vec3d>& clipped) {
    // The result is emptied before points is read, so points must not refer to it. ClipPolygon
    // needs its second vector for this.
    clipped.clear();
    if (points.empty()) return false;

    bool crossed = false;
    const auto cross = [&](const vec3d& a, double distanceA, const vec3d& b, double distanceB) {
        crossed = true;
        // Distances 3 and -1 give 3 / 4, three quarters of the way to b. The divisor is never 0,
        // because exactly one of the two distances is above 0.
        clipped.push_back(Clean(a + (b - a) * (distanceA / (distanceA - distanceB))));
    };
    double distance = plane.GetDistance(points[0]);
    for (size_t i = 0; i < points.size(); ++i) {
        const vec3d& point = points[i];
        if (distance <= 0) clipped.push_back(Clean(point));
        // An open line has no edge from its last point back to the first.
        if (i + 1 == points.size() && !closed) break;

        const vec3d& next = points[(i + 1) % points.size()];
        const double nextDistance = plane.GetDistance(next);
        if ((distance <= 0) != (nextDistance <= 0)) cross(point, distance, next, nextDistance);
        distance = nextDistance;
    }
    return crossed;
}

bool C3DFrustum::ClipPolygon(std::span<const vec3d> points, bool closed, z48std::vector<vec3d>& clipped) {
    clipped.assign(points.begin(), points.end());
    bool crossed = false;
    for (const TPlane& plane : m_planes) {
        crossed |= ClipPolygonToPlane(plane, clipped, closed, m_scratch);
        // What is left after one plane is the input for the next; swapping avoids a copy. The
        // shared m_scratch means that one frustum cannot clip two polygons at the same time.
        std::swap(clipped, m_scratch);
    }
    return crossed;
}

size_t C3DFrustum::IntersectPlane(const TPlane& plane, std::array<vec3d, 6>& points) const {
    size_t count = 0;
    for (const auto& [a, b] : kSideEdges) {
        // A miss adds 0, so the next edge writes to the same slot.
        count += z48PGeometry3D::IntersectSegmentPlane(plane, m_corners[a], m_corners[b], points[count]);
    }
    return count;
}

size_t C3DFrustum::IntersectPlane2D(const TPlane& plane, std::array<vec2i, 6>& places) const {
    std::array<vec3d, 6> points;
    const size_t count = IntersectPlane(plane, points);
    for (size_t i = 0; i < count; ++i) places[i] = {z48Round<int32_t>(points[i].x), z48Round<int32_t>(points[i].z)};
    return count;
}

size_t C3DFrustum::IntersectPlaneAllEdges(const TPlane& plane, std::array<vec3d, 12>& points) const {
    size_t count = 0;
    for (const auto& [a, b] : kAllEdges) {
        vec3d point;
        if (!z48PGeometry3D::IntersectSegmentPlane(plane, m_corners[a], m_corners[b], point)) continue;
        const auto end = points.begin() + count;
        // Three edges meet in a corner, so a plane through it can find the same point more than
        // once.
        if (std::find(points.begin(), end, point) == end) points[count++] = point;
    }
    return count;
}
