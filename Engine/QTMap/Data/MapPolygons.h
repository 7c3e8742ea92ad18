// The outlines of the countries that a map covers, as its info record tells them.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "Platform/Core/Z48Std.h"
#include "Platform/Geometry/Vector2.h"
#include "Platform/IO/ByteCursor.h"

class CMapPolygons : public z48PHeapObject {
public:
    using TPolygon = z48std::vector<vec2i>;
    using TPolygonSet = z48std::vector<TPolygon>;

    static constexpr size_t KZ48_MAP_POLYGONS_NUMBER_OF_LEVELS = 2;

    struct TMapCountry {
        uint8_t id = 0;  // row of the world map's country table
        bool flag = false;
        std::array<TPolygonSet, KZ48_MAP_POLYGONS_NUMBER_OF_LEVELS> levels;
    };

    // In place of what was there. False when the bytes end before the polygons do.
    bool LoadPolygons(z48PByteCursor& from, uint8_t countryCount);

    std::span<const TMapCountry> GetCountries() const { return m_countries; }
    // Of the polygon that has most.
    size_t GetMaxPointCount() const;

    // A number as info records hold it: the sign stands in the lowest bit.
    static int32_t ReadSigned(z48PByteCursor& from);

private:
    z48std::vector<TMapCountry> m_countries;
};
