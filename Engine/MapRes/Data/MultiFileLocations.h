// The location files of one map, out of the region files that are installed.
//
// Each thread that searches has a list of its own. It loads the list and selects a file; the map database then reads
// the sections of that one for this thread.
#pragma once

#include "Engine/MapRes/Data/MapDB.h"
#include "Engine/MapRes/Data/MapLocationFiles.h"

// Where a region file keeps location files.
struct TLocationRegion {
    uint32_t region = 0;      // in the list of installed maps
    int64_t tableBegin = 0;   // of the files: their number, then their places
    int64_t rangesBegin = 0;  // the ranges of all of them lie behind
    int64_t rangesEnd = 0;
    int64_t fileSize = 0;
};

// What the location files ask of their map and of the list of installed maps.
class ILocationRegions {
public:
    virtual ~ILocationRegions() = default;

    virtual bool HasRegions() = 0;
    // Those of this map.
    virtual z48std::vector<TLocationRegion> GetRegions() = 0;
    // The one that covers the position, -1 when there is none.
    virtual int32_t GetRegionAt(const vec2i& position) = 0;
    virtual recti GetTileRect(TTileId tile) = 0;
};

class CMultiFileLocations final : public IMapLocationFiles {
public:
    CMultiFileLocations(CMapDB& map, ILocationRegions& regions) : m_map(map), m_regions(regions) {}

    const char* GetCountryCode(int32_t country) override;
    int32_t FindCountry(z48PATextRef code) override;
    bool Load(int32_t country, const vec2i* position) override;
    void Clear() override;
    int32_t GetCount() override { return static_cast<int32_t>(m_files.size()); }
    bool HasRegions() override { return m_regions.HasRegions(); }
    bool HasRangedFiles() override;
    bool Select(int32_t index) override;
    const TLocationFile& GetSections(int32_t index) override;
    uint32_t GetStringIdBase() override;
    uint32_t GetMapValue1() override { return m_map.GetMapBaseValues().locationValue1; }
    uint32_t GetMapValue2() override { return m_map.GetMapBaseValues().locationValue2; }
    uint32_t GetMemoryEstimate() override;
    bool IsInsideLocationsArea(const recti& rect) override;
    bool IsNearFile(int32_t index, const vec2i& point, int32_t distance) override;

    // Where the map database finds the section of the selected file that holds data of a kind. False for other kinds.
    bool FindPart(TMapDataTypes kind, TRegionPart& part);

private:
    bool ReadRegion(const TLocationRegion& region, z48std::vector<TLocationFile>& files);
    bool ReadFile(TLocationFile& file);
    bool HasCountry(const TLocationFile& file, int32_t country);
    void Add(const TLocationFile& file, bool isHere);
    bool Read(uint32_t region, int64_t offset, std::span<uint8_t> to);

    CMapDB& m_map;
    ILocationRegions& m_regions;
    z48std::vector<TLocationFile> m_files;
    int32_t m_selected = -1;
};
