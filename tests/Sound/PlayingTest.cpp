// The service with its real player: sounds are decoded and heard on threads of their own, at the pace of the test's
// clock.
#include <atomic>
#include <cmath>
#include <functional>
#include <numbers>
#include <thread>

#include "Platform/Core/MainThreadDispatcher.h"
#include "Platform/Core/Platform.h"
#include "Sound/SoundItems.h"
#include "Sound/SoundPlayer.h"
#include "Sound/Sound_BundleFile.h"
#include "Sound/Sound_Service.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/sound/Tones.h"

using namespace z48Api;
using EKind = ISoundSource::EKind;

namespace {

// Writes down what it is told in one string, such as "start; 0; ", so that a test checks the order
// and the number of calls at once.
class Driver : public ISoundPlayingListener {
public:
    void NotifyStart(bool) override { told += "start; "; }
    void NotifyComplete(int32_t code, const IString*) override {
        told += std::to_string(code) + "; ";
        // Taken out before it is called: it runs once, and the end of a message that it begins
        // does not begin yet another.
        if (const auto next = std::exchange(atEnd, nullptr)) next();
    }

    std::string told;
    std::function<void()> atEnd;
};

class ConcurrentSoundPlaying : public PlatformTest {
protected:
    void SetUp() override { ASSERT_EQ(m_service->SetPlayer(m_player.get(), EKind::Ogg), KNoError); }

    static CBundleSoundItem Say(std::vector<uint16_t> ids, const std::string& voice = GetTonesPath()) {
        CBundleSoundItem prompt;
        prompt.SetName(Wide(voice));
        prompt.AddSoundIds(ids);
        return prompt;
    }

    // Moves the clock by 20 ms, gives the threads a real millisecond to follow, and then lets the
    // dispatcher deliver their notifications here.
    void Tick() {
        m_clock.AdvanceMs(20);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        z48Platform::GetMainThreadDispatcher()->Run();
    }
    // Answers how many seconds have passed.
    double TickUntil(const std::string& told) {
        const int64_t start = m_clock.GetSteady();
        // Waits for exactly this text, so a call too many runs into the limit of 20000 ticks and
        // fails below, as a missing one does.
        for (int32_t ticks = 0; m_driver.told != told && ticks < 20000; ++ticks) Tick();
        EXPECT_EQ(m_driver.told, told);
        m_driver.told.clear();
        // The steady clock counts microseconds. This is the test's time, not the time that the
        // test takes.
        return static_cast<double>(m_clock.GetSteady() - start) / 1e6;
    }

    TestClock m_clock;
    Driver m_driver;
    // Members go in reverse order, so the service ends before the player that it points to, and
    // both before the driver and the clock.
    std::unique_ptr<CSoundPlayer> m_player = std::make_unique<CSoundPlayer>();
    std::unique_ptr<CSoundService> m_service = std::make_unique<CSoundService>();
};

TEST_F(ConcurrentSoundPlaying, LastsAsLongAsItsSounds) {
    ASSERT_EQ(m_service->Play(Say({0, 0, 1, 2}), &m_driver, nullptr), KNoError);
    // A message without a listener is refused as well while another one plays.
    EXPECT_EQ(m_service->Play(Say({0}), nullptr, nullptr), KInUse);
    // The last one is played at the next lower rate that the output knows.
    EXPECT_GE(TickUntil("start; 0; "), 3 + 16000 / 11025.0);

    z48ApiImpl::CVolumeSettingsImpl brief;
    brief.SetSecondValue(1);
    // The comma starts the message before TickUntil reads the clock, so both durations include the
    // opening of the sound. A Play that failed would show as a missing "start; 0; ".
    const double all = (m_service->Play(Say({2}), &m_driver, nullptr), TickUntil("start; 0; "));
    const double cut = (m_service->Play(Say({2}), &m_driver, &brief), TickUntil("start; 0; "));
    EXPECT_LE(cut, all + 0.5);
}

// While it waits for the engine, nobody hears that.
TEST_F(ConcurrentSoundPlaying, ASentenceIsNotTornWhenTheEngineIsSlow) {
    ASSERT_EQ(m_service->Play(Say({0, 0, 0}), &m_driver, nullptr), KNoError);
    // The clock goes on but the dispatcher does not run, so the player must get through all three
    // sounds without any help from this thread.
    for (int32_t i = 0; i < 20000 && m_player->IsPlaying(); ++i) {
        m_clock.AdvanceMs(20);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(m_driver.told, "");
    // Both notifications have waited for this one run, and they still come in their order.
    z48Platform::GetMainThreadDispatcher()->Run();
    EXPECT_EQ(m_driver.told, "start; 0; ");
}

// At whatever moment: while it is opened, decoded, heard, or between two of its sounds.
TEST_F(ConcurrentSoundPlaying, CanBeCancelledAndFollowedAtAnyMoment) {
    for (int32_t i = 0; i < 24; ++i) {
        ASSERT_EQ(m_service->Play(Say({0, 1}), &m_driver, nullptr), KNoError) << i;
        // The two sounds last two seconds, and each round waits 100 ms longer than the one before,
        // from 0 to 2300 ms. The last rounds can therefore find the message already over.
        for (int32_t ticks = i * 5; ticks > 0 && m_service->GetPlayingCount(); --ticks) Tick();
        // In these rounds Cancel itself can begin the next message through the listener, which is
        // why the cancelling below is a loop. It ends because atEnd is used up by its first call.
        if (i % 4 == 1) m_driver.atEnd = [&] { m_service->Play(Say({0}), &m_driver, nullptr); };
        while (m_service->GetPlayingCount()) ASSERT_EQ(m_service->Cancel(&m_driver), KNoError);
    }
    // What the rounds have told depends on timing, so it is dropped. The last message must end by
    // itself and be followed from within its own notification.
    m_driver.told.clear();
    m_driver.atEnd = [&] { m_service->Play(Say({0}), &m_driver, nullptr); };
    ASSERT_EQ(m_service->Play(Say({0}), &m_driver, nullptr), KNoError);
    TickUntil("start; 0; start; 0; ");
}

TEST_F(ConcurrentSoundPlaying, EndsWithItsService) {
    // Once before anything has been delivered, and once after 100 ms of the test's time.
    for (const int32_t ticks : {0, 5}) {
        auto service = std::make_unique<CSoundService>();
        auto player = std::make_unique<CSoundPlayer>();
        service->SetPlayer(player.get(), EKind::Ogg);
        ASSERT_EQ(service->Play(Say({1, 2}), &m_driver, nullptr), KNoError);
        for (int32_t i = 0; i < ticks; ++i) Tick();
        m_driver.told.clear();
        // The service goes first because it was given a bare pointer to the player. The tick after
        // both are gone would deliver whatever was still queued for the driver.
        service.reset();
        player.reset();
        Tick();
        EXPECT_EQ(m_driver.told, "");
    }
}

TEST_F(ConcurrentSoundPlaying, SurvivesADamagedVoice) {
    TempFolder folder;
    std::string file = ReadFile(GetTonesPath());
    constexpr size_t kSounds = 64 + 2 + 448 + 128;
    // The first 4500 bytes of the sounds stay whole, so the sound can still be opened; after that
    // every 97th byte is off by one. Such a message plays on and ends with 0.
    for (size_t at = kSounds + 4500; at < file.size(); at += 97) file[at] = static_cast<char>(file[at] + 1);
    WriteFile(folder / "noise.speech", file);
    ASSERT_EQ(m_service->Play(Say({0}, folder / "noise.speech"), &m_driver, nullptr), KNoError);
    TickUntil("start; 0; ");
    // Damage this near the beginning is found while Play still runs: the caller gets the error,
    // and the listener hears nothing.
    file[kSounds + 30] = 'x';
    WriteFile(folder / "noise.speech", file);
    EXPECT_EQ(m_service->Play(Say({0}, folder / "noise.speech"), &m_driver, nullptr), KBadArgument);
    EXPECT_EQ(m_service->GetPlayingCount(), 0);
    EXPECT_EQ(m_driver.told, "");
}

TEST(OggDecoder, GivesBackWhatWasPacked) {
    constexpr struct {
        uint16_t id;
        uint32_t rate, channels;
    } kSounds[] = {{0, 22050, 1}, {1, 44100, 2}, {2, 16000, 1}};
    TestPlatform platform;
    for (const auto& sound : kSounds) {
        Sound::Bundle voice;
        Sound::SourceList sources;
        CBundleSoundItem prompt;
        prompt.AddSoundIds({&sound.id, 1});
        // The order matters, as the source list is made from the index, and the first nonzero
        // result skips the rest.
        ASSERT_TRUE(!voice.Open(Wide(GetTonesPath())) && !voice.ReadIndex() && !voice.GetSourceList(sources, prompt));
        const std::unique_ptr<ISoundSource> source = std::move(sources.TakeAll()[0]);
        z48POggDecoder decoder;
        ASSERT_TRUE(decoder.Open(*source, 0));
        EXPECT_EQ(decoder.GetRate(), sound.rate);
        ASSERT_EQ(decoder.GetChannels(), sound.channels);
        std::vector<int16_t> samples;
        int16_t some[500];
        // Read counts in bytes and the buffer in samples, hence the half. A full buffer is 1000
        // bytes, or 500 samples of all channels together.
        for (int32_t size; (size = decoder.Read(some, sizeof some)) > 0;)
            samples.insert(samples.end(), some, some + size / 2);
        // Each tone lasts one second: sound 1 gives 44100 * 2 = 88200 samples.
        EXPECT_EQ(samples.size(), sound.rate * sound.channels);

        // Room for one sample more than needed, so that the size DecodeAll answers comes from the
        // end of the sound and not from the end of the buffer.
        std::vector<int16_t> atOnce(samples.size() + 1);
        // The first pass has read the source to its end.
        ASSERT_EQ(source->Seek(0, 0), 0);
        EXPECT_EQ(decoder.DecodeAll(*source, {reinterpret_cast<uint8_t*>(atOnce.data()), 2 * atOnce.size()}),
                  2 * samples.size());
        atOnce.pop_back();
        EXPECT_EQ(atOnce, samples);

        // How much of each channel is the tone that it should be.
        for (uint32_t channel = 0; channel < sound.channels; ++channel) {
            double product = 0, power = 0;
            // Samples of the channels take turns, so a channel starts at its own number and steps
            // over the others.
            for (size_t i = channel; i < samples.size(); i += sound.channels) {
                const double time = static_cast<double>(i / sound.channels) / sound.rate;
                product += samples[i] * std::sin(2 * std::numbers::pi * 440 * (channel + 1) * time);
                power += std::pow(samples[i], 2);
            }
            // A sine over one second has a sum of squares of rate / 2, so the quotient is 1 for
            // the pure tone at any loudness. The first channel is compared with 440 Hz and the
            // second with 880 Hz, so exchanged channels would fail too.
            EXPECT_GT(product / std::sqrt(power * sound.rate / 2), 0.98) << sound.id << ", " << channel;
        }
    }
}

// The output asks for what comes next.
class Listener final : public z48PWaveOutObserver {
public:
    // Counts the question and answers that there are no bytes.
    uint32_t GetData(std::span<uint8_t>) override { return ++questions, 0; }
    bool StopWhenIdle(z48PWaveOutDevice& output) override {
        if (!m_isAtEnd) return false;
        output.Stop();
        // Cleared only after Stop, so that WaitForEnd does not return while the output is still
        // being stopped.
        m_isAtEnd = false;
        return true;
    }
    void WaitFor(int32_t count) const {
        Wait([&] { return questions >= count; });
    }
    void WaitForEnd() {
        m_isAtEnd = true;
        Wait([&] { return !m_isAtEnd; });
    }

    // Atomic, because it grows while the test's own thread sleeps and looks at it.
    std::atomic<int32_t> questions = 0;

private:
    static void Wait(const std::function<bool()>& isOver) {
        for (int32_t i = 0; !isOver() && i < 20000; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        EXPECT_TRUE(isOver());
    }

    std::atomic<bool> m_isAtEnd = false;
};

TEST(ConcurrentWaveOutDevice, AsksForNothingWhilePaused) {
    TestPlatform platform;
    Listener listener;
    z48PWaveOutDevice output(listener, {z48PWaveOutDevice::ERate::Hz44100, true});
    ASSERT_TRUE(output.Start());
    listener.WaitFor(5);
    EXPECT_TRUE(output.Pause());
    const int32_t last = listener.questions + 1;  // it may be on its way
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_LE(listener.questions, last);
    EXPECT_TRUE(output.Start());
    listener.WaitFor(last + 5);
}

TEST(ConcurrentWaveOutDevice, StartsWhateverHasStoppedIt) {
    TestPlatform platform;
    Listener listener;
    z48PWaveOutDevice output(listener, {z48PWaveOutDevice::ERate::Hz44100, true});
    // The first of these meets an output that was never started. The last one needs a running
    // output, since only that asks StopWhenIdle, and so it can't come first.
    const std::function<void()> stops[] = {
        [&] { output.Pause(); },
        [&] { output.Pause(), output.Stop(); },
        [&] { output.Stop(), output.Pause(); },
        [&] { listener.WaitForEnd(), output.Pause(); },
    };
    for (const auto& stop : stops) {
        stop();
        EXPECT_TRUE(output.Start());
        // Counts from the present number, so questions from an earlier round don't pass for a new
        // start.
        listener.WaitFor(listener.questions + 5);
    }
}

}  // namespace
