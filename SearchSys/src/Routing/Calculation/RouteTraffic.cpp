// What the road blocks mean for a route that has been calculated.
#include <algorithm>

#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Routing/RoadBlocks.h"

namespace {

uint8_t GetTrafficClass(const std::optional<ITmcBlocks::TMessage>& message) {
    // Without a message the speed counts as unhindered, class 3. Otherwise 25 gives class 0, 74
    // class 1, 99 class 2, and above 100 there is no class.
    const uint8_t speed = message ? message->speedEffect : 100;  // percent
    return speed <= 25 ? 0 : speed < 75 ? 1 : speed < 100 ? 2 : speed == 100 ? 3 : TTrafficEvent::kNoClass;
}

// From a manoeuvre up to the next, the last one first. The link of an arrival belongs to the way there.
std::span<TLinkPathData> GetLinksOfSegment(TRoute& route, size_t index) {
    const TPathSegment* next = index + 1 < route.segments.size() ? &route.segments[index + 1] : nullptr;
    const int32_t first = route.segments[index].link;
    // The link of a turn belongs to the segment that begins there: with this one at link 20 and
    // the next turn at 12, links 13 to 20 are taken, but 12 to 20 before an arrival.
    const int32_t last = !next ? 0 : next->kind == EManoeuvre::Arrival ? next->link : next->link + 1;
    // Two manoeuvres on the same link leave nothing between them, since last is then first + 1.
    if (last < 0 || last > first || first >= std::ssize(route.links)) return {};
    return std::span(route.links).subspan(last, first - last + 1);
}

// Marks the links. None when no block on them is of the kind that the segment tells of. With each update its speed and
// its words are others.
std::optional<TTrafficEvent> CollectEvent(const ITmcBlocks& traffic, uint32_t transportMode, TPathSegment& segment,
                                          std::span<TLinkPathData> links) {
    TTrafficEvent event;
    bool isFound = false;
    // Backwards through the span is forwards on the way, so of several matching blocks the one
    // farthest along sets the position, class and percentage.
    for (auto link = links.rbegin(); link != links.rend(); ++link) {
        const TRoadBlock* block = traffic.FindBlock(link->link, transportMode);
        if (!block) continue;
        const std::optional<ITmcBlocks::TMessage> message = traffic.FindMessage(*block);
        link->flags |= TLinkPathData::RoadBlock;
        link->trafficClass = GetTrafficClass(message);
        event.length += link->distance;
        // The factor is the share of the speed that is left: a time of 60 at 0.25 adds 45, at 1
        // nothing. Blocks of other classes add to length and delay as well.
        const float delay = static_cast<float>(link->time) * (1 - block->reduceFactor);
        event.delay = z48Saturate<int32_t>(static_cast<float>(event.delay) + delay);

        if (!message || segment.trafficClass != block->tmcClass) continue;
        isFound = true;
        segment.trafficPercent = z48Round<uint8_t>(block->reduceFactor * 100);
        event.position = message->position;
        event.trafficClass = link->trafficClass;
        // A block of the user sets no message and no text, so those of a block met earlier on the
        // segment stay.
        if (block->IsOfUser()) continue;
        event.message = block->message;
        segment.trafficText.Assign(message->text);
    }
    return isFound && event.length != 0 ? std::optional(event) : std::nullopt;
}

}  // namespace

bool CRoutingEngine::ComputeTraffic() {
    m_trafficEvents.clear();
    const ITmcBlocks* traffic = GetTmc();
    if (!traffic) return true;
    // Held to the end, because the blocks found are read through pointers into the traffic data.
    z48PMutexLock lock(traffic->GetLock());
    const auto isMarked = [](const TPathSegment& segment) { return segment.trafficClass >= 0; };
    if (std::ranges::none_of(m_route.segments, isMarked)) return true;
    m_matcher->OnSegmentsChanged();

    for (size_t i = 0; i < m_route.segments.size(); ++i) {
        TPathSegment& segment = m_route.segments[i];
        if (!isMarked(segment)) continue;
        const std::span<TLinkPathData> links = GetLinksOfSegment(m_route, i);
        if (auto event = CollectEvent(*traffic, m_route.result.transportMode, segment, links)) {
            // Segments are visited in rising order, which keeps the events sorted for the binary
            // search in GetSegmentInfo.
            event->segment = static_cast<int32_t>(i);
            m_trafficEvents.push_back(*event);
            continue;
        }
        Z48_LOG(Warning, "ComputeTraffic: Odd nTrafficLength == 0 for segment with traffic (%i)",
                static_cast<int32_t>(i));
        // Takes the mark off again, so that after the loop each segment still marked has its
        // event.
        segment.trafficClass = -1;
        segment.trafficPercent = 0;
        segment.trafficText.Clear();
    }
    return true;
}

std::optional<TTrafficEvent> CRoutingEngine::GetSegmentInfo(int32_t segment) const {
    // Finds the first event at or after the segment, which may belong to a later one, hence the
    // comparison of the numbers. A negative segment finds nothing that way.
    const auto at = std::ranges::lower_bound(m_trafficEvents, segment, {}, &TTrafficEvent::segment);
    if (segment >= std::ssize(m_route.segments) || at == m_trafficEvents.end() || at->segment != segment)
        return std::nullopt;
    return *at;
}
