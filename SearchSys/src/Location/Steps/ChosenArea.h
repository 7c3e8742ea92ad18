// Where is the area now that somebody has chosen? An update of the map moves its record, and may remove it.
#pragma once

#include "SearchSys/src/Location/SearchContext.h"

// Corrects the area of the request. False when the map no longer has it, or can't be read.
[[nodiscard]] bool FindChosenArea(CSearchContext& context);
