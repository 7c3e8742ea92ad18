// The case of 16-bit units after Unicode, the same on every machine and under every process locale. Searches ask for
// every unit they pass, so this is a look-up and no call.
#pragma once

#include <cstdint>

namespace z48CharCase {

// What to add to a unit for its other case. Most of the 256 pages hold no cased letter and share page 0.
struct TTable {
    static constexpr int kPages = 21;

    constexpr char16_t Map(char16_t unit) const {
        return static_cast<char16_t>(unit + delta[pageOf[unit >> 8]][unit & 0xFF]);
    }

    uint8_t pageOf[256];
    uint16_t delta[kPages][256];
};

extern const TTable g_toLower;
extern const TTable g_toUpper;

}  // namespace z48CharCase

inline char16_t z48towlower(char16_t unit) {
    return z48CharCase::g_toLower.Map(unit);
}
inline char16_t z48towupper(char16_t unit) {
    return z48CharCase::g_toUpper.Map(unit);
}
// A letter, or a mark that belongs to one.
bool z48iswalpha(char16_t unit);

// The narrow families know the case of ASCII only.
constexpr char z48tolower(char byte) {
    return byte >= 'A' && byte <= 'Z' ? static_cast<char>(byte + 32) : byte;
}
constexpr char z48toupper(char byte) {
    return byte >= 'a' && byte <= 'z' ? static_cast<char>(byte - 32) : byte;
}
