// The point of some lines that lies nearest to a place.
#pragma once

#include <span>

#include "Platform/Geometry/Geometry2D.h"

class CNearestFoot {
public:
    explicit CNearestFoot(const vec2i& place) : m_place(place), m_foot(place) {}

    void AddLine(std::span<const vec2i> points) {
        for (size_t i = 1; i < points.size(); ++i) {
            if (points[i - 1] == points[i]) continue;
            const vec2i foot = z48PGeometry2D::GetNearestPointOnSegment(points[i - 1], points[i], m_place);
            const int32_t distance = z48PGeometry2D::GetDistance(foot, m_place);
            if (distance >= m_distance) continue;
            m_foot = foot;
            m_distance = distance;
        }
    }
    // The place itself while there are no lines.
    const vec2i& Get() const { return m_foot; }
    bool IsOnLine() const { return m_distance < INT32_MAX; }

private:
    const vec2i m_place;
    vec2i m_foot;
    int32_t m_distance = INT32_MAX;
};
