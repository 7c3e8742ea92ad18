// Every text that the engine and its host's user interface show, in the current language.
//
// The texts come from the language files ("*.langz") of one folder. A file holds the engine's own texts, numbered from
// 0, and behind them those of the host. The manager lists the installed languages, loads the file that serves a wanted
// language best, and knows the names of countries and languages.
//
// Engine thread only, but for the operations of IUIString. A text lives until another language is loaded.
#pragma once

#include <memory>

#include "Engine/Api/StringResources.h"
#include "Engine/StringRes/TextTable.h"
#include "Engine/StringRes/UIString.h"
#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/WalkList.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/Text/StringImpl.h"

class IStringResourceListener {
public:
    virtual ~IStringResourceListener() = default;
    // Other texts have been loaded, or none are left.
    virtual void OnTextsLoaded() = 0;
};

class CStringResourceManager final : public z48PHeapObject, public z48Api::IStringResources, public IUIString {
public:
    struct TLanguage {
        TLanguageCode code;
        z48PWString name;  // in the language itself
    };
    // How many texts of a kind a file holds, and their checksum.
    struct TTexts {
        int32_t count = 0;
        uint32_t checksum = 0;
    };
    struct THeader {
        TTexts uiTexts;
        TLanguage language;
    };
    enum class EDirection { Any, LeftToRight, RightToLeft };

    static constexpr TTexts kEngineTexts = {874, 2534887914};

    // Lists the languages of the folder and loads English, or what comes next to it. False when there are none.
    bool SetLanguagesFolder(z48PWTextRef folder);
    // Loads the file that serves the language best of all that are installed now. A failure leaves no texts.
    bool SetCurrentLanguage(const TLanguageCode& code);
    bool SetCurrentLanguageFile(z48PWTextRef path);
    const TLanguage& GetCurrentLanguage() const { return m_language; }
    const z48PWString& GetCurrentLanguageFile() const { return m_path; }
    // Passes over languages of the other direction, from the next search on.
    void SetDirectionFilter(EDirection direction) { m_direction = direction; }
    EDirection GetDirectionFilter() const { return m_direction; }

    // The installed languages in the order of their names.
    void RefreshAvailableLanguages();
    const z48std::vector<TLanguage>& GetAvailableLanguages() const { return m_available; }
    // Both answer an index or -1.
    int32_t FindAvailableByScript(int32_t script);
    int32_t FindAvailableByLanguage(int32_t language) const;

    // A text of the engine. When there is none, "ERROR" or null.
    const char16_t* GetString(int32_t id) const;
    const char16_t* FindString(int32_t id) const { return m_texts.Find(static_cast<uint32_t>(id)); }
    // Any thread.
    z48PWString GetText(int32_t id) const override;
    TLanguageCode GetLanguage() const override;

    // By the letters as TLanguageCode packs them. Null when there is no such country.
    const char16_t* GetCountryName(int32_t code) const;
    // Of a category of places; the given name when the language has none.
    void GetObjectTypeName(z48PWStringBase& name, int32_t code, z48PWTextRef defaultName, int32_t kind) const;

    bool SetExpectedUiStrings(int32_t count, uint32_t checksum) override;
    const char16_t* GetUiString(int32_t id) override;
    const z48Api::IString& GetLanguageName(const z48Api::ILanguage& language) override;
    const z48Api::IString& GetLanguageDisplayName(const z48Api::ILanguage& language) override;

    void AddListener(IStringResourceListener* listener);
    void RemoveListener(IStringResourceListener* listener) { m_listeners.Remove(listener); }

    // Reads the beginning of a language file, up to its texts. False, with a line in the log, when the engine has no
    // use for the file. Expected numbers that are 0 take any.
    static bool VerifyFile(z48PStream& stream, const TTexts& expectedUiTexts, THeader& header);

private:
    struct TFile;

    // Looks at the installed files: lists their languages, chooses the file that serves the wanted one best, or both.
    std::unique_ptr<TFile> FindFile(const TLanguageCode* wanted, bool list);
    std::unique_ptr<TFile> OpenFile(z48PWTextRef path) const;
    void AddAvailable(const TLanguage& language);
    bool LoadLanguageData(std::unique_ptr<TFile> file);
    void ForgetTexts(const TLanguageCode& newLanguage);

    // Held while the texts and their language change, and by other threads that read them. Nothing is locked meanwhile.
    mutable z48PMutex m_textLock;
    TLanguage m_language;
    z48PWString m_path;  // of its file
    CTextTable m_texts;
    TTexts m_uiTexts;

    z48PWString m_folder;
    TTexts m_expectedUiTexts;
    EDirection m_direction = EDirection::Any;
    z48std::vector<TLanguage> m_available;

    z48ApiImpl::CStringImpl m_name;  // the last that was asked for
    z48PWalkList<IStringResourceListener> m_listeners;
};
