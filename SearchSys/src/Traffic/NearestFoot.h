// The point of some lines that lies nearest to a place.
#pragma once

#include <optional>

#include "Platform/Geometry/Geometry2D.h"

class CNearestFoot {
public:
    explicit CNearestFoot(const vec2i& place) : m_place(place) {}

    void AddLine(std::span<const vec2i> points) {
        for (size_t i = 1; i < points.size(); ++i) {
            if (points[i - 1] == points[i]) continue;
            const vec2i foot = z48PGeometry2D::GetNearestPointOnSegment(points[i - 1], points[i], m_place);
            const int32_t distance = z48PGeometry2D::GetDistance(foot, m_place);
            if (m_foot && distance >= m_distance) continue;
            m_foot = foot;
            m_distance = distance;
        }
    }
    const std::optional<vec2i>& Get() const { return m_foot; }

private:
    const vec2i m_place;
    std::optional<vec2i> m_foot;
    int32_t m_distance = 0;
};
