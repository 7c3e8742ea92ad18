#include "SearchSys/src/Routing/Search/TurnRestrictions.h"

namespace {

constexpr uint16_t kDirectionBits = TRestriction::OnTheWayThere | TRestriction::OnTheWayBack;
constexpr size_t kLongestDetour = 6;  // links

// Counted from the last link, which is 0; null beyond the first.
const TRoadLink* LookBack(CTurnRestrictions::TTrail trail, size_t steps) {
    return steps < trail.size() ? trail[trail.size() - 1 - steps] : nullptr;
}

bool IsAmongEarlier(CTurnRestrictions::TTrail trail, const TLinkRef& link, size_t count) {
    constexpr size_t kFirst = 3;  // the two links of the turn and the one before them do not count
    for (size_t steps = kFirst; steps < kFirst + count && steps < trail.size(); ++steps) {
        if (LookBack(trail, steps)->link == link) return true;
    }
    return false;
}

// Such links make up a large junction.
bool IsShortOneWay(const TRoadLink& road) {
    constexpr uint32_t kLongest = 49;
    return road.length <= kLongest && road.oneWay != TRoadLink::BothWays;
}

// Whether the last link is reached from that one by a few steps within a junction.
bool ComesRoundFrom(CTurnRestrictions::TTrail trail, const TLinkRef& link) {
    for (size_t steps = 1; steps <= kLongestDetour; ++steps) {
        const TRoadLink* before = LookBack(trail, steps + 1);
        if (!before || !IsShortOneWay(*LookBack(trail, steps))) return false;
        if (before->link == link) return true;
    }
    return false;
}

}  // namespace

bool CTurnRestrictions::IsMoveForbidden(TTrail trail, const TAsker& asker) const {
    const TRoadLink &next = *LookBack(trail, 0), &road = *LookBack(trail, 1);
    const uint16_t reverseBit = asker.side == FromStart ? TRestriction::OnTheWayBack : TRestriction::OnTheWayThere;
    for (const TCdmEntry& entry : road.GetRestrictions()) {
        if ((entry.word & kDirectionBits) == reverseBit || entry.first != next.link) continue;
        if (entry.word & TRestriction::HasSecondLink &&
            !IsAmongEarlier(trail, entry.second, entry.word >> TRestriction::kFirstReachBit)) {
            continue;
        }
        if (IsInForce(road, entry, asker)) return true;
    }
    // A forbidden turn is not to be had by a little loop either.
    for (const TCdmEntry& entry : next.GetRestrictions()) {
        if (entry.word & reverseBit && ComesRoundFrom(trail, entry.first) && IsInForce(next, entry, asker)) return true;
    }
    // Nor does one turn round within a junction that has rules.
    return road.restrictionCount > 0 && IsShortOneWay(road) && IsAmongEarlier(trail, next.link, kLongestDetour);
}

bool CTurnRestrictions::IsInForce(const TRoadLink& road, const TCdmEntry& entry, const TAsker& asker) const {
    const CLinkRestrictions& restrictions = m_network.GetRestrictions();
    if (entry.word & (TRestriction::IsRemark | TRestriction::IsAccess | TRestriction::IsOneWay)) return false;
    if (!restrictions.AppliesToTraveller(entry) || IsRestrictionDisregarded(road, entry, asker.zone)) return false;
    return !(entry.word & TRestriction::IsTimed) || restrictions.IsTimeConditionActive(entry, asker.side, asker.cost);
}

// What is forbidden both ways at a restricted link is a gate, which opens for those who have business behind it.
bool CTurnRestrictions::IsRestrictionDisregarded(const TRoadLink& road, const TCdmEntry& entry,
                                                 const CRestrictedZone& zone) const {
    if (m_isRelaxed && entry.word & TRestriction::IsSimple) return true;
    if (!zone.IsInside()) return false;
    const bool isGate = std::ranges::any_of(road.GetRestrictions(), [&](const TCdmEntry& other) {
        return other.first == entry.first && (other.word ^ entry.word) & kDirectionBits;
    });
    const TRoadLink* behind = isGate ? m_network.Peek(entry.first, CRoadNetwork::EPurpose::Restriction) : nullptr;
    if (!behind) return false;
    return (zone.IsAmongClosed() && (road.isClosed || behind->isClosed)) ||
           (zone.IsAmongResidents() && (road.isForResidents || behind->isForResidents));
}
