// The player for Ogg Vorbis.
#pragma once

#include "Engine/Api/Sound.h"
#include "Platform/Sound/WaveOut.h"

// Adapts a wave output to the player interface that the sound service calls. The output holds the
// whole playing state, so playing, volume, stopping and the busy question all refer to the same
// one.
class CSoundPlayer final : public z48PHeapObject, public z48Api::ISoundPlayer {
    using EApiResult = z48Api::EApiResult;
    using EKind = z48Api::ISoundSource::EKind;

public:
    // CSoundService::SetPlayer asks this before it registers a player for a type.
    bool SupportsMimeType(EKind type) const override { return type == EKind::Ogg; }
    EApiResult Play(z48Api::TSoundSources sources, const z48Api::IVolumeSettings& volume,
                    z48Api::ISoundPlayingListener* listener) override;
    EApiResult ApplyVolumeSettings(const z48Api::IVolumeSettings& volume) override;
    EApiResult Stop() override;
    bool IsPlaying() const override { return m_waveOut.IsPlaying(); }
    void Release() override { delete this; }

private:
    void SetLevel(const z48Api::IVolumeSettings& volume);

    z48PWaveOut m_waveOut;
};
