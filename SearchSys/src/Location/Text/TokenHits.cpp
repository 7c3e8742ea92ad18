#include "SearchSys/src/Location/Text/TokenHits.h"

#include <algorithm>
#include <optional>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Numbers.h"
#include "Platform/Core/ScopeExit.h"
#include "SearchSys/src/Location/Words/NameParts.h"

bool CTokenHits::CountTokenHits() {
    for (TLocationSearchToken& token : m_search.tokens.list) {
        token.hits = 0;
        m_lists[token.index].clear();
        m_categories.AddCategoryIndexWords(token, m_context.input.WantsWholeWords());
    }
    for (int32_t file = 0; file < m_context.files.GetCount(); ++file) {
        if (!m_context.SelectFile(file)) return false;
        for (TLocationSearchToken& token : m_search.tokens.list) {
            if (!CountInFile(token, file) || !m_context.GoesOn()) return false;
        }
    }
    for (size_t i = 0; i < m_search.tokens.list.size(); ++i) {
        if (m_search.tokens.list[i].hits == 0 && !PartStreetName(i)) return false;
        TLocationSearchToken& token = m_search.tokens.list[i];
        if (token.hits == 0 && !CountMistyped(token)) return false;
    }
    m_context.progress.ReportProgress(6);
    return true;
}

// Far too many words begin with one letter.
bool CTokenHits::IsExact(const TIndexWord& word) const {
    const bool isOneCharacter = word.text.GetLength() == 1;
    if (m_search.cj.areRulesApplied) return isOneCharacter && m_search.cj.IsByCharacters();
    return isOneCharacter || (m_context.input.WantsWholeWords() && !word.isCut);
}

bool CTokenHits::CountInFile(TLocationSearchToken& token, int32_t file) {
    const TIndexWord word(token);
    if (word.text.IsEmpty()) return true;
    if (!m_index.FindTyped(word.text, IsExact(word), m_ranges)) return false;
    z48std::vector<TLocIndexRange> categories;
    for (const z48PWText<12>& category : token.categoryWords) {
        TLocIndexRange index;
        if (!m_index.Find(category, true, index)) return false;
        Z48_ASSERT(index.last - index.first <= 1);
        if (index.last >= 0) categories.push_back(index);
    }
    if (!categories.empty()) token.flags |= TLocationSearchToken::IsCategory;
    return std::ranges::all_of(m_ranges,
                               [&](const auto& range) {
                                   return AddLists(token, range, {{}, file, false, !categories.empty()});
                               }) &&
           std::ranges::all_of(categories, [&](const auto& range) {
               return AddLists(token, range, {{}, file, true, true});
           });
}

bool CTokenHits::CountInFiles(TLocationSearchToken& token) {
    m_lists[token.index].clear();
    for (int32_t file = 0; file < m_context.files.GetCount(); ++file) {
        if (!m_context.SelectFile(file) || !CountInFile(token, file) || !m_context.GoesOn()) return false;
    }
    return true;
}

// Many write "Wienerstraße" for the "Wiener Straße".
bool CTokenHits::PartStreetName(size_t number) {
    constexpr std::u16string_view kKinds[] = {u"strasse", u"strase", u"str", u"weg", u"gasse", u"platz"};  // "ß" is "s"
    z48std::vector<TLocationSearchToken>& tokens = m_search.tokens.list;
    const z48PWString name = NameParts::Normalize(tokens[number].text, true);
    const auto* const kind =
        std::ranges::find_if(kKinds, [&](std::u16string_view each) { return name.View().ends_with(each); });
    if (kind == std::end(kKinds) || tokens.size() == TSearchTokens::kMost) return true;
    const std::u16string_view first = name.View().substr(0, name.View().size() - kind->size());
    if (!first.ends_with(u"er")) return true;

    TLocationSearchToken token = tokens[number];
    token.text = first;
    if (!CountInFiles(token)) return false;
    if (token.hits == 0) return true;
    tokens[number] = token;
    TLocationSearchToken& other = tokens.emplace_back();
    other.text = *kind;
    other.index = static_cast<uint16_t>(tokens.size() - 1);
    return CountInFiles(other);
}

// A word that leads nowhere gives way to those that it was probably meant to be, as far as these begin alike.
bool CTokenHits::CountMistyped(TLocationSearchToken& token) {
    constexpr uint16_t kOthers = TLocationSearchToken::IsNumber | TLocationSearchToken::HasDash |
                                 TLocationSearchToken::IsJoined | TLocationSearchToken::IsHan |
                                 TLocationSearchToken::IsCountry;
    if (token.flags & kOthers || m_context.input.WantsWholeWords()) return true;
    std::optional<z48PWString> meant;
    m_index.ForgiveSlips(true);
    const z48PScopeExit takeBack([this] { m_index.ForgiveSlips(false); });
    for (int32_t file = 0; file < m_context.files.GetCount(); ++file) {
        if (!m_context.SelectFile(file) || !CountInFile(token, file) || !m_context.GoesOn()) return false;
        for (const TTypedRange& range : m_ranges) {
            const z48PWString word{z48PATextRef(range.word)};
            if (!meant) meant = word;
            const auto end = std::ranges::mismatch(meant->View(), word.View()).in1;
            meant->SetLength(static_cast<int32_t>(end - meant->View().begin()));
        }
    }
    if (meant) token.text = *meant;
    return true;
}

bool CTokenHits::AddLists(TLocationSearchToken& token, const TLocIndexRange& range, TList list) {
    constexpr uint8_t kLongestCharacter = 4;
    for (int32_t number = range.first; number <= range.last; ++number) {
        if (!m_context.GoesOn() || !m_index.ReadLocIndexEntry(number, list.entry)) return false;
        if (token.flags & TLocationSearchToken::IsJoined && list.entry.nWordLength > kLongestCharacter) continue;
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
    m_search.leaders = 1;
    if (tokens[0].flags & Token::IsJoined) return ChooseCharacter();

    z48std::vector<Token*> words, others;
    for (Token& token : tokens) {
        if (token.hits == 0 && token.flags & Token::IsHan) return false;
        if (token.hits != 0) (token.flags & (Token::IsNumber | Token::IsCountry) ? others : words).push_back(&token);
    }
    if (words.empty()) {
        m_search.retry = TTextSearch::ERetry::NoneLeft;
        words = others;
    }
    if (words.empty()) return false;
    std::ranges::sort(words, {}, [](const Token* token) { return std::pair(token->hits, token->index); });
    if (m_search.retry == TTextSearch::ERetry::WithManyWords) return ChooseManyWords(words);
    const size_t leader = m_search.retry == TTextSearch::ERetry::WithSecondRarest;
    if (leader == words.size()) return false;
    if (words[leader] != tokens.data()) std::swap(*words[leader], tokens[0]);
    return true;
}

// The rarest first, as long as there is room for all that they lead to.
bool CTokenHits::ChooseManyWords(std::span<TLocationSearchToken* const> words) {
    uint64_t hits = 0;
    size_t leaders = 0;
    while (leaders < words.size() && (hits += words[leaders]->hits) <= CLocationHashTable::kMostCandidates) ++leaders;
    if (leaders < 3) return false;
    z48std::vector<TLocationSearchToken> ordered;
    for (const TLocationSearchToken* const word : words) ordered.push_back(*word);
    for (const TLocationSearchToken& token : m_search.tokens.list) {
        if (std::ranges::find(words, &token) == words.end()) ordered.push_back(token);
    }
    m_search.tokens.list = std::move(ordered);
    m_search.leaders = leaders;
    return true;
}

// Characters must be met in their order, so only the first or the last of them can lead.
bool CTokenHits::ChooseCharacter() {
    z48std::vector<TLocationSearchToken>& tokens = m_search.tokens.list;
    const auto isWord = [](const TLocationSearchToken& token) {
        return !(token.flags & TLocationSearchToken::IsJoined);
    };
    const auto end = std::ranges::find_if(tokens, isWord);
    const uint32_t first = tokens[0].hits, last = end[-1].hits;
    if (first == 0 && last == 0) return false;
    m_search.areTokensReversed = last != 0 && (first == 0 || last < first);
    if (m_search.areTokensReversed) std::reverse(tokens.begin(), end);
    return true;
}
