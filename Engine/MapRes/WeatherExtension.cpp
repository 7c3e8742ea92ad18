/*
 * Holds the weather tiles of the cells in view and collects requests for those that are missing or
 * expired. On each update of the map FollowView marks what is in use, sends the requests and then
 * drops unmarked tiles, in that order. A finished download only removes the old tile from memory;
 * a later Update with load reads the new file.
 */
#include "Engine/MapRes/WeatherExtension.h"

#include "Platform/Core/Assert.h"
#include "Platform/IO/FileStream.h"

void CWeatherExtension::FollowView(bool showsStation) {
    const bool load = showsStation && m_scene.IsConnectionAllowed();
    // Without load the pass still runs while tiles are held, so that those out of view are freed.
    if (!m_isVisible || (!load && m_tiles.empty())) return;
    Update(m_scene.GetVisibleRect(), load);
    SendRequests();
    PruneTiles(true);
}

// What could not be sent yet is still wanted while its cell is in view. The files of these cells need no second look.
void CWeatherExtension::Update(const z48PEnvelopei& area, bool load) {
    // Taking the old requests out lets those whose cell has left the view lapse, since only
    // visible cells are entered again.
    const IWeatherScene::TRequests unsent = std::exchange(m_requests, {});
    for (auto& [key, entry] : m_tiles) entry.isUsed = false;
    for (const uint32_t key : WeatherTileKeysInRect(area)) {
        if (!m_scene.IsCellVisible(WeatherTileRect(key))) continue;
        const auto request = unsent.find(key);
        const auto found = m_tiles.find(key);
        if (load && request != unsent.end()) {
            Request(key, request->second);
        } else if (found == m_tiles.end()) {
            if (load && !m_scene.IsPending(key)) LoadTile(key);
        } else if (load && found->second.tile.IsExpired()) {
            // The expired tile stays unmarked, so the next PruneTiles(true) drops it. Without load
            // it is marked below and remains in use.
            Request(key, found->second.tile.stamp);
        } else {
            found->second.isUsed = true;
        }
    }
}

void CWeatherExtension::LoadTile(uint32_t key) {
    z48PWText<16> name;
    name.Format(u"%u.wdr", key);
    z48PBinFile file(m_folder + name, z48PBinFile::ReadOnly);
    TWeatherTile tile;
    if (!file.IsOpen() || !tile.ReadFromStream(file) || tile.key != key) {
        // A damaged file is as good as none: only a new one mends it.
        Request(key, z48PTime());
    } else if (tile.IsExpired()) {
        Request(key, tile.stamp);
    } else {
        // A new entry starts as used, so it survives the prune that follows in FollowView.
        m_tiles[key].tile = std::move(tile);
    }
}

void CWeatherExtension::Request(uint32_t key, z48PTime stamp) {
    if (!m_scene.IsPending(key)) m_requests.emplace(key, stamp);
}

bool CWeatherExtension::SendRequests() {
    if (m_requests.empty()) return true;
    // After a refusal the requests stay, and the next Update finds them as unsent.
    if (!m_scene.Download(m_requests)) return false;
    m_requests.clear();
    return true;
}

void CWeatherExtension::PruneTiles(bool keepUsed) {
    std::erase_if(m_tiles, [&](const auto& tile) { return !keepUsed || !tile.second.isUsed; });
}

void CWeatherExtension::UpdateVisibility(bool visible) {
    const bool wasVisible = std::exchange(m_isVisible, visible);
    // Only the change from visible to hidden does anything. When shown again, tiles come back with
    // the next FollowView.
    if (!wasVisible || visible) return;
    m_scene.RemoveOwnedLabels();
    PruneTiles(false);
}

void CWeatherExtension::OnTileDownloaded(uint32_t key) {
    m_tiles.erase(key);
    m_requests.erase(key);
    m_scene.RefreshLabels();
}

const TWeatherNode* CWeatherExtension::GetWeatherNode(const CNodData& station) const {
    Z48_ASSERT_AS(station.category == CNodData::WeatherStation, "pWeatherNode->IsExternalWeatherNode()");
    // The cell follows from the position, so a station is found only while the tile of its own
    // cell is held.
    const auto found = m_tiles.find(WeatherTileKey(station.position));
    return found == m_tiles.end() ? nullptr : found->second.tile.FindNode(static_cast<int64_t>(station.stationCode));
}
