// A stream over memory: a buffer of its own that grows with what is written, or bytes that someone else holds.
//
// The position never lies behind the data: moving it there adds zero bytes. So a distance that comes from outside is
// compared with GetRemaining() before it is skipped. Sizes stop at 4 GB.
#pragma once

#include <cstring>
#include <span>
#include <utility>

#include "Platform/IO/StreamBase.h"

class z48PBinMem final : public z48PStream {
public:
    z48PBinMem() = default;
    // A buffer of its own with that many zero bytes; not open when memory runs out.
    explicit z48PBinMem(uint32_t size) { Create(size, false); }
    // The caller's bytes, which must live longer than their use here. They never grow.
    z48PBinMem(void* buffer, uint32_t size) { Attach(buffer, size); }
    // The same for bytes that are only read: every write fails.
    z48PBinMem(const void* buffer, uint32_t size) { Attach(buffer, size); }
    explicit z48PBinMem(std::span<const uint8_t> bytes)
        : z48PBinMem(bytes.data(), static_cast<uint32_t>(bytes.size())) {}
    z48PBinMem(z48PBinMem&& other) noexcept { *this = std::move(other); }
    z48PBinMem& operator=(z48PBinMem&& other) noexcept;
    ~z48PBinMem() override { Close(); }

    // Starts afresh with a buffer of its own that holds the capacity: empty, or with that many zero bytes.
    bool Create(uint32_t capacity, bool empty);
    // Goes to the caller's bytes. With keepSize the data stays as long as it was.
    bool Attach(void* buffer, uint32_t capacity, bool keepSize = false);
    bool Attach(const void* buffer, uint32_t size);
    // Gives back what a buffer of its own holds beyond the capacity, but never data.
    bool Compact(uint32_t capacity);

    // Valid until the stream grows or closes. Bytes attached as const are not to be written.
    uint8_t* GetData() { return m_data; }
    const uint8_t* GetData() const { return m_data; }
    std::span<const uint8_t> GetBytes() const { return {m_data, m_size}; }

    bool Close() override;
    bool IsOpen() const override { return m_data != nullptr; }
    EType GetType() const override { return EType::Memory; }
    int64_t GetSize() const override { return m_size; }
    bool SetSize(int64_t size) override;
    bool Seek(int64_t offset, int32_t origin) override;
    int64_t Tell() const override { return m_position; }

    using z48PStream::Read;
    using z48PStream::Write;
    uint32_t Read(void* buffer, uint32_t count) override;
    uint32_t Write(const void* buffer, uint32_t count) override;
    // Leaves the position where it is.
    bool CopyTo(z48PStream& target, int64_t sourceOffset, int64_t targetOffset, uint32_t size) override;
    // Moves the position on by the bytes copied.
    bool CopyFrom(z48PStream& source, int64_t sourceOffset, int64_t targetOffset, uint32_t size) override;

protected:
    bool ReadValue(void* value, uint32_t width) override {
        if (m_size - m_position < width) return false;
        std::memcpy(value, m_data + m_position, width);
        m_position += width;
        return true;
    }

private:
    // Room for data up to that end; the size stays.
    bool Reserve(uint64_t end) { return end <= m_capacity || GrowBuffer(end); }
    bool GrowBuffer(uint64_t end);
    // Adds zero bytes up to that end.
    bool GrowTo(uint64_t end);

    uint8_t* m_data = nullptr;
    uint32_t m_size = 0;
    uint32_t m_capacity = 0;  // what may be written; 0 for bytes that are only read
    uint32_t m_position = 0;  // at most m_size
    bool m_ownsBuffer = true;
};
