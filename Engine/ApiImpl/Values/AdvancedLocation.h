// One position fix as the engine passes it on, from the GPS system through guidance to the log.
#pragma once

#include <array>

#include "Platform/Time/Time.h"

namespace Z48 {

struct TAdvancedLocation {
    static constexpr double kUndefined = 2147483647.0;  // of latitude and longitude
    static constexpr double kNoCompass = 32768.0;
    static constexpr uint8_t kNoSatellite = 255;
    static constexpr size_t kSatellites = 32;

    enum class EKind : int32_t { Satellite = 0, NetworkCell = 1, NetworkWifi = 2, Emulator = 3, Turn = 4 };
    enum class EDimension : int32_t { None = 1, Two = 2, Three = 3 };  // networks give none

    double latitude = kUndefined;
    double longitude = kUndefined;
    float altitude = 0;  // metres
    z48PTime fixTime;
    z48PTime satelliteTime;
    int32_t satellitesUsed = 0;
    float speed = 0;  // metres per second
    bool hasSpeed = false;
    bool hasCourse = false;
    EKind kind = EKind::Satellite;
    EDimension dimension = EDimension::None;
    bool isValid = false;
    float course = 0;  // degrees clockwise from north

    // Of the satellites 1 to 32.
    struct TSatellite {
        // Up to 99 for one in use, from 100 on for one that is only seen, kNoSatellite for none.
        uint8_t signal = kNoSatellite;
        uint8_t elevation = 0;  // degrees
        int16_t azimuth = 0;    // degrees
    };
    std::array<TSatellite, kSatellites> satellites;

    std::array<double, 4> compass{kNoCompass, kNoCompass, kNoCompass, kNoCompass};
    std::array<double, 3> acceleration{};
    z48PTime accelerationTime;
    float horizontalAccuracy = -1;  // metres, negative when unknown
    float verticalAccuracy = -1;
};

}  // namespace Z48
