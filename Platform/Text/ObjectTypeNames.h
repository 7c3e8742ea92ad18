// The names of places' categories in the language tables.
#pragma once

#include <cstdint>

// The id of the string that names the category, -1 when it has none: callers then show the stored text. Kinds 9 and 20
// have a table of their own.
int32_t GetObjectTypeStringId(int32_t code, int32_t kind = -1);
