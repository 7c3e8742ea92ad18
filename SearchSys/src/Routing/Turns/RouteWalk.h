// Goes along the links of a route in the order of travel, and reads what the map has of each and of its junction.
#pragma once

#include <array>
#include <optional>

#include "SearchSys/src/Routing/PathLink.h"
#include "SearchSys/src/Routing/Turns/Turn.h"

class C3DFile;
class CRoutingEngine;

// A link of the route, with the waypoints on it. A leg on one road link has two, and all its length in the first.
struct TRouteStep {
    explicit TRouteStep(const CWGS84Utils& distances) : road(distances) {}

    TRoad road;
    TLinkAllData data;
    const TWayPoint* departure = nullptr;
    const TWayPoint* arrival = nullptr;
    bool endsLegOnOneLink = false;
    recti box;                   // of the part that is used
    double waypointBearing = 0;  // in the direction of travel
    bool isEmpty = false;        // the route begins, ends or turns back on its very end
};

class CRouteWalk {
public:
    // The walk sets the direction of those links for which the search cannot tell it.
    CRouteWalk(const CRoutingEngine& engine, CPathLinkArray& links);

    bool IsAtEnd() const { return m_index == 0; }
    // False when the map can't be read.
    [[nodiscard]] bool Advance();

    TRouteStep& GetStep() { return GetSlot(m_index); }
    // There is none before the first one.
    const TRouteStep& GetPrevious() { return GetSlot(m_index + 1); }
    // Where the step is entered; not for one at which a leg begins.
    TJunction GetJunction();
    // The link is the one before it once more, the other way.
    bool TurnsBack(int32_t index) const;
    // The route does not leave the roundabout that the step belongs to.
    bool IsInLastRoundabout() const { return m_index < m_lastRoundaboutLinks; }

private:
    TRouteStep& GetSlot(int32_t index) { return m_steps[static_cast<size_t>(index) % m_steps.size()]; }
    [[nodiscard]] bool Read(const TLinkRef& link, TLinkAllData& data, bool withTexts);
    [[nodiscard]] bool ReadStep(int32_t index);
    [[nodiscard]] bool ReadBranches();
    [[nodiscard]] bool FindLastRoundabout();
    void FindWaypoints(TRouteStep& step, int32_t index);
    const TWayPoint* FindEndOnSameLink(const TRouteStep& step, int32_t index);
    void CutAtWaypoints(TRouteStep& step, int32_t index, const TWayPoint* endOnSameLink);
    void StretchIfShort(TRoad& road);
    // Where it is left.
    bool HasBranches(int32_t index) const { return m_links[index].connectionCount > 1; }

    const CRoutingEngine& m_engine;
    C3DFile& m_map;
    const CWGS84Utils m_distances;
    CPathLinkArray& m_links;
    int32_t m_index;
    int32_t m_lastRoundaboutLinks = 0;
    std::array<TRouteStep, 3> m_steps;      // the one before, this one and the next
    double m_bend = 0;                      // of the step before
    std::optional<double> m_bearingBefore;  // at the end of the one before that
    z48std::vector<TBranch> m_branches;
    uint8_t m_turnFlags = 0;
    TLinkAllData m_branchData;
    CRoadShape m_branchShape;
};
