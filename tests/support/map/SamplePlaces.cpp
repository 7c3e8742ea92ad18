/*
 * Both functions hold only Z48_UNBUILT, WriteDistrict with an empty initialiser.
 */
#include "Platform/Unbuilt.h"
#include "tests/support/map/SampleMap.h"

void WriteNodes(SampleMap&) {
    Z48_UNBUILT();
}

std::string WriteDistrict(SampleMap&, SampleTile&, int32_t) {
    Z48_UNBUILT({});
}
