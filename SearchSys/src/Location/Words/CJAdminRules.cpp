#include "SearchSys/src/Location/Words/CJAdminRules.h"

#include "Platform/Core/Assert.h"
#include "Platform/Text/NumberText.h"
#include "SearchSys/src/Location/Words/NameParts.h"

bool TCJSearch::AdvanceNoHitState(bool wantsPois) {
    const bool isFirstRule = state < ELOC_CJ_SEARCH_ADMIN_RULE2_WORD;
    if (!areRulesApplied || state == ELOC_CJ_SEARCH_LAST || (!isFirstRule && !wantsPois)) return false;
    state = static_cast<ECJSearchState>(state + (wantsPois ? 1 : 2));
    return true;
}

CCJAdminRules::CCJAdminRules(CSearchContext& context)
    : m_context(context),
      m_index(context),
      m_run(R"(([\p{Han}|\p{N}|\-]+))"),
      m_freeNumber(R"(((?<![號|之|-|\d])(\p{N}+)(?![衖|弄|巷|號|之|-|\d])))"),
      m_addressPart(R"(((\p{Han}{1}段|\d+衖|\d+弄|\d+巷|\d+號|號\d+|\d+之|之\d+|-\d+|\d+-)))") {}

bool CCJAdminRules::ApplyCJAdminRules(z48PWString& text, TCJSearch& search) {
    if (!NameParts::IsHan(text)) return true;
    Z48_ASSERT_AS(search.state != ELOC_CJ_SEARCH_LAST,
                  "nbLocCJSearchState == ELOC_CJ_SEARCH_ADMIN_RULE1_WORD || "
                  "nbLocCJSearchState == ELOC_CJ_SEARCH_ADMIN_RULE2_WORD");
    m_isFirstRule = search.state < ELOC_CJ_SEARCH_ADMIN_RULE2_WORD;
    m_words.clear();
    m_kind = CAdminWords::kNoKind;
    m_hasFoundWord = m_joinsNext = false;

    const z48std::vector<z48PWString> runs = m_run.FindAndConsume(text);
    search.areRulesApplied = !runs.empty();
    search.hasAddressNumber = false;
    for (const z48PWString& run : runs) {
        text.Replace(run, u"");
        if (!TakeRun(run, &run == runs.data() && !search.IsByCharacters())) return false;
    }
    z48PWString words;
    for (auto word = m_words.rbegin(); word != m_words.rend(); ++word) search.hasAddressNumber |= AddWord(*word, words);
    text = words + text;
    return true;
}

bool CCJAdminRules::TakeRun(z48PWString run, bool mayNameCountry) {
    for (const z48PWString& number : m_freeNumber.FindAndConsume(run)) {
        m_words.push_back(number);
        run.Replace(number, u"");
    }
    if (mayNameCountry && !StripCountryPrefix(run)) return false;
    if (run.IsEmpty()) return true;

    bool isWord = false;
    if (m_isFirstRule && !m_index.HasWord(run, isWord)) return false;
    if (isWord) {
        m_words.push_back(run);
        return true;
    }
    if (!CutRound(run, true) || (!run.IsEmpty() && !CutRound(run, false))) return false;
    if (run.IsEmpty()) return true;
    // Runs in which nothing is known belong together.
    if (m_joinsNext) {
        m_words.back().AppendChar(u'\b').Append(run);
    } else {
        m_words.push_back(run);
    }
    m_joinsNext = !m_hasFoundWord;
    m_hasFoundWord = false;
    return true;
}

bool CCJAdminRules::StripCountryPrefix(z48PWString& run) {
    static constexpr struct {
        std::u16string_view prefix;
        const char* code;
    } kCountries[] = {{u"臺灣", "TWN"}, {u"台灣", "TWN"}, {u"台湾", "TWN"}, {u"中國", "CHN"},
                      {u"中国", "CHN"}, {u"澳門", "MAC"}, {u"澳门", "MAC"}, {u"香港", "HKG"}};
    for (const auto& [prefix, code] : kCountries) {
        if (run.View().size() <= prefix.size() || !run.View().starts_with(prefix)) continue;
        run.Delete(0, static_cast<int32_t>(prefix.size()));
        const int32_t country = m_context.files.FindCountry(code);
        return country < 0 || m_context.LoadFiles(country) || m_context.Fail(TAlgErrors::SearchFailed);
    }
    return true;
}

// Takes words off the front, each as long as the index knows it: areas in the first round, each smaller than the one
// before, and streets in the second. The last word stays in the rest.
bool CCJAdminRules::CutRound(z48PWString& rest, bool isFirstRound) {
    constexpr int32_t kShortest = 2;
    m_kind = isFirstRound ? CAdminWords::kNoKind : CAdminWords::kStreet;
    int8_t foundKind = CAdminWords::kNoKind;
    int32_t found = 0;  // the length of the longest piece so far
    for (int32_t length = m_isFirstRule ? kShortest : kShortest + 1; length <= rest.GetLength(); ++length) {
        if (length + 1 == rest.GetLength()) ++length;  // one character is no word
        bool isFound = false;
        if (!FindPiece(rest.Left(length), isFirstRound, isFound)) return false;
        if (isFound) {
            found = length;
            foundKind = m_kind;
            m_hasFoundWord = true;
        } else if (found > 0) {
            m_words.push_back(rest.Left(found));
            rest.Delete(0, found);
            found = 0;
            length = kShortest - 1;
            if (isFirstRound) m_kind = ++foundKind;
        }
    }
    return true;
}

// Whether it names something that lies in the areas which have been taken so far.
bool CCJAdminRules::FindPiece(const z48PWString& piece, bool isFirstRound, bool& isFound) {
    z48std::vector<z48PWString> words = {piece};
    for (auto word = m_words.rbegin(); word != m_words.rend(); ++word) {
        if (!z48IsDigit((*word)[0])) words.push_back(*word);
    }
    uint32_t count = 0;
    if (!m_index.FindAdminWords(words, count, m_kind)) return false;
    // Cities are often named without the word for it, and a village has the name.
    if (m_words.empty() && m_kind == LocationKind::kLastTown && piece.GetLength() == 2 && isFirstRound) {
        words[0].Append(u"市");
        m_kind = CAdminWords::kNoKind;
        if (!m_index.FindAdminWords(words, count, m_kind)) return false;
    }
    isFound = count != 0;
    return true;
}

// Lanes and sections become words of their own, and the parts of the house number one: "5號之3" is "5-3". Answers
// whether the word has any of these.
bool CCJAdminRules::AddWord(const z48PWString& word, z48PWString& text) {
    constexpr const char16_t* kNumberMarks = u"號之NF-";
    z48std::vector<z48PWString> parts = m_addressPart.FindAndConsume(word);
    text.Append(parts.empty() ? word : word.Left(word.Find(parts[0])));
    z48PWString number;
    for (z48PWString& part : parts) {
        if (part.FindOneOf(kNumberMarks) < 0) {
            text.AppendChar(u' ').Append(part);
            continue;
        }
        part.TrimLeftCharSet(kNumberMarks);
        part.TrimRightCharSet(kNumberMarks);
        number.Append(number.IsEmpty() ? u" " : u"-").Append(part);
    }
    text.Append(number).AppendChar(u' ');
    return !parts.empty();
}
