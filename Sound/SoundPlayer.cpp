/*
 * Passes prompts and volume settings on to the wave output, turning levels into percent and
 * squeezing the seconds into a byte.
 */
#include "Sound/SoundPlayer.h"

#include "Platform/Core/Numbers.h"

using namespace z48Api;

EApiResult CSoundPlayer::Play(TSoundSources sources, const IVolumeSettings& volume, ISoundPlayingListener* listener) {
    SetLevel(volume);
    // Saturated rather than cast: 300 seconds become 255, where a cast would leave 44.
    return m_waveOut.Play(std::move(sources), listener, z48Saturate<uint8_t>(volume.GetSecondValue()));
}

EApiResult CSoundPlayer::ApplyVolumeSettings(const IVolumeSettings& volume) {
    SetLevel(volume);
    m_waveOut.SetMaxDuration(z48Saturate<uint8_t>(volume.GetSecondValue()));
    return KNoError;
}

EApiResult CSoundPlayer::Stop() {
    m_waveOut.Stop();
    return KNoError;
}

void CSoundPlayer::SetLevel(const IVolumeSettings& volume) {
    constexpr int32_t kPercentPerLevel = 10;
    m_waveOut.SetVolume(volume.GetLevel() * kPercentPerLevel);
}
