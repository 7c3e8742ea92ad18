/*
 * Writes an English and a German language file with the same table of 877 texts, of which only
 * number 285 is filled. If the first cannot be written, the second is not tried.
 */
#include "tests/support/card/LanguageFile.h"
#include "tests/support/card/SampleCard.h"

bool WriteLanguages(const std::string& folder) {
    TLanguageFile english = {.name = u"English"};
    english.texts.resize(874 + 3);
    english.texts[285] = u"m";
    TLanguageFile german = {.language = "deu", .region = "DEU", .name = u"Deutsch"};
    german.texts = english.texts;
    return WriteCardFile(folder + "/Data/StringRes/english.langz", PackLanguageFile(english)) &&
           WriteCardFile(folder + "/Data/StringRes/deutsch.langz", PackLanguageFile(german));
}
