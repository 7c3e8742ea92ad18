// What a map tells about itself before anything else: its frame, its depth and the largest sizes that its readers must
// be ready for.
//
// A value that the map does not give has all bits set. Coordinates are map units, 1e-5 degree, unless something else is
// said.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "Engine/MapRes/Data/MapDataTypes.h"
#include "Platform/Core/Z48MemMgr.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/IO/ByteCursor.h"

class CMapBaseValues : public z48PHeapObject {
public:
    static constexpr uint32_t kNotGiven = UINT32_MAX;
    static constexpr uint16_t kChinaGrid = 2;  // see CChinaOffset

    // Parameters of one kind of data.
    struct TKind {
        uint32_t first = kNotGiven;
        uint32_t second = kNotGiven;
        uint32_t largestSection = kNotGiven;  // bytes in one tile
        uint8_t levelOffset = UINT8_MAX;      // the data lie that many levels above the finest
    };

    // Where the map begins: the north-west corner, in degrees.
    double west = 0;
    double north = 0;
    double metresPerDegree = 0;  // along a meridian
    double distanceFactor = 0;   // by which distances that are measured so are too short

    uint16_t version = UINT16_MAX;
    // 1: a road number is what follows the '-' in its text.
    uint16_t namePartFlag = UINT16_MAX;
    uint16_t coordinateSystem = UINT16_MAX;
    uint8_t levelCount = UINT8_MAX;        // N, the finest level
    uint16_t topTilesAcross = UINT16_MAX;  // columns of level 0
    uint16_t topTilesDown = UINT16_MAX;    // rows of level 0
    recti mapBox;                          // from the map's own corner
    recti gridBox;                         // the area that the tiles divide

    // Link attributes that records name by a scheme (row) and a preset (column).
    std::array<std::array<uint16_t, 3>, 9> roadPresets{};
    std::array<uint8_t, 128> trafficCountries{};  // country codes of the traffic places
    uint8_t trafficCountryCount = 0;

    // The largest records, so that buffers are made once. Bytes, unless something else is said.
    uint32_t maxShapePoints = kNotGiven;    // points of a link
    uint8_t maxSigns = UINT8_MAX;           // signs of a link
    uint32_t maxComposedLinks = kNotGiven;  // links of a composed one
    uint32_t maxAreaPoints = kNotGiven;     // points of an area
    uint16_t routeRecordSize = UINT16_MAX;
    uint16_t routingPartSize = UINT16_MAX;  // what route calculation needs of a route record
    uint16_t composedRecordSize = UINT16_MAX;
    uint16_t connectionBlockSize = UINT16_MAX;
    uint16_t composedConnectionBlockSize = UINT16_MAX;
    uint16_t indexWordSize = UINT16_MAX;

    // What the map has for the location search, as it is.
    uint32_t locationValue1 = kNotGiven;
    uint32_t locationValue2 = kNotGiven;

    // The section begins with the cursor. False when it ends early or its check byte is wrong; the values are then of
    // no use.
    bool Read(z48PByteCursor& from);

    const TKind& GetKind(TMapDataTypes kind) const { return m_kinds[static_cast<size_t>(kind)]; }
    // The level on which data of that kind lie; kNotGiven when the map does not tell.
    uint32_t GetLevelOf(TMapDataTypes kind) const {
        const uint32_t offset = GetKind(kind).levelOffset;
        return offset <= levelCount ? levelCount - offset : kNotGiven;
    }
    // The largest section of a tile, so that a buffer for it can be made.
    uint32_t GetLargestSection() const;
    // The area that the map covers.
    recti GetMapFrame() const;
    // The sides of the tiles of a level. They are squares that begin at the corner of the grid.
    int32_t GetTileSize(uint32_t level) const {
        return topTilesAcross ? gridBox.GetWidth() / topTilesAcross >> std::min(level, 31u) : 0;
    }

private:
    void ReadKind(z48PByteCursor& from, bool takeParameters);
    void FillRecordSizes();

    static constexpr size_t kKindCount = static_cast<size_t>(TMapDataTypes::RegionTiles) + 1;
    std::array<TKind, kKindCount> m_kinds;
};
