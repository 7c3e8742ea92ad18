// Watches the road blocks on the way: a new one ahead, or the end of one that is avoided, leads to another route.
#pragma once

#include "SearchSys/src/Navigation/NavContext.h"

class CTrafficAhead {
public:
    explicit CTrafficAhead(TNavContext& context) : m_context(context) {}

    void Reset();

    // For each fix. The link is that of the path under the vehicle.
    void CheckTrafficOnRoute(int32_t pathLink);
    // The road blocks are others, or will be.
    void RequestSearch() { m_isSearchDue = true; }
    // The way begins anew. Until the road blocks on it are known, no route is calculated around them.
    void RequestFirstSearch() { m_isSearchDue = m_isFirstSearchDue = true; }
    bool IsFirstSearchDue() const { return m_isFirstSearchDue; }
    void OnRouteTaken();
    void ResetTrafficAnnouncement() { m_context.info.distanceToRoadBlock.Clear(); }

    bool HasRadius() const { return m_radius != kNoRadius; }
    // How far the recalculation has to look that the traffic asks for.
    int32_t TakeRadius();

    // The route has changed on account of the traffic, and the driver is to be told: because of a message that has come
    // or gone, or to avoid a road block of his own.
    bool TakeRerouted() { return std::exchange(m_isRerouted, false); }
    bool TakeAvoided() { return std::exchange(m_isAvoided, false); }

private:
    static constexpr int32_t kNoRadius = INT32_MAX;
    static constexpr int32_t kNoBlock = -1;

    bool IsWatching() const;
    bool IsOldWay(const CPathLinkArray& links) const;
    bool FindRoadBlockAhead(int32_t pathLink);
    int32_t MeasureRoadBlock(int32_t pathLink) const;
    template <class Found>
    int32_t WalkRoadBlocks(int32_t pathLink, Found found) const;
    void TellDistance(int32_t pathLink);

    TNavContext& m_context;
    bool m_isSearchDue = false;
    bool m_isFirstSearchDue = false;
    int32_t m_radius = kNoRadius;
    int32_t m_blockId = kNoBlock;  // of the road block that is remembered
    bool m_isRerouted = false;
    bool m_isAvoided = false;
    z48std::vector<TLinkRef> m_oldWay;  // while another one is calculated
    // The distance to the next waypoint less that to the road block: the latter is told without a new search.
    bool m_isMeasureDue = false;
    int32_t m_behindBlock = 0;
};
