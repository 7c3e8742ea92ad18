// The world as the engine knows it without any map: its countries, and the records of the world map database.
#pragma once

#include <algorithm>
#include <span>

#include "Platform/Geometry/Envelope.h"

struct CZ48WWmInfo {
    // Countries are known everywhere by their row in the country table.
    enum ECountry : uint8_t {
        eID_LastCountry = 249,  // the number of rows
        eID_NoCountry = 255,
    };

    // Names may begin with another form of themselves, marked as Platform/Text/Folding.h tells: either that form is
    // what is wanted, or it is removed.
    enum class EMarkedPart : uint8_t { Keep, Remove };

    // Texts are UTF-8 and never null.
    struct TCountryRecord {
        const char* name;  // English
        const char* iso3;
        const char* iso2;
        const char* phonePrefix;
        const char* language;  // the engine's code for the main one, as "GER"
        // In the country's own language and script. Where that runs to the left or is not drawn as it is written, the
        // marked part is the text as it is written and the rest is the text as it is drawn.
        const char* nativeName;
        uint32_t nameId;  // of the name in the string resources
        vec2i centre;     // a point inside, or (0, 0)
        recti box;
        uint32_t colour;              // on the political map, ARGB
        const char* addressTemplate;  // the order in which an address is written
    };

    // A land, a water or a border. The points and triangles are the reader's own, valid until its next call.
    struct TAreaRecord {
        uint8_t country = eID_NoCountry;  // of a land
        int32_t nameId = -1;
        vec2i label;
        // An area repeats its first point at the end.
        std::span<const vec2i> points;
        // Three indices into the points for each triangle. None when the area has to be cut up by whoever draws it.
        std::span<const uint16_t> triangles;
    };

    // A city.
    struct TNodeRecord {
        uint8_t country = eID_NoCountry;
        bool isCapital = false;
        vec2i position;
        uint32_t population = 0;
        uint32_t nameId = 0;

        // In hundreds of thousands, 255 at most.
        uint8_t GetPopulationClass() const { return static_cast<uint8_t>(std::min(population / 100000, 255u)); }
    };

    // The row of a country, that of "None" when there is no such country.
    static const TCountryRecord& GetCountry(uint8_t country);
};
