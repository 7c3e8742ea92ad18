// The scene: everything that the map view shows, and what it takes to show it. It lives as long as the engine.
//
// Engine thread only, but for the start, which may run in the background.
#pragma once

#include <memory>

#include "Engine/StringRes/StringResourceManager.h"
#include "Platform/ThreadSync.h"

class CEngine;
class CSceneMaps;

class CSceneMgr final : public z48PHeapObject {
public:
    explicit CSceneMgr(CEngine& engine);
    ~CSceneMgr();

    // To be called once. After a failure the engine can't run.
    bool Init();

    CEngine& GetEngine() const { return m_engine; }
    CStringResourceManager& GetStringResources() { return m_stringResources; }
    CSceneMaps& GetMaps() const { return *m_maps; }
    // Held while maps, their tiles and what was made of them change. Locks of a single map come before it.
    z48PMutex& GetMutex() { return m_mutex; }

    // Texts of the engine and their language, which is that of the user interface.
    const char16_t* GetString(int32_t id) const { return m_stringResources.GetString(id); }
    const TLanguageCode& GetUILanguage() const { return m_stringResources.GetCurrentLanguage().code; }
    // "1.50 km", and "2 h 5 min" without the seconds or "5 min 30 s". No time at all gives an empty text.
    void FormatDistance(z48PWStringBase& text, uint32_t metres, bool imperial) const;
    void FormatDuration(z48PWStringBase& text, uint32_t seconds) const;

private:
    bool InitTemporaryTiles();
    bool LoadStringResources();
    bool ListInstalledMaps();
    bool LoadInstalledMapNames();
    bool ListColorSchemes();
    bool InitMapCaches();
    bool InitWorldMap();
    bool InitSurfaceRenderer();
    bool InitCompassRenderer();

    CEngine& m_engine;
    z48PMutex m_mutex;
    CStringResourceManager m_stringResources;
    std::unique_ptr<CSceneMaps> m_maps;
};
