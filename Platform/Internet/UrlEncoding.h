// Percent-encoding of texts that travel in a URL.
#pragma once

#include <span>
#include <string_view>

#include "Platform/Text/TextRef.h"

class z48PAString;

// How far a conversion came: it ends early when the output is full or the input malformed.
struct z48PUrlProgress {
    size_t consumed = 0;
    size_t written = 0;
};

// Escapes blanks, '%', '+', controls and what is not ASCII; the separators of a URL pass.
z48PUrlProgress UrlEncode(std::span<char> to, std::string_view from);
// '+' is a blank too.
z48PUrlProgress UrlDecode(std::span<char> to, std::string_view from);

// The whole text, or false and an empty one.
bool UrlEncodeString(z48PATextRef from, z48PAString& to);
bool UrlDecodeString(z48PATextRef from, z48PAString& to);

// Escapes everything but ASCII letters and digits, with small hexadecimal digits.
z48PAString UrlEscapeA(z48PATextRef from);
