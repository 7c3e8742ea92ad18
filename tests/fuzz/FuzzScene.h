// What is around a map whose files are fuzzed: a scene that takes every request, and a folder that lies in memory.
#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "Engine/QTMap/Data/MapScene.h"
#include "Engine/Utils/OnlineMode.h"

// The overrides are private, so the scene is used through IMapScene.
class FuzzMapScene : public IMapScene {
    z48PMutex& GetSceneLock() override { return m_lock; }
    TLanguageCode GetUserLanguage() const override { return {}; }
    void GetWaypointAddressText(const CBaseWaypoint&, z48PWStringBase&) override {}
    bool IsPositionInMap(uint32_t, const vec2i&) override { return true; }
    bool IsOnline() const override { return true; }
    // Says that every tile was taken, though none is fetched or will arrive.
    size_t RequestTiles(uint32_t, std::span<const TTileId> tiles, ETileParts, ETileUse) override {
        return tiles.size();
    }
    void OnTileReceived(uint32_t, TTileId) override {}
    std::optional<TViewPoint> GetViewPoint() const override { return {}; }

    z48PMutex m_lock;
};

// Allows no connection and no bytes for stored tiles, so that a run does not depend on a network.
class FuzzOnlineMode final : public IOnlineMode {
public:
    bool IsConnectionAllowed() const override { return false; }
    int64_t GetTilesMaxBytes() const override { return 0; }
    bool GetTilesAutoCleanup() const override { return true; }
    void EndOnlineMode() override {}
    void NotifyOnlineModeFailed(TFailure) override {}
};

// A folder of its own for each object, removed with all its files when the object goes.
class MemoryFolder {
public:
    MemoryFolder() {
        // Replaces the six X in m_path by the name it has chosen, so the array must be writable
        // and Path() is right only afterwards.
        if (!mkdtemp(m_path)) abort();
    }
    ~MemoryFolder() { std::filesystem::remove_all(m_path); }

    // Ends in '/'.
    std::string Path() const { return std::string(m_path) + '/'; }
    void Write(const char* name, const std::string& bytes) const {
        // The stream is a temporary, closed at the end of this statement, so the file can be read
        // on return.
        std::ofstream(Path() + name, std::ios::binary) << bytes;
    }
    void Clear() const {
        for (const auto& file : std::filesystem::directory_iterator(m_path)) std::filesystem::remove(file);
    }

private:
    // The name takes 20 characters and a closing zero, and mkdtemp needs the six X at its end.
    char m_path[24] = "/dev/shm/tilesXXXXXX";
};
