/*
 * Turns the UTF-8 cells of a table into UTF-16, with a lone "-" read as empty text.
 */
#include "sample/map/region/TableWords.h"

#include "Platform/Text/StrOps.h"

std::u16string ReadText(const std::string& text) {
    if (text == "-") return {};
    // UTF-16 does not need more units than UTF-8 has bytes: "ä" is two bytes and one unit.
    std::u16string wide(text.size(), 0);
    const auto size = static_cast<uint32_t>(text.size());
    wide.resize(z48Utf8ToUtf16(text.data(), size, wide.data(), size));
    return wide;
}
