// How the steps of the address mode hand out what they have found.
#pragma once

#include "SearchSys/src/Location/SearchResults.h"

constexpr uint8_t kHouseRank = 2;  // of houses and crossings

// Each name once; the shorter first, which is nearer to what has been typed.
void OrderAddressResults(CSearchResults& results);
void OrderAddressAreas(CSearchResults& results);
// None has a distance. The subcategory of a street tells the next step whether it knows its houses by their places.
void FinishAddressResults(CSearchResults& results);
