// Finds the links from one waypoint to the next, in as many passes as that takes.
#pragma once

#include <optional>

#include "SearchSys/src/Routing/Search/LinkSearch.h"

class CLegSearch {
public:
    // Of the context's memory.
    static constexpr size_t kLeastBytes = 2 * CSearchTree::kLeastBytes + 32;

    CLegSearch(const TSearchContext& context, const TLeg& leg)
        : m_context(context), m_leg(leg), m_network(context, leg) {}

    // Puts the leg in front of the links. After a failure the routing info tells why, unless the map could not be read.
    bool DoSearchPath(CPathLinkArray& links, CConLinkInfoArray& connections);
    // What has hindered it, if that is one.
    const std::optional<TPocket>& GetPocket() const { return m_pocket; }

private:
    using EPass = CRoadHierarchy::EPass;
    using EOutcome = CLinkSearch::EOutcome;

    static constexpr int32_t kLaterPercent = 75;  // where the progress of all passes but the first begins

    struct TPassResult {
        EPass pass;
        EOutcome outcome;
        bool hasLeftOut = false;
        bool isDoubtful = false;     // another pass may find better
        bool mayHaveMissed = false;  // a side has run out of links after it had left some out
        size_t waiting[2] = {};
    };

    bool FindWay();
    TPassResult RunPass(EPass pass, int32_t firstPercent);
    bool Widen(TPassResult& result, EPass pass);
    bool TakesAvoidedLinks();
    void ReportFailure(const TPassResult& result) const;

    const TSearchContext& m_context;
    const TLeg& m_leg;
    CRoadNetwork m_network;
    std::optional<TWay> m_way;  // the cheapest of all passes
    std::optional<TPocket> m_pocket;
};
