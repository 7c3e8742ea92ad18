// What a map tells about itself: its names and version, the countries that it covers with their outlines, and the
// squares of the world for which it has details.
//
// There are two forms. A region file holds the full record; the map server sends a shorter one without outlines.
#pragma once

#include <array>

#include "Engine/QTMap/Data/MapPolygons.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/DString.h"

class z48PStream;

class CZ48MapInfo : public z48PHeapObject {
public:
    enum class EResult : uint8_t {
        Success = 0,
        NotOpened = 1,
        Damaged = 5,
        PolygonsFailed = 6,
        WrongVersion = 7,
        Refused = 8,  // by a mark in the file
    };

    // The full record. Without full only the names of the map and its countries are wanted, with their outlines.
    EResult LoadFromBuffer(z48PByteCursor from, bool full);
    // The same behind its size.
    bool LoadFromStream(z48PStream& stream, bool full);
    // Out of a map file, without full.
    EResult Load(z48PWTextRef path);
    // The form of the map server.
    bool FillOffboardInfo(z48PByteCursor from);

    // By its row in the world map's table. Serbia counts under its number of today and under that of before.
    bool HasCountry(uint8_t country) const;
    // "Edition.2.1.770"
    void GetVersionText(z48PWStringBase& text) const;

    struct TVersion {
        uint16_t first = 0;
        uint16_t second = 0;
        uint16_t third = 0;
    };

    z48PWString name;
    z48PWString secondName;
    z48PWString edition;
    z48PWString copyright;
    uint32_t mapId = 0;
    TVersion version;
    uint8_t kind = 0;
    z48std::vector<uint8_t> countries;  // ascending
    z48std::vector<uint8_t> secondCountries;
    recti rect;
    CMapPolygons polygons;
    // By level; empty when the map does not tell.
    z48std::vector<z48std::vector<uint16_t>> detailedSquares;

    // What the record tells besides, in its order. What it means is known to those who make maps.
    std::array<z48PWString, 6> otherTexts;
    std::array<uint32_t, 6> otherValues{};
    std::array<z48std::vector<uint8_t>, 3> otherBytes;
    std::array<z48std::vector<z48PWString>, 3> otherLists;
    z48std::vector<uint8_t> bits;
    bool HasBit(size_t bit) const { return bit / 8 < bits.size() && bits[bit / 8] >> bit % 8 & 1; }

private:
    void ReadGeneral(z48PByteCursor& from);
    void ReadCountries(z48PByteCursor& from);
    void ReadMore(z48PByteCursor& from);
    bool ReadPolygons(z48PByteCursor& from);
    void ReadDetailedSquares(z48PByteCursor& from);
};
