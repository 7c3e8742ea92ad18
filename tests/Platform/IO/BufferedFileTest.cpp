/*
 * Checks a file that reads and writes through a window in memory: when changes reach the disk, how
 * requests at the file's limits behave, and whether arbitrary sequences match a plain string. The
 * disk is read separately through ReadFile, so that data still held in the window can be told from
 * data written.
 */
#include "Platform/IO/BufferedFile.h"

#include <cstring>
#include <random>

#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

class BufferedFile : public PlatformTest {
protected:
    z48PWString Path() const { return z48PWString((m_folder / "file").c_str()); }

    // Declared before the file so that it is destroyed after it; the file is gone by the time its
    // folder is removed.
    TempFolder m_folder;
    z48PBufferedBinFile m_file;
};

}  // namespace

TEST_F(BufferedFile, WritesBackWhenFlushedOrClosed) {
    WriteFile(m_folder / "file", std::string(5000, 'x'));
    ASSERT_TRUE(m_file.Open(Path(), z48PBinFile::ReadWrite, 2048));
    m_file.SeekToEnd();
    EXPECT_EQ(m_file.Write("abc", 3), 3u);
    EXPECT_EQ(m_file.GetSize(), 5003);
    // The new bytes already count in GetSize, but the disk does not have them before Flush.
    EXPECT_EQ(ReadFile(m_folder / "file").size(), 5000u);
    EXPECT_TRUE(m_file.Flush());
    EXPECT_EQ(ReadFile(m_folder / "file").substr(4998), "xxabc");
    m_file.SeekToBegin();
    EXPECT_TRUE(m_file.Write(uint8_t('y')));
    EXPECT_FALSE(m_file.SetSize(3));
    EXPECT_TRUE(m_file.Close());
    EXPECT_EQ(ReadFile(m_folder / "file").substr(0, 2), "yx");
    uint8_t byte;
    // All three calls must fail for the whole to be false, so each of them is really tried on the
    // closed file.
    EXPECT_FALSE(m_file.Read(byte) || m_file.Write(byte) || m_file.Seek(0, z48PStream::Begin));
}

TEST_F(BufferedFile, ReadsNoHalfValues) {
    WriteFile(m_folder / "file", "abcdef");
    ASSERT_TRUE(m_file.Open(Path(), z48PBinFile::ReadOnly, 100));
    uint32_t word;
    EXPECT_TRUE(m_file.Read(word));
    // Two of the six bytes are left, too few for the value, and the position stays at 4 instead of
    // using them up.
    EXPECT_FALSE(m_file.Read(word));
    EXPECT_EQ(m_file.Tell(), 4);
    EXPECT_FALSE(m_file.Write(word)) << "opened for reading";
    // From 4 this leads to -6. Seek itself accepts it, and only the read that follows fails.
    EXPECT_TRUE(m_file.Seek(-10, z48PStream::Current));
    EXPECT_FALSE(m_file.Read(word)) << "before the start";
    EXPECT_TRUE(m_file.Seek(100'000, z48PStream::Begin));
    EXPECT_TRUE(m_file.IsEOF());
}

// Small and large requests at random places, against the same in memory.
TEST_F(BufferedFile, EqualsAFileInMemory) {
    std::mt19937 random(3);
    std::string expected(20'000, '\0');
    for (char& unit : expected) unit = static_cast<char>(random());
    WriteFile(m_folder / "file", expected);
    ASSERT_TRUE(m_file.Open(Path(), z48PBinFile::ReadWrite, 1024));
    std::string buffer(5000, '\0');
    for (int step = 0; step < 5000; ++step) {
        // The position may equal the size, so some writes append and make the file grow.
        const size_t position = random() % (expected.size() + 1);
        // Every tenth step may ask for far more than the 1024 bytes of the window, the others for
        // less than 50.
        const uint32_t count = random() % (step % 10 == 0 ? 5000 : 50);
        ASSERT_TRUE(m_file.Seek(static_cast<int64_t>(position), z48PStream::Begin));
        if (random() % 3 == 0) {
            std::memset(buffer.data(), step, count);
            ASSERT_EQ(m_file.Write(buffer.data(), count), count);
            if (expected.size() < position + count) expected.resize(position + count);
            expected.replace(position, count, buffer, 0, count);
        } else {
            // A read that crosses the end must return just what stands before it.
            const size_t there = std::min<size_t>(count, expected.size() - position);
            ASSERT_EQ(m_file.Read(buffer.data(), count), there);
            ASSERT_EQ(expected.compare(position, there, buffer, 0, there), 0) << step;
        }
    }
    EXPECT_TRUE(m_file.Close());
    EXPECT_TRUE(ReadFile(m_folder / "file") == expected);
}

TEST_F(BufferedFile, FillsAGapWithZeros) {
    ASSERT_TRUE(m_file.Open(Path(), z48PBinFile::Create));
    EXPECT_TRUE(m_file.Write(uint8_t('a')));
    EXPECT_TRUE(m_file.Seek(4, z48PStream::Begin)) << "beyond the end, but within the window";
    EXPECT_TRUE(m_file.Write(uint8_t('b')));
    EXPECT_TRUE(m_file.Close());
    // The explicit length keeps the zeros, at which a plain literal would end.
    EXPECT_EQ(ReadFile(m_folder / "file"), std::string("a\0\0\0b", 5));
}
