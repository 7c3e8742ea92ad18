// The texts of the sample card, in one of its languages.
#pragma once

#include <fstream>
#include <map>
#include <sstream>

#include "Engine/StringRes/UIString.h"
#include "sample/SampleTables.h"
#include "tests/support/TestText.h"

// Reads the card's text table once, at construction, and then answers from memory in whichever
// language is set at the moment of the call, so a test can switch language without loading again.
// An unknown id or a missing column throws from at().
class CardTexts : public IUIString {
public:
    // The values index the columns behind the id and also the codes in GetLanguage, so all three
    // must keep the same order.
    enum ELanguage { English, German, Arabic };

    CardTexts() {
        std::ifstream table(GetSampleTablePath("card/texts.tsv"));
        for (std::string line, text; std::getline(table, line);) {
            if (line.empty() || line[0] == '#') continue;
            std::istringstream columns(line.substr(line.find('\t') + 1));
            while (std::getline(columns, text, '\t')) m_texts[std::stoi(line)].push_back(text);
        }
    }

    z48PWString GetText(int32_t id) const override { return Wide(m_texts.at(id).at(language)); }
    TLanguageCode GetLanguage() const override {
        return TLanguageCode::FromString(std::array{"eng", "deu", "ara"}[language]);
    }

    ELanguage language = English;

private:
    std::map<int32_t, std::vector<std::string>> m_texts;
};

inline std::string Narrow(z48PWTextRef text) {
    return z48PAString(text).c_str();
}
