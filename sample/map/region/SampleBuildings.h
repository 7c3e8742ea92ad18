#pragma once

#include "sample/map/SampleRegion.h"

// Lines the streets of the built-up areas with houses, wherever there is room for one.
void AddBuildings(SampleRegion& region);
