// The names of a map. They are stored as symbols of a code tree mixed with the words of a dictionary; a name may have
// wordings in several languages, and each wording a form for the voice.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Platform/DString.h"
#include "Platform/LanguageCode.h"
#include "SearchSys/src/Common/Huffman.h"

// A wording lives until its reader decodes the next name.
struct TNameVariant {
    uint8_t language = 0;  // index among the map's languages, counted from 1; 0 when it is not known
    z48PWTextRef text;
    z48PWTextRef voice;  // null when there is none
};

// The languages of a map. Where one of them is chosen by number, 0 and 1 stand for the user's, 2 for the first of the
// map, and so on.
class CMapLanguagesList {
public:
    struct TEntry {
        TLanguageCode code;
        z48PWString name;
        z48PWString secondName;
        bool secondary = false;
    };

    bool Load(z48PByteCursor& from, uint32_t generation);

    std::span<const TEntry> GetEntries() const { return m_entries; }
    // The language of a number, "qaa" for 1. Null for a number that stands for none.
    const TLanguageCode* GetLanguageCode(int32_t number) const;

    // Bits that a name uses for the index of a language and for the number of its wordings.
    uint32_t GetIndexWidth() const { return m_indexWidth; }
    uint32_t GetCountWidth() const { return m_countWidth; }

private:
    z48std::vector<TEntry> m_entries;
    uint32_t m_indexWidth = 0;
    uint32_t m_countWidth = 0;
};

// What a thread keeps of the name that it has read last. Grows with the names and allocates no more afterwards.
class CDecodedName {
public:
    std::span<const TNameVariant> GetVariants() const { return m_variants; }  // the default wording first

private:
    friend class CStringReader;
    z48std::vector<char16_t> m_units;
    z48std::vector<TNameVariant> m_variants;
};

class CStringReader : public z48PHeapObject {
public:
    // The string section of the map. False when it is damaged.
    bool Load(z48PByteCursor from);

    const CMapLanguagesList& GetLanguages() const { return m_languages; }
    // The most bytes that a stored name takes.
    uint32_t GetMaxEncodedLength() const { return m_maxEncodedLength; }

    // Decodes all wordings of the name that begins there.
    bool DecodeString(z48PByteCursor from, CDecodedName& name) const;
    // The wording that serves best whoever reads that language.
    const TNameVariant& ChooseLanguage(const CDecodedName& name, const TLanguageCode& wanted) const;

private:
    bool LoadDictionary(z48PByteCursor& from);

    CMapLanguagesList m_languages;
    CHuffman m_codes;
    z48std::vector<char16_t> m_words;  // one after another
    z48std::vector<uint32_t> m_wordEnds;
    uint32_t m_wordIndexWidth = 0;
    uint32_t m_maxEncodedLength = 0;
    uint32_t m_maxTextLength = 0;
};
