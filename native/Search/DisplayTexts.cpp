/*
 * Joins and splits the texts shown for areas, and assigns countries to continents. The text
 * functions work on UTF-16 and return strings of their own. The continent lookup packs a country
 * code into a number and searches for it in a sorted table, which the first call builds from the
 * lists below and later calls reuse.
 */
#include "native/Search/DisplayTexts.h"

#include <algorithm>
#include <vector>

#include "native/Log.h"

using namespace z48Api;

namespace {

// In the order of EContinent.
constexpr std::string_view kCountriesOfContinent[] = {
    "AGO BDI BEN BFA BWA CAF CIV CMR COD COG COM CPV DJI DZA EGY ERI ESH ETH GAB GHA GIN GMB GNB GNQ KEN LBR LBY "
    "LSO MAR MDG MLI MOZ MRT MUS MWI MYT NAM NER NGA REU RWA SDN SEN SHN SLE SOM STP SWZ SYC TCD TGO TUN TZA UGA "
    "ZAF ZAR ZMB ZWE ",
    "ABW AIA ANT ARG ATG BHS BLM BLZ BMU BOL BRA BRB CAN CHL COL CRI CUB CYM DMA DOM ECU FLK GLP GRD GRL GTM GUF "
    "GUY HND HTI JAM KNA LCA MAF MEX MSR MTQ NIC PAN PER PRI PRY SLV SPM SUR TCA TTO URY USA VCT VEN VGB VIR ",
    "AFG ARE ARM AZE BGD BHR BRN BTN CCK CHN CXR CYP GEO HKG IDN IND IOT IRN IRQ ISR JOR JPN KAZ KGZ KHM KOR KWT "
    "LAO LBN LKA MAC MDV MMR MNG MYS NPL OMN PAK PHL PRK PSE QAT SAU SGP SYR THA TJK TKM TLS TUR TWN UZB VNM YEM ",
    "ALA ALB AND AUT BEL BGR BIH BLR CHE CZE DEU DNK ESP EST FIN FRA FRO GBR GGY GIB GRC HRV HUN IMN IRL ISL ITA "
    "JEY LIE LTU LUX LVA MCO MDA MKD MLT MNE NLD NOR POL PRT ROU RUS SJM SMR SRB SVK SVN SWE UKR VAT ",
    "ASM ATA ATF AUS BVT COK FJI FSM GUM HMD KIR MHL MNP NCL NFK NIU NRU NZL PCN PLW PNG PYF SGS SLB TKL TON TUV "
    "UMI VUT WLF WSM ",
};

// Reads the code as a number in base 26, with the raw character values as digits. ABW gives (65 *
// 26 + 66) * 26 + 87 = 45743. Three capitals range from 45695 for AAA to 63270 for ZZZ, so they
// fit into 16 bits; for other texts the key need not be unique.
template <class Char>
constexpr uint32_t GetCountryKey(std::basic_string_view<Char> code) {
    constexpr uint32_t kLetters = 26;
    uint32_t key = 0;
    for (const Char letter : code) key = key * kLetters + letter;
    return key;
}

struct TCountryOfContinent {
    uint16_t key;
    EContinent continent;
};

// By key. Its low half tells all codes of three capitals apart.
std::vector<TCountryOfContinent> ListCountries() {
    constexpr size_t kCodeLength = 3;
    std::vector<TCountryOfContinent> countries;
    for (size_t continent = 0; continent < std::size(kCountriesOfContinent); ++continent) {
        const std::string_view codes = kCountriesOfContinent[continent];
        // Steps over three letters and a blank. Every piece of the lists must therefore end with a
        // blank, or all codes after the joint would be cut in the wrong place.
        for (size_t at = 0; at < codes.size(); at += kCodeLength + 1) {
            countries.push_back({static_cast<uint16_t>(GetCountryKey(codes.substr(at, kCodeLength))),
                                 static_cast<EContinent>(continent)});
        }
    }
    // The binary search in getContinentCode depends on this order.
    std::ranges::sort(countries, {}, &TCountryOfContinent::key);
    return countries;
}

// A view need not end in a zero, and the constructor gets only a pointer; the temporary string
// supplies the terminator.
TString ToTString(std::u16string_view text) {
    return TString(std::u16string(text).c_str());
}

}  // namespace

TString merge2IStr(const IString& a, const IString& b) {
    if (b.GetLength() == 0) return TString(a);
    return ToTString(std::u16string(a.GetData()) + u", " + b.GetData());
}

// Settles the cases of an empty first text and of equal texts by returning b alone; merge2IStr
// handles an empty b. "Kowloon" twice gives one "Kowloon".
TString merge2IStrHK(const IString& a, const IString& b) {
    return a.GetLength() == 0 || TString(a) == b ? TString(b) : merge2IStr(a, b);
}

TString mergeCountryCode(const IString& code, const IString& name) {
    std::u16string letters = code.GetData();
    // Keeps only A to Z, so no bracket can get into the code and parserIstring2Country finds the
    // right end. "U-SA" becomes "USA"; a code without capitals leaves "[]" before the name.
    std::erase_if(letters, [](char16_t unit) { return unit < u'A' || unit > u'Z'; });
    TString merged = ToTString(u"[" + letters + u"]" + name.GetData());
    BRIDGE_LOG("country CODE merge result length %d", merged.GetLength());
    return merged;
}

TCodedCountry parserIstring2Country(const IString& text) {
    std::u16string_view rest = text.GetData();
    const size_t open = rest.find(u'[');
    if (open == rest.npos) return {};
    rest.remove_prefix(open + 1);
    const std::u16string_view code = rest.substr(0, rest.find(u']'));
    // For "[USA]United States" the code has 3 units and the search starts at 4, just past the
    // bracket; blanks there are skipped. If the closing bracket is missing, all the rest is the
    // code, the search finds nothing, and the min below turns that into an empty name.
    const size_t name = rest.find_first_not_of(u' ', code.size() + 1);
    return {ToTString(code), ToTString(rest.substr(std::min(name, rest.size())))};
}

EContinent getContinentCode(std::u16string_view countryCode) {
    static const std::vector<TCountryOfContinent> countries = ListCountries();
    const uint32_t fullKey = GetCountryKey(countryCode);
    const auto key = static_cast<uint16_t>(fullKey);
    const auto country = std::ranges::lower_bound(countries, key, {}, &TCountryOfContinent::key);
    // lower_bound gives the first key that is not smaller, which may belong to another country or
    // be the end.
    const bool isKnown = country != countries.end() && country->key == key;
    const auto index = static_cast<int>(country - countries.begin());
    // An unknown code is logged with the complement of the place where it would be inserted, so it
    // is always negative: place 0 shows as -1.
    BRIDGE_LOG("country code = %s, n32CountryCode = %d ; index = %d", ENu16toAS(countryCode).c_str(),
               static_cast<int>(fullKey), isKnown ? index : ~index);
    return isKnown ? country->continent : EContinent::Oceania;
}

TString GetContinentCode(std::u16string_view countryCode) {
    // Indexed by the value of EContinent, so the order must follow the enum.
    constexpr const char* kLetters[] = {"AF", "AM", "AS", "EU", "OC"};
    const EContinent continent = getContinentCode(countryCode);
    const char* letters = kLetters[static_cast<size_t>(continent)];
    BRIDGE_LOG("%sGetContinentCode %s", continent == EContinent::Africa ? " " : "", letters);
    return TString(letters);
}

std::string ENu16toAS(std::u16string_view text) {
    std::string narrow;
    // Lossy beyond one byte: U+0141 comes out as "A". The result has one char per UTF-16 unit, so
    // the size that PrintIString logs is the length in units.
    for (const char16_t unit : text) narrow.push_back(static_cast<char>(unit));
    return narrow;
}

void PrintIString(const IString& text, const char* label) {
    const std::string narrow = ENu16toAS(text.GetData());
    BRIDGE_LOG("%s(%s), (%d)", label, narrow.c_str(), static_cast<int>(narrow.size()));
}
