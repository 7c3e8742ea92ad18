// Reads the sample map for route calculation, positioning and the search, as the map loader does for an open map.
//
//     MapReader reader;
//     C3DFile file(reader.GetMapId());
//     file.Init(&reader, nullptr);
//
// The platform must run. Any thread may read.
#pragma once

#include "Engine/MapRes/MultiFileLocations.h"
#include "Engine/QTMap/Reader.h"
#include "tests/support/map/OpenedMap.h"

class MapReader : public IReader, private ILocationRegions {
public:
    explicit MapReader(const SampleMap& files = OpenedMap::GetSampleMap());

    OpenedMap map;

    bool AttachThread(uint32_t, uint32_t, bool) override { return true; }

    uint32_t GetMapId() const override { return map.database.GetMapId(); }
    const CMapBaseValues& GetMapBaseValues() const override { return map.database.GetMapBaseValues(); }
    int32_t GetDataSupplier() const override { return 2; }
    int32_t GetDataVersion() const override { return 770; }
    bool IsPositionInMap(const vec2i& position) override { return map.files.region.area.Contains(position); }
    const CHuffman& GetRoadCodes() const override { return map.database.GetRoadCodes(); }
    const CHuffman& GetNameCodes() const override { return map.database.GetNameCodes(); }

    bool LoadsTilesOnDemand() const override { return false; }
    TTileId GetTileIdAt(const vec2i& position, uint32_t level) override { return map.files.GetTileAt(position, level); }
    bool IsTileAvailable(TTileId tile) override { return GetSearchSysTileData(tile).valid; }
    bool IsTileAvailableAt(const vec2i& position, uint32_t level) override {
        return IsPositionInMap(position) && IsTileAvailable(GetTileIdAt(position, level));
    }
    TSearchSysTileData GetSearchSysTileData(TTileId tile) override;
    void ClearVisibleTiles() override { m_visibleTiles.Get().clear(); }
    bool CollectVisibleTiles(const recti& rect, const TCollect& how) override;
    std::span<const TTileId> GetVisibleTiles() override { return m_visibleTiles.Get(); }

    TReadMapError ReadMapData(std::span<uint8_t>& to, uint32_t position, TMapDataTypes kind, TTileId tile) override;

    bool GetUFHeaderRec(TTileId tile, TUFHeaderRec& header) override;
    bool GetNextUFHeaderRec(TUFHeaderRec&) override { return false; }
    bool GetPreviousUFHeaderRec(TUFHeaderRec&) override { return false; }
    CMapDB::TConLinks GetConLinks(uint8_t scheme) const override { return CMapDB::GetConLinks(scheme); }

    z48PWTextRef ReadString(uint32_t position, TTileId tile) override {
        return map.database.ReadString_Offbrd(position, tile, CMapDB::EMarkedPart::Drop);
    }
    TNameVariant ReadStringWithVoice(uint32_t position, TTileId tile) override {
        return map.database.ReadStringWithVoice(position, tile);
    }
    z48PWTextRef ReadStringMatching(z48PWTextRef searchText, int32_t language, bool& fromStart, int32_t* found,
                                    uint32_t position, TTileId tile) override {
        return map.database.ReadStringMatching(searchText, language, fromStart, found, position, tile);
    }
    z48PWTextRef FindNameVariant(z48PWTextRef text, int32_t* found, uint32_t position, TTileId tile) override {
        return map.database.FindNameVariant(text, found, position, tile);
    }

    bool GetAdminAreaNames(uint32_t position, TTileId tile, TAdminNames& names, z48PWTextRef searchText,
                           int32_t language) override {
        return map.database.GetAdminAreaNames(position, tile, names, searchText, language);
    }
    uint8_t GetAdminAreaCtry(uint32_t position, TTileId tile) override {
        return map.database.GetAdminAreaCtry(position, tile);
    }
    bool GetAdminAreaName(uint32_t position, TTileId tile, const TAdminTextForm& form, z48PWStringBase& text) override {
        return map.database.GetAdminAreaName(position, tile, form, text);
    }
    bool GetAdminTreeOff(uint32_t position, TTileId tile, TAdminTreePlace& place) override;
    void GetWaypointAddressText(const CBaseWaypoint&, z48PWStringBase&) override {}

    // There is one region.
    int32_t GetRegionCount() override { return 1; }
    int32_t GetRegionOfAdmin(const TAdminData&) override { return 0; }
    bool ReadRegionCountry(int32_t, TAdminData&, bool, z48PWStringBase*) override { return false; }
    bool ReadAdminRecord(int32_t, uint32_t, TAdminData&, uint32_t&, bool, z48PWStringBase*) override { return false; }
    bool GetAdminPath(int32_t, uint32_t, z48PWStringBase&, int32_t) override { return false; }
    int32_t GetLsdGroupIndex(int32_t, int32_t, uint32_t&) override { return -1; }
    bool SelectCountry(int32_t) override { return false; }
    CInstalledMapsList* GetInstalledMapsList() override { return nullptr; }
    IMapLocationFiles* GetLocationFiles() override { return &m_locations; }

private:
    bool HasRegions() override { return true; }
    z48std::vector<TLocationRegion> GetRegions() override { return {m_region}; }
    int32_t GetRegionAt(const vec2i&) override { return 0; }
    recti GetTileRect(TTileId tile) override { return map.files.GetTileRect(tile); }

    TLocationRegion m_region;
    CMultiFileLocations m_locations{map.database, *this};
    CThreadStates<z48std::vector<TTileId>> m_visibleTiles;
};
