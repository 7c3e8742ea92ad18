/*
 * Rewrites the text of a request before it is searched: British postcodes get their blank or are
 * cut to the sector, and a country tag is taken out and turned into a filter. The same postcode
 * pattern later tells which records are full postcodes.
 */
#include "SearchSys/src/Location/Words/SearchPatterns.h"

CSearchPatterns::CSearchPatterns()
    : m_postcode(R"((?<=[^\p{L}\p{N}_]|^)([A-Z]{1,2}[0-9R][0-9A-Z]? {0,1}[0-9][ABD-HJLNP-UW-Z]{2}))"
                 R"((?=[^\p{L}\p{N}_]|$))"),
      m_outwardCode(R"(\A([A-Z]{1,2}[0-9R][0-9A-Z]?)[0-9 ])"),
      m_countryTag(R"(<ISO>([A-Z]{3})<\\ISO>)") {}

TCountryFilter CSearchPatterns::PrepareSearchString(TSearchInput& input, IMapLocationFiles& files) {
    input.text.Trim();
    // Few texts are worth compiling a pattern for.
    if (input.text.FindOneOf(u"0123456789") >= 0) NormalizeUkPostcodes(input);
    return input.text.FindChar(u'<') >= 0 ? ExtractIsoTag(input.text, files) : TCountryFilter();
}

// Maps write "SW1A 1AA", whose sector is "SW1A 1".
void CSearchPatterns::NormalizeUkPostcodes(TSearchInput& input) {
    z48PWString& text = input.text;
    const z48std::vector<z48PWString> postcodes = m_postcode.FindAndConsume(text);
    const bool isAll = postcodes.size() == 1 && postcodes[0].View() == text.View();
    // A sector replaces the postcode only in a step or when the postcode is the whole text, which
    // is why the text has to be trimmed before.
    const bool wantsSector =
        input.options & TSearchInput::PostcodeSectors && (input.type == TSearchInput::Step || isAll);
    for (const z48PWString& typed : postcodes) {
        const z48std::vector<z48PWString> outward = m_outwardCode.FindAndConsume(typed);
        if (outward.empty()) continue;
        // The outward code must have a digit or blank behind it, so "M11AA" gives "M1" and becomes
        // "M1 1AA".
        const int32_t length = outward[0].GetLength();
        z48PWString postcode = typed;
        if (postcode.FindChar(u' ') < 0) postcode.Insert(u" ", length);
        // The two more are the blank and the digit of the sector: "SW1A 1AA" is cut to 4 + 2
        // units.
        if (wantsSector && length + 2 < postcode.GetLength()) postcode.SetLength(length + 2);
        text.Replace(typed, postcode);
    }
}

TCountryFilter CSearchPatterns::ExtractIsoTag(z48PWString& text, IMapLocationFiles& files) {
    const z48std::vector<z48PWString> codes = m_countryTag.FindAndConsume(text);
    if (codes.empty()) return {};
    const z48PWTextRef code = codes[0];
    text.Replace(z48PWString(u"<ISO>") + code + u"<\\ISO>", u"");
    return {code, files.FindCountry(z48PAString(code))};
}

// The name of a sector, such as "SW1A 1", lacks the two last letters and so doesn't match.
bool CSearchPatterns::IsFullPostcodeRecord(const TSearchInput& input, uint8_t kind, z48PWTextRef name) {
    return kind == LocationKind::kPostcode && input.options & TSearchInput::PostcodeSectors &&
           m_postcode.PartialMatch(name);
}
