// Watches the road blocks on the way: a new one ahead, or the end of one that is avoided, leads to another route.
#pragma once

#include "SearchSys/src/Navigation/RoutePosition.h"
#include "SearchSys/src/Navigation/Vehicle.h"

class CTrafficAhead {
public:
    CTrafficAhead(const TNavPartners& partners, const CVehicle& vehicle) : m_partners(partners), m_vehicle(vehicle) {}

    void Restart(ERestart extent);

    struct TNews {
        bool isRouteDue = false;
        bool hasSearched = false;             // what was told of a road block holds no longer
        std::optional<uint32_t> blockMetres;  // how far the next one is
    };
    // For each fix on the route.
    TNews CheckTrafficOnRoute(const TRoutePosition& place, ENavigationState state);
    // The road blocks are others, or will be.
    void RequestSearch() { m_isSearchDue = true; }
    // The way begins anew. Until the road blocks on it are known, no route is calculated around them.
    void RequestFirstSearch() { m_isSearchDue = m_isFirstSearchDue = true; }
    bool IsFirstSearchDue() const { return m_isFirstSearchDue; }
    void OnRouteTaken();

    // Another route is due, and has not been asked for yet.
    bool HasRadius() const { return m_radius != kNoRadius; }
    // How far its calculation has to look. The way that it replaces is remembered when it is the traffic that asks.
    int32_t TakeRadius(bool isAsking);

    // Why the route is another one, as long as the driver has not been told.
    struct TReasons {
        bool isRerouted = false;  // a message has come or gone
        bool isAvoided = false;   // a road block of his own
    };
    const TReasons& GetReasons() const { return m_reasons; }
    void OnReasonsTold() { m_reasons = {}; }

private:
    static constexpr int32_t kNoRadius = INT32_MAX;
    static constexpr int32_t kNoBlock = -1;

    bool IsWatching(ENavigationState state) const;
    bool IsOldWay(const CPathLinkArray& links) const;
    bool FindRoadBlockAhead(int32_t pathLink);
    int32_t MeasureRoadBlock(int32_t pathLink) const;
    template <class Found>
    int32_t WalkRoadBlocks(int32_t pathLink, Found found) const;

    const TNavPartners& m_partners;
    const CVehicle& m_vehicle;
    bool m_isSearchDue = false;
    bool m_isFirstSearchDue = false;
    int32_t m_radius = kNoRadius;
    int32_t m_blockId = kNoBlock;  // of the road block that is remembered
    TReasons m_reasons;
    z48std::vector<TLinkRef> m_oldWay;  // while another one is calculated
    // The distance to the next waypoint less that to the road block: the latter is told without a new search.
    bool m_isMeasureDue = false;
    int32_t m_behindBlock = 0;
};
