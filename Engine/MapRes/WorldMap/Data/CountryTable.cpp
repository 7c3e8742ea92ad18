// The table of countries and the operations on it.
#include <algorithm>
#include <iterator>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "Platform/Core/Assert.h"
#include "Platform/Text/StrOps.h"

namespace {

constexpr CZ48WWmInfo::TCountryRecord kCountries[] = {
#include "Engine/MapRes/WorldMap/Data/CountryRows.inc"
};
// A country's id is its row's position in the table. This checks only the number of rows, not
// their order.
static_assert(std::size(kCountries) == CZ48WWmInfo::eID_LastCountry);

template <class Predicate>
int32_t FindCountry(Predicate matches) {
    const auto found = std::find_if(std::begin(kCountries), std::end(kCountries), matches);
    return found != std::end(kCountries) ? static_cast<int32_t>(found - std::begin(kCountries)) : -1;
}

}  // namespace

// Gives a row for every id: no country gets row 0 silently, an id beyond the table gets row 0
// after an assertion. The getters below can therefore use the row unchecked.
const CZ48WWmInfo::TCountryRecord& CZ48WWmInfo::GetCountry(uint8_t country) {
    if (country == eID_NoCountry) return kCountries[0];
    const bool exists = Z48_ASSERT_AS(country < eID_LastCountry, "unCountry < CZ48WWmInfo::eID_LastCountry");
    return kCountries[exists ? country : 0];
}

const char* CZ48WwmReader::GetCountryName(uint8_t country) {
    return CZ48WWmInfo::GetCountry(country).name;
}

const char* CZ48WwmReader::GetCountryIso3(uint8_t country) {
    return CZ48WWmInfo::GetCountry(country).iso3;
}

const char* CZ48WwmReader::GetCountryIso2(uint8_t country) {
    return CZ48WWmInfo::GetCountry(country).iso2;
}

// The text resource is taken when the row has a text id, there is a string manager and it finds
// the text; otherwise the name from the table is used.
void CZ48WwmReader::GetCountryDisplayName(uint8_t country, z48PWStringBase& name) {
    const CZ48WWmInfo::TCountryRecord& row = CZ48WWmInfo::GetCountry(country);
    const CStringResourceManager* const texts = row.nameId ? z48GetStringResourceManager() : nullptr;
    const char16_t* const text = texts ? texts->FindString(static_cast<int32_t>(row.nameId)) : nullptr;
    if (text) {
        name.Assign(text);
    } else {
        name.AssignA(row.name);
    }
}

bool CZ48WwmReader::GetCountryCentre(uint8_t country, vec2i& centre) {
    centre = CZ48WWmInfo::GetCountry(country).centre;
    // A default vector in the row means that no centre is known; the caller's variable is
    // overwritten even then.
    return centre != vec2i();
}

bool CZ48WwmReader::GetCountryBoundingBox(uint8_t country, recti& box) {
    box = CZ48WWmInfo::GetCountry(country).box;
    return box.IsValid();
}

uint32_t CZ48WwmReader::GetCountryColor(uint8_t country) {
    return CZ48WWmInfo::GetCountry(country).colour;
}

// Territories may have the code of a country, and stand before it. The country is the largest.
int32_t CZ48WwmReader::FindCountryByIso3(z48PATextRef code) {
    int32_t found = -1;
    double largest = -1;
    for (const CZ48WWmInfo::TCountryRecord& row : kCountries) {
        const double size = static_cast<double>(row.box.GetWidth()) * row.box.GetHeight();
        // As the largest size starts at -1, even a box of area 0 can win; of equal sizes the first
        // row stays. An empty code finds nothing, whatever the rows hold.
        if (code.IsEmpty() || z48CompareNoCase(code.View(), row.iso3) != 0 || size <= largest) continue;
        found = static_cast<int32_t>(&row - kCountries);
        largest = size;
    }
    return found;
}

int32_t CZ48WwmReader::FindCountryByName(z48PATextRef text) {
    // Compares only as much of the text as the name is long, so more text may follow the name. The
    // first matching row wins, which makes the row order matter where one name begins another.
    return FindCountry([text](const auto& row) {
        const std::string_view name = row.name;
        return z48CompareNoCase(text.View().substr(0, name.size()), name) == 0;
    });
}
