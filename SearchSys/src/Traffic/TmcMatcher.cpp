/*
 * Ties traffic messages to roads of the loaded map and turns the roads found into road blocks.
 * ProcessMessage translates the country, looks up the location codes in the map's sorted table,
 * swaps in slip roads where the category asks for them, and last sets box and position.
 * BuildTmcBlocks is a separate step that works from the links found. The lookups read into members
 * that the next read overwrites, so a record holds only until then and calls must not overlap.
 */
#include "SearchSys/src/Traffic/TmcMatcher.h"

#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Log.h"
#include "SearchSys/src/Routing/Search/LinkRestrictions.h"
#include "SearchSys/src/Traffic/NearestFoot.h"

namespace {

// Categories of events that concern one end of a road only.
constexpr uint8_t kAtEntrance = 7;
constexpr uint8_t kAtExit = 8;
constexpr uint8_t kNoBlock = 21;  // it hinders nobody

struct TCountryCode {
    uint8_t provider;
    uint8_t map;
};
// The search is linear and needs no order. 209 stands for itself, but its entry spares it the
// warning.
constexpr TCountryCode kCountryCodes[] = {
    {1, 82},   {5, 226},  {7, 14},   {8, 21},    {9, 207},  {12, 57},   {15, 56},   {16, 106},
    {17, 152}, {24, 198}, {32, 73},  {33, 206},  {40, 72},  {41, 53},   {42, 98},   {43, 127},
    {44, 194}, {45, 125}, {49, 162}, {100, 227}, {101, 38}, {102, 174}, {209, 209}, {210, 44},
};

// An unknown code goes through unchanged, and SelectCountry then decides whether the map has it.
uint8_t GetMapCountry(uint8_t country) {
    const auto* const at = std::ranges::find(kCountryCodes, country, &TCountryCode::provider);
    if (at != std::end(kCountryCodes)) return at->map;
    Z48_LOG(Warning, "ProcessMessage: unknown country code : %i", country);
    return country;
}

uint8_t GetEffectiveLinkDirection(const TLinkRoutingData& data) {
    static const TRouteChoices choices;
    int64_t validity = 0;
    TRoadLink road;
    road.attributes = data.attributes;
    road.restrictions = data.manoeuvres.data();
    // Without the flag the count is 0, whatever the record says of manoeuvres.
    road.restrictionCount = data.attributes & TLinkAttributes::HasRestrictions ? data.manoeuvreCount : 0;
    return CLinkRestrictions(choices, 0, validity).GetOneWayDirection(road);
}

// One array holds both ends, those at the start first: with 2 at the start and 3 at the end, the
// end has entries 2 to 4.
std::span<const TConnection> GetConnections(const TLinkRoutingData& road, bool atEnd) {
    const std::span<const TConnection> all = road.connections;
    return atEnd ? all.subspan(road.connectionsAtStart, road.connectionsAtEnd) : all.first(road.connectionsAtStart);
}

}  // namespace

// True means that the message is settled, be it matched or unmatched. False comes from
// PlaceMessage alone, when geometry is lacking; the links added stay in the list then.
bool CTmcMatcher::ProcessMessage(TTrafficMessageEx& message, z48std::vector<TTmcLink>& links) {
    message.position = {TTrafficMessageEx::kNone, TTrafficMessageEx::kNone};
    if (message.road.IsEmpty() && message.segment.IsEmpty()) {
        message.SetUnmatched();
        return true;
    }
    // From here on the message carries the code of the map, which the lookup keys and the block
    // ids use. It has to come in with that of the provider: 210 becomes 44, which is itself a
    // provider's code and would become 194.
    message.country = GetMapCountry(message.country);
    if (!m_map.SelectCountry(message.country)) {
        Z48_LOG(Error, "CTmc::ProcessMessage(): No CMap contains the country with code %d!", message.country);
        message.SetUnmatched();
        return true;
    }
    // The list may already hold links of other messages, which must be neither dropped nor placed
    // with this one.
    const size_t before = links.size();
    if (!FindLinks(message, links)) {
        Z48_LOG(Error, "ProcessMessage(): Tmc message with inx %i has no match in database!", message.index);
        // Locations between the ends may have added links although no starting location matched.
        links.resize(before);
        message.SetUnmatched();
        return true;
    }
    return PlaceMessage(message, std::span(links).subspan(before));
}

// In both directions, or in that of the message: from its primary location to the last one, which is where the way back
// begins.
bool CTmcMatcher::FindLinks(const TTrafficMessageEx& message, z48std::vector<TTmcLink>& links) {
    // The first direction serves the starting location and those between, the second a lone
    // location and again those between.
    struct TPass {
        EDirection first;
        EDirection second;
    };
    constexpr TPass kPasses[] = {{EDirection::Plus, EDirection::Positive}, {EDirection::Minus, EDirection::Negative}};
    const std::span<const TPass> passes = message.direction == 0    ? std::span(kPasses)
                                          : message.direction == -1 ? std::span(kPasses).last(1)
                                                                    : std::span(kPasses).first(1);
    // A copy, since each pass swaps the ends.
    z48std::vector<uint32_t> codes = message.locations;
    bool isMatched = false;
    for (const TPass& pass : passes) {
        const auto find = [&](EDirection direction, uint32_t code) {
            // Table and code make one number: table 9 and code 1234 give 901234. Codes below
            // 100000 keep the tables apart.
            constexpr uint64_t kCodesOfTable = 100000;
            return FillLinkTMCRecords({message.country, direction, message.table * kCodesOfTable + code}, message,
                                      links);
        };
        if (codes.empty()) break;
        // Only the starting location decides about a match. For A, B, C in both directions, the
        // first pass looks up A and B, the second C and B.
        if (find(codes.size() == 1 ? pass.second : pass.first, codes.front())) isMatched = true;
        for (size_t i = 1; i + 1 < codes.size(); ++i) {
            find(pass.first, codes[i]);
            find(pass.second, codes[i]);
        }
        std::swap(codes.front(), codes.back());
    }
    return isMatched;
}

// Leaves the whole record in m_record, from which FillLinkTMCRecords takes the links once the key
// fits.
bool CTmcMatcher::ReadKey(uint32_t index, TKey& key) {
    if (!m_map.ReadTmcRecord(index, m_record)) {
        Z48_LOG(Error, "FillLinkTMCRecords: Failed reading TMC record with index %i", index);
        return false;
    }
    key = {m_record.country, static_cast<EDirection>(m_record.direction), m_record.location};
    return true;
}

// True when it has added links.
bool CTmcMatcher::FillLinkTMCRecords(const TKey& key, const TTrafficMessageEx& message,
                                     z48std::vector<TTmcLink>& links) {
    // Finds the first record that is not below the key, so the table must be sorted as TKey
    // compares. Among 3, 5, 5, 8 a search for 5 probes indices 2, 1 and 0 and ends at 1, the first
    // of the equal ones.
    const uint32_t count = m_map.GetTmcRecordCount();
    uint32_t first = 0;
    TKey found;
    for (uint32_t end = count; first < end;) {
        const uint32_t middle = first + (end - first) / 2;
        if (!ReadKey(middle, found)) return false;
        if (found < key) {
            first = middle + 1;
        } else {
            end = middle;
        }
    }
    const size_t before = links.size();
    for (uint32_t i = first; i < count; ++i) {
        if (!ReadKey(i, found)) {
            // Takes back the links of this code only; those of codes looked up earlier stay.
            links.resize(before);
            return false;
        }
        if (found != key) break;
        TTmcLink link = {m_record.link, m_record.secondRecord, message.index, 0, true};
        if (CheckTMCLink(link, message)) links.push_back(link);
    }
    return links.size() > before;
}

bool CTmcMatcher::ReadRoad(const TLinkRef& link, TLinkRoutingData& road) const {
    return Z48_LOG_UNLESS(m_map.ReadLinkRouteData(road, link),
                          "ReadLinkRouteData() failed reading record (%i) from tile (%i)", link.record,
                          link.tile.GetWord());
}

// A message about an entrance or an exit does not mean the road itself but the slip road at its end, which takes the
// place of the link.
bool CTmcMatcher::CheckTMCLink(TTmcLink& link, const TTrafficMessageEx& message) {
    if (message.category != kAtEntrance && message.category != kAtExit) return true;
    if (!Z48_ASSERT(link.link.IsValid()) || !ReadRoad(link.link, m_road) || !m_road.available) return false;
    const uint8_t direction = GetEffectiveLinkDirection(m_road);
    // With traffic both ways neither end is the entrance or the exit, so the link is dropped.
    if (direction == TRoadLink::BothWays) return false;
    const bool isEntrance = message.category == kAtEntrance;
    // An entrance is sought where traffic comes into the link, an exit where it leaves. For a link
    // open only along its direction that is the start and the end respectively.
    for (const TConnection& connection : GetConnections(m_road, isEntrance != (direction == TRoadLink::OnlyAlong))) {
        // A neighbour that cannot be read is passed over, and the others still have their chance.
        if (!m_map.GetLinkDrawAttribute(connection.link, m_drawn)) {
            Z48_LOG(Error, "CTmc::CheckTMCLink(): GetLinkDrawData(%i) failed! ", connection.link.record);
            continue;
        }
        if (!(m_drawn.traits & TRoadTraits::Ramp) || !ReadRoad(connection.link, m_neighbour) || !m_neighbour.available)
            continue;
        const uint8_t itsDirection = GetEffectiveLinkDirection(m_neighbour);
        if (itsDirection != TRoadLink::OnlyAlong && itsDirection != TRoadLink::OnlyAgainst) continue;
        const bool atEnd = isEntrance == (itsDirection == TRoadLink::OnlyAgainst);
        if (std::ranges::count(GetConnections(m_neighbour, atEnd), link.link, &TConnection::link) == 0) continue;
        link.link = connection.link;
        return true;
    }
    return false;
}

// At the point of its links that is nearest to the middle of all.
bool CTmcMatcher::PlaceMessage(TTrafficMessageEx& message, std::span<TTmcLink> links) {
    // Inverted, so that the first point sets all four sides. A match guarantees at least one link
    // here.
    recti box(INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN);
    const auto readPoints = [&](const TTmcLink& link, uint8_t* roadClass) {
        return Z48_LOG_UNLESS(m_map.GetLinkDrawPoints(link.link, m_points, roadClass) == IReader::Success,
                              "OnTrafficMessage(): GetLinkDrawPoints failed!");
    };
    for (TTmcLink& link : links) {
        if (!readPoints(link, &link.roadClass)) return false;
        for (const vec2i& point : m_points) {
            box = {std::min(box.minX, point.x), std::min(box.minY, point.y), std::max(box.maxX, point.x),
                   std::max(box.maxY, point.y)};
        }
    }
    // The middle of the box can lie off the road, and it is known only after all links are read,
    // hence the second round. A line through (0,0), (20,0) and (20,10) has its middle at (10,5),
    // and the message goes to (10,0).
    CNearestFoot nearest(box.GetCenter());
    for (const TTmcLink& link : links) {
        if (!readPoints(link, nullptr)) return false;
        nearest.AddLine(m_points);
    }
    if (!Z48_ASSERT_AS(nearest.IsOnLine(), "Invalid tmc centroid!")) return false;
    // Up to here everything is in the map's own units. The message is marked processed only once
    // box and position are both set.
    message.box = m_map.ToAbsolute(box);
    message.position = m_map.ToAbsolute(nearest.Get());
    message.isProcessed = true;
    return true;
}

void CTmcMatcher::BuildTmcBlocks(const TTrafficMessageEx& message, std::span<const TTmcLink> links,
                                 z48std::vector<TRoadBlock>& blocks) const {
    for (const TTmcLink& link : links) BuildTmcBlockItem(link, message, blocks);
}

void CTmcMatcher::BuildTmcBlockItem(const TTmcLink& link, const TTrafficMessageEx& message,
                                    z48std::vector<TRoadBlock>& blocks) const {
    if (message.category == kNoBlock) return;
    const uint32_t directionBits = message.direction == -1 ? 1 : message.direction == 1 ? 2 : 0;
    // Two locations, country 162, speed effect 50 and direction 1 give 32 | 8704 | 8, which is
    // 8744, and with the direction bits 8746.
    const uint32_t code =
        ((message.locations.size() & 0xF) << 4 | (message.country & 0x3Fu) << 8 | (message.speedEffect / 25u) << 2) ^
        directionBits;
    // Thirty bits keep the id from being negative as a signed number. Location 1234 with code 8746
    // gives 573179090.
    constexpr uint32_t kIdBits = 0x3FFFFFFF;
    const uint32_t location = message.locations.empty() ? 0 : message.locations.front();
    TRoadBlock block = {.link = link.link,
                        .reduceFactor = static_cast<float>(message.speedEffect) / 100,
                        .uniqueId = static_cast<int32_t>((location | code << 16) & kIdBits),
                        .message = message.index,
                        .vehicles = message.vehicles,
                        .tmcClass = message.category};
    // The smaller factor slows more and wins: 0.25 replaces 0.5, while an equal one leaves the
    // earlier block.
    if (const auto at = std::ranges::find(blocks, block.link, &TRoadBlock::link); at != blocks.end()) {
        if (block.reduceFactor < at->reduceFactor) *at = block;
        return;
    }
    blocks.push_back(block);
    if (link.secondRecord == TLinkRef::kNone) return;
    // The second block differs in its link alone and shares the id of the first.
    block.link = {link.secondRecord, m_map.MakeRoutingTileId(link.link.tile)};
    blocks.push_back(block);
}
