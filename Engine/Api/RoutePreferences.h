// The choices that shape a route.
#pragma once

#include <cstdint>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"

namespace z48Api {

class IRoutePreferences {
public:
    enum ERouteType : uint32_t { Fastest = 0, Shortest = 1 };
    // The calculation refuses mode 3.
    enum ETransportMode : uint32_t { FirstVehicle = 0, SecondVehicle = 1, Walking = 2 };

    virtual ~IRoutePreferences() = default;
    virtual EApiResult Assign(const IRoutePreferences& other) = 0;

    virtual bool GetAvoidMotorways() const = 0;
    virtual void SetAvoidMotorways(bool avoid) = 0;
    virtual bool GetAvoidTollRoads() const = 0;
    virtual void SetAvoidTollRoads(bool avoid) = 0;
    virtual bool GetAvoidFerries() const = 0;
    virtual void SetAvoidFerries(bool avoid) = 0;
    virtual bool GetAvoidTurnArounds() const = 0;
    virtual void SetAvoidTurnArounds(bool avoid) = 0;

    virtual uint32_t GetRouteType() const = 0;
    virtual void SetRouteType(uint32_t type) = 0;
    virtual uint32_t GetTransportMode() const = 0;
    virtual void SetTransportMode(uint32_t mode) = 0;
    virtual bool GetUseTraffic() const = 0;
    virtual void SetUseTraffic(bool use) = 0;

    // Further settings of the route calculation. They replace what the other side held.
    virtual void GetValues(IList<uint32_t>& values) const = 0;
    virtual EApiResult SetValues(const IList<uint32_t>& values) = 0;
};

}  // namespace z48Api
