// The names of a map. They are stored as symbols of a code tree mixed with the words of a dictionary; a name may have
// wordings in several languages, and each wording a form for the voice.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Platform/Text/DString.h"
#include "Platform/Text/LanguageCode.h"
#include "SearchSys/src/Common/Huffman.h"

// A wording lives until its reader decodes the next name.
struct TNameVariant {
    uint8_t language = 0;  // index among the map's languages, counted from 1; 0 when it is not known
    z48PWTextRef text;
    z48PWTextRef voice;  // null when there is none
};

// The languages of a map. Where one of them is chosen by number, 0 and 1 stand for the user's, 2 for the first of the
// map, and so on. A script, as TLanguageCode has it, stands for the user's language written in that script.
class CMapLanguagesList {
public:
    struct TEntry {
        TLanguageCode code;
        z48PWString name;
        z48PWString secondName;
        bool isSecondary = false;
    };

    bool Load(z48PByteCursor& from, uint32_t generation);

    std::span<const TEntry> GetEntries() const { return m_entries; }
    // The language of a number, "qaa" for 1. The empty code for a number that stands for none.
    TLanguageCode GetLanguageCode(int32_t number) const;
    // What a user reads who chooses by number: "Automatic", "Local names", "Deutsch".
    z48PWString GetName(int32_t number) const;

private:
    friend class CStringReader;

    // Null for 0, 1 and numbers that stand for none.
    const TEntry* FindEntry(int32_t number) const;

    z48std::vector<TEntry> m_entries;
    // Bits that a name uses for the index of a language and for the number of its wordings.
    uint32_t m_indexWidth = 0;
    uint32_t m_countWidth = 0;
};

// What a thread keeps of the name that it has read last. It grows with the names and allocates no more afterwards.
class CDecodedName {
public:
    // The default wording comes first. None when the name could not be read.
    std::span<const TNameVariant> GetVariants() const { return m_variants; }

private:
    friend class CStringReader;
    z48std::vector<char16_t> m_units;
    z48std::vector<TNameVariant> m_variants;
};

class CStringReader : public z48PHeapObject {
public:
    // Longer wordings are cut.
    static constexpr uint32_t kMaxText = 575;

    // The string section of the map. False when it is damaged: then there are no names.
    bool Load(z48PByteCursor from);

    const CMapLanguagesList& GetLanguages() const { return m_languages; }
    // The most bytes that a stored name takes.
    uint32_t GetMaxEncodedLength() const { return m_maxEncodedLength; }

    // Decodes all wordings of the name that begins there.
    bool DecodeString(const z48PByteCursor& from, CDecodedName& name) const;
    // The wording that serves best whoever reads that language; the default one when none does better.
    const TNameVariant& ChooseLanguage(std::span<const TNameVariant> variants, const TLanguageCode& wanted) const;

private:
    struct TWord {
        uint32_t begin = 0;
        uint32_t length = 0;
    };

    bool LoadDictionary(z48PByteCursor& from);
    bool DecodeText(CBitCursor& from, z48std::vector<char16_t>& units) const;

    CMapLanguagesList m_languages;
    CHuffman m_codes;
    z48std::vector<char16_t> m_wordUnits;
    z48std::vector<TWord> m_words;  // the dictionary
    uint32_t m_wordIndexWidth = 1;
    uint32_t m_maxEncodedLength = 0;
};
