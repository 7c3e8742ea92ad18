// "Turn around, please." That is said
//   - while ENavigationState is OffRoute: at once, and then every 30 fixes, or every 10 on the way back from a wrong
//   way;
//   - where no road leads from here to the destination, before the next try.
// After 8 seconds it is repeated to whoever has not turned. After 16 seconds the time is up; until then a route that
// was asked for with the request still comes, and no other one is asked for. A route that is taken ends the request.
#pragma once

#include <cstdint>
#include <optional>

#include "SearchSys/src/Navigation/Vehicle.h"

class CTurnAround {
public:
    CTurnAround(const TNavPartners& partners, const CVehicle& vehicle) : m_partners(partners), m_vehicle(vehicle) {}

    void Restart(ERestart extent);

    // One more fix without a route that can be followed. Whether the request has been added to the prompt.
    bool Step(int32_t interval);
    // Adds the request to the prompt.
    void Ask();
    // As long as after a request, but without one.
    void Wait();
    // The driver may still turn. Whoever has not by then goes his own way.
    bool IsPatient() const { return m_steps < 30; }
    int32_t GetSteps() const { return m_steps; }
    void SetSteps(int32_t steps) { m_steps = steps; }
    // That lie between two requests beside the route.
    int32_t GetInterval() const { return m_isUrgent ? 10 : 30; }
    void SetUrgent(bool isUrgent) { m_isUrgent = isUrgent; }

    // With each fix. Whether the time is up.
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
