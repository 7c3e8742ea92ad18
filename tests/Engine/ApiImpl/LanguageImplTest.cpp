/*
 * Checks how languages and voices present themselves: the text form of a language code, its
 * writing direction, its name, and the values a voice returns through its interface after being
 * put in a list. The name is either the one handed in or, without one, found with an engine
 * running.
 */
#include "Engine/ApiImpl/Values/LanguageImpl.h"

#include "Engine/ApiImpl/Values/ListImpl.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/PrintText.h"

using namespace z48ApiImpl;

namespace {

TLanguageCode MakeCode(const char* language, const char* region, const char* script, int32_t variant = 0) {
    return {TLanguageCode::Pack(language), TLanguageCode::Pack(region), TLanguageCode::Pack(script), variant};
}

}  // namespace

// The parts are joined by dashes, and an empty part keeps its place, as in "eng--Latn-0". The last
// number is the variant divided by 256 without the remainder: 512 gives 2, 256 gives 1 and 1 gives
// 0.
TEST(ApiLanguage, TextForm) {
    const struct {
        TLanguageCode code;
        const char* expected;
        bool isRightToLeft = false;
    } cases[] = {
        {MakeCode("eng", "USA", "Latn"), "eng-USA-Latn-0"},
        {MakeCode("eng", "", "Latn", 1), "eng--Latn-0"},
        {MakeCode("srp", "SRB", "Cyrl", 512), "srp-SRB-Cyrl-2"},
        {MakeCode("ara", "EGY", "Arab", 256), "ara-EGY-Arab-1", true},
        {{}, "---0"},
    };
    for (const auto& c : cases) {
        const CLanguageImpl language(c.code, u"name");
        EXPECT_STREQ(language.ToTextA(), c.expected);
        EXPECT_EQ(language.ToText().Text(), z48PWString(z48PATextRef(c.expected)));
        EXPECT_EQ(language.IsRightToLeft(), c.isRightToLeft);
        EXPECT_EQ(language.GetName().Text(), u"name");
    }
    EXPECT_STREQ(CLanguageImpl().ToTextA(), "---0");
}

TEST(ApiLanguage, IsNamedAfterItsTexts) {
    TestPhone phone;
    ASSERT_EQ(phone.Start(), z48Api::KNoError);
    // With nullptr as the name, GetName() has to find one by itself, so the phone is started
    // first.
    EXPECT_EQ(CLanguageImpl(MakeCode("deu", "DEU", "Latn"), nullptr).GetName().Text(), u"Deutsch");
}

TEST(ApiVoice, KnowsWhatItSpeaks) {
    CListImpl<z48Api::IVoice, CVoiceImpl> voices;
    voices.Add(CVoiceImpl(MakeCode("eng", "GBR", ""), u"Anna", u"anna.speech"));
    // Read through IVoice, as a host would, not through the class that was added.
    const z48Api::IVoice& voice = *voices.Get(0);
    EXPECT_STREQ(voice.GetLanguage().ToTextA(), "eng-GBR--0");
    EXPECT_EQ(TextOf(voice.GetName()).View(), u"Anna");
    EXPECT_EQ(TextOf(voice.GetFile()).View(), u"anna.speech");
}
