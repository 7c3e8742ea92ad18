// The names of the saved places, one slot for each record.
//
// In the file a header is followed by an offset for each slot and by the data: a zero, at which the empty slots point,
// then the texts with their zeros, without gaps, then room for more.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "native/LocalStore/LdbFile.h"

class LdbStringPool {
public:
    LdbStringPool() = default;
    LdbStringPool(uint32_t capacity, uint32_t charactersPerString);

    // Answers where the pool ends among the bytes; 0 when they are no sound pool.
    [[nodiscard]] size_t Attach(std::span<const uint8_t> image);
    void WriteFile(TLdbBytes& bytes) const;

    // Good until the next change.
    std::u16string_view GetString(uint32_t slot) const;
    // Up to its first zero. A failure leaves the old text.
    ELdbResult SetString(uint32_t slot, std::u16string_view text);
    void DelString(uint32_t slot);

    uint32_t GetStrCapacity() const { return static_cast<uint32_t>(m_offsets.size()); }
    ELdbResult ResizeStrCapacity(uint32_t capacity);
    // Whether it has outgrown its place in the file.
    bool HavePrivateBuffer() const { return m_hasGrown; }

private:
    uint32_t GetUsedBytes() const { return static_cast<uint32_t>(m_data.size() * sizeof(char16_t)); }
    bool IsPacked() const;
    void MakeRoom(uint32_t bytes);

    std::vector<uint32_t> m_offsets;  // in bytes
    std::u16string m_data = std::u16string(1, 0);
    uint32_t m_count = 0;
    uint32_t m_dataCapacity = 0;
    bool m_hasGrown = false;
};
