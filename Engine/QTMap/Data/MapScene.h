// What an open map asks of what is around it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "Engine/MapRes/Data/AdminTree.h"
#include "Engine/MapRes/Data/MultiFileLocations.h"
#include "Engine/QTMap/Data/Reader.h"
#include "Platform/Text/LanguageCode.h"

// The scene, and the map server behind it. Operations are called on any thread that reads a map, with the scene's lock
// held.
class IMapScene {
public:
    virtual ~IMapScene() = default;

    // Held for every read, and by whoever changes the tiles of a map. Locks of the callers come before it.
    virtual z48PMutex& GetSceneLock() = 0;
    virtual TLanguageCode GetUserLanguage() const = 0;
    virtual void GetWaypointAddressText(const CBaseWaypoint& waypoint, z48PWStringBase& text) = 0;
    // Maps overlap: whether this is the one that serves the position.
    virtual bool IsPositionInMap(uint32_t mapId, const vec2i& position) = 0;

    // Whether tiles that are missing can come from the server.
    virtual bool IsOnline() const = 0;
    enum class ETileParts : uint8_t { All = 0x7F, Buildings = 0x80 };
    // What tiles are wanted for. A view waits for a few at a time, so that it gets first what it needs now.
    enum class ETileUse : uint8_t { View, Overview, Reading };
    // Asks the server for tiles, the first one first. Answers how many it takes now.
    virtual size_t RequestTiles(uint32_t mapId, std::span<const TTileId> tiles, ETileParts parts, ETileUse use) = 0;
    // A tile has been stored. Whoever listens is told later, without the lock.
    virtual void OnTileReceived(uint32_t mapId, TTileId tile) = 0;

    // From where the map is looked at: what is near is asked for first. None without a view.
    struct TViewPoint {
        vec2i position;
        float longitudeScale = 1;  // by which distances along x are shorter
    };
    virtual std::optional<TViewPoint> GetViewPoint() const = 0;
};

// The region files of one map. The list of installed maps implements it; a map that has none answers as it stands here.
// Called with the scene's lock held; see IReader for what the operations are for.
class IMapRegions {
public:
    virtual ~IMapRegions() = default;

    virtual z48std::vector<TLocationRegion> GetLocationRegions() { return {}; }
    virtual int32_t GetRegionAt(const vec2i&) { return -1; }
    // Composed links for a tile, and the places of traffic messages of the selected country.
    virtual bool FindRegionPart(TMapDataTypes, TTileId, TRegionPart&) { return false; }
    virtual bool SelectCountry(int32_t) { return false; }

    virtual bool GetUFHeaderRec(TTileId, TUFHeaderRec&) { return false; }
    virtual bool GetNextUFHeaderRec(TUFHeaderRec&) { return false; }
    virtual bool GetPreviousUFHeaderRec(TUFHeaderRec&) { return false; }

    // The countries of all installed regions, also of those of other maps.
    struct TListedCountry {
        uint32_t mapId;
        TCountryRecord record;
    };
    virtual std::span<const TListedCountry> GetCountries() { return {}; }
    // One of this map's own, by its row in the world map's table.
    virtual std::optional<TInstalledCountry> FindCountry(uint8_t) { return std::nullopt; }
    virtual int32_t GetLsdGroupIndex(int32_t, uint8_t, uint32_t&) { return -1; }
    virtual CInstalledMapsList* GetInstalledMapsList() { return nullptr; }

    // The calling thread has done its work with the map.
    virtual void ReleaseThread() {}
};
