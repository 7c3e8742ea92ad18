// The links of the map as one traveller finds them on one leg.
//
// A search comes by each link several times within a short while, so those that were read last are kept. A road stays
// where it is until the next Trim.
#pragma once

#include "SearchSys/src/Common/3DFileRouteReader.h"
#include "SearchSys/src/Routing/Search/CostModel.h"
#include "SearchSys/src/Routing/Search/LinkRestrictions.h"

class CRoadNetwork {
public:
    // What a link was wanted for; the log tells the number.
    enum class EPurpose : int32_t { Start = 2, End, Neighbour, Settled, Restriction, Composed, Path, SideRoad };

    CRoadNetwork(const TSearchContext& context, const TLeg& leg);

    // Null for a link that is not there or can't be read. What can't be read is a failure.
    // One without which there is no route.
    const TRoadLink* Require(const TLinkRef& link, EPurpose purpose);
    // One that can be gone round, unless missing tiles are to be reported.
    const TRoadLink* Find(const TLinkRef& link, EPurpose purpose);
    // One that nobody minds when it is missing.
    const TRoadLink* Peek(const TLinkRef& link, EPurpose purpose);
    // Of a composed link, from its start to its end; none after a failure. Good until the next call.
    std::span<const TLinkRef> GetParts(const TRoadLink& composed);
    // Ends the leg. The log has been told.
    bool HasFailed() const { return m_hasFailed; }

    // Forgets all roads when they have become too many.
    void Trim();

    const CLinkRestrictions& GetRestrictions() const { return m_restrictions; }
    const CCostModel& GetCosts() const { return m_costs; }

private:
    // Hands out runs of elements, which never move.
    template <class T, size_t kChunk>
    class CPool {
    public:
        T* Add(std::span<const T> elements);
        void Clear() { m_used = 0; }

    private:
        z48std::vector<z48std::vector<T>> m_chunks;
        size_t m_used = 0;
    };

    const TRoadLink* Get(const TLinkRef& link, EPurpose purpose);
    const TRoadLink*& FindSlot(const TLinkRef& link);
    void GrowIndex();
    const TRoadLink* Read(const TLinkRef& link);
    bool HasAllParts(const TRoadLink& composed);
    void FailToRead(const TLinkRef& link, EPurpose purpose);
    void FailForTile(const TLinkRef& link, EPurpose purpose);

    const TSearchContext& m_context;
    const CLinkRestrictions m_restrictions;
    CCostModel m_costs;
    C3DFile::CRouteReader m_reader;
    TLinkRoutingData m_record;
    z48std::vector<TLinkRef> m_parts;
    bool m_hasFailed = false;

    z48std::vector<const TRoadLink*> m_index;  // open addressing; a power of two, at most half full
    size_t m_count = 0;
    CPool<TRoadLink, 256> m_roads;
    CPool<TConnection, 1024> m_connections;
    CPool<TCdmEntry, 64> m_entries;
};
