/*
 * Checks z48PBinMem over the three kinds of memory it works on: its own, which grows, constant
 * bytes that can only be read, and a caller's buffer of fixed size. Refused calls are followed by
 * a look at the position, the content or the last error.
 */
#include "Platform/IO/MemStream.h"

#include "Platform/Core/System.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/TestText.h"

namespace {

class MemStream : public PlatformTest {
protected:
    // Clears the error once its type is read, so that a later check cannot meet an old one.
    static z48PException::PTypes TakeError() {
        const z48PException* error = z48PSystem::GetLastError();
        const z48PException::PTypes type = error ? error->type : z48PException::excInvalid;
        z48PSystem::ClearLastError();
        return type;
    }
};

}  // namespace

TEST_F(MemStream, GrowsWithWhatIsWrittenAndFillsGapsWithZeros) {
    z48PBinMem stream;
    EXPECT_FALSE(stream.IsOpen());
    EXPECT_TRUE(stream.Write(uint32_t(0x04030201)));
    EXPECT_EQ(Bytes(stream), "\1\2\3\4");
    // Cutting to 2 bytes also pulls the position back from 4. The write at 5 then leaves a gap
    // from 2 to 4, which must read as zeros and not as the former 3 and 4.
    EXPECT_TRUE(stream.SetSize(2));
    EXPECT_EQ(stream.Tell(), 2);
    EXPECT_TRUE(stream.Seek(5, z48PStream::Begin));
    EXPECT_TRUE(stream.Write(uint8_t(9)));
    EXPECT_EQ(Bytes(stream), std::string("\1\2\0\0\0\11", 6)) << "what was cut off must not come back";

    EXPECT_FALSE(stream.Seek(-7, z48PStream::End));
    EXPECT_EQ(TakeError(), z48PException::excInvalid);
    EXPECT_FALSE(stream.Seek(0, 3));
    EXPECT_EQ(TakeError(), z48PException::excInvalidValue);
    // Cut to 32 bits, this position would be 0 and pass as valid.
    EXPECT_FALSE(stream.Seek(int64_t(1) << 32, z48PStream::Begin)) << "positions do not wrap at 4 GB";
    EXPECT_EQ(stream.Tell(), 6);
}

TEST_F(MemStream, ReadsOnlyWholeValues) {
    const uint8_t bytes[] = {1, 2, 3};
    z48PBinMem stream(bytes, sizeof bytes);
    uint32_t word = 0;
    uint16_t half = 0;
    EXPECT_FALSE(stream.Read(word));
    EXPECT_EQ(stream.Tell(), 0);
    EXPECT_TRUE(stream.Read(half));
    EXPECT_EQ(half, 0x0201);
    // Unlike the typed reads, this one takes what is left, a single byte.
    EXPECT_EQ(stream.Read(&word, 4), 1u);
    EXPECT_TRUE(stream.IsEOF());
    EXPECT_FALSE(stream.SeekToBegin() && stream.Write(uint8_t(0))) << "bytes that are only read";
    EXPECT_EQ(TakeError(), z48PException::excBufferOverflow);
}

TEST_F(MemStream, StaysWithinTheCallersBuffer) {
    char buffer[16] = "";
    z48PBinMem stream;
    stream.Attach(buffer, sizeof buffer, true);
    EXPECT_EQ(stream.GetSize(), 0);
    // Seventeen bytes do not fit into 16, and none of them is written rather than the first 16.
    EXPECT_EQ(stream.Write("0123456789abcdefg", 17), 0u);
    EXPECT_EQ(TakeError(), z48PException::excBufferOverflow);
    EXPECT_EQ(stream.Write("0123456789abcdef", 16), 16u);
    EXPECT_EQ(std::string(buffer, 16), "0123456789abcdef");
    EXPECT_FALSE(stream.Seek(17, z48PStream::Begin));
    EXPECT_FALSE(stream.Compact(4));
    EXPECT_TRUE(stream.Create(100, false)) << "lets go of the caller's buffer";
    EXPECT_EQ(stream.GetSize(), 100);
    EXPECT_EQ(stream.GetData()[0], 0);
}

TEST_F(MemStream, CopiesRanges) {
    z48PBinMem source, target;
    source.Write("0123456789ab", 12);
    source.Seek(3, z48PStream::Begin);
    EXPECT_FALSE(source.CopyTo(target, 5, 0, 10));
    EXPECT_EQ(TakeError(), z48PException::excInvalidValue);
    // In 32 bits, 5 + 0xFFFFFFFF would be 4 and seem to lie within the 12 bytes.
    EXPECT_FALSE(source.CopyTo(target, 5, 0, 0xFFFFFFFF)) << "sums do not wrap";
    // Takes three bytes from offset 5 of the source to offset 2 of the target, whose first two
    // bytes become zeros.
    EXPECT_TRUE(source.CopyTo(target, 5, 2, 3));
    EXPECT_EQ(Bytes(target), std::string("\0\0"
                                         "567",
                                         5));
    EXPECT_EQ(source.Tell(), 3);

    // A count of 0 means all that follows: "ab" from offset 10 lands at 4 and overwrites the "7".
    EXPECT_TRUE(target.CopyFrom(source, 10, 4, 0));
    EXPECT_EQ(Bytes(target), std::string("\0\0"
                                         "56ab",
                                         6));
    EXPECT_LE(target.Tell(), target.GetSize());
    EXPECT_FALSE(target.CopyFrom(source, 10, 4, 9)) << "the source has only two bytes there";
}
