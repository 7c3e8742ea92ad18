// Makes landmarks of the locations that a search has found.
#pragma once

#include "Engine/ApiImpl/Values/LandmarkImpl.h"

class CLocationItemView;
class IUIString;

// What a result hands on to the next step of a guided search, kept among the texts of its landmark. -1 for none.
struct TExtendedSearchData {
    static TExtendedSearchData Of(const z48ApiImpl::CLandmarkImpl& landmark);
    void PutInto(z48ApiImpl::CLandmarkImpl& landmark) const;

    int32_t area;
    int32_t country;
    int32_t level;
};

class CSearchModelHelper {
public:
    // Without strings addresses, towns and postcodes get no description.
    explicit CSearchModelHelper(const IUIString* strings) : m_strings(strings) {}

    // Also for results on a link.
    void SetIconForAll() { m_bIconForAll = true; }

    // Addresses go this way, too. The fields are those of ISearchResultSource. The first result of a search for
    // crossings is their street: it gets no position, and those after it take their texts from it.
    void FillLandmarkFromPOI(const CLocationItemView& item, z48ApiImpl::CLandmarkImpl& landmark, uint32_t fields);

private:
    void FillTexts(const CLocationItemView& item, z48ApiImpl::CLandmarkImpl& landmark) const;
    void JoinCrossing(const CLocationItemView& item, z48ApiImpl::CLandmarkImpl& landmark);

    const IUIString* m_strings;
    z48ApiImpl::CLandmarkImpl m_street;
    bool m_bIconForAll = false;
};
