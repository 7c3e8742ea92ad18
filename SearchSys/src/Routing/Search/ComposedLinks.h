// Between the links of a map and the composed ones, which stand for whole stretches of its long-distance network.
#pragma once

#include <optional>

#include "SearchSys/src/Routing/Search/RoadNetwork.h"

class CComposedLinks {
public:
    CComposedLinks(const C3DFile& map, CRoadNetwork& network) : m_map(map), m_network(network) {}

    struct TEntrance {
        const TRoadLink& road;
        bool atEnd;
    };
    // The composed link that is entered with that end of one of its parts. None half way along it, and where the map's
    // composed links are not to be had.
    std::optional<TEntrance> FindEntrance(const TRoadLink& part, bool atEnd);

    // Replaces the composed links of a way by their parts. False when the map can't tell them.
    bool Expand(TWay& way);

private:
    TLinkRef GetComposedLink(const TRoadLink& part) const {
        return {part.composed, m_map.MakeRoutingTileId(part.link.tile)};
    }
    bool RunsAgainstOnlyPart(const TRoadLink& composed, const TRoadLink& part);
    bool AppendPart(z48std::vector<TWayStep>& steps, const TLinkRef& part);

    const C3DFile& m_map;
    CRoadNetwork& m_network;
};
