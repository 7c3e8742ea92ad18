// What routes and searches share: large buffers for each map, which outlive the single run, and the last route.
#pragma once

#include "Platform/Core/BuffSystem.h"
#include "Platform/Core/Z48Std.h"
#include "SearchSys/inc/Common/Preferences.h"

class C3DFile;
struct TStoredRoute;

// Chunks of a map's files and of their tables that are kept in memory while a route or a search works, and otherwise.
struct TMapCaches {
    uint32_t files;
    uint32_t regions;
};
constexpr TMapCaches kCachesAtWork{200, 100}, kCachesAtRest{50, 10};

// The three buffers of a search. One run at a time uses those of a map.
class CAlgorithmsBuffer {
public:
    enum TBufType : uint32_t { EBUF_DATA = 0, EBUF_AUX = 1, EBUF_HASHTABLE = 2 };

    // Keeps a buffer that has the size already. One that there is no memory for is empty afterwards.
    void InitBuffer(TBufType type, uint32_t size);
    std::span<uint8_t> GetBuffer(TBufType type) const { return m_buffers.Get(type); }
    void Release() { m_buffers.Reset(); }

private:
    z48POwnedBuffers m_buffers;
};

class CSearchSys : public z48PHeapObject {
public:
    // What belongs to one map. It lives as long as this object.
    struct TWorkBuffers {
        TWorkBuffers();
        ~TWorkBuffers();

        CAlgorithmsBuffer search;
        // Made when it is first used; C3DFile counts who uses it.
        std::unique_ptr<C3DFile> mapFile;
        int32_t references = 0;
    };

    // There is one, from the start of the platform for the API to its end.
    static void Create();
    static void Destroy();
    static CSearchSys* GetInstance();
    ~CSearchSys();

    TWorkBuffers& GetWorkBuffers(uint32_t mapId) {
        z48PMutexLock lock(m_lock);
        return m_workBuffers[mapId];
    }
    // Null for a map whose file nobody uses.
    C3DFile* FindMapFile(uint32_t mapId) {
        z48PMutexLock lock(m_lock);
        const auto map = m_workBuffers.find(mapId);
        return map == m_workBuffers.end() ? nullptr : map->second.mapFile.get();
    }
    // For whoever has no route yet.
    TRoutePreferences& GetDefaultPreferences() { return m_defaultPreferences; }
    TStoredRoute& GetStoredRoute() { return *m_route; }
    // There is none afterwards.
    void ResetSharedRoute();

    // Held while a map file is made, counted or given back. Nothing else is locked meanwhile.
    z48PMutex& GetLock() { return m_lock; }

private:
    CSearchSys();

    std::unique_ptr<TStoredRoute> m_route;
    z48PMutex m_lock;
    z48std::map<uint32_t, TWorkBuffers> m_workBuffers Z48_GUARDED_BY(m_lock);
    TRoutePreferences m_defaultPreferences;
};
