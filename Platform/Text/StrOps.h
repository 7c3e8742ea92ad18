// Operations on plain text arrays: zero-terminated UTF-16 strings, the conversions between UTF-16 and UTF-8, numbers,
// and the engine's own formatting and scanning.
#pragma once

#include <cstdint>
#include <ctime>
#include <span>
#include <string_view>

#include "Platform/Text/CharCase.h"
#include "Platform/Text/FormatArg.h"
#include "Platform/Text/TextRef.h"

class z48PWStringBase;

uint32_t z48wcslen(const char16_t* text);
char16_t* z48wcscpy(char16_t* to, const char16_t* from);
// The copy is terminated: the destination holds count + 1 units.
char16_t* z48wcsncpy(char16_t* to, const char16_t* from, uint32_t count);
char16_t* z48wcscat(char16_t* to, const char16_t* from);
const char16_t* z48wcschr(const char16_t* text, char16_t unit);
const char16_t* z48wcsrchr(const char16_t* text, char16_t unit);
const char16_t* z48wcspbrk(const char16_t* text, const char16_t* set);
const char16_t* z48wcsstr(const char16_t* text, const char16_t* pattern);
// -1, 0 or 1
int32_t z48wcscmp(const char16_t* a, const char16_t* b);
int32_t z48wcsncmp(const char16_t* a, const char16_t* b, uint32_t count);
int32_t z48wcsicmp(const char16_t* a, const char16_t* b);
int32_t z48wcsnicmp(const char16_t* a, const char16_t* b, uint32_t count);
int32_t z48stricmp(const char* a, const char* b);
int32_t z48strnicmp(const char* a, const char* b, uint32_t count);
int32_t z48CompareNoCase(std::u16string_view a, std::u16string_view b);
int32_t z48CompareNoCase(std::string_view a, std::string_view b);
// The text without the blanks, tabs and line ends around it.
constexpr std::string_view z48Trimmed(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r\n";
    const size_t first = text.find_first_not_of(kBlanks);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}
char16_t* z48wcstok(char16_t* text, const char16_t* delimiters, char16_t** context);
// An engine-heap copy, null when memory runs out. The caller frees it with z48PHeapFree.
char16_t* z48wcsdup(const char16_t* text);
uint32_t z48wcsftime(char16_t* to, uint32_t capacity, const char16_t* format, const tm& time);

// Both answer the units produced; with limit 0 nothing is written and the answer is what the text needs. A text that
// does not fit leaves the destination empty and answers 0. The destination holds limit + 1 units.
// Surrogates become UTF-8 one by one, as the engine's files and peers expect; both that form and the standard one are
// read. The UTF-16 text ends at a zero unit, while zero bytes are converted.
uint32_t z48Utf16ToUtf8(const char16_t* from, uint32_t count, char* to, uint32_t limit);
uint32_t z48Utf8ToUtf16(const char* from, uint32_t count, char16_t* to, uint32_t limit);

// The decimal separator is the point, whatever the process locale.
double StrToDouble(const char* text);
double StrToDoubleW(const char16_t* text);
char* DoubleToText(double value, std::span<char> to);  // empty when it does not fit

// The engine's wide format, a small printf:
//     %s text                %d %i %u %o integer ('o' is decimal too)   %x %X hexadecimal
//     %c unit                %f double, with 2 decimals if not told      %p pointer
// Width, '0', ' ' and '+' work for integers; there is no left justification. Integers have 32 bits, or 64 after "ll"
// or "I64". Answers the units written without the terminator, or size when the output was cut. With size 0 nothing is
// written and the answer is the length of the whole text.
uint32_t z48vsnwprintf(char16_t* to, uint32_t size, z48PWTextRef format, std::span<const z48PFormatArg> args,
                       char16_t decimalSeparator = u'.');

template <class... Args>
uint32_t z48snwprintf(char16_t* to, uint32_t size, const char16_t* format, const Args&... args) {
    const z48PFormatArg list[] = {args..., z48PFormatArg()};
    return z48vsnwprintf(to, size, format, {list, sizeof...(args)});
}

// Fills the placeholders of a text from a language, voice or map file ("%s", "%d", "%02d", "%.1f") with the arguments
// in their order. The text is not trusted: a placeholder of another type, or one too many, stays out of the result, and
// any other '%' is a plain character. True when the result is not empty.
bool z48FillPlaceholdersV(z48PWStringBase& result, z48PWTextRef text, std::span<const z48PFormatArg> args);

template <class... Args>
bool z48FillPlaceholders(z48PWStringBase& result, z48PWTextRef text, const Args&... args) {
    const z48PFormatArg list[] = {args..., z48PFormatArg()};
    return z48FillPlaceholdersV(result, text, {list, sizeof...(args)});
}
