/*
 * Picks the house number out of the tokens, then looks through the points of the street for it.
 * Tokens that name a section or lane are checked against the street first, so that their numbers
 * can't pass for that of the house.
 */
#include "SearchSys/src/Location/Text/StreetHouseNumber.h"

#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

// The last number that belongs to no section or lane. False when one that does is not the street's.
bool ChooseHouseNumber(const z48PWString& street, std::span<const TLocationSearchToken> tokens, bool isParted,
                       z48PWString& number) {
    using Token = TLocationSearchToken;
    for (size_t i = 0; i < tokens.size(); ++i) {
        const z48PWString word = NameParts::Normalize(tokens[i].text);
        const bool namesPart = word.View() == u"section" || word.View() == u"lane" || word.View() == u"non";
        const int32_t at = !isParted && namesPart && i + 1 < tokens.size() ? street.Find(word) : -1;
        if (at >= 0) {
            // Stepping on to the next token keeps it from being taken for the house: with "lane 5
            // 12" on a street that has a lane, 5 is compared and 12 is chosen.
            if (street.ToInt(at + word.GetLength()) != tokens[++i].text.ToInt()) return false;
        } else if (tokens[i].flags & (Token::IsNumber | Token::HasDash | Token::IsOfStep)) {
            number = z48PWTextRef(tokens[i].text);
        }
    }
    return true;
}

}  // namespace

bool FindStreetHouseNumber(IReader& reader, const TLocRecord& street, std::span<const TLocationSearchToken> tokens,
                           bool isParted, THouseOfStreet& house) {
    constexpr int64_t kFarthest = 50;
    house = {street.position, {}};
    z48PWString wanted;
    if (!ChooseHouseNumber(NameParts::Normalize(NameParts::Behind(street.text, u'[')), tokens, isParted, wanted)) {
        return false;
    }
    if (wanted.IsEmpty()) return true;

    // One more than the limit, so that a house exactly 50 away still passes. Of two equally far
    // the first stays: for 12, a 10 is kept when 14 follows.
    int64_t nearest = kFarthest + 1;
    for (const TLocRecord::TPoint& point : street.points) {
        z48PWString text(reader.ReadString(point.text, {}));
        text.ReplaceAll(u"\r", u"");
        z48PWString number = text;
        // "5號之3" becomes "5--3" and then "5-3", and "12號" ends as "12". The prefix shows the text
        // without these changes.
        number.ReplaceChars(u"號之NF", u'-');
        number.ReplaceAll(u"--", u"-");
        number.TrimRightChar(u'-');
        const bool isSame = number.View() == wanted.View();
        const int64_t difference = std::abs(int64_t{wanted.ToInt()} - number.ToInt());
        if (isSame || difference < nearest) {
            nearest = difference;
            house = {point.position, z48PWString(u"<") + text + u"> "};
        }
        if (isSame) break;
    }
    return nearest <= kFarthest;
}
