// Region files as the engine has them installed and their map open, with nothing around it: no scene, no server.
//
//     InstalledMap map({MakeRegionFile(SampleMap(region))});
//     map.reader.GetLocationFiles()->Load(...);
//
// The platform must run. Any thread may read. It needs no test library, so that fuzz targets can use it.
#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

#include "Engine/MapRes/Data/MapRegions.h"
#include "Engine/QTMap/Data/InitMapData.h"
#include "Engine/QTMap/QTMapLoader.h"
#include "Engine/Utils/TilesDiskCache.h"
#include "Platform/IO/MemStream.h"
#include "sample/Bytes.h"

// Writes the region files into a folder of its own, has the list of installed maps find them
// there, and opens the map of the first over a tile store. Surroundings answers for the rest of
// the engine, mostly with "no" or nothing. The reader is what tests use, and SetCountries and
// OfferMap change what the list learns about the world and the server.
class InstalledMap {
    // It has no view, no server and no map of the world.
    struct Surroundings final : IMapScene, IOnlineMode, IInstalledMapsOwner {
        Surroundings() {
            // mkdtemp writes the real name over the six X, which must be the end of the text, so
            // the slash is added only afterwards.
            if (!mkdtemp(path.data())) abort();
            path += '/';
            folder.SetPath(z48PWString(z48PATextRef(path)));
        }
        ~Surroundings() override { std::filesystem::remove_all(path); }

        z48PMutex& GetSceneLock() override { return lock; }
        TLanguageCode GetUserLanguage() const override { return TLanguageCode::FromString("deu"); }
        void GetWaypointAddressText(const CBaseWaypoint&, z48PWStringBase&) override {}
        bool IsPositionInMap(uint32_t, const vec2i&) override { return true; }
        bool IsOnline() const override { return false; }
        size_t RequestTiles(uint32_t, std::span<const TTileId>, ETileParts, ETileUse) override { return 0; }
        void OnTileReceived(uint32_t, TTileId) override {}
        std::optional<TViewPoint> GetViewPoint() const override { return {}; }

        bool IsConnectionAllowed() const override { return false; }
        int64_t GetTilesMaxBytes() const override { return 0; }
        bool GetTilesAutoCleanup() const override { return true; }
        void EndOnlineMode() override {}
        void NotifyOnlineModeFailed(TFailure) override {}

        CTempTilesFolder& GetTilesFolder() override { return folder; }
        bool DrainCommands() override { return true; }
        const char16_t* FindString(int32_t) const override { return nullptr; }
        int64_t GetCurrentMapId() const override { return -1; }
        bool SetViewMap(uint32_t) override { return false; }
        void CloseMap(uint32_t) override {}
        bool ReopenServerMaps() override { return true; }
        void UpdateMapServicesView(const recti&) override {}
        void RefreshInstalledItems() override {}
        void GoOffline() override {}
        bool AskOnlineModeAction(TAction, std::span<const char* const>) override { return true; }
        int32_t GetCountryAt(const vec2i& position, int32_t) const override {
            // Until SetCountries gives a function, no place has a country.
            return countryAt ? countryAt(position) : -1;
        }
        int32_t GetNearestCountry(const vec2i&, int32_t&) const override { return -1; }

        std::function<int32_t(const vec2i&)> countryAt;
        std::string path = "/dev/shm/regionsXXXXXX";
        z48PMutex lock;
        CTempTilesFolder folder{*this};
    };

    // Must stay the first member: the others are built on its folder and lock, and as they are
    // destroyed before it, the folder is deleted only when they are gone.
    Surroundings m_around;
    CInstalledMapsList m_list{m_around, m_around.folder.GetPath()};
    CFileCaches m_caches;

public:
    // Reads the first one's map.
    explicit InstalledMap(const std::vector<std::string>& regionFiles) {
        // Each stream is a temporary that closes at the end of the statement, so the files are
        // complete when the list reads the folder.
        for (size_t i = 0; i < regionFiles.size(); ++i) std::ofstream(GetPath(i), std::ios::binary) << regionFiles[i];
        m_list.Reload(true);
        // Without a region in the list there is no map id to open, and the map stays closed.
        m_isOpen = !m_list.GetRegions().empty() && Open(*m_list.GetRegions()[0]);
    }

    // Damaged files may not open.
    bool IsOpen() const { return m_isOpen; }
    const CInstalledMapsList& GetList() const { return m_list; }
    // Gives it a map of the world.
    void SetCountries(std::function<int32_t(const vec2i&)> at) { m_around.countryAt = std::move(at); }
    // The map server has the same maps, and this one.
    void OfferMap(uint32_t mapId, const std::vector<uint8_t>& countries) {
        // The entries are collected apart from the head, which goes before them and holds their
        // number: with two installed maps it says 3.
        ByteWriter maps;
        // Writes one entry: id, version, a one-letter name after its length, then the number of
        // countries and two bytes for each. The order and width of the fields are the format that
        // Reload reads, so they cannot be changed here alone.
        const auto add = [&](uint32_t id, uint32_t version, const std::vector<uint8_t>& of) {
            maps.Write<uint32_t>(id).Write<uint32_t>(version).Write<uint8_t>(4).Write<uint32_t>(1).Write<char16_t>(
                u'M');
            maps.Write<uint32_t>(static_cast<uint32_t>(of.size()));
            for (const uint8_t country : of) maps.Write<uint8_t>(country).Write<uint8_t>(8);
            maps.Write<uint32_t>(0);
        };
        for (int32_t i = 0; i < m_list.GetCount(); ++i) {
            const CInstalledMapsList::TMapEntry& map = *m_list.GetEntry(i);
            std::vector<uint8_t> own;
            // Installed maps are offered with their own version and countries, so the server's
            // list differs from the installed one only by the added map.
            for (const auto& country : map.countries) own.push_back(country.country);
            add(map.id, map.version, own);
        }
        add(mapId, 1, countries);
        ByteWriter list;
        list.Write<uint32_t>(99).Write<uint32_t>(static_cast<uint32_t>(m_list.GetCount() + 1));
        list.bytes += maps.bytes;
        z48PBinMem stream(list.bytes.data(), static_cast<uint32_t>(list.bytes.size()));
        m_list.Reload(false, &stream);
    }
    std::string GetPath(size_t region) const { return m_around.path + "region" + std::to_string(region) + ".cmap"; }

    // Ready for use only if IsOpen answers true, since Open connects it with the tiles and
    // regions.
    CQTMapLoader reader{m_around, m_caches};

private:
    bool Open(const TRegion& first) {
        const uint32_t mapId = first.GetMapId();
        TTilesDiskCache::TRegions files;
        // The store gets the files of all regions in the list, not just that of the first, and
        // shares them with it.
        for (const std::shared_ptr<TRegion>& region : m_list.GetRegions()) files.push_back(region->file);
        CInitMapData package;
        // The order matters, and the first failure ends it: the reader starts from the loaded
        // package, the store takes its zone layout from the started reader, and only then can it
        // open the files.
        if (!m_caches.Resize(50, 10) || !package.Load(m_around.folder.GetPath(), mapId) ||
            !reader.InitLoader_Offbrd(mapId, package) ||
            !m_tiles.SetMapLoader(&reader, reader.GetMapDBReader().GetZoneLayout()) ||
            !m_tiles.Open(mapId, first.GetMapVersion(), std::move(files))) {
            return false;
        }
        // Made only now because it needs the map id, which is known once the list has been read;
        // hence the optional. The reader gets a pointer to it, so it must not be replaced while
        // the reader is in use.
        m_regions.emplace(m_list, mapId).LoadKeyedRecords();
        reader.SetStores(m_tiles, &*m_regions);
        return true;
    }

    std::optional<CMapRegions> m_regions;
    // Declared after the reader, whose address it is given, and so destroyed before it.
    TTilesDiskCache m_tiles{m_around.folder};
    bool m_isOpen = false;
};
