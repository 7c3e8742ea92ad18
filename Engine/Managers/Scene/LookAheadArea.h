// What lies ahead of a vehicle, where alarms are looked for.
#pragma once

#include <array>

#include "Platform/Geometry/Envelope.h"

struct TLookAheadArea {
    std::array<vec2i, 5> points;  // the first one comes once more
    recti envelope;
};

// A trapezium that is half the size wide at the place, and twice the size that far ahead. The size is in map units
// northward; the heading counts from north toward east.
TLookAheadArea BuildLookAheadArea(const vec2i& place, int32_t size, float headingCosine, float headingSine);
