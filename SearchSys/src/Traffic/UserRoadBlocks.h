// Makes a road block that the user wants on a route: so many metres ahead, or along one of its manoeuvres.
#pragma once

#include <optional>

#include "SearchSys/src/Traffic/Tmc.h"

class CUserRoadBlocks {
public:
    // The engine has a route, and the map is that of the route.
    CUserRoadBlocks(const CTmcStore& store, C3DFile& map, CRoutingEngine& engine)
        : m_store(store), m_map(map), m_engine(engine) {}

    // Each finds what is to be blocked. With Added, Build turns it into messages and road blocks.
    TAffectResults TakeAhead(int32_t metres, const std::optional<ITmcGuidance::TPlace>& place);
    TAffectResults TakeSegment(int32_t segment, const std::optional<ITmcGuidance::TPlace>& place);
    bool IsEmpty() const { return m_stretches.empty(); }
    TAffectResults Build(CTmcStore::TAddition& addition);

private:
    // Of the path, whose links count from the destination.
    struct TStretch {
        int32_t last = 0;
        int32_t first = 0;
        recti box;
    };

    bool IsBlocked(const TLinkRef& link) const;
    bool HasTraffic(const TLinkRef& link) const;
    void AddBlock(TRoadBlock& block, const TLinkRef& link, z48std::vector<TRoadBlock>& blocks);
    TAffectResults BuildStretch(const TStretch& stretch, CTmcStore::TAddition& addition);

    const CTmcStore& m_store;
    C3DFile& m_map;
    CRoutingEngine& m_engine;
    z48std::vector<TStretch> m_stretches;
    TLinkRoutingData m_road;
    z48std::vector<vec2i> m_points;
};
