// Small values that many operations of the API take.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Vector2.h"

namespace z48Api {

// Pixels of the drawing surface as the host sees it, from its top left corner.
using TScreenPoint = vec2i;

struct TScreenSize {
    int32_t width = 0;
    int32_t height = 0;

    bool operator==(const TScreenSize&) const = default;
};

struct TRect {
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;

    bool operator==(const TRect&) const = default;
};

// Red in the lowest byte, then green, blue and alpha.
using TRgba = uint32_t;

struct TVersion {
    uint16_t major = 0;
    uint16_t minor = 0;

    auto operator<=>(const TVersion&) const = default;
};

// Which of the two storages, the phone and its card, new data goes to.
enum class TDataSavePolicy : int32_t {
    Primary = 0,
    Secondary = 1,
    PrimaryFirst = 2,  // the other one when it doesn't fit
    SecondaryFirst = 3,
    AsConfigured = 4,  // of a download: as the engine was started with
};

// Of requests that wait for each other: the larger goes first, equal ones keep their order.
using TCommandPriority = int32_t;
inline constexpr TCommandPriority kNormalPriority = 1;

}  // namespace z48Api
