// The saved places of the process. They need no running engine, only the storage that the last one had. Engine thread
// only.
#pragma once

#include <memory>

#include "native/LocalStore/Places/LdbDataFile.h"
#include "native/LocalStore/Places/SearchNearby.h"

class SearchEngineMgr {
public:
    // Loaded or made at the first call; null when that fails. A broken file is deleted, so the next call makes a new
    // one. Java may replace the object from inside any callback.
    static LdbDataFile* GetLdbDataFile();
    // Leaves no places, on the card and in memory.
    [[nodiscard]] static bool ResetSearchDb();
    // Answers whether the index had a file to remove.
    static bool DeleteSearchDb();

    // Flushes first.
    static void ReleaseLdbDataFile();
    // Mind the names: the first ends the search, the second the index, and so also the search that looks at it.
    static void ReleaseNearbyIndex();
    static void ReleaseNearbySearchService();

    // Null until someone makes them.
    static inline std::unique_ptr<CLdbNearbyIndex> m_pLdbIdxNearbyWm;
    static inline std::unique_ptr<CSearchNearby> m_pNearbySearchWm;

private:
    static inline std::unique_ptr<LdbDataFile> m_pLdbDataWm;
};
