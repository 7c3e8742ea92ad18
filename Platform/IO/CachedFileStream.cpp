/*
 * Serves reads and writes of a file or stream from equal chunks in memory. A request is cut at the
 * chunk borders; each piece is copied from or to a chunk found in the table, or loaded into an
 * entry whose former chunk may first have to be stored. The base class does this bookkeeping and
 * calls LoadChunk and StoreChunk, which the file and the reader supply, for the transfer itself.
 * The cache must be set up before data can pass, and changes must be stored before the chunks are
 * dropped or the file's size is reset.
 */
#include "Platform/IO/CachedFileStream.h"

#include <algorithm>
#include <cstring>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/IO/FileUtils.h"

bool z48PChunkMemory::SetChunks(uint32_t cacheSize, bool countsChunks, uint32_t chunkSize, float load) {
    uint32_t count = 0;
    if (cacheSize > 0 && chunkSize > 0) {
        chunkSize = std::max(chunkSize, kSmallestChunk);
        // Both sizes have a floor: 640 bytes in chunks of 32 become chunks of 64, and the 10 that
        // would fit become 16.
        count = countsChunks ? cacheSize : std::max(cacheSize / chunkSize, kFewestChunks);
    }
    // The number asked for is compared, not the table's own, which is rounded: 64 chunks at a load
    // of 1 give 67 entries, the next prime.
    if (count == m_wantedChunks && chunkSize == m_chunkSize) return true;
    m_chunkSize = chunkSize;
    m_wantedChunks = count;
    if (m_table.Init(count, load) && m_bytes.Resize(size_t{m_table.GetCount()} * chunkSize)) return true;
    // Table and bytes go together, so no entry is left without its block. Forgetting the wanted
    // number lets the same request be tried again.
    m_table.Init(0, load);
    m_wantedChunks = 0;
    return false;
}

void z48PChunkMemory::DropChunks() {
    m_table.Clear();
}

bool z48PChunkMemory::StoreChangedChunks() {
    bool stored = true;
    // The &= carries on after a failure, so one chunk that cannot be stored does not hold back the
    // rest. Free entries are passed over, as they may still carry the flags of their last owner.
    for (TTable::TEntry& entry : m_table) stored &= entry.IsFree() || Store(entry);
    return stored;
}

// False when the chunk has changes that could not be stored.
bool z48PChunkMemory::Store(TTable::TEntry& entry) {
    if (entry.data.dirty && StoreChunk(int64_t{entry.GetKey()} * m_chunkSize, GetBytes(entry)))
        entry.data.dirty = false;
    return !entry.data.dirty;
}

uint8_t* z48PChunkMemory::GetBytes(const TTable::TEntry& entry) {
    // An entry's place in the table is also the place of its block. This holds because entries are
    // relinked, not moved.
    return m_bytes.GetData() + static_cast<size_t>(&entry - &*m_table.begin()) * m_chunkSize;
}

z48PChunkMemory::TTable::TEntry* z48PChunkMemory::GetChunk(uint32_t index) {
    TTable::TEntry* entry = m_table.Find(index);
    if (entry && !entry->data.loading.IsPending()) {
        ++m_hits;
        return entry;
    }
    ++m_misses;
    if (!entry) {
        // The old entry still has its own key here, so Store writes to the right place. One that
        // is pinned or cannot be stored is passed over for the next more recent.
        entry = m_table.Add(index, [this](TTable::TEntry& old) { return !old.data.pinned && Store(old); });
        // Without this the dirty flag or retry state of the last owner would pass to the new
        // chunk.
        if (entry) entry->data = {};
    }
    if (entry && Load(*entry)) return entry;
    Z48_RAISE(excFileAccess, 0);
    return nullptr;
}

// One that has kept its reader waiting stays in the table, to tell when it is due again.
bool z48PChunkMemory::Load(TTable::TEntry& entry) {
    z48PRetry& loading = entry.data.loading;
    if (!loading.IsDue()) {
        z48PRetry::NoteRefusal();
        return false;
    }
    if (loading.Try([&] { return LoadChunk(int64_t{entry.GetKey()} * m_chunkSize, GetBytes(entry)); })) return true;
    if (loading.IsDue()) m_table.Remove(entry);
    return false;
}

// Cuts the range at the borders of the chunks. The visitor answers false to stop; the result is what came before.
template <class Visit>
uint32_t z48PChunkMemory::ForEachPart(int64_t position, uint32_t count, Visit visit) {
    if (m_chunkSize == 0 || position < 0) return 0;
    // Indexes below INT32_MAX survive the casts and cannot equal the table's kNoKey.
    const bool reachable = (position + count) / m_chunkSize < INT32_MAX;
    if (!Z48_ASSERT_AS(reachable, "m_fp / m_nChunkSize < Z48INT_MAX && ( m_fp + nSize ) / m_nChunkSize < Z48INT_MAX")) {
        return 0;
    }
    uint32_t done = 0;
    while (done < count) {
        const uint32_t index = static_cast<uint32_t>((position + done) / m_chunkSize);
        const uint32_t offset = static_cast<uint32_t>((position + done) % m_chunkSize);
        // With chunks of 1024, 2000 bytes from position 1000 become parts of 24, 1024 and 952 in
        // chunks 0, 1 and 2.
        const uint32_t part = std::min(count - done, m_chunkSize - offset);
        if (!visit(index, offset, done, part)) break;
        done += part;
    }
    return done;
}

uint32_t z48PChunkMemory::CopyOut(int64_t position, uint8_t* to, uint32_t count) {
    return ForEachPart(position, count, [&](uint32_t index, uint32_t offset, uint32_t done, uint32_t part) {
        TTable::TEntry* entry = GetChunk(index);
        if (entry) std::memcpy(to + done, GetBytes(*entry) + offset, part);
        return entry != nullptr;
    });
}

uint32_t z48PChunkMemory::CopyIn(int64_t position, const uint8_t* from, uint32_t count) {
    return ForEachPart(position, count, [&](uint32_t index, uint32_t offset, uint32_t done, uint32_t part) {
        // The chunk is loaded even for writing, since the part may cover only some of it and the
        // rest is stored along with it.
        TTable::TEntry* entry = GetChunk(index);
        if (!entry) return false;
        std::memcpy(GetBytes(*entry) + offset, from + done, part);
        entry->data.dirty = true;
        return true;
    });
}

void z48PChunkMemory::Update(int64_t position, const uint8_t* from, uint32_t count) {
    ForEachPart(position, count, [&](uint32_t index, uint32_t offset, uint32_t done, uint32_t part) {
        // A chunk that is not in memory needs nothing: it gets the new bytes from the file when it
        // is loaded.
        if (TTable::TEntry* entry = m_table.Find(index)) std::memcpy(GetBytes(*entry) + offset, from + done, part);
        return true;
    });
}

uint32_t z48PChunkMemory::PinRange(int64_t start, int64_t end) {
    if (m_chunkSize == 0 || start < 0) return 0;
    uint32_t pinned = 0;
    // The end is exclusive: with chunks of 1024, 1500 to 4096 pins chunks 1, 2 and 3. After a
    // failure the earlier ones stay pinned.
    for (int64_t index = start / m_chunkSize; index * m_chunkSize < end && index < INT32_MAX; ++index, ++pinned) {
        TTable::TEntry* entry = GetChunk(static_cast<uint32_t>(index));
        if (!entry) break;
        entry->data.pinned = true;
    }
    return pinned;
}

void z48PChunkMemory::UnpinAll() {
    for (TTable::TEntry& entry : m_table) entry.data.pinned = false;
}

z48PCachedFileStream::z48PCachedFileStream(bool writeThrough, uint32_t cacheBytes, uint32_t chunkSize, float load)
    : m_writeThrough(writeThrough) {
    SetCache(cacheBytes, chunkSize, load);
}

bool z48PCachedFileStream::SetCache(uint32_t cacheBytes, uint32_t chunkSize, float load) {
    return SetChunks(cacheBytes, false, chunkSize, load);
}

bool z48PCachedFileStream::Open(z48PWTextRef path, EMode mode, uint32_t bufferSize) {
    Close();
    // Chunks are read before they are changed.
    if (mode == Create) mode = CreateReadWrite;
    const bool append = mode == Append;
    // StoreChunk must be able to write anywhere, so appending is done by opening for both ways and
    // starting at the end.
    if (append) mode = z48PFileUtils::GetFileSize(path) < 0 ? CreateReadWrite : ReadWrite;
    if (!z48PBinFile::Open(path, mode, bufferSize)) return false;
    m_size = z48PBinFile::GetSize();
    m_position = append ? m_size : 0;
    m_writable = mode != ReadOnly;
    m_metEnd = false;
    return true;
}

bool z48PCachedFileStream::Flush() {
    return StoreChangedChunks() && z48PBinFile::Flush();
}

bool z48PCachedFileStream::Close() {
    // This comes before the size is reset, because StoreChunk cuts chunks off at m_size.
    const bool stored = StoreChangedChunks();
    DropChunks();
    m_size = m_position = 0;
    return z48PBinFile::Close() && stored;
}

bool z48PCachedFileStream::LoadChunk(int64_t offset, uint8_t* chunk) {
    std::memset(chunk, 0, GetChunkSize());
    const z48PMutexLock lock(GetLock());
    // The stored size counts here, not m_size, which may include changes still waiting in memory.
    const int64_t size = z48PBinFile::GetSize();
    // While the card is away, or once somebody has closed it, every file seems to be empty.
    if (size < 0 || !IsOpen() || IsSuspended()) return false;
    const int64_t stored = std::min<int64_t>(size - offset, GetChunkSize());
    // A chunk wholly beyond the stored end is valid and keeps its zeros. In a file of 2500 bytes,
    // the chunk at 2048 reads 452 and the one at 3072 none.
    if (stored <= 0) return true;
    const uint32_t count = static_cast<uint32_t>(stored);
    return z48PBinFile::Seek(offset, Begin) && z48PBinFile::Read(chunk, count) == count;
}

bool z48PCachedFileStream::StoreChunk(int64_t offset, const uint8_t* chunk) {
    const int64_t end = std::max(m_size, m_writeEnd);
    const uint32_t count = static_cast<uint32_t>(std::clamp<int64_t>(end - offset, 0, GetChunkSize()));
    return z48PBinFile::Seek(offset, Begin) && z48PBinFile::Write(chunk, count) == count;
}

bool z48PCachedFileStream::SetSize(int64_t /*size*/) {
    return Z48_ASSERT(false);
}

bool z48PCachedFileStream::Extend(int64_t count) {
    if (!IsOpen()) return false;
    // Only the count grows; nothing is written, and chunks loaded for the new part hold zeros.
    m_size += std::max<int64_t>(count, 0);
    m_position = m_size;
    return true;
}

bool z48PCachedFileStream::Seek(int64_t offset, int32_t origin) {
    if (origin == Begin) m_position = offset;
    if (origin == Current) m_position += offset;
    if (origin == End) m_position = m_size + offset;
    return true;
}

uint32_t z48PCachedFileStream::Read(void* buffer, uint32_t count) {
    if (count == 0) return 0;
    const int64_t left = std::max<int64_t>(m_size - m_position, 0);
    // Reading exactly up to the end does not set this; asking for one byte more does.
    m_metEnd = count > left;
    const uint32_t copied =
        CopyOut(m_position, static_cast<uint8_t*>(buffer), static_cast<uint32_t>(std::min<int64_t>(count, left)));
    m_position += copied;
    return copied;
}

uint32_t z48PCachedFileStream::Write(const void* buffer, uint32_t count) {
    if (!IsOpen() || !m_writable || count == 0 || m_position < 0) return 0;
    const uint8_t* from = static_cast<const uint8_t*>(buffer);
    uint32_t written;
    if (m_writeThrough) {
        written = z48PBinFile::Seek(m_position, Begin) ? z48PBinFile::Write(from, count) : 0;
        if (!z48PBinFile::Flush()) written = 0;
        // Only bytes the file has taken reach the chunks. They are not marked dirty, so they can
        // make room without being stored.
        Update(m_position, from, written);
    } else {
        // A chunk of this very write may have to make room, and is stored up to the end of the file.
        m_writeEnd = m_position + count;
        written = CopyIn(m_position, from, count);
        m_writeEnd = 0;
    }
    m_position += written;
    // Overwriting in the middle must not shorten the file.
    m_size = std::max(m_size, m_position);
    return written;
}

bool z48PChunkReader::Open(z48PStream* stream, uint32_t cacheSize, bool countsChunks, uint32_t chunkSize, float load) {
    m_stream = stream;
    m_position = 0;
    m_size = stream->GetSize();
    m_metEnd = false;
    // SetChunks keeps the chunks when the sizes are unchanged, and those would hold data of the
    // former stream.
    DropChunks();
    return SetChunks(cacheSize, countsChunks, chunkSize, load);
}

bool z48PChunkReader::LoadChunk(int64_t offset, uint8_t* chunk) {
    // Cut at the end, since a full last chunk would come up short and count as failed.
    const uint32_t count = static_cast<uint32_t>(std::clamp<int64_t>(m_size - offset, 0, GetChunkSize()));
    return m_stream->Seek(offset, z48PStream::Begin) && m_stream->Read(chunk, count) == count;
}

uint32_t z48PChunkReader::Read(void* buffer, uint32_t count) {
    const int64_t left = std::max<int64_t>(m_size - m_position, 0);
    m_metEnd = count > left;
    const uint32_t copied =
        CopyOut(m_position, static_cast<uint8_t*>(buffer), static_cast<uint32_t>(std::min<int64_t>(count, left)));
    m_position += copied;
    return copied;
}
