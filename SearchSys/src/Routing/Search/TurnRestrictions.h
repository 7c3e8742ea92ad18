// Which turns the map forbids.
#pragma once

#include "SearchSys/src/Routing/Search/RestrictedZone.h"
#include "SearchSys/src/Routing/Search/RoadNetwork.h"

class CTurnRestrictions {
public:
    // No rule looks at more links than these, with the two of the turn.
    static constexpr size_t kLongestTrail = 18;

    // Who wants to know: a side of the search, which has come to the turn at that cost.
    struct TAsker {
        ESearchSide side = FromStart;
        int32_t cost = 0;
        CRestrictedZone zone{};
    };
    // The links in the order in which that side goes over them; the turn is that into the last one.
    using TTrail = std::span<const TRoadLink* const>;

    CTurnRestrictions(CRoadNetwork& network, bool isRelaxed) : m_network(network), m_isRelaxed(isRelaxed) {}

    bool IsMoveForbidden(TTrail trail, const TAsker& asker) const;

private:
    bool IsInForce(const TRoadLink& road, const TCdmEntry& entry, const TAsker& asker) const;
    bool IsRestrictionDisregarded(const TRoadLink& road, const TCdmEntry& entry, const CRestrictedZone& zone) const;

    CRoadNetwork& m_network;
    const bool m_isRelaxed;
};
