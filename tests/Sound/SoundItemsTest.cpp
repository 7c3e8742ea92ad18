/*
 * Checks that a text item is valid only while it has text, and that its clone keeps "Turn left"
 * after the original is emptied. The clone is given back with Release.
 */
#include "Sound/SoundItems.h"

#include "tests/support/TestPlatform.h"

namespace {

using SoundItems = PlatformTest;

TEST_F(SoundItems, TextToSpeakIsNeededAndCopied) {
    CTextSoundItem sound;
    EXPECT_EQ(sound.GetMimeType(), z48Api::ISoundSource::EKind::Tts);
    EXPECT_FALSE(sound.IsValid());
    sound.SetText(u"Turn left");
    EXPECT_TRUE(sound.IsValid());
    z48Api::ISound* copy = sound.Clone();
    sound.SetText(u"");
    EXPECT_FALSE(sound.IsValid());
    EXPECT_EQ(static_cast<CTextSoundItem*>(copy)->GetText(), u"Turn left");
    EXPECT_TRUE(copy->IsValid());
    copy->Release();
}

}  // namespace
