// Which place does a pixel show, and where on the screen is a place?
#include <limits>

#include "Engine/Camera/3DCamera.h"
#include "Platform/Core/Log.h"
#include "Platform/Geometry/OctagonalLength.h"

namespace {

int32_t EstimateLength(int64_t a, int64_t b) {
    return z48Saturate<int32_t>(GetOctagonalLength(a, b));
}

}  // namespace

// Both ends lie in the world as it is drawn, narrowed from east to west, so FindPoint has to widen
// x again.
C3DCamera::TRay C3DCamera::GetRay(const vec2i& pixel) const {
    const C3DFrustum::TTangents& tangents = m_frustum.GetTangents();
    // From -first at pixel 0 to last at the other edge. Without a screen everything is in its centre.
    const auto getTangent = [](double first, double last, int32_t at, int32_t size) {
        // With tangents 1 and 1 and a size of 800, pixel 0 gives -1, pixel 400 gives 0 and pixel
        // 800 gives 1.
        return size == 0 ? 0 : (first + last) * at / size - first;
    };
    const double right = getTangent(tangents.left, tangents.right, pixel.x, m_viewport.x);
    // Pixel rows count downward, hence the minus: row 0 gives +tangents.top.
    const double up = -getTangent(tangents.top, tangents.bottom, pixel.y, m_viewport.y);
    // The part along forward is 1, so near and far are distances along the line of sight, not
    // along the slanting ray.
    const vec3d sight = m_axes.forward + m_axes.up * up + m_axes.right * right;
    const TFrustumParams& params = m_frustum.GetParams();
    return {GetPosition() + sight * params.near, GetPosition() + sight * params.far};
}

bool C3DCamera::IsInSky(const vec2i& pixel) const {
    const TRay ray = GetRay(pixel);
    return ray.far.y >= ray.near.y;
}

bool C3DCamera::FindPoint(const vec2i& pixel, double height, vec3d& point) const {
    const vec3d eye = GetPosition();
    // Here point stays as it was, which is why the callers fill in their own value for nowhere
    // first.
    if (eye.y < height) return false;

    const TRay ray = GetRay(pixel);
    if (ray.far.y >= ray.near.y) {  // on the horizon or above it
        const TBounds bounds = GetBounds();
        // A pixel in the sky still gets a place, held within the bounds, and the answer is true.
        // IsInSky tells such pixels from the ground.
        point = vec3d::Each([](double value, double min, double max) { return std::clamp(value, min, max); },
                            vec3d(ray.far.x, height, ray.far.z), bounds.min, bounds.max);
        return true;
    }
    const C3DFrustum::TPlane plane(vec3d::UnitY(), -height);
    if (!z48PGeometry3D::PlaneIntersectLine(plane, ray.near, ray.far, point)) {
        Z48_LOG(Error, "PlaneIntersectLine failed!");
        return false;
    }
    // With m_longitudeScale 0.5, a hit drawn 10 units east of the eye is 20 units east of it on
    // the map.
    point = {eye.x + (point.x - eye.x) / m_longitudeScale, height, point.z};
    return true;
}

bool C3DCamera::TransformToWorld(const vec2i& pixel, vec3& point, float height) const {
    constexpr float kNowhere = std::numeric_limits<float>::max();
    point = {kNowhere, kNowhere, kNowhere};
    vec3d found;
    if (!FindPoint(pixel, height, found)) return false;
    point = vec3(found);
    return true;
}

bool C3DCamera::TransformToWorld2D(const vec2i& pixel, vec2i& place, float height) const {
    constexpr int32_t kNowhere = std::numeric_limits<int32_t>::max();
    place = {kNowhere, kNowhere};
    vec3d found;
    if (!FindPoint(pixel, height, found)) return false;
    place = vec2i(vec2d(found.x, found.z));
    return true;
}

bool C3DCamera::TransformToWorldS(const vec2i& pixel, vec3i& point, float height) const {
    constexpr int32_t kNowhere = std::numeric_limits<int32_t>::max();
    point = {kNowhere, kNowhere, kNowhere};
    vec3d found;
    if (!FindPoint(pixel, height, found)) return false;
    point = {z48Round<int32_t>(found.x * kFineUnits), z48Saturate<int32_t>(height * kFineUnits),
             z48Round<int32_t>(found.z * kFineUnits)};
    return true;
}

bool C3DCamera::TransformToWorldS2D(const vec2i& pixel, vec2i& place, float height) const {
    vec3i point;
    // TransformToWorldS fills point even when it fails, so place then holds the largest int32_t
    // twice.
    const bool found = TransformToWorldS(pixel, point, height);
    place = {point.x, point.z};
    return found;
}

vec2i C3DCamera::ProjectFine(const vec3d& point) const {
    // Subtracting in double first leaves only the offset from the eye to be narrowed to float. The
    // height stays absolute.
    return ProjectWithMatrix(vec3(point - vec3d(m_position.x, 0, m_position.z)), m_matrix);
}

vec2i C3DCamera::ProjectWithMatrix(const vec3& point, const z48PMatrix4<float>& matrix) const {
    const vec3 onScreen = matrix.TransformPoint(point);
    // x runs from right to left: in a viewport 800 wide, 1 lands on pixel 0, 0.5 on 200 and -1 on
    // 800.
    return {z48Round<int32_t>((1.0 - onScreen.x) * m_viewport.x / 2),
            z48Round<int32_t>((onScreen.y + m_verticalOffset) * m_viewport.y / 2)};
}

void C3DCamera::WorldToScreenBatch(const vec2i* places, size_t count, vec2i* pixels) const {
    for (size_t i = 0; i < count; ++i) pixels[i] = WorldToScreen(places[i]);
}

vec2i C3DCamera::ToMapPoint2D(const vec2i& offset) const {
    // Each fraction is dropped before the sum: offset 31 and position 1 give 0 here, but 1 in
    // ToMapPoint3D.
    return {(offset.x >> 5) + (m_position.x >> 5), (offset.y >> 5) + (m_position.z >> 5)};
}

vec3i C3DCamera::ToMapPoint3D(const vec3i& offset) const {
    // The sum is made in 64 bits, so it cannot overflow before the shift.
    const auto toMap = [](int64_t eye, int32_t part) { return static_cast<int32_t>((eye + part) >> 5); };
    return {toMap(m_position.x, offset.x), toMap(0, offset.y), toMap(m_position.z, offset.z)};
}

vec2i C3DCamera::UncompressOffset(const vec2i& offset) const {
    return {z48Round<int32_t>(offset.x / m_longitudeScale), offset.y};
}

int32_t C3DCamera::ApproxScreenDistance(const vec2i& a, const vec2i& b) const {
    // The factors have 24 fraction bits: a difference of 100 with a factor of 1 << 23 gives 50.
    // Widening comes before the subtraction, which could overflow in 32 bits.
    return EstimateLength((int64_t{b.x} - a.x) * m_pixelFactors.x >> 24, (int64_t{b.y} - a.y) * m_pixelFactors.y >> 24);
}

int32_t C3DCamera::ApproxScreenDistanceFixed(const vec2i& offset) const {
    // Offsets count 32 to a map unit, so five more bits are shifted out than in
    // ApproxScreenDistance.
    return EstimateLength(offset.x * m_pixelFactors.x >> 29, offset.y * m_pixelFactors.y >> 29);
}

int32_t C3DCamera::ApproxGroundDistance(const vec2i& place) const {
    const double x = static_cast<double>(place.x) - (m_position.x >> 5);
    return EstimateLength(z48Round<int64_t>(x * m_longitudeScale), int64_t{place.y} - (m_position.z >> 5));
}

int32_t C3DCamera::GetViewDepth(const vec3i& point, int32_t fractionBits) const {
    // Brings the eye to the units of point; the depth comes out in them too, and is negative
    // behind the eye. fractionBits must be 0 to 30.
    const double unit = 1 << fractionBits;
    return z48Saturate<int32_t>((vec3d(point) - GetPosition() * unit).Dot(m_axes.forward));
}

bool C3DCamera::IsFrontFacing(const vec3d& normal, const vec3d& point) const {
    vec3d sight = point - GetPosition();
    sight.x *= m_longitudeScale;
    return normal.Dot(sight) <= 0;
}

bool C3DCamera::IsFrontFacing(const z48PVector3<int16_t>& normal, const vec3i& point) const {
    // Only the sign of the product counts, so the normal needs no scaling. The point does, having
    // 16 units to a map unit.
    return IsFrontFacing(vec3d(normal), vec3d(point) * (1.0 / 16));
}
