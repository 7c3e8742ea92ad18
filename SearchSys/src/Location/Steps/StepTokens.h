// The text of a step, cut into the words that are searched for.
#pragma once

#include "SearchSys/src/Location/SearchContext.h"

// How a step reads its text. It begins with the first, and takes the next as long as it has found nothing.
enum class EReading : uint8_t {
    Literal,
    Address,   // the number of a house is passed over, and a point of interest may be told by its street or town
    Mistyped,  // the same with a slip in each word
};
std::span<const EReading> GetReadings(const TSearchInput& input);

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
    // Whether it may be that of a house, such as "12a" or "12bis", but not "5th".
    static bool IsNumber(const TLocationSearchToken& token);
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
