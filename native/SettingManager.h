// The settings that the engine itself keeps: languages, voice, buildings, online mode.
#pragma once

#include "Platform/Core/Unbuilt.h"
#include "native/Jni/TString.h"

class JNIEngine;

class SettingManager {
public:
    explicit SettingManager(JNIEngine&) { Z48_UNBUILT(); }

    bool Get3DBuilding() const { return m_has3DBuildings; }
    void Set3DBuilding(bool isShown) { m_has3DBuildings = isShown; }
    // Of the voice that the user wants.
    const z48Api::TString& GetVoiceName() const { return m_voiceName; }
    void SetVoiceName(const z48Api::TString& name) { m_voiceName = name; }
    void SetVoiceByEnglishName(const z48Api::TString& name) {
        SetVoiceName(name);
        UpdateVoiceGuidanceByEnglish();
    }

    bool GetBoolean(const char*) const { Z48_UNBUILT(false); }
    void UpdateLanguage() { Z48_UNBUILT(); }
    void UpdateVoiceGuidanceByEnglish() { Z48_UNBUILT(); }
    void UpdateTrafficDownload() { Z48_UNBUILT(); }

private:
    bool m_has3DBuildings = true;
    z48Api::TString m_voiceName;
};
