/*
 * Computes a digest piece by piece: Update gathers input of any length into blocks of 64 bytes,
 * Transform mixes a full block into four running words, and Finalize pads what is left, copies the
 * words out and locks the object. Between calls m_length modulo 64 tells how many bytes wait in
 * m_block, so there is no second counter to keep in step. Files and streams go through the same
 * Update in pieces of up to 1024 bytes.
 */
#include "Platform/IO/md5.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "Platform/Core/Assert.h"
#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/FileStream.h"

namespace {

constexpr uint32_t kReadSize = 1024;

// floor(2^32 * |sin(i + 1)|)
constexpr uint32_t kSines[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

// A row for each round; its four amounts repeat every four steps.
constexpr int kRotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

// One of the four rounds: 16 steps that differ only in how three words are mixed and in which order the block is read.
template <int round, class Mix>
void Round(std::array<uint32_t, 4>& s, const uint8_t* block, int first, int stride, Mix mix) {
    for (int i = 0; i < 16; ++i) {
        // The mask wraps the index within the 16 words of a block. Starting at 1 with a stride of
        // 5 reads words 1, 6, 11, 0 and so on; the strides are odd, so a round reads each word
        // exactly once.
        const uint32_t word = z48LoadUnaligned<uint32_t>(block + 4 * ((first + stride * i) & 15));
        const uint32_t sum = s[0] + mix(s[1], s[2], s[3]) + word + kSines[16 * round + i];
        s = {s[3], s[1] + std::rotl(sum, kRotations[round][i & 3]), s[1], s[2]};
    }
}

}  // namespace

z48PMD5::z48PMD5(FILE* stream) {
    UpdateStream(stream);
    Finalize();
}

void z48PMD5::Transform(const uint8_t* block) {
    Z48_ASSERT_AS(!m_finalized, "!finalized");
    std::array<uint32_t, 4> s = m_state;
    Round<0>(s, block, 0, 1, [](uint32_t x, uint32_t y, uint32_t z) { return (x & y) | (~x & z); });
    Round<1>(s, block, 1, 5, [](uint32_t x, uint32_t y, uint32_t z) { return (x & z) | (y & ~z); });
    Round<2>(s, block, 5, 3, [](uint32_t x, uint32_t y, uint32_t z) { return x ^ y ^ z; });
    Round<3>(s, block, 0, 7, [](uint32_t x, uint32_t y, uint32_t z) { return y ^ (x | ~z); });
    for (int i = 0; i < 4; ++i) m_state[i] += s[i];
}

void z48PMD5::Update(const uint8_t* data, uint32_t length) {
    if (m_finalized || length == 0) return;
    // Taken before m_length grows, as it must count only the bytes left by earlier calls.
    const uint32_t waiting = m_length % kBlockSize;
    m_length += length;
    if (waiting > 0) {
        // With 60 bytes waiting and 10 given, 4 complete the block and 6 go on to the code below.
        const uint32_t taken = std::min(length, kBlockSize - waiting);
        std::memcpy(m_block.data() + waiting, data, taken);
        // The copy at the end writes to the front of m_block and would overwrite the bytes that
        // still wait.
        if (waiting + taken < kBlockSize) return;
        Transform(m_block.data());
        data += taken;
        length -= taken;
    }
    for (; length >= kBlockSize; data += kBlockSize, length -= kBlockSize) Transform(data);
    std::memcpy(m_block.data(), data, length);
}

void z48PMD5::UpdateFile(z48PWTextRef path) {
    z48PBinFile file;
    if (!file.Open(path, z48PBinFile::ReadOnly)) return;
    uint8_t buffer[kReadSize];
    while (const uint32_t count = file.Read(buffer, sizeof buffer)) Update(buffer, count);
}

void z48PMD5::UpdateStream(FILE* stream) {
    uint8_t buffer[kReadSize];
    while (const size_t count = fread(buffer, 1, sizeof buffer, stream)) Update(buffer, static_cast<uint32_t>(count));
    fclose(stream);
}

void z48PMD5::Finalize() {
    if (m_finalized) return;
    constexpr uint32_t kLengthAt = kBlockSize - sizeof(uint64_t);
    static constexpr uint8_t kClosing[kBlockSize] = {0x80};
    // Taken before the padding, which Update adds to m_length as well.
    const uint64_t bits = m_length * 8;
    const uint32_t waiting = m_length % kBlockSize;
    // With 3 bytes waiting, 53 more reach offset 56, where the length goes. With 60 waiting it no
    // longer fits, so 60 more fill this block and the next one up to 56. The most is 64, at 56
    // waiting, which is all of kClosing.
    Update(kClosing, (waiting < kLengthAt ? kLengthAt : kLengthAt + kBlockSize) - waiting);
    std::memcpy(m_block.data() + kLengthAt, &bits, sizeof bits);
    Transform(m_block.data());
    std::memcpy(m_digest.data(), m_state.data(), m_digest.size());
    // Set last, since Update would ignore the padding and Transform would assert.
    m_finalized = true;
}

bool z48PMD5::GetDigest(TDigest& digest) const {
    if (m_finalized) digest = m_digest;
    return m_finalized;
}

z48PAText<33> z48PMD5::GetHexDigest() const {
    static constexpr char kDigits[] = "0123456789abcdef";
    z48PAText<33> text;
    if (!m_finalized) return text;
    for (uint8_t byte : m_digest) text.AppendChar(kDigits[byte >> 4]).AppendChar(kDigits[byte & 15]);
    return text;
}
