// A stream over a file, on the C library's buffered files.
//
// Every open file stands in the platform's list of open files. When the storage card is about to go away the platform
// suspends those that lie on it: the handle is closed, path, mode and position are kept, and the next operation of any
// kind opens the file again where it was. Its readers never notice.
//
// A stream serves one thread at a time, but the platform may suspend, move or close it from another meanwhile: that
// waits until the current operation ends. The lock of the list of open files comes before that of a stream, so a stream
// enters and leaves the list, and calls its virtual operations, without holding its own.
#pragma once

#include <atomic>
#include <cstdio>

#include "Platform/Core/ThreadSync.h"
#include "Platform/Core/Z48Std.h"
#include "Platform/IO/StreamBase.h"
#include "Platform/Text/DString.h"

class z48PBinFile : public z48PStream {
public:
    enum EMode : int32_t {
        ReadOnly = 2,
        Create = 3,  // or empties an existing file; for writing
        ReadWrite = 4,
        CreateReadWrite = 5,
        Append = 6,
    };
    static constexpr uint32_t kUnbuffered = 0xFFFFFFFF;

    z48PBinFile() = default;
    z48PBinFile(z48PWTextRef path, EMode mode) { OpenFile(path, mode, 0); }
    z48PBinFile(const z48PBinFile&) = delete;
    z48PBinFile& operator=(const z48PBinFile&) = delete;
    ~z48PBinFile() override { CloseFile(); }

    // A buffer size of 0 leaves the choice to the C library.
    virtual bool Open(z48PWTextRef path, EMode mode, uint32_t bufferSize = 0);
    // Hands what was written to the system. False when the volume did not take it.
    virtual bool Flush();
    // Waits until the file is safe on the storage. False when anything written since it was opened is missing.
    bool Sync();

    z48PWString GetPath() const;
    bool HasPath(z48PWTextRef path) const;  // takes no memory
    // Sets room aside on the storage and leaves the size as it is. False only when there is none.
    bool Reserve(int64_t offset, int64_t count);

    bool Suspend();
    // With a path the stream goes on in that file.
    bool Resume(z48PWTextRef newPath = nullptr);
    bool IsSuspended() const;
    // For a caller that does several of these in one step.
    z48PMutex& GetLock() const Z48_RETURN_CAPABILITY(m_lock) { return m_lock; }
    bool IsInStorageFolder() const;

    // False when anything written since the file was opened is missing in it.
    bool Close() override;
    bool IsOpen() const override { return m_open.load(std::memory_order_relaxed); }
    EType GetType() const override { return EType::File; }
    int64_t GetSize() const override;
    bool SetSize(int64_t size) override;
    bool Extend(int64_t count) override;
    bool Seek(int64_t offset, int32_t origin) override;
    int64_t Tell() const override;
    // Only after a read has met the end.
    bool IsEOF() const override;

    using z48PStream::Read;
    using z48PStream::Write;
    uint32_t Read(void* buffer, uint32_t count) override;
    uint32_t Write(const void* buffer, uint32_t count) override;

private:
    enum class ELast : uint8_t { Neither, Read, Write };

    bool OpenFile(z48PWTextRef path, EMode mode, uint32_t bufferSize);
    bool OpenHandle() Z48_REQUIRES(m_lock);
    bool SetBuffer() Z48_REQUIRES(m_lock);
    bool CloseHandle() Z48_REQUIRES(m_lock);
    bool CloseFile();
    // The first step of every operation: opens a suspended file again.
    bool EnsureOpen() const Z48_REQUIRES(m_lock);
    bool Prepare(ELast next) Z48_REQUIRES(m_lock);
    bool SeekHandle(int64_t offset, int32_t origin) Z48_REQUIRES(m_lock);
    void ReportLostWrite() Z48_REQUIRES(m_lock);

    mutable z48PMutex m_lock;
    std::FILE* m_handle Z48_GUARDED_BY(m_lock) = nullptr;
    z48PWString m_path Z48_GUARDED_BY(m_lock);
    EMode m_mode Z48_GUARDED_BY(m_lock) = ReadOnly;
    uint32_t m_bufferSize Z48_GUARDED_BY(m_lock) = 0;
    z48std::vector<char> m_buffer Z48_GUARDED_BY(m_lock);
    int64_t m_savedPosition Z48_GUARDED_BY(m_lock) = 0;
    std::atomic<bool> m_open = false;  // has a handle or is suspended; changes under the lock
    bool m_suspended Z48_GUARDED_BY(m_lock) = false;
    bool m_lostWrite Z48_GUARDED_BY(m_lock) = false;  // the file lacks something that was written to it
    // Between reading and writing a C file needs a seek.
    ELast m_last Z48_GUARDED_BY(m_lock) = ELast::Neither;
};
