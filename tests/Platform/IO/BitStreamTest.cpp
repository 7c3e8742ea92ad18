/*
 * Checks integers stored in as few bytes as their value needs, first in plain memory, then through
 * a bit stream and a byte stream. The low bits of the first byte tell the length, so a reader
 * knows how many bytes follow. Writers refuse values that do not fit, and readers must notice
 * input that ends too early.
 */
#include "Platform/IO/BitStream.h"

#include <algorithm>
#include <array>

#include "Platform/IO/MemStream.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

namespace {

class BitStream : public PlatformTest {};

// Indexed by length in bytes: two bits of the 8 * length are spent on the length and one on the
// sign, so one byte holds -32 to 31. Entry 0 only fills the place of a length that does not exist.
constexpr int32_t kLimits32[] = {0, 1 << 5, 1 << 13, 1 << 21, 1 << 29};

}  // namespace

TEST(CompactInt, TakesTheShortestForm) {
    uint8_t bytes[4];
    EXPECT_EQ(z48PEncodeCompactInt32(bytes, 5), 1);
    // The value is shifted over the two length bits, which hold the length less one: 5 << 2 | 0 is
    // 0x14, and 100 << 2 | 1 is 0x0191 below.
    EXPECT_EQ(bytes[0], 0x14);
    EXPECT_EQ(z48PEncodeCompactInt32(bytes, 100), 2);
    EXPECT_EQ(bytes[0] | bytes[1] << 8, 0x0191);
    EXPECT_EQ(z48PEncodeCompactInt32Signed(bytes, -32), 1);
    EXPECT_EQ(bytes[0], 0x80);
    EXPECT_EQ(z48PEncodeCompactInt16Signed(bytes, 63), 1);
    EXPECT_EQ(bytes[0], 0x7E);
    EXPECT_EQ(z48PEncodeCompactInt16Signed(bytes, 64), 2);
    // The 16-bit form spends a single bit on the length, so 64 << 1 | 1 is 0x0081.
    EXPECT_EQ(bytes[0] | bytes[1] << 8, 0x0081);

    for (int32_t length = 1; length <= 4; ++length) {
        const int32_t limit = kLimits32[length];
        // Past four bytes there is no longer form, and the encoder answers -1.
        const int32_t next = length < 4 ? length + 1 : -1;
        EXPECT_EQ(z48PEncodeCompactInt32Signed(bytes, limit - 1), length);
        EXPECT_EQ(z48PEncodeCompactInt32Signed(bytes, -limit), length);
        EXPECT_EQ(z48PEncodeCompactInt32Signed(bytes, limit), next);
        EXPECT_EQ(z48PEncodeCompactInt32Signed(bytes, -limit - 1), next);
        // Without a sign the range doubles: one byte reaches 2 * 32 - 1 = 63.
        EXPECT_EQ(z48PCompactInt32Length(uint32_t(limit) * 2 - 1), length);
        EXPECT_EQ(z48PCompactInt32Length(uint32_t(limit) * 2), next);
    }
    EXPECT_EQ(z48PEncodeCompactInt16Signed(bytes, -16384), 2);
    EXPECT_EQ(z48PEncodeCompactInt16Signed(bytes, -16385), -1);
    EXPECT_EQ(z48PEncodeCompactInt16(bytes, 32767), 2);
    EXPECT_EQ(z48PEncodeCompactInt16(bytes, 32768), -1);
}

TEST(CompactInt, ReadsBackAndStopsAtTheEnd) {
    for (int32_t value : {0, -1, 31, -32, 32, -33, 8191, -8192, 8192, 1 << 20, -(1 << 29), (1 << 29) - 1}) {
        std::array<uint8_t, 5> bytes{};
        // Bytes the encoder leaves alone stay 0xFF, so a decoder that reads too far gets a wrong
        // value and not a harmless zero.
        bytes.fill(0xFF);
        const int32_t size = z48PEncodeCompactInt32Signed(bytes.data(), value);
        // Offers the decoder each possible part of the input. If it is too short, the result is 0,
        // the cursor fails, and its position stays at the end of what was given.
        for (int32_t given = 0; given <= 5; ++given) {
            z48PByteCursor from(bytes.data(), static_cast<size_t>(given));
            EXPECT_EQ(DecodeCompactIntSigned(from), given < size ? 0 : value);
            EXPECT_EQ(from.Ok(), given >= size);
            EXPECT_EQ(from.Position(), static_cast<size_t>(std::min(given, size)));
        }
    }
    // The ten bytes hold five numbers in a row. In 0x45 the upper three bits announce two more
    // bytes, highest first, and the lower five are the top of the value: 5 * 65536 + 1 * 256 + 2.
    const uint8_t bytes[] = {0x45, 1, 2, 0x05, 0xFF, 0xFF, 0xFF, 0x81, 0x00, 0xFE};
    z48PByteCursor from(bytes);
    EXPECT_EQ(z48PDecodeNumber5(from), 5u * 65536 + 258);
    EXPECT_EQ(z48PDecodeNumber5(from), 5u);
    EXPECT_EQ(z48PDecodeCompactInt24(from), 0x7FFFFFu);
    EXPECT_EQ(z48PDecodeCompactInt16(from), 64);
    EXPECT_EQ(z48PDecodeCompactInt16Signed(from), -1);
    EXPECT_TRUE(from.Ok() && from.AtEnd());
}

// The same through a stream, with buffers of every awkward size.
TEST_F(BitStream, WritesAndReadsMixedFields) {
    std::string expected;
    for (size_t bufferSize : {0, 1, 3, 64}) {
        std::vector<uint8_t> buffer(bufferSize);
        z48PBinMem stream;
        const uint8_t bits[] = {0xD5, 0x0B};
        {
            z48PBitStream out(stream, buffer, z48PBitStream::Writing);
            EXPECT_TRUE(out.WriteBits(bits, 3));
            // Bits fill each byte from the lowest up: 0xBD5 << 3 | 5 is 0x5EAD, stored as AD 5E.
            EXPECT_TRUE(out.WriteBits(bits, 12));
            EXPECT_TRUE(out.WriteCompactInt32(uint32_t(-33), true));
            EXPECT_TRUE(out.WriteCompactInt16(300, false));
            EXPECT_FALSE(out.WriteCompactInt32(1 << 30, false));
            EXPECT_TRUE(out.WriteBytes("text", 4));
            // The 15 bits take two bytes, and the integers start at the next whole byte: 2 + 2 + 2
            // + 4 = 10. The refused value adds nothing.
            EXPECT_EQ(out.Tell(), 10);
            // This bit opens an eleventh byte. The writer's scope ends before the stream is
            // compared, and the reader below counts on that byte being there.
            EXPECT_TRUE(out.WriteBits(bits, 1));
            EXPECT_FALSE(out.ReadBits(buffer.data(), 1));
        }
        // The first buffer size sets the reference, and the others must produce the same bytes.
        if (expected.empty()) expected = Bytes(stream);
        EXPECT_EQ(expected.substr(0, 2), "\xAD\x5E");
        EXPECT_EQ(Bytes(stream), expected);

        stream.SeekToBegin();
        z48PBitStream in(stream, buffer);
        // Starting with all bits set shows that ReadBits clears those above the ones it was asked
        // for.
        uint8_t read[4] = {0xFF, 0xFF, 0xFF, 0xFF};
        EXPECT_TRUE(in.ReadBits(read, 3));
        EXPECT_EQ(read[0], 5);
        EXPECT_TRUE(in.ReadBits(read, 12));
        EXPECT_EQ(read[0], 0xD5);
        EXPECT_EQ(read[1], 0x0B);
        uint32_t word = 0;
        uint16_t half = 0;
        EXPECT_TRUE(in.ReadCompactInt32(word, true));
        EXPECT_EQ(static_cast<int32_t>(word), -33);
        EXPECT_TRUE(in.ReadCompactInt16(half, false));
        EXPECT_EQ(half, 300);
        EXPECT_TRUE(in.Skip(1));
        EXPECT_TRUE(in.SkipByReading(1));
        EXPECT_EQ(in.Tell(), 8);
        EXPECT_TRUE(in.ReadBytes(read, 2));
        EXPECT_EQ(read[1], 't');
        EXPECT_FALSE(in.ReadBytes(read, 4)) << "one byte is left";
        EXPECT_FALSE(in.Skip(100));
    }
}

TEST_F(BitStream, StreamsHoldCompactIntegers) {
    z48PBinMem stream;
    EXPECT_TRUE(WriteCompactInt(stream, 100, false) && WriteCompactInt(stream, uint32_t(-8193), true));
    EXPECT_TRUE(WriteCompactInt16(stream, uint32_t(-65), true));
    EXPECT_FALSE(WriteCompactInt(stream, 1 << 30, false) || WriteCompactInt16(stream, 1 << 15, false));
    // 100 takes two bytes, -8193 three, and -65 two, being just below the -64 that one byte can
    // hold.
    EXPECT_EQ(stream.GetSize(), 7);
    stream.SeekToBegin();
    uint32_t word = 0;
    uint16_t half = 0;
    EXPECT_TRUE(SkipCompactInt(stream));
    EXPECT_TRUE(ReadCompactInt(stream, word, true));
    EXPECT_EQ(static_cast<int32_t>(word), -8193);
    EXPECT_TRUE(ReadCompactInt16(stream, half, true));
    EXPECT_EQ(static_cast<int16_t>(half), -65);
    EXPECT_FALSE(ReadCompactInt(stream, word, false));
    stream.Seek(-1, z48PStream::End);
    // The low bits of 3 announce four bytes, but this is the last one.
    stream.Write(uint8_t(3));
    stream.Seek(-1, z48PStream::End);
    EXPECT_FALSE(SkipCompactInt(stream)) << "more bytes are announced than there are";
    EXPECT_EQ(stream.GetSize(), 7);
}
