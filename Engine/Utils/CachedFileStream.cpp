/*
 * Serves reads of map files from a shared table of 4096-byte chunks. Read cuts a request at the
 * chunk borders, and GetChunk finds each chunk in the table or loads it from the file. A table
 * slot owns a fixed place in one block of memory, so an entry and its bytes go together.
 */
#include "Engine/Utils/CachedFileStream.h"

#include <algorithm>
#include <cstring>

#include "Platform/Core/Exception.h"
#include "Platform/IO/StreamBase.h"

bool CCachedFileStream::Resize(uint32_t chunks) {
    constexpr uint32_t kFewest = 3;
    constexpr float kLoad = 0.5f;
    TTable table;
    CMemBuffer bytes;
    // Table and memory are built aside and put in place together, so a failure leaves the old
    // ones. The memory follows the table's own count of slots, since GetBytes finds a chunk by the
    // place of its entry.
    if (chunks > 0 &&
        !(table.Init(std::max(chunks, kFewest), kLoad) && bytes.Resize(size_t{table.GetCount()} * kChunkSize))) {
        return false;
    }
    m_table = std::move(table);
    m_bytes.Swap(bytes);
    return true;
}

void CCachedFileStream::Clear() {
    for (TTable::TEntry& entry : m_table) {
        if (!entry.IsFree()) m_table.Remove(entry);
    }
}

const uint8_t* CCachedFileStream::GetChunk(const TFilePart& from, int64_t chunk, uint32_t size) {
    // The index has 24 bits of the key; a larger one would run into the file's number. That
    // reaches 16777216 chunks of 4096 bytes, or 64 GiB.
    if (chunk >> kIndexBits != 0) return nullptr;
    const uint64_t key = MakeKey(from.number, chunk);
    TTable::TEntry* entry = m_table.Find(key);
    // A chunk from the end of a file may be short. When more of it is wanted it is read again, as
    // the file may have grown.
    if (entry && entry->data.size >= size) {
        ++m_hits;
        return GetBytes(*entry);
    }
    if (!entry) {
        entry = m_table.Add(key, [](const TTable::TEntry&) { return true; });
        if (!entry) return nullptr;
        entry->data = {};
    }
    TChunk& held = entry->data;
    if (!held.reading.IsDue()) {
        z48PRetry::NoteRefusal();
        return nullptr;
    }
    const bool isRead = held.reading.Try([&] {
        // To the end of the file, not of the part: other parts share the chunk.
        const bool found = from.file->Seek(chunk * kChunkSize, z48PStream::Begin);
        held.size = found ? from.file->Read(GetBytes(*entry), kChunkSize) : 0;
        return held.size >= size;
    });
    if (isRead) {
        ++m_loads;
        return GetBytes(*entry);
    }
    // If another try is due at once the slot is given back; otherwise the entry stays, as it
    // remembers the wait.
    if (held.reading.IsDue()) m_table.Remove(*entry);
    return nullptr;
}

uint32_t CCachedFileStream::Read(const TFilePart& from, int64_t offset, std::span<uint8_t> to) {
    int64_t position = 0;
    if (!from || offset < 0 || __builtin_add_overflow(from.begin, offset, &position)) return 0;
    if (position < 0 || position >= from.end) return 0;
    to = to.first(static_cast<size_t>(std::min<int64_t>(from.end - position, static_cast<int64_t>(to.size()))));
    uint32_t copied = 0;
    while (copied < to.size()) {
        // Position 5000 lies in chunk 1 at 904, so at most 3192 bytes come from it; of 4000
        // wanted, 808 are left for chunk 2.
        const auto inChunk = static_cast<uint32_t>(position % kChunkSize);
        const uint32_t count = std::min(kChunkSize - inChunk, static_cast<uint32_t>(to.size()) - copied);
        const uint8_t* chunk = GetChunk(from, position / kChunkSize, inChunk + count);
        if (!chunk) {
            Z48_RAISE(excFileAccess, 0);
            break;
        }
        std::memcpy(to.data() + copied, chunk + inChunk, count);
        copied += count;
        position += count;
    }
    return copied;
}

void CCachedFileStream::DropRange(uint64_t file, int64_t begin, int64_t end) {
    for (TTable::TEntry& entry : m_table) {
        if (entry.IsFree() || entry.GetKey() >> kIndexBits != file) continue;
        const int64_t chunk = static_cast<int64_t>(entry.GetKey() & ((1u << kIndexBits) - 1)) * kChunkSize;
        // The end is exclusive: a range from 4096 to 8192 drops chunk 1 but neither 0 nor 2.
        if (chunk < end && chunk + kChunkSize > begin) m_table.Remove(entry);
    }
}

uint32_t ReadFilePart(const TFilePart& from, int64_t offset, std::span<uint8_t> to, CCachedFileStream* chunks) {
    if (chunks) return chunks->Read(from, offset, to);
    const bool isFound = from.file->Seek(from.begin + offset, z48PStream::Begin);
    return isFound ? from.file->Read(to.data(), static_cast<uint32_t>(to.size())) : 0;
}
