/*
 * Writes the fields of an address into lines of text by following a country's template. The
 * constructor picks the template, Format marks the wanted fields and cuts the template at each
 * '!', and FormatLine turns one piece into one line. The order of the output comes from the
 * template alone, not from the order of the fields asked for. There are no lines until Format or
 * FormatAll has run, and a further run replaces them.
 */
#include "Engine/ApiImpl/AddressFormatter.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "Engine/Api/AddressInfo.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Platform/Core/Assert.h"
#include "Platform/Text/StrOps.h"
#include "Platform/Text/StringImpl.h"

using namespace z48Api;

// A template names the fields in angle brackets:
//
//     <Street>?<Number>!<Zip Code>?<CITY>~<SETTLEMENT>|<COUNTY>!<COUNTRY>
//
// '!' ends a line. What stands between two fields is written between their values if both have one: '?' and nothing at
// all are a blank, '~' and ',' a comma, '/' itself. '|' leaves out the field behind it when one before it, back to the
// last blank, has a value.

namespace z48ApiImpl {

namespace {

// A country code settles the matter even when the search for it fails: the world is asked only if
// the code is empty. A negative country, from either search or because there was neither code nor
// world, ends up as 226.
const char* FindTemplate(const IAddressInfo& address, const ICoordinates& place, CWorldData* world) {
    constexpr int32_t kUnitedKingdom = 226;
    const IString& code = address.GetField(IAddressInfo::CountryCode);
    int32_t country = -1;
    if (code.GetLength() > 0) {
        country = CZ48WwmReader::FindCountryByIso3(z48PAString(TextOf(code)));
    } else if (world) {
        country = world->GetCountryAtPoint(GeoCoordinatesToVec2i(place), 0);
    }
    return CZ48WWmInfo::GetCountry(static_cast<uint8_t>(country >= 0 ? country : kUnitedKingdom)).addressTemplate;
}

IAddressInfo::EField FindField(std::string_view name) {
    static constexpr struct {
        std::string_view name;
        IAddressInfo::EField field;
    } kFields[] = {
        {"street", IAddressInfo::Street},         {"number", IAddressInfo::HouseNumber},
        {"zip code", IAddressInfo::PostalCode},   {"city", IAddressInfo::City},
        {"settlement", IAddressInfo::Settlement}, {"county", IAddressInfo::County},
        {"country", IAddressInfo::Country},
    };
    for (const auto& entry : kFields) {
        if (z48CompareNoCase(name, entry.name) == 0) return entry.field;
    }
    // A name that the table lacks lands here too, so a misspelt field in a template reads the
    // state.
    return IAddressInfo::State;  // "State (abbreviation)"
}

const char16_t* GetSeparator(char sign) {
    return sign == '~' || sign == ',' ? u", " : sign == '/' ? u"/" : u" ";
}

}  // namespace

CAddressFormatter::CAddressFormatter(const IAddressInfo& address, const ICoordinates& place, CWorldData* world)
    : CAddressFormatter(address, FindTemplate(address, place, world)) {}

std::span<const int32_t> CAddressFormatter::GetAddressFieldList(bool withoutCountry) {
    static constexpr int32_t kFields[] = {
        IAddressInfo::HouseNumber, IAddressInfo::Street, IAddressInfo::City,    IAddressInfo::Settlement,
        IAddressInfo::District,    IAddressInfo::County, IAddressInfo::Country,
    };
    // The country must stay last in the table, because leaving it out means taking the first 6 of
    // the 7 entries.
    return std::span(kFields).first(std::size(kFields) - (withoutCountry ? 1 : 0));
}

void CAddressFormatter::FormatAll() {
    int32_t fields[IAddressInfo::FieldCount];
    std::iota(std::begin(fields), std::end(fields), 0);
    Format(fields);
}

void CAddressFormatter::Format(std::span<const int32_t> fields) {
    uint32_t used = 0;
    for (const int32_t field : fields) {
        // One bit for each field: duplicates do no harm, numbers out of range are passed over, and
        // FieldCount may not exceed 32.
        if (field >= 0 && field < IAddressInfo::FieldCount) used |= 1u << field;
    }
    m_lines.clear();
    for (std::string_view rest = m_template; !rest.empty();) {
        const size_t end = std::min(rest.find('!'), rest.size());
        FormatLine(rest.substr(0, end), used);
        // The '!' goes with the line before it: "A!B" gives two lines, "A!!B" an empty one between
        // them, and "A!" just one.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

void CAddressFormatter::FormatLine(std::string_view section, uint32_t fields) {
    z48PWString& line = m_lines.emplace_back();
    const char16_t* separator = GetSeparator('?');
    bool hasValue = false;  // since the last blank
    bool skipsNext = false;
    while (!section.empty()) {
        const char sign = section.front();
        section.remove_prefix(1);
        if (sign == '|') {
            skipsNext = hasValue;
        } else if (sign != '<') {
            separator = GetSeparator(sign);
            if (sign == '?') hasValue = false;
        } else {
            const size_t end = section.find('>');
            if (!Z48_ASSERT_AS(end != section.npos, "nAdvance != -1")) return;
            const IAddressInfo::EField field = FindField(section.substr(0, end));
            section.remove_prefix(end + 1);
            const z48PWTextRef value = TextOf(m_address.GetField(field));
            // The mark is cleared by the next field whether or not that has a value, so one '|'
            // reaches one field only.
            if (!std::exchange(skipsNext, false) && (fields >> field & 1) && !value.IsEmpty()) {
                // The separator is the last sign read, even if the fields since then were empty.
                // With only "ME1" and "Kent" in <Zip Code>?<CITY>~<SETTLEMENT>|<COUNTY>, the '~'
                // still counts and the line reads "ME1, Kent".
                if (!line.IsEmpty()) line.Append(separator);
                line.Append(value);
                separator = GetSeparator('?');
                hasValue = true;
            }
        }
    }
}

}  // namespace z48ApiImpl
