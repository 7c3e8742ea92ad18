/*
 * Checks how a voice prompt collects sound ids and texts, writes them out as a line for the
 * display and hands them to a navigation listener. The first test works on a prompt of its own and
 * compares the written line. The second uses the prompt of the JSR server, where the chosen voice
 * decides the sound bundle and the text mode decides the kind of sound. Both need the running
 * engine that SetUp starts.
 */
#include "Engine/JSR293/VoicePrompt.h"

#include <gmock/gmock.h>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Navigation.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/JSR293/JSRServer.h"
#include "Engine/Managers/Engine.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/TestText.h"

using namespace std::string_view_literals;

namespace {

class Speaker : public z48Api::INavigationListener {
public:
    void NavigationInstructionUpdated(const z48Api::INavigationInstruction&) override {}
    void WaypointReached(const z48Api::ILandmark&) override {}
    void DestinationReached(const z48Api::ILandmark&) override {}
    void NavigationError(int32_t) override {}
    void RouteUpdated() override {}
    bool CanPlayNavigationSound() override { return isFree; }
    void NavigationSound(const z48Api::ISound& sound) override {
        // The sound has to be delivered while the engine's update is locked.
        EXPECT_FALSE(z48GetEngine()->IsUpdateUnlocked());
        // Keeps a clone, which can be looked at after Play has returned. A new sound frees the one
        // before.
        said.reset(static_cast<CNamedItem*>(sound.Clone()));
    }

    bool isFree = true;
    std::unique_ptr<CNamedItem> said;
};

class VoicePrompt : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(m_phone.Start(), z48Api::KNoError); }

    // Of a message in which 1000 stands for "A", 1001 for "B" and so on.
    std::string Write(const std::vector<uint16_t>& ids) {
        m_prompt->Clear();
        for (const uint16_t id : ids) {
            if (id < 1000) {
                m_prompt->AddSound(id);
            } else {
                m_prompt->AddText(Wide(std::string(1, static_cast<char>('A' + id - 1000))));
            }
        }
        return z48PAString(m_prompt->GetDisplayText().GetData()).c_str();
    }

    TestPhone m_phone;
    std::unique_ptr<CVoicePrompt> m_prompt;
};

TEST_F(VoicePrompt, WritesWhatItSays) {
    m_prompt = std::make_unique<CVoicePrompt>(*z48GetEngine());
    // Without the text mode the text "A" is dropped and only the two sounds are counted.
    EXPECT_EQ(Write({1000, 21, 133}), ". ") << "texts need their mode";
    EXPECT_EQ(m_prompt->GetCount(), 2);
    m_prompt->SetTextMode(true);
    // Punctuation depends on what follows: 134 alone gives a comma, but with 133 behind it the
    // full stop takes its place, so {1000, 134, 133} becomes "A. ". Ids such as 92 and 24 write
    // nothing.
    const struct {
        std::vector<uint16_t> ids;
        const char* text;
    } cases[] = {
        {{1000, 21, 1001, 133}, "A,  B. "},
        {{1000, 133, 133}, "A. "},
        {{1000, 134, 1001}, "A, B "},
        {{1000, 134, 34, 1001}, "A B "},
        {{1000, 134, 133}, "A. "},
        {{92, 24}, ""},
        {{1000, 23}, "A,  "},
        {{1000, 35, 1001}, "A B "},
    };
    for (const auto& one : cases) EXPECT_EQ(Write(one.ids), one.text) << &one - cases;
    // The prompt still holds the three entries of the last case: text, sound, text.
    EXPECT_EQ(m_prompt->GetText(0), u"A"sv);
    EXPECT_EQ(m_prompt->GetText(1), nullptr);

    // Ids may look like texts that are not there.
    m_prompt->AddSound(1007);
    EXPECT_EQ(m_prompt->GetText(3), nullptr);
    // 3 + 1 + 296 entries make 300, and the count goes round at 256, which leaves 44.
    m_prompt->AddSounds(std::vector<uint16_t>(296));
    EXPECT_EQ(m_prompt->GetCount(), 300 - 256);
    m_prompt.reset();
}

TEST_F(VoicePrompt, SpeaksWithTheChosenVoice) {
    using namespace z48Api;
    ICommonSettings& settings = *m_phone.GetEngine().GetCommonSettings();
    CVoicePrompt& prompt = z48GetJSRServer()->GetPrompt();
    const z48ApiImpl::CStringImpl german(u"Deutsch");
    ASSERT_EQ(settings.SetVoice(german), KNoError);
    EXPECT_EQ(prompt.GetLanguage().language, TLanguageCode::Pack("deu"));
    EXPECT_FALSE(prompt.SetVoice(u"/nowhere.speech"));

    Speaker speaker;
    prompt.AddSound(24);
    EXPECT_FALSE(prompt.IsBusy());
    // Without a listener the entries stay: the sound 24 is still the first of the three that are
    // heard below.
    prompt.Play();  // to nobody
    prompt.SetNavigationListener(&speaker);
    const uint16_t more[] = {92, 21};
    prompt.AddSounds(more);
    prompt.Play();
    ASSERT_TRUE(speaker.said && speaker.said->IsBundleSound());
    const auto& said = static_cast<const CBundleSoundItem&>(*speaker.said);
    EXPECT_THAT(said.GetSoundIds(), testing::ElementsAre(24, 92, 21));
    EXPECT_TRUE(said.GetName().View().ends_with(u"Data/AudioRes/German.speech"));
    speaker.isFree = false;
    // Busy because the listener now refuses sounds. Without a listener the prompt was not busy.
    EXPECT_TRUE(prompt.IsBusy());

    prompt.SetTextMode(true);
    prompt.AddText(u"Links");
    prompt.Play();
    EXPECT_EQ(static_cast<const CTextSoundItem&>(*speaker.said).GetText(), u"Links ");
    EXPECT_EQ(prompt.GetLanguage().language, TLanguageCode::Pack("eng")) << "that of the texts";
    speaker.said.reset();
    // The prompt belongs to the server and outlives the local speaker, so it must let go of him.
    prompt.SetNavigationListener(nullptr);
}

}  // namespace
