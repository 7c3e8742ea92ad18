// A fix as the smoother works with it and hands it out.
#pragma once

#include "Engine/ApiImpl/Values/AdvancedLocation.h"

struct TGpsPositionEx : Z48::TAdvancedLocation {
    TGpsPositionEx() = default;
    explicit TGpsPositionEx(const Z48::TAdvancedLocation& fix) : Z48::TAdvancedLocation(fix) {}

    int64_t steadyTime = 0;       // of z48PClock::Steady, when the vehicle was there; the wall clock may be set
    float trackAcceleration = 0;  // metres per second squared, along the way
    float headingRate = 0;        // degrees per second
    bool isExtrapolated = false;  // made by the smoother while the receiver gives none
    bool isOnSpline = false;      // position and course are those of the smoothed route
};
