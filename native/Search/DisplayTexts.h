// The texts by which Java shows areas and places.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "native/Jni/TString.h"

// "a, b", or the first alone when there is no second.
z48Api::TString merge2IStr(const z48Api::IString& a, const z48Api::IString& b);
// The same, but an empty text or a repeated one is left out with its comma.
z48Api::TString merge2IStrHK(const z48Api::IString& a, const z48Api::IString& b);
inline z48Api::TString mergeCitySettlement(const z48Api::IString& a, const z48Api::IString& b) {
    return merge2IStrHK(a, b);
}

// "[USA]United States", and back. A text without a bracket has neither code nor name.
z48Api::TString mergeCountryCode(const z48Api::IString& code, const z48Api::IString& name);
struct TCodedCountry {
    z48Api::TString code;
    z48Api::TString name;
};
TCodedCountry parserIstring2Country(const z48Api::IString& text);

// A country whose three letters are not known counts as Oceania.
enum class EContinent : int32_t { Africa = 0, America = 1, Asia = 2, Europe = 3, Oceania = 4 };
EContinent getContinentCode(std::u16string_view countryCode);
// The same as two letters.
z48Api::TString GetContinentCode(std::u16string_view countryCode);

// For the log: the low byte of each unit.
std::string ENu16toAS(std::u16string_view text);
void PrintIString(const z48Api::IString& text, const char* label = "####");
