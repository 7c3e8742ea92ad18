// Puts files together as the engine stores them.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>
#include <type_traits>

#include "Platform/IO/CompactInt.h"

// Collects bytes at the end of one string. The methods return the writer itself, so that calls can
// be chained in the order of the fields.
class ByteWriter {
public:
    std::string bytes;

    // The type has to be named, since it is not deduced: Write<uint16_t>(4) appends two bytes, in
    // the byte order of the machine.
    template <class T>
    ByteWriter& Write(std::type_identity_t<T> value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }
    ByteWriter& WriteBytes(std::string_view more) {
        bytes += more;
        return *this;
    }
    // Without a zero behind it.
    ByteWriter& WriteText(std::u16string_view text) {
        bytes.append(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t));
        return *this;
    }
    // A value that the form cannot hold ends the program.
    ByteWriter& WriteCompact(uint32_t value) { return Add(z48PEncodeCompactInt32, value); }
    ByteWriter& WriteCompactSigned(int32_t value) { return Add(z48PEncodeCompactInt32Signed, value); }
    ByteWriter& WriteCompact16(uint32_t value) { return Add(z48PEncodeCompactInt16, value); }
    ByteWriter& WriteCompact16Signed(int32_t value) { return Add(z48PEncodeCompactInt16Signed, value); }

private:
    template <class T>
    ByteWriter& Add(int32_t (*encode)(uint8_t*, T), T value) {
        // The encoder returns how many of these bytes it filled, or a negative number when the
        // value does not fit.
        uint8_t to[4];
        const int32_t size = encode(to, value);
        if (size < 0) std::abort();
        bytes.append(reinterpret_cast<const char*>(to), static_cast<size_t>(size));
        return *this;
    }
};

// Fills each byte from its lowest bit on.
class BitWriter {
public:
    void Write(uint32_t value, uint32_t count) {
        for (uint32_t i = 0; i < count; ++i, ++m_count) {
            if (m_count % 8 == 0) m_bytes.push_back(0);
            // Write(5, 3) and then Write(1, 1) set the bits 0, 2 and 3 of one byte, which makes
            // 13. The count must not exceed 32, the bits of the value.
            m_bytes.back() = static_cast<char>(m_bytes.back() | (value >> i & 1) << m_count % 8);
        }
    }
    uint32_t GetCount() const { return m_count; }
    const std::string& GetBytes() const { return m_bytes; }

private:
    std::string m_bytes;
    uint32_t m_count = 0;
};
