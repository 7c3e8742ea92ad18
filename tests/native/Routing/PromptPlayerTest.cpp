#include "native/Routing/PromptPlayer.h"

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <thread>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Language.h"
#include "Sound/SoundItems.h"
#include "native/Routing/RoutingManager.h"
#include "tests/support/native/JavaPhone.h"

using namespace z48Api;

namespace {

// Where the host's output writes what it plays. It opens the file once.
const std::string& GetSoundFile() {
    static const TempFolder folder;
    static const std::string path = folder / "played.wav";
    return path;
}

class SpokenPrompts : public JavaPhone {
protected:
    static void SetUpTestSuite() { setenv("VELMOR_SOUND_FILE", GetSoundFile().c_str(), true); }
    void SetUp() override {
        JavaPhone::SetUp();
        CApiPtr<IVoice> voice;
        GetEngine()->GetServicesManager().GetCommonSettings()->GetVoice(voice.Out());
        m_voice = voice->GetFile().GetData();
    }

    PromptPlayer& GetPrompts() const { return GetEngine()->GetRoutingManager().GetPrompts(); }
    CBundleSoundItem Say(std::vector<uint16_t> ids) const {
        CBundleSoundItem prompt;
        prompt.SetName(m_voice);
        prompt.AddSoundIds(ids);
        return prompt;
    }
    // What Java has heard: the starts and the ends.
    std::string TakeStory() {
        return TakeCalls(u"callbackSoundPlayingStart") + ' ' + TakeCalls(u"callbackSoundPlayingComplete");
    }
    void TickUntilSilence() {
        for (int32_t ticks = 0; GetPrompts().IsPlayingSound() && ticks < 5000; ++ticks) {
            Tick(20);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_FALSE(GetPrompts().IsPlayingSound());
    }

    z48PWString m_voice;
};

// Of the samples, from 0 to 1.
double GetLoudness(const std::string& wav, size_t from) {
    double power = 0;
    size_t count = 0;
    for (size_t at = std::max<size_t>(from, 44); at + 2 <= wav.size(); at += 2, ++count) {
        int16_t sample;
        std::memcpy(&sample, wav.data() + at, sizeof sample);
        power += sample / 32768.0 * (sample / 32768.0);
    }
    return count ? std::sqrt(power / static_cast<double>(count)) : 0;
}

TEST_F(SpokenPrompts, AreHeard) {
    ASSERT_FALSE(m_voice.IsEmpty()) << "the first start chooses a voice";
    ASSERT_EQ(GetPrompts().PlaySound(Say({75, 100, 92}), false), 0);
    TickUntilSilence();
    EXPECT_EQ(TakeStory(), "[[]] [[]]");
    const std::string wav = ReadFile(GetSoundFile());
    const double seconds = static_cast<double>(wav.size()) / (44100 * 4);
    EXPECT_GT(seconds, 1.5);
    EXPECT_LT(seconds, 5);
    EXPECT_GT(GetLoudness(wav, 0), 0.02);
}

TEST_F(SpokenPrompts, WaitOrAreDropped) {
    PromptPlayer& prompts = GetPrompts();
    const CBundleSoundItem sound = Say({92});
    EXPECT_EQ(prompts.PlaySound(Say({}), true), -1);
    EXPECT_FALSE(prompts.CanPlayNavigationSound()) << "before the first message";
    ASSERT_EQ(prompts.PlaySound(sound, false), 0);
    // The first of a guidance waits, the next are dropped.
    for (int32_t i = 0; i < 3; ++i) prompts.NavigationSound(sound);
    EXPECT_FALSE(prompts.CanPlayNavigationSound());
    TickUntilSilence();
    EXPECT_EQ(TakeStory(), "[[], []] [[]]");
    EXPECT_TRUE(prompts.CanPlayNavigationSound());

    prompts.NavigationSound(sound);
    prompts.SetMute(true);
    EXPECT_FALSE(prompts.IsPlayingSound());
    EXPECT_EQ(TakeStory(), "[] [[]]");
    EXPECT_EQ(prompts.PlaySound(sound, true), 0);
    prompts.SetMute(false);
    EXPECT_FALSE(prompts.IsPlayingSound());

    // A call comes while one is played and another one waits: that is dropped, and Java hears the end.
    prompts.OnNavigationStarted();
    ASSERT_EQ(prompts.PlaySound(sound, false), 0);
    prompts.NavigationSound(sound);
    SetInCall(true);
    TickUntilSilence();
    EXPECT_EQ(TakeStory(), "[[]] [[]]");
    EXPECT_EQ(prompts.PlaySound(sound, false), 0);
    EXPECT_FALSE(prompts.IsPlayingSound());

    // Guidance keeps what comes due meanwhile.
    EXPECT_FALSE(prompts.CanPlayNavigationSound());
    SetInCall(false);
    EXPECT_TRUE(prompts.CanPlayNavigationSound());
}

// The engine is stopped in mid-sentence.
TEST_F(SpokenPrompts, EndWithTheEngine) {
    ASSERT_EQ(GetPrompts().PlaySound(Say({75, 100, 92}), true), 0);
    Tick(20);
    Stop();
    EXPECT_EQ(TakeCalls(u"callbackSoundPlayingComplete"), "[[]]");
}

}  // namespace
