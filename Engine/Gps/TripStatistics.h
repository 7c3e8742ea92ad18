// How far and how long the vehicle has driven: since the start, and along the route. The way between two fixes counts
// with the speed of the second. An estimate may be dated later than the fix behind it, which then takes away what was
// counted too much. A leap of the time doesn't count: the phone has slept while the vehicle stood, or its clock was
// set. Engine thread only.
#pragma once

#include <optional>

#include "Engine/ApiImpl/Values/AdvancedLocation.h"

class CTripStatistics {
public:
    // Fixes count from the first one after this until Pause.
    void Start() { m_isActive = true; }
    void Pause();
    // A new trip, which counts at once if this one did.
    void Reset();
    void ResetRoute() { m_route = {}; }

    void Update(const Z48::TAdvancedLocation& fix, bool isOnRoute);

    // Metres and seconds.
    int32_t GetTripDistance() const { return m_trip.GetDistance(); }
    int32_t GetRouteDistance() const { return m_route.GetDistance(); }
    int32_t GetTripTime() const { return m_trip.GetTime(); }
    int32_t GetRouteTime() const { return m_route.GetTime(); }
    // Metres per second.
    float GetTripAverage() const;
    float GetMaximumSpeed() const { return m_maximumSpeed; }

private:
    struct TWay {
        double metres = 0;
        int64_t ms = 0;

        int32_t GetDistance() const;
        int32_t GetTime() const;
    };

    TWay m_trip;
    TWay m_route;
    float m_maximumSpeed = 0;
    bool m_isActive = false;
    std::optional<z48PTime> m_last;  // of the fix before, if the time since then counts
};
