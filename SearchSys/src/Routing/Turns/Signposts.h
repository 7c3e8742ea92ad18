// Collects what the signs along a route say, until there is a manoeuvre that it belongs to.
//
// A signpost stands on the link that it points into, and names the link from which it is seen. Lanes stand on the link
// before their junction and name one that they lead to, so they wait for one link.
#pragma once

#include <optional>
#include <span>

#include "SearchSys/src/Common/HelperFunctions.h"
#include "SearchSys/src/Routing/PathLink.h"
#include "SearchSys/src/Routing/PathSegment.h"
#include "SearchSys/src/Routing/Turns/Forks.h"

class CSignposts {
public:
    CSignposts(const CPathLinkArray& links, const TTurnRules& rules) : m_links(links), m_rules(rules) {}

    // Those of the next link. The angle is that of the turn into it, where there is one.
    void Read(const TLinkAllData& data, int32_t link, std::optional<double> nearAngle);
    // Of the link that was read last.
    ESignedExit GetExit() const { return m_exit; }
    // "12, 13"
    z48PWString GetExitNumbers() const;

    // The segment is the last of them.
    void MoveInto(CPathSegmentArray& segments);
    void ForgetSigns();
    // At the end of each link. Lanes that are kept are those of a complex junction, and go before later ones.
    void EndLink(bool keepsLanes);
    // Whether the lanes of this junction tell the driver anything.
    bool HasLaneToAvoid() const;

    // A sign does not tell the kind of its road number. That is taken from the road, once the route is on it.
    void CompleteRoadNumbers(std::span<const CHelperFunctions::TRoadNumber> numbers, CPathSegmentArray& segments);

private:
    bool IsAmong(const TLinkRef& target, int32_t first, int32_t last) const;
    bool AreLanesOfRoute(const TLinkSign& sign, int32_t link, std::optional<double> nearAngle) const;
    void AddSign(const TLinkSign& sign);

    const CPathLinkArray& m_links;
    const TTurnRules m_rules;

    z48PWString m_lines;
    z48PWString m_voice;
    z48std::vector<z48PWString> m_exitNumbers;
    z48std::vector<uint32_t> m_roadNumbers;  // their hashes
    ESignedExit m_exit = ESignedExit::None;
    std::optional<TLaneInfo> m_lanes;      // of this junction
    std::optional<TLaneInfo> m_nextLanes;  // of the next
    z48std::multimap<uint32_t, size_t> m_segmentsOfNumbers;
};
