#include "Platform/IO/SystemPath.h"

namespace {

// Whether a surrogate stands there, of the half that begins with the given second byte.
bool IsSurrogate(std::string_view text, char half) {
    return text.size() >= 3 && text[0] == '\xED' && (text[1] & '\xF0') == half;
}

uint32_t GetSurrogateBits(std::string_view text) {
    return (text[1] & 0x0Fu) << 6 | (text[2] & 0x3Fu);
}

}  // namespace

z48PSystemPath::z48PSystemPath(z48PWTextRef path) {
    AssignW(path);
    if (FindChar('\xED') < 0) return;
    // The engine's UTF-8 has the two surrogates of a character one by one, that of the system the character itself,
    // which is shorter.
    char* to = Units().data();
    for (std::string_view rest = *this; !rest.empty();) {
        if (IsSurrogate(rest, '\xA0') && IsSurrogate(rest.substr(3), '\xB0')) {
            const uint32_t character = 0x10000 + (GetSurrogateBits(rest) << 10 | GetSurrogateBits(rest.substr(3)));
            *to++ = static_cast<char>(0xF0 | character >> 18);
            *to++ = static_cast<char>(0x80 | (character >> 12 & 0x3F));
            *to++ = static_cast<char>(0x80 | (character >> 6 & 0x3F));
            *to++ = static_cast<char>(0x80 | (character & 0x3F));
            rest.remove_prefix(6);
        } else {
            *to++ = rest.front();
            rest.remove_prefix(1);
        }
    }
    SetLength(static_cast<int32_t>(to - c_str()));
}
