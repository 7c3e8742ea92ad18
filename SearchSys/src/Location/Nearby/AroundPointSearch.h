// The points of interest around the reference point, the nearest first.
#pragma once

#include "SearchSys/src/Location/Nearby/NearestTiles.h"
#include "SearchSys/src/Location/Nearby/SearchWords.h"
#include "SearchSys/src/Location/ResultTexts.h"

class CAroundPointSearch {
public:
    // The context is kept by reference and the categories by their address, so both must outlive
    // the search.
    CAroundPointSearch(CSearchContext& context, const TPoiFilter::TCategories& categories)
        : m_context(context), m_wanted{.categories = &categories}, m_words(context), m_texts(context.map) {}

    void SearchPOIAroundPoint();

private:
    bool Search();
    bool IsListed(const TPoiStruct& poi) const;
    bool Take(const CNearestPois::TPoi& poi);
    // May also tell pois to leave out simple points from now on.
    bool HasEnough(CNearestPois& pois);

    CSearchContext& m_context;
    const TPoiFilter m_wanted;
    CSearchWords m_words;
    CResultTexts m_texts;
    // Set at the start of Search; IsListed depends on it.
    recti m_rect;
    // Reused for each point, so Take clears it first.
    z48PWString m_text;
    bool m_takesOnlyImportant = false;
};
