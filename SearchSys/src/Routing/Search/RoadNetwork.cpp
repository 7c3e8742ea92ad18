/*
 * Reads links of the map when they are first asked for and keeps them, rated for this traveller,
 * in pools that a hash index points into. Peek, Find and Require share this lookup and differ in
 * what they make of a missing tile: nothing, a note in the result, or the end of the leg. Trim
 * empties pools and index together, so no road may be held across it. Null alone does not tell a
 * failure; HasFailed does.
 */
#include "SearchSys/src/Routing/Search/RoadNetwork.h"

namespace {

// Several times what lies along the edge of a large search; they take about a megabyte.
constexpr size_t kMostKeptRoads = 8000;

}  // namespace

// A run is never split and a chunk never outgrows what was reserved for it, so pointers stay good;
// a run must therefore fit into kChunk. With 1020 of 1024 places taken, a run of 6 opens the next
// chunk and 4 places stay empty.
template <class T, size_t kChunk>
T* CRoadNetwork::CPool<T, kChunk>::Add(std::span<const T> elements) {
    if (elements.empty()) return nullptr;
    if (m_used == 0 || m_chunks[m_used - 1].size() + elements.size() > kChunk) {
        if (m_used == m_chunks.size()) m_chunks.emplace_back();
        m_chunks[m_used].clear();
        m_chunks[m_used++].reserve(kChunk);
    }
    z48std::vector<T>& chunk = m_chunks[m_used - 1];
    for (const T& element : elements) chunk.push_back(element);
    return chunk.data() + chunk.size() - elements.size();
}

CRoadNetwork::CRoadNetwork(const TSearchContext& context, const TLeg& leg)
    : m_context(context),
      m_restrictions(context.choices, leg.distance, context.validity),
      m_costs(context, leg),
      m_reader(context.map),
      m_index(2048) {}

void CRoadNetwork::Trim() {
    if (m_count < kMostKeptRoads) return;
    std::ranges::fill(m_index, nullptr);
    m_count = 0;
    m_roads.Clear();
    m_connections.Clear();
    m_entries.Clear();
}

// Gives the slot that holds the link, or the free one where it belongs. The hash is scaled to the
// size: 0x80000000 starts at slot 1024 of 2048. Probing ends because at least half of the slots
// are free.
const TRoadLink*& CRoadNetwork::FindSlot(const TLinkRef& link) {
    const size_t mask = m_index.size() - 1;
    size_t slot = uint64_t{HashLink(link)} * m_index.size() >> 32;
    while (m_index[slot] && m_index[slot]->link != link) slot = (slot + 1) & mask;
    return m_index[slot];
}

void CRoadNetwork::GrowIndex() {
    z48std::vector<const TRoadLink*> old(m_index.size() * 4);
    m_index.swap(old);
    for (const TRoadLink* road : old) {
        if (road) FindSlot(road->link) = road;
    }
}

// Null only when the record can't be read. A missing tile still gives a road, with isThere false,
// and this is kept so that the map is not asked again.
const TRoadLink* CRoadNetwork::Read(const TLinkRef& link) {
    if (!m_reader.ReadLinkRouteData(m_record, link)) return nullptr;
    const TRoadLink unknown{.link = link};
    TRoadLink& road = *m_roads.Add({&unknown, 1});
    if (!m_record.available) return &road;

    road.isThere = true;
    road.isComposed = m_record.composedRecord != UINT32_MAX;
    road.composed = road.isComposed ? m_record.link.record : m_record.partOf;
    road.length = m_record.length;
    road.attributes = m_record.attributes;
    road.layer = m_record.layer;
    road.drawnClass = m_record.roadClass;
    road.connectionCounts[0] = m_record.connectionsAtStart;
    road.connectionCounts[1] = m_record.connectionsAtEnd;
    road.connections = m_connections.Add(
        std::span(m_record.connections).first(m_record.connectionsAtStart + m_record.connectionsAtEnd));
    road.restrictionCount = m_record.manoeuvreCount;
    road.restrictions = m_entries.Add(std::span(m_record.manoeuvres).first(m_record.manoeuvreCount));
    // HasAllParts uses the link and composed fields of this road, so they have to be filled in
    // before.
    road.isUsable = !m_record.continues && (!m_record.mayLackParts || HasAllParts(road));

    road.isClosed = m_restrictions.IsLinkClosed(road);
    if (!m_context.choices.IsWalking()) {
        road.oneWay = m_restrictions.GetOneWayDirection(road);
        road.isForResidents = !m_restrictions.IsThroughTrafficAllowed(road);
    }
    m_costs.Rate(road);
    return &road;
}

const TRoadLink* CRoadNetwork::Get(const TLinkRef& link, EPurpose purpose) {
    const TRoadLink*& slot = FindSlot(link);
    if (slot) return slot;
    // The slot is filled before GrowIndex replaces the table that it refers into. After a failed
    // read it stays null, and the next call reads the link anew.
    const TRoadLink* road = slot = Read(link);
    if (!road) {
        FailToRead(link, purpose);
    } else if (++m_count * 2 > m_index.size()) {
        GrowIndex();
    }
    return road;
}

const TRoadLink* CRoadNetwork::Peek(const TLinkRef& link, EPurpose purpose) {
    const TRoadLink* road = Get(link, purpose);
    return road && road->isThere ? road : nullptr;
}

const TRoadLink* CRoadNetwork::Find(const TLinkRef& link, EPurpose purpose) {
    const TRoadLink* road = Get(link, purpose);
    if (!road || road->isThere) return road;
    m_context.result.isTileMissing = true;
    if (m_context.choices.reportsMissingTiles) FailForTile(link, purpose);
    return nullptr;
}

const TRoadLink* CRoadNetwork::Require(const TLinkRef& link, EPurpose purpose) {
    const TRoadLink* road = Get(link, purpose);
    if (!road || road->isThere) return road;
    m_context.result.isTileMissing = true;
    FailForTile(link, purpose);
    return nullptr;
}

// Reading another link may refill m_parts through HasAllParts, so the span must not be held across
// a lookup.
std::span<const TLinkRef> CRoadNetwork::GetParts(const TRoadLink& composed) {
    if (!m_context.map.ReadUFComposedData({composed.composed, composed.link.tile}, m_parts) || m_parts.empty()) {
        FailToRead(composed.link, EPurpose::Composed);
    }
    return m_parts;
}

bool CRoadNetwork::HasAllParts(const TRoadLink& composed) {
    return std::ranges::all_of(GetParts(composed),
                               [&](const TLinkRef& part) { return m_context.map.IsTileAvailable(part.tile); });
}

// Only the first failure is logged, be it a bad record or a missing tile.
void CRoadNetwork::FailToRead(const TLinkRef& link, EPurpose purpose) {
    if (std::exchange(m_hasFailed, true)) return;
    Z48_LOG(Error, "Error position %i.ReadLinkRouteData() failed reading record(%i) from tile (%i)",
            static_cast<int32_t>(purpose), link.record, link.tile.GetWord());
}

void CRoadNetwork::FailForTile(const TLinkRef& link, EPurpose purpose) {
    if (std::exchange(m_hasFailed, true)) return;
    Z48_LOG(Error, "Error position %i.Tile missing (%i) to complete route calculation", static_cast<int32_t>(purpose),
            link.tile.GetWord());
}
