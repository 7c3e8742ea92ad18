// A search for a text without the index of locations: through the points and then the streets of the tiles around the
// reference point. It serves where a map has tiles but no location files.
#pragma once

#include "SearchSys/src/Location/Nearby/NearestTiles.h"
#include "SearchSys/src/Location/Nearby/SearchWords.h"
#include "SearchSys/src/Location/ResultTexts.h"

class CProximitySearch {
public:
    explicit CProximitySearch(CSearchContext& context) : m_context(context), m_words(context), m_texts(context.map) {}

    void SearchLocationsProximity();

private:
    bool Search();
    bool SearchPoints(const recti& rect);
    bool IsListed(const TPoiStruct& point) const;
    bool SearchStreets(recti rect);
    bool SearchStreetsOf(TTileId tile);
    bool PlaceHouse(const TLinkRef& link, TLocationData& item, bool& hasHouse);
    bool Add(TLocationData& item);
    bool HasEnough() const;

    CSearchContext& m_context;
    CSearchWords m_words;
    CResultTexts m_texts;
    z48PWString m_text;  // of the record in hand
    z48std::vector<TPoiStruct> m_pieces;
    TLinkAllData m_link;
};

// Of the pieces of a street that meet end to end one stays: in the middle of them all, with the house that one of them
// has.
void MergeLinks(const CWGS84Utils& distances, z48std::vector<TPoiStruct>& pieces);
