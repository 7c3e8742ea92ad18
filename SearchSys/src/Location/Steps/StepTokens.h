// The text of a step, cut into the words that are searched for.
#pragma once

#include "SearchSys/src/Location/SearchContext.h"

class CStepTokens {
public:
    static constexpr size_t kMost = 20;

    explicit CStepTokens(CSearchContext& context) : m_context(context) {}

    // Of the request's text. Names of points of interest in Han script are searched character by character, those of
    // areas and streets as wholes.
    [[nodiscard]] bool SplitStepTokens(bool isForAreas);
    // An address that is typed in one run ends each of its parts with a character for its unit: district, road,
    // section... Puts blanks behind these, also in the request, and cuts the text again.
    [[nodiscard]] bool SplitTaiwanAddress();

    std::span<const TLocationSearchToken> GetList() const { return m_list; }
    const z48PWString& GetText() const { return m_text; }
    bool HasIdeographs() const { return m_hasIdeographs; }

    // The steps for houses and crossings get no words, but what has been typed and, behind a carriage return, the
    // street.
    const z48PWString& GetTyped() const { return m_typed; }
    const z48PWString& GetStreet() const { return m_street; }

private:
    bool SplitStreetTokens();
    bool ApplyRules();
    void CutTokens(bool byCharacters);
    void AddToken(std::u16string_view piece, bool isCharacter);
    void FinishStepTokens();

    CSearchContext& m_context;
    z48PWString m_text;
    z48std::vector<TLocationSearchToken> m_list;
    bool m_hasIdeographs = false;
    z48PWString m_typed;
    z48PWString m_street;
};
