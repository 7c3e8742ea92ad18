/*
 * Checks a list that keeps zero-terminated texts in one buffer and remembers where each one
 * starts.
 */
#include "Engine/Graphics/TextList.h"

#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {

using TextList = PlatformTest;

std::u16string Join(const TTextList& list) {
    std::u16string all;
    for (int32_t i = 0; i < list.Count(); ++i) (all += list.Get(i)) += u'|';
    return all;
}

TEST_F(TextList, KeepsTextsOneBehindTheOther) {
    TTextList list;
    EXPECT_EQ(*list.Last(), 0);
    // The last text comes from the list itself, so Append must cope with a source inside its own
    // buffer.
    ASSERT_TRUE(list.Append(u"Am") && list.Append(u"") && list.Append(u"Markt") && list.Append(list.First()));
    // "Am" and its zero take three places, so the empty text starts at 3.
    EXPECT_EQ(list.Get(1), list.GetText() + 3);
    {
        const HeapRefusal refusal;
        // A refused Append leaves the list as it was.
        EXPECT_FALSE(list.Append(std::u16string(100, u'x')));
    }
    list.Reverse();
    EXPECT_EQ(Join(list), u"Am|Markt||Am|");
}

TEST_F(TextList, CutsATextIntoWords) {
    TTextList list;
    // SetText drops "before" and marks no start itself. Cutting at the space, place 3, leaves
    // words at 0 and 4, which AddStart makes known.
    ASSERT_TRUE(list.Append(u"before") && list.SetText(u"Rue Haute"));
    list.GetText()[3] = 0;
    list.AddStart(list.GetText());
    list.AddStart(list.GetText() + 4);
    ASSERT_TRUE(list.Append(u"7"));
    EXPECT_EQ(Join(list), u"Rue|Haute|7|");
}

}  // namespace
