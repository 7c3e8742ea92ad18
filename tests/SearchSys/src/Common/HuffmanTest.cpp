/*
 * Symbols are coded by the SymbolCoder of the tests, its record is loaded into a CHuffman, and
 * decoding must give back the same symbols, long values and texts. The coder goes over its input
 * twice: the first pass only shows it the symbols, MakeCodes then fixes the codes, and the bits of
 * the second pass are decoded. Records built by hand show which trees Load refuses.
 */
#include "SearchSys/src/Common/Huffman.h"

#include <gtest/gtest.h>

#include "Platform/Text/SString.h"
#include "sample/map/SymbolCoder.h"
#include "tests/support/TestPlatform.h"

namespace {

using Huffman = PlatformTest;

bool Load(CHuffman& tree, const std::string& record) {
    z48PByteCursor from(record.data(), record.size());
    return tree.Load(from);
}

// Codes of all lengths up to 24 bits, and values of one and of two symbols.
TEST_F(Huffman, DecodesWhatWasCoded) {
    SymbolCoder coder;
    const auto write = [&] {
        BitWriter bits;
        for (uint16_t symbol = 0; symbol < 24; ++symbol) {
            // The uses double with every second symbol, from 1 for symbols 0 and 1 to 2048 for 22
            // and 23. Such uneven counts give the rare symbols long codes.
            for (int32_t uses = 0; uses < 1 << (symbol / 2); ++uses) coder.Write(bits, symbol);
        }
        for (const uint32_t value : {0u, 5u, 16383u, 16384u, 1000000u}) coder.WriteLong(bits, value);
        return bits.GetBytes();
    };
    write();
    coder.MakeCodes();
    const std::string bytes = write();

    CHuffman tree;
    ASSERT_TRUE(Load(tree, coder.GetRecord()));
    CBitCursor from(z48PByteCursor(bytes.data(), bytes.size()));
    for (uint16_t symbol = 0; symbol < 24; ++symbol) {
        for (int32_t uses = 0; uses < 1 << (symbol / 2); ++uses) ASSERT_EQ(tree.DecodeSymbol(from), symbol);
    }
    for (const uint32_t value : {0u, 5u, 16383u, 16384u, 1000000u}) EXPECT_EQ(tree.DecodeLongValue(from), value);
    EXPECT_TRUE(from.Ok());
    EXPECT_TRUE(from.GetBytes().AtEnd());
}

TEST_F(Huffman, TextsEndWithAZeroByte) {
    SymbolCoder coder;
    const auto write = [&] {
        BitWriter bits;
        // A symbol holds two letters, the low byte first: 0x4241 is "AB", and 0x0043 is "C" with
        // the zero byte that ends the text.
        for (const uint16_t symbol : {0x4241, 0x0043}) coder.Write(bits, symbol);
        return bits.GetBytes() + "next";
    };
    write();
    coder.MakeCodes();
    const std::string bytes = write();

    CHuffman tree;
    ASSERT_TRUE(Load(tree, coder.GetRecord()));
    z48PByteCursor from(bytes.data(), bytes.size());
    z48PAText<10> text;
    ASSERT_TRUE(tree.DecodeText(from, text));
    EXPECT_STREQ(text.c_str(), "ABC");
    EXPECT_EQ(from.Remaining(), 4u);
}

TEST_F(Huffman, RefusesDamagedTrees) {
    // A leaf is its symbol in 16 bits, the length of its code in 8, and the code filled up to
    // whole bytes. The size in front counts the 8 bytes of the head too: codes "0" and "1" give 8
    // + 2 * 4 = 16.
    const auto makeRecord = [](uint32_t nodes, const std::vector<std::string>& codes) {
        ByteWriter record;
        for (const std::string& code : codes) {
            BitWriter bits;
            for (const char bit : code) bits.Write(bit == '1', 1);
            record.Write<uint16_t>('A').Write<uint8_t>(static_cast<uint8_t>(code.size())).WriteBytes(bits.GetBytes());
        }
        return ByteWriter().Write<uint32_t>(8 + record.bytes.size()).Write<uint32_t>(nodes).bytes + record.bytes;
    };
    CHuffman tree;
    EXPECT_TRUE(Load(tree, makeRecord(0, {})));
    EXPECT_TRUE(Load(tree, makeRecord(3, {"0", "1"})));
    // The root counts as a node, so "0" and "1" make 3. With "01" added 4 is the right count, and
    // only the clash of the codes is left to refuse.
    const struct {
        const char* damage;
        std::string record;
    } cases[] = {{"a node too few", makeRecord(4, {"0", "1"})},
                 {"a code that begins with another", makeRecord(4, {"0", "01", "1"})},
                 {"a code that others begin with", makeRecord(4, {"01", "0", "1"})},
                 {"a code without bits", makeRecord(1, {""})},
                 {"an early end", makeRecord(3, {"0", "1"}).substr(0, 10)},
                 {"a size below that of the head", std::string(8, 0)}};
    for (const auto& [damage, record] : cases) EXPECT_FALSE(Load(tree, record)) << damage;

    // Nothing can be decoded with such a tree.
    CBitCursor from(z48PByteCursor("\xFF", 1));
    tree.DecodeSymbol(from);
    EXPECT_FALSE(from.Ok());
}

}  // namespace
