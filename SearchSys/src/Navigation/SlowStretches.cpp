/*
 * Finds the links of the route that traffic messages slow down or close, joins them into
 * stretches, and tells the panel of the one that matters now. All places are metres left to the
 * route's end, so a stretch begins at a larger number than it ends. The first Fill after a Reset
 * builds the list; later calls compare the vehicle's own metres left with it.
 */
#include "SearchSys/src/Navigation/SlowStretches.h"

#include <algorithm>
#include <utility>

void CSlowStretches::Fill(const TRoutePosition& place, TNavInfo::TTraffic& shown) {
    // m_shown points into m_stretches, so it is dropped before List fills them anew.
    if (!m_isListed) {
        m_shown = nullptr;
        shown = {};
        List();
        m_isListed = true;
    }
    if (m_stretches.empty()) return;
    const int64_t left = GetLeft(place);
    const TStretch* const next = FindNext(left);
    // Icon, texts and position are written when another stretch is chosen, so the caller has to
    // hand in the same shown each time.
    if (std::exchange(m_shown, next) != next) {
        shown = {};
        if (next) Describe(*next, shown);
    }
    if (!next) return;
    // Inside of it, a part is over.
    const int64_t length = next->begin - next->end, ahead = std::min(left, next->begin) - next->end;
    // With 4000 m left in a stretch from 5000 to 3000, the distance is 0, the length 1000 and the
    // delay half of the whole.
    shown.distance = z48Saturate<int32_t>(std::max<int64_t>(left - next->begin, 0));
    shown.length = z48Saturate<int32_t>(ahead);
    shown.delay = z48Round<int32_t>(next->delay * static_cast<double>(ahead) / static_cast<double>(length));
}

void CSlowStretches::List() {
    m_stretches.clear();
    if (!m_partners.UsesTraffic() || !m_partners.traffic) return;
    const ITmcBlocks& blocks = m_partners.traffic->GetBlocks();
    const uint32_t transportMode = m_partners.routing->GetRoute().result.transportMode;
    const std::span<const TLinkPathData> links = m_partners.GetLinks();
    z48PMutexLock lock(blocks.GetLock());
    if (blocks.GetTmcBlocks().empty()) return;
    int64_t left = 0;
    for (const TLinkPathData& link : links) left += link.distance;
    // The link with the highest index is travelled first, so going down keeps the stretches in the
    // order of travel.
    for (size_t i = links.size(); i-- > 0;) {
        const TLinkPathData& link = links[i];
        const int64_t begin = std::exchange(left, left - link.distance);
        const TRoadBlock* const block = link.distance > 0 ? blocks.FindBlock(link.link, transportMode) : nullptr;
        if (!block) continue;
        TStretch& stretch = FindStretch(*block, begin, link.firstPoint);
        stretch.end = left;
        stretch.delay += link.time * std::max(1.0 - block->reduceFactor, 0.0);
    }
}

// Messages leave out short links at junctions, and another one may tell of something worse in between.
CSlowStretches::TStretch& CSlowStretches::FindStretch(const TRoadBlock& block, int64_t begin, const vec2i& position) {
    constexpr int64_t kLongestGap = 500;
    const auto known = std::find_if(m_stretches.rbegin(), m_stretches.rend(), [&](const TStretch& stretch) {
        return stretch.block.message == block.message && stretch.block.IsOfUser() == block.IsOfUser();
    });
    // A stretch that ended at 8200 goes on with a link that begins at 7800, but not with one at
    // 7600.
    if (known != m_stretches.rend() && known->end - begin <= kLongestGap) return *known;
    return m_stretches.emplace_back(TStretch{block, position, begin, begin, 0});
}

int64_t CSlowStretches::GetLeft(const TRoutePosition& place) const {
    const std::span<const TLinkPathData> links = m_partners.GetLinks();
    // Links below pathLink are still ahead. A negative index becomes a huge one here, and then the
    // whole route counts.
    const size_t behind = std::min(links.size(), static_cast<size_t>(place.pathLink));
    int64_t left = std::max(place.leftOnLink, 0);
    for (const TLinkPathData& link : links.first(behind)) left += link.distance;
    return left;
}

// Whoever is in one of them wants to know of a worse one that he gets to.
const CSlowStretches::TStretch* CSlowStretches::FindNext(int64_t left) const {
    constexpr int64_t kNear = 500;
    const TStretch* next = nullptr;
    for (const TStretch& stretch : m_stretches) {
        if (stretch.end >= left) continue;
        // The order of travel allows the early end: a stretch still ahead is final, and from
        // inside one the search stops at the first that begins over 500 m on.
        if (next && (next->begin < left || left - stretch.begin > kNear)) break;
        if (!next || stretch.block.GetSpeedLeft() < next->block.GetSpeedLeft()) next = &stretch;
    }
    return next;
}

void CSlowStretches::Describe(const TStretch& stretch, TNavInfo::TTraffic& shown) const {
    const TRoadBlock& block = stretch.block;
    const ITmcBlocks& blocks = m_partners.traffic->GetBlocks();
    z48PMutexLock lock(blocks.GetLock());
    // List has let go of the lock since, so the message may be gone; then the class comes from 100
    // and the texts stay empty.
    const std::optional<ITmcBlocks::TMessage> message = blocks.FindMessage(block);
    shown.icon = GetTrafficIcon(block.tmcClass);
    shown.trafficClass = TTrafficEvent::GetClass(message ? message->speedEffect : 100);
    shown.isMoving = block.reduceFactor < 1;
    shown.position = stretch.position;
    if (message && block.IsOfUser()) message->time.FormatAsc(shown.text);
    if (message && !block.IsOfUser()) shown.text = shown.message = z48PWString(message->text);
}
