/*
 * Serves reads and writes from one window of the file in memory, with a position and a size of its
 * own. MoveWindow writes changes back and loads another part when a request leaves the window;
 * requests longer than the window go directly to the file after PrepareDirect. The position of the
 * base file is left wherever the last transfer ended, so each transfer seeks first. Written data
 * may reach the file only when the window moves, or at Flush or Close, and errors show up there.
 */
#include "Platform/IO/BufferedFile.h"

#include <algorithm>
#include <cstring>

#include "Platform/Core/Exception.h"
#include "Platform/Core/System.h"
#include "Platform/IO/FileUtils.h"

namespace {

constexpr uint32_t kBlock = z48PSystem::GetSectorSize();

}  // namespace

bool z48PBufferedBinFile::Open(z48PWTextRef path, EMode mode, uint32_t windowSize) {
    Close();
    // The window reads what it is to change.
    if (mode == Create) mode = CreateReadWrite;
    const bool append = mode == Append;
    // Appending only means starting at the end: the file is opened for reading as well, and a
    // later Seek may go back and overwrite.
    if (append) mode = z48PFileUtils::GetFileSize(path) < 0 ? CreateReadWrite : ReadWrite;
    if (!z48PBinFile::Open(path, mode)) return false;
    m_fileSize = z48PBinFile::GetSize();
    const bool hasWindow = z48std::TryResize(m_window, std::max(windowSize, 2 * kBlock));
    if (!hasWindow) Z48_RAISE(excMemory, 0);
    if (m_fileSize < 0 || !hasWindow) {
        Close();
        return false;
    }
    m_writable = mode != ReadOnly;
    if (append) m_position = m_fileSize;
    return true;
}

bool z48PBufferedBinFile::Close() {
    // This needs the file still open. The result is kept, since the window is dropped and the file
    // closed even when it fails.
    const bool written = WriteBack();
    DropWindow();
    m_fileSize = m_position = 0;
    return z48PBinFile::Close() && written;
}

bool z48PBufferedBinFile::Flush() {
    return WriteBack() && z48PBinFile::Flush();
}

void z48PBufferedBinFile::DropWindow() {
    m_windowStart = m_windowEnd = 0;
    m_loaded = 0;
    m_dirty = false;
}

bool z48PBufferedBinFile::WriteBack() {
    if (!m_dirty) return true;
    // On failure the window stays dirty, so a later call tries again.
    if (!z48PBinFile::Seek(m_windowStart, Begin) || z48PBinFile::Write(m_window.data(), m_loaded) != m_loaded) {
        return false;
    }
    m_dirty = false;
    return true;
}

bool z48PBufferedBinFile::MoveWindow(uint32_t count) {
    const int64_t capacity = static_cast<int64_t>(m_window.size());
    const int64_t end = m_position + count;
    if (m_windowStart <= m_position && end <= m_windowEnd) return true;
    // The changes must be in the file before the load, as the new window may overlap them and
    // m_fileSize already counts them.
    if (!WriteBack()) return false;
    DropWindow();
    // Around the position, or with the request at its end when that is longer than half a window.
    const int64_t start = std::max<int64_t>(0, count > capacity / 2 ? end - capacity : m_position - capacity / 2);
    const int64_t aligned = start / kBlock * kBlock;
    // With blocks of 512, a window of 4096 and position 10000, a request for 100 bytes starts at
    // 7952, aligned to 7680. One for 4000 starts at 9904; aligned to 9728 the window would end at
    // 13824, short of 14000, so 9904 stays.
    m_windowStart = aligned + capacity >= end ? aligned : start;
    const uint32_t load = static_cast<uint32_t>(std::clamp<int64_t>(m_fileSize - m_windowStart, 0, capacity));
    if (load > 0 && (!z48PBinFile::Seek(m_windowStart, Begin) || z48PBinFile::Read(m_window.data(), load) != load)) {
        return false;
    }
    m_loaded = load;
    // This is set last, so that after a failed load the window covers nothing.
    m_windowEnd = m_windowStart + capacity;
    return true;
}

// For requests that are longer than the window.
bool z48PBufferedBinFile::PrepareDirect(uint32_t count, bool write) {
    const bool touched = m_windowStart <= m_position + count && m_position <= m_windowEnd;
    // A direct read needs the changes of the window in the file. A direct write also makes the
    // window stale, so it is dropped.
    if (touched && !WriteBack()) return false;
    if (touched && write) DropWindow();
    return z48PBinFile::Seek(m_position, Begin);
}

uint32_t z48PBufferedBinFile::Read(void* buffer, uint32_t count) {
    if (m_position < 0 || m_position >= m_fileSize) return 0;
    count = static_cast<uint32_t>(std::min<int64_t>(count, m_fileSize - m_position));
    if (count > m_window.size()) {
        count = PrepareDirect(count, false) ? z48PBinFile::Read(buffer, count) : 0;
    } else {
        if (count == 0 || !MoveWindow(count)) return 0;
        std::memcpy(buffer, m_window.data() + (m_position - m_windowStart), count);
    }
    m_position += count;
    return count;
}

bool z48PBufferedBinFile::ReadValue(void* value, uint32_t width) {
    // A value cut off by the end of the file leaves the position where it was.
    return m_fileSize - m_position >= width && Read(value, width) == width;
}

uint32_t z48PBufferedBinFile::Write(const void* buffer, uint32_t count) {
    if (count == 0 || m_position < 0 || !m_writable || !IsOpen()) return 0;
    if (count > m_window.size()) {
        count = PrepareDirect(count, true) ? z48PBinFile::Write(buffer, count) : 0;
    } else {
        if (!MoveWindow(count)) return 0;
        const uint32_t at = static_cast<uint32_t>(m_position - m_windowStart);
        // Seek can place the position past the data. With 100 bytes loaded and a write at 150,
        // bytes 100 to 149 become 0 instead of leftovers from an earlier window.
        if (at > m_loaded) std::memset(m_window.data() + m_loaded, 0, at - m_loaded);
        std::memcpy(m_window.data() + at, buffer, count);
        m_loaded = std::max(m_loaded, at + count);
        m_dirty = true;
    }
    m_position += count;
    m_fileSize = std::max(m_fileSize, m_position);
    return count;
}

bool z48PBufferedBinFile::Seek(int64_t offset, int32_t origin) {
    switch (origin) {
        case Begin:
            break;
        case Current:
            offset += m_position;
            break;
        case End:
            offset += m_fileSize;
            break;
        default:
            return false;
    }
    if (!IsOpen()) return false;
    const bool inWindow = m_windowStart <= offset && offset < m_windowEnd;
    // With a window from 0 to 1024 on a file of 100 bytes, 500 stays 500 but 5000 becomes 100.
    // Both succeed, so only Tell shows the difference.
    m_position = inWindow ? offset : std::min(offset, m_fileSize);
    return true;
}

int64_t z48PBufferedBinFile::GetSize() const {
    return m_fileSize;
}

bool z48PBufferedBinFile::SetSize(int64_t /*size*/) {
    return false;
}

int64_t z48PBufferedBinFile::Tell() const {
    return m_position;
}

bool z48PBufferedBinFile::IsEOF() const {
    return m_position >= m_fileSize || !IsOpen();
}
