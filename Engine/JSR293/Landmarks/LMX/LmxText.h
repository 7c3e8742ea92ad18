// Texts as they stand between the tags of an exchange document.
#pragma once

#include <string>

#include "Platform/Core/Z48Std.h"

using TLmxText = std::basic_string<char16_t, std::char_traits<char16_t>, z48std::allocator<char16_t>>;

// With references for '&', '<' and '>', and for a blank at either end, which a reader would drop. What XML has no way
// to say (control characters, halves of surrogate pairs) becomes U+FFFD.
TLmxText EscapeLmxText(std::u16string_view text);
// Resolves the five entities of XML and references by number. Any other '&' stays.
TLmxText UnescapeLmxText(std::u16string_view text);
