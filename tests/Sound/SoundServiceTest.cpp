/*
 * Tests the service's own rules with a player that makes no sound: which items it accepts, that
 * one message plays at a time, and who is told of its end. The service hands HandPlayer the opened
 * sources and a listener, and the test ends the message with End. Ear records what reaches the
 * caller, so a notification that is lost, doubled or altered on the way shows in its text.
 */
#include "Sound/Sound_Service.h"

#include <functional>

#include "Platform/Text/StringImpl.h"
#include "Sound/SoundItems.h"
#include "Sound/Sound_BundleFile.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"
#include "tests/support/sound/Tones.h"

using namespace z48Api;
using EKind = ISoundSource::EKind;

namespace {

// Plays nothing: the test says when a message begins and ends.
class HandPlayer : public ISoundPlayer {
public:
    bool SupportsMimeType(EKind type) const override { return type == EKind::Ogg; }
    EApiResult Play(TSoundSources sources, const IVolumeSettings& volume, ISoundPlayingListener* told) override {
        if (hasNoMemory) throw std::bad_alloc();
        // Does both, tells of an end and returns an error, to see that the service makes one
        // notification of the two.
        if (refuses) return told->NotifyComplete(KCancelled, nullptr), KFailed;
        char first[64];
        // Reads up to 64 bytes of each source. The number of entries shows how many sounds
        // arrived, and their values that the sources could be read.
        for (const auto& source : sources) sizes.push_back(source->Read(first, sizeof first));
        level = volume.GetLevel();
        listener = told;
        return KNoError;
    }
    EApiResult ApplyVolumeSettings(const IVolumeSettings& volume) override {
        level = volume.GetLevel();
        return KNoError;
    }
    EApiResult Stop() override {
        if (listener) End(KCancelled);
        return KNoError;
    }
    bool IsPlaying() const override { return listener; }
    void Release() override {}

    // Forgets the listener before telling it, because the listener may call Play at once, which
    // sets a new one. There must be a message when this is called.
    void End(int32_t code = KNoError) { std::exchange(listener, nullptr)->NotifyComplete(code, nullptr); }

    ISoundPlayingListener* listener = nullptr;
    std::vector<int32_t> sizes;
    int32_t level = 0;
    bool refuses = false;
    bool hasNoMemory = false;
};

// Writes down what it is told: "start; 0; ".
class Ear : public ISoundPlayingListener {
public:
    void NotifyStart(bool) override { m_told += "start; "; }
    void NotifyComplete(int32_t code, const IString*) override {
        m_told += std::to_string(code) + "; ";
        // Emptied before the call, so that the next message can end without starting another.
        if (const auto next = std::exchange(atEnd, nullptr)) next();
    }
    std::string Take() { return std::exchange(m_told, ""); }

    std::function<void()> atEnd;

private:
    std::string m_told;
};

class SoundService : public PlatformTest {
protected:
    void SetUp() override { ASSERT_EQ(m_service->SetPlayer(&m_player, EKind::Ogg), KNoError); }

    static CBundleSoundItem Say(std::vector<uint16_t> ids) {
        CBundleSoundItem prompt;
        prompt.SetName(Wide(GetTonesPath()));
        prompt.AddSoundIds(ids);
        return prompt;
    }
    EApiResult Play(std::vector<uint16_t> ids) { return m_service->Play(Say(ids), &m_ear, nullptr); }

    HandPlayer m_player;
    Ear m_ear;
    // Declared last and so destroyed first, while the player and the listener that it may still
    // use exist.
    std::unique_ptr<CSoundService> m_service = std::make_unique<CSoundService>();
};

TEST_F(SoundService, MakesOneMessageOfSeveralSounds) {
    ASSERT_EQ(Play({0, 2, 1}), KNoError);
    // Three sounds reach the player in one call, and the service counts them as one message.
    EXPECT_EQ(m_player.sizes.size(), 3u);
    EXPECT_EQ(m_service->GetPlayingCount(), 1);
    m_player.listener->NotifyStart(false);
    m_player.End();
    EXPECT_EQ(m_ear.Take(), "start; 0; ");
    EXPECT_EQ(m_service->GetPlayingCount(), 0);
}

TEST_F(SoundService, RefusesWhatItCannotPlay) {
    TempFolder folder;
    for (const char* name : {"a.OGG", "a.mp3"}) WriteFile(folder / name, "sound");
    const auto path = [&](const char* name) { return Wide(folder / name); };
    CBundleSoundItem elsewhere = Say({0});
    elsewhere.SetName(path("a.mp3"));
    CTextSoundItem words;
    words.SetText(u"Turn left");
    // The name's ending has to fit the kind, in capitals too: "a.OGG" is played, while "a.mp3"
    // given as Ogg is not found. As Mp3 it is not supported, since no player was set for that
    // kind.
    const CNamedItem file(EKind::Ogg, path("a.OGG")), wrongName(EKind::Ogg, path("a.mp3")),
        mp3(EKind::Mp3, path("a.mp3"));
    const struct {
        CBundleSoundItem prompt;
        const ISound* other;
        EApiResult result;
    } cases[] = {{Say({}), nullptr, KBadArgument},   {Say({0, 111}), nullptr, KBadArgument},
                 {elsewhere, nullptr, KBadArgument}, {Say({}), &words, KNotSupported},
                 {Say({}), &mp3, KNotSupported},     {Say({}), &wrongName, KNotFound},
                 {Say({}), &file, KNoError},         {Say({0}), nullptr, KInUse}};
    // The cases share one service and their order counts: the file in the last but one starts to
    // play and is not ended, which makes the last one KInUse.
    for (const auto& one : cases) {
        EXPECT_EQ(m_service->Play(one.other ? *one.other : one.prompt, &m_ear, nullptr), one.result) << &one - cases;
    }
    Ear other;
    EXPECT_EQ(m_service->Play(Say({0}), &other, nullptr), KInUse);
    EXPECT_EQ(m_service->SetPlayer(&m_player, EKind::Ogg), KInUse);
    EXPECT_EQ(m_service->SetPlayer(&m_player, EKind::Mp3), KNotSupported);
    EXPECT_EQ(m_service->SetPlayer(nullptr, EKind::Ogg), KBadArgument);
    m_player.End();
    // Only the five bytes of "sound" came to the player, so nothing that was refused got that far.
    EXPECT_EQ(m_player.sizes, std::vector<int32_t>{5});
    // One end for the one message that played. The refused calls answered with their result alone
    // and told neither listener.
    EXPECT_EQ(m_ear.Take() + other.Take(), "0; ");
    EXPECT_EQ(m_service->GetPlayer(EKind::Ogg), &m_player);
    EXPECT_EQ(m_service->GetPlayer(EKind::Mp3), nullptr);
    const z48ApiImpl::CStringImpl whole(path("a.OGG")), missing(path("b.ogg"));
    EXPECT_EQ(m_service->PlayFile(missing, EKind::Ogg, &m_ear, nullptr), KNotFound);
    EXPECT_EQ(m_service->PlayFile(whole, EKind::Ogg, &m_ear, nullptr), KNoError);
    m_player.End();
    EXPECT_EQ(m_player.sizes.back(), 5);
    EXPECT_EQ(m_ear.Take(), "0; ");

    m_player.refuses = true;
    EXPECT_EQ(Play({0, 1}), KFailed);
    // The player's own KCancelled would read "-3; ". The listener hears the result of Play
    // instead, and only once.
    EXPECT_EQ(m_ear.Take(), "-1; ");
    m_player.refuses = false;
    m_player.hasNoMemory = true;
    // The exception becomes a result, and the service stays usable. Nothing is told here: the text
    // taken at the end holds only the failure of the message that follows.
    EXPECT_EQ(Play({0, 1}), KOutOfMemory);
    m_player.hasNoMemory = false;
    EXPECT_EQ(Play({0, 1}), KNoError);
    m_player.End(KFailed);
    EXPECT_EQ(m_ear.Take(), "-1; ");
}

TEST_F(SoundService, CancelsAMessageAtAnyMoment) {
    EXPECT_EQ(m_service->Cancel(&m_ear), KNotFound);
    EXPECT_EQ(m_service->Cancel(nullptr), KNotFound);
    for (const bool isOver : {false, true}) {
        ASSERT_EQ(Play({0, 1, 2}), KNoError);
        // The player's Stop now finds nobody to tell, so the service has to tell the listener of
        // the end itself.
        if (isOver) m_player.listener = nullptr;  // but that has not been told yet
        // Leaves only the sounds of the next message to be counted: one, although the cancelled
        // message had three.
        m_player.sizes.clear();
        // The listener begins with the next message at once.
        m_ear.atEnd = [&] { EXPECT_EQ(Play({1}), KNoError); };
        EXPECT_EQ(m_service->Cancel(&m_ear), KNoError);
        EXPECT_EQ(m_player.sizes.size(), 1);
        // Taken after the next message has begun inside Cancel, so it shows that the old one ended
        // once and that the new one was not cancelled with it.
        EXPECT_EQ(m_ear.Take(), "-3; ");
        m_player.End();
        EXPECT_EQ(m_ear.Take(), "0; ");
    }
}

TEST_F(SoundService, SetsTheVolumeOfWhatPlays) {
    z48ApiImpl::CVolumeSettingsImpl loud;
    loud.SetLevel(9);
    EXPECT_EQ(m_service->SetVolume(loud, &m_ear), KNotFound);
    ASSERT_EQ(Play({0}), KNoError);
    // Without settings of its own a message plays at level 5.
    EXPECT_EQ(m_player.level, 5);
    EXPECT_EQ(m_service->SetVolume(loud, &m_ear), KNoError);
    EXPECT_EQ(m_player.level, 9);
    loud.SetLevel(2);
    // No listener stands for whatever plays now.
    EXPECT_EQ(m_service->SetVolume(loud, nullptr), KNoError);
    EXPECT_EQ(m_player.level, 2);
    // Whoever ends the service does not want to hear of it.
    m_service.reset();
    EXPECT_FALSE(m_player.IsPlaying());
    EXPECT_EQ(m_ear.Take(), "");
}

}  // namespace
