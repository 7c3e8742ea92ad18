// The house with the number that has been typed, or the next to it, in the street that has been chosen. In address mode
// all its houses whose numbers begin so.
#pragma once

#include "SearchSys/src/Location/Steps/StepTokens.h"
#include "SearchSys/src/Location/Steps/Streets/HousesOfLink.h"
#include "SearchSys/src/Location/Steps/Streets/InputStreet.h"

class CHouseNumberStep {
public:
    CHouseNumberStep(CSearchContext& context, const CStepTokens& tokens);

    [[nodiscard]] bool StepSearchByHouseNr();

private:
    // The links of that name in one area. A street of the same name in the next town is another.
    struct TStreet {
        z48PWString areas;
        // From the reference point, in map units.
        bool isNear = false;
        int32_t distance = INT32_MAX;  // of the nearest one with houses
        double extent = 0;             // to the side of the smallest square that holds them all
        uint32_t deviation = UINT32_MAX;
        TLocationData best{};
    };

    bool ChooseStreet();
    bool SearchLinks();
    bool TakeLinks(CLinksAround& links);
    const TStreet* GetStreet() const;
    bool ReadName(const TLinkAllData& link, TTileId nameTile);
    bool TakeLink(CLinksAround& links);
    TStreet& AddToStreet(const TLinkAllData& link, const z48PWString& areas);
    bool ListHouses(const CHousesOfLink& houses, const z48PWString& street);
    bool IsListed(const z48PWStringBase& number) const;
    TLocationData MakeResult(const CHousesOfLink& houses, const THouse& house, std::u16string_view unit,
                             const z48PWString& street) const;
    bool Finish();

    CSearchContext& m_context;
    const CStepTokens& m_tokens;
    const bool m_isListing;
    TInputStreet m_chosen;
    z48PWString m_wording;  // which its name is to hold, where it has several

    z48PWString m_name;      // of the link at hand, in that wording
    int32_t m_language = 0;  // and which that is
    z48std::vector<TStreet> m_streets;
};
