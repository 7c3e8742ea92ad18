/*
 * Turns outlines into triples of 16-bit indices, in two ways. The quick one lays a fan from the
 * first point and gives it out only if its triangles agree in their turn. The slow one drops a
 * repeated closing point and has a cutter take off corners until two are left or its work limit is
 * reached. Both clear the caller's indices first, so nothing of an earlier call remains when they
 * give up.
 */
#include "Engine/Graphics/Tessellation.h"

#include <algorithm>
#include <array>
#include <limits>
#include <numeric>

#include "Platform/Geometry/Polygon2D.h"

namespace {

// A fan covers an area exactly when all its triangles turn the same way.
bool IsCoveredByFan(std::span<const vec2i> points) {
    bool left = false, right = false;
    for (size_t i = 2; i < points.size(); ++i) {
        const vec2d first(points[0]);
        const double turn = (vec2d(points[i - 1]) - first).Cross(vec2d(points[i]) - first);
        left |= turn > 0;
        right |= turn < 0;
    }
    // Triangles without area set neither flag. Fewer than three points, or points all on one line,
    // leave both false and count as not covered, so Triangulate does not get to size() - 2 with
    // too few points.
    return left != right;
}

// What is left of an outline while its corners are taken off.
class CCornerCutter {
public:
    explicit CCornerCutter(std::span<const vec2i> ring)
        : m_ring(ring), m_side(z48PGeometry2D::GetPolygonArea(ring) > 0 ? 1 : -1), m_left(ring.size()) {
        std::iota(m_left.begin(), m_left.end(), uint16_t{0});
    }

    // Takes off one corner after another that no other point lies in. Where the ring crosses itself there is none; then
    // the flattest one goes for nothing.
    void Cut(z48std::vector<uint16_t>& indices) {
        // For a convex ring of four points that starts at 0, the first corner gives 3, 0, 1 and
        // the next 3, 1, 2. After a cut, the same position holds the following corner, and the
        // modulo wraps it when the last one was taken.
        constexpr size_t kMostWork = 100'000'000;  // points looked at: a fraction of a second
        for (size_t at = 0, work = 0; m_left.size() > 2 && work < kMostWork;) {
            size_t flattest = 0, tries = 0;
            for (at %= m_left.size(); tries < m_left.size() && !IsFree(at); ++tries) {
                if (std::abs(GetTurn(at)) < std::abs(GetTurn(flattest))) flattest = at;
                at = (at + 1) % m_left.size();
            }
            work += (tries + 1) * m_left.size();
            if (tries < m_left.size()) {
                const auto corner = GetCorner(at);
                indices.insert(indices.end(), corner.begin(), corner.end());
            } else {
                at = flattest;
            }
            m_left.erase(m_left.begin() + static_cast<std::ptrdiff_t>(at));
        }
    }

private:
    std::array<uint16_t, 3> GetCorner(size_t at) const {
        return {m_left[(at + m_left.size() - 1) % m_left.size()], m_left[at], m_left[(at + 1) % m_left.size()]};
    }
    // Positive toward the inside.
    int64_t GetTurn(const vec2i& a, const vec2i& b, const vec2i& c) const {
        // Points less than 2^30 apart keep each product below 2^60 and their difference below
        // 2^61, within int64_t.
        return z48PGeometry2D::Between(a, b).Cross(z48PGeometry2D::Between(a, c)) * m_side;
    }
    int64_t GetTurn(size_t at) const {
        const auto [a, b, c] = GetCorner(at);
        return GetTurn(m_ring[a], m_ring[b], m_ring[c]);
    }
    bool IsFree(size_t at) const {
        if (GetTurn(at) <= 0) return false;
        const auto corner = GetCorner(at);
        const vec2i a = m_ring[corner[0]], b = m_ring[corner[1]], c = m_ring[corner[2]];
        const int32_t minX = std::min({a.x, b.x, c.x}), maxX = std::max({a.x, b.x, c.x});
        return std::none_of(m_left.begin(), m_left.end(), [&](uint16_t other) {
            const vec2i& p = m_ring[other];
            // Compared by place, not by index: a ring that comes to the same point twice would
            // otherwise block its own corner. Points on an edge of the triangle do count as
            // inside.
            if (p.x < minX || p.x > maxX || p == a || p == b || p == c) return false;
            return GetTurn(a, b, p) >= 0 && GetTurn(b, c, p) >= 0 && GetTurn(c, a, p) >= 0;
        });
    }

    std::span<const vec2i> m_ring;
    int64_t m_side;
    z48std::vector<uint16_t> m_left;
};

}  // namespace

bool CTessellator::Triangulate(std::span<const vec2i> points, z48std::vector<uint16_t>& indices) {
    indices.clear();
    if (points.size() > std::numeric_limits<uint16_t>::max()) return false;
    if (!IsCoveredByFan(points)) return true;
    indices.reserve(3 * (points.size() - 2));
    for (size_t i = 2; i < points.size(); ++i) {
        indices.insert(indices.end(), {0, static_cast<uint16_t>(i - 1), static_cast<uint16_t>(i)});
    }
    return true;
}

void CTessellator::CutCorners(std::span<const vec2i> points, z48std::vector<uint16_t>& indices) {
    constexpr size_t kMostPoints = 8000;  // the renderer draws no more
    indices.clear();
    // A repeated closing point would make a corner without any turn, which IsFree refuses.
    if (points.size() > 1 && points.front() == points.back()) points = points.first(points.size() - 1);
    if (points.size() < 3 || points.size() > kMostPoints) return;
    indices.reserve(3 * (points.size() - 2));
    CCornerCutter(points).Cut(indices);
}
