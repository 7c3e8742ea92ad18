/*
 * WriteAreas takes a sample map and holds nothing but Z48_UNBUILT.
 */
#include "Platform/Unbuilt.h"
#include "tests/support/map/SampleMap.h"

void WriteAreas(SampleMap&) {
    Z48_UNBUILT();
}
