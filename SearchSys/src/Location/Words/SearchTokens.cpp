/*
 * Splits the text of a search into tokens whose flags tell what kind of word each is, and makes
 * from a token the word that is looked up in the index. Single characters come first, then the
 * words of the text, once its punctuation has been folded into one mark. Empty and repeated tokens
 * are dropped last, because the checks before that need the neighbours as they were typed.
 */
#include "SearchSys/src/Location/Words/SearchTokens.h"

#include <algorithm>

#include "Platform/Text/NumberText.h"
#include "SearchSys/src/Location/Words/NameParts.h"

namespace {

using TToken = TLocationSearchToken;

constexpr char16_t kFoldedMark = 7;  // stands for all punctuation
constexpr char16_t kJoinMark = 8;
constexpr std::u16string_view kTokenSeparators = u" <>\u0007";

// A dash between digits belongs to a number. A slash behind one parts two, but for "12 1/2", which is told as 12.
z48PWString FoldPunctuation(std::u16string_view text) {
    constexpr std::u16string_view kPunctuation = u";[]()-,\r\n";
    z48PWString folded{z48PWTextRef(text)};
    const std::span<char16_t> units = folded.Units();
    for (size_t i = 0; i < units.size(); ++i) {
        // The tests read the text as it came, not the units that are being changed, so a mark
        // already written can't mislead them. "12-14" keeps its dash, "12-a" loses it.
        const bool isBehindDigit = i > 0 && z48IsDigit(text[i - 1]);
        const bool isInNumber = text[i] == u'-' && isBehindDigit && i + 1 < text.size() && z48IsDigit(text[i + 1]);
        const bool parts = text[i] == u'/' && isBehindDigit;
        if (parts || (!isInNumber && kPunctuation.find(text[i]) != kPunctuation.npos)) units[i] = kFoldedMark;
        // The four are " 1/2"; the blank behind stays and still parts the next word.
        if (isBehindDigit && text.substr(i).starts_with(u" 1/2 ")) std::fill_n(&units[i], 4, kFoldedMark);
    }
    folded.TrimLeftCharSet(kTokenSeparators);
    return folded;
}

// "12a" becomes 12. Other texts are numbers when one of their last two characters is a digit.
void MarkNumber(TToken& token) {
    // The text must not be empty. "12a" is cut to "12", "A40" stays and is exact, "12-14" gets
    // HasDash, and "12ab" is no number.
    const std::u16string_view text = token.text.View();
    const size_t length = text.size();
    const bool endsInDigit = z48IsDigit(text.back());
    if (!endsInDigit && (length < 2 || !z48IsDigit(text[length - 2]))) return;
    token.flags |= TToken::IsNumber;
    const bool hasDash = text.find(u'-') != text.npos;
    const int32_t number = token.text.ToInt();
    if (!hasDash && !endsInDigit && (number >= 1 || z48IsDigit(text[0]))) {
        token.text.Format(u"%d", number);
    } else if (text.find_first_not_of(u"0123456789-") != text.npos) {
        token.flags |= TToken::IsExact;
    } else if (hasDash) {
        token.flags |= TToken::HasDash;
    }
}

void CutCharacters(std::u16string_view text, z48std::vector<TToken>& tokens) {
    for (const char16_t& unit : text) {
        // Ends at the first unit that is no ideograph, so the joined tokens are one unbroken run
        // at the front of the list.
        if (!NameParts::IsIdeograph(unit) || tokens.size() == TSearchTokens::kMost) return;
        TToken& token = tokens.emplace_back();
        token.text = z48PWTextRef(&unit, 1);
        token.flags = TToken::IsJoined;
    }
}

// A join mark in front of a word is passed over, or else counts as punctuation behind an empty word.
void CutWords(z48PWString& folded, bool skipsJoinMarks, z48std::vector<TToken>& tokens) {
    constexpr size_t kLongestToken = 59;
    const std::u16string_view text = folded.View();
    for (size_t at = 0; at < text.size() && tokens.size() < TSearchTokens::kMost;) {
        if (text[at] == kJoinMark && skipsJoinMarks) {
            ++at;
        } else if (text[at] == kJoinMark) {
            // The word cut next is empty, as it starts at a separator now, and the word behind it
            // gets FollowsPunctuation.
            folded.Units()[at] = kFoldedMark;
        }
        // A longer word goes on in the next token: 70 units give one of 59 and one of 11.
        const std::u16string_view word =
            text.substr(at, std::min(text.find_first_of(kTokenSeparators, at) - at, kLongestToken));
        TToken& token = tokens.emplace_back();
        token.text = word;
        // Only the unit right in front counts: "(b" gets the flag, but ", b" has a blank there and
        // doesn't.
        if (at > 0 && text[at - 1] == kFoldedMark) token.flags |= TToken::FollowsPunctuation;
        if (NameParts::IsHan(word)) {
            token.flags |= TToken::IsHan;
        } else if (!word.empty()) {
            MarkNumber(token);
        }
        at = text.find_first_not_of(kTokenSeparators, at + word.size());
    }
}

// Without the empty ones and those that repeat another.
z48std::vector<TToken> KeepTokens(std::span<const TToken> cut) {
    z48std::vector<TToken> kept;
    for (size_t i = 0; i < cut.size(); ++i) {
        TToken token = cut[i];
        const std::u16string_view text = token.text.View();
        if (text.empty()) continue;
        // Characters are kept even when they repeat, since their order matters.
        if (!(token.flags & TToken::IsJoined)) {
            const auto isSame = [&](const TToken& other) { return NameParts::Normalize(other.text).View() == text; };
            const auto same = std::ranges::find_if(kept, isSame);
            if (same != kept.end()) {
                if (token.flags & TToken::IsNumber) same->flags |= TToken::IsRepeated;
                continue;
            }
            // In "frankfurt (frank)" the second word is marked. The neighbour is taken from the
            // cut tokens, as it may itself have been dropped from the kept ones.
            if (i > 0 && token.flags & TToken::FollowsPunctuation &&
                NameParts::Normalize(cut[i - 1].text).View().starts_with(text)) {
                token.flags |= TToken::RepeatsBeginning;
            }
        }
        // Counts without gaps and stays below kMost, so it can serve as a place in an array of
        // that size.
        token.index = static_cast<uint16_t>(kept.size());
        kept.push_back(token);
    }
    return kept;
}

}  // namespace

TSearchTokens SplitSearchTokens(const TTokenSource& source) {
    z48std::vector<TToken> cut;
    CutCharacters(source.characters.View(), cut);
    z48PWString folded = FoldPunctuation(source.text.View());
    // When characters are given they have taken their places first, and the words get what is left
    // up to kMost.
    CutWords(folded, !source.characters.IsNull(), cut);
    // A number alone is searched for as a word.
    if (cut.size() == 1) cut[0].flags &= ~(TToken::IsNumber | TToken::IsExact | TToken::HasDash);
    // Asked after a lone token has lost its number flags, so "12" by itself has no number.
    const bool hasNumber = std::ranges::any_of(cut, [](const TToken& token) { return token.flags & TToken::IsNumber; });
    return {KeepTokens(cut), hasNumber};
}

TIndexWord::TIndexWord(const TLocationSearchToken& token)
    : text(token.text.View().substr(0, kLongest)), isCut(token.text.GetLength() > kLongest) {
    // A number with a dash is looked up as it was typed. Whether the word was cut is judged by the
    // length before it is normalized.
    if (!(token.flags & TToken::HasDash)) CMapDB::NormalizeName(text, false);
}
