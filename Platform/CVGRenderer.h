// Draws vector icons into offscreens. The platform holds the one renderer of the engine.
#pragma once

#include "Platform/Unbuilt.h"
#include "Platform/Z48MemMgr.h"

class CCVGRenderer : public z48PHeapObject {
public:
    bool Init() { Z48_UNBUILT(true); }
};
