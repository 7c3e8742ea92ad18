// The memory through which all open maps read their files.
//
// Threads that read much ask for more of it while they work. What one of them has got is not taken away before the last
// one is done. Callers hold the scene's lock.
#pragma once

#include "Engine/Utils/CachedFileStream.h"

class CFileCaches {
public:
    // For the tiles, and for the tables of region files. In chunks.
    bool Resize(uint32_t fileChunks, uint32_t regionChunks);
    // A thread begins with at least that much, or ends and leaves that much to the others.
    bool AttachThread(uint32_t fileChunks, uint32_t regionChunks, bool attach);
    // Nothing that was read stays.
    void Clear() {
        m_files.Clear();
        m_regions.Clear();
    }

    CCachedFileStream& GetFiles() { return m_files; }
    CCachedFileStream& GetRegions() { return m_regions; }

private:
    CCachedFileStream m_files;
    CCachedFileStream m_regions;
    uint32_t m_fileChunks = 0;
    uint32_t m_regionChunks = 0;
    int32_t m_threads = 0;
};
