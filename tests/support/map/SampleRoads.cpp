/*
 * Two functions on a sample map, each holding just Z48_UNBUILT.
 */
#include "Platform/Unbuilt.h"
#include "tests/support/map/SampleMap.h"

void WriteRoads(SampleMap&) {
    Z48_UNBUILT();
}

void WriteUpperRoads(SampleMap&) {
    Z48_UNBUILT();
}
