// Makes a language file of each column of texts.tsv.
#include "Platform/Text/DString.h"
#include "Platform/Text/StrOps.h"
#include "sample/SampleTables.h"
#include "sample/card/LanguageFile.h"
#include "sample/card/SampleCard.h"

namespace {

constexpr size_t kEngineTexts = 874;
constexpr size_t kUiTexts = 3;

std::u16string Widen(const std::string& utf8) {
    return std::u16string(z48PWString(z48PATextRef(utf8)).View());
}

// Answers false for a row that has no text for one of them, or no place among those of the engine and the host.
bool AddRow(const std::vector<std::string>& row, std::vector<TLanguageFile>& languages) {
    const size_t id = std::stoul(row[0]);
    if (row.size() <= languages.size() || id >= kEngineTexts + kUiTexts) return false;
    for (size_t i = 0; i < languages.size(); ++i) languages[i].texts[id] = Widen(row[i + 1]);
    return true;
}

}  // namespace

bool WriteLanguages(const std::string& folder) {
    std::vector<TLanguageFile> languages = {
        {.language = "eng", .region = "USA", .script = "Latn", .name = u"English"},
        {.language = "deu", .region = "DEU", .script = "Latn", .name = u"Deutsch"},
        {.language = "ara", .region = "EGY", .script = "Arab", .name = u"العربية"},
    };
    for (TLanguageFile& language : languages) {
        language.texts.resize(kEngineTexts + kUiTexts);
        language.uiCount = kUiTexts;
        language.uiChecksum = kUiChecksum;
    }

    const std::vector<std::vector<std::string>> table = ReadSampleTable("card/texts.tsv");
    for (const std::vector<std::string>& row : table) {
        if (!AddRow(row, languages)) return false;
    }
    for (const TLanguageFile& language : languages) {
        const std::string path = folder + "/Data/StringRes/" + language.language + ".langz";
        if (!WriteCardFile(path, PackLanguageFile(language))) return false;
    }
    return !table.empty();
}
