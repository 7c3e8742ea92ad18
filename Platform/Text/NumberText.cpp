/*
 * Turns the start of a narrow or wide text into a number and stops at the first unit that cannot
 * belong to it. The integer and floating readers pass over leading blanks first, the hexadecimal
 * one does not. The templates are defined here, so the char and char16_t forms instantiated at the
 * end are the ones other sources can link to.
 */
#include "Platform/Text/NumberText.h"

#include <cstdlib>
#include <limits>

#include "Platform/Text/CLocale.h"

namespace {

template <class Char>
std::basic_string_view<Char> SkipBlanks(std::basic_string_view<Char> text) {
    size_t count = 0;
    while (count < text.size() && (text[count] == ' ' || (text[count] >= '\t' && text[count] <= '\r'))) ++count;
    return text.substr(count);
}

}  // namespace

template <class Char>
int64_t z48ParseInteger(std::basic_string_view<Char> text) {
    using Limits = std::numeric_limits<int64_t>;
    text = SkipBlanks(text);
    const bool negative = !text.empty() && text[0] == '-';
    if (negative || (!text.empty() && text[0] == '+')) text.remove_prefix(1);

    int64_t value = 0;  // counted downwards, where there is room for one more
    for (Char unit : text) {
        if (!z48IsDigit(unit)) break;
        const int digit = unit - '0';
        // Division rounds towards zero, which makes the test exact: after 922337203685477580 a
        // digit 8 still fits and gives the minimum, while a 9 saturates.
        if (value < (Limits::min() + digit) / 10) return negative ? Limits::min() : Limits::max();
        value = value * 10 - digit;
    }
    if (negative) return value;
    // The minimum has no positive counterpart, so "9223372036854775808" without a minus becomes
    // the maximum.
    return value == Limits::min() ? Limits::max() : -value;
}

template <class Char>
double z48ParseDouble(std::basic_string_view<Char> text) {
    text = SkipBlanks(text);
    // The largest double has 309 digits before its point; what follows a thousand no longer counts.
    char number[1000];
    size_t length = 0;
    for (; length < text.size() && length < sizeof number - 1; ++length) {
        const Char unit = text[length];
        // Wide units past 'z' could lose bits in the cast below and pass for digits.
        if (unit <= ' ' || unit > 'z') break;
        number[length] = static_cast<char>(unit);
    }
    if (length == 0) return 0.0;
    number[length] = 0;
    // strtod takes its decimal point from the locale, so the scope must last until the call
    // returns.
    const z48PCLocaleScope locale;
    return strtod(number, nullptr);
}

template <class Char>
uint32_t z48ParseHex(std::basic_string_view<Char> text) {
    uint32_t value = 0;
    for (Char unit : text) {
        const int digit = z48HexDigit(unit);
        if (digit < 0) break;
        value = value * 16 + static_cast<uint32_t>(digit);
    }
    return value;
}

template int64_t z48ParseInteger(std::string_view);
template int64_t z48ParseInteger(std::u16string_view);
template double z48ParseDouble(std::string_view);
template double z48ParseDouble(std::u16string_view);
template uint32_t z48ParseHex(std::string_view);
template uint32_t z48ParseHex(std::u16string_view);
