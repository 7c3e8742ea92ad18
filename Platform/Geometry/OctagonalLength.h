// The length of a way across and down, within a tenth and without a root: an octagon stands in for the circle.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>

inline int64_t GetOctagonalLength(int64_t dx, int64_t dy) {
    const int64_t longer = std::max(std::abs(dx), std::abs(dy)), shorter = std::min(std::abs(dx), std::abs(dy));
    return longer < 3 * shorter ? longer + shorter / 2 - longer / 8 : longer + shorter / 8;
}
