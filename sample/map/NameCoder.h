// Writes names as maps store them, in all their languages. It learns like a SymbolCoder.
#pragma once

#include "sample/map/SampleRegion.h"
#include "sample/map/SymbolCoder.h"

class NameCoder {
public:
    std::string Encode(const SampleName& name);
    void MakeCodes();
    // The string section of the map: languages, codes and the dictionary.
    std::string GetSection() const;

private:
    void WriteText(BitWriter& to, const std::u16string& text);

    SymbolCoder m_symbols;
    std::map<std::u16string, uint32_t> m_wordUses;
    std::vector<std::u16string> m_words;  // the dictionary
    std::string m_dictionary;
    size_t m_longestName = 0;
    size_t m_longestText = 0;
};
