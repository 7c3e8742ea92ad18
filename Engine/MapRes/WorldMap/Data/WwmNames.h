// The names in a world map database. A name has a text for each of several languages.
#pragma once

#include "Engine/MapRes/WorldMap/Data/WwmDatabase.h"
#include "Platform/Text/LanguageCode.h"
#include "Platform/Text/StringBaseW.h"

class CWwmNames {
public:
    using EMarkedPart = CZ48WWmInfo::EMarkedPart;

    static constexpr char kNoMemory[] = "Memory allocation error in string offsets reading!";

    explicit CWwmNames(CWwmDatabase& database) : m_database(database) {}

    bool LoadLanguages();
    // Holds all texts in memory from now on.
    bool LoadTexts();
    void SetTextsAreUtf8(bool areUtf8) { m_areUtf8 = areUtf8; }

    // The name in the language that comes nearest. It is empty, and the answer true, where the database has no names.
    bool GetName(uint32_t nameId, const TLanguageCode& language, EMarkedPart markedPart, z48PWStringBase& name);
    // The same among the texts that begin so: in the wanted language, else in English, else the native one, else any.
    // The name stays as it is when there are none.
    bool GetMatchingNameVariant(uint32_t nameId, z48PWTextRef beginning, const TLanguageCode& language,
                                z48PWStringBase& name);
    // One text, told by its place among them.
    bool ReadText(uint32_t offset, EMarkedPart markedPart, z48PWStringBase& text);

private:
    struct TVariant {
        TLanguageCode language;
        uint32_t text;
    };

    bool HasNames(uint32_t nameId) const;
    TLanguageCode GetLanguageCode(uint32_t index) const;
    bool ReadVariants(uint32_t nameId);

    CWwmDatabase& m_database;
    bool m_areUtf8 = false;
    z48std::vector<uint8_t> m_texts;
    z48std::vector<TLanguageCode> m_languages;
    z48std::vector<TVariant> m_variants;  // of the last name
};

// A database with its names.
struct TWwmSource : z48PHeapObject {
    CWwmDatabase squares;
    CWwmNames names{squares};
};
