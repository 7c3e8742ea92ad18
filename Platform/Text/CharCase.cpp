/*
 * Expands ranges of cased letters into paged look-up tables at compile time, and finds letters by
 * binary search in a sorted list of ranges.
 */
#include "Platform/Text/CharCase.h"

#include <algorithm>
#include <iterator>

#include "Platform/Text/UnitRange.h"

namespace {

struct TCaseRange {
    uint16_t first;
    uint16_t last;
    uint8_t step;
    int32_t delta;
};

#include "Platform/Text/CharRanges.inc"

template <size_t N>
consteval z48CharCase::TTable BuildTable(const TCaseRange (&ranges)[N]) {
    z48CharCase::TTable table{};
    // Page 0 stays all zero for units without another case, so pages are given out from 1.
    uint8_t pages = 1;
    for (const TCaseRange& range : ranges) {
        for (uint32_t unit = range.first; unit <= range.last; unit += range.step) {
            uint8_t& page = table.pageOf[unit >> 8];
            if (page == 0) page = pages++;  // more than kPages does not compile
            // Negative deltas wrap: -32 is stored as 0xFFE0, and 0x61 + 0xFFE0 cut to 16 bits is
            // 0x41.
            table.delta[page][unit & 0xFF] = static_cast<uint16_t>(range.delta);
        }
    }
    return table;
}

}  // namespace

constinit const z48CharCase::TTable z48CharCase::g_toLower = BuildTable(kToLower);
constinit const z48CharCase::TTable z48CharCase::g_toUpper = BuildTable(kToUpper);

bool z48iswalpha(char16_t unit) {
    const TUnitRange* range =
        std::lower_bound(std::begin(kLetters), std::end(kLetters), unit,
                         [](const TUnitRange& letters, char16_t wanted) { return letters.last < wanted; });
    return range != std::end(kLetters) && range->first <= unit;
}
