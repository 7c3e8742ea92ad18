// A cache of data that lie in the files of one folder, one file for each key.
//
// The cache knows which keys there are and which were used last; everything about entries and files it leaves to its
// observer. The number of its entries also bounds the number of files: when a new key needs an entry and none is free,
// the one used longest ago that may go loses its file. A lazy cache keeps all files instead, and looks for a key's file
// when it is asked for.
//
// Owners call it from one thread at a time.
#pragma once

#include <cstdint>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/IO/ChunkTable.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"

template <class Key, class Entry>
class z48PChunkCacheObserver {
public:
    virtual ~z48PChunkCacheObserver() = default;

    // An entry comes into use, and goes out of it. Its file stays.
    virtual bool CreateEntry(Entry& entry) = 0;
    virtual void ReleaseEntry(Entry& entry) = 0;
    // No entry of the map is left.
    virtual void ClearEntries(uint32_t mapId) = 0;
    virtual bool CanEvictEntry(Key key, Entry& entry) = 0;

    // The stream that holds the chunk. With create it is there to be added to; it stays locked until the commit.
    virtual z48PStream* GetChunkStream(Key key, Entry& entry, uint32_t chunk, bool lock, bool create) = 0;
    virtual bool CommitChunk(Key key, uint32_t chunk, Entry& entry, bool merge) = 0;

    virtual z48PWString GetFilePattern() = 0;
    virtual z48PWString GetFileName(Key key, uint32_t mapId) = 0;
    virtual bool ParseFileName(z48PWTextRef path, Key& key, uint32_t& mapId) = 0;
    virtual bool FileExists(Key key, uint32_t mapId) = 0;
    // Before the file of the key is deleted.
    virtual void OnFileDelete(Key key) = 0;

    virtual void AddUsedBytes(int64_t count) = 0;
    // A write came up short: the first time there may be something to delete, the second time the volume is full.
    virtual void MakeRoom() = 0;
    virtual void OnDiskFull() = 0;
};

template <class Key, class Entry>
class z48PChunkCache {
    using TTable = z48PChunkTable<Key, Entry>;

public:
    using TObserver = z48PChunkCacheObserver<Key, Entry>;
    using TNode = typename TTable::TEntry;  // its data is the observer's entry

    explicit z48PChunkCache(TObserver* observer) : m_pObserver(observer) {
        Z48_ASSERT_AS(m_pObserver, "m_pObserver != NULL");
    }
    ~z48PChunkCache() { Close(true); }
    z48PChunkCache(const z48PChunkCache&) = delete;
    z48PChunkCache& operator=(const z48PChunkCache&) = delete;

    // See z48PChunkTable::Init.
    bool Init(uint32_t count, float load) { return m_table.Init(count, load); }
    const TTable& GetTable() const { return m_table; }
    void SetFolder(z48PWTextRef folder) { m_folder.Assign(folder); }
    const z48PWString& GetFolder() const { return m_folder; }
    void SetLazy(bool lazy) { m_lazy = lazy; }

    // Takes up the files of the map, which is not 0. What is no file of any map is deleted.
    bool Open(uint32_t mapId);
    // The files stay. With free the memory goes, too.
    void Close(bool free);
    uint32_t GetMapId() const { return m_mapId; }  // 0 when closed

    // The node of the key. False when it is new, or when none could be had: then it is null.
    bool GetEntry(Key key, TNode*& node);
    // The same with the entry created. False when there is none.
    bool Register(Key key, TNode*& node);
    // What is known already, or null.
    TNode* Lookup(Key key) { return m_table.Find(key); }
    // Frees the node, whose entry has been released.
    void Forget(TNode& node) { m_table.Remove(node); }
    // A lazy cache looks for the file, too.
    TNode* Find(Key key);

    // Where the next chunk of the key would begin, or -1.
    int64_t GetWritePosition(Key key, uint32_t chunk);
    // Adds data at the end of the key's file; the last part of a chunk commits it.
    bool ChunkCacheAdd(Key key, uint32_t chunk, const void* data, uint32_t size, bool commit, bool merge);
    // Answers the size of the file, 0 when none was deleted.
    int64_t DeleteEntryFile(Key key, TNode* node);

private:
    bool CanEvict(TNode& node);
    z48PStream* OpenEnd(Key key, uint32_t chunk, TNode*& node);
    bool Write(z48PStream& stream, const void* data, uint32_t size);

    TTable m_table;
    z48PWString m_folder;
    uint32_t m_mapId = 0;
    bool m_lazy = false;
    TObserver* m_pObserver;
};

template <class Key, class Entry>
bool z48PChunkCache<Key, Entry>::Open(uint32_t mapId) {
    if (m_mapId != 0) Close(false);
    m_mapId = mapId;
    if (m_lazy) return true;
    z48PDirList files(m_folder);
    for (files.AddFolder(m_pObserver->GetFilePattern(), true); files.GetName(); files.Next()) {
        const z48PWTextRef path = files.GetName();
        Key key{};
        uint32_t owner = 0;
        TNode* node = nullptr;
        const bool known = m_pObserver->ParseFileName(path, key, owner);
        if (known && (owner != mapId || Register(key, node))) continue;
        z48PFileUtils::DeleteFile(path);
    }
    return true;
}

template <class Key, class Entry>
void z48PChunkCache<Key, Entry>::Close(bool free) {
    if (m_table.GetCount() == 0) return;
    for (TNode& node : m_table) {
        if (node.IsFree()) continue;
        m_pObserver->ReleaseEntry(node.data);
        m_table.Remove(node);
    }
    if (free) m_table.Init(0, 1);
    m_pObserver->ClearEntries(m_mapId);
    m_mapId = 0;
}

template <class Key, class Entry>
bool z48PChunkCache<Key, Entry>::CanEvict(TNode& node) {
    if (!m_pObserver->CanEvictEntry(node.GetKey(), node.data)) return false;
    if (m_lazy) {
        m_pObserver->ReleaseEntry(node.data);
    } else {
        DeleteEntryFile(node.GetKey(), &node);
    }
    return true;
}

template <class Key, class Entry>
int64_t z48PChunkCache<Key, Entry>::DeleteEntryFile(Key key, TNode* node) {
    if (node) m_pObserver->ReleaseEntry(node->data);
    m_pObserver->OnFileDelete(key);
    const z48PWString path = m_pObserver->GetFileName(key, m_mapId);
    const int64_t size = z48PFileUtils::GetFileSize(path);
    if (size < 0 || !z48PFileUtils::DeleteFile(path)) return 0;
    m_pObserver->AddUsedBytes(-size);
    return size;
}

template <class Key, class Entry>
bool z48PChunkCache<Key, Entry>::GetEntry(Key key, TNode*& node) {
    node = m_table.Find(key);
    if (node) return true;
    node = m_table.Add(key, [this](TNode& old) { return CanEvict(old); });
    return false;
}

template <class Key, class Entry>
bool z48PChunkCache<Key, Entry>::Register(Key key, TNode*& node) {
    if (GetEntry(key, node)) return true;
    if (!node) return false;
    if (m_pObserver->CreateEntry(node->data)) return true;
    m_table.Remove(*node);
    node = nullptr;
    return false;
}

template <class Key, class Entry>
typename z48PChunkCache<Key, Entry>::TNode* z48PChunkCache<Key, Entry>::Find(Key key) {
    TNode* node = Lookup(key);
    if (!node && m_lazy && m_pObserver->FileExists(key, m_mapId)) Register(key, node);
    return node;
}

// The stream of the key at its end.
template <class Key, class Entry>
z48PStream* z48PChunkCache<Key, Entry>::OpenEnd(Key key, uint32_t chunk, TNode*& node) {
    z48PStream* stream =
        Register(key, node) ? m_pObserver->GetChunkStream(key, node->data, chunk, true, true) : nullptr;
    if (!stream) {
        Z48_RAISE(excMemory, 0);
        return nullptr;
    }
    if (stream->SeekToEnd()) return stream;
    Z48_RAISE(excFileSeek, 0);
    return nullptr;
}

template <class Key, class Entry>
int64_t z48PChunkCache<Key, Entry>::GetWritePosition(Key key, uint32_t chunk) {
    TNode* node = nullptr;
    z48PStream* stream = OpenEnd(key, chunk, node);
    return stream ? stream->Tell() : -1;
}

template <class Key, class Entry>
bool z48PChunkCache<Key, Entry>::Write(z48PStream& stream, const void* data, uint32_t size) {
    const int64_t position = stream.Tell();
    if (stream.Write(data, size) == size) return true;
    m_pObserver->MakeRoom();
    if (stream.Seek(position, z48PStream::Begin) && stream.Write(data, size) == size) return true;
    m_pObserver->OnDiskFull();
    return false;
}

template <class Key, class Entry>
bool z48PChunkCache<Key, Entry>::ChunkCacheAdd(Key key, uint32_t chunk, const void* data, uint32_t size, bool commit,
                                               bool merge) {
    TNode* node = nullptr;
    z48PStream* stream = OpenEnd(key, chunk, node);
    if (!stream) return false;
    bool added = Write(*stream, data, size);
    if (added) {
        m_pObserver->AddUsedBytes(size);
        added = !commit || m_pObserver->CommitChunk(key, chunk, node->data, merge);
    }
    if (!added) Z48_RAISE(excFileWrite, 0);
    return added;
}
