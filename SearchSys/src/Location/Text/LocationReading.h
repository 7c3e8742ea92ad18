// Reads the candidates that have been chosen, and makes results of them.
#pragma once

#include "SearchSys/src/Location/ResultPlace.h"
#include "SearchSys/src/Location/ResultTexts.h"
#include "SearchSys/src/Location/Text/ImportantLocations.h"
#include "SearchSys/src/Location/Text/SortIndex.h"

class CLocationReading {
public:
    CLocationReading(CSearchContext& context, const TTextSearch& search, CImportantLocations& important);

    [[nodiscard]] bool ReadLocationsSL(std::span<const TLocSortIndex> index);

private:
    enum class EOutcome : uint8_t { Ready, LeftOut, Failed };

    EOutcome ReadRecord(const TLocationKey& key);
    EOutcome PlaceOnLink(const TLinkRef& link, TLocationData& item);
    EOutcome PlaceAtHouse(TLocationData& item);
    bool Read(const TLocSortIndex& entry);

    CSearchContext& m_context;
    const TTextSearch& m_search;
    CImportantLocations& m_important;
    // The phone's list of points of interest alone has all with a token in their names at the top.
    const bool m_marksNames;
    CResultTexts m_texts;
    CResultPlace m_place;
    TLocRecord m_record;
    z48PWString m_text;
};
