// Lists the streets, points of interest or postcodes of the chosen area, those near the reference point first, and
// marks the parts of the area in which it has found some. First candidates are collected from all location files, by
// the cells in which they lie; then as many of them are read as it takes.
#pragma once

#include "SearchSys/src/Location/Steps/Places/PlaceCandidates.h"
#include "SearchSys/src/Location/Steps/StepTokens.h"

class CPlaceStep {
public:
    explicit CPlaceStep(CSearchContext& context) : m_context(context), m_ranges(context), m_found(context) {}

    // All that there are.
    [[nodiscard]] bool StepSearchByLsd();
    // Those that have all words.
    [[nodiscard]] bool StepSearchByIndex(const CStepTokens& tokens);

private:
    bool Collect();
    bool ReadCandidates(size_t limit);
    int32_t GetReachOf(const TLocationData& item) const;
    bool ReadCandidate(const TStepCandidate& candidate);
    bool TakeRecord(z48PWString& text, TLocationData& item);
    bool FitsText(TLocationData& item) const;
    void OrderWhileReading();
    void OrderResults();
    bool Fail();

    CSearchContext& m_context;
    const CStepTokens* m_tokens = nullptr;  // of a search for words
    CWantedRanges m_ranges;
    CStepCandidates m_found;

    z48PWString m_wording;  // which a name is to hold, where it has several
    TLocRecord m_record;
    bool m_hasNumberedStreets = false;
};
