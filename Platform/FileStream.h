// A stream over a file, on the C library's buffered files.
//
// Every open file stands in the platform's list of open files. When the storage card is about to go away the platform
// suspends those that lie on it: the handle is closed, path, mode and position are kept, and the next operation of any
// kind opens the file again where it was. Its readers never notice.
#pragma once

#include <cstdio>

#include "Platform/DString.h"
#include "Platform/StreamBase.h"
#include "Platform/Z48Std.h"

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

    const z48PWString& GetPath() const { return m_path; }
    // For libraries that work on a C file. Flush before and Seek after they have used it.
    std::FILE* GetHandle();

    // Before Open: for a file that a worker reads or writes while the engine thread may suspend the others. It would be
    // opened again at once, and a stream serves one thread at a time.
    void SetSuspendable(bool suspendable) { m_suspendable = suspendable; }
    bool Suspend();
    // With a path the stream goes on in that file.
    bool Resume(z48PWTextRef newPath = nullptr);
    bool IsSuspended() const { return m_suspended; }
    bool IsInStorageFolder() const;

    // False when anything written since the file was opened is missing in it.
    bool Close() override;
    bool IsOpen() const override { return m_handle || m_suspended; }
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
    bool OpenHandle();
    bool SetBuffer();
    bool CloseHandle();
    bool CloseFile();
    // The first step of every operation: opens a suspended file again.
    bool EnsureOpen() const;
    bool Prepare(ELast next);
    bool SeekHandle(int64_t offset, int32_t origin);
    void ReportLostWrite();

    std::FILE* m_handle = nullptr;
    z48PWString m_path;
    EMode m_mode = ReadOnly;
    uint32_t m_bufferSize = 0;
    z48std::vector<char> m_buffer;
    int64_t m_savedPosition = 0;
    bool m_suspendable = true;
    bool m_suspended = false;
    bool m_lostWrite = false;  // the file lacks something that was written to it
    // Between reading and writing a C file needs a seek.
    ELast m_last = ELast::Neither;
};
