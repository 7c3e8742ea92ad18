// Places on the map are integers: x is the longitude and y the latitude, both in map units.
#pragma once

#include <cstdint>

constexpr double kMapUnitsPerDegree = 100000;
// The camera and what is drawn close to it count in finer ones: so many to a map unit.
constexpr int32_t kFineUnits = 32;
