// Who may use a link, which way and when.
#pragma once

#include "SearchSys/src/Routing/Search/SearchContext.h"

class CLinkRestrictions {
public:
    // The distance is that of the leg. The validity is lowered by every time condition that is looked at.
    CLinkRestrictions(const TRouteChoices& choices, int32_t distance, int64_t& validity);

    // These are answered for the present moment.
    bool IsLinkClosed(const TRoadLink& road) const;
    bool IsThroughTrafficAllowed(const TRoadLink& road) const;
    uint8_t GetOneWayDirection(const TRoadLink& road) const;

    bool AppliesToTraveller(const TCdmEntry& entry) const { return entry.word & m_vehicleBit; }
    // When the traveller is likely to pass a link that a side of the search has reached at that cost; now for none.
    bool IsTimeConditionActive(const TCdmEntry& entry, ESearchSide side = FromStart, int32_t cost = 0) const;

private:
    int32_t GetSecondsUntil(ESearchSide side, int32_t cost) const;
    // The last one that holds; null without any.
    const TCdmEntry* FindAccessCondition(const TRoadLink& road) const;

    const TRouteChoices& m_choices;
    const int32_t m_distance;
    int64_t& m_validity;
    uint16_t m_vehicleBit = 0;  // of restrictions
    uint16_t m_accessBit = 0;   // of links
};
