// The arrow that lies on a route at a manoeuvre: a body that follows the route through the turn, and a head.
// Points are in 1/32 map units, the box in whole ones. Engine thread only.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "Engine/MapRes/Route/RouteScene.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Envelope.h"

class CRouteTurnArrow {
public:
    static constexpr vec2i kNoPoint{INT32_MAX, INT32_MAX};

    // The first and the last point are no part of the body: they tell where the route comes from and goes on, or are
    // kNoPoint.
    void Create(const vec2i& manoeuvre, std::span<const vec2i> points);
    void Release();

    // Decides whether the active view shows it, and finds the head for that view.
    void Culling(const IRouteScene& scene);
    void Hide() { m_isVisible = false; }
    bool Render(const IRouteScene& scene) const;

    bool HasPoints() const { return !m_body.empty(); }
    bool IsVisible() const { return m_isVisible; }
    std::span<const vec2i> GetPoints() const { return m_body; }
    // A corner, the tip, the other corner, and the first one again.
    const std::array<vec2i, 4>& GetHead() const { return m_head; }
    const vec2i& GetManoeuvrePoint() const { return m_manoeuvre; }
    const recti& GetBox() const { return m_box; }
    bool SharesPointWith(const CRouteTurnArrow& other) const;

private:
    static float GetWidth(const IRouteScene& scene);
    void ComputeHead(const IRouteScene& scene, double longitudeScale);
    bool RenderSurface(const IRouteScene& scene) const;
    bool RenderSegments(IMapView& view, float width) const;

    z48std::vector<vec2i> m_body;
    std::array<vec2i, 4> m_head;
    vec2i m_manoeuvre;
    vec2i m_beyond = kNoPoint;
    recti m_box;
    bool m_isVisible = false;
};
