// The steps of FinishRoads, in their order.
#pragma once

#include "sample/map/SampleRegion.h"

void CutLinks(SampleRegion& region);
void MarkCrossings(SampleRegion& region);
void AssignLayers(SampleRegion& region);
void AssignLanes(SampleRegion& region);

// Eastward and northward.
vec2d GetWayInMetres(const vec2i& from, const vec2i& to);
