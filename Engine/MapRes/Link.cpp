#include "Engine/MapRes/Link.h"

void CLink::SetPoints(z48std::vector<vec2i> points) {
    m_points = std::move(points);
    m_envelope = {};
    if (m_points.empty()) return;
    m_envelope.SetCorners(m_points.front(), m_points.front());
    for (const vec2i& point : m_points) {
        m_envelope.minX = std::min(m_envelope.minX, point.x);
        m_envelope.minY = std::min(m_envelope.minY, point.y);
        m_envelope.maxX = std::max(m_envelope.maxX, point.x);
        m_envelope.maxY = std::max(m_envelope.maxY, point.y);
    }
}
