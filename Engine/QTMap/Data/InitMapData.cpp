/*
 * Holds one package in memory as a byte of content bits and a run of blocks, and walks through the
 * blocks with a cursor. The Load overloads end in the one that fills the buffer and sets the
 * cursor to its start; GetNextData then moves on by a block per call, so blocks must be fetched in
 * their stored order.
 */
#include "Engine/QTMap/Data/InitMapData.h"

#include "Platform/Core/Log.h"
#include "Platform/IO/DirList.h"
#include "Platform/IO/FileUtils.h"

namespace {

// Of a file "12_105.map".
uint32_t GetVersion(z48PWTextRef path) {
    z48PWString title(path);
    z48PFileUtils::GetFileTitle(title);
    uint32_t version = 0;
    // "12_105" gives 1, 10, 105. Another character among the digits makes the version 0, which
    // ranks the file behind those with a higher number.
    for (const char16_t digit : title.View().substr(title.View().find(u'_') + 1)) {
        if (digit < u'0' || digit > u'9') return 0;
        version = 10 * version + (digit - u'0');
    }
    return version;
}

}  // namespace

bool CInitMapData::Load(z48PWTextRef folder, uint32_t mapId) {
    if (z48PFileUtils::GetFileSize(folder) < 0) {
        Z48_LOG(Error, "Invalid path for tiles cache!");
        return false;
    }
    z48PWString pattern;
    pattern.Format(u"%u_*.map", mapId);
    z48PDirList files(folder);
    files.AddFolder(pattern, true);
    const char16_t* newest = nullptr;
    for (; files.GetName(); files.Next()) {
        if (!newest || GetVersion(files.GetName()) > GetVersion(newest)) newest = files.GetName();
    }
    z48PBinFile file;
    return newest && file.Open(newest, z48PBinFile::ReadOnly) && Load(file);
}

// An empty file can be read, and has no contents.
bool CInitMapData::Load(z48PStream& from) {
    uint8_t contents = 0;
    return (from.GetRemaining() == 0 || from.Read(contents)) && Load(contents, from);
}

bool CInitMapData::Load(uint8_t contents, z48PStream& blocks) {
    const int64_t size = blocks.GetRemaining();
    // Read takes a 32-bit count, hence the upper limit.
    if (size < 0 || size > UINT32_MAX || !m_bytes.Resize(static_cast<size_t>(size))) return false;
    if (blocks.Read(m_bytes.GetData(), static_cast<uint32_t>(size)) != size) return false;
    m_contents = contents;
    // The cursor points into the buffer, so it has to be set again after the buffer was resized.
    GoToBegin();
    return true;
}

void CInitMapData::GoToBegin() {
    m_next = {m_bytes.GetData(), m_bytes.GetSize()};
}

bool CInitMapData::GetNextData(std::span<const uint8_t>& data) {
    // The inner read takes the length, the outer one that many bytes.
    data = m_next.ReadBytes(m_next.Read<uint32_t>());
    if (!m_next.Ok()) Z48_RAISE(excFileRead, 0);
    return m_next.Ok();
}

bool CInitMapData::Save(z48PWTextRef folder, uint32_t mapId, uint32_t version) const {
    z48PWString path;
    path.Format(u"%s%u_%u.map", folder, mapId, version);
    z48PFileReplacement file(path);
    if (!file.IsOpen()) {
        Z48_RAISE(excFileOpen, 0);
        return false;
    }
    const auto size = static_cast<uint32_t>(m_bytes.GetSize());
    if (file.GetFile().Write(m_contents) && file.GetFile().Write(m_bytes.GetData(), size) == size && file.Commit()) {
        return true;
    }
    Z48_RAISE(excFileWrite, 0);
    return false;
}
