/*
 * Encodes a few German, French and English names with NameCoder and checks that CStringReader
 * gives the same texts back, picks a wording for a wanted language and refuses data that is cut
 * short. SetUp prepares the shared state: it makes the codes and loads the coder's section into
 * m_reader. The tests then encode single names again and pass the bytes through Decode, or change
 * a copy of the section and load that.
 */
#include "Engine/MapRes/Data/StringDecoder.h"

#include <gtest/gtest.h>

#include "Engine/ApiImpl/Values/ApiContext.h"
#include "Engine/StringRes/StringResourceManager.h"
#include "sample/card/LanguageFile.h"
#include "sample/map/NameCoder.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

namespace {

class MapStrings : public PlatformTest {
protected:
    // Tests pick names by index: 0 has two wordings, 2 has a voice and 6 has three wordings, so a
    // new order here would break them.
    const std::vector<SampleName> m_names = {{u"Marktgasse", u"Rue du Marché"},
                                             {u"Bern"},
                                             {u"Genf", u"Genève", u"gɛnf"},
                                             {u"Rue du Lac"},
                                             {u"Rue du Port"},
                                             {u"Rue du Parc"},
                                             {u"Schweiz", u"Suisse", u"", u"Switzerland"},
                                             {u""}};

    // The coder gets the names before MakeCodes and again after it, and the section is taken last.
    // A failed Load is fatal, so GoogleTest skips the test body instead of decoding with a reader
    // that holds nothing.
    void SetUp() override {
        for (const SampleName& name : m_names) m_coder.Encode(name);
        m_coder.MakeCodes();
        for (const SampleName& name : m_names) m_coder.Encode(name);
        const std::string section = m_coder.GetSection();
        ASSERT_TRUE(m_reader.Load({section.data(), section.size()}));
    }

    // The result of DecodeString is dropped. A failure shows as a name without variants, which
    // SurvivesDamage relies on.
    CDecodedName Decode(const std::string& bytes) {
        CDecodedName name;
        m_reader.DecodeString({bytes.data(), bytes.size()}, name);
        return name;
    }

    NameCoder m_coder;
    CStringReader m_reader;
};

TEST_F(MapStrings, DecodesEveryWordingAndItsVoice) {
    for (const SampleName& name : m_names) {
        const CDecodedName decoded = Decode(m_coder.Encode(name));
        const std::span<const TNameVariant> variants = decoded.GetVariants();
        const bool hasFrench = !name.french.empty(), hasEnglish = !name.english.empty();
        // The bools count as 0 or 1: Schweiz gives 1 + 1 + 1 = 3 variants and Bern gives 1. The
        // empty name still has one variant, with an empty text.
        ASSERT_EQ(variants.size(), 1u + hasFrench + hasEnglish);
        EXPECT_EQ(ToText(variants[0].text), name.german);
        EXPECT_EQ(variants[0].language, 1);
        EXPECT_EQ(ToText(variants[0].voice), name.voice);
        EXPECT_EQ(variants[0].voice.IsNull(), name.voice.empty());
        // The French wording follows the German one, so hasFrench is also its index. Without
        // French the index is 0 and the German text is compared again.
        EXPECT_EQ(ToText(variants[hasFrench].text), hasFrench ? name.french : name.german);
        if (hasEnglish) {
            EXPECT_EQ(ToText(variants.back().text), name.english);
        }
    }
}

TEST_F(MapStrings, ChoosesTheWordingForTheReader) {
    // If the wanted wording is missing, the English one is taken, and without that the first. An
    // Italian reader gets Switzerland for the country but Marktgasse for the street, which has no
    // English wording.
    const struct {
        const char* language;
        std::u16string street, country;
    } cases[] = {{"deu", u"Marktgasse", u"Schweiz"},
                 {"fra", u"Rue du Marché", u"Suisse"},
                 {"eng", u"Marktgasse", u"Switzerland"},
                 {"ita", u"Marktgasse", u"Switzerland"},
                 {"rus", u"Marktgasse", u"Switzerland"}};
    const CDecodedName streetName = Decode(m_coder.Encode(m_names[0]));
    const CDecodedName countryName = Decode(m_coder.Encode(m_names[6]));
    for (const auto& [language, street, country] : cases) {
        TLanguageCode wanted = TLanguageCode::FromString(language);
        wanted.Normalize(0);
        EXPECT_EQ(ToText(m_reader.ChooseLanguage(streetName.GetVariants(), wanted).text), street) << language;
        EXPECT_EQ(ToText(m_reader.ChooseLanguage(countryName.GetVariants(), wanted).text), country) << language;
    }
}

TEST_F(MapStrings, KnowsTheLanguages) {
    const CMapLanguagesList& languages = m_reader.GetLanguages();
    ASSERT_EQ(languages.GetEntries().size(), 3u);
    EXPECT_EQ(languages.GetEntries()[1].name, u"Français");
    EXPECT_EQ(languages.GetEntries()[1].secondName, u"French");
    // Language numbers run two ahead of the entries: 1 is qaa, and 2 to 4 are the three entries,
    // so Français, entry 1, has number 3. Numbers out of range, such as 5 and -1, share one code.
    EXPECT_EQ(languages.GetLanguageCode(1).language, TLanguageCode::Pack("qaa"));
    EXPECT_EQ(languages.GetLanguageCode(2).language, TLanguageCode::Pack("deu"));
    EXPECT_EQ(languages.GetLanguageCode(3).language, TLanguageCode::Pack("fra"));
    EXPECT_EQ(languages.GetLanguageCode(5), languages.GetLanguageCode(-1));
}

TEST_F(MapStrings, UsersChooseLanguagesByTheirNames) {
    const TempFolder folder;
    TLanguageFile file = {.language = "eng", .region = "USA", .name = u"English"};
    file.texts.assign(CStringResourceManager::kEngineTexts.count, u"-");
    file.texts[1] = u"Automatic";
    file.texts[2] = u"Local names";
    WriteFile(folder / "eng.langz", PackLanguageFile(file));
    CStringResourceManager texts;
    ASSERT_TRUE(texts.SetCurrentLanguageFile(Wide(folder / "eng.langz")));
    z48CreateApiContext();
    z48SetStringResourceManager(&texts);
    const char16_t* const names[] = {u"Automatic", u"Local names", u"Deutsch", u"Français", u"English", u"Automatic"};
    // EXPECT_EQ lets the test go on after a mismatch, so the context is still destroyed below,
    // while the manager it was given by address exists. Number 5 lies past the last language and
    // falls back to Automatic.
    for (int32_t number = 0; const char16_t* name : names) {
        EXPECT_EQ(m_reader.GetLanguages().GetName(number), name) << number;
        ++number;
    }
    z48DestroyApiContext();
}

TEST_F(MapStrings, SomeLanguagesAreSecondaryOnes) {
    constexpr size_t kFirstCode = 15, kMark = 3;
    std::string section = m_coder.GetSection();
    // The codes stand side by side from byte 15, so one sizeof(TLanguageCode) further lies the
    // second entry. Its mark is the lowest bit of byte 3, and setting it must leave the language
    // itself unchanged.
    section[kFirstCode + sizeof(TLanguageCode) + kMark] |= 1;
    ASSERT_TRUE(m_reader.Load({section.data(), section.size()}));
    const std::span languages = m_reader.GetLanguages().GetEntries();
    EXPECT_FALSE(languages[0].isSecondary);
    EXPECT_TRUE(languages[1].isSecondary);
    EXPECT_EQ(languages[1].code.language, TLanguageCode::Pack("fra"));
}

// Nothing is read beyond the bytes, and nothing comes out of a text that is not whole.
TEST_F(MapStrings, SurvivesDamage) {
    const std::string name = m_coder.Encode(m_names[2]);
    for (size_t size = 0; size < name.size(); ++size) {
        EXPECT_TRUE(Decode(std::string(name, 0, size)).GetVariants().empty()) << size;
    }
    const std::string section = m_coder.GetSection();
    for (size_t size = 0; size < section.size(); ++size) {
        const std::string cut(section, 0, size);
        // A new reader for each length makes sure that nothing loaded earlier can hide a failure.
        EXPECT_FALSE(CStringReader().Load({cut.data(), cut.size()})) << size;
    }
}

}  // namespace
