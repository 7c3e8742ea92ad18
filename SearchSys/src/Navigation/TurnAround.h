// "Turn around, please." Asked is
//   - who walks beside his route or against it. Who drives only is close to the next waypoint;
//   - who has gone past a waypoint, or drives against a route that begins behind him, since no road leads on;
//   - who would have to drive a long way round otherwise;
//   - who is where no road leads on to the destination;
// but nobody who has chosen not to be, and no driver where the road forbids it, unless his route begins behind him.
// But for the last, that is when ENavigationState is OffRoute.
//
// After 8 seconds it is repeated to whoever has not turned, and after 16 his time is up, whether he has or not. Where
// the voice is busy, it is told once as soon as it can be, or not at all, as during a call. A route that is taken, or
// dropped, ends the request sooner. Until it has ended no route is asked for; one that was asked for with the request
// still comes.
//
// Who leaves his route is not asked before the next one is there, since that may lead on. Only who has waited for it
// for 5 seconds, or 20 on foot, is asked without it.
//
// Who stays beside the route is asked again every 30 seconds, or every 10 where no road leads on, with no repetition in
// between. After the first 30 he is taken to go his own way: see IsPatient.
#pragma once

#include <cstdint>
#include <optional>

#include "SearchSys/src/Navigation/Vehicle.h"

class CTurnAround {
public:
    CTurnAround(const TNavPartners& partners, const CVehicle& vehicle) : m_partners(partners), m_vehicle(vehicle) {}

    void Restart(ERestart extent);
    // Another one is followed, or none.
    void OnRouteChanged();

    // --- How long he has been beside the route where he could have been asked, in seconds

    // He has left his route where he could turn, or the next one, which leads back then.
    void OnRouteLeft();
    // The next one has been asked for.
    void OnRouteRequested() { m_isNextDue = false; }
    // He goes on, and the next one doesn't come.
    bool IsRouteLate() const;
    // With a fix. Whether the request was due, and has been added to the prompt.
    bool AskWhenDue();
    // With a fix on which there is nothing to ask.
    void CountFix() { m_seconds += m_vehicle.GetMotion().fixSeconds; }
    // The driver may still turn. Whoever has not by then goes his own way.
    bool IsPatient() const { return m_seconds < 30; }
    void SetUrgent(bool isUrgent) { m_isUrgent = isUrgent; }

    // --- The request

    // Adds it to the prompt.
    void Ask();
    // As long as after a request, but without one.
    void Wait();
    // With each fix. Whether the time is up.
    bool Continue();
    // The route may be calculated again: where there was no way before, there may be one now.
    void Stop();
    bool IsAsked() const { return m_start.has_value(); }
    // From the fix after the request on, so that a route can be asked for with it. None is where the present one leads
    // back.
    bool IsAwaited() const { return m_isAwaited; }
    // So does the present route, which he has left at this fix.
    bool LeadsBack() const { return m_leadsBack; }

private:
    bool HasTurned() const;

    const TNavPartners& m_partners;
    const CVehicle& m_vehicle;
    int32_t m_seconds = 0;
    std::optional<int64_t> m_left;  // the route that he was guided along, by the steady clock, in microseconds
    bool m_isNextDue = false;       // but has not been asked for yet
    bool m_leadsBack = false;       // the next one, which he has left at this fix
    bool m_isUrgent = false;
    std::optional<int64_t> m_start;  // of the steady clock, in microseconds
    double m_heading = 0;            // then, in degrees
    bool m_isAwaited = false;
    bool m_isHeard = false;
    bool m_isRepeated = false;
};
