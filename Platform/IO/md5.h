// The MD5 digest of RFC 1321. It tells whether two copies of a file are the same; it protects nothing.
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>

#include "Platform/Text/SString.h"

class z48PMD5 {
public:
    using TDigest = std::array<uint8_t, 16>;

    z48PMD5() = default;
    // The finished digest of what the stream still holds. Closes the stream.
    explicit z48PMD5(FILE* stream);

    // Bytes that come after Finalize are ignored.
    void Update(const uint8_t* data, uint32_t length);
    // The whole file; one that does not open adds nothing.
    void UpdateFile(z48PWTextRef path);
    // The rest of the stream, which is closed afterwards.
    void UpdateStream(FILE* stream);
    void Finalize();

    // False before Finalize.
    bool GetDigest(TDigest& digest) const;
    // 32 lower-case digits; empty before Finalize.
    z48PAText<33> GetHexDigest() const;

private:
    static constexpr uint32_t kBlockSize = 64;

    void Transform(const uint8_t* block);

    std::array<uint32_t, 4> m_state = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
    uint64_t m_length = 0;  // bytes so far; those that fill no block yet wait in m_block
    std::array<uint8_t, kBlockSize> m_block = {};
    TDigest m_digest = {};
    bool m_finalized = false;
};
