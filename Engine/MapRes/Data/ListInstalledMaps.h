// The maps that the engine can show: those that the map server offers, and the regions that the user has downloaded for
// use without a network ("*.cmap" in the list's folder).
//
// The server's list is kept in a file beside the tiles, so that the engine knows its maps before it has been online. A
// region of a map that the server does not offer adds that map.
//
// Engine thread only. Regions change under the scene's lock, so that whoever holds it may read them on any thread.
#pragma once

#include <memory>
#include <optional>
#include <span>

#include "Engine/MapRes/Data/InstalledRegion.h"
#include "Engine/MapRes/Data/KeyedRecords.h"
#include "Engine/Utils/TempTilesFolder.h"
#include "Platform/Core/ThreadSync.h"

class CZ48MapInfo;

// What the list asks of the scene that owns it.
class IInstalledMapsOwner {
public:
    using TAction = z48Api::IOffboardListener::TOnlineModeAction;

    virtual ~IInstalledMapsOwner() = default;

    virtual z48PMutex& GetSceneLock() = 0;
    virtual CTempTilesFolder& GetTilesFolder() = 0;
    // No command of the API runs afterwards. False when one does not end.
    virtual bool DrainCommands() = 0;
    // Null when the language has no such text.
    virtual const char16_t* FindString(int32_t id) const = 0;

    // -1 without a map.
    virtual int64_t GetCurrentMapId() const = 0;
    // In the active view. False without a view, or when it shows the map already.
    virtual bool SetViewMap(uint32_t mapId) = 0;
    virtual void CloseMap(uint32_t mapId) = 0;
    // Lets all open maps take up their region files anew.
    virtual bool ReopenServerMaps() = 0;
    virtual void UpdateMapServicesView(const recti& area) = 0;
    // The content store looks at what is installed.
    virtual void RefreshInstalledItems() = 0;

    virtual bool IsOnline() const = 0;
    virtual void GoOffline() = 0;
    // Asks the host what to do with maps on the device. True when there is nobody to ask.
    virtual bool AskOnlineModeAction(TAction action, std::span<const char* const> countries) = 0;

    // On the map of the world; -1 for none.
    virtual int32_t GetCountryAt(const vec2i& position, int32_t tolerance) const = 0;
    virtual int32_t GetNearestCountry(const vec2i& position, int32_t& distance) const = 0;
};

class CInstalledMapsList : public z48PHeapObject {
public:
    struct TMapEntry {
        struct TCountry {
            uint8_t country = 0;  // row of the world map's table
            uint8_t value = 0;
            bool operator==(const TCountry&) const = default;
        };

        z48PWString name;
        uint32_t id = 0;
        uint32_t version = 0;
        uint8_t kind = 0;
        z48std::vector<TCountry> countries;
        z48std::vector<uint8_t> extra;
        // The device has what it takes to open the map.
        bool isPresent = false;
    };

    // A country of the installed regions, and the one that covers it.
    struct TCountryRegion {
        uint32_t region = 0;
        TCountryRecord record;
    };

    static constexpr int32_t kAnyVersion = -1;
    static constexpr int32_t kDefaultTolerance = 5000;

    CInstalledMapsList(IInstalledMapsOwner& owner, z48PWTextRef folder);
    CInstalledMapsList(const CInstalledMapsList&) = delete;
    CInstalledMapsList& operator=(const CInstalledMapsList&) = delete;

    // Reads both parts anew, the maps from the server's answer when there is one. Clear takes up all regions again, not
    // only those that have changed.
    bool Reload(bool clear, z48PStream* serverList = nullptr);
    // The regions, with online the maps, too.
    void Clear(bool online);
    // The names of regions in another language.
    bool UpdateStrings();

    // The map that is shown.
    void SetCurrentMap(int32_t index);
    void SetCurrentMapId(uint32_t mapId);
    // The country that the map server takes the device to be in, -1 for none.
    void SetServerCountry(int32_t country) { m_serverCountry = country; }
    // A map for that country.
    int32_t GetCurrentMapIndex() const;

    // Maps. What is not found is -1 or null.
    int32_t GetCount() const { return static_cast<int32_t>(m_maps.size()); }
    const TMapEntry* GetEntry(int32_t index) const;
    int32_t FindMap(uint32_t mapId, int64_t version = kAnyVersion) const;
    // The highest one.
    int64_t GetMapVersion(uint32_t mapId, bool onlyPresent = false) const;
    bool GetMapFilePath(uint32_t mapId, z48PWStringBase& path) const;
    void MarkMapPresent(uint32_t mapId);
    int32_t GetFirstPresentMap() const;

    // Maps by place: that of a region on the device which holds it, or else as the map of the world has it.
    bool IsMapAtPosition(const vec2i& position, int32_t index, int32_t tolerance = kDefaultTolerance) const;
    int32_t GetMapIndexAtPosition(const vec2i& position, int32_t tolerance = kDefaultTolerance) const;
    int32_t GetMapIndexNearPosition(const vec2i& position, int32_t maxDistance) const;
    int64_t GetMapIdAtPosition(const vec2i& position) const;
    // One whose region of it is on the device comes first, then one that is present.
    int32_t GetMapIndexForCountry(int32_t country) const;
    bool IsCountryAvailable(uint8_t country, uint32_t mapId) const;

    // Regions, ordered by name.
    std::span<const std::shared_ptr<TRegion>> GetRegions() const { return m_regions; }
    const TRegion* GetRegionAtPosition(const vec2i& position) const;
    // The one whose centre is nearest, best of all one whose box holds the position. Null without regions.
    const TRegion* FindNearestRegion(const vec2i& position) const;
    // Whether the device has any of a map, or one that covers a country.
    bool HasRegionOf(uint32_t mapId, std::optional<uint8_t> country = {}) const;
    int32_t FindRegionByTypeCode(int32_t typeCode) const;
    // The list would delete it: a region of a newer version of its map is installed.
    bool IsOutdated(const CRegionFile& region) const;
    // Some of the region in that file could not be read.
    bool IsDamaged(z48PWTextRef path) const;
    void CloseRegionFiles(uint32_t mapId);
    // With its file.
    bool DeleteRegion(int32_t index);
    // "map:minor:major," for each map, as the content store wants it.
    void GetInstalledMapVersions(z48PAStringBase& text) const;
    // By their keys; equal ones in the order of the regions.
    bool LoadKeyedRecords(z48std::vector<TKeyedRecord>& records, uint32_t mapId) const;

    std::span<const TCountryRegion> GetCountryRegions() const { return m_countryRegions; }
    int32_t FindCountryRegion(uint8_t country) const;
    // One bit for each of sixteen countries, as the server knows them.
    uint16_t GetCountryMask() const;

private:
    using TMaps = z48std::vector<TMapEntry>;

    // The form in which the server sends its maps, and in which they are kept.
    static bool ReadMaps(z48PStream& from, TMaps& maps);
    static bool WriteMaps(const TMaps& maps, z48PStream& to);

    z48PWString GetBackupPath() const;
    bool LoadBackup();
    bool SaveBackup() const;
    bool TakeServerList(z48PStream& from);
    bool MergeServerList(TMaps offered);
    bool AskForUpdates(const TMaps& offered, bool& update) const;
    void AddCountriesOf(uint32_t mapId, z48std::vector<const char*>& countries) const;
    void EndOnlineMode(IOnlineMode::TFailure reason);
    void FindPresentMaps();

    void ReloadRegionList_Offbrd(bool& newMaps);
    bool LoadRegionData_Offbrd(z48PWTextRef path, int64_t size, bool& newMaps);
    bool CheckRegionForm(CRegionFile& file, CRegionFile::EForm form);
    bool PrepareMapOf(TRegion& region);
    bool AddMapOf(const TRegion& region, bool& newMaps);
    void RemoveUselessFile(CRegionFile& file);
    // With the region files of all versions but one.
    void DeleteOffboardMapCache(uint32_t mapId, int64_t keptVersion = kAnyVersion);
    void ForgetRegions(uint32_t mapId);
    void NameRegions();
    void RebuildCountryRegionIndex();

    int32_t PreferRegionAt(const vec2i& position, int32_t ofCountry) const;

    IInstalledMapsOwner& m_owner;
    z48PWString m_folder;
    TMaps m_maps;
    int64_t m_currentMap = -1;  // by its id
    int32_t m_serverCountry = -1;
    z48std::vector<std::shared_ptr<TRegion>> m_regions;
    z48std::vector<TCountryRegion> m_countryRegions;
};
