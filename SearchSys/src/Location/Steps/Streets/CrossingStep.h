// The streets that meet the one that has been chosen, each once, behind a result for that street itself.
#pragma once

#include "SearchSys/src/Location/Steps/StepTokens.h"
#include "SearchSys/src/Location/Steps/Streets/InputStreet.h"

class CCrossingStep {
public:
    CCrossingStep(CSearchContext& context, const CStepTokens& tokens);

    [[nodiscard]] bool AddressSearchCrossing();

private:
    struct TWaitingLink {
        TLinkRef link;
        vec2i junction{};      // at which it has been reached, absolute
        bool isWalked = true;  // when it is of the street; otherwise its own tile tells whether it is
    };

    bool AddressSearchCrossing_AddCrossBaseResult();
    bool FindLinksOfStreet();
    bool CollectCrossings();
    void FollowStreet(const TLinkRoutingData& route);
    bool TakeCrossing(const vec2i& junction);
    bool IsSameStreetName(std::u16string_view name) const;
    bool IsCrossingFiltered(std::u16string_view name) const;

    CSearchContext& m_context;
    const z48PWString m_filter;  // as names are searched
    TInputStreet m_street;
    z48std::vector<TWaitingLink> m_waiting;
    z48std::unordered_set<uint64_t> m_visited;
    z48std::vector<z48PWString> m_found;  // as names are searched
    TLinkAllData m_link;
};
