/*
 * Splits one line of pairs into a map in a single pass from left to right. Each round finds a
 * key-value separator, then the end of its value, and starts the next key one character behind
 * that end.
 */
#include "Platform/Internet/KeyValueText.h"

#include "Platform/Text/StrOps.h"

namespace {

z48PAString GetLowerPart(std::string_view text) {
    z48PAString part(z48Trimmed(text));
    part.MakeLower();
    return part;
}

}  // namespace

void ParseKeyValueText(z48PStringMap& pairs, z48PATextRef text, char pairSeparator, char keyValueSeparator) {
    constexpr size_t kNone = std::string_view::npos;
    const std::string_view all = text.View();
    const auto isQuoted = [&](size_t separator) { return separator + 1 < all.size() && all[separator + 1] == '"'; };
    const auto findValueEnd = [&](size_t separator) {
        // The closing quote ends a quoted value, so "Old Town" keeps its blank.
        return isQuoted(separator) ? all.find('"', separator + 2) : all.find(pairSeparator, separator);
    };

    size_t separator = all.find(keyValueSeparator);
    if (separator == kNone) return;
    const size_t firstGap = all.find(pairSeparator);
    // In "ok id=7" the gap at 2 lies before the separator at 5, so the key begins at 3. Without a
    // gap it begins at 0.
    size_t begin = firstGap < separator ? firstGap + 1 : 0;
    size_t end = findValueEnd(separator);
    while (end != kNone) {
        const z48PAString key = GetLowerPart(all.substr(begin, separator - begin));
        pairs[key] = isQuoted(separator) ? z48PAString(z48Trimmed(all.substr(separator + 2, end - separator - 2)))
                                         : GetLowerPart(all.substr(separator + 1, end - separator - 1));
        begin = end + 1;
        separator = all.find(keyValueSeparator, begin);
        if (separator == kNone) return;
        end = findValueEnd(separator);
    }
    // The last value has no pair separator behind it and takes the rest of the text.
    if (separator == 0) return;
    pairs[GetLowerPart(all.substr(begin, separator - begin))] = GetLowerPart(all.substr(separator + 1));
}

z48PAString GetMapValue(const z48PStringMap& pairs, z48PATextRef key) {
    const auto found = pairs.find(z48PAString(key));
    return found == pairs.end() ? z48PAString() : found->second;
}
