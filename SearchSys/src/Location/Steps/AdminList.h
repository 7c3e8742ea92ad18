// How the areas that a step has found are handed out.
#pragma once

#include "SearchSys/src/Location/SearchResults.h"

namespace AdminList {

// Without what stands in brackets before it: "[CHE] Schweiz".
std::u16string_view GetBareName(std::u16string_view name);

void SortByDistance(z48std::vector<TAdminData>& areas);
void SortByBareName(z48std::vector<TAdminData>& areas);
// In a list that is sorted so, matches keep the names of the areas above them only where their own is not enough.
void TellNamesakesApart(z48std::vector<TAdminData>& areas);
// Puts the areas that only lie above a match first, and tells each entry the index of its parent; -1 for a top one.
void NumberAdminTree(CSearchResults& results);

}  // namespace AdminList
