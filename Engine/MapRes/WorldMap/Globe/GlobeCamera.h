// From where is the globe seen, and which pixel shows which place of it?
//
// The globe has a space of its own, with the earth's centre in the origin, z toward the north pole, y toward longitude
// 0 and x toward 90 degrees east. Its camera stands over the same place as the map's and is turned alike. Where the
// globe begins it shows as much of the earth as the flat map did; from there it backs off as the map's camera rises.
#pragma once

#include <array>
#include <optional>

#include "Engine/MapRes/WorldMap/Data/WorldMapScene.h"
#include "Platform/Geometry/Matrix4.h"

class CGlobeCamera {
public:
    static constexpr double kRadius = 50;

    CGlobeCamera() = default;
    explicit CGlobeCamera(const TGlobeSight& sight);

    // Of length 1, from the earth's centre to a place in map units.
    static vec3d GetDirection(const vec2d& place);

    double GetDistance() const { return m_distance; }  // from the earth's centre
    int32_t GetScreenRadius() const { return m_screenRadius; }
    const vec2i& GetScreenSize() const { return m_screen; }

    // Only places within 60 degrees of the middle: nearer to the rim no name could be told from its neighbours'.
    std::optional<vec2i> ProjectPoint(const vec2i& place) const;
    // The way back, up to the rim. Longitudes go on beyond the date line.
    std::optional<vec2i> FindPlace(const vec2i& pixel) const;
    bool IsInsideGlobeDisc(const vec2i& pixel) const;

    // As the renderer takes them.
    z48PMatrix4<float> GetProjection() const;
    z48PMatrix4<float> GetView() const;
    // A square that faces the camera a little in front of the horizon, counter-clockwise from its upper right corner.
    std::array<vec3, 4> GetHalo() const;
    // From eastward, upward and northward at the place in the middle.
    vec3d ToGlobeSpace(const vec3& direction) const;

private:
    vec2d GetScreenCentre() const { return vec2d(m_screen) / 2.0; }
    // The horizon is a circle round a point between the earth's centre and the camera.
    double GetHorizonOffset() const { return kRadius * kRadius / m_distance; }
    double GetHorizonRadius() const;

    vec2d m_place;
    vec2i m_screen;
    double m_viewAngle = 0;    // degrees from top to bottom
    double m_focalLength = 0;  // pixels
    double m_distance = kRadius;
    int32_t m_screenRadius = 0;

    vec3d m_centre;  // toward the camera
    vec3d m_east;
    vec3d m_north;
    vec3d m_right;  // of the screen
    vec3d m_up;
};
