// The forms in which maps store numbers and texts.
#pragma once

#include <cstdint>
#include <cstring>
#include <map>
#include <string>
#include <type_traits>
#include <vector>

#include "Platform/IO/CompactInt.h"

class ByteWriter {
public:
    std::string bytes;

    template <class T>
    ByteWriter& Write(std::type_identity_t<T> value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }
    ByteWriter& WriteBytes(const std::string& more) {
        bytes += more;
        return *this;
    }
    // A value that the form cannot hold ends the test program.
    ByteWriter& WriteCompact(uint32_t value) { return Add(z48PEncodeCompactInt32, value); }
    ByteWriter& WriteCompactSigned(int32_t value) { return Add(z48PEncodeCompactInt32Signed, value); }
    ByteWriter& WriteCompact16(uint32_t value) { return Add(z48PEncodeCompactInt16, value); }
    ByteWriter& WriteCompact16Signed(int32_t value) { return Add(z48PEncodeCompactInt16Signed, value); }

private:
    template <class T>
    ByteWriter& Add(int32_t (*encode)(uint8_t*, T), T value) {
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
            m_bytes.back() = static_cast<char>(m_bytes.back() | (value >> i & 1) << m_count % 8);
        }
    }
    const std::string& GetBytes() const { return m_bytes; }

private:
    std::string m_bytes;
    uint32_t m_count = 0;
};

// Codes for symbols, the shorter the more often they are used. First it learns: everything is written once to no avail,
// then MakeCodes is called, and everything is written again.
class SymbolCoder {
public:
    void Write(BitWriter& to, uint16_t symbol);
    // A number of up to 29 bits in one or two symbols.
    void WriteLong(BitWriter& to, uint32_t value);

    void MakeCodes();
    // The tree as the map stores it.
    std::string GetRecord() const;

private:
    struct Code {
        uint32_t uses = 0;
        std::vector<bool> bits;
    };
    std::map<uint16_t, Code> m_codes;
    bool m_learned = false;
};
