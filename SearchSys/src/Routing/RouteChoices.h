// The preferences as they were when a calculation was started: their owners may change them while it runs.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "SearchSys/inc/Common/Preferences.h"

// What a route is calculated for.
enum class TRouteCalcMode : int32_t { Route = 0, Navigation = 1, Simulation = 2 };

struct TRouteChoices {
    enum ERouteType : uint32_t { Fastest = 0, Shortest = 1 };
    enum ETransportMode : uint32_t { FirstVehicle = 0, SecondVehicle = 1, Walking = 2 };

    // Without its sources: the fastest way by car, with nothing avoided.
    explicit TRouteChoices(const TRoutePreferences& preferences = {});

    uint32_t routeType = Fastest;
    uint32_t transportMode = FirstVehicle;
    bool avoidsMotorways = false;
    bool avoidsTollRoads = false;
    bool avoidsFerries = false;
    bool usesTraffic = false;
    bool isImperial = false;
    int32_t mapLanguage = 0;
    bool reportsMissingTiles = false;
    std::array<double, TRoutePreferences::kRoadClasses> speeds{};  // km/h

    // One that can be divided by. Classes beyond the last have the speed of that.
    double GetSpeed(uint32_t roadClass) const {
        const double speed = speeds[std::min<size_t>(roadClass, speeds.size() - 1)];
        return speed > 0 ? speed : 1;
    }
    bool IsWalking() const { return transportMode == Walking; }
    bool IsFastestDrive() const { return routeType == Fastest && transportMode <= SecondVehicle; }
};
