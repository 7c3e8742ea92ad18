// A file of which one window is kept in memory, so that many small reads of a large file cost one read for each window.
#pragma once

#include "Platform/IO/FileStream.h"

class z48PBufferedBinFile final : public z48PBinFile {
public:
    ~z48PBufferedBinFile() override { Close(); }

    // The window has at least 1024 bytes.
    bool Open(z48PWTextRef path, EMode mode, uint32_t windowSize = 0) override;
    bool Flush() override;
    bool Close() override;

    int64_t GetSize() const override;
    bool SetSize(int64_t size) override;  // not supported: false
    // A position before the start is accepted, but nothing can be read or written there. Outside the window the end of
    // the file is the limit.
    bool Seek(int64_t offset, int32_t origin) override;
    int64_t Tell() const override;
    bool IsEOF() const override;
    using z48PStream::Read;
    using z48PStream::Write;
    uint32_t Read(void* buffer, uint32_t count) override;
    uint32_t Write(const void* buffer, uint32_t count) override;

protected:
    bool ReadValue(void* value, uint32_t width) override;

private:
    // Places the window so that it covers that many bytes from the position on.
    bool MoveWindow(uint32_t count);
    bool WriteBack();
    void DropWindow();
    bool PrepareDirect(uint32_t count, bool write);

    z48std::vector<uint8_t> m_window;
    uint32_t m_loaded = 0;      // the bytes of the window that hold data
    int64_t m_windowStart = 0;  // in the file
    int64_t m_windowEnd = 0;    // as far as it could reach
    int64_t m_fileSize = 0;     // with what the window holds beyond the end of the file
    int64_t m_position = 0;
    bool m_writable = false;
    bool m_dirty = false;
};
