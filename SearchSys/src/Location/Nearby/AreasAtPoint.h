// The administrative areas in which a place lies: those of the road or town that is nearest to it.
#pragma once

#include "SearchSys/src/Location/SearchContext.h"

class CAreasAtPoint {
public:
    explicit CAreasAtPoint(CSearchContext& context) : m_context(context) {}

    // Those of the reference point become the results.
    bool SearchAdminAroundPoint();

    // Places are absolute. A search that is extended goes on far from all roads.

    // Puts them in front of the results, the country first. None for a place that lies in none.
    [[nodiscard]] bool WalkAdminAreasAtPoint(const vec2i& place, bool extend);
    // Whether the area that the request has chosen is one of them.
    [[nodiscard]] bool IsInInputArea(const vec2i& place, bool extend, bool& isInside);

private:
    template <class Visit>
    bool Walk(const vec2i& place, bool extend, Visit visit);

    CSearchContext& m_context;
};
