// What is being played at present.
#pragma once

#include <memory>
#include <utility>

#include "Engine/Api/Sound.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/TextRef.h"

class CSoundService;

namespace z48Api::Sound {

class Bundle;

// The sounds of a prompt in the order in which they are heard.
class SourceList {
public:
    // A whole sound file, or a range of one.
    EApiResult AddFile(z48PWTextRef path, uint32_t offset, uint32_t length);
    void Add(std::unique_ptr<ISoundSource> source) { m_sources.push_back(std::move(source)); }
    void Clear() { m_sources.clear(); }
    size_t GetCount() const { return m_sources.size(); }
    // The list is empty afterwards.
    TSoundSources TakeAll() { return std::exchange(m_sources, {}); }

private:
    TSoundSources m_sources;
};

// Stands for one prompt that is being played. It lives in the service until that has ended.
class PlayerAvatar final : public z48PHeapObject, public ISoundPlayingListener {
public:
    PlayerAvatar(CSoundService& service, ISoundPlayer& player, ISoundPlayingListener* listener,
                 const IVolumeSettings& volume);
    // What the player's threads have still to tell is forgotten.
    ~PlayerAvatar() override;

    // The voice stays open as long as its sounds are played.
    EApiResult Start(SourceList sources, std::unique_ptr<Bundle> bundle);
    void Stop();
    // Whether the player has told by itself that the last of these calls ended the prompt.
    bool WasToldEnd() const { return m_wasToldEnd; }

    ISoundPlayer& GetPlayer() const { return m_player; }
    ISoundPlayingListener* GetListener() const { return m_listener; }

    // From the player. What it tells while it is being called is the caller's business.
    void NotifyStart(bool determinate) override;
    void NotifyProgress(int32_t percent) override;
    void NotifyComplete(int32_t code, const IString* text) override;

private:
    template <class Call>
    auto CallPlayer(Call call);

    CSoundService& m_service;
    ISoundPlayer& m_player;
    ISoundPlayingListener* m_listener;
    const IVolumeSettings& m_volume;
    std::unique_ptr<Bundle> m_bundle;
    bool m_isCalling = false;
    bool m_wasToldEnd = false;
};

}  // namespace z48Api::Sound
