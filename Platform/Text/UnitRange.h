// A row of the generated tables of characters: 16-bit units from one to another.
#pragma once

#include <cstdint>

struct TUnitRange {
    uint16_t first;
    uint16_t last;
};
