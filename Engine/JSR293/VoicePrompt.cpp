/*
 * Collects a message as one list of ids, in which sounds and, in text mode, texts stand in the
 * order they were added. Play hands the listener either that list or the display text, which is
 * rebuilt from the ids only when something has changed since. Ids and texts are cleared together,
 * because a text's id is derived from its place in m_texts.
 */
#include "Engine/JSR293/VoicePrompt.h"

#include "Engine/Api/Navigation.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Sound/Sound_BundleFile.h"

namespace {

// Sounds that are heard as punctuation.
constexpr uint16_t kEndOfSentence = 133;
constexpr uint16_t kPause = 134;

// These go on with the sentence that stands before them: "and then", "followed by", "onto".
bool ContinuesSentence(uint16_t id) {
    return (id >= 21 && id <= 23) || id == 34;
}

// Puts it behind the last word, in place of what separated that so far.
void EndWith(z48PWStringBase& text, const char16_t* punctuation) {
    // Trimming first keeps marks from piling up: "Turn left " with a full stop becomes "Turn left.
    // ", and a pause after that makes it "Turn left, ".
    text.TrimRightCharSet(u" ,.");
    text += punctuation;
}

}  // namespace

bool CVoicePrompt::SetVoice(z48PWTextRef path) {
    if (m_sounds.GetName() == path) return true;
    z48Api::Sound::Bundle voice;
    if (voice.Open(path) != z48Api::KNoError || voice.ReadInfo() != z48Api::KNoError) return false;
    // Changed only after the file has been opened and read, so a failure keeps both the old
    // language and the old file.
    m_voiceLanguage = voice.GetInfo();
    m_sounds.SetName(path);
    return true;
}

const TLanguageCode& CVoicePrompt::GetLanguage() const {
    return m_isTextMode ? m_engine.GetSceneMgr().GetStringResources().GetCurrentLanguage().code : m_voiceLanguage;
}

void CVoicePrompt::Clear() {
    m_isTextOutdated = true;
    m_sounds.ClearSoundIds();
    m_texts.clear();
}

void CVoicePrompt::AddSound(uint16_t id) {
    AddSounds({&id, 1});
}

void CVoicePrompt::AddSounds(std::span<const uint16_t> ids) {
    if (ids.empty()) return;
    m_isTextOutdated = true;
    m_sounds.AddSoundIds(ids);
}

void CVoicePrompt::AddText(z48PWTextRef text) {
    if (!m_isTextMode) return;
    m_texts.emplace_back(text);
    // The text is stored first, so the size already counts it: the first gets id 1000, the third
    // 1002.
    AddSound(static_cast<uint16_t>(kFirstText + m_texts.size() - 1));
}

const char16_t* CVoicePrompt::GetText(int32_t index) const {
    const uint16_t id = GetId(index);
    // Ids below 1000 are sounds and have no text. With two texts, 1001 is the last id that finds
    // one.
    return id >= kFirstText && id - kFirstText < std::ssize(m_texts) ? m_texts[id - kFirstText].c_str() : nullptr;
}

const z48Api::IString& CVoicePrompt::GetDisplayText() {
    if (m_isTextOutdated) BuildDisplayText(m_displayText.Text());
    m_isTextOutdated = false;
    return m_displayText;
}

bool CVoicePrompt::IsJoinedToNext(int32_t index) const {
    return index < GetCount() - 1 && ContinuesSentence(GetId(index + 1));
}

void CVoicePrompt::BuildDisplayText(z48PWStringBase& text) const {
    text.Clear();
    for (int32_t i = 0; i < GetCount(); ++i) {
        const bool isJoined = IsJoinedToNext(i);
        const uint16_t id = GetId(i);
        if (id == kEndOfSentence || id == kPause) {
            // A mark right before a sound that continues the sentence is dropped.
            if (!isJoined) EndWith(text, id == kPause ? u", " : u". ");
        } else if (const char16_t* words = GetText(i)) {
            text += words;
            if (isJoined) EndWith(text, u", ");
            text += u" ";
        }
    }
}

// The listener may well call the engine.
void CVoicePrompt::Play() {
    if (!m_listener) return;
    const auto lock = m_engine.LockUpdates();
    // The lock is a local of the function, so it is held until the listener has returned.
    if (!m_isTextMode) return m_listener->NavigationSound(m_sounds);
    CTextSoundItem words;
    words.SetText(GetDisplayText().GetData());
    m_listener->NavigationSound(words);
}

bool CVoicePrompt::IsBusy() const {
    return m_listener && !m_listener->CanPlayNavigationSound();
}
