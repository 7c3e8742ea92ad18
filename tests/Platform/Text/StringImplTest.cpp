#include "Platform/Text/StringImpl.h"

#include "tests/support/HeapRefusal.h"
#include "tests/support/PrintText.h"
#include "tests/support/StreamForm.h"
#include "tests/support/TestPlatform.h"

using namespace z48Api;
using z48ApiImpl::CStringImpl;

namespace {

// Tells a length of its own, as a host's text may.
class ForeignText : public IString {
public:
    ForeignText(const char16_t* text, int32_t length) : m_text(text), m_length(length) {}

    const char16_t* GetData() const override { return m_text; }
    int32_t GetLength() const override { return m_length; }
    EApiResult Assign(const IString&) override { return KNotSupported; }
    EApiResult Assign(const char16_t*, int32_t) override { return KNotSupported; }
    int32_t CompareCaseInsensitive(const IString&) const override { return 0; }

private:
    const char16_t* m_text;
    int32_t m_length;
};

using ApiString = PlatformTest;

}  // namespace

TEST_F(ApiString, TakesAsMuchAsItIsGiven) {
    const struct {
        const char16_t* text;
        int32_t length;
        const char16_t* expected;
        EApiResult result = KNoError;
    } cases[] = {
        {u"abcdef", 3, u"abc"}, {u"abc", 10, u"abc"}, {u"abc", 0, u""},
        {nullptr, 5, u""},      {u"a\0b", 3, u"a"},   {u"abc", -1, u"old", KBadArgument},
    };
    for (const auto& c : cases) {
        CStringImpl text(u"old");
        EXPECT_EQ(text.Assign(c.text, c.length), c.result);
        EXPECT_EQ(text.Text(), c.expected);
        EXPECT_EQ(CStringImpl(text).Text(), c.expected);
    }
    CStringImpl text;
    ASSERT_TRUE(text.GetData());
    EXPECT_EQ(*text.GetData(), 0);
    EXPECT_EQ(text.Assign(ForeignText(u"Leeds", 4)), KNoError);
    EXPECT_EQ(text.Text(), u"Leed");
    EXPECT_EQ(text.Assign(text), KNoError);
    EXPECT_EQ(text.Text(), u"Leed");
}

TEST_F(ApiString, KeepsItsTextWhenMemoryRunsOut) {
    const CStringImpl longer(u"a text that needs a larger buffer than the old one");
    CStringImpl text(u"old");
    HeapRefusal refusal;
    EXPECT_EQ(text.Assign(longer), KOutOfMemory);
    EXPECT_EQ(text.Text(), u"old");
}

TEST_F(ApiString, ComparesWithoutCaseAndAccents) {
    const struct {
        const char16_t *a, *b;
        int32_t expected;
    } cases[] = {
        {u"\u00C9lan", u"elan", 0}, {u"A-B", u"a b", 0},  {u"A-B", u"a.b", 0}, {u"\uFF21", u"\uFF41", 0},
        {u"abc", u"abcd", -1},      {u"abcd", u"abc", 1}, {u"b", u"a", 1},     {u"", u"", 0},
    };
    for (const auto& c : cases) {
        // What a foreign text says of its length doesn't matter here.
        EXPECT_EQ(CStringImpl(c.a).CompareCaseInsensitive(ForeignText(c.b, 1)), c.expected)
            << z48PAString(c.a).c_str() << " and " << z48PAString(c.b).c_str();
    }
}

TEST_F(ApiString, StreamForm) {
    EXPECT_EQ(StreamFormOf(CStringImpl()), TBytes{0});
    const TBytes street = {6 << 2, 's', 't', 'r', 0xC3, 0x9F, 'e'};
    EXPECT_EQ(StreamFormOf(CStringImpl(u"str\u00DFe")), street);
    EXPECT_EQ(FromStreamForm<CStringImpl>(street).Text(), u"str\u00DFe");
}
