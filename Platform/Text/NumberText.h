// Numbers out of wide and narrow texts, read as the C library does under the "C" locale: leading blanks and a sign may
// stand before the number and anything behind it. A text that starts with none gives 0.
#pragma once

#include <cstdint>
#include <string_view>

// Saturates.
template <class Char>
int64_t z48ParseInteger(std::basic_string_view<Char> text);

template <class Char>
double z48ParseDouble(std::basic_string_view<Char> text);

// The leading hexadecimal digits, neither blanks nor sign nor "0x"; wraps.
template <class Char>
uint32_t z48ParseHex(std::basic_string_view<Char> text);

template <class Char>
constexpr bool z48IsDigit(Char unit) {
    return unit >= '0' && unit <= '9';
}

// The digit's value, or -1.
template <class Char>
constexpr int z48HexDigit(Char unit) {
    if (z48IsDigit(unit)) return unit - '0';
    if (unit >= 'a' && unit <= 'f') return unit - 'a' + 10;
    if (unit >= 'A' && unit <= 'F') return unit - 'A' + 10;
    return -1;
}
