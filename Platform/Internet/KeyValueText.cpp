#include "Platform/Internet/KeyValueText.h"

namespace {

z48PAString TrimPart(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r\n";
    const size_t begin = std::min(text.find_first_not_of(kBlanks), text.size());
    return z48PAString(z48PATextRef(text.substr(begin, text.find_last_not_of(kBlanks) + 1 - begin)));
}

z48PAString ToLower(z48PAString text) {
    for (char& unit : text.Units()) {
        if (unit >= 'A' && unit <= 'Z') unit = static_cast<char>(unit - 'A' + 'a');
    }
    return text;
}

}  // namespace

void ParseKeyValueText(z48PStringMap& pairs, z48PATextRef text, char pairSeparator, char keyValueSeparator) {
    constexpr size_t kNone = std::string_view::npos;
    const std::string_view all = text.View();
    const auto isQuoted = [&](size_t separator) { return separator + 1 < all.size() && all[separator + 1] == '"'; };
    const auto findValueEnd = [&](size_t separator) {
        return isQuoted(separator) ? all.find('"', separator + 2) : all.find(pairSeparator, separator);
    };

    size_t separator = all.find(keyValueSeparator);
    if (separator == kNone) return;
    const size_t firstGap = all.find(pairSeparator);
    size_t begin = firstGap < separator ? firstGap + 1 : 0;
    size_t end = findValueEnd(separator);
    while (end != kNone) {
        const z48PAString key = ToLower(TrimPart(all.substr(begin, separator - begin)));
        pairs[key] = isQuoted(separator) ? TrimPart(all.substr(separator + 2, end - separator - 2))
                                         : ToLower(TrimPart(all.substr(separator + 1, end - separator - 1)));
        begin = end + 1;
        separator = all.find(keyValueSeparator, begin);
        if (separator == kNone) return;
        end = findValueEnd(separator);
    }
    if (separator == 0) return;
    pairs[ToLower(TrimPart(all.substr(begin, separator - begin)))] = ToLower(TrimPart(all.substr(separator + 1)));
}

z48PAString GetMapValue(const z48PStringMap& pairs, z48PATextRef key) {
    const auto found = pairs.find(z48PAString(key));
    return found == pairs.end() ? z48PAString() : found->second;
}
