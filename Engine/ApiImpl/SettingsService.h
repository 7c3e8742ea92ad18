// A settings file, and a copy of it in memory while it is in use.
//
// The copy is read at the first access and given up ten seconds after the last one, so that changes made by other
// programs are seen. Before that its own changes are written: beside the old file, which is then replaced. Changes that
// can't be written stay in memory, and each later flush tries again. Only they go into the file, which may be that of
// another storage card by then.
#pragma once

#include "Engine/Api/SettingsService.h"
#include "Platform/Text/DString.h"
#include "Platform/Time/Timers.h"

class CSettingsService final : public z48PHeapObject, public z48Api::ISettingsService, private z48PTimerObserver {
public:
    // A path that isn't absolute lies below the storage card's folder. Null for "default.ini".
    explicit CSettingsService(const z48Api::IString* path = nullptr);
    ~CSettingsService() override;

    void GetFilePath(z48Api::IString& path) const override;
    void Flush() override;

    void SetSection(const z48Api::IString& name) override;
    void SetDefaultSection() override { m_section.Assign(kDefaultSection); }

    void SetString(const z48Api::IString& key, const z48Api::IString& value) override;
    void SetBoolean(const z48Api::IString& key, bool value) override;
    void SetInt(const z48Api::IString& key, int32_t value) override;
    void SetDouble(const z48Api::IString& key, double value) override;

    z48Api::IString& GetString(const z48Api::IString& key, const z48Api::IString& defaultValue,
                               z48Api::IString& value) override;
    bool GetBoolean(const z48Api::IString& key, bool defaultValue) override;
    int32_t GetInt(const z48Api::IString& key, int32_t defaultValue) override;
    double GetDouble(const z48Api::IString& key, double defaultValue) override;

private:
    // Keys and values by section. The name of a section has its brackets.
    using TSections = z48std::map<z48PAString, z48std::map<z48PAString, z48PAString>>;

    static constexpr char kDefaultSection[] = "[DEFAULT]";

    void TimerEvent() override { Flush(); }
    // The first step of every access.
    void ReadSettings();
    bool LoadFile();
    // True when the file holds all that is in memory.
    bool WriteSettings();
    // Null when there is no such key.
    const z48PAString* Find(const z48Api::IString& key);
    void Set(const z48Api::IString& key, const z48PAString& value);

    z48PWString m_path;
    z48PAString m_section = kDefaultSection;
    TSections m_sections;
    TSections m_changes;  // of them, those that the file lacks
    bool m_isRead = false;
    z48PTimer m_idleTimer;
};
