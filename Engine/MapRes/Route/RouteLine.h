// Draws a route as a line with an outline. Links that follow one another become one line, so that they show no seams.
// It keeps its memory from frame to frame. Engine thread only.
#pragma once

#include "Engine/MapRes/Route/RouteLink.h"
#include "Engine/MapRes/Route/RouteLook.h"

class CRouteLine {
public:
    // All links that are drawn, in one batch.
    struct TPass {
        float width = 0;  // map units, to each side
        TRgba ahead = 0;
        TRgba other = 0;
        TRgba passed = 0;
        std::optional<TRouteVehicle> vehicle = {};  // without one nothing has been passed
    };
    void Draw(const TRouteLinks& links, const TPass& pass, IMapView& view, const CMapController& controller);

private:
    // A line runs from the destination toward the start, as the links are ordered.
    void AddMidVertPoints(const CRouteLink& link, size_t from, size_t downTo);
    void AddSplit(const CRouteLink& link, const TRouteVehicle& vehicle, TRgba passed);
    vec2i ToLineUnits(const vec2i& finePoint) const;
    void Add(const vec2i& finePoint);
    void Begin(const vec2i& finePoint);
    void SetColor(TRgba color);
    void Flush();

    IMapView* m_view = nullptr;  // during a pass
    float m_width = 0;
    bool m_hasExactEnds = false;
    bool m_isFine = false;  // the points, and the outline that is made of them
    z48std::vector<vec2i> m_points;
};
