// An overview of a route, with the way that has been driven, for a bitmap of the host. Engine thread only.
#pragma once

#include "Engine/Api/Types.h"
#include "Engine/MapRes/Route/RouteGeometry.h"
#include "Engine/MapRes/Route/RouteWaypoints.h"

class z48POffscreen;
class z48PSoftDrawContext;

class CRoutePicture : public z48PHeapObject {
public:
    struct TLineColors {
        z48Api::TRgba line;
        z48Api::TRgba outline;
    };
    struct TStyle {
        int32_t lineWidth = 2;     // pixels
        int32_t outlineWidth = 2;  // more than that
        TLineColors route = {0xFF0000FF, 0xFF0000FF};
        TLineColors track = {0xFFFF0000, 0xFFFF0000};
        bool isTransparent = false;  // what the bitmap holds is the background
        z48Api::TRgba background = 0xFFC08000;
    };

    // Both live longer.
    CRoutePicture(const CRouteGeometry& route, const CRouteWaypoints& waypoints);

    // In degrees.
    void AddTrackPoint(double latitude, double longitude);
    vec2i ToPixel(const vec2i& place) const;
    // It takes the size of the bitmap. One that has no room within its margins stays as it is.
    void Draw(z48POffscreen& bitmap);

    TStyle style;

private:
    void UpdateLayout();
    void DrawRoute(z48PSoftDrawContext& context);
    void DrawTrack(z48PSoftDrawContext& context);
    void DrawLine(z48PSoftDrawContext& context, const TLineColors& colors) const;
    void DrawMarker(z48PSoftDrawContext& context, const vec2i& place, z48Api::TRgba color) const;

    const CRouteGeometry& m_route;
    const CRouteWaypoints& m_waypoints;
    z48std::vector<vec2i> m_track;

    vec2i m_size = {240, 240};
    vec2i m_corner;                  // of all that it shows, in the south-west
    z48PVec2<float> m_scale;         // map units of a pixel
    vec2i m_offset;                  // pixels that put it into the middle
    z48std::vector<vec2i> m_pixels;  // of the line that is drawn next
};
