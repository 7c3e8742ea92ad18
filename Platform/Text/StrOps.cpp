/*
 * Handles zero-terminated UTF-16 and byte strings through raw pointers: measures, copies,
 * searches, compares and splits them, and converts times and doubles. The C string comparisons run
 * through Order, which takes the sort key of a unit as a parameter, while those for views of known
 * length run through OrderNoCase; both reduce the result to -1, 0 or 1. Functions that write
 * without a capacity or span leave the room to the caller. No state is kept here between calls:
 * z48wcstok stores its position in the caller's context.
 */
#include "Platform/Text/StrOps.h"

#include <cstdio>
#include <cstring>

#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Text/CLocale.h"
#include "Platform/Text/CharSet.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/SString.h"

namespace {

using Traits = std::char_traits<char16_t>;

int32_t Sign(int32_t difference) {
    return (difference > 0) - (difference < 0);
}

int32_t Plain(char16_t unit) {
    return unit;
}

int32_t Lower(char16_t unit) {
    return z48towlower(unit);
}

// Bytes beyond ASCII come before all others.
int32_t Lower(char byte) {
    // The cast gives the same order whether char is signed or not: as int8_t, 0xC3 is -61 and
    // sorts before 'a', which is 97.
    return static_cast<int8_t>(z48tolower(byte));
}

// Compares two C strings over at most count units.
template <class Char, class Key>
int32_t Order(const Char* a, const Char* b, size_t count, Key key) {
    for (; count > 0; --count, ++a, ++b) {
        const int32_t difference = *a == *b ? 0 : key(*a) - key(*b);
        // Two zero units end the comparison as equal. When just one string ends, the keys differ
        // at that place, so the loop does not run past a terminator.
        if (difference || !*a) return Sign(difference);
    }
    return 0;
}

template <class Char>
int32_t OrderNoCase(std::basic_string_view<Char> a, std::basic_string_view<Char> b) {
    for (size_t i = 0; i < a.size() && i < b.size(); ++i) {
        const int32_t difference = a[i] == b[i] ? 0 : Lower(a[i]) - Lower(b[i]);
        if (difference) return Sign(difference);
    }
    // Zero units are ordinary content here, and the length decides after a common beginning: "ab"
    // sorts before "abc".
    return (a.size() > b.size()) - (a.size() < b.size());
}

}  // namespace

uint32_t z48wcslen(const char16_t* text) {
    return static_cast<uint32_t>(Traits::length(text));
}

char16_t* z48wcscpy(char16_t* to, const char16_t* from) {
    return Traits::move(to, from, Traits::length(from) + 1);
}

char16_t* z48wcsncpy(char16_t* to, const char16_t* from, uint32_t count) {
    const size_t length = z48PWTextRef(from, count).size();
    // The length is measured before anything moves, so source and destination may overlap.
    Traits::move(to, from, length);
    to[length] = 0;
    return to;
}

char16_t* z48wcscat(char16_t* to, const char16_t* from) {
    z48wcscpy(to + Traits::length(to), from);
    return to;
}

const char16_t* z48wcschr(const char16_t* text, char16_t unit) {
    // The search includes the terminator, so looking for unit 0 finds the end of the text instead
    // of null.
    return Traits::find(text, Traits::length(text) + 1, unit);
}

const char16_t* z48wcsrchr(const char16_t* text, char16_t unit) {
    const size_t found = std::u16string_view(text, Traits::length(text) + 1).rfind(unit);
    return found == std::u16string_view::npos ? nullptr : text + found;
}

const char16_t* z48wcspbrk(const char16_t* text, const char16_t* set) {
    const z48PCharSet<char16_t> members(set);
    for (; *text; ++text) {
        if (members.Has(*text)) return text;
    }
    return nullptr;
}

const char16_t* z48wcsstr(const char16_t* text, const char16_t* pattern) {
    // An empty text yields null even for an empty pattern; in any other text an empty pattern is
    // found at the start.
    const size_t found = *text ? std::u16string_view(text).find(pattern) : std::u16string_view::npos;
    return found == std::u16string_view::npos ? nullptr : text + found;
}

int32_t z48wcscmp(const char16_t* a, const char16_t* b) {
    return Order(a, b, SIZE_MAX, Plain);
}

int32_t z48wcsncmp(const char16_t* a, const char16_t* b, uint32_t count) {
    return Order(a, b, count, Plain);
}

int32_t z48wcsicmp(const char16_t* a, const char16_t* b) {
    return z48wcsnicmp(a, b, UINT32_MAX);
}

int32_t z48wcsnicmp(const char16_t* a, const char16_t* b, uint32_t count) {
    // Lower is overloaded and cannot be passed by name to a template; the lambda picks the
    // overload.
    return Order(a, b, count, [](char16_t unit) { return Lower(unit); });
}

int32_t z48stricmp(const char* a, const char* b) {
    return z48strnicmp(a, b, UINT32_MAX);
}

int32_t z48strnicmp(const char* a, const char* b, uint32_t count) {
    return Order(a, b, count, [](char byte) { return Lower(byte); });
}

int32_t z48CompareNoCase(std::u16string_view a, std::u16string_view b) {
    return OrderNoCase(a, b);
}

int32_t z48CompareNoCase(std::string_view a, std::string_view b) {
    return OrderNoCase(a, b);
}

// Splits the text in place. Pass the text first and null afterwards, to go on from *context. With
// "a,,b" and "," the calls answer "a", "b" and then null, because runs of delimiters are skipped.
char16_t* z48wcstok(char16_t* text, const char16_t* delimiters, char16_t** context) {
    const z48PCharSet<char16_t> members(delimiters);
    char16_t* token = text ? text : *context;
    while (*token && members.Has(*token)) ++token;
    char16_t* end = token;
    while (*end && !members.Has(*end)) ++end;
    *context = end;
    if (end == token) return nullptr;
    // At the end of the text the context stays on the terminator, so that the next call finds
    // nothing.
    if (*end) {
        *end = 0;
        ++*context;
    }
    return token;
}

char16_t* z48wcsdup(const char16_t* text) {
    const size_t size = (Traits::length(text) + 1) * sizeof(char16_t);
    void* copy = z48PHeapAllocate(size);
    return copy ? static_cast<char16_t*>(std::memcpy(copy, text, size)) : nullptr;
}

uint32_t z48wcsftime(char16_t* to, uint32_t capacity, const char16_t* format, const tm& time) {
    if (capacity == 0) return 0;
    to[0] = 0;
    const z48PAText<256> narrowFormat(format);
    char text[1024];
    const z48PCLocaleScope locale;
    const size_t length = strftime(text, sizeof text, narrowFormat.c_str(), &time);
    // The converter needs limit + 1 units, hence capacity - 1. A capacity of 1 is kept out because
    // limit 0 would make it answer the needed length without writing.
    return length > 0 && capacity > 1 ? z48Utf8ToUtf16(text, static_cast<uint32_t>(length), to, capacity - 1) : 0;
}

double StrToDouble(const char* text) {
    return text ? z48ParseDouble(std::string_view(text)) : 0.0;
}

double StrToDoubleW(const char16_t* text) {
    return text ? z48ParseDouble(std::u16string_view(text)) : 0.0;
}

char* DoubleToText(double value, std::span<char> to) {
    if (to.empty()) return to.data();
    // Must precede snprintf, which takes the decimal separator of "%f" from the current locale.
    const z48PCLocaleScope locale;
    const int length = snprintf(to.data(), to.size(), "%f", value);
    if (length < 0 || static_cast<size_t>(length) >= to.size()) to[0] = 0;  // half a number is another number
    return to.data();
}
