// When does a camera concern the driver, and how is its speed told?
#pragma once

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/DString.h"

// What a camera watches.
struct TCameraView {
    int32_t direction = 0;   // degrees from the camera toward the traffic, clockwise from north; 0 is all around
    bool isTwoWay = false;   // and the opposite direction
    bool isInMiles = false;  // its speeds
};

// Whether a vehicle at that place is in its sight, which is a quarter of the horizon.
bool IsWatched(const TCameraView& view, const vec2i& camera, const vec2i& vehicle);

struct TSpeedWords {
    z48PWString kmh;
    z48PWString mph;
};

// "Speed 50 km/h" becomes "Speed 50 km/h ( 31 mph )" for a driver who reckons in miles, and "Speed 50 mph" for a camera
// that does. A name without the word for km/h stays as it is.
z48PWString AddSpeedConversion(const z48PWString& name, const TSpeedWords& words, bool isCameraInMiles,
                               bool isDriverInMiles);
