/*
 * Checks a contact as an ordered list of entries, each with a type, a label and a value. The
 * fixture supplies two entries, and the tests copy, change and remove them by index, try indexes
 * outside the list and compare the byte form.
 */
#include "Engine/ApiImpl/Values/ContactInfoImpl.h"

#include "tests/support/PrintText.h"
#include "tests/support/StreamForm.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using z48ApiImpl::CContactInfoImpl;
using z48ApiImpl::CStringImpl;

namespace {

class ApiContact : public PlatformTest {
protected:
    ApiContact() {
        m_contact.Add(CContactInfoImpl::Telephone, u"0123 456", u"Tel:");
        m_contact.Add(CContactInfoImpl::Web, u"a.eu", u"Web:");
    }

    CContactInfoImpl m_contact;
};

}  // namespace

TEST_F(ApiContact, KeepsItsEntriesInOrder) {
    CContactInfoImpl copy(static_cast<const IContactInfo&>(m_contact));
    // Assigning the object to itself must not lose the entries.
    EXPECT_EQ(copy.Assign(copy), KNoError);
    ASSERT_EQ(copy.GetCount(), 2);
    EXPECT_EQ(copy.GetType(1), CContactInfoImpl::Web);
    EXPECT_EQ(copy.GetLabel(0).Text(), u"Tel:");
    EXPECT_EQ(copy.GetValue(1).Text(), u"a.eu");

    // Both texts are read from the object that is being changed. Entry 0 has to keep them after
    // entry 1, where the value came from, is removed.
    EXPECT_EQ(copy.Set(0, 9, copy.GetValue(1), copy.GetLabel(0)), KNoError);
    EXPECT_EQ(copy.Remove(1), KNoError);
    EXPECT_EQ(copy.GetType(0), 9);
    EXPECT_EQ(copy.GetValue(0).Text(), u"a.eu");
    EXPECT_EQ(copy.GetLabel(0).Text(), u"Tel:");
}

TEST_F(ApiContact, RefusesIndexesWithoutAnEntry) {
    // With two entries these are the nearest indexes outside. Reading there gives 0 or an empty
    // text, and a change is refused without touching the list.
    for (const int32_t index : {-1, 2}) {
        EXPECT_EQ(m_contact.GetType(index), 0);
        EXPECT_TRUE(m_contact.GetLabel(index).Text().IsEmpty());
        EXPECT_TRUE(m_contact.GetValue(index).Text().IsEmpty());
        EXPECT_EQ(m_contact.Set(index, 0, CStringImpl(u"1"), CStringImpl(u"2")), KOutOfRange);
        EXPECT_EQ(m_contact.Remove(index), KOutOfRange);
    }
    EXPECT_EQ(m_contact.GetCount(), 2);
}

TEST_F(ApiContact, StreamForm) {
    EXPECT_EQ(StreamFormOf(CContactInfoImpl()), TBytes{0});
    // The count comes first, then label, value and type of each entry. Count, lengths and types
    // are stored times four: 8 << 2 stands before the eight characters of the number, and 2 << 2
    // at the end is the type Web.
    const TBytes form = {2 << 2, 4 << 2, 'T',    'e', 'l', ':', 8 << 2, '0',    '1', '2', '3', ' ', '4',   '5',
                         '6',    0,      4 << 2, 'W', 'e', 'b', ':',    4 << 2, 'a', '.', 'e', 'u', 2 << 2};
    EXPECT_EQ(StreamFormOf(m_contact), form);
    EXPECT_EQ(FromStreamForm<CContactInfoImpl>(form).GetValue(1).Text(), u"a.eu");
}
