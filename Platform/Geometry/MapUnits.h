// Places on the map are integers: x is the longitude and y the latitude, both in map units.
#pragma once

#include <cstdint>

#include "Platform/Geometry/Envelope.h"

constexpr double kMapUnitsPerDegree = 100000;
// Once round the world.
constexpr int32_t kWorldWidth = 36000000;
constexpr recti kWorldBox(-kWorldWidth / 2, -kWorldWidth / 4, kWorldWidth / 2, kWorldWidth / 4);
// The camera and what is drawn close to it count in finer ones: so many to a map unit.
constexpr int32_t kFineUnits = 32;
