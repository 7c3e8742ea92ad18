/*
 * Reads the texts of a map point and puts them together for labels, for search and for one-line
 * descriptions. GetName and GetFullName keep their results in a cache that is made on first use,
 * and CNameReading decides when a failed reading is tried again. HasText searches both cached
 * names and, where local names are shown, the other variants of the first one. GetString bypasses
 * the cache and reads the map on each call.
 */
#include "Engine/MapRes/NodData.h"

#include "Platform/Core/Log.h"
#include "Platform/Text/Folding.h"
#include "Platform/Text/Script.h"

namespace {

// Leaves the main name of a text such as "Name (Old name)" or "Name, District". Names that run from right to left are
// read from their other end; those in Chinese, Japanese or Korean also end at a blank.
void CutToMainName(z48PWString& name) {
    // The first character alone decides whether a blank ends the name.
    const bool isCJK = IsCJKChar(name[0]);
    const z48PWTextRef ends = isCJK ? u" ([,;" : u"([,;";
    if (!HasRTLChar(name)) {
        name.CutAtCharSet(ends);
        return;
    }
    name.TrimLeftToCharSet(ends);
    // The blank next to the mark may be left over at the start. For CJK names the blank is itself
    // one of the ends.
    if (!isCJK) name.TrimLeft();
}

// "[a;b]" becomes "[b ;a]".
void ReverseBracketed(z48PWString& text) {
    z48std::deque<z48PWString> pieces;
    text.Split(&pieces, u";[]", true);
    z48PWString reversed;
    for (auto piece = pieces.rbegin(); piece != pieces.rend(); ++piece) {
        if (piece != pieces.rbegin()) reversed.Append(u" ;");
        reversed.Append(*piece);
    }
    reversed.Trim();
    text.Format(u"[%s]", reversed.c_str());
}

void ReportUnusualLength(const z48PWStringBase& name) {
    constexpr int32_t kUsual = 255;
    const auto length = static_cast<int32_t>(name.GetLength());
    if (length > kUsual) Z48_LOG(Error, "Unusually long string with length %d - %s", length, z48PAString(name).c_str());
}

}  // namespace

CNodData::TNames& CNodData::GetNames() {
    if (!m_pName) m_pName = std::make_unique<TNames>();
    return *m_pName;
}

z48PWTextRef CNodData::GetName(CMapDB& map) {
    TNames& cached = GetNames();
    const bool isSettled = cached.readingShown.Settle([&] { return ReadName(map, cached.shown); });
    // Null means not settled yet, while a point known to have no name gives an empty text. The
    // text belongs to the cache, so ClearName ends its life.
    return isSettled ? z48PWTextRef(cached.shown) : nullptr;
}

bool CNodData::ReadName(CMapDB& map, z48PWString& name) const {
    if (nameCount == 0) return false;
    name = map.ReadString_Offbrd(names[0], stringTile, CMapDB::EMarkedPart::Drop);
    // Taken before the cut, so a text that is nothing but a bracket still counts as read and is
    // not asked for again.
    const bool hasName = !name.IsEmpty();
    ReportUnusualLength(name);
    CutToMainName(name);
    return hasName;
}

z48PWTextRef CNodData::GetFullName(CMapDB& map) {
    TNames& cached = GetNames();
    // The answer is not needed: a partly read name is returned as it is, and a later call
    // completes it once a retry is due.
    cached.readingFull.Settle([&] { return ReadFullName(map, cached.full); });
    return cached.full;
}

bool CNodData::ReadFullName(CMapDB& map, z48PWString& name) const {
    bool hasAll = true;
    // A retry starts from nothing, or the texts of the last attempt would be doubled.
    name.Clear();
    for (size_t i = 0; i < nameCount; ++i) {
        // Three texts A, B and C become "A B", a carriage return and "C". The separator is added
        // before the reading, so it stays even when that text fails.
        if (i > 0) name.Append(i == 1 ? u" " : u"\r");
        const std::span<const TNameVariant> variants = map.ReadStringVariants(names[i], stringTile);
        if (!Z48_LOG_UNLESS(!variants.empty(), "Reading of a string from the cache failed!")) {
            hasAll = false;
            continue;
        }
        z48PWString text(variants.front().text);
        StrOps::RemoveMarkedPart(text);
        name.Append(text);
        ReportUnusualLength(name);
    }
    return hasAll;
}

bool CNodData::HasText(CMapDB& map, z48PWTextRef text) {
    // Both calls are made for the cache alone. They also make sure that m_pName exists for the
    // next lines.
    GetName(map);
    GetFullName(map);
    if (m_pName->shown.FindNoCase(text) >= 0 || m_pName->full.FindNoCase(text) >= 0) return true;
    // Where the map shows the local names, users still type those that they know.
    if (nameCount == 0 || map.GetWantedLanguage(0).language != TLanguageCode::Pack("qaa")) return false;
    return std::ranges::any_of(map.ReadStringVariants(names[0], stringTile), [&](const TNameVariant& variant) {
        return z48PWString(variant.text).FindNoCase(text) >= 0;
    });
}

void CNodData::GetString(CMapDB& map, z48PWStringBase& text, CMapDB::EMarkedPart markedPart) const {
    if (nameCount == 0) return;
    text.Assign(map.ReadString_Offbrd(names[0], stringTile, markedPart));
    // An empty text is only an error when the string has no variants at all.
    if (text.IsEmpty() && map.ReadStringVariants(names[0], stringTile).empty())
        Z48_LOG(Error, "Reading of node string failed!");
    // This blank is added even if neither an area nor a second text follows.
    text.Append(u" ");
    if (adminArea != kNone) {
        z48PWString area;
        const TAdminTextForm form = {.style = TAdminTextForm::List,
                                     .dropRepeated = true,
                                     .dropMarkedPart = markedPart == CMapDB::EMarkedPart::Drop};
        map.GetAdminAreaName(adminArea, stringTile, form, area);
        text.Append(area);
    }
    if (nameCount < 2) return;
    z48PWString more(map.ReadString_Offbrd(names[1], stringTile, markedPart));
    // The bracketed list is turned round only without an area, with marked parts dropped, and for
    // right-to-left or CJK text.
    const bool isReversed = adminArea == kNone && markedPart == CMapDB::EMarkedPart::Drop && more.FindChar(u'[') >= 0 &&
                            (HasRTLChar(more) || std::ranges::any_of(more.View(), IsCJKChar));
    if (isReversed) ReverseBracketed(more);
    text.Append(more);
}
