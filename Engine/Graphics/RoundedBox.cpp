/*
 * Walks round the box corner by corner, putting points on a quarter circle at each, and adds the
 * tail behind the corner it belongs to. The result is a closed line, or an empty one if no points
 * are asked for.
 */
#include "Engine/Graphics/RoundedBox.h"

#include <cmath>
#include <numbers>

void MakeRoundRectOutline(const recti& box, const TBoxCorners& corners, const TBoxTail& tail,
                          z48std::vector<vec2i>& outline) {
    constexpr double kQuarter = std::numbers::pi / 2;
    outline.clear();
    if (corners.points < 1) return;

    const int32_t radius = corners.points > 1 ? corners.radius : 0;
    // Both ends of the quarter count: 3 points give steps of 45 degrees. A single point would
    // divide by zero.
    const double step = corners.points > 1 ? kQuarter / (corners.points - 1) : 0;
    const int32_t left = box.minX + radius, top = box.minY + radius;
    const int32_t right = box.maxX - radius, bottom = box.maxY - radius;
    const vec2i centres[] = {{left, top}, {left, bottom}, {right, bottom}, {right, top}};
    const bool hasTail = tail.points[0] != tail.points[1];
    for (int32_t corner = 0; corner < 4; ++corner) {
        const vec2i& centre = centres[corner];
        for (int32_t i = 0; i < corners.points; ++i) {
            // The top left corner runs from 90 to 180 degrees, the next from 180 to 270; sine is
            // subtracted because y grows downward.
            const double angle = kQuarter * (corner + 1) + step * i;
            outline.emplace_back(static_cast<int32_t>(centre.x + radius * std::cos(angle)),
                                 static_cast<int32_t>(centre.y - radius * std::sin(angle)));
        }
        if (hasTail && corner == tail.corner) outline.insert(outline.end(), tail.points.begin(), tail.points.end());
    }
    outline.push_back(outline.front());
}
