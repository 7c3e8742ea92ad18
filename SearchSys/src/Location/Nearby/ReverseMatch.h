// What is at the reference point: the nearest street, or the nearest point of interest.
#pragma once

#include "SearchSys/src/Location/ResultTexts.h"
#include "SearchSys/src/Location/SearchContext.h"

class CReverseMatch {
public:
    explicit CReverseMatch(CSearchContext& context) : m_context(context), m_texts(context.map) {}

    // False, and no hint, when the tiles can't be read; for a place north or west of the map also without an error.
    bool SearchForReverseMatch();

private:
    TLocationData MakeStreet();
    TLocationData MakePoi();
    int32_t ToMetres(int32_t length) const;

    CSearchContext& m_context;
    CResultTexts m_texts;
    TNearestObjects m_nearest;
};
