// Keeps the application's pins and places in landmark stores of the engine.
#pragma once

#include <cstdint>

#include "Platform/Core/Unbuilt.h"

class JNIEngine;

class LandmarkManager {
public:
    explicit LandmarkManager(JNIEngine&) { Z48_UNBUILT(); }

    // Negative when there is no such store.
    int32_t GetIndicatorPinStoreId() const { Z48_UNBUILT(-1); }
    int32_t GetGreenPinStoreId() const { Z48_UNBUILT(-1); }
    int32_t GetWendmarkStoreId() const { Z48_UNBUILT(-1); }
    // Of the pin at exactly this latitude, longitude and altitude; -1 when there is none.
    int32_t getIconIDByCoord(double, double, double) const { Z48_UNBUILT(-1); }
};
