// A settings file for the time of one operation. What was changed is written when this object goes.
#pragma once

#include "Engine/Api/SettingsService.h"
#include "Engine/Api/TypeImplementation.h"
#include "native/Jni/TString.h"

// Without memory for the service nothing is read or written.
class SettingsFile {
public:
    // The engine's own file, or that of the path.
    SettingsFile() : m_service(nullptr) {}
    explicit SettingsFile(const z48Api::IString& path) : m_service(&path) {}

    bool IsOpen() const { return static_cast<bool>(m_service); }

    using TString = z48Api::TString;
    bool Get(const TString& key, bool absent) { return m_service ? m_service->GetBoolean(key, absent) : absent; }
    int32_t Get(const TString& key, int32_t absent) { return m_service ? m_service->GetInt(key, absent) : absent; }
    double Get(const TString& key, double absent) { return m_service ? m_service->GetDouble(key, absent) : absent; }
    TString GetText(const TString& key, const TString& absent = {}) {
        TString value = absent;
        if (m_service) m_service->GetString(key, absent, value);
        return value;
    }

    void Set(const TString& key, bool value) {
        if (m_service) m_service->SetBoolean(key, value);
    }
    void Set(const TString& key, int32_t value) {
        if (m_service) m_service->SetInt(key, value);
    }
    void Set(const TString& key, double value) {
        if (m_service) m_service->SetDouble(key, value);
    }
    void SetText(const TString& key, const z48Api::IString& value) {
        if (m_service) m_service->SetString(key, value);
    }

    TString GetPath() const {
        TString path;
        if (m_service) m_service->GetFilePath(path);
        return path;
    }

private:
    z48Api::TypeImplementation<z48Api::ISettingsService> m_service;
};
