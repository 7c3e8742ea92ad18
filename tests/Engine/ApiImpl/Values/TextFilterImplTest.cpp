/*
 * Checks that a text filter finds items by the beginnings of their words, and that two filters can
 * be compared. The filter's text is cut into words, and an item matches when each word that counts
 * begins some word in one of its texts, in whatever order and without regard to case or accents.
 * The comparison then tells whether one filter lets through less than another.
 */
#include "Engine/ApiImpl/Values/TextFilterImpl.h"

#include <gtest/gtest.h>

#include <deque>

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

class Item : public ITextSource {
public:
    Item(std::initializer_list<const char16_t*> texts) {
        for (const char16_t* text : texts) m_texts.emplace_back(text);
    }

    // A text that is missing comes last.
    int32_t GetTextCount() const override { return static_cast<int32_t>(m_texts.size()) + 1; }
    const IString* GetText(int32_t index) const override {
        // With two texts the count is 3: indexes 0 and 1 give a text, index 2 gives null. Without
        // texts index 0 is already null, so each case also has the filter meet a null text.
        return index + 1 < GetTextCount() ? &m_texts[static_cast<size_t>(index)] : nullptr;
    }

private:
    std::deque<CStringImpl> m_texts;
};

}  // namespace

TEST(TextFilter, FindsWordsByTheirBeginnings) {
    const struct {
        const char16_t* filter;
        Item item;
        bool expected;
    } cases[] = {
        {u"", {}, true},
        {u" .-,!", {}, true},
        {u"a", {}, false},
        {u"new york", {u"New-York City"}, true},
        {u"new york", {u"York", u"Newark"}, true},
        {u"new york", {u"Newyork"}, false},
        {u"n new", {u"Newark"}, true},  // the shorter word says nothing more
        {u"new ne_y", {u"New"}, false},
        {u"ab", {u"Abc"}, true},
        {u"ab", {u"\u00C4BC"}, true},
        {u"ab", {u"x ab"}, true},
        {u"ab", {u"xab"}, false},
        {u"ab", {u"a-b"}, false},
        {u"l'\u00E9t\u00E9", {u"ete", u"l"}, true},
        {u"a`b", {u"a`bc"}, true},  // separates no words, and must be there
        {u"a`b", {u"a b"}, false},
        {u"a b c d e f g h i j k l", {u"j i h g f e d c b a"}, true},  // the first ten
        {u"a b c d e f g h i j k l", {u"l k j i h g f e d c"}, false},
    };
    for (const auto& c : cases) {
        CTextFilterImpl filter;
        // The second text must replace the first. If the word "before" stayed, even the empty
        // filter would no longer match an item without texts.
        filter.SetText(CStringImpl(u"before"));
        filter.SetText(CStringImpl(c.filter));
        EXPECT_EQ(filter.Matches(c.item), c.expected) << z48PAString(z48PWTextRef(c.filter)).c_str();
        CTextFilterImpl copy;
        copy.Assign(filter);
        EXPECT_EQ(copy.Matches(c.item), c.expected);
    }
}

TEST(TextFilter, TellsWhetherItIsNarrower) {
    enum { No, Narrower, Equal };
    const struct {
        const char16_t *filter, *other;
        int expected;
    } cases[] = {
        {u"berlin", u"ber", Narrower},
        {u"ber", u"berlin", No},
        {u"berlin", u"Berlin!", Equal},
        {u"berlin ma", u"berlin", Narrower},
        {u"ma berlin", u"berlin", No},
        {u"berlin", u"", No},
        {u"", u"berlin", No},
        {u"", u" ", Equal},
        {u"the them", u"them th", Equal},
    };
    for (const auto& c : cases) {
        CTextFilterImpl filter, other;
        filter.SetText(CStringImpl(c.filter));
        other.SetText(CStringImpl(c.other));
        EXPECT_EQ(filter.IsNarrowerThan(other), c.expected == Narrower);
        EXPECT_EQ(filter.IsEqual(other), c.expected == Equal);
    }
}
