/*
 * Converts texts to the form they have between XML tags, and back. EscapeLmxText keeps surrogate
 * pairs whole and replaces single units where needed; UnescapeLmxText tries a reference at each
 * '&' and otherwise copies one unit. Both use kEntities, where the entities that are also written
 * have to come first.
 */
#include "Engine/JSR293/Landmarks/LMX/LmxText.h"

#include <algorithm>

#include "Engine/JSR293/Landmarks/LMX/LmxParser.h"
#include "Platform/Text/NumberText.h"
#include "Platform/Text/SString.h"

namespace {

constexpr struct {
    std::u16string_view reference;
    char16_t character;
} kEntities[] = {{u"&amp;", u'&'}, {u"&lt;", u'<'}, {u"&gt;", u'>'}, {u"&quot;", u'"'}, {u"&apos;", u'\''}};
constexpr size_t kWrittenEntities = 3;  // quotes need none between tags
constexpr size_t kLongestReference = 16;
constexpr char32_t kFirstPair = 0x10000;
constexpr char32_t kLastCharacter = 0x10FFFF;

bool IsXmlCharacter(char32_t code) {
    if (code < u' ') return code == u'\t' || code == u'\n' || code == u'\r';
    return code < 0xD800 || (code >= 0xE000 && code <= 0xFFFD) || (code >= kFirstPair && code <= kLastCharacter);
}

bool StartsWithPair(std::u16string_view text) {
    return text.size() >= 2 && (text[0] & 0xFC00) == 0xD800 && (text[1] & 0xFC00) == 0xDC00;
}

void AppendEscaped(TLmxText& text, char16_t unit) {
    for (const auto& entity : std::span(kEntities, kWrittenEntities)) {
        if (entity.character != unit) continue;
        text += entity.reference;
        return;
    }
    text += IsXmlCharacter(unit) ? unit : u'\uFFFD';
}

void AppendCharacter(TLmxText& text, char32_t code) {
    // U+1F600 less 0x10000 is 0xF600. Its upper bits, 0x3D, give D83D, and the lower ten, 0x200,
    // give DE00.
    if (code >= kFirstPair) text += static_cast<char16_t>(0xD800 + ((code - kFirstPair) >> 10));
    text += static_cast<char16_t>(code >= kFirstPair ? 0xDC00 + (code & 0x3FF) : code);
}

// Of "&lt;", "&#60;" or "&#x3C;". 0 for what is no reference.
char32_t ResolveReference(std::u16string_view reference) {
    for (const auto& entity : kEntities) {
        if (entity.reference == reference) return entity.character;
    }
    if (!reference.starts_with(u"&#")) return 0;
    const int base = reference.starts_with(u"&#x") ? 16 : 10;
    reference.remove_prefix(base == 16 ? 3 : 2);
    reference.remove_suffix(1);
    char32_t code = 0;
    for (const char16_t unit : reference) {
        const int digit = z48HexDigit(unit);
        // Testing the value before it is multiplied keeps it within 32 bits however many digits
        // follow. For "&#x3C;" it goes from 3 to 3 * 16 + 12 = 60, which is '<'.
        if (digit < 0 || digit >= base || code > kLastCharacter) return 0;
        code = code * base + digit;
    }
    return IsXmlCharacter(code) ? code : 0;
}

}  // namespace

TLmxText EscapeLmxText(std::u16string_view text) {
    TLmxText escaped;
    for (size_t i = 0; i < text.size(); ++i) {
        if (StartsWithPair(text.substr(i))) {
            // The extra step passes over the second half of the pair, which would become U+FFFD by
            // itself.
            escaped += text.substr(i++, 2);
        } else if ((i == 0 || i + 1 == text.size()) && CLmxParser::kBlanks.find(text[i]) != text.npos) {
            z48PWText<kLongestReference> reference;
            // A space at the start is written as "&#32;", so " a b" becomes "&#32;a b"; the blank
            // in the middle stays.
            reference.Format(u"&#%d;", static_cast<int32_t>(text[i]));
            escaped += reference.View();
        } else {
            AppendEscaped(escaped, text[i]);
        }
    }
    return escaped;
}

TLmxText UnescapeLmxText(std::u16string_view text) {
    TLmxText plain;
    while (!text.empty()) {
        // The ';' has to be among the first 16 units, so a lone '&' does not cause a search
        // through the whole text.
        const size_t end = text[0] == u'&' ? text.substr(0, kLongestReference).find(u';') : text.npos;
        const char32_t code = end == text.npos ? 0 : ResolveReference(text.substr(0, end + 1));
        AppendCharacter(plain, code ? code : text[0]);
        // What was resolved is not looked at again: "&amp;lt;" becomes "&lt;" and not '<'.
        text.remove_prefix(code ? end + 1 : 1);
    }
    return plain;
}
