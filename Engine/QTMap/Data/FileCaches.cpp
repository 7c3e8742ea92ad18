/*
 * Sizes two file caches together, and counts the attached threads so that the sizes don't shrink
 * while one remains.
 */
#include "Engine/QTMap/Data/FileCaches.h"

#include <algorithm>

#include "Platform/Core/Log.h"

bool CFileCaches::Resize(uint32_t fileChunks, uint32_t regionChunks) {
    if (m_files.Resize(fileChunks) && m_regions.Resize(regionChunks)) {
        m_fileChunks = fileChunks;
        m_regionChunks = regionChunks;
        return true;
    }
    Z48_RAISE(excMemory, 0);
    Z48_LOG(Error, "Error resizing file caches");
    return false;
}

bool CFileCaches::AttachThread(uint32_t fileChunks, uint32_t regionChunks, bool attach) {
    m_threads = std::max(m_threads + (attach ? 1 : -1), 0);
    // With 100 chunks held, a request for 60 leaves 100. When the last thread goes, its numbers
    // apply as they are, even if smaller.
    if (m_threads > 0) {
        fileChunks = std::max(fileChunks, m_fileChunks);
        regionChunks = std::max(regionChunks, m_regionChunks);
    }
    const bool isSame = fileChunks == m_fileChunks && regionChunks == m_regionChunks;
    return isSame || Resize(fileChunks, regionChunks);
}
