/*
 * Checks the flags that single UTF-16 units get from the table: space, punctuation or neither.
 */
#include "Platform/Text/CharClassTable.h"

#include <gtest/gtest.h>

TEST(CharClassTable, TellsSeparatorsFromLetters) {
    const struct {
        char16_t unit;
        uint8_t flags;
    } cases[] = {
        {u'\t', CCharClassTable::Space},
        {u'\n', CCharClassTable::Space},
        {u'\v', 0},
        {u'\f', 0},
        {u' ', CCharClassTable::Space},
        {u'!', CCharClassTable::Punct},
        {u'0', 0},
        {u':', CCharClassTable::Punct},
        {u'_', CCharClassTable::Punct},
        {u'`', 0},
        {u'a', 0},
        {u'~', CCharClassTable::Punct},
        {u'\x7F', 0},
        {u'\u00A0', 0},
        {u'\u2020', 0},
        {u'\uFF21', 0},
    };
    for (const auto& c : cases) {
        // Flags must be equal as a whole, so a surplus flag fails too. The cast prints the unit as
        // a number, since several have no visible form.
        EXPECT_EQ(CCharClassTable::Flags(c.unit), c.flags) << static_cast<int>(c.unit);
        EXPECT_EQ(CCharClassTable::IsPunct(c.unit), c.flags == CCharClassTable::Punct);
    }
}
