// How far and how long the vehicle has driven: since the start, and along the route. The way between two fixes counts
// with the speed of the second. Fixes are dated by the satellites, estimates by the phone, and either clock may be
// wrong: a date only tells whether a fix is new, and the steady clock how long ago the last one was. Engine thread
// only.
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
        int64_t time = 0;  // microseconds

        int32_t GetDistance() const;
        int32_t GetTime() const;
    };

    // Microseconds since the last fix; none for one that is there again.
    int64_t TakeTime(z48PTime date);

    TWay m_trip;
    TWay m_route;
    float m_maximumSpeed = 0;
    bool m_isActive = false;
    struct TFix {
        z48PTime date;
        int64_t time;  // of the steady clock
    };
    std::optional<TFix> m_last;
};
