// The zoom levels: 122 altitudes of the camera, in map units, from far out in space down to the street. The altitude
// halves every few levels, in finer steps the higher it is.
#pragma once

#include <cstdint>

namespace ZoomLevels {

// The camera never gets higher than this level. Hosts count from it: their level 0.
constexpr int32_t kFarthest = 17;
constexpr int32_t kNearest = 121;

// A level outside the table has the altitude of its end.
float GetAltitude(int32_t level);
// The level whose altitude is nearest; of two, the lower altitude. It may be one above kFarthest.
int32_t FindNearestZoomLevel(float altitude);

}  // namespace ZoomLevels
