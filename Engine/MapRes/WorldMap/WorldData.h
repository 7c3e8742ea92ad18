// The flat map of the world.
#pragma once

#include "Platform/Platform.h"
#include "Platform/Unbuilt.h"
#include "Platform/Vector2.h"

class z48PStream;

class CWorldData : public z48PHeapObject {
public:
    bool IsLowQuality() const { Z48_UNBUILT(false); }
    bool Reopen() { Z48_UNBUILT(true); }

    // When a map has become the current one: these two. When it is no longer: the first and the last.
    void UpdateMapSquares() { Z48_UNBUILT(); }
    bool AttachMapOverlay(z48PStream&) { Z48_UNBUILT(true); }
    void DetachMapOverlay() { Z48_UNBUILT(); }

    // By its row in the country table; -1 when there is none within the tolerance, in map units.
    int32_t GetCountryAtPoint(const vec2i&, int32_t /*tolerance*/) { Z48_UNBUILT(-1); }
    int32_t GetNearestCountry(const vec2i&, int32_t& /*distance*/, int32_t /*skipped*/ = -1) { Z48_UNBUILT(-1); }
};
