#include "SearchSys/src/Common/HelperFunctions.h"

#include <gtest/gtest.h>

#include "Platform/DString.h"
#include "SearchSys/src/Common/imc_WGS84Utils.h"
#include "tests/support/TestPlatform.h"

namespace {

using Helpers = PlatformTest;

struct NameCase {
    const char16_t* before;
    const char16_t* after;
};

std::u16string ToText(z48PWTextRef text) {
    return std::u16string(text.View());
}

TEST_F(Helpers, LinkNamesWithoutTheirMarks) {
    const NameCase kCases[] = {{u"Seestrasse", u"Seestrasse"},
                               {u"1A9,Seestrasse", u"A9, Seestrasse"},
                               {u"0123,2#A1,05B", u"123, 5B"},
                               {u"#hidden", u""},
                               {u"", u""}};
    for (const NameCase& at : kCases) {
        z48PWString name(at.before);
        CHelperFunctions::_ProcessLinkName(name);
        EXPECT_EQ(ToText(name), at.after);
    }
    z48PWString numbers(u"1A9,2B5,Seestrasse");
    EXPECT_EQ(CHelperFunctions::_ProcessLinkName(numbers), 2);
}

TEST_F(Helpers, HouseNumbersLoseTheRoadNumbersBeforeThem) {
    for (const NameCase& at : {NameCase{u"1A9,Seestrasse", u"Seestrasse"},
                               {u"1A9,0Seestrasse", u"Seestrasse"},
                               {u"1A9,2B5", u""},
                               {u"Seestrasse,1A9", u"Seestrasse,1A9"}}) {
        z48PWString text(at.before);
        CHelperFunctions::NormalizeHouseNumber(text);
        EXPECT_EQ(ToText(text), at.after);
    }
}

TEST_F(Helpers, TheNameThatIsSearchedComesFirst) {
    for (const NameCase& at : {NameCase{u"Genf; Gen\u00E8ve,Stadt; Ginevra[x]", u"Gen\u00E8ve; Genf; Ginevra[x],Stadt"},
                               {u"Gen\u00E8ve;Genf", u"Gen\u00E8ve;Genf"},
                               {u"Genf;a[Gen\u00E8ve", u"Genf;a[Gen\u00E8ve"}}) {
        z48PWString names(at.before);
        CHelperFunctions::MoveNameToFront(names, u"Gen\u00E8");
        EXPECT_EQ(ToText(names), at.after);
    }
}

TEST_F(Helpers, PlacesAlongALine) {
    CWGS84Utils distances;
    distances.Init(nullptr);
    const vec2i line[] = {{0, 0}, {1000, 0}, {1000, 3000}};
    int32_t segment = -1;
    EXPECT_EQ(CHelperFunctions::GetPointFromPercent(distances, line, 50, &segment), vec2i(1000, 1000));
    EXPECT_EQ(segment, 1);
    EXPECT_EQ(CHelperFunctions::GetPointFromPercent(distances, line, 0, &segment), line[0]);
    EXPECT_EQ(CHelperFunctions::GetPointFromPercent(distances, line, 100, &segment), line[2]);
    EXPECT_EQ(segment, 1);
}

}  // namespace
