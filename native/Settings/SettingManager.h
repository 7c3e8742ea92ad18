// The settings that the engine itself keeps: languages, voice, buildings, online mode, the room for map tiles. Java
// reads and sets them by the keys of SettingKeys.h; what it sets is saved at once. Engine thread only.
#pragma once

#include <string>

#include "Engine/Api/TypeImplementation.h"
#include "native/Jni/TString.h"
#include "native/Settings/PhoneLocale.h"

class JNIEngine;

class SettingManager {
public:
    using TString = z48Api::TString;
    using TVoices = z48Api::CApiPtr<z48Api::IList<z48Api::IVoice>>;

    explicit SettingManager(JNIEngine& engine) : m_engine(engine) {}

    // An unknown key reads as 0, true or a blank, and setting it changes nothing.
    int32_t GetInt(const std::string& key) const;
    void SetInt(const std::string& key, int32_t value);
    bool GetBoolean(const std::string& key) const;
    void SetBoolean(const std::string& key, bool value);
    TString GetString(const std::string& key) const;
    void SetString(const std::string& key, const TString& value);

    // As they are loaded and saved; nothing is applied.
    bool Get3DBuilding() const { return m_has3DBuildings; }
    void Set3DBuilding(bool isShown) { m_has3DBuildings = isShown; }
    // Of the voice that the user wants.
    const TString& GetVoiceName() const { return m_voiceName; }

    // Names on the map and the engine's texts, as the user's choice and the phone's present locale have them.
    void UpdateLanguage();
    // Null when the engine gives no list.
    TVoices GetVoices() const;
    // Whenever there may be other voices than before: selects the one that the settings name, or else the first. False
    // when there is none.
    bool FindVoice();
    // The interval itself is the traffic service's business.
    void UpdateTrafficDownload() const;

private:
    z48Api::ICommonSettings& GetCommonSettings() const;
    void Update3DBuilding() const;

    void ReadPhoneLanguage();
    // False when it had to be English.
    bool SetAPILanguageByLocale();
    void SetAPILanguageAsEnglish() const;

    TString GetCurrentVoiceName() const;
    TString GetDefaultVoiceGuidance();
    void SaveDefaultVoice();
    void ChooseVoice(const TString& name);
    // These select the wanted voice, or else the first: by its name in the language of the engine's texts, and by that
    // in English. False when there is none.
    bool UpdateVoiceGuidance();
    bool UpdateVoiceGuidanceByEnglish();
    // Null, with a line in the log, unless there is at least one.
    TVoices GetVoicesToChooseFrom() const;
    bool SelectWantedVoice(const z48Api::IList<z48Api::IVoice>& voices, const char* scope) const;

    JNIEngine& m_engine;
    bool m_has3DBuildings = true;
    TString m_voiceName;
    TLocale m_phoneLocale;  // as Java last told it
};
