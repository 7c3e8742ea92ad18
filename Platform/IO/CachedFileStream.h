// Large files of which the chunks used last are kept in memory.
//
// A card can take seconds to tell that a place of it is damaged. Whoever asks for such a chunk again, as each frame
// does for a letter, is refused at once, until it is worth another try. See z48PRetry.
#pragma once

#include <cstdint>

#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/IO/ChunkTable.h"
#include "Platform/IO/FileStream.h"

// A range of bytes that is reached through chunks in memory. Pinned chunks stay there; when all are pinned, no further
// one can be had.
class z48PChunkMemory {
public:
    static constexpr uint32_t kSmallestChunk = 64;
    static constexpr uint32_t kFewestChunks = 16;

    // Loads and pins the chunks of the range. Answers how many it has pinned.
    uint32_t PinRange(int64_t start, int64_t end);
    void UnpinAll();

    uint32_t GetChunkSize() const { return m_chunkSize; }
    uint32_t GetChunkCount() const { return m_table.GetCount(); }
    uint32_t GetHits() const { return m_hits; }
    uint32_t GetMisses() const { return m_misses; }

protected:
    z48PChunkMemory() = default;
    virtual ~z48PChunkMemory() = default;

    // Fills the chunk from its place. What lies beyond the end becomes zero.
    virtual bool LoadChunk(int64_t offset, uint8_t* chunk) = 0;
    virtual bool StoreChunk(int64_t offset, const uint8_t* chunk) = 0;

    // The cache size counts chunks or bytes. Starts afresh, unless nothing changes; changed chunks are lost.
    bool SetChunks(uint32_t cacheSize, bool countsChunks, uint32_t chunkSize, float load);
    void DropChunks();
    bool StoreChangedChunks();

    // These answer how many bytes were copied. Copying in changes the chunks and not what lies behind them.
    uint32_t CopyOut(int64_t position, uint8_t* to, uint32_t count);
    uint32_t CopyIn(int64_t position, const uint8_t* from, uint32_t count);
    // Only into chunks that are in memory already.
    void Update(int64_t position, const uint8_t* from, uint32_t count);

private:
    struct TState {
        bool dirty = false;
        bool pinned = false;
        z48PRetry loading = {};
    };
    using TTable = z48PChunkTable<uint32_t, TState>;

    template <class Visit>
    uint32_t ForEachPart(int64_t position, uint32_t count, Visit visit);
    TTable::TEntry* GetChunk(uint32_t index);
    bool Load(TTable::TEntry& entry);
    uint8_t* GetBytes(const TTable::TEntry& entry);
    bool Store(TTable::TEntry& entry);

    TTable m_table;
    CMemBuffer m_bytes;
    uint32_t m_chunkSize = 0;
    uint32_t m_wantedChunks = 0;
    uint32_t m_hits = 0;
    uint32_t m_misses = 0;
};

// A file. Changes go to it at once, or when their chunk makes room and with Flush and Close.
class z48PCachedFileStream final : public z48PBinFile, public z48PChunkMemory {
public:
    z48PCachedFileStream(bool writeThrough, uint32_t cacheBytes, uint32_t chunkSize, float load);
    ~z48PCachedFileStream() override { Close(); }

    // False when memory runs out. With a size of 0 there is no cache, and the stream cannot be used.
    bool SetCache(uint32_t cacheBytes, uint32_t chunkSize, float load);

    bool Open(z48PWTextRef path, EMode mode, uint32_t bufferSize = 0) override;
    bool Flush() override;
    bool Close() override;
    bool IsOpen() const override { return z48PBinFile::IsOpen() && GetChunkCount() > 0; }
    EType GetType() const override { return EType::CachedFile; }

    int64_t GetSize() const override { return m_size; }
    bool SetSize(int64_t size) override;  // not supported: false
    bool Extend(int64_t count) override;
    // Any position is accepted; a write beyond the end leaves zeros before it.
    bool Seek(int64_t offset, int32_t origin) override;
    int64_t Tell() const override { return m_position; }
    bool IsEOF() const override { return m_metEnd || !IsOpen(); }
    using z48PStream::Read;
    using z48PStream::Write;
    uint32_t Read(void* buffer, uint32_t count) override;
    uint32_t Write(const void* buffer, uint32_t count) override;

private:
    bool LoadChunk(int64_t offset, uint8_t* chunk) override;
    bool StoreChunk(int64_t offset, const uint8_t* chunk) override;

    const bool m_writeThrough;
    int64_t m_position = 0;
    int64_t m_size = 0;  // with what is still to be stored
    int64_t m_writeEnd = 0;
    bool m_writable = false;
    bool m_metEnd = false;
};

// Reads any stream, which belongs to the caller and is moved by every miss.
class z48PChunkReader final : public z48PHeapObject, public z48PChunkMemory {
public:
    // The cache size counts chunks or bytes.
    bool Open(z48PStream* stream, uint32_t cacheSize, bool countsChunks, uint32_t chunkSize, float load);
    void Seek(int64_t position) { m_position = position; }
    int64_t Tell() const { return m_position; }
    int64_t GetSize() const { return m_size; }
    bool IsEOF() const { return m_metEnd; }
    uint32_t Read(void* buffer, uint32_t count);

private:
    bool LoadChunk(int64_t offset, uint8_t* chunk) override;
    bool StoreChunk(int64_t, const uint8_t*) override { return false; }

    z48PStream* m_stream = nullptr;
    int64_t m_position = 0;
    int64_t m_size = 0;
    bool m_metEnd = false;
};
