// The state machine of guidance: what becomes of a calculation that has ended, of a route that has arrived, and of a
// vehicle that leaves its route. ENavigationState tells the states.
#pragma once

#include "SearchSys/src/Navigation/NavInformation.h"

class CNavigationState {
public:
    CNavigationState(TNavContext& context, CVoicePrompts& prompts, CTrafficAhead& traffic,
                     CRecalculation& recalculation, CNavInformation& information)
        : m_context(context),
          m_prompts(prompts),
          m_traffic(traffic),
          m_recalculation(recalculation),
          m_information(information) {}

    // One step, after TNavInfo has been filled for a fix.
    void UpdateNavigationState();
    void Reset() { m_hasTakenRoute = false; }

private:
    enum class ENext : uint8_t { Stop, Start, Route };

    bool LeaveWrongWay();
    bool HasCalculationFailed() const;
    ENext HandleFailure(TAlgErrors result);
    void HandleNoRoute();
    ENext GiveUp(TAlgErrors result);
    ENext CheckRoadNearby();
    bool HandleRoute();
    void TakeArrivedRoute();
    void AskToTurnAround();
    void PlayQueue();

    TNavContext& m_context;
    CVoicePrompts& m_prompts;
    CTrafficAhead& m_traffic;
    CRecalculation& m_recalculation;
    CNavInformation& m_information;
    bool m_hasSpoken = false;      // in this step
    bool m_hasTakenRoute = false;  // ever since the beginning
};
