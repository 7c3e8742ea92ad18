/*
 * Checks how streams store counted texts, read lines, scan for characters, swap byte order and
 * move ranges, all on z48PBinMem, a stream in memory. Most tests place known bytes with
 * MakeStream, call a function and compare its result or the whole content. Reading and writing
 * share one position, so a test has to seek back to the start before it reads what it wrote;
 * MakeStream has already done so.
 */
#include "Platform/IO/StreamBase.h"

#include "Platform/IO/MemStream.h"
#include "Platform/Text/DString.h"
#include "Platform/Text/SString.h"
#include "tests/support/PrintText.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

namespace {

class StreamBase : public PlatformTest {};

z48PBinMem MakeStream(std::string_view bytes) {
    z48PBinMem stream;
    stream.Write(bytes.data(), static_cast<uint32_t>(bytes.size()));
    stream.SeekToBegin();
    return stream;
}

}  // namespace

TEST_F(StreamBase, StoresCountedTexts) {
    z48PBinMem stream;
    EXPECT_TRUE(stream.Write(z48PAString("ab")));
    EXPECT_TRUE(stream.Write(z48PWString(u"xyz")));
    EXPECT_TRUE(stream.WriteText("!"));
    // The count has 32 bits, lowest byte first, and counts characters: "xyz" has 3 but takes six
    // bytes. WriteText adds no count. The length is 4 + 2 + 4 + 6 + 1 = 17.
    EXPECT_EQ(Bytes(stream), std::string("\2\0\0\0ab\3\0\0\0x\0y\0z\0!", 17));

    stream.SeekToBegin();
    z48PAString narrow;
    z48PWString wide;
    EXPECT_TRUE(stream.Read(narrow));
    EXPECT_TRUE(stream.Read(wide));
    EXPECT_EQ(narrow, "ab");
    EXPECT_EQ(wide, u"xyz");
}

TEST_F(StreamBase, RefusesCountsThatTheDataDoesNotHold) {
    // Besides plain excess, these counts reach the edges of the arithmetic: 0x80000002 wide
    // characters take 0x100000004 bytes, which cut to 32 bits is 4, just what the data holds.
    for (const char* count : {"\5\0\0\0", "\xFF\xFF\0\0", "\xFF\xFF\xFF\x7F", "\xFF\xFF\xFF\xFF", "\2\0\0\x80"}) {
        z48PBinMem stream = MakeStream(std::string(count, 4) + "abcd");
        z48PAString narrow("old");
        EXPECT_FALSE(stream.Read(narrow));
        EXPECT_TRUE(narrow.IsEmpty());
        stream.SeekToBegin();
        z48PWString wide;
        EXPECT_FALSE(stream.Read(wide));
    }
    z48PBinMem stream = MakeStream(std::string("\4\0\0\0abcd", 8));
    // The data is complete here, but one of the four places goes to the terminator.
    z48PAText<4> tooSmall;
    EXPECT_FALSE(stream.Read(tooSmall));
}

TEST_F(StreamBase, ReadsLines) {
    // The length of 17 takes in the literal's own terminator. Empty lines are skipped, a zero byte
    // ends a line as a line break does, and the last zero yields no further line.
    z48PBinMem stream = MakeStream(std::string("\r\n\r\nabc\r\ndef\na\0b", 17));
    z48PAString line;
    for (const char* expected : {"abc", "def", "a", "b"}) {
        EXPECT_TRUE(stream.ReadLine(line));
        EXPECT_EQ(line, expected);
    }
    EXPECT_FALSE(stream.ReadLine(line));
    EXPECT_TRUE(line.IsEmpty());

    stream.SeekToBegin();
    z48PAText<3> fixed;
    EXPECT_TRUE(stream.ReadLine(fixed));
    EXPECT_EQ(fixed, "ab") << "what fits";
    // The 'c' that did not fit is dropped and does not come back as a line of its own.
    EXPECT_TRUE(stream.ReadLine(fixed));
    EXPECT_EQ(fixed, "de");

    const std::u16string text = u"\r\neins\n" + std::u16string(300, u'x');
    z48PBinMem wide(text.data(), static_cast<uint32_t>(text.size() * 2));
    z48PWString wideLine;
    EXPECT_TRUE(wide.ReadLine(wideLine));
    EXPECT_EQ(wideLine, u"eins");
    EXPECT_TRUE(wide.ReadLine(wideLine));
    EXPECT_EQ(wideLine.GetLength(), 300);
}

TEST_F(StreamBase, ScansUpToASet) {
    z48PBinMem stream = MakeStream("  key=value");
    z48PAString text("> ");
    EXPECT_EQ(stream.SkipAnyOf(" "), 2);
    // The result counts what was read now, while the text keeps what it held and grows behind it.
    EXPECT_EQ(stream.ReadUntilAnyOf(text, "=:"), 3);
    EXPECT_EQ(text, "> key");
    EXPECT_TRUE(stream.SkipToAnyOf("u"));
    EXPECT_EQ(stream.Tell(), 9);
    EXPECT_FALSE(stream.SkipToAnyOf("="));
}

TEST_F(StreamBase, SwapsTheBytesOfEachElement) {
    uint8_t bytes[] = {1, 2, 3, 4, 5, 6, 7, 8};
    z48PBinMem stream;
    EXPECT_EQ(stream.WriteSwapped(bytes, 8, 4, 1), 8u);
    EXPECT_EQ(Bytes(stream), "\4\3\2\1\10\7\6\5");
    // The swap is done in place, so a caller that still needs the old order must copy the buffer
    // first.
    EXPECT_EQ(bytes[0], 4) << "the caller's buffer stays as it was written";
    stream.SeekToBegin();
    EXPECT_EQ(stream.ReadSwapped(bytes, 8, 8, 1), 8u);
    EXPECT_EQ(bytes[0], 5);
    EXPECT_EQ(stream.ReadSwapped(bytes, 8, 8, 1), 0u);
}

TEST_F(StreamBase, Extends) {
    z48PBinMem stream = MakeStream("0123456789");
    EXPECT_TRUE(stream.Extend(0));
    EXPECT_EQ(stream.Tell(), 10);
    EXPECT_TRUE(stream.Extend(5));
    EXPECT_EQ(stream.Tell(), 15);
    EXPECT_EQ(Bytes(stream), "0123456789" + std::string(5, '\0'));
}

// Larger than the buffers that these operations work with.
TEST_F(StreamBase, ComparesMovesAndFillsLargeRanges) {
    std::string text(700'000, '\0');
    for (size_t i = 0; i < text.size(); ++i) text[i] = static_cast<char>(i * i >> 7);
    z48PBinMem stream = MakeStream(text);
    z48PBinMem other = MakeStream(text);
    EXPECT_TRUE(z48PStream::Compare(stream, other));
    other.Seek(-1, z48PStream::End);
    other.Write(static_cast<uint8_t>(text.back() + 1));
    EXPECT_FALSE(z48PStream::Compare(stream, other));

    // Overlapping, in both directions.
    EXPECT_TRUE(z48PStreamInsertRange(stream, 100, 1000));
    // The gap keeps its old bytes, so those from 100 to 1099 now stand there twice.
    std::string expected = text.substr(0, 1100) + text.substr(100);
    EXPECT_TRUE(Bytes(stream) == expected);
    EXPECT_TRUE(z48PStreamFill(stream, 100, 1000, '-'));
    // This takes 50 bytes before the dashes, the 1000 dashes and 50 behind them, so the text goes
    // on at its byte 150. What remains has 699,900 bytes, 100 fewer than the last call would need.
    EXPECT_TRUE(z48PStreamDeleteRange(stream, 50, 1100));
    expected = text.substr(0, 50) + text.substr(150);
    EXPECT_TRUE(Bytes(stream) == expected);
    EXPECT_FALSE(z48PStreamDeleteRange(stream, 600'000, 100'000)) << "more than there is";
}
