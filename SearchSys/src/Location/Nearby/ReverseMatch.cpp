/*
 * Answers what lies at the reference point with at most one result. SearchForReverseMatch asks the
 * map for the nearest link or node, as the match type says, into m_nearest, and MakeStreet or
 * MakePoi turns that record into a result. Whether something was found is told by the hint alone.
 */
#include "SearchSys/src/Location/Nearby/ReverseMatch.h"

#include "Platform/Core/Log.h"
#include "Platform/Core/Numbers.h"
#include "SearchSys/src/Common/HelperFunctions.h"

bool CReverseMatch::SearchForReverseMatch() {
    const vec2i& place = m_context.input.place;
    if (place.x < 0 || place.y < 0 || !IsPlaceSet(place)) return false;
    const bool wantsStreet = m_context.input.matchType == static_cast<int32_t>(TMatchType::Link);
    const bool wantsPoi = m_context.input.matchType == static_cast<int32_t>(TMatchType::Node);
    const C3DFile::TNearestQuery query{wantsStreet ? TMatchType::Link : TMatchType::Node, kRLT_NAME | kRLT_NAMETEXT};
    if ((wantsStreet || wantsPoi) && !m_context.map.FindNearestMapObjects(place, query, m_nearest)) {
        Z48_LOG(Error, "SearchForReverseMatch()::FindNearestMapObjects(pt(%i,%i)) failed!", place.x, place.y);
        return m_context.Fail(TAlgErrors::SearchFailed);
    }
    // INT32_MAX stands for "nothing found". The test comes first, so that no result is made from
    // an empty record.
    const bool isThere = m_nearest.linkDistance != INT32_MAX || m_nearest.nodeDistance != INT32_MAX;
    const bool isFound = isThere && m_context.results.AddItem(wantsStreet ? MakeStreet() : MakePoi());
    m_context.progress.ReportProgress(100);
    // Finding nothing is a completed search too: the state is 0 and the error None, where the
    // proximity search would leave -1.
    m_context.status.nResultState = 0;
    m_context.status.nError = TAlgErrors::None;
    m_context.SetHint(isFound);
    return true;
}

int32_t CReverseMatch::ToMetres(int32_t length) const {
    // Distances of the nearest objects come in map units. With a factor of 0.5, a length of 300
    // gives 150 metres.
    return z48Round<int32_t>(length * m_context.map.GetDistances().GetDistanceFactor());
}

TLocationData CReverseMatch::MakeStreet() {
    TLinkAllData& link = m_nearest.link;
    // The name is reworked in place, inside m_nearest, so this may run only once for each lookup.
    if (!link.name.IsEmpty()) CHelperFunctions::_ProcessLinkName(link.name);
    m_texts.SetLinksStrings(link, link.name);
    TLocationData item{.position = link.nearestPoint,
                       .distance = ToMetres(m_nearest.linkDistance),
                       .category = TLocationData::kAreaCategory};
    item.SetName(link.name);
    return item;
}

TLocationData CReverseMatch::MakePoi() {
    const TNodeAllData& node = m_nearest.node;
    z48PWString text;
    m_texts.SetPOIStrings(node, text, m_nearest.nodeTile);
    // The node's position is map-relative, while a result carries an absolute one.
    TLocationData item{.position = m_context.map.ToAbsolute(node.position),
                       .distance = ToMetres(m_nearest.nodeDistance),
                       .kind = node.type,
                       .category = node.category};
    item.SetName(text);
    return item;
}
