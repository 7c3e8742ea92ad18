// Shows a new route on the map, step by step.
#pragma once

#include <cstdint>

#include "Platform/Core/Unbuilt.h"

class JNIEngine;

class AnimationManager {
public:
    explicit AnimationManager(JNIEngine&) { Z48_UNBUILT(); }

    void RoutingAnimation(int32_t, int32_t) { Z48_UNBUILT(); }
    void CopyRoutesToMap() { Z48_UNBUILT(); }
};
