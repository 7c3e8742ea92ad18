// The parts of the text of a location, "Name [areas]\rmore", and the form in which they are compared with words.
#pragma once

#include <algorithm>
#include <span>
#include <string_view>

#include "Engine/MapRes/Data/MapDB.h"
#include "Platform/Text/Script.h"
#include "SearchSys/src/Common/MapRecords.h"

namespace NameParts {

using TView = std::u16string_view;

// Each is the whole text where that lacks the mark.
inline TView Before(TView text, char16_t first) {
    return text.substr(0, text.find(first));
}
inline TView Behind(TView text, char16_t last) {
    return text.substr(text.rfind(last) + 1);
}

inline TView GetBaseName(TView text) {
    return Before(text, u'[');
}
// Empty where it tells none.
inline TView GetAreas(TView text) {
    return text.find(u'[') == text.npos ? TView() : Before(Behind(text, u'['), u']');
}

inline z48PWString Normalize(TView text, bool keepPairs = false) {
    z48PWString form{z48PWTextRef(text)};
    CMapDB::NormalizeName(form, keepPairs);
    return form;
}

inline bool IsSeparator(char16_t unit) {
    return TView(u" ;-&([+/").find(unit) != TView::npos;
}
// Whether each word of a name has been typed, wholly or as far as its beginning; all in their normal forms.
inline bool IsWholeNameTyped(TView name, std::span<const z48PWString> typed, bool wholly) {
    for (size_t at = 0; at < name.size();) {
        if (IsSeparator(name[at])) {
            ++at;
            continue;
        }
        // The index may know a token by several words.
        size_t length = 0;
        for (const z48PWString& token : typed) {
            const size_t end = at + token.View().size();
            const bool isWhole = end >= name.size() || IsSeparator(name[end]);
            if (name.substr(at).starts_with(token.View()) && (isWhole || !wholly)) length = std::max(length, end - at);
        }
        if (length == 0) return false;
        for (at += length; at < name.size() && !IsSeparator(name[at]);) ++at;
    }
    return true;
}
// Words of these scripts are not parted by blanks.
inline bool IsIdeograph(char16_t unit) {
    return IsCJKChar(unit) && !IsHangulChar(unit);
}
inline bool IsHan(TView text) {
    return StrOps::GetScript(text) == TLanguageCode::Pack("Hani");
}
// Whether a word of a name begins there, as far as that token is concerned.
inline bool BeginsWord(TView name, size_t at, const TLocationSearchToken& token) {
    return at != name.npos && (at == 0 || token.flags & TLocationSearchToken::IsHan || IsSeparator(name[at - 1]));
}

}  // namespace NameParts
