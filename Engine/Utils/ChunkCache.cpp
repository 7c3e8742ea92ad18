/*
 * Keeps a table of the chunk files that belong to one open map and adds data at their ends. Open
 * fills the table from the folder, Register finds or makes an entry, and OpenEnd gets its stream
 * from the observer for writing. When the table wants to reuse a slot, CanEvict lets the observer
 * decide and then deletes the old entry's file. The folder's count of used bytes follows what is
 * written and deleted.
 */
#include "Engine/Utils/ChunkCache.h"

#include "Platform/Core/Exception.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"

void z48PChunkCache::Open(uint32_t mapId) {
    if (m_mapId != 0) Close(false);
    m_mapId = mapId;
    z48PDirList files(m_folder.GetPath());
    for (files.AddFolder(z48PWString(u"*.") + kExtension, true); files.GetName(); files.Next()) {
        const z48PWTextRef path = files.GetName();
        uint32_t key = 0, owner = 0;
        const bool isKnown = ParseFileName(path, key, owner);
        // Files of other maps stay. A file whose name can't be parsed, or for which the table has
        // no slot, is deleted.
        if (isKnown && (owner != mapId || Register(key))) continue;
        z48PFileUtils::DeleteFile(path);
    }
}

void z48PChunkCache::Close(bool free) {
    if (m_table.GetCount() == 0) return;
    for (TNode& node : m_table) {
        if (node.IsFree()) continue;
        m_observer.ReleaseEntry(node.data);
        m_table.Remove(node);
    }
    if (free) m_table.Init(0, 1);
    m_mapId = 0;
}

bool z48PChunkCache::CanEvict(TNode& node) {
    if (!m_observer.CanEvictEntry(node.GetKey(), node.data)) return false;
    DeleteEntryFile(node);
    return true;
}

void z48PChunkCache::DeleteEntryFile(TNode& node) {
    m_observer.ReleaseEntry(node.data);
    m_observer.OnFileDelete(node.GetKey());
    const z48PWString path = GetFileName(node.GetKey());
    // The size has to be taken before the file is gone, and it is subtracted only once the
    // deletion has succeeded.
    const int64_t size = z48PFileUtils::GetFileSize(path);
    if (size >= 0 && z48PFileUtils::DeleteFile(path)) m_folder.AddUsedBytes(-size);
}

// True means that the entry was there already. After false the node is new, or null when no slot
// could be had.
bool z48PChunkCache::GetEntry(uint32_t key, TNode*& node) {
    node = m_table.Find(key);
    if (node) return true;
    node = m_table.Add(key, [this](TNode& old) { return CanEvict(old); });
    // A new number keeps chunks that were cached under an earlier one from being taken for this
    // file's.
    if (node) node->data = {.number = TFilePart::NewNumber()};
    return false;
}

auto z48PChunkCache::Register(uint32_t key) -> TNode* {
    TNode* node = nullptr;
    if (!GetEntry(key, node) && node) node->data.hasFile = true;
    return node;
}

// --- Writing

z48PStream* z48PChunkCache::OpenEnd(uint32_t key, uint32_t tile, TNode*& node) {
    node = Register(key);
    z48PStream* const stream = node ? m_observer.GetChunkStream(key, node->data, tile) : nullptr;
    if (!stream) {
        Z48_RAISE(excMemory, 0);
        return nullptr;
    }
    if (stream->SeekToEnd()) return stream;
    Z48_RAISE(excFileSeek, 0);
    return nullptr;
}

int64_t z48PChunkCache::GetWritePosition(uint32_t key, uint32_t tile) {
    TNode* node = nullptr;
    const z48PStream* const stream = OpenEnd(key, tile, node);
    return stream ? stream->Tell() : -1;
}

// Where it comes up short there may be something to delete. After the second time the volume is full.
bool z48PChunkCache::Write(z48PStream& stream, std::span<const uint8_t> data) {
    const auto size = static_cast<uint32_t>(data.size());
    const int64_t position = stream.Tell();
    if (stream.Write(data.data(), size) == size) return true;
    m_folder.MakeRoom(true);
    // The failed write may have left a part behind, so the second try starts again at the old
    // position.
    if (stream.Seek(position, z48PStream::Begin) && stream.Write(data.data(), size) == size) return true;
    m_folder.GetOnlineMode().EndOnlineMode();
    m_folder.GetOnlineMode().NotifyOnlineModeFailed(IOnlineMode::TFailure::NoSpaceForTiles);
    return false;
}

bool z48PChunkCache::ChunkCacheAdd(uint32_t key, uint32_t tile, std::span<const uint8_t> data, bool commit,
                                   bool merge) {
    TNode* node = nullptr;
    z48PStream* const stream = OpenEnd(key, tile, node);
    if (!stream) return false;
    bool isAdded = Write(*stream, data);
    if (isAdded) {
        // Counted before the commit, as the bytes are in the file even when that fails.
        m_folder.AddUsedBytes(static_cast<int64_t>(data.size()));
        isAdded = !commit || m_observer.CommitChunk(tile, node->data, merge);
    }
    if (!isAdded) Z48_RAISE(excFileWrite, 0);
    return isAdded;
}
