// Keeps the chunks of map files in memory that were read last. All open maps share it. A stream that does so for a file
// of its own is z48PCachedFileStream.
//
// A chunk that has kept its reader waiting and could not be read after all is not asked for in each frame: a card can
// take seconds to tell that a place of it is damaged. See z48PRetry.
//
// It has no lock of its own: callers hold the scene's.
#pragma once

#include "Engine/Utils/TileStore.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/IO/ChunkTable.h"

class CCachedFileStream : public z48PHeapObject {
public:
    static constexpr uint32_t kChunkSize = 4096;

    // Starts afresh with about as many chunks, or none. When memory runs out it stays as it was.
    bool Resize(uint32_t chunks);
    void Clear();

    // Answers how many bytes were copied: fewer at the end of the part, or when the file cannot be read.
    uint32_t Read(const TFilePart& from, int64_t offset, std::span<uint8_t> to);
    // Bytes of a file have changed. What is added at its end need not be told.
    void DropRange(uint64_t file, int64_t begin, int64_t end);

    uint32_t GetHits() const { return m_hits; }
    uint32_t GetLoads() const { return m_loads; }

private:
    struct TChunk {
        uint32_t size = 0;  // how many bytes of it there are
        z48PRetry reading = {};
    };
    using TTable = z48PChunkTable<uint64_t, TChunk>;

    static constexpr uint32_t kIndexBits = 24;
    static uint64_t MakeKey(uint64_t file, int64_t chunk) { return file << kIndexBits | static_cast<uint64_t>(chunk); }
    uint8_t* GetBytes(const TTable::TEntry& entry) {
        return m_bytes.GetData() + (&entry - &*m_table.begin()) * std::ptrdiff_t{kChunkSize};
    }
    // The chunk with at least so many bytes, or null.
    const uint8_t* GetChunk(const TFilePart& from, int64_t chunk, uint32_t size);

    TTable m_table;
    CMemBuffer m_bytes;
    uint32_t m_hits = 0;
    uint32_t m_loads = 0;
};

// Through the chunks or, without them, straight from the file. Answers how many bytes were read.
uint32_t ReadFilePart(const TFilePart& from, int64_t offset, std::span<uint8_t> to, CCachedFileStream* chunks);
