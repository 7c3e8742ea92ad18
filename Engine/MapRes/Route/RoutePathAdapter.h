// A routing engine, as those read it who draw its route. The engine lives longer.
#pragma once

#include <atomic>
#include <cstdint>

#include "SearchSys/src/Routing/PathLink.h"
#include "SearchSys/src/Routing/PathSegment.h"
#include "SearchSys/src/Routing/RouteProgress.h"
#include "SearchSys/src/Routing/Turns/RouteQueries.h"

class CRoutingEngine;
class IWaypointsEng;

// It may also be the sink of a calculation, on whose thread the progress is told. All else is the engine thread's.
class CRoutePathAdapter final : public IProgress {
public:
    explicit CRoutePathAdapter(CRoutingEngine& engine) : m_engine(engine) {}

    CRoutingEngine& GetRoutingEngine() const { return m_engine; }
    // Meanwhile all of these belong to the calculation.
    bool IsComputing() const;
    const CPathLinkArray& GetPathLinks() const;
    const CPathSegmentArray& GetPathSegments() const;
    const IWaypointsEng& GetWaypoints() const;
    // Of a map-relative place, as the feet of waypoints are.
    vec2i ToAbsolute(const vec2i& place) const;
    TLinkWaypoints GetLinkWaypoints(uint32_t link) const;
    // Of the waypoint with that number. A link without one begins where the vehicle was.
    std::optional<TWaypointMatchData> GetMatchInfo(int32_t waypoint) const;
    std::optional<TTurnInfo> GetTurnInfo(int32_t segment) const;

    void NotifyStart() override { m_progress = 0; }
    void SetRange(int32_t total, int32_t step) override;
    void NotifyProgress(int32_t percent) override;
    void NotifyComplete() override { m_isComplete = true; }
    int32_t GetProgress() const { return m_progress; }
    bool IsComplete() const { return m_isComplete; }

private:
    CRoutingEngine& m_engine;
    int32_t m_total = 0;
    int32_t m_step = 0;
    std::atomic<int32_t> m_progress = 0;
    std::atomic<bool> m_isComplete = false;
};
