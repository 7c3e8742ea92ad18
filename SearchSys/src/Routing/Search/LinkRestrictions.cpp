#include "SearchSys/src/Routing/Search/LinkRestrictions.h"

#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Routing/Search/TimeConditions.h"

CLinkRestrictions::CLinkRestrictions(const TRouteChoices& choices, int32_t distance, int64_t& validity)
    : m_choices(choices), m_distance(distance), m_validity(validity) {
    switch (choices.transportMode) {
        case TRouteChoices::FirstVehicle:
            m_vehicleBit = TRestriction::ForFirstVehicle;
            m_accessBit = TLinkAttributes::ForFirstVehicle;
            break;
        case TRouteChoices::SecondVehicle:
            m_vehicleBit = TRestriction::ForSecondVehicle;
            m_accessBit = TLinkAttributes::ForSecondVehicle;
            break;
        case TRouteChoices::Walking:
            m_vehicleBit = TRestriction::ForPedestrians;
            m_accessBit = TLinkAttributes::ForPedestrians;
            break;
    }
}

int32_t CLinkRestrictions::GetSecondsUntil(ESearchSide side, int32_t cost) const {
    if (cost <= 0) return 0;
    constexpr uint32_t kStreetClass = 5;
    const double kmh = m_choices.GetSpeed(m_choices.IsWalking() ? TRoutePreferences::kWalkingClass : kStreetClass);
    double metres = m_choices.routeType == TRouteChoices::Shortest ? cost : cost / (1000 / kmh);
    if (side == FromEnd) {
        constexpr int32_t kNear = 10000;
        const int32_t length = m_distance < kNear ? m_distance * 3 / 2 : kNear * 3 / 2 + (m_distance - kNear) / 2;
        metres = std::max(length - metres, 0.0);
    }
    return z48Round<int32_t>(static_cast<float>(metres / (kmh / kKmhPerMs)));
}

bool CLinkRestrictions::IsTimeConditionActive(const TCdmEntry& entry, ESearchSide side, int32_t cost) const {
    if (entry.timeCount == 0) return false;
    const z48PSystemTime time = GetLocalTimeAfterSeconds(GetSecondsUntil(side, cost));
    return ::IsTimeConditionActive(std::span(entry.times).first(entry.timeCount), time, m_validity);
}

const TCdmEntry* CLinkRestrictions::FindAccessCondition(const TRoadLink& road) const {
    const TCdmEntry* found = nullptr;
    for (const TCdmEntry& entry : road.GetRestrictions()) {
        if (entry.word & TRestriction::IsAccess && AppliesToTraveller(entry) && IsTimeConditionActive(entry)) {
            found = &entry;
        }
    }
    return found;
}

bool CLinkRestrictions::IsLinkClosed(const TRoadLink& road) const {
    constexpr uint32_t kClosedBits = 0x4 | 0x1;
    const TCdmEntry* condition = FindAccessCondition(road);
    return condition ? (condition->first.record & kClosedBits) != 0 : !(road.attributes & m_accessBit);
}

bool CLinkRestrictions::IsThroughTrafficAllowed(const TRoadLink& road) const {
    constexpr uint32_t kResidentsOnly = 2;
    const TCdmEntry* condition = FindAccessCondition(road);
    return condition ? condition->first.record != kResidentsOnly
                     : (road.attributes & TLinkAttributes::ForThroughTraffic) != 0;
}

uint8_t CLinkRestrictions::GetOneWayDirection(const TRoadLink& road) const {
    uint32_t direction = road.attributes;
    for (const TCdmEntry& entry : road.GetRestrictions()) {
        if (!(entry.word & TRestriction::IsOneWay) || !AppliesToTraveller(entry)) continue;
        if (!(entry.word & TRestriction::IsTimed) || IsTimeConditionActive(entry)) direction = entry.first.record;
    }
    return direction & TLinkAttributes::OneWayMask;
}
