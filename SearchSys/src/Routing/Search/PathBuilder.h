// Turns the way that a search has found into links of the route.
#pragma once

#include "SearchSys/src/Routing/Search/TurnRestrictions.h"

class CPathBuilder {
public:
    CPathBuilder(const TSearchContext& context, const TLeg& leg, CRoadNetwork& network, CConLinkInfoArray& connections)
        : m_context(context), m_leg(leg), m_network(network), m_connections(connections) {}

    // The way has no composed links. Its links come in front of those of the legs before it.
    bool Build(const TWay& way, CPathLinkArray& links);

private:
    bool Fill(const TWay& way, size_t index, TLinkPathData& link);
    bool AddConnections(const TRoadLink& road, bool atEnd, TLinkPathData& link);
    uint8_t DescribeSideRoad(const TRoadLink& road, bool atEnd, const TRoadLink& other) const;
    void ReportProgress(const TWay& way, size_t index, const TLinkPathData& link);

    const TSearchContext& m_context;
    const TLeg& m_leg;
    CRoadNetwork& m_network;
    CConLinkInfoArray& m_connections;
    int64_t m_length = 0;  // metres that have been built on this side of the joint
};
