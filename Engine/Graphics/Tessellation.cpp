#include "Engine/Graphics/Tessellation.h"

#include <limits>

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
    return left != right;
}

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
