/*
 * Builds the text of weather station codes and encyclopedia links in strings that the caller
 * provides.
 */
#include "Engine/MapRes/WebLinks.h"

void MakeWeatherStationCode(uint64_t number, z48PWStringBase& code) {
    constexpr int32_t kDigitBits = 6;
    code.Clear();
    // Takes the lowest six bits first and inserts at the front, so the highest digit leads: 133
    // gives "25", and 0 an empty code.
    for (; number != 0; number >>= kDigitBits) {
        const auto digit = static_cast<char16_t>(number & ((1 << kDigitBits) - 1));
        const char16_t unit = static_cast<char16_t>(digit + (digit < 10 ? u'0' : u'A'));
        code.Insert({&unit, 1}, 0);
    }
}

void MakeEncyclopediaLink(z48PWStringBase& name, z48PWTextRef site) {
    // Done before the site is inserted, so that only the name is changed.
    name.ReplaceAll(u" ", u"_");
    name.Insert(site, 0);
}
