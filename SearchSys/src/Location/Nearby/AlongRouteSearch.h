// The points of interest within a corridor along a route, in the order in which one comes by. Their distances are those
// along the route, and their texts begin with the side on which they lie, "<< " or ">> ".
//
// A point that is near several links is listed where the route comes nearest to it. One that lies beyond the end of a
// link is held back, since the next link may come nearer.
#pragma once

#include "SearchSys/src/Location/Nearby/RouteAhead.h"
#include "SearchSys/src/Location/Nearby/SearchWords.h"
#include "SearchSys/src/Location/ResultTexts.h"

class CAlongRouteSearch {
public:
    CAlongRouteSearch(CSearchContext& context, const TRouteAhead& route, const TPoiFilter::TCategories& categories)
        : m_context(context),
          m_route(route),
          m_wanted{.categories = &categories},
          m_words(context),
          m_texts(context.map) {}

    void SearchPOIAlongRoute();

private:
    using TPoiId = std::pair<TTileId, uint32_t>;
    using TPois = z48std::map<TPoiId, TPoiStructLink>;

    bool Search();
    bool SearchLink(const TLinkAhead& link);
    bool FitLinkPoints(const TLinkAhead& link);
    recti GetPolylineRect(int32_t radius);
    bool ReadRecords(int32_t radius);
    bool HasWords(const TPoiStructLink& poi);
    void MergeHeldBack();
    void TakeRecords(int32_t endOfLink);
    static void KeepNearest(TPois& pois, const TPoiStructLink& poi);
    z48PWString MakeText(const TPoiStructLink& poi);
    bool IsComplete() const;
    bool AddResults();

    CSearchContext& m_context;
    const TRouteAhead& m_route;
    const TPoiFilter m_wanted;
    CSearchWords m_words;
    CResultTexts m_texts;

    // Lengths are those of the map's plane; see CSearchContext::ToMetres.
    int32_t m_travelled = 0;  // up to the link in hand
    z48std::vector<vec2i> m_points;
    z48std::vector<int32_t> m_lengths;  // up to each point
    z48std::vector<TPoiStructLink> m_records;
    TPois m_heldBack;
    TPois m_found;
    z48std::map<TPoiId, bool> m_haveWords;  // those of the search
};
