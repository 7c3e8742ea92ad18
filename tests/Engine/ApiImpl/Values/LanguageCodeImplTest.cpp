#include "Engine/ApiImpl/Values/LanguageCodeImpl.h"

#include "Platform/Text/LanguageCode.h"
#include "tests/support/PrintText.h"

using namespace z48Api;
using namespace z48ApiImpl;

TEST(ApiLanguageCode, HoldsTwoToFourLetters) {
    const struct {
        const char* text;
        int32_t length;
        const char* expected;  // empty when the text is refused
        int32_t kind;
    } cases[] = {
        {"de", 2, "de", 0}, {"eng", 3, "eng", 1}, {"Latn", 4, "Latn", 2}, {"engGBR", 3, "eng", 1}, {"en", 3, "", -1},
        {"e", 1, "", -1},   {"Latin", 5, "", -1}, {nullptr, 3, "", -1},   {"a1-b", 4, "a1-b", 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        CLanguageCodeImpl code(0x41414141u);
        EXPECT_EQ(code.SetText(c.text, c.length), *c.expected ? KNoError : KBadArgument);
        EXPECT_STREQ(code.GetTextA(), c.expected);
        EXPECT_EQ(code.GetText().Text(), z48PWString(z48PATextRef(c.expected)));
        EXPECT_EQ(code.GetCode(), static_cast<uint32_t>(TLanguageCode::Pack(c.expected)));
        for (int32_t kind = 0; kind < 3; ++kind) {
            EXPECT_EQ(code.IsKind(static_cast<ILanguageCode::EKind>(kind)), kind == c.kind);
        }
    }
    CLanguageCodeImpl code;
    EXPECT_EQ(code.SetText(CStringImpl(u"Latin")), KBadArgument);
    EXPECT_EQ(code.SetText(CStringImpl(u"GBR")), KNoError);
    EXPECT_STREQ(CLanguageCodeImpl(static_cast<const ILanguageCode&>(code)).GetTextA(), "GBR");
}
