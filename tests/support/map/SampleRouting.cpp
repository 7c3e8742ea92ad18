/*
 * Four functions that hold only Z48_UNBUILT, which gets an empty initialiser in the two returning
 * strings.
 */
#include "Platform/Unbuilt.h"
#include "tests/support/map/SampleMap.h"

std::string WriteManoeuvres(const SampleMap&, int32_t) {
    Z48_UNBUILT({});
}

std::string WriteConnections(const SampleMap&, int32_t) {
    Z48_UNBUILT({});
}

void WriteTrafficPlaces(SampleMap&) {
    Z48_UNBUILT();
}

void WriteComposedLinks(SampleMap&) {
    Z48_UNBUILT();
}
