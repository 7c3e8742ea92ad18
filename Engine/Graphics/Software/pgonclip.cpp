/*
 * Turns one pixel row of a closed polygon into sorted edge crossings, ready to be filled pair by
 * pair.
 */
#include "Engine/Graphics/Software/pgonclip.h"

#include <algorithm>

#include "Platform/Core/Assert.h"

void ScanlineCrossings(std::span<const vec2i> polygon, int32_t y, z48std::vector<int32_t>& crossings) {
    crossings.clear();
    if (!Z48_ASSERT_AS(polygon.size() >= 4 && polygon.front() == polygon.back(), "false")) return;
    for (size_t i = 1; i < polygon.size(); ++i) {
        // Whole corners miss the middle, y + 0.5, so a level edge is skipped and the division
        // below has no zero.
        if ((polygon[i - 1].y <= y) == (polygon[i].y <= y)) continue;
        const vec2d from(polygon[i - 1]), to(polygon[i]);
        const double across = (to.x - from.x) * (y + 0.5 - from.y) / (to.y - from.y);
        crossings.push_back(z48Saturate<int32_t>(from.x + std::trunc(across)));
    }
    std::sort(crossings.begin(), crossings.end());
}
