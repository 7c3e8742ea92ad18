// The region files of one open map, as those who read the map see them.
//
// It is a picture of the list of installed maps, taken when the map took up its files, and so is the tile store's: both
// mean the same file by an index, whatever has happened to the list since. Each thread has a place of its own among the
// composed links, and a country of its own for traffic messages. Callers hold the scene's lock.
#pragma once

#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/MapRes/Data/ThreadStates.h"
#include "Engine/QTMap/Data/MapScene.h"
#include "Platform/Core/Retry.h"

class CMapRegions final : public z48PHeapObject, public IMapRegions {
public:
    CMapRegions(CInstalledMapsList& list, uint32_t mapId);

    // Without it the map has no composed links. After a failure they are asked for again: the card may come back.
    bool LoadKeyedRecords();

    z48std::vector<TLocationRegion> GetLocationRegions() override;
    int32_t GetRegionAt(const vec2i& position) override;
    bool FindRegionPart(TMapDataTypes kind, TTileId tile, TRegionPart& part) override;
    bool SelectCountry(int32_t country) override;

    bool GetUFHeaderRec(TTileId tile, TUFHeaderRec& header) override;
    bool GetNextUFHeaderRec(TUFHeaderRec& header) override;
    bool GetPreviousUFHeaderRec(TUFHeaderRec& header) override;

    std::span<const TListedCountry> GetCountries() override { return m_countries; }
    std::optional<TInstalledCountry> FindCountry(uint8_t country) override;
    int32_t GetLsdGroupIndex(int32_t group, uint8_t country, uint32_t& count) override;
    CInstalledMapsList* GetInstalledMapsList() override { return &m_list; }

    void ReleaseThread() override { m_threads.Release(); }

private:
    struct TFile {
        uint32_t index;  // in the list
        std::shared_ptr<const TRegion> region;
    };
    struct TThread {
        TKeyedRecordCursor composedLinks;
        const TFile* trafficPlaces = nullptr;
    };

    CInstalledMapsList& m_list;
    uint32_t m_mapId;
    z48std::vector<TListedCountry> m_countries;
    z48std::vector<TFile> m_files;
    z48std::vector<TKeyedRecord> m_keyedRecords;
    z48PRetry m_keyedRecordsRetry;
    CThreadStates<TThread> m_threads;
};
