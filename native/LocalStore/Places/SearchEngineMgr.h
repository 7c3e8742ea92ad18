// The saved places of the process. They need no running engine, only the storage that the last one had. Engine thread
// only.
#pragma once

#include <memory>

#include "native/LocalStore/Places/LdbDataFile.h"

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

private:
    static inline std::unique_ptr<LdbDataFile> m_pLdbDataWm;
};
