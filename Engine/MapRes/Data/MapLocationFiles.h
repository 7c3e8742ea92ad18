// The files of a map in which the search without a network finds its places. Each covers one tile of the map; the
// search loads their list, selects one after another and reads its sections through the map's reader.
#pragma once

#include <array>
#include <cstdint>

#include "Engine/MapRes/Data/MapDataTypes.h"
#include "Engine/MapRes/Data/TileId.h"
#include "Platform/Geometry/Envelope.h"
#include "Platform/Text/TextRef.h"

struct TLocationFile {
    struct TSection {
        uint32_t begin = 0;  // in the file
        uint32_t size = 0;   // bytes
    };
    // In the order in which they lie in the file.
    enum ESection : uint8_t { Filter, Index, Words, Locations, Lists, Strings, kSections };

    uint32_t region = UINT32_MAX;  // in the list of installed maps
    int64_t begin = 0;             // in its file
    int64_t size = 0;
    uint32_t group = 0;  // by which its countries are looked up
    TTileId tile;
    std::array<TSection, kSections> sections;

    // Locations are ordered by their kinds. Places come first; where the others begin:
    uint32_t behindPlaces = 0;
    uint32_t postcodes = 0;
    uint32_t streets = 0;
    uint32_t addresses = 0;  // of streets, by their links
    uint32_t pois = 0;       // the important ones
    uint32_t simplePois = 0;

    int64_t rangesBegin = 0;  // of the region, in its file
    TSection ranges;          // its share of them
    recti box;
    int32_t distance = -1;  // from the place for which the list was loaded
};

class IMapLocationFiles {
public:
    static constexpr int32_t kAnyCountry = -1;

    virtual ~IMapLocationFiles() = default;

    // Between the codes of countries, three letters, and their rows in the world map's table; -1 for an unknown one.
    virtual const char* GetCountryCode(int32_t country) = 0;
    virtual int32_t FindCountry(z48PATextRef code) = 0;

    // Lists the files that hold places of a country, those nearest to the position first. Null: in the order in which
    // they are stored. False when a region is damaged; the files before it are listed then.
    virtual bool Load(int32_t country, const vec2i* position) = 0;
    virtual void Clear() = 0;
    virtual int32_t GetCount() = 0;
    virtual bool HasRegions() = 0;      // whether any is installed
    virtual bool HasRangedFiles() = 0;  // whether a file has streets
    // False, with the selection as it was, when there is no such file.
    virtual bool Select(int32_t index) = 0;
    // The selected file for -1. One without sections when there is no such file.
    virtual const TLocationFile& GetSections(int32_t index = -1) = 0;
    // Texts of the selected file are known by their places in its strings plus this.
    virtual uint32_t GetStringIdBase() = 0;
    // What the map has for the search, as it is.
    virtual uint32_t GetMapValue1() = 0;
    virtual uint32_t GetMapValue2() = 0;
    // The bytes that the largest link of the map may take.
    virtual uint32_t GetMemoryEstimate() = 0;
    // Whether the tiles of the files hold all corners of the rectangle.
    virtual bool IsInsideLocationsArea(const recti& rect) = 0;
    virtual bool IsNearFile(int32_t index, const vec2i& point, int32_t distance) = 0;
};
