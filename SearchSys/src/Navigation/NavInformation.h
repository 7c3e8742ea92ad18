// Keeps TNavInfo up to date: with each fix, what the driver is shown of the way ahead.
#pragma once

#include "SearchSys/src/Navigation/Recalculation.h"
#include "SearchSys/src/Navigation/RouteTracker.h"

class CNavInformation {
public:
    CNavInformation(TNavContext& context, CVoicePrompts& prompts, CTrafficAhead& traffic, CRecalculation& recalculation)
        : m_context(context),
          m_prompts(prompts),
          m_traffic(traffic),
          m_recalculation(recalculation),
          m_tracker(context) {}

    CRouteTracker& GetTracker() { return m_tracker; }

    void FillNavInfo();
    void FillSignal();
    void ResetNavInfo();

    // The route is another one.
    void OnRouteChanged();
    // Its segments or their traffic events have other indices.
    void OnSegmentsChanged();

private:
    static constexpr int32_t kNotSearched = -1;
    static constexpr int32_t kNoEvent = INT32_MAX;

    int32_t GetRoutePathLink() const;
    void FollowRoute(int32_t pathLink);
    void CheckWaypoint(bool isOnLink);
    void CheckPassedTurn();
    void LimitSameTurns();
    void Rejoin();
    void FillRoad();
    void FillLeft();
    void FillTurns();
    void FillTurnTexts();
    void FillNearTurn(int32_t distance);
    const TPathSegment& FindNamedSegment() const;
    void FillTraffic();
    void FindTrafficEvent(int32_t current);
    // Also while the vehicle is in the midst of it.
    bool IsTrafficAhead(int32_t segment) const;
    int64_t GetMetresFromStart() const;
    void FillStart();
    void FillWithoutRoute();
    void ApplyLookAhead();

    const TPathSegment& GetSegment(int32_t index) const { return m_context.GetSegments()[static_cast<size_t>(index)]; }

    TNavContext& m_context;
    CVoicePrompts& m_prompts;
    CTrafficAhead& m_traffic;
    CRecalculation& m_recalculation;
    CRouteTracker m_tracker;

    // The manoeuvre that came next at the last fix, by its distance from the start of the route: indices may change.
    std::optional<uint32_t> m_nextTurnAt;
    bool m_isBehindTurn = false;  // while CGPSInfo::isTurnPassed
    // Whose texts are shown. They change with the manoeuvre, not with the fix.
    int32_t m_shownTurn = TRoutePosition::kNone;
    bool m_isNearShown = false;
    bool m_tellsRoute = false;  // or what was left of it when it ended
    int32_t m_event = kNotSearched;
};
