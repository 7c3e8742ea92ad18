// One step of the guided search: somebody picks a country, an area in it, a street or a place in that, and then a house
// or a crossing. The request carries what has been picked so far; its scenario tells which step is wanted.
#pragma once

#include "SearchSys/src/Location/Steps/StepTokens.h"

class CStepSearch {
public:
    explicit CStepSearch(CSearchContext& context) : m_context(context), m_input(context.input), m_tokens(context) {}

    bool SearchLocationsStep();

private:
    bool RunStep();
    bool CheckInputArea();
    bool TakeCurrentArea(bool& isOnlyByPoint);
    bool SearchAreasAndPlaces();
    void OrderAreas();

    bool PreparePlaces();
    bool SearchPlaces();
    bool MayListByPoint(bool& mayDo);
    bool ListByPoint(bool& isEnough);
    void FinishPlaces();

    CSearchContext& m_context;
    TSearchInput& m_input;
    CStepTokens m_tokens;
};
