// Voice prompts and other sounds, and who plays them.
#pragma once

#include <cstdint>
#include <memory>

#include "Engine/Api/Forward.h"
#include "Platform/Api/ApiResult.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Api/SoundSource.h"

namespace z48Api {

// Something to play. A sound that is handed to a listener lives as long as the call; who needs it longer clones it.
class ISound {
public:
    virtual ~ISound() = default;
    virtual ISoundSource::EKind GetMimeType() const = 0;
    virtual bool IsValid() const = 0;
    // Whether it is made of several sounds of a voice rather than one file.
    virtual bool IsBundleSound() const = 0;
    virtual ISound* Clone() const = 0;  // or null
    virtual void Release() = 0;
};

class IVolumeSettings {
public:
    virtual ~IVolumeSettings() = default;
    // 0 to 10. Other levels are ignored.
    virtual int32_t GetLevel() const = 0;
    virtual void SetLevel(int32_t level) = 0;
    // Seconds after which each sound is cut off; 0 plays it to its end.
    virtual int32_t GetSecondValue() const = 0;
    virtual void SetSecondValue(int32_t seconds) = 0;
};

// Told on the engine thread: one start, and one completion after the last sound of a prompt.
class ISoundPlayingListener : public IProgressListener {
public:
    void NotifyProgress(int32_t) override {}
    virtual void VolumeChangedByKeys(int32_t) {}
};

// Plays one message at a time, its sounds without a break between them.
class ISoundPlayer {
public:
    virtual ~ISoundPlayer() = default;
    virtual bool SupportsMimeType(ISoundSource::EKind type) const = 0;
    // A busy player refuses, and tells that to the listener too.
    virtual EApiResult Play(TSoundSources sources, const IVolumeSettings& volume, ISoundPlayingListener* listener) = 0;
    virtual EApiResult ApplyVolumeSettings(const IVolumeSettings& volume) = 0;
    virtual EApiResult Stop() = 0;
    virtual bool IsPlaying() const = 0;
    virtual void Release() = 0;
};

// The listener stands for what is being played: each can have one sound at a time.
class ISoundPlayingService {
public:
    virtual ~ISoundPlayingService() = default;

    // The volume must outlive the playing; null takes the usual one.
    virtual EApiResult Play(const ISound& sound, ISoundPlayingListener* listener, const IVolumeSettings* volume) = 0;
    virtual EApiResult PlayFile(const IString& path, ISoundSource::EKind type, ISoundPlayingListener* listener,
                                const IVolumeSettings* volume) = 0;
    virtual EApiResult Cancel(ISoundPlayingListener* listener) = 0;
    // Of what the listener hears about, or with null of all players.
    virtual EApiResult SetVolume(const IVolumeSettings& volume, ISoundPlayingListener* listener) = 0;
    virtual int32_t GetPlayingCount() const = 0;

    // The player for one type of sound. It must outlive the service.
    virtual EApiResult SetPlayer(ISoundPlayer* player, ISoundSource::EKind type) = 0;
    virtual ISoundPlayer* GetPlayer(ISoundSource::EKind type) const = 0;

    virtual void Release() = 0;
};

}  // namespace z48Api
