#include "Engine/ApiImpl/AddressFormatter.h"

#include <gtest/gtest.h>

#include <string>

#include "Engine/ApiImpl/Values/AddressInfoImpl.h"
#include "Engine/ApiImpl/Values/CoordinatesImpl.h"

using namespace z48ApiImpl;

namespace {

// "12 High Street|Leeds||"
std::string Join(const CAddressFormatter& formatter) {
    std::string text;
    for (int32_t i = 0; i < formatter.GetLineCount(); ++i) {
        text += (i ? "|" : "") + std::string(z48PAString(formatter.GetLine(i)).c_str());
    }
    return text;
}

CAddressInfoImpl MakeAddress(std::initializer_list<std::pair<int32_t, const char16_t*>> fields) {
    CAddressInfoImpl address;
    for (const auto& [field, value] : fields) address.SetField(value, field);
    return address;
}

using F = CAddressInfoImpl;

}  // namespace

TEST(AddressFormatter, WritesWhatThereIs) {
    const std::pair<int32_t, const char16_t*> number = {F::HouseNumber, u"12"}, street = {F::Street, u"High Street"},
                                              city = {F::City, u"Leeds"}, settlement = {F::Settlement, u"Headingley"},
                                              zip = {F::PostalCode, u"LS6"}, county = {F::County, u"Yorkshire"},
                                              state = {F::State, u"England"}, country = {F::Country, u"UK"};
    constexpr char kBritish[] = "<Number>?<Street>!<CITY>~<SETTLEMENT>!<Zip Code>!<COUNTRY>";
    constexpr char kRomanian[] = "<Zip Code>?<CITY>~<SETTLEMENT>|<COUNTY>!<COUNTRY>";
    const struct {
        const char* form;
        CAddressInfoImpl address;
        const char* expected;
    } cases[] = {
        {kBritish, MakeAddress({number, street, city}), "12 High Street|Leeds||"},
        {kBritish, MakeAddress({settlement, city, zip, country}), "|Leeds, Headingley|LS6|UK"},
        {kBritish, MakeAddress({settlement}), "|Headingley||"},
        {kBritish, MakeAddress({}), "|||"},
        {kRomanian, MakeAddress({zip, county}), "LS6, Yorkshire|"},
        {kRomanian, MakeAddress({zip, city, county}), "LS6 Leeds|"},
        {kRomanian, MakeAddress({settlement, county}), "Headingley|"},
        {"<CITY>~<SETTLEMENT>/<STATE>", MakeAddress({city, state}), "Leeds/England"},
        {"<Number>,<Street>", MakeAddress({number, street}), "12, High Street"},
        {"<CITY>?<State (abbreviation)>?<Zip code>", MakeAddress({city, state, zip}), "Leeds England LS6"},
        {"<CITY>~<SETTLEMENT><COUNTRY>", MakeAddress({city, country}), "Leeds, UK"},
        {"<SETTLEMENT><COUNTRY>", MakeAddress({settlement, country}), "Headingley UK"},
        {"", MakeAddress({city}), ""},
    };
    for (const auto& c : cases) {
        CAddressFormatter formatter(c.address, c.form);
        formatter.FormatAll();
        EXPECT_EQ(Join(formatter), c.expected) << c.form;
    }
}

TEST(AddressFormatter, FollowsTheCountry) {
    const struct {
        const char16_t* code;
        const char* expected;
    } cases[] = {{u"deu", "Hauptstr. 1|10115|"},
                 {u"GBR", "1 Hauptstr.||10115|"},
                 {u"XXX", "1 Hauptstr.||10115|"},
                 {u"", "1 Hauptstr.||10115|"}};
    for (const auto& c : cases) {
        const CAddressInfoImpl address = MakeAddress(
            {{F::CountryCode, c.code}, {F::HouseNumber, u"1"}, {F::Street, u"Hauptstr."}, {F::PostalCode, u"10115"}});
        CAddressFormatter formatter(address, CCoordinatesImpl(), nullptr);
        formatter.FormatAll();
        EXPECT_EQ(Join(formatter), c.expected);
    }
}

TEST(AddressFormatter, UsesOnlyTheFieldsThatAreWanted) {
    const CAddressInfoImpl address = MakeAddress({{F::City, u"Leeds"}, {F::PostalCode, u"LS6"}, {F::Country, u"UK"}});
    CAddressFormatter formatter(address, "<CITY>!<Zip Code>!<COUNTRY>");
    formatter.Format(CAddressFormatter::GetAddressFieldList(false));
    EXPECT_EQ(Join(formatter), "Leeds||UK");
    formatter.Format(CAddressFormatter::GetAddressFieldList(true));
    EXPECT_EQ(Join(formatter), "Leeds||");
}
