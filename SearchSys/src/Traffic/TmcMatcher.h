// Finds the roads that a message speaks of. Messages name places by numbers, and the map has a table of them.
#pragma once

#include "SearchSys/src/Common/3DFile.h"
#include "SearchSys/src/Routing/RoadBlocks.h"
#include "SearchSys/src/Traffic/TrafficMessage.h"

class CTmcMatcher {
public:
    explicit CTmcMatcher(C3DFile& map) : m_map(map) {}

    // Adds the links and sets what the message tells of them. One for which there are none becomes unmatched. False
    // when the map can't be read.
    bool ProcessMessage(TTrafficMessageEx& message, z48std::vector<TTmcLink>& links);

    // Adds what the message means for routes on these links.
    void BuildTmcBlocks(const TTrafficMessageEx& message, std::span<const TTmcLink> links,
                        z48std::vector<TRoadBlock>& blocks) const;

private:
    // As the table writes it, and in its order.
    enum class EDirection : uint8_t { Plus = 0, Minus = 1, Negative = 2, Positive = 3 };
    struct TKey {
        uint8_t country = 0;
        EDirection direction = EDirection::Plus;
        uint64_t location = 0;
        auto operator<=>(const TKey&) const = default;
    };

    bool FindLinks(const TTrafficMessageEx& message, z48std::vector<TTmcLink>& links);
    bool FillLinkTMCRecords(const TKey& key, const TTrafficMessageEx& message, z48std::vector<TTmcLink>& links);
    bool ReadKey(uint32_t index, TKey& key);
    bool CheckTMCLink(TTmcLink& link, const TTrafficMessageEx& message);
    bool ReadRoad(const TLinkRef& link, TLinkRoutingData& road) const;
    // Of several on one road the slowest counts.
    void BuildTmcBlockItem(const TTmcLink& link, const TTrafficMessageEx& message,
                           z48std::vector<TRoadBlock>& blocks) const;
    bool PlaceMessage(TTrafficMessageEx& message, std::span<TTmcLink> links);

    C3DFile& m_map;
    TLinkTmcRecord m_record;
    TLinkRoutingData m_road;
    TLinkRoutingData m_neighbour;
    TLinkAllData m_drawn;
    z48std::vector<vec2i> m_points;
};
