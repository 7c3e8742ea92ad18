/*
 * WriteLocationFile consists of Z48_UNBUILT alone and leaves its map unnamed.
 */
#include "Platform/Unbuilt.h"
#include "tests/support/map/SampleMap.h"

void WriteLocationFile(SampleMap&) {
    Z48_UNBUILT();
}
