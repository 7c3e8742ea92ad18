// One calculation of an engine's route, on the engine's thread for that: the last route again, or a search for each
// leg, or a new way from the current position back to the old route. Its outcome is the result in the routing info.
#pragma once

#include <optional>

#include "SearchSys/src/Common/SearchSys.h"
#include "SearchSys/src/Routing/Calculation/RouteMerge.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Routing/Search/SearchContext.h"

class CRouteCalculation {
public:
    explicit CRouteCalculation(CRoutingEngine& engine)
        : m_engine(engine), m_route(engine.m_route), m_info(engine.m_route.info), m_map(engine.GetDBReader()) {}
    ~CRouteCalculation();

    void Execute();

private:
    bool TakeLastRoute();
    bool Calculate();
    bool Prepare();
    bool AllocWorkBuffers();
    void Fail();
    void Finish();
    void LogSizes() const;

    bool SearchLegs();
    bool SearchAllLegs();
    bool IsUsable(const TWayPoint& waypoint);
    TWayPoint& TakeNextWaypoint(const TWayPoint& previous, int32_t& next);
    bool LeavePocket(TRoutingInfo& asked);
    bool IsOnMotorway(const TWayPoint& waypoint) const;
    bool DoSearchPath(const TLeg& leg, CPathLinkArray& links);
    // Tries once more where that may help.
    enum class ETry : uint8_t { Found, FailedFirst, FailedSecond };
    ETry SearchTwice(TLeg leg, CPathLinkArray& links);
    static bool Report(ETry outcome);
    bool BuildSegments(CPathLinkArray& links, CPathSegmentArray& segments);

    bool Recalculate();
    bool PrepareCurrentPosition();
    int64_t GetDrivenDistance() const;
    bool MakeJointTarget(TWayPoint& target);
    bool SearchWayBack(TLeg leg, CPathLinkArray& links);
    void IncludeOldLinks();

    CRoutingEngine& m_engine;
    TRoute& m_route;
    TRoutingInfo& m_info;
    C3DFile* const m_map;
    IReader* m_attachedReader = nullptr;
    uint64_t m_traffic = 0;                               // see CRouteCache::ComputeTrafficKey
    std::array<TWayPoint*, 2> m_legEnds{};                // of the leg that is searched
    std::optional<TPocket> m_pocket;                      // around one of them, where there is no way
    TLinkSet m_pocketLinks;                               // of all so far
    z48std::map<TWayPoint*, TWaypointMatchData> m_moved;  // out of them, and where each was matched first
    int32_t m_pocketCount = 0;
    // Its own, since guidance may recalculate while another route on the same map is being searched.
    CAlgorithmsBuffer m_workBuffer;
};
