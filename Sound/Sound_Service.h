// Plays voice prompts and sound files: makes a list of sounds of each and hands them to the player for their type.
// Engine thread only.
#pragma once

#include <array>

#include "Sound/Sound_PlayerInfo.h"
#include "Sound/VolumeSettingsImpl.h"

class CNamedItem;

class CSoundService final : public z48PHeapObject, public z48Api::ISoundPlayingService {
    using EApiResult = z48Api::EApiResult;
    using EKind = z48Api::ISoundSource::EKind;

public:
    // Listeners are not told of what is cut off here.
    ~CSoundService() override;

    // ISoundPlayingService
    EApiResult Play(const z48Api::ISound& sound, z48Api::ISoundPlayingListener* listener,
                    const z48Api::IVolumeSettings* volume) override;
    EApiResult PlayFile(const z48Api::IString& path, EKind type, z48Api::ISoundPlayingListener* listener,
                        const z48Api::IVolumeSettings* volume) override;
    EApiResult Cancel(z48Api::ISoundPlayingListener* listener) override;
    EApiResult SetVolume(const z48Api::IVolumeSettings& volume, z48Api::ISoundPlayingListener* listener) override;
    int32_t GetPlayingCount() const override;
    EApiResult SetPlayer(z48Api::ISoundPlayer* player, EKind type) override;
    z48Api::ISoundPlayer* GetPlayer(EKind type) const override;
    void Release() override { delete this; }

    // For the avatars: one of their sounds has ended.
    void OnSoundEnded(z48Api::Sound::PlayerAvatar& avatar, int32_t code, const z48Api::IString* text);

private:
    // It serves one prompt at a time, also in the pauses between its sounds.
    struct TPlayer {
        z48Api::ISoundPlayer* player = nullptr;
        std::unique_ptr<z48Api::Sound::PlayerAvatar> avatar;

        bool IsBusy() const { return avatar || (player && player->IsPlaying()); }
    };

    TPlayer* Find(EKind type);
    TPlayer* FindPlaying(const z48Api::ISoundPlayingListener* listener);
    EApiResult PlayItem(const CNamedItem& sound, z48Api::ISoundPlayingListener* listener,
                        const z48Api::IVolumeSettings* volume);
    static EApiResult MakeSources(const CNamedItem& sound, z48Api::Sound::SourceList& sources,
                                  std::unique_ptr<z48Api::Sound::Bundle>& bundle);
    static void Finish(TPlayer& player, int32_t code, const z48Api::IString* text);

    std::array<TPlayer, 3> m_players;  // by type
    z48ApiImpl::CVolumeSettingsImpl m_usualVolume;
};
