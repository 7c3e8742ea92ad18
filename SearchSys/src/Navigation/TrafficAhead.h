// Watches the road blocks: one that is new on the way, or the end of one there or on a way that was left for its sake,
// leads to another route.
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
    // Whether it is the way that the traffic has cast doubt on.
    bool OnRouteTaken();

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

    // A link with a road block.
    struct TObstacle {
        TLinkRef link;
        float speedLeft = 0;  // as a share
    };
    struct TNewObstacle {
        int32_t distance = 0;
        bool isOfUser = false;
    };

    bool IsWatching(ENavigationState state) const;
    bool IsOldWay(const CPathLinkArray& links) const;
    void CompareWithLastWay();
    bool FindRoadBlockAhead(int32_t pathLink);
    bool IsAhead(const TLinkRef& link, int32_t pathLink) const;
    // Answers the first that was not known, or is worse than it was.
    std::optional<TNewObstacle> NoteObstacles(int32_t pathLink);
    int32_t MeasureRoadBlock(int32_t pathLink) const;
    template <class Found>
    int32_t WalkRoadBlocks(int32_t pathLink, Found found) const;

    const TNavPartners& m_partners;
    const CVehicle& m_vehicle;
    bool m_isSearchDue = false;
    bool m_isFirstSearchDue = false;
    int32_t m_radius = kNoRadius;
    bool m_isForUser = false;  // he has blocked the road
    TReasons m_reasons;
    z48std::vector<TObstacle> m_known;    // on the way, in the order of their links
    z48std::vector<TObstacle> m_avoided;  // on ways before it
    z48std::vector<TLinkRef> m_oldWay;    // while another one is calculated
    // The distance to the next waypoint less that to the road block: the latter is told without a new search.
    bool m_isMeasureDue = false;
    int32_t m_behindBlock = 0;
};
