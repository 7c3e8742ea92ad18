// What lies at a point, read from the tiles around it.
#pragma once

#include "SearchSys/src/Location/Steps/Places/PointCandidates.h"

class CPointSearch {
public:
    explicit CPointSearch(CSearchContext& context) : m_context(context) {}

    // The streets, points of interest or postcodes around the reference point. For a request for the current area, the
    // nearest street with its house there or, when none is within reach, only the area.
    [[nodiscard]] bool StepSearchByPoint();
    // A street that a search for a text has moved to a point of interest comes to lie on its nearest link there, with
    // house and postcode. It stays as it is when there is none.
    void CompleteMarkedResult();

private:
    // NoResult for what is not listed.
    IReader::TReadMapError MakeResult(const TPointCandidate& candidate, TLocationData& item);
    bool ReadName(const TPointCandidate& candidate, z48PWString& name);
    bool AddHouseNumber(const TPointCandidate& street, uint8_t country, z48PWString& text);
    bool AddResults(std::span<const TPointCandidate> candidates);
    bool Fail();

    CSearchContext& m_context;
    TPointQuery m_query;
    z48PWString m_postcode;
    TLinkAllData m_link;
};
