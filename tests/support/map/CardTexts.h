// The texts of the sample card, in one of its languages.
#pragma once

#include <array>
#include <map>

#include "Engine/StringRes/UIString.h"
#include "sample/SampleTables.h"
#include "tests/support/TestText.h"

class CardTexts final : public IUIString {
public:
    // The order is that of the columns after the id and of the codes in GetLanguage: German is 1,
    // so its text stands in column 2 and its code is "deu". All three must change together.
    enum ELanguage { English, German, Arabic };

    CardTexts() {
        for (const std::vector<std::string>& row : ReadSampleTable("card/texts.tsv")) m_rows[std::stoi(row[0])] = row;
    }

    z48PWString GetText(int32_t id) const override {
        const auto row = m_rows.find(id);
        // An unknown id gives an empty text, but a row that lacks the language's column throws.
        return row == m_rows.end() ? z48PWString() : Wide(row->second.at(1 + language));
    }
    TLanguageCode GetLanguage() const override {
        return TLanguageCode::FromString(std::array{"eng", "deu", "ara"}[language]);
    }

    ELanguage language = English;

private:
    std::map<int32_t, std::vector<std::string>> m_rows;
};

inline std::string Narrow(z48PWTextRef text) {
    return z48PAString(text).c_str();
}
