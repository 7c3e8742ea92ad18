// What becomes of the messages that guidance speaks: one is played at a time, and none while the phone is in a call or
// Java has muted them. Engine thread only.
#pragma once

#include <cstdint>

#include "Engine/Api/Sound.h"
#include "Engine/Api/TypeImplementation.h"

class JNIEngine;

class PromptPlayer {
public:
    explicit PromptPlayer(const JNIEngine& engine) : m_engine(engine) {}
    ~PromptPlayer() { StopSound(); }
    PromptPlayer(const PromptPlayer&) = delete;
    PromptPlayer& operator=(const PromptPlayer&) = delete;

    // --- From guidance

    void OnNavigationStarted() { m_navigationSoundCount = 0; }
    void NavigationSound(const z48Api::ISound& sound);
    // Not before the first message: that one comes unasked.
    bool CanPlayNavigationSound() const;

    // --- From Java

    // A message that can't be played now is dropped; the one that may wait is played after the present one. Only -1 and
    // the codes of the engine are failures.
    int32_t PlaySound(const z48Api::ISound& sound, bool mayWait);
    int32_t StopSound();
    void SetMute(bool isMute);
    bool IsMute() const { return m_isMute; }
    bool IsPlayingSound() const { return static_cast<bool>(m_playingSound); }
    bool CanPlaySound() const { return !m_isMute && !IsPlayingSound(); }

private:
    class CSoundPlayingListener final : public z48Api::ISoundPlayingListener {
    public:
        explicit CSoundPlayingListener(PromptPlayer& prompts) : m_prompts(prompts) {}
        void Reset() { m_startCount = 0; }

        void NotifyStart(bool determinate) override;
        void NotifyComplete(int32_t code, const z48Api::IString* text) override;
        void VolumeChangedByKeys(int32_t volume) override;

    private:
        PromptPlayer& m_prompts;
        int32_t m_startCount = 0;
    };

    int32_t StartSound(const z48Api::ISound& sound);
    void OnPlaySoundCompleted();

    const JNIEngine& m_engine;
    CSoundPlayingListener m_listener{*this};
    z48Api::CApiPtr<z48Api::ISound> m_playingSound;
    z48Api::CApiPtr<z48Api::ISound> m_queuedSound;
    bool m_isStarting = false;  // a sound that fails at once tells that here, too
    bool m_isMute = false;
    int32_t m_navigationSoundCount = 0;  // since guidance began, up to 2
};
