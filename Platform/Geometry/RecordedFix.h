// What a replay has to know of a recorded drive to keep its pace.
#pragma once

#include "Platform/Geometry/Vector2.h"

struct TRecordedFix {
    int64_t ms = 0;    // by a clock that may have been set on the way
    vec2i place;       // map units
    double speed = 0;  // metres per second; 0 when unknown
};

// Whether it was, between two fixes that follow each other. Then their times don't tell how long that took.
bool WasClockSet(const TRecordedFix& from, const TRecordedFix& to);
