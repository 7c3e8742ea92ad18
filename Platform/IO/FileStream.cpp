#include "Platform/IO/FileStream.h"

#include <fcntl.h>
#include <stdio_ext.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <utility>

#include "Platform/Core/Assert.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/Retry.h"
#include "Platform/Core/System.h"
#include "Platform/Core/TryStep.h"
#include "Platform/IO/ActiveFiles.h"
#include "Platform/IO/FileUtils.h"
#include "Platform/IO/SystemPath.h"

// Maps and tile caches may be larger than 2 GB. A 32-bit build has to be told so (_FILE_OFFSET_BITS).
static_assert(sizeof(off_t) == sizeof(int64_t));

namespace {

// Null for what is no mode. Handles are not passed on to processes that the engine starts.
const char* GetModeText(z48PBinFile::EMode mode) {
    switch (mode) {
        case z48PBinFile::ReadOnly:
            return "rbe";
        case z48PBinFile::Create:
            return "wbe";
        case z48PBinFile::ReadWrite:
            return "r+be";
        case z48PBinFile::CreateReadWrite:
            return "w+be";
        case z48PBinFile::Append:
            return "abe";
    }
    return nullptr;
}

// What another card has under that name is none of the stream's: it waits for its own one.
bool IsLeftFile(const z48PBinFile& stream, std::FILE* handle) {
    if (z48Platform::IsLeftFile(stream, z48PFileStamp::Of(fileno(handle)))) return true;
    z48PRetry::NoteRefusal();
    Z48_RAISE(excFileOpen, ESTALE);
    return false;
}

}  // namespace

bool z48PBinFile::Open(z48PWTextRef path, EMode mode, uint32_t bufferSize) {
    return OpenFile(path, mode, bufferSize);
}

bool z48PBinFile::OpenFile(z48PWTextRef path, EMode mode, uint32_t bufferSize) {
    if (path.size() == 0 || path.View().back() == u'/') return false;
    CloseFile();
    if (!GetModeText(mode)) {
        Z48_RAISE(excInvalidValue, 0);
        return false;
    }
    {
        z48PMutexLock lock(m_lock);
        m_path = path;
        m_mode = mode;
        m_bufferSize = bufferSize;
        m_lostWrite = false;
        if (!OpenHandle()) return false;
        m_open = true;
    }
    // One that nobody could suspend or close must not stay open.
    const bool isListed = z48PTryStep([this] { z48Platform::RegisterActiveFile(this); });
    if (!isListed) CloseFile();
    return isListed;
}

bool z48PBinFile::OpenHandle() {
    m_handle = std::fopen(z48PSystemPath(m_path).c_str(), GetModeText(m_mode));
    struct stat status;
    if (m_handle && fstat(fileno(m_handle), &status) == 0 && S_ISDIR(status.st_mode)) {
        CloseHandle();
        errno = EISDIR;
    }
    if (!m_handle) {
        const int error = errno;
        if (!z48PFileUtils::IsMissing(m_path)) z48PRetry::NoteRefusal();
        Z48_RAISE(excFileOpen, error);
        if (m_mode != ReadOnly) z48PFileUtils::CheckStorageFull(error, m_path);
        return false;
    }
    if (!SetBuffer()) {
        CloseHandle();
        return false;
    }
    // The stream has a lock of its own, so the C library need not lock at every value.
    __fsetlocking(m_handle, FSETLOCKING_BYCALLER);
    // Once it has sought, the C library knows its position without asking the system.
    fseeko(m_handle, 0, m_mode == Append ? SEEK_END : SEEK_SET);
    m_last = ELast::Neither;
    return true;
}

bool z48PBinFile::SetBuffer() {
    if (m_bufferSize == 0) return true;
    const bool isBuffered = m_bufferSize != kUnbuffered;
    if (isBuffered && !z48std::TryResize(m_buffer, m_bufferSize)) return false;
    if (std::setvbuf(m_handle, m_buffer.data(), isBuffered ? _IOFBF : _IONBF, m_buffer.size()) == 0) return true;
    Z48_RAISE(excFileAccess, errno);
    return false;
}

bool z48PBinFile::CloseHandle() {
    std::FILE* handle = std::exchange(m_handle, nullptr);
    if (!handle || std::fclose(handle) == 0) return true;
    ReportLostWrite();
    return false;
}

bool z48PBinFile::CloseFile() {
    {
        // Waits for another thread that is closing it, so that the stream can be destroyed afterwards.
        z48PMutexLock lock(m_lock);
        if (!m_open) return false;
    }
    // First of all, so that nobody suspends what is being closed.
    z48Platform::UnregisterActiveFile(this);
    z48PMutexLock lock(m_lock);
    if (!m_open.exchange(false)) return false;
    m_suspended = false;
    return CloseHandle() && !m_lostWrite;
}

bool z48PBinFile::Close() {
    return CloseFile();
}

z48PWString z48PBinFile::GetPath() const {
    z48PMutexLock lock(m_lock);
    return m_path;
}

bool z48PBinFile::HasPath(z48PWTextRef path) const {
    z48PMutexLock lock(m_lock);
    return m_path == path;
}

bool z48PBinFile::IsSuspended() const {
    z48PMutexLock lock(m_lock);
    return m_suspended;
}

bool z48PBinFile::Reserve(int64_t offset, int64_t count) {
    z48PMutexLock lock(m_lock);
    if (!EnsureOpen()) return false;
    // Some storages can't reserve.
    if (fallocate(fileno(m_handle), FALLOC_FL_KEEP_SIZE, offset, count) == 0 || errno != ENOSPC) return true;
    z48PFileUtils::CheckStorageFull(ENOSPC, m_path);
    return false;
}

bool z48PBinFile::Suspend() {
    z48PMutexLock lock(m_lock);
    if (!m_handle) return true;
    m_savedPosition = z48PBinFile::Tell();
    // What has been written must not be emptied when the file is opened again.
    if (m_mode == Create || m_mode == CreateReadWrite) m_mode = ReadWrite;
    m_suspended = true;
    const bool isWritten = std::fflush(m_handle) == 0;
    if (!isWritten) ReportLostWrite();
    z48Platform::LeaveFile(*this, z48PFileStamp::Of(fileno(m_handle)), m_mode == ReadOnly);
    return CloseHandle() && isWritten;
}

bool z48PBinFile::Resume(z48PWTextRef newPath) {
    z48PMutexLock lock(m_lock);
    if (!newPath.IsNull()) {
        m_path = newPath;
        z48Platform::ForgetLeftFile(*this);
    }
    if (!m_suspended) return true;
    if (!OpenHandle()) return false;
    m_suspended = !IsLeftFile(*this, m_handle) || !SeekHandle(m_savedPosition, SEEK_SET);
    if (m_suspended) CloseHandle();
    return !m_suspended;
}

bool z48PBinFile::EnsureOpen() const {
    // To its users a suspended stream is as open as any other.
    return m_handle || (m_suspended && const_cast<z48PBinFile*>(this)->Resume());
}

bool z48PBinFile::IsInStorageFolder() const {
    z48PWText<PATH_MAX> folder;  // the card may go without memory, too
    const z48PSystem* system = z48Platform::GetSystem();
    if (!system || !system->GetPath(3, folder) || folder.IsEmpty()) return false;
    z48PMutexLock lock(m_lock);
    return m_path.Find(folder) >= 0;
}

bool z48PBinFile::Prepare(ELast next) {
    if (!EnsureOpen()) return false;
    if (m_last != next && m_last != ELast::Neither && !SeekHandle(0, SEEK_CUR)) return false;
    m_last = next;
    return true;
}

bool z48PBinFile::SeekHandle(int64_t offset, int32_t origin) {
    if (fseeko(m_handle, offset, origin) == 0) {
        m_last = ELast::Neither;
        return true;
    }
    // The C library writes what is pending before it moves.
    const int error = errno;
    if (m_last == ELast::Write && std::ferror(m_handle)) ReportLostWrite();
    if (error != EINVAL) z48PRetry::NoteRefusal();  // there is no such place in any file
    Z48_RAISE(excFileSeek, error);
    return false;
}

void z48PBinFile::ReportLostWrite() {
    const int error = errno;
    m_lostWrite = true;
    z48PRetry::NoteRefusal();
    Z48_RAISE(excFileWrite, error);
    z48PFileUtils::CheckStorageFull(error, m_path);
}

uint32_t z48PBinFile::Read(void* buffer, uint32_t count) {
    z48PMutexLock lock(m_lock);
    if (count == 0 || !Prepare(ELast::Read)) return 0;
    const size_t read = std::fread(buffer, 1, count, m_handle);
    if (read < count && !std::feof(m_handle)) z48PRetry::NoteRefusal();
    return static_cast<uint32_t>(read);
}

uint32_t z48PBinFile::Write(const void* buffer, uint32_t count) {
    z48PMutexLock lock(m_lock);
    if (count == 0 || !Prepare(ELast::Write)) return 0;
    const size_t written = std::fwrite(buffer, 1, count, m_handle);
    if (written != count) ReportLostWrite();
    return static_cast<uint32_t>(written);
}

bool z48PBinFile::Flush() {
    z48PMutexLock lock(m_lock);
    if (!EnsureOpen()) return false;
    // The C library also remembers reads that have failed.
    if (std::fflush(m_handle) == 0 && !(m_lostWrite && std::ferror(m_handle))) return true;
    ReportLostWrite();
    std::clearerr(m_handle);
    return false;
}

bool z48PBinFile::Sync() {
    if (!Flush()) return false;
    z48PMutexLock lock(m_lock);
    if (m_lostWrite || !EnsureOpen()) return false;
    if (fsync(fileno(m_handle)) == 0) return true;
    ReportLostWrite();
    return false;
}

bool z48PBinFile::Seek(int64_t offset, int32_t origin) {
    static_assert(SEEK_SET == Begin && SEEK_CUR == Current && SEEK_END == End);
    z48PMutexLock lock(m_lock);
    return EnsureOpen() && SeekHandle(offset, origin);
}

int64_t z48PBinFile::Tell() const {
    z48PMutexLock lock(m_lock);
    if (!EnsureOpen()) return 0;
    const int64_t position = ftello(m_handle);
    if (position >= 0) return position;
    z48PRetry::NoteRefusal();
    Z48_RAISE(excFileSeek, errno);
    return -1;
}

int64_t z48PBinFile::GetSize() const {
    z48PMutexLock lock(m_lock);
    if (!EnsureOpen()) return 0;
    struct stat status;
    if (fstat(fileno(m_handle), &status) != 0) {
        z48PRetry::NoteRefusal();
        Z48_RAISE(excFileSeek, errno);
        return -1;
    }
    // What was written last may still be in the buffer. It ends at the position.
    return m_last == ELast::Write ? std::max<int64_t>(status.st_size, z48PBinFile::Tell()) : status.st_size;
}

bool z48PBinFile::SetSize(int64_t size) {
    if (!Z48_ASSERT_AS(size >= 0, "nSize >= 0") || !Flush()) return false;
    z48PMutexLock lock(m_lock);
    if (!EnsureOpen()) return false;
    if (ftruncate(fileno(m_handle), size) != 0) {
        z48PRetry::NoteRefusal();
        Z48_RAISE(excFileSeek, errno);
        return false;
    }
    return SeekHandle(size, SEEK_SET);
}

bool z48PBinFile::Extend(int64_t count) {
    static constexpr uint8_t kZeros[4096] = {};
    if (!SeekToEnd()) return false;
    while (count > 0) {
        const uint32_t part = static_cast<uint32_t>(std::min<int64_t>(count, sizeof kZeros));
        if (Write(kZeros, part) != part) return false;
        count -= part;
    }
    return true;
}

bool z48PBinFile::IsEOF() const {
    z48PMutexLock lock(m_lock);
    // A file that cannot be read any more has ended too, or its readers would never stop.
    return !EnsureOpen() || std::feof(m_handle) || std::ferror(m_handle);
}
