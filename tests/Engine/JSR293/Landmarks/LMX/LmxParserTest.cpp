/*
 * Feeds documents to the XML parser and writes down what it reports. The fixture is itself the
 * handler: its callbacks append "+name|", "-name|" or "text|" to m_texts, which is then compared
 * together with the parser's result. A callback that returns false ends the parsing, and the text
 * "stop" is used to bring this about.
 */
#include "Engine/JSR293/Landmarks/LMX/LmxParser.h"

#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

namespace {

class LmxParser : public PlatformTest, protected CLmxParser::IHandler {
protected:
    bool OnStartElement(const z48PWString& name) override {
        m_texts += u'+' + ToText(name) + u'|';
        return true;
    }
    bool OnEndElement(const z48PWString& name) override {
        m_texts += u'-' + ToText(name) + u'|';
        return true;
    }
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

TEST_F(LmxParser, ReportsTagsAndTexts) {
    using namespace std::string_literals;
    const struct {
        std::string document;
        bool isRead;
        const char16_t* events;
    } cases[] = {
        {"<lm:name>Caf&amp;</ lm:name >\r\n", true, u"+lm:name|Caf&amp;|-lm:name|"},
        {"<a id='7'><b/><c /><d\n e=\"1\"/>", true, u"+a|+b|-b|+c|-c|+d|-d|"},
        {"<!DOCTYPE a><?target?><!-- a > <b> --><c>", true, u"+c|"},
        {"\xEF\xBB\xBF<a>\xC3\xA9</a>", true, u"+a|é|-a|"},
        {"<?xml encoding=\"UTF-8\"?><a>\xC3\xA9</a>", true, u"+a|é|-a|"},
        {"\xFF\xFE<\0a\0>\0\x3E\x04<\0/\0a\0>\0"s, true, u"+a|о|-a|"},  // one byte of the letter is '>'
        {"<a>\xC3\xA9</a>", false, u"+a|"},
        {"\xFE\xFF\0<\0a\0>"s, false, u""},
        {"<?xml encoding=\"UTF-16\"?><a>", false, u""},
        {"<?xml encoding=\"utf-8\"?><a>", false, u""},
        {"<a/b>", false, u"+a|"},
        {"<a>1 > 0</a>", false, u"+a|"},
        {"<a>text", false, u"+a|"},
        {"<a><!-- cut >", false, u"+a|"},
        {"<a>stop</a>", false, u"+a|stop|"},
        {"\n\n", false, u""},
    };
    for (const auto& c : cases) {
        m_texts.clear();
        z48PBinMem stream(c.document.data(), static_cast<uint32_t>(c.document.size()));
        EXPECT_EQ(CLmxParser(*this).Parse(stream), c.isRead) << c.document;
        EXPECT_EQ(m_texts, c.events) << c.document;
    }
}

}  // namespace
