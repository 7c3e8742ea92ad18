// What a camera can see: the space between its near and far planes and the four edges of the screen. Points are in map
// units, x eastward, y up and z northward; they are double because floats would be two units apart at the date line.
#pragma once

#include <array>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Geometry/Geometry3D.h"

// The camera's own axes in the world. It looks along the last one.
struct TViewAxes {
    vec3d right = vec3d::UnitX();
    vec3d up = vec3d::UnitY();
    vec3d forward = vec3d::UnitZ();
};

struct TFrustumParams {
    // From the line of sight to the edges of the screen, in degrees.
    float top = 30;
    float bottom = 30;
    float left = 37;
    float right = 37;
    float near = 1;
    float far = 100;
    // What a parallel projection shows. It is one when the angles to top and bottom are 0.
    z48PEnvelope<float> window;

    bool IsParallel() const { return top == 0 && bottom == 0; }
};

class C3DFrustum {
public:
    using TPlane = z48PPlane<double>;
    enum EPlane : size_t { Near, Far, Right, Left, Bottom, Top };
    // Corners are sums of these; 0 is the near one at the top right.
    enum ECorner : size_t { AtLeft = 1, AtBottom = 2, AtFar = 4 };
    enum class EVisibility : int32_t { Inside, Intersecting, Outside };
    // Tangents of the angles; all 0 in a parallel projection.
    struct TTangents {
        double top = 0;
        double bottom = 0;
        double left = 0;
        double right = 0;
    };

    C3DFrustum() { SetParams({}); }
    void SetParams(const TFrustumParams& params);
    const TFrustumParams& GetParams() const { return m_params; }
    const TTangents& GetTangents() const { return m_tangents; }

    // Corners and planes for a camera at that place. The axes belong to the world as it is drawn, which is narrower
    // from east to west: longitudeScale times.
    void UpdateGeometry(const TViewAxes& axes, const vec3d& eye, double longitudeScale);
    const vec3d& GetCorner(size_t corner) const { return m_corners[corner]; }

    EVisibility TestBox(const vec3d& min, const vec3d& max) const;
    // A sphere that reaches through a plane intersects, even if a later plane has it outside.
    EVisibility TestSphere(const vec3d& centre, double radius) const;
    // What lies on a plane is inside.
    bool IsInside(const vec3d& point) const;
    static bool IsBehindPlane(const vec3d& point, const TPlane& plane) { return plane.GetDistance(point) <= 0; }
    bool IsBehindPlane(const vec3d& point, EPlane plane) const { return IsBehindPlane(point, m_planes[plane]); }

    // Keeps the part of a line, or of a closed polygon, that lies behind the plane. False when the plane crosses none
    // of its edges: then everything is left, or nothing.
    static bool ClipPolygonToPlane(const TPlane& plane, std::span<const vec3d> points, bool closed,
                                   z48std::vector<vec3d>& clipped);
    // The same with all six planes.
    bool ClipPolygon(std::span<const vec3d> points, bool closed, z48std::vector<vec3d>& clipped);

    // Where the four long edges and the far upright ones meet the plane; answers how many do. On the ground these are
    // the corners of what can be seen of the map: near right, far right, far left and near left.
    size_t IntersectPlane(const TPlane& plane, std::array<vec3d, 6>& points) const;
    size_t IntersectPlane2D(const TPlane& plane, std::array<vec2i, 6>& places) const;  // on the map
    // With all edges, and every point once.
    size_t IntersectPlaneAllEdges(const TPlane& plane, std::array<vec3d, 12>& points) const;

private:
    TFrustumParams m_params;
    TTangents m_tangents;
    std::array<vec3d, 8> m_corners;
    std::array<TPlane, 6> m_planes;
    z48std::vector<vec3d> m_scratch;  // keeps its room from one clipping to the next
};
