// A file of which one window is kept in memory, so that many small reads of a large file cost one read for each window.
#pragma once

#include "Platform/FileStream.h"
#include "Platform/MemStream.h"

class z48PBufferedBinFile final : public z48PBinFile {
public:
    ~z48PBufferedBinFile() override { Close(); }

    // The window has at least 1024 bytes.
    bool Open(z48PWTextRef path, EMode mode, uint32_t windowSize = 0) override;
    bool Flush() override;
    bool Close() override;

    int64_t GetSize() const override;
    bool SetSize(int64_t size) override;  // not supported: false
    bool Extend(int64_t count) override;
    // A position before the start is accepted; what follows there fails.
    bool Seek(int64_t offset, int32_t origin) override;
    int64_t Tell() const override;
    bool IsEOF() const override;
    using z48PStream::Read;
    using z48PStream::Write;
    uint32_t Read(void* buffer, uint32_t count) override;
    uint32_t Write(const void* buffer, uint32_t count) override;

private:
    z48PBinMem m_window;
    int64_t m_windowStart = 0;
    int64_t m_fileSize = 0;  // with what the window holds beyond the end of the file
    int64_t m_position = 0;
    bool m_dirty = false;
};
