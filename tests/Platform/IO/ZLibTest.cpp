/*
 * Checks the compression of z48PZip in three forms: whole buffers, streams that pull and push
 * through a callback object, and blocks that a table of offsets makes readable one by one. Text
 * and Noise supply repeatable input that packs well or not at all, and most tests pack it, unpack
 * it and compare. TPump stands at both ends of the stream functions, handing over input in pieces
 * and collecting output. The other checks feed short, damaged or contradictory data and expect a
 * refusal, in the stream tests with a particular code.
 */
#include "Platform/IO/ZLib.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <random>

#include "Platform/IO/MemStream.h"
#include "tests/support/TestPlatform.h"

namespace {

std::string Noise(size_t size) {
    // The fixed seed gives the same bytes in each run. Random bytes do not shrink, so their packed
    // form is longer than they are.
    std::mt19937 random(1);
    std::string bytes(size, '\0');
    for (char& byte : bytes) byte = static_cast<char>(random());
    return bytes;
}

std::string Text(size_t size) {
    std::string text;
    // Each round adds at least ten characters, so the 100,000 asked for at most need under 10,000
    // rounds and i * i stays within an int.
    for (int i = 0; text.size() < size; ++i) text += "street " + std::to_string(i * i) + ", ";
    return text.substr(0, size);
}

uint32_t Length(const std::string& text) {
    return static_cast<uint32_t>(text.size());
}

std::string Content(const z48PBinMem& stream) {
    const auto bytes = stream.GetBytes();
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::string Compress(const std::string& text, int32_t quality, bool gzip) {
    // The spare room is for input that grows by headers and block overhead. The length goes in as
    // the room there is and comes back as the size used.
    std::string packed(text.size() + 1000, '\0');
    uint32_t length = Length(packed);
    EXPECT_TRUE(z48PZip::CompressBuffer(text.data(), Length(text), packed.data(), length, quality, gzip));
    packed.resize(length);
    return packed;
}

// Hands over the input and takes the output in pieces of some size.
class TPump : public IInflateBuffer {
public:
    TPump(std::string input, uint32_t inputPiece, uint32_t outputPiece)
        : m_input(std::move(input)), m_inputPiece(inputPiece), m_space(outputPiece, '\0') {}

    bool ReadInput(bool& last) override {
        // The piece is kept in a member because InputData hands out a pointer into it, which has
        // to hold until the next call.
        m_piece = m_input.substr(0, m_inputPiece);
        m_input.erase(0, m_piece.size());
        // True together with the piece that empties the input, and at once if there was none.
        last = m_input.empty();
        return true;
    }
    bool OutputBuffFilled(uint32_t count) override {
        // The bytes are taken before the limit is tested, so output can end up longer than the
        // limit that stops it.
        output.append(m_space, 0, count);
        return output.size() <= limit;
    }
    const uint8_t* InputData() override { return reinterpret_cast<const uint8_t*>(m_piece.data()); }
    uint32_t InputSize() override { return Length(m_piece); }
    uint8_t* OutputData() override { return reinterpret_cast<uint8_t*>(m_space.data()); }
    uint32_t OutputSpace() override { return Length(m_space); }

    std::string output;
    size_t limit = SIZE_MAX;

private:
    std::string m_input;
    uint32_t m_inputPiece;
    std::string m_piece;
    std::string m_space;
};

using ZLib = PlatformTest;

}  // namespace

TEST_F(ZLib, BuffersSurviveThePacking) {
    for (const std::string& text : {Text(0), Text(1), Text(100'000), Noise(5000)}) {
        for (bool gzip : {false, true}) {
            const std::string packed = Compress(text, 2, gzip);
            // These two bytes open every gzip stream; the zlib format starts differently.
            EXPECT_EQ(packed.starts_with("\x1f\x8b"), gzip);
            std::string unpacked(text.size() + 1, '\0');
            uint32_t length = Length(text);
            int32_t status = 99;
            ASSERT_TRUE(
                z48PZip::UncompressBuffer(packed.data(), Length(packed), unpacked.data(), length, gzip, &status));
            EXPECT_EQ(status, Z_OK);
            EXPECT_EQ(unpacked.substr(0, length), text);

            if (text.empty()) continue;
            // One byte less than the text needs has to fail, and must not leave a shortened length
            // behind.
            length = Length(text) - 1;
            EXPECT_FALSE(
                z48PZip::UncompressBuffer(packed.data(), Length(packed), unpacked.data(), length, gzip, &status));
            EXPECT_EQ(status, Z_BUF_ERROR);
            EXPECT_EQ(length, Length(text) - 1) << "a failure leaves it as it was";
            EXPECT_FALSE(
                z48PZip::UncompressBuffer(packed.data(), Length(packed) - 5, unpacked.data(), length, gzip, &status));
            std::string small(packed.size() - 1, '\0');
            length = Length(small);
            EXPECT_FALSE(z48PZip::CompressBuffer(text.data(), Length(text), small.data(), length, 2, gzip));
        }
    }
}

TEST_F(ZLib, QualityChoosesTheLevel) {
    const std::string text = Text(50'000);
    // Quality 2 means level 5 and 3 means level 9, while 0, 1 and an unknown value all give level
    // 1. The packed bytes are compared with those of zlib itself, so a different level or format
    // shows.
    const struct {
        int32_t quality;
        int level;
    } cases[] = {{0, 1}, {1, 1}, {2, 5}, {3, 9}, {7, 1}};
    for (const auto& c : cases) {
        std::string expected(compressBound(text.size()), '\0');
        uLongf length = expected.size();
        compress2(reinterpret_cast<Bytef*>(expected.data()), &length, reinterpret_cast<const Bytef*>(text.data()),
                  text.size(), c.level);
        EXPECT_EQ(Compress(text, c.quality, false), expected.substr(0, length)) << c.quality;
    }
}

TEST_F(ZLib, ItsOwnBufferGrows) {
    const std::string noise = Noise(200'000);
    z48PZip zip;
    // The packed noise is longer than its 200,000 bytes, and the caller names no size for the
    // buffer, so the object has to find the room itself.
    ASSERT_TRUE(zip.CompressToBuffer(noise.data(), Length(noise), 3));
    std::string unpacked(noise.size(), '\0');
    uint32_t length = Length(unpacked);
    ASSERT_TRUE(zip.UncompressFromBuffer(unpacked.data(), length, false));
    EXPECT_EQ(unpacked, noise);

    const std::string packed = Compress(noise, 1, false);
    ASSERT_TRUE(zip.UncompressToBuffer(packed.data(), Length(packed), Length(noise)));
    EXPECT_EQ(std::string(zip.GetBuffer().begin(), zip.GetBuffer().end()), noise);
    ASSERT_TRUE(zip.SetBuffer("abc", 3));
    std::string repacked(100, '\0');
    length = Length(repacked);
    ASSERT_TRUE(zip.CompressFromBuffer(repacked.data(), length, 1));
    EXPECT_EQ(repacked.substr(0, length), Compress("abc", 1, false));
}

TEST_F(ZLib, StreamsGoThroughPiecesOfAnySize) {
    const std::string text = Text(20'000);
    for (bool gzip : {false, true}) {
        for (uint32_t piece : {1u, 7u, 1000u, 20'000u, 50'000u}) {
            // The piece size serves as input size when deflating and as output size when
            // inflating. With 50,000 the whole text comes in one piece, which is then also the
            // last.
            TPump deflating(text, piece, 500);
            ASSERT_EQ(z48PZip::DeflateStream(deflating, -1, gzip), 0) << piece;
            TPump inflating(deflating.output, 300, piece);
            ASSERT_EQ(z48PZip::InflateStream(inflating, gzip), 0) << piece;
            EXPECT_EQ(inflating.output, text) << piece;
        }
    }
}

TEST_F(ZLib, StreamsTellWhyTheyEnd) {
    const std::string text = Text(20'000);
    std::string packed = Compress(text, 1, false);
    const auto inflate = [](const std::string& input, size_t limit = SIZE_MAX) {
        TPump pump(input, 1000, 1000);
        pump.limit = limit;
        return z48PZip::InflateStream(pump, false);
    };
    // Input that ends before the stream does gives -9, and no input at all counts as the same.
    EXPECT_EQ(inflate(packed.substr(0, packed.size() / 2)), -9);
    EXPECT_EQ(inflate(""), -9);
    // With full pieces of 1000 bytes, the sixth is the first to pass 5000, and the pump then
    // refuses.
    EXPECT_EQ(inflate(packed, 5000), -7);
    packed[1] |= 0x20;  // asks for a dictionary
    // The low five bits make the two header bytes a multiple of 31. For 0x78 0x20, 30752 % 31 is
    // 0, so 31 is added and 0x783F is 31 * 993. Without this the header itself would be wrong and
    // the result -4, not -3.
    packed[1] = static_cast<char>((packed[1] & 0xE0) |
                                  (31 - (static_cast<uint8_t>(packed[0]) * 256 + (packed[1] & 0xE0)) % 31));
    EXPECT_EQ(inflate(packed), -3);
    EXPECT_EQ(inflate("no zlib data"), -4);
    TPump refusing(text, 1000, 10);
    refusing.limit = 5;
    // The codes differ by direction: a refused output is -4 here but -7 when inflating.
    EXPECT_EQ(z48PZip::DeflateStream(refusing, 9, false), -4);
}

TEST_F(ZLib, BlocksUnpackAlone) {
    constexpr int32_t kBits = 10;
    constexpr size_t kBlock = 1 << kBits;
    for (const std::string& text : {Text(0), Text(kBlock), Text(5 * kBlock + 17), Noise(3 * kBlock + 1)}) {
        for (bool fullFlush : {true, false}) {
            z48PBinMem source(text.data(), Length(text));
            z48PBinMem packed, unpacked;
            z48std::vector<int64_t> offsets;
            ASSERT_TRUE(z48PZip::CompressBlocks(source, packed, kBits, offsets, 2, fullFlush));
            // One offset for each block and one for the end: 5137 bytes make (5137 + 1023) / 1024
            // = 6 blocks and 7 offsets. An empty source leaves just the end.
            ASSERT_EQ(offsets.size(), (text.size() + kBlock - 1) / kBlock + 1);
            EXPECT_EQ(offsets.back(), packed.GetSize());

            packed.SeekToBegin();
            ASSERT_TRUE(z48PZip::UncompressBlocks(packed, unpacked, kBits, offsets));
            EXPECT_EQ(Content(unpacked), text);

            z48PZip reader;
            ASSERT_TRUE(reader.InitBlockReader(kBits));
            std::vector<uint32_t> order;
            for (uint32_t i = 0; i + 1 < offsets.size(); ++i) order.push_back(i);
            // A full flush makes each block independent of those before it, so they can be read
            // backwards. Without it a block may refer to earlier data, and the reader has to go
            // through them in order.
            if (fullFlush) std::reverse(order.begin(), order.end());
            for (uint32_t index : order) {
                uint8_t block[kBlock];
                const uint32_t count = reader.ReadBlock(packed, offsets, index, block, fullFlush);
                // The last block is shorter: number 5 of 5137 bytes starts at 5120 and has 17.
                EXPECT_EQ(std::string(block, block + count), text.substr(index * kBlock, kBlock)) << index;
            }
        }
    }
}

TEST_F(ZLib, WrongBlockTablesAreRefused) {
    const std::string text = Text(3000);
    z48PBinMem source(text.data(), Length(text));
    z48PBinMem packed, unpacked;
    z48std::vector<int64_t> good;
    ASSERT_TRUE(z48PZip::CompressBlocks(source, packed, 10, good, 2, true));
    z48PZip reader;
    ASSERT_TRUE(reader.InitBlockReader(10));
    uint8_t block[1024];
    // The 3000 bytes make blocks 0 to 2; offset 3 marks the end. UINT32_MAX, in the next call,
    // would wrap to 0 when one is added.
    EXPECT_EQ(reader.ReadBlock(packed, good, 3, block, true), 0u) << "beyond the last";
    EXPECT_EQ(reader.ReadBlock(packed, good, UINT32_MAX, block, true), 0u);
    EXPECT_EQ(reader.ReadBlock(packed, good, 0, std::span(block, 10), true), 0u) << "no room";

    // In turn: an end far beyond the data, a falling pair, a negative start, a pair whose
    // difference overflows 64 bits, and a first block that lacks its last nine bytes.
    const std::vector<int64_t> tables[] = {
        {0, 1 << 20}, {good[1], good[0]}, {-5, 10}, {INT64_MIN, INT64_MAX}, {good[0], good[1] - 9, good[2]}};
    for (const auto& table : tables) {
        // The result is not tested here. What counts is that the reader can still read a good
        // block after the loop.
        reader.ReadBlock(packed, table, 0, block, true);
        packed.SeekToBegin();
        EXPECT_FALSE(z48PZip::UncompressBlocks(packed, unpacked, 10, table));
    }
    EXPECT_EQ(reader.ReadBlock(packed, good, 1, block, true), 1024u) << "still of use";
    EXPECT_FALSE(reader.InitBlockReader(16));
    EXPECT_FALSE(z48PZip::CompressBlocks(source, packed, 8, good, 2, true));
}
