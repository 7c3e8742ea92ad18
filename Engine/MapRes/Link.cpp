#include "Engine/MapRes/Link.h"

void CLink::SetPoints(std::span<const vec2i> points) {
    m_points = points.data();
    m_numPoints = static_cast<uint32_t>(points.size());
    if (points.empty()) return m_envelope.Reset();
    vec2i min = points[0], max = points[0];
    for (const vec2i& point : points) {
        min.Min(point);
        max.Max(point);
    }
    m_envelope.SetCorners(min, max);
}
