// Satellite squares for the sample card, as if they had been downloaded. They are painted: the earth after the picture
// on the globe, fields and woods around a place, and its waters, houses and roads. The platform must run.
#pragma once

#include <functional>
#include <string>

#include "Engine/MapRes/WorldMap/Satellite/SatSquareId.h"
#include "sample/map/SampleRegion.h"

// Red is in the lowest byte.
using TGroundColors = std::function<uint32_t(const vec2d& place)>;
// As the server sends it, in whole sectors. Without colours the square has no image.
std::string PackSatelliteSquare(TSatSquareId square, const TGroundColors& colors);

// Into the folder of temporary tiles: those so many columns and rows from the place, on each level from first to last.
bool WriteSatelliteSquares(const std::string& card, const vec2i& place, int32_t first, int32_t last, int32_t reach,
                           const std::function<TGroundColors(TSatSquareId)>& getColors);
// On all levels, around the sample town. The card must have its textures.
bool WriteSampleSatellite(const std::string& card);
