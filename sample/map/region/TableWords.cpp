#include "sample/map/region/TableWords.h"

#include "Platform/Text/StrOps.h"

std::vector<std::string> SplitAt(const std::string& text, const std::string& separator) {
    std::vector<std::string> parts;
    size_t begin = 0;
    for (size_t end; (end = text.find(separator, begin)) != text.npos; begin = end + separator.size()) {
        parts.push_back(text.substr(begin, end - begin));
    }
    parts.push_back(text.substr(begin));
    return parts;
}

std::u16string ReadText(const std::string& text) {
    if (text == "-") return {};
    std::u16string wide(text.size(), 0);
    const auto size = static_cast<uint32_t>(text.size());
    wide.resize(z48Utf8ToUtf16(text.data(), size, wide.data(), size));
    return wide;
}
