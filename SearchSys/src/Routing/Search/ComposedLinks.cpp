#include "SearchSys/src/Routing/Search/ComposedLinks.h"

std::optional<CComposedLinks::TEntrance> CComposedLinks::FindEntrance(const TRoadLink& part, bool atEnd) {
    const TRoadLink* composed = m_network.Peek(GetComposedLink(part), CRoadNetwork::EPurpose::Composed);
    if (!composed || !composed->isComposed || !composed->isUsable) return std::nullopt;
    const std::span<const TLinkRef> parts = m_network.GetParts(*composed);
    if (parts.size() == 1) return TEntrance{*composed, atEnd != RunsAgainstOnlyPart(*composed, part)};
    if (parts.size() < 2) return std::nullopt;
    const auto leadsOnTo = [&](const TLinkRef& next) { return part.Meets(next, !atEnd) && !part.Meets(next, atEnd); };
    if (parts.front() == part.link && leadsOnTo(parts[1])) return TEntrance{*composed, false};
    if (parts.back() == part.link && leadsOnTo(parts[parts.size() - 2])) return TEntrance{*composed, true};
    return std::nullopt;
}

// Nothing but their neighbours tells it.
bool CComposedLinks::RunsAgainstOnlyPart(const TRoadLink& composed, const TRoadLink& part) {
    for (const bool atEnd : {false, true}) {
        for (const TConnection& connection : part.GetConnections(atEnd)) {
            const TRoadLink* neighbour = m_network.Peek(connection.link, CRoadNetwork::EPurpose::Composed);
            if (!neighbour || !(neighbour->attributes & TLinkAttributes::PartOfComposed)) continue;
            const TLinkRef other = GetComposedLink(*neighbour);
            const bool here = composed.Meets(other, atEnd), there = composed.Meets(other, !atEnd);
            if (here != there) return there;
        }
    }
    return false;
}

bool CComposedLinks::AppendPart(z48std::vector<TWayStep>& steps, const TLinkRef& part) {
    m_network.Trim();
    const TRoadLink* before = m_network.Require(steps.back().link, CRoadNetwork::EPurpose::Path);
    const TRoadLink* road = m_network.Require(part, CRoadNetwork::EPurpose::Path);
    if (!before || !road) return false;
    const bool leavesAtEnd = !steps.back().against;
    if (!Z48_ASSERT_AS(before->Meets(part, leavesAtEnd), "nDadRouteSeekPosition != Z48INT_MAX")) return false;
    const TRoadLink::TEnds ends = road->GetEndsAt(*before, leavesAtEnd);
    steps.push_back({part, ends.end && !(ends.start && road->Allows(false))});
    return true;
}

bool CComposedLinks::Expand(TWay& way) {
    TWay expanded{.steps = {way.steps.front()}, .cost = way.cost};
    z48std::vector<TLinkRef> parts;
    bool isBehindComposed = false;
    for (size_t i = 1; i < way.steps.size(); ++i) {
        const TWayStep& step = way.steps[i];
        if (i == way.joint) expanded.joint = expanded.steps.size();
        m_network.Trim();
        const TRoadLink* road = m_network.Require(step.link, CRoadNetwork::EPurpose::Path);
        if (!road) return false;
        if (std::exchange(isBehindComposed, road->isComposed) && !road->isComposed) {
            if (!AppendPart(expanded.steps, step.link)) return false;
        } else if (!road->isComposed) {
            expanded.steps.push_back(step);
        } else {
            const std::span<const TLinkRef> read = m_network.GetParts(*road);
            parts.assign(read.begin(), read.end());
            if (step.against) std::ranges::reverse(parts);
            const auto append = [&](const TLinkRef& part) { return AppendPart(expanded.steps, part); };
            if (parts.empty() || !std::ranges::all_of(parts, append)) return false;
        }
    }
    way = std::move(expanded);
    return true;
}
