// A point of the map: a place, a symbol, a point of interest, an article or a weather station.
//
// It has up to three texts: its name, and what else the map tells of it. They are read when they are first asked for.
// Engine thread only.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/MapRes/NameReading.h"

class CNodData {
public:
    static constexpr size_t kMaxNames = 3;
    static constexpr uint32_t kNone = UINT32_MAX;
    enum ECategory : uint8_t { Article = 'u', WeatherStation = 'n', NoCategory = 0xFF };

    vec2i position;
    bool visible = false;           // in the current frame
    uint8_t category = NoCategory;  // of a point of interest, or one of ECategory
    uint8_t subCategory = 0;
    uint8_t nameCount = 0;
    std::array<uint32_t, kMaxNames> names{};  // positions in the strings of the string tile
    uint32_t adminArea = kNone;               // position in its administrative section
    TTileId stringTile;
    uint64_t stationCode = 0;  // of a weather station

    // What a label shows: the name without what follows in brackets or behind a comma. Null when it can't be read now.
    z48PWTextRef GetName(CMapDB& map);
    // All texts in one, as they are usual where the point lies, without those that can't be read.
    z48PWTextRef GetFullName(CMapDB& map);
    // Whether one of these names holds the text. Case does not matter.
    bool HasText(CMapDB& map, z48PWTextRef text);
    void ClearName() { m_pName.reset(); }
    // The name, the area that it lies in and the second text, on one line. A point without texts leaves it as it was.
    void GetString(CMapDB& map, z48PWStringBase& text, CMapDB::EMarkedPart markedPart) const;

    // Tells the point apart from others that are labelled near it.
    uint32_t GetLabelKey() const { return (names[0] & 0xFFF) ^ (stringTile.GetWord() & 0xFFF); }

private:
    struct TNames : z48PHeapObject {
        CNameReading readingShown;
        CNameReading readingFull;
        z48PWString shown;
        z48PWString full;
    };
    TNames& GetNames();
    bool ReadName(CMapDB& map, z48PWString& name) const;
    bool ReadFullName(CMapDB& map, z48PWString& name) const;

    std::unique_ptr<TNames> m_pName;
};
