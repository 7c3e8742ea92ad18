// The step for houses in a street that knows each of them by its place. A house has a number of up to four parts, such
// as lane, alley, house and what follows; the map parts them by carriage returns.
#pragma once

#include "SearchSys/src/Location/SearchContext.h"

class CNumberPoints {
public:
    CNumberPoints(CSearchContext& context, const z48PWString& typed);

    [[nodiscard]] bool StepSearchByHouseNrInRecord();

private:
    void SplitHouseNumberTokens(const z48PWString& typed);
    bool FindHouseNumberRange();
    bool ListHouseNumberRanges();
    // The lower, the nearer to what has been typed.
    uint64_t ScoreHouseNumberRange(std::u16string_view number) const;
    bool HasAllParts(z48PWString number) const;
    TLocationData MakeHouseRangeResult(const TLocRecord::TPoint& house) const;
    z48PWTextRef ReadNumber(const TLocRecord::TPoint& house) const {
        return m_context.reader.ReadString(house.text, {});
    }

    CSearchContext& m_context;
    z48std::vector<z48PWString> m_parts;  // that have been typed
    TLocRecord m_street;
};
