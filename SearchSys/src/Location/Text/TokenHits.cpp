/*
 * Adds up, for each token, the bytes of the index lists it leads to, and puts the token with the
 * smallest sum in front. CountTokenHits has to run before ChooseLeader, which reads the sums it
 * leaves in the tokens. The lists are kept under the index that a token carries with it, so tokens
 * can change places without losing them.
 */
#include "SearchSys/src/Location/Text/TokenHits.h"

#include <algorithm>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Numbers.h"

bool CTokenHits::CountTokenHits() {
    for (TLocationSearchToken& token : m_search.tokens.list) {
        token.hits = 0;
        m_lists[token.index].clear();
        m_categories.AddCategoryIndexWords(token, m_context.input.WantsWholeWords());
    }
    // The files are the outer loop, which is what puts the lists of a token in the order of the
    // files.
    for (int32_t file = 0; file < m_context.files.GetCount(); ++file) {
        if (!m_context.SelectFile(file)) return false;
        for (TLocationSearchToken& token : m_search.tokens.list) {
            if (!CountInFile(token, file) || !m_context.GoesOn()) return false;
        }
    }
    m_context.progress.ReportProgress(6);
    return true;
}

// Far too many words begin with one letter.
bool CTokenHits::IsExact(const TIndexWord& word) const {
    const bool isOneCharacter = word.text.GetLength() == 1;
    if (m_search.cj.areRulesApplied) return isOneCharacter && m_search.cj.IsByCharacters();
    // A word that was cut is only the beginning of what was typed, so it can't be asked for as a
    // whole word.
    return isOneCharacter || (m_context.input.WantsWholeWords() && !word.isCut);
}

bool CTokenHits::CountInFile(TLocationSearchToken& token, int32_t file) {
    const TIndexWord word(token);
    if (word.text.IsEmpty()) return true;
    TLocIndexRange own;
    if (!m_index.Find(word.text, IsExact(word), own)) return false;
    z48std::vector<TLocIndexRange> categories;
    for (const z48PWText<12>& category : token.categoryWords) {
        TLocIndexRange index;
        if (!m_index.Find(category, true, index)) return false;
        Z48_ASSERT(index.last - index.first <= 1);
        if (index.last >= 0) categories.push_back(index);
    }
    // The flag stays on the token for the files that follow; whether this file has such a list is
    // told by hasCategories.
    if (!categories.empty()) token.flags |= TLocationSearchToken::IsCategory;
    return AddLists(token, own, {{}, file, false, !categories.empty()}) &&
           std::ranges::all_of(categories, [&](const auto& range) {
               return AddLists(token, range, {{}, file, true, true});
           });
}

bool CTokenHits::AddLists(TLocationSearchToken& token, const TLocIndexRange& range, TList list) {
    constexpr uint8_t kLongestCharacter = 4;
    for (int32_t number = range.first; number <= range.last; ++number) {
        if (!m_context.GoesOn() || !m_index.ReadLocIndexEntry(number, list.entry)) return false;
        if (token.flags & TLocationSearchToken::IsJoined && list.entry.nWordLength > kLongestCharacter) continue;
        // Added in 64 bits and held at the top of 32, as a sum that wrapped round would make a
        // frequent token look rare.
        token.hits = z48Saturate<uint32_t>(uint64_t{token.hits} + list.entry.nSize);
        m_lists[token.index].push_back(list);
    }
    return true;
}

// A number or a country leads only where nothing else can.
bool CTokenHits::ChooseLeader() {
    using Token = TLocationSearchToken;
    z48std::vector<Token>& tokens = m_search.tokens.list;
    m_search.areTokensReversed = false;
    if (tokens[0].flags & Token::IsJoined) return ChooseCharacter();

    z48std::vector<Token*> words, others;
    for (Token& token : tokens) {
        // A Han word without hits ends the search, while other words without hits just can't lead.
        if (token.hits == 0 && token.flags & Token::IsHan) return false;
        if (token.hits != 0) (token.flags & (Token::IsNumber | Token::IsCountry) ? others : words).push_back(&token);
    }
    if (words.empty()) {
        m_search.retry = TTextSearch::ERetry::NoneLeft;
        words = others;
    }
    if (words.empty()) return false;
    std::ranges::sort(words, {}, [](const Token* token) { return std::pair(token->hits, token->index); });
    // With hits of 40, 7 and 300 the 7 leads, and on the retry with the second rarest the 40.
    // Where only numbers or countries are left, retry has just been changed, so the rarest leads.
    const size_t leader = m_search.retry == TTextSearch::ERetry::WithSecondRarest;
    if (leader == words.size()) return false;
    if (words[leader] != tokens.data()) std::swap(*words[leader], tokens[0]);
    return true;
}

// Characters must be met in their order, so only the first or the last of them can lead.
bool CTokenHits::ChooseCharacter() {
    z48std::vector<TLocationSearchToken>& tokens = m_search.tokens.list;
    const auto isWord = [](const TLocationSearchToken& token) {
        return !(token.flags & TLocationSearchToken::IsJoined);
    };
    const auto end = std::ranges::find_if(tokens, isWord);
    // The caller has seen that the first token is joined, so there is one in front of end. With
    // 500 hits for the first and 20 for the last the run is turned round; on a tie it stays.
    const uint32_t first = tokens[0].hits, last = end[-1].hits;
    if (first == 0 && last == 0) return false;
    m_search.areTokensReversed = last != 0 && (first == 0 || last < first);
    if (m_search.areTokensReversed) std::reverse(tokens.begin(), end);
    return true;
}
