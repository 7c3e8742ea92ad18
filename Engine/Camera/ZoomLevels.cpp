/*
 * Fills a table of falling altitudes at compile time and looks levels up in it, in both
 * directions.
 */
#include "Engine/Camera/ZoomLevels.h"

#include <algorithm>
#include <array>
#include <functional>

namespace {

constexpr auto kAltitudes = [] {
    constexpr int32_t kHalvings = 24;
    std::array<float, ZoomLevels::kNearest + 1> altitudes{};
    size_t level = 0;
    float from = 192000000;
    for (int32_t halving = 1; halving <= kHalvings; ++halving, from /= 2) {
        // Ten steps in the first halving, three from the fourteenth on: 121 in all, and the final
        // altitude makes 122. Within one halving the steps are equal, 9,600,000 each in the first.
        const int32_t steps = std::max((21 - halving) >> 1, 3);
        for (int32_t step = 0; step < steps; ++step) {
            altitudes[level++] = from - from / 2 * (static_cast<float>(step) / static_cast<float>(steps));
        }
    }
    altitudes[level] = from;
    return altitudes;
}();
static_assert(kAltitudes.back() > 0, "the halvings fill the table");

}  // namespace

float ZoomLevels::GetAltitude(int32_t level) {
    return kAltitudes[static_cast<size_t>(std::clamp(level, 0, kNearest))];
}

int32_t ZoomLevels::FindNearestZoomLevel(float altitude) {
    // The narrowed range keeps both neighbours inside the table, even for an altitude beyond its
    // ends.
    const auto below = std::lower_bound(kAltitudes.begin() + 1, kAltitudes.end() - 1, altitude, std::greater());
    const auto level = static_cast<int32_t>(below - kAltitudes.begin());
    // 187,200,000 lies midway between levels 0 and 1 and gets level 1.
    return below[-1] - altitude < altitude - *below ? level - 1 : level;
}
