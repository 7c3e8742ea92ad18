// "Turn around, please." That is said while ENavigationState is OffRoute, at once and then every 30 steps (every 10 on
// the way back from a wrong way), and where no road leads from here to the destination, every 10 steps.
//
// 8 seconds after a request it is repeated to whoever has not turned. For 16 seconds the driver has time to turn: a
// route that was asked for with the request still comes, and no other one is asked for.
#pragma once

#include <cstdint>
#include <optional>

#include "SearchSys/src/Navigation/Vehicle.h"

class CTurnAround {
public:
    CTurnAround(const TNavPartners& partners, const CVehicle& vehicle) : m_partners(partners), m_vehicle(vehicle) {}

    void Restart(ERestart extent);

    // One more step without a route that can be followed. Whether the request has been added to the prompt.
    bool Step(int32_t interval);
    // The driver may still turn. Whoever has not by then goes his own way.
    bool IsPatient() const { return m_steps < 30; }
    int32_t GetSteps() const { return m_steps; }
    void SetSteps(int32_t steps) { m_steps = steps; }
    // That lie between two requests beside the route.
    int32_t GetInterval() const { return m_isUrgent ? 10 : 30; }
    void SetUrgent(bool isUrgent) { m_isUrgent = isUrgent; }

    // With each fix. Whether the driver has not turned in time.
    bool Continue();
    void Stop();
    bool IsAsked() const { return m_start.has_value(); }
    // From the fix after the request on. A route that was asked for before still comes.
    bool IsAwaited() const { return m_isAwaited; }

private:
    bool HasTurned() const;

    const TNavPartners& m_partners;
    const CVehicle& m_vehicle;
    int32_t m_steps = 0;
    bool m_isUrgent = false;
    std::optional<int64_t> m_start;  // of the steady clock, in microseconds
    double m_heading = 0;            // then, in degrees
    bool m_isAwaited = false;
    bool m_isRepeated = false;
};
