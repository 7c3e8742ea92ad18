// Writes language files as the engine reads them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct TLanguageFile {
    std::string language = "eng";
    std::string region = "USA";
    std::string script = "Latn";
    int32_t variant = 0;
    std::u16string name = {};  // in the language itself

    // The texts of the engine, then those of the host. Where a text is empty the file has none.
    std::vector<std::u16string> texts = {};
    int32_t uiCount = 0;
    uint32_t uiChecksum = 0;
};

std::string PackLanguageFile(const TLanguageFile& file);
