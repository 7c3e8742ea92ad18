// Hands the phone's positions and compass headings to the engine.
#pragma once

#include "Engine/Api/Compass.h"
#include "Platform/Core/Unbuilt.h"

class JNIEngine;

class PositionManager {
public:
    explicit PositionManager(JNIEngine&) { Z48_UNBUILT(); }

    void SetCompass(const z48Api::TCompassData&, z48Api::TCompassState) { Z48_UNBUILT(); }
    // Whether the last position had a speed above 0.
    bool IsMoving() const { Z48_UNBUILT(false); }
};
