/*
 * Joins road links that meet at exactly equal end points into longer lines. Begin sorts the ends
 * of the links by point, and each call of ChainRoadLinks then takes the links of one more line,
 * until it answers with an empty one. The array given to Begin has to stay alive until then, and a
 * line is valid only until the next call.
 */
#include "Engine/Managers/Labels/Streets/LinkChain.h"

#include <algorithm>

#include "Engine/MapRes/Link.h"

namespace {

int64_t GetExtent(const CRoadLabel& label) {
    return int64_t{label.link->GetEnvelope().GetWidth()} + label.link->GetEnvelope().GetHeight();
}

// One end of the link is the last point of the line.
void ContinueLine(z48std::vector<vec2i>& line, std::span<const vec2i> link) {
    // The shared point is already in the line, so it is skipped. A link that does not begin there
    // is added in reverse.
    if (link.front() == line.back()) {
        line.insert(line.end(), link.begin() + 1, link.end());
    } else {
        line.insert(line.end(), link.rbegin() + 1, link.rend());
    }
}

}  // namespace

bool LinkExtentLess(const CRoadLabel& a, const CRoadLabel& b) {
    return GetExtent(a) < GetExtent(b);
}

void CLinkChain::Begin(std::span<CRoadLabel* const> labels) {
    m_labels = labels;
    m_isTaken.assign(labels.size(), false);
    m_firstLeft = 0;
    m_ends.clear();
    for (uint32_t link = 0; link < labels.size(); ++link) {
        const std::span<const vec2i> points = labels[link]->link->GetPoints();
        for (const vec2i& end : {points.front(), points.back()}) m_ends.push_back({{end.x, end.y}, link});
    }
    std::sort(m_ends.begin(), m_ends.end());
}

std::span<const vec2i> CLinkChain::ChainRoadLinks() {
    m_chained.clear();
    while (m_firstLeft < m_labels.size() && m_isTaken[m_firstLeft]) ++m_firstLeft;
    if (m_firstLeft == m_labels.size()) return {};

    const std::span<const vec2i> first = Take(m_firstLeft);
    m_line.assign(first.begin(), first.end());
    m_backward.assign(1, first.front());
    for (;;) {
        const uint32_t ahead = FindLinkAt(m_line.back()), behind = FindLinkAt(m_backward.back());
        if (ahead == kNoLink && behind == kNoLink) break;
        // The lower index goes first, so kNoLink has to be greater than any index. With 7 ahead
        // and 3 behind, link 3 extends m_backward. A link that closes a ring is found at both ends
        // but taken once.
        ContinueLine(ahead <= behind ? m_line : m_backward, Take(std::min(ahead, behind)));
    }
    // m_backward begins with the first point of m_line, which is left out here: P Q with P O N
    // behind it becomes N O P Q.
    m_line.insert(m_line.begin(), m_backward.rbegin(), m_backward.rend() - 1);
    return m_line;
}

uint32_t CLinkChain::FindLinkAt(const vec2i& point) const {
    const TEnd least = {{point.x, point.y}, 0};
    auto end = std::lower_bound(m_ends.begin(), m_ends.end(), least);
    for (; end != m_ends.end() && end->point == least.point; ++end) {
        // Ends of taken links stay in the sorted list and are passed over, so the free link with
        // the lowest index is found.
        if (!m_isTaken[end->link]) return end->link;
    }
    return kNoLink;
}

std::span<const vec2i> CLinkChain::Take(uint32_t link) {
    m_isTaken[link] = true;
    m_chained.push_back(m_labels[link]);
    return m_labels[link]->link->GetPoints();
}
