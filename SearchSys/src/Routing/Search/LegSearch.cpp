#include "SearchSys/src/Routing/Search/LegSearch.h"

#include "SearchSys/src/Routing/Search/PathBuilder.h"

bool CLegSearch::DoSearchPath(CPathLinkArray& links, CConLinkInfoArray& connections) {
    m_context.info.result = TAlgErrors::None;
    if (!Z48_ASSERT_AS(m_context.memory.size() >= kLeastBytes, "nWorkBufferSize > 10000")) {
        m_context.info.result = TAlgErrors::NoMemoryForRoute;
        return false;
    }
    return FindWay() && CComposedLinks(m_context.map, m_network).Expand(*m_way) &&
           CPathBuilder(m_context, m_leg, m_network, connections).Build(*m_way, links);
}

bool CLegSearch::FindWay() {
    constexpr int32_t kLongLeg = 50000;  // metres
    const bool isLong = m_leg.distance > kLongLeg;
    TPassResult result = RunPass(isLong && m_context.choices.IsFastestDrive() ? EPass::Steep : EPass::Flat, 0);
    if (result.isDoubtful) {
        m_context.progress.MakeRoomForSecondPass();
        result = RunPass(isLong && result.pass == EPass::Flat ? EPass::Steep : EPass::SecondFlat, kLaterPercent);
    }
    // The way round a toll bridge, or the only way, may lead over roads that were left out.
    if (m_way) {
        for (const EPass pass : {EPass::SecondFlat, EPass::Exhaustive}) {
            if (result.hasLeftOut && TakesAvoidedLinks() && !Widen(result, pass)) break;
        }
    } else if (result.mayHaveMissed && !Widen(result, EPass::Exhaustive)) {
        Widen(result, EPass::SecondFlat);
    }
    if (result.outcome == EOutcome::Ended) return false;
    if (!m_way) ReportFailure(result);
    return m_way.has_value();
}

CLegSearch::TPassResult CLegSearch::RunPass(EPass pass, int32_t firstPercent) {
    CRoadHierarchy hierarchy(m_context, m_leg, pass);
    CLinkSearch search(m_context, m_leg, m_network, hierarchy);
    TPassResult result{pass, search.Run(firstPercent)};
    if (result.outcome == EOutcome::Found) {
        TWay way = search.GetWay();
        if (!m_way || way.cost < m_way->cost) m_way = std::move(way);
    } else if (result.outcome != EOutcome::NoWay) {
        return result;
    } else {
        m_pocket = search.FindPocket();
    }
    for (const ESearchSide side : {FromStart, FromEnd}) {
        result.waiting[side] = search.GetWaitingCount(side);
        result.mayHaveMissed |= result.waiting[side] == 0 && hierarchy.HasLeftOut(side);
    }
    result.hasLeftOut = hierarchy.HasLeftOut(FromStart) || hierarchy.HasLeftOut(FromEnd);
    result.isDoubtful = (m_way ? result.hasLeftOut : result.mayHaveMissed) && hierarchy.IsUnbalanced();
    return result;
}

// Runs that pass unless it was the last one. False when there is no room for it: then nothing changes.
bool CLegSearch::Widen(TPassResult& result, EPass pass) {
    if (result.pass == pass) return true;
    const TPassResult wider = RunPass(pass, kLaterPercent);
    if (wider.outcome == EOutcome::NoRoom) return false;
    result = wider;
    return true;
}

// Other than those of the waypoints.
bool CLegSearch::TakesAvoidedLinks() {
    const TRouteChoices& choices = m_context.choices;
    if (!m_way || !(choices.avoidsMotorways || choices.avoidsTollRoads || choices.avoidsFerries)) return false;
    return std::any_of(m_way->steps.begin() + 1, m_way->steps.end() - 1, [&](const TWayStep& step) {
        m_network.Trim();
        const TRoadLink* road = m_network.Peek(step.link, CRoadNetwork::EPurpose::Path);
        return road && m_network.GetCosts().IsAvoided(*road);
    });
}

void CLegSearch::ReportFailure(const TPassResult& result) const {
    TAlgErrors& error = m_context.info.result;
    if (result.outcome == EOutcome::NoRoom) {
        Z48_LOG(Error, "The hash table insertion operation failed: (pLinkInfo == NULL), position %d", 1);
        error = result.pass == EPass::Steep ? TAlgErrors::LongRouteTooLarge : TAlgErrors::ShortRouteTooLarge;
        return;
    }
    // Between two countries there may be a third whose map is not there.
    const auto differ = [&](CBaseWaypoint::EText text) { return m_leg.start.GetText(text) != m_leg.end.GetText(text); };
    const bool crossesBorder = differ(CBaseWaypoint::MapCountry) || differ(CBaseWaypoint::Country);
    error = m_context.choices.reportsMissingTiles && crossesBorder ? TAlgErrors::TileMissing : TAlgErrors::NoRoute;
    Z48_LOG(Error, "Links priority que empty! pq1 (%d), pq2 (%d)", static_cast<int32_t>(result.waiting[FromStart]) - 1,
            static_cast<int32_t>(result.waiting[FromEnd]) - 1);
}
