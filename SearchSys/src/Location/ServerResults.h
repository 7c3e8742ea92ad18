// What a search at the map server has found, as it sends it.
#pragma once

#include "SearchSys/src/Common/ServerPieces.h"
#include "SearchSys/src/Location/SearchContext.h"

// The lists get what was read until a failure, too.
bool ReadServerResults(z48PStream& from, CSearchResults& results, TSearchStatus& status);
// The type and the results' mask of the request tell what the lists are about.
bool WriteServerResults(z48PStream& to, CSearchResults& results, const TSearchStatus& status,
                        const TSearchInput& request, const TServerForm& form);
