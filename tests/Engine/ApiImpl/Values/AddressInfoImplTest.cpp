/*
 * Checks an address as eighteen texts that are reached by index: setting, copying, clearing,
 * trimming and the byte form.
 */
#include "Engine/ApiImpl/Values/AddressInfoImpl.h"

#include "tests/support/PrintText.h"
#include "tests/support/StreamForm.h"

using z48ApiImpl::CAddressInfoImpl;

TEST(ApiAddress, HasEighteenFields) {
    CAddressInfoImpl address;
    // The valid indexes are 0 to 17. Elsewhere a write is ignored and a read gives an empty text.
    for (const int32_t index : {-1, 18, 100}) {
        address.SetField(u"text", index);
        EXPECT_TRUE(address.GetField(index).Text().IsEmpty());
    }
    address.SetField(u"High Street", CAddressInfoImpl::Street);
    address.SetField(u"a message", CAddressInfoImpl::FreeText);
    // The cast picks the constructor that takes the interface. Clearing the source afterwards
    // proves that the copy has texts of its own.
    const CAddressInfoImpl copy(static_cast<const z48Api::IAddressInfo&>(address));
    address.Clear();
    EXPECT_TRUE(address.GetField(CAddressInfoImpl::Street).Text().IsEmpty());
    EXPECT_EQ(copy.GetField(CAddressInfoImpl::Street).Text(), u"High Street");
    EXPECT_EQ(copy.GetField(CAddressInfoImpl::FreeText).Text(), u"a message");
}

TEST(ApiAddress, Trim) {
    // The direction marks U+200E and U+200F are trimmed like blanks, tabs and line ends. The blank
    // inside the street name stays.
    const struct {
        const char16_t *text, *expected;
    } cases[] = {{u" \u200E \t", u""}, {u"\r\n High Street\u200F ", u"High Street"}, {u"x", u"x"}, {u"", u""}};
    for (const auto& c : cases) {
        CAddressInfoImpl address;
        address.SetField(c.text, CAddressInfoImpl::Street);
        address.Trim();
        EXPECT_EQ(address.GetField(CAddressInfoImpl::Street).Text(), c.expected);
    }
}

TEST(ApiAddress, StreamForm) {
    CAddressInfoImpl address;
    address.SetField(u"12", CAddressInfoImpl::HouseNumber);
    // An empty text takes one byte of 0, so there are 18 bytes and 2 for the characters. Six empty
    // fields come before the house number, whose length is stored times four: 2 << 2 is 8.
    TBytes form(18 + 2);
    form[6] = 2 << 2;
    form[7] = '1';
    form[8] = '2';
    EXPECT_EQ(StreamFormOf(address), form);
    EXPECT_EQ(FromStreamForm<CAddressInfoImpl>(form).GetField(CAddressInfoImpl::HouseNumber).Text(), u"12");

    // A length beyond the end.
    form[6] = 0xFF;
    z48PBinMem stream(form.data(), static_cast<uint32_t>(form.size()));
    EXPECT_FALSE(address.ReadFromStream(stream));
}
