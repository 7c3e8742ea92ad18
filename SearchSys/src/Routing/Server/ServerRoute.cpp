/*
 * Reads a route from the map server's answer into the engine and writes the engine's route in the
 * same form. Load goes through chunks of manoeuvres and links, which PartialLoad turns into
 * records, and then a tail of settings and totals. A whole route goes straight into the engine's
 * lists, while a reroute waits in the answer kept there. MergeServerReroute must follow in both
 * cases: it joins the reroute to the old route, or makes the links of a whole route absolute.
 */
#include "SearchSys/src/Routing/Server/ServerRoute.h"

#include <array>

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "Platform/IO/StreamBase.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Routing/RoadBlocks.h"

namespace {

// Stands for a missing old link in the settings, in place of TLinkRef::kNone.
constexpr int32_t kNone = INT32_MAX;
// Flags of a chunk. WriteChunks sets none but this one; the other two matter when reading.
constexpr uint8_t kCompressed = 0x01;
constexpr uint8_t kReroute = 0x02;
constexpr uint8_t kJoinsOnLink = 0x04;

// HasUserBlocks and HasOldTotals announce a further block after the fixed fields. SetSettings
// passes over them.
enum ESettings : uint16_t {
    EndRestricted = 0x0001,
    StartRestricted = 0x0002,
    StartMarked = 0x0004,
    DroppedDirections = 0x0008,
    GpsMode = 0x0010,
    NeedsCandidate = 0x0020,
    // 0x0040 is a request to cancel, which concerns nobody else.
    AppliedTraffic = 0x0080,
    UsesTraffic = 0x0100,
    MetMarkedLinks = 0x0200,
    HasUserBlocks = 0x0400,
    HasOldTotals = 0x0800,
};

// The latitude travels in millionths: 0.5 is sent as 500000.
constexpr double kLatitudeScale = 1000000;

uint16_t GetSettings(const TRoutingInfo& info) {
    const auto flag = [](bool isSet, ESettings setting) { return isSet ? setting : 0; };
    return static_cast<uint16_t>(flag(info.isEndRestricted, EndRestricted) |
                                 flag(info.isStartRestricted, StartRestricted) | flag(info.isStartMarked, StartMarked) |
                                 flag(info.hasDroppedDirections, DroppedDirections) | flag(info.bGPSMode, GpsMode) |
                                 flag(info.needsCandidate, NeedsCandidate) |
                                 flag(info.hasAppliedTraffic, AppliedTraffic) | flag(info.usesTraffic, UsesTraffic) |
                                 flag(info.hasMetMarkedLinks, MetMarkedLinks));
}

// Must cover the same switches as GetSettings. One whose bit is missing is turned off.
void SetSettings(TRoutingInfo& info, uint16_t flags) {
    info.isEndRestricted = flags & EndRestricted;
    info.isStartRestricted = flags & StartRestricted;
    info.isStartMarked = flags & StartMarked;
    info.hasDroppedDirections = flags & DroppedDirections;
    info.bGPSMode = flags & GpsMode;
    info.needsCandidate = flags & NeedsCandidate;
    info.hasAppliedTraffic = flags & AppliedTraffic;
    info.usesTraffic = flags & UsesTraffic;
    info.hasMetMarkedLinks = flags & MetMarkedLinks;
}

// The number comes from the stream, so it is checked before the cast: -1 to 2 are taken, while 3
// becomes Either.
TRoutingInfo::EDirection ToDirection(int32_t number) {
    using EDirection = TRoutingInfo::EDirection;
    return number >= -1 && number <= 2 ? static_cast<EDirection>(number) : EDirection::Either;
}

// Asked when the settings are written and again in OnSettingsSent. Both answers agree because the
// radius that was decided on is stored in info.
bool ComparesWithOldRoute(const TRoutingInfo& info) {
    return info.bGPSMode && info.radius != TRoutingInfo::kNoRadius;
}

// Whether the new route is much longer than the old one depends on the road, too.
bool WriteOldTotals(z48PStream& to, const IRouteMatcher* matcher) {
    // A flag has promised this block, so it is written even if there is nothing to tell. A matcher
    // without old totals still gives its road class.
    constexpr uint32_t kUnknown = UINT32_MAX;
    using TTotals = IRouteMatcher::TTotals;
    const TTotals totals = (matcher ? matcher->GetOldTotals() : std::nullopt).value_or(TTotals{kUnknown, kUnknown});
    return WriteFields(to, totals.distance, totals.time, matcher ? matcher->GetMatch().roadClass : uint8_t{UINT8_MAX});
}

// The count has 16 bits: of 70000 links the first 65535 are sent.
bool WriteUserBlocks(z48PStream& to, const ITmcBlocks::TUserChanges& changes) {
    constexpr uint8_t kCleared = 0x01, kAdded = 0x02;
    const std::span links = std::span(changes.links).first(std::min<size_t>(changes.links.size(), UINT16_MAX));
    return WriteFields(to, static_cast<uint8_t>((changes.cleared ? kCleared : 0) | (changes.added ? kAdded : 0)),
                       static_cast<uint16_t>(links.size())) &&
           std::ranges::all_of(links, [&](const ITmcBlocks::TUserChanges::TLink& link) {
               return WriteFields(to, link.link.record, link.link.tile.GetWord(), link.roadClass);
           });
}

// Must run once for a list: it takes the flag off, so a second run would convert places that are
// already absolute. The connectors are placed when all links share one kind of coordinates.
void MakeAbsolute(CPathLinkArray& links, const CRoutingEngine& engine) {
    for (TLinkPathData& link : links) {
        if (!(link.flags & CLinkRecords::kIsAbsolute)) {
            link.box = {engine.ToAbsolute(link.box.GetMin()), engine.ToAbsolute(link.box.GetMax())};
            link.firstPoint = engine.ToAbsolute(link.firstPoint);
        }
        link.flags &= ~CLinkRecords::kIsAbsolute;
    }
    PlaceConnectors(links);
}

// Works on a copy, so the engine keeps its absolute places.
CPathLinkArray GetMapRelativeLinks(const CRoutingEngine& engine) {
    CPathLinkArray links = engine.GetPathLinks();
    for (TLinkPathData& link : links) {
        link.box = {engine.ToMapRelative(link.box.GetMin()), engine.ToMapRelative(link.box.GetMax())};
        link.firstPoint = engine.ToMapRelative(link.firstPoint);
    }
    return links;
}

size_t GetMemory(const TLinkPathData& link) {
    return sizeof link;
}
// Adds two bytes for each character of the seven texts: a text of 10 and a road of 5 make 30 bytes
// more.
size_t GetMemory(const TPathSegment& segment) {
    size_t units = 0;
    for (const z48PWString* text : {&segment.text, &segment.road, &segment.roadVoice, &segment.sign, &segment.signVoice,
                                    &segment.country, &segment.trafficText}) {
        units += text->View().size();
    }
    return sizeof segment + units * sizeof(char16_t);
}

}  // namespace

// Checks the numbers by which manoeuvres and links refer to each other before they serve as
// indices. The links of successive manoeuvres must not rise: with five links, 4, 2, 2, 0 passes,
// while 4, 2, 3 fails at the 3. A next waypoint or turn may be -1, and an empty list fails.
bool IsRouteConsistent(const CPathLinkArray& links, const CPathSegmentArray& segments) {
    const auto linkCount = std::ssize(links), segmentCount = std::ssize(segments);
    int64_t last = linkCount - 1;
    for (const TPathSegment& segment : segments) {
        if (segment.link < 0 || segment.link > last) return false;
        if (segment.nextWaypoint < -1 || segment.nextWaypoint >= segmentCount) return false;
        last = segment.link;
    }
    return !segments.empty() && !links.empty() && std::ranges::all_of(links, [&](const TLinkPathData& link) {
        return link.nextTurn >= -1 && link.nextTurn < segmentCount;
    });
}

// Reading

bool CServerRoute::Load(z48PStream& from) {
    // The lists grow while chunks are read. Running out of memory there becomes a result of the
    // route, and what was read so far stays.
    try {
        return LoadChunks(from);
    } catch (const std::bad_alloc&) {
        Z48_LOG(Error, "%s.push_back() failed! Stl allocation error!",
                m_kind == Links ? "m_ArrPathLinks" : "m_ArrPathSegments");
        m_engine.m_route.info.result = TAlgErrors::NoMemoryForRoute;
        return false;
    }
}

bool CServerRoute::IsReroute() const {
    return m_engine.m_serverRoute.answer.isReroute.value_or(false);
}

// m_kind is read before the payload because PartialLoad goes by it. What is known of the answer is
// kept in the engine and so outlasts this call.
bool CServerRoute::LoadChunks(z48PStream& from) {
    TServerRouteState::TAnswer& answer = m_engine.m_serverRoute.answer;
    while (!from.IsEOF()) {
        int32_t length = 0, error = 0;
        uint8_t flags = 0;
        if (!from.Read(length)) return false;
        // A length of 0 brings an error number instead of a chunk. The stream itself was read
        // properly, so this returns true and the caller finds the error in the route's info.
        if (length == 0) {
            if (!from.Read(error)) return false;
            Z48_LOG(Error, "Route error %d", error);
            m_engine.m_route.info.result = static_cast<TAlgErrors>(error);
            return true;
        }
        if (!ReadFields(from, flags, m_kind)) return false;
        const bool isReroute = flags & kReroute;
        // The first chunk decides whether this is a reroute. A later one that disagrees is
        // refused, as its records would go into other lists.
        if (answer.isReroute.value_or(isReroute) != isReroute) return false;
        answer.isReroute = isReroute;
        answer.joinsOnLink = isReroute && flags & kJoinsOnLink;
        if (!LoadServerChunk(*this, from, length, flags & kCompressed, answer.room)) return false;
        // Bytes after a chunk of links are the tail. If the links go on in another piece, the
        // stream ends here instead.
        if (m_kind == Links && !from.IsEOF()) return ReadTail(from);
    }
    return true;
}

// Takes as many whole records as it can and returns the number of bytes left over. If records end
// at 40 and 85 of 100 bytes and a third is cut, it returns 15, and the third can be read again
// once its rest is there.
size_t CServerRoute::PartialLoad(std::span<const uint8_t> bytes) {
    TServerRouteState::TAnswer& answer = m_engine.m_serverRoute.answer;
    z48PByteCursor from(bytes);
    size_t end = 0;
    const auto readAll = [&](auto& records, auto& items) {
        while (!from.AtEnd()) {
            auto& item = items.emplace_back();
            records.Read(from, item);
            const size_t memory = GetMemory(item);
            // The item was added before it was read, so one that is cut or exceeds the memory left
            // is taken off again, and end stays behind the last good record.
            if (!from.Ok() || memory > answer.memory) {
                items.pop_back();
                return;
            }
            answer.memory -= memory;
            end = from.Position();
        }
    };
    if (m_kind == Segments) {
        // A reroute fills lists of its own, so the route in use stays whole until the merge.
        readAll(m_segmentRecords, IsReroute() ? answer.segments : m_engine.m_route.segments);
    } else if (m_kind == Links) {
        // The links that meet at the junctions stay with the server.
        CPathLinkArray& links = IsReroute() ? answer.links : m_engine.m_route.links;
        const size_t before = links.size();
        readAll(m_linkRecords, links);
        for (TLinkPathData& link : std::span(links).subspan(before)) link.connectionCount = 0;
    }
    return bytes.size() - end;
}

// The order is that of WriteTail. The settings reach the engine as they are read, the result after
// the checks. joinSegment comes twice, and the later one stands.
bool CServerRoute::ReadTail(z48PStream& from) {
    TServerRouteState& state = m_engine.m_serverRoute;
    TRouteResult result;
    uint8_t isAvailable = 0, kinds = 0;
    int32_t validityHigh = 0, validityLow = 0;
    if (!ReadSettingsBlock(from) || !ReadFields(from, isAvailable, kinds, state.joinSegment, validityHigh, validityLow,
                                                result.box.maxY, result.box.minX, result.box.maxX, result.box.minY)) {
        return false;
    }
    result.isAvailable = isAvailable;
    result.routeType = kinds >> 4;
    result.transportMode = kinds & 0xF;
    // With a reroute the engine still holds the old route, so the check and the first turn are
    // left to MergeServerReroute.
    const bool isWhole = isAvailable && !IsReroute();
    if (isWhole && !IsRouteConsistent(m_engine.GetPathLinks(), m_engine.GetPathSegments())) return false;
    m_engine.m_route.result = result;
    m_engine.m_start = z48PTime::GetCurrentLocalTime();
    constexpr int64_t kMost = INT64_MAX / z48PTime::kPerMillisecond;
    // The lower part has 31 bits and so is not negative in a signed field: 5000000000 ms come as 2
    // and 705032704. The clamp below keeps the multiplication from overflowing.
    const int64_t validity = int64_t{validityHigh} * (int64_t{1} << 31) + validityLow;
    m_engine.m_validity = std::clamp<int64_t>(validity, 0, kMost) * z48PTime::kPerMillisecond;
    if (isWhole) m_engine.SetCurrentTurn(0);
    return true;
}

bool CServerRoute::ReadSettingsBlock(z48PStream& from) {
    TRoutingInfo& info = m_engine.m_route.info;
    TServerRouteState& state = m_engine.m_serverRoute;
    const int64_t begin = from.Tell();
    int32_t length = 0, startDirection = 0, arrivalDirection = 0, oldLink = 0, result = 0;
    uint16_t flags = 0;
    uint32_t latitude = 0;
    if (!ReadFields(from, length, flags, startDirection, arrivalDirection, info.candidateDistance, info.radius, oldLink,
                    result, state.startLink, state.joinSegment, latitude)) {
        return false;
    }
    SetSettings(info, flags);
    info.startDirection = ToDirection(startDirection);
    info.arrivalDirection = ToDirection(arrivalDirection);
    info.oldLink.record = oldLink == kNone ? TLinkRef::kNone : static_cast<uint32_t>(oldLink);
    info.result = static_cast<TAlgErrors>(result);
    const double scale = latitude / kLatitudeScale;
    // A scale outside this range leaves the engine's latitude as it was.
    if (scale > 0 && scale <= 1) m_engine.SetReferenceLatitude(scale);
    // What only the server needs may follow.
    const int64_t rest = length - (from.Tell() - begin);
    // The length counts its own bytes too. If it is 60 and 50 bytes were read, 10 are skipped; one
    // that reaches past the end of the stream fails.
    return rest <= 0 || (rest <= from.GetRemaining() && from.Skip(rest));
}

bool CServerRoute::MergeServerReroute() {
    TServerRouteState& state = m_engine.m_serverRoute;
    TServerRouteState::TAnswer& answer = state.answer;
    if (!IsReroute()) {
        // Asks whether a chunk was read at all, not what it said. Since answer is emptied next, a
        // second call does not convert the links again.
        if (answer.isReroute) MakeAbsolute(m_engine.m_route.links, m_engine);
        answer = {};
        return IsRouteConsistent(m_engine.GetPathLinks(), m_engine.GetPathSegments());
    }
    if (!IsRouteConsistent(answer.links, answer.segments)) return false;
    MakeAbsolute(answer.links, m_engine);
    if (m_engine.m_listener) {
        m_engine.m_listener->OnPathChanged(m_engine, IUpdateRouteDrawing::EPathChange::Cleared);
    }
    const bool atLegStart = !answer.joinsOnLink;
    // The links beyond startLink: 120 links and a start of 100 give 20. A negative number means a
    // start outside the route and is refused before the cut.
    const auto passed = static_cast<int32_t>(std::ssize(m_engine.GetPathLinks())) - state.startLink;
    const bool hasJoint = state.joinSegment >= 0 && state.joinSegment < std::ssize(m_engine.GetPathSegments());
    if (passed < 0 || (atLegStart && state.startLink > 0 && !hasJoint)) return false;
    m_engine.CutRouteBehind(atLegStart, passed, state.joinSegment);
    const bool isMerged = m_engine.ReroutingMerge(answer.links, answer.segments, atLegStart) &&
                          IsRouteConsistent(m_engine.GetPathLinks(), m_engine.GetPathSegments());
    // Emptied whether the merge worked or not. answer refers into it and holds nothing from here
    // on.
    state = {};
    if (isMerged) m_engine.SetCurrentTurn(0);
    return isMerged;
}

// Writing

bool CServerRoute::WriteSettingsBlock(z48PStream& to) {
    TRoutingInfo& info = m_engine.m_route.info;
    TServerRouteState& state = m_engine.m_serverRoute;
    constexpr int32_t kLeastRadius = 6000;
    // Without a radius no old totals are sent either. One that is kept is raised if need be: 2500
    // becomes 6000, in the engine's info as well.
    if (m_engine.m_isUnknownToServer) info.radius = TRoutingInfo::kNoRadius;
    const bool hasOldTotals = ComparesWithOldRoute(info);
    if (hasOldTotals) info.radius = std::max(info.radius, kLeastRadius);
    state.startLink = static_cast<int32_t>(m_engine.GetPathLinks().size());
    const ITmcBlocks* const traffic = m_engine.GetTmc();
    const ITmcBlocks::TUserChanges changes = traffic ? traffic->GetUserChanges() : ITmcBlocks::TUserChanges();
    const bool hasChanges = changes.cleared || changes.added;
    const int32_t flags = GetSettings(info) | (hasChanges ? HasUserBlocks : 0) | (hasOldTotals ? HasOldTotals : 0);
    const int32_t oldLink = info.oldLink.IsValid() ? static_cast<int32_t>(info.oldLink.record) : kNone;

    const int64_t begin = to.Tell();
    // The 0 holds the place of the length. The fields up to the latitude are in the order of
    // ReadSettingsBlock, which skips the further blocks by that length.
    if (!WriteFields(to, int32_t{0}, static_cast<uint16_t>(flags), static_cast<int32_t>(info.startDirection),
                     static_cast<int32_t>(info.arrivalDirection), info.candidateDistance, info.radius, oldLink,
                     static_cast<int32_t>(info.result), state.startLink, state.joinSegment,
                     z48Saturate<uint32_t>(m_engine.GetReferenceLatitude() * kLatitudeScale)) ||
        (hasChanges && !WriteUserBlocks(to, changes)) || (hasOldTotals && !WriteOldTotals(to, m_engine.GetMatcher()))) {
        return false;
    }
    // The second Seek returns to the end, as the next write would otherwise go over the fields
    // after the length.
    const int64_t end = to.Tell();
    return to.Seek(begin, z48PStream::Begin) && to.Write(static_cast<int32_t>(end - begin)) &&
           to.Seek(end, z48PStream::Begin);
}

// Clearing m_isUnknownToServer lets the next request keep its radius. The matcher is told if the
// old totals were among the settings.
void CServerRoute::OnSettingsSent() {
    m_engine.m_isUnknownToServer = false;
    if (ITmcBlocks* const traffic = m_engine.GetTmc()) traffic->OnUserChangesSent();
    IRouteMatcher* const matcher = m_engine.GetMatcher();
    if (matcher && ComparesWithOldRoute(m_engine.GetRoutingInfo())) matcher->OnOldTotalsSent();
}

// m_isUnknownToServer stays as it is, so the next request is again made without a radius if this
// one was.
void CServerRoute::OnSettingsLost() {
    if (ITmcBlocks* const traffic = m_engine.GetTmc()) traffic->OnUserChangesLost();
}

bool CServerRoute::WriteTail(z48PStream& to) {
    const TRouteResult& result = m_engine.GetRoute().result;
    const int64_t validity = m_engine.m_validity / z48PTime::kPerMillisecond;
    constexpr int64_t kLowBits = INT32_MAX;
    return WriteSettingsBlock(to) &&
           WriteFields(to, static_cast<uint8_t>(result.isAvailable),
                       static_cast<uint8_t>(result.routeType << 4 | (result.transportMode & 0xF)),
                       m_engine.m_serverRoute.joinSegment, static_cast<int32_t>(validity >> 31),
                       static_cast<int32_t>(validity & kLowBits), result.box.maxY, result.box.minX, result.box.maxX,
                       result.box.minY);
}

// Writes a list as one or more chunks and leaves the last piece open. The links go on in the piece
// where the manoeuvres ended, so m_pieceSize carries over.
template <class Records, class Items>
bool CServerRoute::WriteChunks(z48PStream& to, const TServerForm& form, EKind kind, const Items& items) {
    z48std::vector<uint8_t> bytes, compressed;
    for (size_t next = 0;;) {
        // Made anew for each chunk, so that its first record does not lean on values told in
        // another.
        Records records;
        bytes.clear();
        // The limit is checked before a record is added and counts bytes before packing: with 1000
        // allowed, a piece at 990 still takes a record of 60.
        while (next < items.size() && (!m_pieces->AreUsed() || m_pieceSize + bytes.size() <= form.GetMostBytes())) {
            records.Write(bytes, items[next++]);
        }
        m_pieceSize += bytes.size();
        // A length of 0 would stand for an error: an empty list is always packed.
        const bool isPacked = form.compress || bytes.empty();
        if (isPacked && !CompressData(bytes, false, compressed)) return false;
        const z48std::vector<uint8_t>& payload = isPacked ? compressed : bytes;
        const auto size = static_cast<uint32_t>(payload.size());
        if (!WriteFields(to, size, static_cast<uint8_t>(isPacked ? kCompressed : 0), static_cast<uint8_t>(kind)) ||
            to.Write(payload.data(), size) != size) {
            return false;
        }
        // Checked after the write, so an empty list still gives one chunk.
        if (next == items.size()) return true;
        if (!m_pieces->Close() || !m_pieces->Open()) return false;
        m_pieceSize = 0;
    }
}

bool CServerRoute::Save(z48PStream& to, const TServerForm& form) {
    m_pieces.emplace(to);
    m_pieceSize = 0;
    if (!m_pieces->Open()) return false;
    // Without manoeuvres, a length of 0 and the result of the computation are sent, which
    // LoadChunks takes as an error.
    if (m_engine.GetPathSegments().empty()) {
        return WriteFields(to, int32_t{0}, static_cast<int32_t>(m_engine.GetComputeResult())) && m_pieces->Close();
    }
    // The order matters: LoadChunks takes what follows the links as the tail.
    return WriteChunks<CSegmentRecords>(to, form, Segments, m_engine.GetPathSegments()) &&
           WriteChunks<CLinkRecords>(to, form, Links, GetMapRelativeLinks(m_engine)) && WriteTail(to) &&
           m_pieces->Close();
}
