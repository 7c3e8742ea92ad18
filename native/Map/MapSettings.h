// The user's settings of map and navigation, which last from one start to the next in the settings file.
#pragma once

#include <cstdint>

#include "Engine/Api/Types.h"

// Each starts with what holds when the file does not tell it.
struct TMapSettings {
    bool hasNightColors = true;  // when it is night at the map's centre
    bool is3D = false;
    int32_t viewAngle = 30;
    bool hasStreetInfo = false;
    int32_t frameRate = 400;
    bool hasMapScale = false;
    bool hasFps = false;
    bool hasCompass = true;
    bool followsGps = true;

    z48Api::TScreenPoint fpsPosition{0, 0};
    z48Api::TScreenPoint mapScalePosition{0, 0};
    z48Api::TScreenPoint compassPosition{0, 0};
    z48Api::TScreenPoint cursorPosition{0, 0};

    // What a new surface shows.
    double latitude = 0;
    double longitude = 0;
    double altitude = 0;
    int32_t detailLevel = 0;

    bool avoidsMotorways = false;
    bool avoidsTollRoads = false;
    bool avoidsFerries = true;
    bool hasLaneInfo = true;
    int32_t trafficInterval = 0;  // seconds
    int32_t trafficRadius = 0;
    bool warnsOfSafetyCameras = true;
    int32_t navigationMode = 0;
    int32_t guidanceMode = 0;
    bool isMetric = true;
    bool warnsOfSpeed = true;
    bool appliesPoiFilter = false;
    int32_t mapLanguage = 0;  // names and texts: 0 native and the phone's, 1 both English, 2 both the phone's
    int32_t volume = 10;      // 0 to 10; not read from the file
};
