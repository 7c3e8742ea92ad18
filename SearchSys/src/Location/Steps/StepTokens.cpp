/*
 * Cuts the text of a request into the words that are searched for. For houses and crossings
 * SplitStreetTokens takes over and leaves the word list empty; otherwise ApplyRules sets
 * m_hasIdeographs, and CutTokens, which has to follow it, adds to that flag and fills the list.
 * SplitTaiwanAddress first puts blanks behind the units that CTaiwanUnits accepts and then goes
 * the same way.
 */
#include "SearchSys/src/Location/Steps/StepTokens.h"

#include <algorithm>

#include "Platform/Text/NumberText.h"
#include "SearchSys/src/Location/Words/CJAdminRules.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

constexpr std::u16string_view kStepSeparators = u" .<>\a;[](),\r\n/";

// "12-14"
bool IsNumberWithDash(std::u16string_view text) {
    // "12-14" counts and so does "-5", but "12" and "12-" don't, since some dash has to be
    // followed by a digit.
    const auto isDashAndDigit = [](char16_t first, char16_t second) { return first == u'-' && z48IsDigit(second); };
    return text.find_first_not_of(u"0123456789-") == text.npos &&
           std::ranges::adjacent_find(text, isDashAndDigit) != text.end();
}

// Tells which units of an address come in their order. Each part is a bit, the larger the later it stands.
class CTaiwanUnits {
public:
    // What has been chosen already is not typed again.
    explicit CTaiwanUnits(uint32_t level)
        : m_current(level < 2    ? kCounty
                    : level == 2 ? kDistrict
                                 : 0),
          m_seen(level < 2    ? 0
                 : level == 2 ? kCounty
                              : kCounty | kDistrict) {}

    static bool IsUnit(char16_t unit) { return kAreas.find(unit) != kAreas.npos || GetPart(unit) != 0; }

    // Whether a part ends with it. One can't end that is too short.
    bool Take(char16_t unit, bool mayEnd) {
        if (const uint32_t part = GetPart(unit)) {
            // A part ends only while the sum of what has been seen is below its own bit. With
            // county and district seen, 3, a road (4) is taken and makes it 7; a second road is
            // not, as 7 is not below 4, but a number (64) still is.
            const bool ends = mayEnd && m_seen < part;
            m_seen += ends ? part : 0;
            m_current = part;
            return ends;
        }
        if (!mayEnd || m_seen > m_current) return false;
        m_seen += m_current;
        // After the county the district is awaited, and after that no area.
        m_current = m_current == kCounty ? kDistrict : 0;
        return true;
    }

private:
    static constexpr uint32_t kCounty = 1, kDistrict = 2;
    static constexpr std::u16string_view kAreas = u"縣市區鄉鎮";

    static uint32_t GetPart(char16_t unit) {
        // Road, section, alley, lane, number, and what follows that.
        static constexpr std::u16string_view kParts[] = {u"道街村路", u"段", u"衖", u"巷", u"號", u"之"};
        for (size_t i = 0; i < std::size(kParts); ++i) {
            // The parts get 4, 8, 16, 32, 64 and 128 in their order, all above the 1 and 2 of the
            // areas.
            if (kParts[i].find(unit) != kParts[i].npos) return 2 * kDistrict << i;
        }
        return 0;
    }

    // The area awaited next, or the bit of the last part met.
    uint32_t m_current;
    // Sum of the bits taken, which starts with those of the areas chosen before.
    uint32_t m_seen;
};

}  // namespace

bool CStepTokens::SplitStepTokens(bool isForAreas) {
    m_text = m_context.input.text;
    m_list.clear();
    if (SplitStreetTokens()) return true;
    m_text.Trim();
    if (!ApplyRules()) return false;
    CutTokens(!isForAreas);
    FinishStepTokens();
    return true;
}

bool CStepTokens::SplitStreetTokens() {
    if (!m_context.input.Has(TSearchInput::HouseNumbers | TSearchInput::Crossings)) return false;
    const int32_t end = m_text.FindChar(u'\r');
    // "12\rMain Street" gives "12" as typed and the rest as the street. Without a carriage return
    // nothing counts as typed and the whole text is the street.
    m_typed = m_text.Left(std::max(end, 0));
    m_street = m_text.Mid(end + 1);
    m_typed.Trim();
    m_street.Trim();
    return true;
}

// The words that they make of the text are not wanted; a country that it begins with is.
bool CStepTokens::ApplyRules() {
    z48PWString text = m_text;
    TCJSearch search;
    if (!CCJAdminRules(m_context).ApplyCJAdminRules(text, search)) return m_context.Fail(TAlgErrors::SearchFailed);
    m_hasIdeographs = search.areRulesApplied;
    return true;
}

void CStepTokens::CutTokens(bool byCharacters) {
    const std::span<char16_t> units = m_text.Units();
    for (int32_t i = 1; i < m_text.GetLength(); ++i) {
        // "Baden-Baden" becomes two words, while "12-14" keeps its dash. This changes m_text
        // itself, so GetText() shows the blanks too.
        if (m_text[i] == u'-' && !(z48IsDigit(m_text[i - 1]) && z48IsDigit(m_text[i + 1]))) units[i] = u' ';
        m_hasIdeographs |= NameParts::IsIdeograph(m_text[i]);
    }
    const auto standsAlone = [&](char16_t unit) {
        return byCharacters && m_hasIdeographs && NameParts::IsIdeograph(unit);
    };
    const auto endsWord = [&](char16_t unit) {
        return standsAlone(unit) || kStepSeparators.find(unit) != kStepSeparators.npos;
    };
    m_list.clear();
    for (std::u16string_view rest = m_text.View(); !rest.empty() && m_list.size() < kMost;) {
        const bool isCharacter = standsAlone(rest[0]);
        // A word ends in front of its separator, which then comes up as a piece of length 0.
        // AddToken needs that to close a phrase, and max() below still takes one character off, or
        // the loop would not end.
        const size_t length =
            isCharacter ? 1 : static_cast<size_t>(std::ranges::find_if(rest, endsWord) - rest.begin());
        AddToken(rest.substr(0, length), isCharacter);
        rest.remove_prefix(std::max<size_t>(length, 1));
    }
}

void CStepTokens::AddToken(std::u16string_view piece, bool isCharacter) {
    using Token = TLocationSearchToken;
    Token token;
    token.text = piece.substr(0, token.text.GetCapacity() - 1);
    token.text.Trim();
    if (IsNumberWithDash(token.text)) {
        token.flags = Token::HasDash;
    } else {
        CMapDB::NormalizeName(token.text, true);
    }
    if (token.text.IsEmpty()) {
        // Cut by characters, "中山 路" gives three joined words, and the blank marks 山 as the end of
        // a phrase, so that 路 doesn't continue it.
        if (!m_list.empty() && m_list.back().flags & Token::IsJoined) m_list.back().flags |= Token::EndsPhrase;
        return;
    }
    if (isCharacter) token.flags |= Token::IsJoined;
    // Counts the words kept. CAddressCandidates falls back on it when words have equally many
    // hits.
    token.index = static_cast<uint16_t>(m_list.size());
    m_list.push_back(std::move(token));
}

// The address step lists all that there is for an empty word.
void CStepTokens::FinishStepTokens() {
    const TSearchInput& input = m_context.input;
    if (!input.Has(TSearchInput::AddressMode) || !input.Has(TSearchInput::kAddressSteps) || !m_list.empty()) return;
    m_list.emplace_back().flags = TLocationSearchToken::IsNumber | TLocationSearchToken::IsOfStep;
}

bool CStepTokens::SplitTaiwanAddress() {
    TSearchInput& input = m_context.input;
    m_text = input.text;
    m_text.Trim();
    CTaiwanUnits units(input.area.level);
    for (int32_t at = 0, from = 0; at < m_text.GetLength(); ++at) {
        // One that follows another at once belongs to a name.
        if (!CTaiwanUnits::IsUnit(m_text[at])) continue;
        // As from lies behind the last unit met, taken or not, the second of two units in a row is
        // passed over.
        const bool isFirstOfPart = at == from;
        from = at + 1;
        if (isFirstOfPart || !units.Take(m_text[at], at > 1 && m_text[at - 1] != u' ')) continue;
        // Leaves at on the new blank, so the loop goes on behind it. 忠孝路12號 becomes 忠孝路 12號, as
        // the blank at the end is trimmed below.
        m_text.Insert(u" ", ++at);
    }
    m_text.Trim();
    // Later steps read the text from the request, so it has to match the words.
    input.text = m_text;
    m_list.clear();
    if (!ApplyRules()) return false;
    CutTokens(false);
    return true;
}
