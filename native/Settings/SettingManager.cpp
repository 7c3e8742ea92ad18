/*
 * Carries out settings that come in under string keys, and keeps the engine's language and voice
 * in step with them. The getters and setters compare the key with the few they know, store values
 * in the settings file and pass them on to the engine or the map. The language comes from the map
 * language mode and the phone's locale. Voices are matched by name, and those names follow the
 * engine's current language, so the voice methods switch to English, do their work and then call
 * UpdateLanguage to switch back. m_voiceName holds the wanted voice and m_phoneLocale the last
 * locale that could be read.
 */
#include "native/Settings/SettingManager.h"

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/Language.h"
#include "Engine/Api/List.h"
#include "native/JNIEngine.h"
#include "native/Log.h"
#include "native/LogTick.h"
#include "native/Map/MapRenderManager.h"
#include "native/Settings/SettingKeys.h"
#include "native/Settings/SettingsFile.h"

using namespace z48Api;
using Velmor::CLogTick;

namespace {

using TLanguages = CApiPtr<IList<ILanguage>>;

// The first that is installed, or null. It lives as long as the list.
const ILanguage* FindLanguage(ICommonSettings& common, const TLocale& wanted, TLanguages& languages) {
    // The result points into the list, so the caller hands in the holder and must keep it as long
    // as it uses the language.
    if (common.GetLanguages(languages.Out()) != KNoError) return nullptr;
    for (const ILanguage& language : *languages) {
        if (wanted.language != language.GetLanguage().GetTextA()) continue;
        // An empty wanted country takes the first region listed for the language: cmn with "" fits
        // any cmn entry, cmn with TWN only that region.
        if (wanted.country.empty() || wanted.country == language.GetRegion().GetTextA()) return &language;
    }
    return nullptr;
}

void LogName(const IString& name) {
    BRIDGE_LOG("%s", ToUtf8(name).c_str());
}

// Loading the texts again would make the map place all its names anew.
void SwitchLanguage(ICommonSettings& common, const ILanguage& language) {
    CApiPtr<ILanguage> current;
    // Without knowing the current language there is nothing to compare with, so the engine's
    // language is left as it is.
    if (common.GetLanguage(current.Out()) != KNoError) {
        BRIDGE_LOG("SetAPILanguageByLocale() GetLanguage() fail");
        return;
    }
    BRIDGE_LOG("SetAPILanguageByLocale() GetLanguage() is (%s)", current->ToTextA());
    BRIDGE_LOG("SetAPILanguageByLocale() SetLanguage() is (%s)", language.ToTextA());
    if (TString(current->ToText()) == language.ToText()) {
        BRIDGE_LOG("SetAPILanguageByLocale() GetLanguage() == SetLanguage()");
        return;
    }
    BRIDGE_LOG("SetAPILanguageByLocale() call ICommonSettings::SetLanguage() to (%s)", language.ToTextA());
    common.SetLanguage(language.GetName());
}

}  // namespace

// The result is dereferenced at once, so the engine's services must be up before any method here
// that needs it.
ICommonSettings& SettingManager::GetCommonSettings() const {
    return *m_engine.GetServicesManager().GetCommonSettings();
}

// --- By key

int32_t SettingManager::GetInt(const std::string& key) const {
    BRIDGE_LOG("SettingManager::GetInt %s", key.c_str());
    // Only the tile space is read back here; other keys give 0 without opening the file.
    if (key != kTileSpaceKey) return 0;
    SettingsFile file(m_engine.GetSettingsPath());
    if (!BRIDGE_ASSERT(file.IsOpen(), "settingsService.get()")) return kDefaultTileMegabytes;
    const int32_t value = file.Get(TString(key), kDefaultTileMegabytes);
    BRIDGE_LOG("GetInt %s %d", key.c_str(), value);
    return value;
}

void SettingManager::SetInt(const std::string& key, int32_t value) {
    if (key != kTrafficIntervalKey && key != kTileSpaceKey) return;
    SettingsFile(m_engine.GetSettingsPath()).Set(TString(key), value);
    if (key == kTrafficIntervalKey) {
        m_engine.GetSettings().trafficInterval = value;
        UpdateTrafficDownload();
        return;
    }
    // The file and the callers count in megabytes, the engine in kilobytes: 50 << 10 is 51200.
    const int32_t kilobytes = value << 10;
    const EApiResult code = GetCommonSettings().SetTilesMaxSpace(kilobytes);
    BRIDGE_LOG("SetTilesMaxSpace as %d ret:%d", kilobytes, code);
}

bool SettingManager::GetBoolean(const std::string& key) const {
    // Unknown keys count as switched on, and so do both known ones when the file can't be opened.
    if (key != kOnlineModeKey && key != kAutoZoomKey) return true;
    SettingsFile file(m_engine.GetSettingsPath());
    if (!file.IsOpen()) return true;
    // The second argument is the value for a key that has no entry: true for online mode, false
    // for auto zoom.
    const bool value = file.Get(TString(key), key == kOnlineModeKey);
    BRIDGE_LOG("get %s value: %d", key.c_str(), value);
    return value;
}

void SettingManager::SetBoolean(const std::string& key, bool value) {
    if (key != kBuildingsKey && key != kOnlineModeKey && key != kAutoZoomKey) {
        BRIDGE_LOG("not hanlded set %s to %d", key.c_str(), value);
        return;
    }
    BRIDGE_LOG("set %s to %d", key.c_str(), value);
    // Online mode reaches the engine at once. Auto zoom is only stored, and buildings go through
    // m_has3DBuildings to the map below.
    if (key == kOnlineModeKey) GetCommonSettings().SetAllowConnection(value);
    SettingsFile(m_engine.GetSettingsPath()).Set(TString(key), value);
    if (key == kBuildingsKey) {
        m_has3DBuildings = value;
        Update3DBuilding();
    }
}

TString SettingManager::GetString(const std::string& key) const {
    if (key == kVoiceKey) return GetCurrentVoiceName();
    BRIDGE_LOG("unhandled get string %s", key.c_str());
    // A single space, not an empty text, answers an unknown key. The voice key can give an empty
    // one when the engine names no voice.
    return u" ";
}

void SettingManager::SetString(const std::string& key, const TString& value) {
    if (key == kDefaultVoiceKey) {
        SaveDefaultVoice();
    } else if (key == kVoiceKey) {
        ChooseVoice(value);
    } else if (key == kEnglishVoiceKey) {
        CLogTick("SetString").LogD("set voice guidance as  %s", ToUtf8(value).c_str());
        // This name must be the English one, since it is compared while the engine speaks English.
        // It is not written to the file, so it holds only for this run.
        m_voiceName = value;
        UpdateVoiceGuidanceByEnglish();
    } else {
        BRIDGE_LOG("unhandled set string %s", key.c_str());
    }
}

void SettingManager::UpdateTrafficDownload() const {
    BRIDGE_LOG("SettingManager::UpdateTrafficDownload()");
}

// Hands the field on to the map's filter; set m_has3DBuildings first.
void SettingManager::Update3DBuilding() const {
    m_engine.GetMapRenderManager().GetFilters().Set3DBuildingFilter(m_has3DBuildings);
}

// --- Languages

void SettingManager::UpdateLanguage() {
    enum EMode : int32_t { Native, English, Phone };
    const int32_t mode = m_engine.GetSettings().mapLanguage;
    // A mode out of range is logged and then handled like Phone: 3 gives automatic map names and
    // the phone's language.
    if (mode < Native || mode > Phone) BRIDGE_LOG("unhandle language %d", mode);
    BRIDGE_LOG("SetMapLanguage as %s, API Language as %s", mode == Native ? "ENativeLanguage" : "EAutomaticLanguage",
               mode == English ? "english" : "locale");
    // Two separate choices: the language of the names on the map, and below it that of the
    // engine's texts. Native changes only the first and still takes the texts from the phone.
    GetCommonSettings().SetMapLanguage(mode == Native ? ICommonSettings::ENativeLanguage
                                                      : ICommonSettings::EAutomaticLanguage);
    if (mode == English) {
        SetAPILanguageAsEnglish();
    } else {
        SetAPILanguageByLocale();
    }
}

void SettingManager::ReadPhoneLanguage() {
    const LogBracket bracket("GetSystemLanguage");
    // When Java gives no answer, the locale from the last successful reading stays in force.
    m_phoneLocale = ReadPhoneLocale(m_engine.GetJava().GetEnv()).value_or(m_phoneLocale);
}

bool SettingManager::SetAPILanguageByLocale() {
    // Read anew each time, so a language changed on the phone takes effect with the next call.
    ReadPhoneLanguage();
    const TLocale wanted = getZ48LanguageValue(m_phoneLocale);
    TLanguages languages;
    const ILanguage* language = FindLanguage(GetCommonSettings(), wanted, languages);
    if (!language) {
        BRIDGE_LOG("SetAPILanguageByLocale can't find language code %s %s", m_phoneLocale.language.c_str(),
                   m_phoneLocale.country.c_str());
        // False tells that English was asked for instead, not that nothing was done.
        SetAPILanguageAsEnglish();
        return false;
    }
    BRIDGE_LOG("matched language %s %s", wanted.language.c_str(), wanted.country.c_str());
    LogName(language->GetName());
    SwitchLanguage(GetCommonSettings(), *language);
    return true;
}

void SettingManager::SetAPILanguageAsEnglish() const {
    TLanguages languages;
    const ILanguage* english = FindLanguage(GetCommonSettings(), {"eng", "USA"}, languages);
    // Without American English in the list the current language stays.
    if (!english) return;
    BRIDGE_LOG("matched language %s", english->GetLanguage().GetTextA());
    LogName(english->GetName());
    GetCommonSettings().SetLanguage(english->GetName());
}

// --- Voices. Their names change with the language of the engine's texts, so the English ones are what is saved.

SettingManager::TVoices SettingManager::GetVoices() const {
    TVoices voices;
    // The result code is not looked at; GetVoicesToChooseFrom tests the pointer and the count
    // instead.
    GetCommonSettings().GetVoices(voices.Out());
    return voices;
}

TString SettingManager::GetCurrentVoiceName() const {
    CApiPtr<IVoice> voice;
    return GetCommonSettings().GetVoice(voice.Out()) == KNoError ? TString(voice->GetName()) : TString();
}

// The storage card may name one for the phone's language in its country, for the language, and for all others.
TString SettingManager::GetDefaultVoiceGuidance() {
    ReadPhoneLanguage();
    const CLogTick log("GetDefaultVoiceGuidance");
    SettingsFile defaults;
    log.LogD("path %s", ToUtf8(defaults.GetPath()).c_str());
    const auto read = [&](const std::string& key) {
        log.LogD("key:%s", key.c_str());
        return defaults.GetText(TString(key));
    };

    // These are the phone's own codes, not the engine's: a phone on zho/TWN looks for "zho_TWN",
    // then "zho", then the general key. With no country the first key ends in the underscore, as
    // in "deu_".
    const std::string key = m_phoneLocale.language + '_' + m_phoneLocale.country;
    if (const TString voice = read(key); voice.GetLength() > 0) {
        log.LogD("got voice %s (%s)", ToUtf8(voice).c_str(), key.c_str());
        return voice;
    }
    if (const TString voice = read(m_phoneLocale.language); voice.GetLength() > 0) {
        log.LogD("got voice %s", ToUtf8(voice).c_str());
        return voice;
    }
    // The last resort is returned even when it is empty.
    const TString voice = defaults.GetText(TString(kVoiceKey));
    log.LogD("got default voice %s", ToUtf8(voice).c_str());
    return voice;
}

// It is the wanted one from the next start on.
void SettingManager::SaveDefaultVoice() {
    const CLogTick log("SETTINGS_DEFAULT_VOICE_GUIDANCE");
    const TString voice = GetDefaultVoiceGuidance();
    // m_voiceName is left alone, so the update below still selects the earlier name. FindVoice
    // takes up the saved one.
    SettingsFile(m_engine.GetSettingsPath()).SetText(TString(kVoiceKey), voice);
    log.LogD("get default voice guidance %s", ToUtf8(voice).c_str());
    UpdateVoiceGuidanceByEnglish();
}

void SettingManager::ChooseVoice(const TString& name) {
    const CLogTick log("SETTINGS_VOICE_GUIDANCE");
    log.LogD("set voice guidance as  %s", ToUtf8(name).c_str());
    m_voiceName = name;
    // The name is in the current language, so it must be matched before the switch to English.
    // With no voices at all, the saved name is kept.
    if (!UpdateVoiceGuidance()) return;
    SetAPILanguageAsEnglish();
    // The voice is already selected, so asking for it again under English gives the same voice by
    // its English name, which can be found whatever language is set later.
    const TString englishName = GetCurrentVoiceName();
    log.LogD("save voice guidance as  %s", ToUtf8(englishName).c_str());
    SettingsFile(m_engine.GetSettingsPath()).SetText(TString(kVoiceKey), englishName);
    // Brings back the language that the switch to English replaced.
    UpdateLanguage();
}

bool SettingManager::UpdateVoiceGuidance() {
    constexpr char kScope[] = "UpdateVoiceGuidance";
    const LogBracket bracket(kScope);
    const TVoices voices = GetVoicesToChooseFrom();
    if (!voices) return false;
    // With no match the first voice becomes the wanted one too. Get(0) is valid because
    // GetVoicesToChooseFrom returns no empty list.
    if (!SelectWantedVoice(*voices, kScope)) m_voiceName = TString(voices->Get(0)->GetName());
    return true;
}

bool SettingManager::UpdateVoiceGuidanceByEnglish() {
    constexpr char kScope[] = "UpdateVoiceGuidanceByEnglish";
    const LogBracket bracket(kScope);
    // The list must be fetched after this switch, or its names would be in another language than
    // m_voiceName.
    SetAPILanguageAsEnglish();
    const TVoices voices = GetVoicesToChooseFrom();
    // The result is ignored on purpose of keeping m_voiceName: the first voice may stand in, but
    // the wish remains for a later try.
    if (voices) SelectWantedVoice(*voices, kScope);
    // Runs with or without voices, so the engine is not left in English by an early return.
    UpdateLanguage();
    return static_cast<bool>(voices);
}

bool SettingManager::FindVoice() {
    // The present m_voiceName is the fallback when the file has no entry.
    m_voiceName = SettingsFile(m_engine.GetSettingsPath()).GetText(TString(kVoiceKey), m_voiceName);
    return UpdateVoiceGuidanceByEnglish();
}

SettingManager::TVoices SettingManager::GetVoicesToChooseFrom() const {
    TVoices voices = GetVoices();
    // Null and empty lists both come back as null, so callers need a single test before they take
    // the first voice.
    if (voices && voices->GetCount() > 0) return voices;
    BRIDGE_LOG("%s", voices ? "there is no voice in device" : "voice list is empty");
    return {};
}

// False when the first one had to stand in for it.
bool SettingManager::SelectWantedVoice(const IList<IVoice>& voices, const char* scope) const {
    if (m_voiceName.GetLength() == 0) {
        BRIDGE_LOG("voice name is empty, set voice as first voice");
    } else {
        for (int32_t i = 0; i < voices.GetCount(); ++i) {
            // The match is exact, so m_voiceName must be in the language that the engine had when
            // the list was fetched.
            if (m_voiceName != voices.Get(i)->GetName()) continue;
            CLogTick(scope).LogD("%d set name:%s", i, ToUtf8(m_voiceName).c_str());
            GetCommonSettings().SetVoice(m_voiceName);
            return true;
        }
        BRIDGE_LOG("set voice as first voice, there is no matched voice with");
        LogName(m_voiceName);
    }
    // Needs at least one voice. m_voiceName is not touched here; the caller decides whether to
    // adopt the substitute.
    GetCommonSettings().SetVoice(voices.Get(0)->GetName());
    return false;
}
