// Makes a language file of each column of texts.tsv.
#include <fstream>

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

// Answers false for a line that has too few columns.
bool AddLine(std::string line, std::vector<TLanguageFile>& languages) {
    const size_t id = std::stoul(line);
    for (TLanguageFile& language : languages) {
        const size_t tab = line.find('\t');
        if (tab == line.npos || id >= language.texts.size()) return false;
        line.erase(0, tab + 1);
        language.texts[id] = Widen(line.substr(0, line.find('\t')));
    }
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

    std::ifstream table(GetSampleTablePath("card/texts.tsv"));
    std::string line;
    while (std::getline(table, line)) {
        if (line.empty() || line[0] == '#') continue;
        if (!AddLine(line, languages)) return false;
    }
    for (const TLanguageFile& language : languages) {
        const std::string path = folder + "/Data/StringRes/" + language.language + ".langz";
        if (!WriteCardFile(path, PackLanguageFile(language))) return false;
    }
    return table.eof();
}
