// Lists the countries or, when an area has been chosen, its parts.
#pragma once

#include "SearchSys/src/Location/Steps/StepTokens.h"

class CAreaStep {
public:
    CAreaStep(CSearchContext& context, const CStepTokens& tokens);

    // Adds them to the results as they come. Afterwards the request's area can be looked up in the tables of ranges.
    [[nodiscard]] bool StepSearchByAdmin();

private:
    // A record of the tree. Those of its parts lie from the first to the end.
    struct TArea : TAdminData {
        uint32_t firstPart = 0;
        uint32_t depth = 0;  // below the chosen one

        uint32_t GetEnd() const { return static_cast<uint32_t>(offset) + size; }
    };

    bool CheckCountry();
    bool ListCountries();
    bool ListParts();
    bool ListForAddress(const TArea& chosen);
    bool ListForGuidance(const TArea& chosen);
    // The entries of its matches name that offset as their parent's.
    bool SearchAdminSubTree(const TArea& parent, uint32_t shownParent, bool& hasMatch);
    bool AddToTree(TArea& area, bool hasMatchBelow);

    bool Read(uint32_t offset, TArea& area);
    bool ReadPart(const TArea& parent, uint32_t offset, TArea& part);
    bool Matches(std::u16string_view name) const;
    bool MatchAdminName(TAdminData& area) const;
    bool Add(TAdminData& area);

    CSearchContext& m_context;
    TSearchInput& m_input;
    const CStepTokens& m_tokens;
    const bool m_hasText;
    z48PWString m_allNames;  // of the area that was read last
    uint32_t m_matches = 0;
};
