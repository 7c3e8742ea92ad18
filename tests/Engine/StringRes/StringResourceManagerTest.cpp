/*
 * Exercises CStringResourceManager on language files that the fixture packs and writes to a
 * temporary folder. SetLanguagesFolder lists the usable files, picks a language and loads its
 * texts; the tests then read texts by number, switch languages or damage a file and open the
 * folder again. Every text made here spells its language code and its own number, so a result such
 * as "deu24" shows both which file and which entry it came from. Changes to the files show up only
 * after another Open.
 */
#include "Engine/StringRes/StringResourceManager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "Engine/Api/Language.h"
#include "Engine/ApiImpl/Values/LanguageCodeImpl.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/System.h"
#include "sample/card/LanguageFile.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

using TLanguage = CStringResourceManager::TLanguage;

constexpr TLanguageCode kEnglish = {TLanguageCode::Pack("eng"), TLanguageCode::Pack("USA"),
                                    TLanguageCode::Pack("Latn")};
constexpr TLanguageCode kGerman = {TLanguageCode::Pack("deu"), TLanguageCode::Pack("DEU"), TLanguageCode::Pack("Latn")};
constexpr TLanguageCode kArabic = {TLanguageCode::Pack("ara"), TLanguageCode::Pack("EGY"), TLanguageCode::Pack("Arab")};

// A language whose texts are its code and their number.
TLanguageFile MakeFile(const std::string& code, const std::string& region, const std::u16string& name) {
    TLanguageFile file = {.language = code, .region = region, .name = name};
    if (code == "ara") file.script = "Arab";
    // 877 texts are 874 for the engine followed by uiCount = 3 for the host, which is the split
    // the header checks and GetUiString rely on.
    for (int id = 0; id < 877; ++id) {
        const std::string text = code + std::to_string(id);
        file.texts.emplace_back(text.begin(), text.end());
    }
    file.uiCount = 3;
    file.uiChecksum = 42;
    return file;
}

// A language known by its code alone: region and script stay empty, so names have to be found by
// the language code.
class ApiLanguage : public z48Api::ILanguage {
public:
    explicit ApiLanguage(const char* code) : m_language(TLanguageCode::Pack(code)) {}
    const z48Api::IString& GetName() const override { return m_name; }
    const z48Api::ILanguageCode& GetLanguage() const override { return m_language; }
    const z48Api::ILanguageCode& GetRegion() const override { return m_none; }
    const z48Api::ILanguageCode& GetScript() const override { return m_none; }
    int32_t GetVariant() const override { return 0; }
    bool IsRightToLeft() const override { return false; }
    const z48Api::IString& ToText() const override { return m_name; }
    const char* ToTextA() const override { return ""; }
    void Release() override {}

private:
    z48ApiImpl::CStringImpl m_name;
    z48ApiImpl::CLanguageCodeImpl m_language, m_none;
};

class StringResources : public PlatformTest {
protected:
    // Installs the languages as English, German, Arabic, an order that differs from the sorted
    // list the tests expect.
    StringResources() {
        z48Platform::GetSystem()->SetAppResBasePaths(z48PWString(z48PATextRef(m_folder.Path())), nullptr);
        Install("a", MakeFile("eng", "USA", u"English"));
        Install("b", MakeFile("deu", "DEU", u"Deutsch"));
        Install("c", MakeFile("ara", "EGY", u"العربية"));
    }
    void Install(const std::string& name, const TLanguageFile& file) { Install(name, PackLanguageFile(file)); }
    void Install(const std::string& name, const std::string& bytes) { WriteFile(m_folder / (name + ".langz"), bytes); }
    bool Open() { return m_texts.SetLanguagesFolder(z48PWString(z48PATextRef(m_folder / ""))); }
    std::string Text(int32_t id) const { return Narrow(m_texts.GetString(id)); }
    // Turns null into "(null)", so that a missing text can be compared and printed like any other.
    static std::string Narrow(const char16_t* text) { return text ? z48PAString(text).c_str() : "(null)"; }
    std::string Names() const {
        std::string names;
        for (const TLanguage& language : m_texts.GetAvailableLanguages()) names += Narrow(language.name.c_str()) + ' ';
        return names;
    }

    TempFolder m_folder;
    CStringResourceManager m_texts;
};

TEST_F(StringResources, ShowTheLanguageThatServesBest) {
    EXPECT_EQ(Text(24), "ERROR");
    ASSERT_TRUE(Open());
    // The list is sorted by name, not by file, and the language chosen is English although it
    // isn't the first.
    EXPECT_EQ(Names(), "Deutsch English العربية ");
    EXPECT_EQ(m_texts.GetCurrentLanguage().code, kEnglish);
    EXPECT_EQ(Text(24), "eng24");
    // 877 is one past the last text. GetString answers with "ERROR" where FindString returns null.
    EXPECT_EQ(Text(877), "ERROR");
    EXPECT_EQ(m_texts.FindString(-1), nullptr);

    EXPECT_TRUE(m_texts.SetCurrentLanguage(kArabic));
    EXPECT_EQ(Text(24), "ara24");
    // Nobody speaks it: English stands in.
    EXPECT_TRUE(m_texts.SetCurrentLanguage({TLanguageCode::Pack("fin"), 0, TLanguageCode::Pack("Latn")}));
    EXPECT_EQ(Text(24), "eng24");
    // The installed file is b.langz; the name b.lang finds it as well.
    EXPECT_TRUE(m_texts.SetCurrentLanguageFile(z48PWString(z48PATextRef(m_folder / "b.lang"))));
    EXPECT_EQ(Text(24), "deu24");
    EXPECT_EQ(m_texts.GetCurrentLanguage().code, kGerman);

    m_texts.SetDirectionFilter(CStringResourceManager::EDirection::RightToLeft);
    // The filter takes effect on the list when it is refreshed. Positions then count within the
    // filtered list, so Arabic is at 0 and German is not found.
    m_texts.RefreshAvailableLanguages();
    EXPECT_EQ(Names(), "العربية ");
    EXPECT_EQ(m_texts.FindAvailableByScript(TLanguageCode::Pack("Arab")), 0);
    EXPECT_EQ(m_texts.FindAvailableByLanguage(TLanguageCode::Pack("deu")), -1);
}

TEST_F(StringResources, NameCountriesAndLanguages) {
    Open();
    static constexpr struct {
        const char* code;
        const char* text;
    } kCountries[] = {{"AFG", "eng308"}, {"DMA", "eng367"}, {"DOM", "eng368"}, {"GEO", "eng389"},
                      {"KOR", "eng508"}, {"ESH", "eng547"}, {"ZWE", "eng550"}, {"XYZ", "(null)"}};
    for (const auto& country : kCountries) {
        EXPECT_EQ(Narrow(m_texts.GetCountryName(TLanguageCode::Pack(country.code))), country.text) << country.code;
    }
    static constexpr struct {
        const char* code;
        const char* name;
        const char* ownName;
    } kLanguages[] = {{"afr", "eng776", "eng776"},
                      {"deu", "eng792", "Deutsch"},
                      {"vie", "eng822", "eng822"},
                      {"xyz", "Unknown", "Unknown"}};
    for (const auto& language : kLanguages) {
        EXPECT_EQ(Narrow(m_texts.GetLanguageName(ApiLanguage(language.code)).GetData()), language.name);
        EXPECT_EQ(Narrow(m_texts.GetLanguageDisplayName(ApiLanguage(language.code)).GetData()), language.ownName);
    }
}

TEST_F(StringResources, PassOverFilesOfOtherEngines) {
    static constexpr struct {
        size_t offset;
        char byte;
        const char* message;
    } kCases[] = {
        {7, 'X', "Z48-LANG signature not found"},
        {9, 5, "Version 1.5 not supported. Must be 1.4"},
        {10, 0, "Expected 874 strings for engine, found 768"},
        {14, 0, "Expected CRC=-1760079382 for engine, found -1760079616"},
        {43, 100, "while reading "},  // a name longer than the file
    };
    const std::string english = PackLanguageFile(MakeFile("eng", "USA", u"English"));
    for (const auto& test : kCases) {
        // Starts from the whole file each time, so that only one byte is wrong and the expected
        // message is the only cause for passing it over.
        std::string damaged = english;
        damaged[test.offset] = test.byte;
        Install("a", damaged);
        m_log.Clear();
        // A bad file doesn't make Open fail: it is left out of the list, and German takes the
        // place of English.
        EXPECT_TRUE(Open());
        EXPECT_EQ(m_log.Count(test.message), 1u) << test.message;
        EXPECT_EQ(Names(), "Deutsch العربية ");
        EXPECT_EQ(Text(1), "deu1");
    }
    EXPECT_FALSE(m_texts.SetLanguagesFolder(u"/nowhere/"));
    EXPECT_EQ(m_log.Count("Invalid path with installed languages='/nowhere/'!"), 1u);
}

TEST_F(StringResources, DamagedTextsLeaveNone) {
    const std::string english = PackLanguageFile(MakeFile("eng", "USA", u"English"));
    // The name begins at offset 44 and "English" takes 7 units of two bytes, so the counts begin
    // at 58.
    constexpr size_t kCounts = 44 + 2 * 7;  // how many texts and units there are
    for (const size_t offset : {kCounts, kCounts + 4, kCounts + 7, kCounts + 11, english.size() - 20}) {
        std::string damaged = english;
        ++damaged[offset];
        Install("a", damaged);
        m_log.Clear();
        // The header is intact, so English is still listed and chosen, and the damage shows only
        // when its texts are unpacked. No texts are left then, and choosing English again fails,
        // but another language can still be loaded.
        EXPECT_TRUE(Open());
        EXPECT_EQ(m_log.Count("while uncompressing data"), 1u) << offset;
        EXPECT_EQ(Text(1), "ERROR");
        EXPECT_FALSE(m_texts.SetCurrentLanguage(kEnglish));
        EXPECT_TRUE(m_texts.SetCurrentLanguage(kGerman));
    }
}

TEST_F(StringResources, LeaveOutWhatTheListExcludes) {
    // An entry is a name, a file and a third field, separated by bars. English has no third field
    // and stays. The entry for c.langz is left out although its third field is empty and its file
    // name has blanks around it.
    static constexpr char16_t kList[] = u"Deutsch|b.langz|x;\r\nEnglish|a.langz\r\n\x200E;| c.langz |\n";
    const z48PAString narrow(kList);
    for (const std::string& list :
         {std::string(narrow.c_str()), std::string(reinterpret_cast<const char*>(kList), sizeof kList - 2)}) {
        WriteFile(m_folder / "Languages.ini", list);
        EXPECT_TRUE(Open());
        EXPECT_EQ(Names(), "English ");
    }
}

TEST_F(StringResources, HoldTheTextsOfTheHost) {
    Open();
    // The host's texts follow the engine's 874, so its number 2 is 874 + 2 = 876. Numbers from
    // 1000000 on reach the engine's own texts: 1000024 is 24.
    EXPECT_EQ(Narrow(m_texts.GetUiString(2)), "eng876");
    EXPECT_EQ(Narrow(m_texts.GetUiString(1000024)), "eng24");
    z48PWString name;
    m_texts.GetObjectTypeName(name, 7, u"Thing", -1);
    EXPECT_EQ(Narrow(name.c_str()), "eng568");
    // Type 15 has no text of its own here, so the name handed in is used.
    m_texts.GetObjectTypeName(name, 15, u"Thing", -1);
    EXPECT_EQ(name, u"Thing");
    EXPECT_TRUE(m_texts.SetExpectedUiStrings(3, 42));
    // The loaded English file has checksum 42, so expecting 43 fails, yet the expectation stays
    // and governs the next Open.
    EXPECT_FALSE(m_texts.SetExpectedUiStrings(3, 43));
    // From now on only files that fit are good enough.
    TLanguageFile german = MakeFile("deu", "DEU", u"Deutsch");
    german.uiChecksum = 43;
    Install("b", german);
    EXPECT_TRUE(Open());
    EXPECT_EQ(Names(), "Deutsch ");
    EXPECT_TRUE(m_texts.SetExpectedUiStrings(3, 43));
}

TEST_F(StringResources, TellWhoListens) {
    struct TListener : IStringResourceListener {
        void OnTextsLoaded() override { ++calls; }
        int calls = 0;
    } listener;
    m_texts.AddListener(&listener);
    m_texts.AddListener(&listener);
    Open();
    m_texts.SetCurrentLanguage(kEnglish);
    // Open and the choice of English, which is already in use, make one call in all, although the
    // listener was added twice.
    EXPECT_EQ(listener.calls, 1);
    m_texts.RemoveListener(&listener);
    m_texts.SetCurrentLanguage(kGerman);
    EXPECT_EQ(listener.calls, 1);
}

// Route calculation and guidance read texts while the user chooses another language.
TEST_F(StringResources, ConcurrentThreadsReadWholeTexts) {
    ASSERT_TRUE(Open());
    std::atomic<bool> isDone = false;
    // Needs no atomic: only the reader changes it, and it is read after join.
    size_t wrong = 0;
    std::thread reader([&] {
        while (!isDone) {
            const std::string text = Narrow(m_texts.GetText(285).c_str());
            // A text must come whole from one language; "ERROR" is accepted because the reader may
            // ask in the middle of a change.
            wrong += text != "eng285" && text != "deu285" && text != "ERROR";
            wrong += m_texts.GetLanguage().language == 0;
        }
    });
    // Open has chosen English, so beginning with German makes each of the 40 calls a real change.
    for (int i = 0; i < 40; ++i) EXPECT_TRUE(m_texts.SetCurrentLanguage(i % 2 ? kEnglish : kGerman));
    isDone = true;
    reader.join();
    EXPECT_EQ(wrong, 0u);
}

}  // namespace
