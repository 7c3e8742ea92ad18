// What it costs to travel a link and to turn into it.
//
// The unit is a metre for the shortest route, and otherwise 3.6 ms: the time that a metre takes at 1000 km/h.
#pragma once

#include <optional>

#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Routing/RoadBlocks.h"
#include "SearchSys/src/Routing/Search/SearchContext.h"

class CCostModel {
public:
    static constexpr int32_t kLINK_PRIORITY_MASK = 0x1FFFFFFF;  // no cost is higher

    CCostModel(const TSearchContext& context, const TLeg& leg);

    // Fills in its factor, its cost and whether it is blocked; it must know who may use it.
    void Rate(TRoadLink& road);
    bool IsAvoided(const TRoadLink& road) const;
    // In km/h.
    float GetSpeed(const TRoadLink& road) const;
    static int32_t GetCost(const TRoadLink& road, double metres) {
        return std::min(z48Round<int32_t>(static_cast<float>(metres) * road.factor), kLINK_PRIORITY_MASK);
    }
    // Of the links that were rated last: it turns costs back into metres.
    int32_t GetAverageFactor() const { return m_averageFactor; }

    // Going from one link into the next, in the order of travel.
    struct TTurn {
        const TRoadLink& left;
        const TRoadLink& entered;
        bool entersAtEnd;
    };
    // In seconds.
    int32_t GetTurnPenalty(const TTurn& turn) const;
    // All that it adds to a way besides the cost of the link that the search goes on to.
    int32_t GetTurnCost(const TTurn& turn, const TRoadLink& next) const;

private:
    float GetLinkCostFactor(const TRoadLink& road, const std::optional<TRoadBlock>& block) const;
    float GetTimeFactor(const TRoadLink& road, const std::optional<TRoadBlock>& block) const;
    float GetSpeed(const TRoadLink& road, uint32_t roadClass, const std::optional<TRoadBlock>& block) const;
    float GetSpeedCorrection(const TRoadLink& road, uint32_t roadClass) const;

    std::optional<TRoadBlock> FindBlock(const TLinkRef& link) const;
    int32_t GetCostOfLeavingBlock(const TTurn& turn) const;

    const TRouteChoices& m_choices;
    const TLeg& m_leg;
    TRoutingInfo& m_info;
    const ITmcBlocks* m_traffic = nullptr;  // null: it does not count, or there is none
    int32_t m_averageFactor = 1;

    // The classes of roads mean something a little different to each supplier of maps.
    bool m_isNewSupplierA = false;
    bool m_isSupplierB = false;
    bool m_hasSlowMotorways = false;
};
