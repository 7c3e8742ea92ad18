/*
 * Keeps the place and direction of the camera and derives from them what drawing needs. Moves,
 * turns and new projections set bits in m_changes, and Update works only when there are any. It
 * then fits the near and far planes, the longitude scale, the matrices and the frustum, in an
 * order where later steps use the results of earlier ones. The quaternion is the source of the
 * direction; axes and angles are refreshed from it with every turn. The last part writes place and
 * axes to a profile file and reads them back.
 */
#include "Engine/Camera/3DCamera.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "Engine/Camera/CameraPose.h"
#include "Platform/Geometry/LongitudeScale.h"
#include "Platform/IO/ProfileFile.h"

namespace {

constexpr int32_t kFineWidth = kWorldWidth * kFineUnits;

// One and a half map units become 48.
vec3i ToFine(const vec3d& place) {
    const auto round = [](double value) { return z48Round<int32_t>(value * kFineUnits); };
    return {round(place.x), round(place.y), round(place.z)};
}

// Relies on TAxe counting X, Y, Z from 0 in the order in which the angles are kept: pitch,
// heading, roll.
float Get(const vec3& angles, C3DCamera::TAxe axis) {
    return angles.ToArray()[static_cast<size_t>(axis)];
}

}  // namespace

void C3DCamera::SetViewport(int32_t width, int32_t height) {
    m_viewport = {width, height};
    m_changes |= Projection;
}

void C3DCamera::SetOverview() {
    m_topDown = true;
    z48PQuaternion<float> down;
    down.SetFromAxisAngle(ToRadians(90), vec3::UnitX());
    SetOrientation(down);
    // Ten degrees high in map units. This goes through the bounds like any other place, so a
    // locked height stays locked.
    SetPosition({0, 1000000, 0});
}

// ---- Place

void C3DCamera::SetPosition(const vec3d& place) {
    SetPositionFixed(ToFine(place));
}

void C3DCamera::SetPositionFixed(const vec3i& place, const vec3& offset, bool clamp) {
    const vec3 previousOffset = std::exchange(m_offset, offset);
    // Has to come before the clamping, because ClampToBounds takes a locked height from
    // m_previousPosition.
    m_previousPosition = m_position;
    // Without clamping, neither the bounds nor a locked height hold.
    m_position = clamp ? ClampToBounds(place) : place;
    // Compares results, so a move that the bounds cancel asks for no update. The height of the
    // offset does not count, as it has no part in drawing.
    if (m_position.x != m_previousPosition.x || offset.x != previousOffset.x) m_changes |= PositionX;
    if (m_position.y != m_previousPosition.y) m_changes |= PositionY;
    if (m_position.z != m_previousPosition.z || offset.z != previousOffset.z) m_changes |= PositionZ;
}

void C3DCamera::MoveBy(double distance, const vec3d& direction, uint32_t change) {
    // The direction belongs to the world as drawn, which is narrower from east to west. At a scale
    // of 0.5, 100 units eastward are 200 on the map.
    const vec3d way = vec3d(direction.x / m_longitudeScale, direction.y, direction.z) * distance;
    // Adds in 64 bits and stops at the limits of int32_t; a wrapped sum would put the camera on
    // the wrong side of the world.
    const auto add = [](int32_t a, int32_t b) { return z48Saturate<int32_t>(int64_t{a} + b); };
    m_previousPosition = m_position;
    m_position = ClampToBounds(vec3i::Each(add, m_position, ToFine(way)));
    m_offset = {};
    m_changes |= change;
}

// A tilted camera may stand beyond the poles, to look at them.
C3DCamera::TBounds C3DCamera::GetBounds() const {
    constexpr double kTiltedReach = 1.2;
    TBounds bounds = m_bounds;
    if (!m_topDown) {
        // A bound of 9000000, the pole, becomes 10800000.
        bounds.min.z = std::trunc(bounds.min.z * kTiltedReach);
        bounds.max.z = std::trunc(bounds.max.z * kTiltedReach);
    }
    return bounds;
}

vec3i C3DCamera::ClampToBounds(const vec3i& place) const {
    const TBounds bounds = GetBounds();
    const vec3i min = ToFine(bounds.min), max = ToFine(bounds.max);
    // 64 bits leave room for adding or taking away the whole width. With bounds of -100 and 100,
    // an x of 105 becomes -95. Only one width is shifted, and the clamp below catches what is
    // still outside.
    int64_t x = place.x;
    if (x < min.x) {
        x += int64_t{max.x} - min.x;
    } else if (x > max.x) {
        x -= int64_t{max.x} - min.x;
    }
    // The callers in this class have just copied the present place to m_previousPosition, so a
    // locked height is the present one.
    return {static_cast<int32_t>(std::clamp<int64_t>(x, min.x, max.x)),
            m_heightLocked ? m_previousPosition.y : std::clamp(place.y, min.y, max.y),
            std::clamp(place.z, min.z, max.z)};
}

// ---- Direction

const vec3d& C3DCamera::GetAxis(TAxe axis) const {
    return axis == TAxe::X ? m_axes.right : axis == TAxe::Y ? m_axes.up : m_axes.forward;
}

bool C3DCamera::IsHeadingZero() const {
    // The remainder lies between minus and plus half a turn, so headings of 360 and -360 count as
    // zero too.
    return std::abs(std::remainder(ToRadians(m_angles.y), 2 * std::numbers::pi)) < 1e-5;
}

// Gives the part of the angle that the limits leave. At a pitch of 80 with a limit of 90, a turn
// by 20 degrees comes back as 10, in radians.
double C3DCamera::ClampRotation(double angle, TAxe axis) const {
    const double min = Get(m_angleLimits.min, axis), max = Get(m_angleLimits.max, axis);
    // Without limits the heading can pass a full turn; clamping would stop it there.
    if (max - min == 720) return angle;
    const double present = Get(m_angles, axis);
    return ToRadians(std::clamp(present + ToDegrees(angle), min, max)) - ToRadians(present);
}

// Builds the orientation anew from pitch and heading instead of adding a turn to the old one, so
// neither roll nor rounding errors pile up. An angle about z has no part in it.
void C3DCamera::Rotate(double angle, TAxe axis) {
    angle = ClampRotation(angle, axis);
    const double pitch = ToRadians(m_angles.x) + (axis == TAxe::X ? angle : 0);
    const double heading = ToRadians(m_angles.y) + (axis == TAxe::Y ? angle : 0);
    z48PQuaternion<float> turn, tilt;
    turn.SetFromAxisAngle(heading, vec3::UnitY());
    tilt.SetFromAxisAngle(pitch, vec3::UnitX());
    m_previousOrientation = std::exchange(m_orientation, turn * tilt);
    // Shifts the bit to 0x20 for y and 0x40 for z.
    m_changes |= RotatedX << static_cast<int32_t>(axis);
    RefreshOrientation();
}

// The limits do not touch the orientation given here, only the angles read from it. A later Rotate
// starts from those angles and so brings the view back inside.
void C3DCamera::SetOrientation(const z48PQuaternion<float>& orientation) {
    m_previousOrientation = std::exchange(m_orientation, orientation);
    m_changes |= Orientation;
    RefreshOrientation();
}

void C3DCamera::RefreshOrientation() {
    // A view straight down has to be exactly one, for the sake of CGroundProjection.
    const auto clean = [](const vec3& axis) {
        return vec3d(vec3::Each([](float part) { return std::abs(part) < 1e-5f ? 0 : part; }, axis));
    };
    const std::array<vec3, 3> axes = m_orientation.GetAxes();
    m_axes = {clean(axes[0]), clean(axes[1]), clean(axes[2])};

    vec3 angles = m_orientation.GetEulerAngles();
    // A pitch of 350 is 10 degrees upward. As -10 it can be compared with limits such as -90 and
    // 90.
    if (angles.x > 180) angles.x -= 360;
    angles.Max(m_angleLimits.min);
    angles.Min(m_angleLimits.max);
    m_angles = angles;
}

// ---- Projection

void C3DCamera::SetProjection(const TFrustumParams& params) {
    m_frustum.SetParams(params);
    if (params.IsParallel()) {
        const z48PEnvelope<float>& window = params.window;
        m_projection.SetOrtho(window.minX, window.maxX, window.maxY, window.minY, params.near, params.far);
    } else {
        m_projection.SetPerspectiveAngles(params.top, params.bottom, params.left, params.right, params.near,
                                          params.far);
    }
}

void C3DCamera::SetProjectionAngles(float top, float bottom, float left, float right, float near, float far) {
    SetProjection({top, bottom, left, right, near, far, {}});
    m_changes |= Projection;
}

void C3DCamera::SetProjectionOrtho(const z48PEnvelope<float>& window, float near, float far) {
    SetProjection({0, 0, 0, 0, near, far, window});
    m_changes |= Projection;
}

double C3DCamera::GetUnitsPerPixel(bool tilted) const {
    const C3DFrustum::TTangents& tangents = m_frustum.GetTangents();
    // The stretch of ground in view when looking straight down. From a height of 1000 with both
    // tangents 0.5 it is 1000, and 500 pixels then show 2 units each.
    const double seen = GetHeight() * (tangents.top + tangents.bottom);
    // Callers divide by the result, so it must not be zero before there is a viewport, or at
    // height zero.
    if (m_viewport.y == 0 || seen == 0) return 1;
    const double units = seen / m_viewport.y;
    // Adds one percent for each degree away from straight down: at a pitch of 60, 2 units become
    // 2.6.
    return tilted ? units * (1 + (90 - m_angles.x) * 0.01) : units;
}

// How far away the ground is in the farthest corner of the screen, along the line of sight and in heights of the
// camera. Where the horizon is in view, it ends at the limit.
double C3DCamera::GetGroundDepth() const {
    constexpr double kLimit = 6;
    const C3DFrustum::TTangents& tangents = m_frustum.GetTangents();
    double depth = 0;
    for (const double up : {tangents.top, -tangents.bottom}) {
        for (const double right : {tangents.right, -tangents.left}) {
            // How far the ray through this corner falls for each unit along the line of sight.
            // Straight down it is 1 and the depth is one height; at 0.25 the depth is four.
            const double descent = -(m_axes.forward.y + m_axes.up.y * up + m_axes.right.y * right);
            // Comparing by a product also catches level and rising rays, before the division below
            // could meet zero or a negative number.
            if (descent * kLimit < 1) return kLimit;
            depth = std::max(depth, 1 / descent);
        }
    }
    return depth;
}

// Near and far planes that hold what is on the ground.
void C3DCamera::UpdateProjection() {
    constexpr double kFarthest = 1e9, kNearest = 1600, kNearShare = 0.01;
    constexpr double kStreetLevel = 5;  // map units above the ground

    // A tenth more than the height, so the ground does not lie exactly on the far plane.
    const double reach = std::abs(GetHeight()) * 1.1;
    // Straight down from 10000 this gives 11000 for far and 110 for near. The fixed share keeps
    // the precision of the depth buffer alike at all heights.
    const double far = std::min(std::max(reach, reach * GetGroundDepth()), kFarthest), near = far * kNearShare;
    TFrustumParams params = m_frustum.GetParams();
    // From a height of 100, near would be 1.1 and far 110; they become 3.2 and 1600.
    params.near = static_cast<float>(far < kNearest ? std::max(near, 3.2) : near);
    params.far = static_cast<float>(std::max(far, kNearest));
    if (GetHeight() < kStreetLevel) {
        params.near = 0.5f;
        params.far = 800;
    }
    SetProjection(params);
}

void C3DCamera::UpdateProjectionForPitch() {
    constexpr float kMostTilt = 70;  // degrees from straight down
    // Near the horizon the sine below goes to zero and the far plane to infinity.
    if (std::abs(90 - m_angles.x) > kMostTilt) return;
    TFrustumParams params = m_frustum.GetParams();
    // From a height of 1000 this is 2000 at a pitch of 90 and 4000 at 30.
    params.far = static_cast<float>(2 * GetHeight() / std::sin(ToRadians(m_angles.x)));
    SetProjection(params);
}

// Changes in steps, so that what has been prepared with it stays good while the view moves.
void C3DCamera::UpdateLongitudeScale() {
    constexpr double kMinPitch = 10, kHysteresis = 0.025;
    // The latitude below the camera serves when the view is too flat or its centre shows no
    // ground.
    double latitude = GetPosition().z;
    vec3d centre;
    if (m_angles.x >= kMinPitch && FindPoint(GetScreenCentre(), 0, centre)) latitude = centre.z;
    const double scale = ::GetLongitudeScale(latitude / kMapUnitsPerDegree, GetHeight(), true);
    // With 0.66 in use, 0.68 changes nothing, but 0.69 is taken over.
    if (std::abs(scale - m_longitudeScale) > kHysteresis) m_longitudeScale = scale;
}

// ---- The frame

void C3DCamera::Update() {
    // Copied even when there is nothing to do, so that after a quiet frame the last changes read
    // as none.
    m_lastChanges = m_changes;
    if (m_changes == 0) return;

    // Brings x back to within half a world of the middle. It is the same place on the globe, and
    // it must happen before the matrices and the origin take it over.
    if (m_position.x > kFineWidth / 2) m_position.x -= kFineWidth;
    if (m_position.x < -kFineWidth / 2) m_position.x += kFineWidth;
    // The matrices contain both the projection and the longitude scale, and uploading needs the
    // origin that UpdateMatrices fills in.
    UpdateProjection();
    UpdateLongitudeScale();
    UpdateMatrices();
    UploadMatrices();
    m_frustum.UpdateGeometry(m_axes, GetPosition(), m_longitudeScale);
    m_changes = 0;
}

// For places relative to the camera, but with absolute heights, that are drawn larger or smaller by the scale.
z48PMatrix4<float> C3DCamera::MakeView(double scale) const {
    z48PMatrix4<float> view;
    view.SetRow(0, z48PVector4<float>(vec3(m_axes.right)));
    view.SetRow(1, z48PVector4<float>(vec3(m_axes.up)));
    view.SetRow(2, z48PVector4<float>(vec3(m_axes.forward)));
    // A point meets these steps from last to first: scaled from 1/32 to whole map units and
    // narrowed, then lowered by the height of the camera, then turned to its axes. Only the height
    // is taken off, as x and z are relative already.
    view.Translate({0, static_cast<float>(-GetHeight() * scale), 0});
    constexpr float kUnit = 1.0f / kFineUnits;
    view.Scale({static_cast<float>(m_longitudeScale) * kUnit, kUnit, kUnit});
    return view;
}

void C3DCamera::UpdateMatrices() {
    constexpr double kScaledHeight = 256;  // in 1/32 map units
    constexpr double kOne = 1 << 24;

    // Unscaled even for a scaled camera; only the renderer gets the scaled matrices.
    m_matrix = m_projection * MakeView(1);
    const C3DFrustum::TTangents& tangents = m_frustum.GetTangents();
    const double opening = tangents.top + tangents.bottom;
    // Equal angles above and below give 1, the middle of the screen.
    m_verticalOffset = opening == 0 ? 1 : 4 * tangents.top / opening - 1;
    m_ground.Build(m_matrix, m_viewport, m_verticalOffset, {m_position.x, m_position.z});

    const double unitsPerPixel = GetUnitsPerPixel(!m_topDown);
    // At 2 map units for a pixel, the northward factor is half of 2^24, or 8388608. The eastward
    // one is smaller by the longitude scale.
    m_pixelFactors = {z48Saturate<int64_t>(m_longitudeScale / unitsPerPixel * kOne),
                      z48Saturate<int64_t>(kOne / unitsPerPixel)};
    // Filled anew as a whole, so the wrapping chosen by SetDateLineWrap has to be carried over. A
    // scaled camera at 25600, in 1/32 map units, gets a scale of 0.01.
    m_origin = {.x = m_position.x,
                .z = m_position.z,
                .offsetX = m_offset.x,
                .offsetZ = m_offset.z,
                .scale = m_scaled && m_position.y > 0 ? static_cast<float>(kScaledHeight / m_position.y) : 1.0f,
                .wraps = m_origin.wraps,
                .unitsPerPixel = static_cast<float>(unitsPerPixel),
                .longitudeScale = static_cast<float>(m_longitudeScale)};
}

void C3DCamera::UploadMatrices() const {
    if (!m_renderer) return;
    // A copy, because m_projection must stay unscaled for m_matrix.
    z48PMatrix4<float> projection = m_projection;
    projection(2, 3) *= m_origin.scale;  // near and far plane come closer with everything else
    m_renderer->SetMatrices(projection, MakeView(m_origin.scale));
}

void C3DCamera::EnableSecondaryFrustum(bool on) {
    // Switching off changes nothing: the frustum frozen last stays in use.
    if (!on) return;
    m_secondaryFrustum.SetParams(m_frustum.GetParams());
    m_secondaryFrustum.UpdateGeometry(m_axes, GetPosition(), m_longitudeScale);
}

// ---- Snapshot

namespace {

struct TAxisKeys {
    const char* x;
    const char* y;
    const char* z;
};

// These names are the format of the file; with others, snapshots saved earlier could no longer be
// read.
constexpr const char* kPositionSection = "Camera position";
constexpr const char* kDirectionSection = "Camera direction";
constexpr TAxisKeys kPositionKeys = {"X", "Y", "Z"};
constexpr TAxisKeys kAxisKeys[] = {
    {"Right X", "Right Y", "Right Z"}, {"Up X", "Up Y", "Up Z"}, {"Dir X", "Dir Y", "Dir Z"}};

bool Write(z48PProfileFile& file, const TAxisKeys& keys, const vec3d& values, int32_t decimals) {
    return file.WriteDouble(keys.x, values.x, decimals) && file.WriteDouble(keys.y, values.y, decimals) &&
           file.WriteDouble(keys.z, values.z, decimals);
}

// What is missing stays as it is.
bool Read(const z48PProfileFile& file, const TAxisKeys& keys, vec3d& values) {
    // All three are read before the results are combined. In a plain chain of conditions, the
    // first key found would keep the others from being read.
    const bool x = file.GetDouble(keys.x, values.x), y = file.GetDouble(keys.y, values.y);
    return file.GetDouble(keys.z, values.z) || x || y;
}

}  // namespace

bool C3DCamera::SaveToProfile(z48PWTextRef path) const {
    // The order matters, as keys go to the section set last. The first failure ends the chain, and
    // closing counts as a step that can fail.
    z48PProfileFile file(path);
    return file.Create(false) && file.SetSection(kPositionSection) &&
           Write(file, kPositionKeys, vec3d(m_position), 2) && file.SetSection(kDirectionSection) &&
           Write(file, kAxisKeys[0], m_axes.right, 4) && Write(file, kAxisKeys[1], m_axes.up, 4) &&
           Write(file, kAxisKeys[2], m_axes.forward, 4) && file.Close();
}

bool C3DCamera::LoadFromProfile(z48PWTextRef path) {
    z48PProfileFile file(path);
    if (!file.OpenRead()) return false;
    // Starts from the present place and axes, so a file with only some of the keys changes only
    // those.
    vec3d position(m_position);
    TViewAxes axes = m_axes;
    bool found = file.SetSection(kPositionSection) && Read(file, kPositionKeys, position);
    if (file.SetSection(kDirectionSection)) {
        // Unlike a logical or, this reads each axis even when something has been found already.
        found |= Read(file, kAxisKeys[0], axes.right);
        found |= Read(file, kAxisKeys[1], axes.up);
        found |= Read(file, kAxisKeys[2], axes.forward);
    }
    // Up to here the camera is untouched, so a file without known keys leaves it as it was.
    if (!found) return false;

    z48PMatrix3<float> rows;
    rows.SetRow(0, vec3(axes.right));
    rows.SetRow(1, vec3(axes.up));
    rows.SetRow(2, vec3(axes.forward));
    z48PQuaternion<float> orientation;
    orientation.SetFromRotationMatrix(rows, true);
    SetOrientation(orientation);
    // The file holds 1/32 map units, so nothing is converted. The bounds and a locked height
    // apply, and the offset is cleared.
    SetPositionFixed(vec3i(position));
    m_changes |= Loaded;
    return true;
}
