/*
 * Cuts the text of a request into words and tests whether the text of a record contains them. The
 * constructor normalizes the text, writes it back to the request and splits it. Each word is kept
 * twice: in m_words with its number flags, and at the same index in m_forms, spelled as it would
 * stand in a name. MatchPoiText and AreAllIn compare the forms and share m_name and the other
 * members as scratch space, so one object can't serve two threads at once.
 */
#include "SearchSys/src/Location/Nearby/SearchWords.h"

#include <algorithm>

#include "Platform/Text/NumberText.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

// Punctuation parts words, except for the dash within a house number.
z48PWString NormalizeWords(std::u16string_view text) {
    z48PWString form;
    size_t begin = 0;
    for (size_t i = 1; i + 1 < text.size(); ++i) {
        // For "Main-St 12-14" only the second dash stands between digits. "Main-St 12" and "14"
        // are normalized apart and the dash is put back between them.
        if (text[i] != u'-' || !z48IsDigit(text[i - 1]) || !z48IsDigit(text[i + 1])) continue;
        form.Append(NameParts::Normalize(text.substr(begin, i - begin))).AppendChar(u'-');
        begin = i + 1;
    }
    return form + NameParts::Normalize(text.substr(begin));
}

// One letter in front of a number is dropped; two make a name of it.
void ClassifyWord(TLocationSearchToken& word) {
    const std::u16string_view text = word.text.View();
    const auto digits = static_cast<size_t>(std::ranges::count_if(text, z48IsDigit<char16_t>));
    const size_t others = text.size() - digits;
    // True when all other characters stand before the first digit. So "12" is a plain number, "A4"
    // becomes "4" and "AB12" stays a name, while "ABC12", "12a" and "12-14" are numbers to be
    // matched exactly.
    const bool endsInDigits = text.find_first_of(u"0123456789") == others;
    if (digits == 0 || (endsInDigits && others == 2)) return;
    word.flags = TLocationSearchToken::IsNumber;
    if (!endsInDigits || others > 2) {
        word.flags |= TLocationSearchToken::IsExact;
    } else if (others == 1) {
        word.text.Format(u"%d", word.text.ToInt(1));
    }
}

bool HasSearchWord(std::u16string_view text, std::u16string_view word, bool whole) {
    // A hit inside a word doesn't end the search: in "berlin in" the word "in" is passed over at 4
    // and accepted at 7. The word must not be empty.
    for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
        const size_t end = at + word.size();
        // Each character of a script without blanks is a word.
        const bool begins = at == 0 || text[at - 1] == u' ' || NameParts::IsIdeograph(text[at - 1]);
        if (begins && (!whole || end == text.size() || text[end] == u' ' || NameParts::IsIdeograph(word.back()))) {
            return true;
        }
    }
    return false;
}

}  // namespace

CSearchWords::CSearchWords(CSearchContext& context)
    : m_wholeWords(context.input.WantsWholeWords()), m_needsOwnWord(context.edition.needsOwnWord) {
    z48PWString& text = context.input.text;
    text = NormalizeWords(text);
    SplitSearchWords(text);
}

void CSearchWords::SplitSearchWords(std::u16string_view text) {
    constexpr size_t kMostWords = 10, kLongestWord = 29;
    for (size_t at = text.find_first_not_of(u' '); at != text.npos && m_words.size() < kMostWords;) {
        size_t end = at + 1;
        // A word ends at a blank, behind an ideograph or at 29 characters. The rest of a longer
        // one becomes the next word, so 40 characters give 29 and 11.
        while (end < text.size() && end - at < kLongestWord && text[end] != u' ' &&
               !NameParts::IsIdeograph(text[end - 1])) {
            ++end;
        }
        TLocationSearchToken& word = m_words.emplace_back();
        word.text = text.substr(at, end - at);
        ClassifyWord(word);
        // Taken after ClassifyWord, so that a dropped letter is missing here too.
        m_forms.push_back(word.text);
        m_forms.back().ReplaceChars(u"-", u' ');
        at = text.find_first_not_of(u' ', end);
    }
}

bool CSearchWords::MatchPoiText(z48PWTextRef text, const TPoiStruct& record) {
    const std::u16string_view name = NameParts::GetBaseName(text.View());
    std::u16string_view areas = text.View().substr(name.size());
    // The last lines name the categories.
    m_address.Clear();
    // A point of interest has one line for its category and one more for a subcategory. They are
    // moved from the areas to m_address, where a match counts as much as one in the name.
    for (int32_t lines = LocationKind::IsPoi(record.type) ? 1 + (record.subCategory != 0) : 0; lines > 0; --lines) {
        const size_t line = areas.rfind(u'\r');
        if (line == areas.npos) break;
        m_address.AppendChar(u' ').Append(areas.substr(line + 1));
        areas = areas.substr(0, line);
    }
    m_name = name;
    m_areas = areas;
    for (z48PWString* part : {&m_name, &m_areas, &m_address}) CMapDB::NormalizeName(*part, false);

    bool hasHouse = record.type == TPoiStruct::kLink && record.houseNumberKey != TLinkRef::kNone;
    bool hasOwnWord = false;
    for (size_t i = 0; i < m_words.size(); ++i) {
        const auto isIn = [&](const z48PWString& part) { return HasSearchWord(part, m_forms[i], m_wholeWords); };
        if (isIn(m_name) || isIn(m_address)) {
            hasOwnWord = true;
        } else if (!isIn(m_areas)) {
            // A house on the link excuses one number that is found nowhere. On "Main Street" with
            // a house, "Main 12" passes, but "Main 12 14" fails at 14, as the excuse is used up.
            if (!(m_words[i].flags & TLocationSearchToken::IsNumber) || !std::exchange(hasHouse, false)) return false;
        }
    }
    return hasOwnWord || (!m_needsOwnWord && m_words.size() != 1);
}

bool CSearchWords::AreAllIn(z48PWTextRef text) {
    m_name = text;
    CMapDB::NormalizeName(m_name, false);
    // The beginning of a word is enough here, even if the request wants whole words.
    return std::ranges::all_of(m_forms, [&](const z48PWString& word) { return HasSearchWord(m_name, word, false); });
}
