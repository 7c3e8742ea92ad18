#include "Engine/JSR293/Landmarks/LmxParser.h"

#include "tests/support/TestPlatform.h"

namespace {

class LmxParser : public PlatformTest, protected CLmxParser::IHandler {
protected:
    bool OnStartElement(const z48PWString&) override { return false; }
    bool OnEndElement(const z48PWString&) override { return false; }
    bool OnText(const z48PWString& text) override {
        (m_texts += text.View()) += u'|';
        return text != u"stop";
    }

    std::u16string m_texts;
};

TEST_F(LmxParser, TakesTheTextBeforeATag) {
    const struct {
        const char16_t* buffer;
        bool goesOn;
        const char16_t* texts;
        const char16_t* left;
    } cases[] = {
        {u"\r\n Am Markt\u200F </name>", true, u"Am Markt|", u"</name>"},
        {u"  <a>", true, u"|", u"<a>"},
        {u"stop<a>", false, u"stop|", u"<a>"},
        {u" no tag", false, u"", u" no tag"},
    };
    for (const auto& c : cases) {
        m_texts.clear();
        z48PWString buffer(c.buffer);
        EXPECT_EQ(CLmxParser(*this).ParseText(buffer), c.goesOn);
        EXPECT_EQ(m_texts, c.texts);
        EXPECT_EQ(buffer.View(), c.left);
    }
}

}  // namespace
