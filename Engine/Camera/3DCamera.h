// The camera of the map view: where it stands and looks, and from that the matrices that everything is drawn with, what
// is in view, and the ways between the map and the screen.
//
// The world has x eastward, y up and z northward, all in map units (1/100000 degree). The camera keeps its place in
// 1/32 of them; operations whose name or comment says so take those. Everything is drawn narrower from east to west, as
// LongitudeScale.h tells; places that leave the camera are true ones.
//
// Whoever turns or moves the camera calls Update once in a frame, before anything is drawn. What is on the screen then
// belongs to that moment. Engine thread only.
#pragma once

#include "Engine/Camera/3DFrustum.h"
#include "Engine/Camera/GroundProjection.h"
#include "Engine/Graphics/RenderMatrices.h"
#include "Engine/Graphics/RenderScene.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Text/TextRef.h"

class C3DCamera final : public z48PHeapObject {
public:
    static constexpr double kFinePerDegree = kMapUnitsPerDegree * kFineUnits;

    // Axes of the camera, and of rotations: about x it looks up or down (the pitch, 90 is straight down), about y it
    // turns from north toward east (the heading), about z it would roll, which it never does.
    enum class TAxe : int32_t { X, Y, Z };

    // What has changed since the last update.
    enum EChange : uint32_t {
        PositionX = 0x1,
        PositionY = 0x2,
        PositionZ = 0x4,
        MovedAlong = 0x8,
        RotatedX = 0x10,  // and the next two bits for y and z
        Orientation = 0x80,
        Projection = 0x800,
        Loaded = 0x1000,
    };

    struct TBounds {
        vec3d min = {kWorldBox.minX, 2, kWorldBox.minY};
        vec3d max = {kWorldBox.maxX, 60000000, kWorldBox.maxY};
    };
    // In degrees: pitch, heading, roll. An angle whose limits lie 720 apart has none.
    struct TAngleLimits {
        vec3 min = {-90, -360, -360};
        vec3 max = {90, 360, 360};
    };

    // Small numbers suit devices that calculate with few bits: a scaled camera always draws from a height of 256, with
    // everything that is relative to it made smaller by the same factor.
    explicit C3DCamera(bool scaled = false) : m_scaled(scaled) {}

    // --- Set-up

    void SetBounds(const TBounds& bounds) { m_bounds = bounds; }
    void SetAngleLimits(const TAngleLimits& limits) { m_angleLimits = limits; }
    void SetViewport(int32_t width, int32_t height);
    vec2i GetViewport() const { return m_viewport; }
    vec2i GetScreenCentre() const { return {m_viewport.x >> 1, m_viewport.y >> 1}; }
    // Hears of new matrices; null for nobody.
    void SetRenderer(IRenderMatrices* renderer) { m_renderer = renderer; }
    // High above the middle of the world, looking straight down.
    void SetOverview();

    // --- Place

    void SetPosition(const vec3d& place);
    // In 1/32 map units. The offset is how far the camera stands from there: x and z count when places are drawn.
    void SetPositionFixed(const vec3i& place, const vec3& offset = {}, bool clamp = true);
    void Move(double distance, TAxe axis) { MoveBy(distance, GetAxis(axis), PositionX << static_cast<int32_t>(axis)); }
    void MoveAlong(double distance, const vec3d& direction) { MoveBy(distance, direction, MovedAlong); }
    // A place in 1/32 map units as the bounds allow it. Across the date line the world goes on at its other end.
    vec3i ClampToBounds(const vec3i& place) const;
    void LockHeight(bool lock) { m_heightLocked = lock; }

    vec3d GetPosition() const { return vec3d(m_position) * (1.0 / kFineUnits); }
    const vec3i& GetPositionFixed() const { return m_position; }
    const vec3i& GetPreviousPosition() const { return m_previousPosition; }  // before the last move
    double GetHeight() const { return GetPosition().y; }

    // --- Direction

    // By an angle in radians, as far as the limits allow.
    void Rotate(double angle, TAxe axis);
    double ClampRotation(double angle, TAxe axis) const;
    void SetOrientation(const z48PQuaternion<float>& orientation);
    const z48PQuaternion<float>& GetOrientation() const { return m_orientation; }
    const z48PQuaternion<float>& GetPreviousOrientation() const { return m_previousOrientation; }
    const vec3& GetAngles() const { return m_angles; }  // pitch, heading, roll in degrees
    const vec3d& GetAxis(TAxe axis) const;
    vec3d GetHeadingDirection() const { return {-m_axes.right.z, m_axes.right.y, m_axes.right.x}; }
    bool IsHeadingZero() const;
    // Whoever sets the pitch says whether the view is one straight down.
    void SetTopDown() { m_topDown = true; }
    void ClearTopDown() { m_topDown = false; }
    bool IsTopDown() const { return m_topDown; }

    // --- Projection

    // Degrees from the line of sight to the edges of the screen. An update finds near and far planes by itself.
    void SetProjectionAngles(float top, float bottom, float left, float right, float near, float far);
    // Nothing but the matrix knows this one: places and pixels need a projection with angles.
    void SetProjectionOrtho(const z48PEnvelope<float>& window, float near, float far);
    // Another rule for the far plane, which holds until the next change: twice as far away as the ground is along the
    // line of sight. A view that is nearly level keeps its own.
    void UpdateProjectionForPitch();
    // How much of the map a pixel covers, from north to south. With `tilted`, more the flatter the camera looks.
    double GetUnitsPerPixel(bool tilted) const;
    // How much narrower the world is drawn.
    double GetLongitudeScale() const { return m_longitudeScale; }
    // Part of every update. Ahead of it, for whoever has moved the camera and needs to know what a pixel will show.
    void UpdateLongitudeScale();
    // Whether what lies on the other side of the date line is drawn on this one. Takes effect at once.
    void SetDateLineWrap(bool wraps) { m_origin.wraps = wraps; }

    // --- The frame

    // Does nothing unless something has changed.
    void Update();
    void UploadMatrices() const;
    // Whoever makes a change that is none puts back what was there before.
    uint32_t GetChanges() const { return m_changes; }
    void SetChanges(uint32_t changes) { m_changes = changes; }
    uint32_t GetLastChanges() const { return m_lastChanges; }  // those of the last update
    // For drawing, as of the last update.
    const TCameraOrigin& GetOrigin() const { return m_origin; }
    // From places relative to the camera, as the origin has them before it is scaled, to the device's square.
    const z48PMatrix4<float>& GetMatrix() const { return m_matrix; }

    const C3DFrustum& GetFrustum() const { return m_frustum; }
    bool ClipToMainFrustum(std::span<const vec3d> points, bool closed, z48std::vector<vec3d>& clipped) {
        return m_frustum.ClipPolygon(points, closed, clipped);
    }
    // The secondary frustum stays as the main one is now, whatever the camera does.
    void EnableSecondaryFrustum(bool on);
    bool ClipToSecondaryFrustum(std::span<const vec3d> points, bool closed, z48std::vector<vec3d>& clipped) {
        return m_secondaryFrustum.ClipPolygon(points, closed, clipped);
    }

    // --- From the screen to the map (3DCameraTransforms.cpp)

    // The line of sight through a pixel, between the near and the far plane and in the world as it is drawn.
    struct TRay {
        vec3d near;
        vec3d far;
    };
    TRay GetRay(const vec2i& pixel) const;
    // Where a pixel shows the plane at that height. False when the plane lies above the camera; the point is then the
    // largest of its kind. Above the horizon it is one far away, inside the bounds.
    bool TransformToWorld(const vec2i& pixel, vec3& point, float height = 0) const;
    bool FindPoint(const vec2i& pixel, double height, vec3d& point) const;  // the same, exactly
    // On the horizon or above it. The others answer the far end of the view for such a pixel.
    bool IsInSky(const vec2i& pixel) const;
    bool TransformToWorld2D(const vec2i& pixel, vec2i& place, float height = 0) const;
    // In 1/32 map units, but for the height that is asked for.
    bool TransformToWorldS(const vec2i& pixel, vec3i& point, float height = 0) const;
    bool TransformToWorldS2D(const vec2i& pixel, vec2i& place, float height = 0) const;

    // --- From the map to the screen. Nothing tells whether a point is behind the camera.

    vec2i ProjectToScreen(const vec3i& point) const { return ProjectFine(vec3d(point) * kFineUnits); }
    vec2i ProjectToScreenF(const vec3& point) const { return ProjectFine(vec3d(point) * kFineUnits); }
    vec2i ProjectToScreenHalf(const vec3i& point) const { return ProjectFine(vec3d(point) * 2); }  // 1/16 map units
    // A point relative to the camera, by another matrix than the camera's.
    vec2i ProjectWithMatrix(const vec3& point, const z48PMatrix4<float>& matrix) const;

    // Places on the ground, fast.
    vec2i WorldToScreen(const vec2i& place) const {
        return m_ground.Project(int64_t{place.x} * kFineUnits, int64_t{place.y} * kFineUnits);
    }
    vec2i WorldToScreenConst(const vec2i& place) const { return m_ground.Project(place.x, place.y); }  // 1/32 map units
    void WorldToScreenBatch(const vec2i* places, size_t count, vec2i* pixels) const;

    // --- Places relative to the camera, in 1/32 map units, to places on the map

    vec2i ToMapPoint2D(const vec2i& offset) const;
    vec3i ToMapPoint3D(const vec3i& offset) const;
    // Takes back that the world is drawn narrower.
    vec2i UncompressOffset(const vec2i& offset) const;

    // --- Estimates of distances, good to a tenth

    int32_t ApproxScreenDistance(const vec2i& a, const vec2i& b) const;  // in pixels, between places near the centre
    int32_t ApproxScreenDistanceFixed(const vec2i& offset) const;        // the same for an offset in 1/32 map units
    int32_t ApproxGroundDistance(const vec2i& place) const;              // in map units, from below the camera

    // --- Depth and facing

    // The way along the line of sight.
    double GetViewDepth(const vec3d& point) const { return (point - GetPosition()).Dot(m_axes.forward); }
    // In units of which 2^fractionBits make a map unit, as the point.
    int32_t GetViewDepth(const vec3i& point, int32_t fractionBits = 0) const;
    // Whether a surface with that normal shows its front.
    bool IsFrontFacing(const vec3d& normal, const vec3d& point) const;
    bool IsFrontFacing(const z48PVector3<int16_t>& normal, const vec3i& point) const;  // 1/16 map units

    // --- A snapshot of place and direction, for whoever looks into a fault

    bool SaveToProfile(z48PWTextRef path) const;
    bool LoadFromProfile(z48PWTextRef path);

private:
    TBounds GetBounds() const;
    void MoveBy(double distance, const vec3d& direction, uint32_t change);
    void RefreshOrientation();

    void SetProjection(const TFrustumParams& params);
    void UpdateProjection();
    double GetGroundDepth() const;
    z48PMatrix4<float> MakeView(double scale) const;
    void UpdateMatrices();

    vec2i ProjectFine(const vec3d& point) const;

    vec3i m_position;  // 1/32 map units
    vec3i m_previousPosition;
    vec3 m_offset;
    TBounds m_bounds;
    bool m_heightLocked = false;

    z48PQuaternion<float> m_orientation;
    z48PQuaternion<float> m_previousOrientation;
    TViewAxes m_axes;
    vec3 m_angles;
    TAngleLimits m_angleLimits;
    bool m_topDown = true;

    vec2i m_viewport;
    C3DFrustum m_frustum;
    C3DFrustum m_secondaryFrustum;
    double m_longitudeScale = 1;

    uint32_t m_changes = 0;
    uint32_t m_lastChanges = 0;

    // As of the last update.
    z48PMatrix4<float> m_projection;
    z48PMatrix4<float> m_matrix;
    double m_verticalOffset = 1;  // of pixels, in halves of the screen
    CGroundProjection m_ground;
    TCameraOrigin m_origin = {.wraps = true};
    z48PVec2<int64_t> m_pixelFactors;  // pixels for a map unit eastward and northward, with 24 fraction bits

    IRenderMatrices* m_renderer = nullptr;
    const bool m_scaled;
};
