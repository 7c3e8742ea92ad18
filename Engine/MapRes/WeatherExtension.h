// The weather of the area that a map shows: keeps its tiles in memory and asks for those that are missing or out of
// date. Engine thread only.
#pragma once

#include "Engine/MapRes/NodData.h"
#include "Engine/MapRes/WeatherTile.h"
#include "Platform/Text/DString.h"

// What the weather needs of the scene and its downloads.
class IWeatherScene {
public:
    virtual ~IWeatherScene() = default;
    virtual z48PEnvelopei GetVisibleRect() const = 0;
    virtual bool IsCellVisible(const z48PEnvelopei& cell) const = 0;
    // Takes away the labels of all extensions.
    virtual void RemoveOwnedLabels() = 0;
    // Makes the labels of all views anew.
    virtual void RefreshLabels() = 0;

    virtual bool IsConnectionAllowed() const = 0;
    virtual bool IsPending(uint32_t key) const = 0;
    // By cell: the stamp of the tile that is there, 0 for none. OnTileDownloaded follows for each new file.
    using TRequests = z48std::map<uint32_t, z48PTime>;
    virtual bool Download(const TRequests& requests) = 0;
};

class CWeatherExtension : public z48PHeapObject {
public:
    // The folder of the tile files, with its closing '/'.
    CWeatherExtension(IWeatherScene& scene, z48PWTextRef folder) : m_scene(scene), m_folder(folder) {}

    // All that follows an update of the map. Tiles are read and asked for only while the view shows a station, and the
    // user allows connections.
    void FollowView(bool showsStation);

    // Without load only marks the tiles that are in use.
    void Update(const z48PEnvelopei& area, bool load);
    // Asks for what the updates have found missing.
    bool SendRequests();
    // Frees all tiles, or those that the last update did not use.
    void PruneTiles(bool keepUsed);
    void UpdateVisibility(bool visible);
    void OnTileDownloaded(uint32_t key);

    // Null while the weather of the station is not known. Valid until tiles change.
    const TWeatherNode* GetWeatherNode(const CNodData& station) const;

private:
    struct TEntry {
        TWeatherTile tile;
        bool isUsed = true;
    };

    void LoadTile(uint32_t key);
    void Request(uint32_t key, z48PTime stamp);

    IWeatherScene& m_scene;
    z48PWString m_folder;
    z48std::map<uint32_t, TEntry> m_tiles;
    IWeatherScene::TRequests m_requests;
    bool m_isVisible = false;
};
