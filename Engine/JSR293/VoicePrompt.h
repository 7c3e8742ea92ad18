// The message that guidance speaks, see IPrompt: it has the current voice, and keeps the message as a text, too.
// Engine thread only.
#pragma once

#include "Engine/Api/Prompt.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/StringImpl.h"
#include "Sound/SoundItems.h"

class CEngine;

class CVoicePrompt final : public z48PHeapObject, public z48Api::Audio::IPrompt {
public:
    explicit CVoicePrompt(CEngine& engine) : m_engine(engine) {}

    // A voice's file. False when it can't be used: the voice stays as it was.
    bool SetVoice(z48PWTextRef path);
    void SetTextMode(bool isOn) { m_isTextMode = isOn; }

    // IPrompt
    bool IsTextMode() const override { return m_isTextMode; }
    const TLanguageCode& GetLanguage() const override;
    void Clear() override;
    void AddSound(uint16_t id) override;
    void AddSounds(std::span<const uint16_t> ids) override;
    void AddText(z48PWTextRef text) override;
    uint8_t GetCount() const override { return static_cast<uint8_t>(m_sounds.GetSoundIds().size()); }
    uint16_t GetId(int32_t index) const override { return m_sounds.GetSoundIds()[static_cast<size_t>(index)]; }
    const char16_t* GetText(int32_t index) const override;
    const z48Api::IString& GetDisplayText() override;
    void Play() override;
    bool IsBusy() const override;
    void SetNavigationListener(z48Api::INavigationListener* listener) override { m_listener = listener; }
    z48Api::INavigationListener* GetNavigationListener() const override { return m_listener; }

private:
    static constexpr uint16_t kFirstText = 1000;

    bool IsJoinedToNext(int32_t index) const;
    void BuildDisplayText(z48PWStringBase& text) const;

    CEngine& m_engine;
    z48Api::INavigationListener* m_listener = nullptr;
    TLanguageCode m_voiceLanguage;
    bool m_isTextMode = false;

    CBundleSoundItem m_sounds;            // the voice's file, and the ids of the message
    z48std::vector<z48PWString> m_texts;  // the first has the id kFirstText
    z48ApiImpl::CStringImpl m_displayText;
    bool m_isTextOutdated = true;
};
