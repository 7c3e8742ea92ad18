// Browses the content store and downloads maps, voices and traffic events.
#pragma once

#include <cstdint>

#include "Platform/Core/Unbuilt.h"

class JNIEngine;

class StoreManager {
public:
    explicit StoreManager(JNIEngine&) { Z48_UNBUILT(); }

    // At each position of the phone.
    void TriggerTrafficUpdate(double /*latitude*/, double /*longitude*/) { Z48_UNBUILT(); }
    int32_t getNumTrafficEventList() const { Z48_UNBUILT(0); }
    // Hands the event to Java.
    bool getTrafficEvent(int32_t) const { Z48_UNBUILT(false); }
};
