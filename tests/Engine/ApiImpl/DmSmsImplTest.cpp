/*
 * Turns landmark lists into location messages and back, through one codec. Write() serializes the
 * fixture's list and Read() replaces that same list with what it has read, so a test that goes on
 * after Read() works with the places that survived the trip. Texts are compared literally, which
 * pins the order of the lines, and damaged texts must be refused.
 */
#include "Engine/ApiImpl/DmSmsImpl.h"

#include "tests/support/Engine/TestLandmarks.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

class LocationMessage : public PlatformTest {
protected:
    // Empty when it is refused.
    std::u16string Write(const char16_t* extra = u"") {
        CStringImpl text;
        const EApiResult code =
            m_codec.serialize(text, m_list, CStringImpl(u"Tour"), CStringImpl(u"P"), CStringImpl(extra));
        // Ties the two signs of refusal together: an empty text must come with KBadArgument and a
        // filled one with KNoError.
        EXPECT_EQ(code, text.GetLength() ? KNoError : KBadArgument);
        return ToText(text.Text());
    }
    EApiResult Read(const std::u16string& text) {
        ILandmarkList* read = nullptr;
        const EApiResult code = m_codec.deserialize(read, m_route, m_provider, m_extra, CStringImpl(text));
        // The list is used whatever the code says, so deserialize() has to hand one over even for
        // a text it refuses. The caller owns it, hence the Release().
        m_list.Assign(*read);
        read->Release();
        return code;
    }

    CDmSmsImpl m_codec;
    CLandmarkList m_list;
    CStringImpl m_route, m_provider, m_extra;
};

TEST_F(LocationMessage, CarriesAPlace) {
    // Lines separate the fields, so the break inside the name has to become a space; otherwise "1N
    // 1E" would stand on a line of its own.
    CLandmarkImpl place = MakePlace(u"Дом\n1N 1E", -33.8688, 150);
    place.GetAddressInfo().SetField(u"High St", IAddressInfo::Street);
    place.GetAddressInfo().SetField(u"7", IAddressInfo::HouseNumber);
    place.GetAddressInfo().SetField(u"Town", IAddressInfo::City);
    place.GetContactInfo().Add(IContactInfo::Web, u"a.example", u"");
    place.GetContactInfo().Add(IContactInfo::Telephone, u"123", u"");
    m_list.Add(place);
    std::u16string text = Write(u"more");
    // A single place goes without the route name: "Tour" is missing here, while the provider "P"
    // follows the place's name.
    EXPECT_EQ(text, u"@Z48L1F4\nДом 1N 1E\nP\n33.8688S 150E\n\nHigh St 7\n\nTown\n123\n\na.example\nmore\n");

    ASSERT_EQ(Read(text), KNoError);
    ASSERT_EQ(NamesOf(m_list), u"Дом 1N 1E|");
    const CLandmarkImpl read(*m_list.Get(0));
    EXPECT_TRUE(read.GetQualifiedCoordinates().GetCoordinates() == CCoordinatesImpl(-33.8688, 150));
    // Street and house number share one line, so they come back together as the street.
    EXPECT_TRUE(read.GetAddressInfo().GetField(IAddressInfo::Street).Text() == u"High St 7");
    EXPECT_TRUE(read.GetContactInfo().GetCount() == 2 && read.GetContactInfo().GetLabel(1).Text() == u"URI");
    EXPECT_TRUE(m_provider.Text() == u"P" && m_extra.Text() == u"more");

    // The first line takes indices 0 to 8, so index 10 is the second letter of the name. Changing
    // it makes the checksum wrong.
    ++text[10];
    EXPECT_EQ(Read(text), KBadArgument);
    EXPECT_EQ(Read(u"@Z48L1"), KBadArgument);
}

TEST_F(LocationMessage, RefusesBadCoordinates) {
    // Behind a long name the checksum does not reach them.
    const std::u16string name(60, u'n');
    m_list.Add(MakePlace(name, 0, 0));
    const std::u16string text = Write();
    const size_t at = text.find(u"0N 0E\n");
    ASSERT_NE(at, text.npos);
    // Nine of these ten are refused, each with one log line. The last one shows that the limits of
    // 90 and 180 degrees themselves are allowed.
    for (std::u16string line :
         {u"91N 0E", u"0N 181W", u"-1N 0E", u"1e1N 0E", u"N 0E", u" 0N 0E", u"0E 0N", u"0N", u"", u"90S 180W"}) {
        const bool isGood = line == u"90S 180W";
        // U+2029 has to end a line just as a line break does. The padding keeps the message as
        // long as the one that was written.
        line += u'\u2029';
        line.resize(text.size() - at, u'\n');
        EXPECT_EQ(Read(text.substr(0, at) + line), isGood ? KNoError : KBadArgument);
    }
    EXPECT_EQ(m_log.Count("DM::deserializeLocation() - error reading coordinates (-15)."), 9u);
}

TEST_F(LocationMessage, CarriesARoute) {
    EXPECT_EQ(Write(), u"");
    m_list.Add(MakePlace(u"1"));
    m_list.Add(MakePlace(u"", 0.0000049, -179.9999994));
    // A place with neither name nor address makes the whole list unfit; with the house number set
    // below, "2" serves as its name.
    EXPECT_EQ(Write(), u"");
    m_list.Get(1)->GetAddressInfo().SetField(CStringImpl(u"2"), IAddressInfo::HouseNumber);
    const std::u16string text = Write(u"more");
    // Coordinates are rounded to six decimals: 0.0000049 becomes 0.000005 and 179.9999994 becomes
    // 179.999999.
    EXPECT_EQ(text.substr(8), u"\nTour\nP\n1\n48N 11E\n2\n0.000005N 179.999999W\nmore\n");
    EXPECT_EQ(Read(text), KNoError);
    EXPECT_TRUE(m_route.Text() == u"Tour" && m_extra.Text() == u"more");
    EXPECT_EQ(Read(Write()), KNoError);

    for (const char16_t* name : {u"3", u"4", u"5", u"6", u"7"}) m_list.Add(MakePlace(name));
    const TempFolder folder;
    const CStringImpl path(Wide(folder / "message"));
    CStringImpl status;
    ASSERT_TRUE(m_codec.writeTestFile(path, m_list));
    m_codec.deserializeFile(m_list, status, path);
    EXPECT_TRUE(status.Text() == u"The SMS is OK");
    // Of seven places the message keeps five: the first four and the last, so the route still ends
    // where it should.
    EXPECT_EQ(NamesOf(m_list), u"1|2|3|4|7|");
}

}  // namespace
