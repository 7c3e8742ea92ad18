// Holds all that belongs to routes, guidance, alarms and spoken prompts.
#pragma once

#include <cstdint>

#include "Platform/Core/Unbuilt.h"

class JNIEngine;

class RoutingManager {
public:
    explicit RoutingManager(JNIEngine&) { Z48_UNBUILT(); }

    int32_t GetDestinationCount() const { Z48_UNBUILT(0); }
};
