/*
 * Checks the stream through which FreeType reads a font file. The fixture writes a patterned file,
 * and the tests open it and call the read function of the record directly, comparing the answers
 * with the bytes kept in memory. Offsets and lengths are chosen around blocks of 2048 bytes, and
 * reads that pass the end must come back short or empty.
 */
#include "Platform/Image/FontStream.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "tests/support/TempFolder.h"
#include "tests/support/TestPlatform.h"

namespace {

class FontStream : public PlatformTest {
protected:
    static constexpr uint32_t kBlock = 2048;

    void SetUp() override {
        PlatformTest::SetUp();
        // Neighbouring blocks differ: 2048 bytes further on, i * 7 gives the same byte again, but
        // i / 251 has grown by 8 or 9. The extra 100 bytes leave the last block partly filled.
        for (uint32_t i = 0; i < 200 * kBlock + 100; ++i) m_bytes += static_cast<char>(i * 7 + i / 251);
        std::ofstream(m_path, std::ios::binary) << m_bytes;
    }
    // As FreeType does it.
    std::string Read(size_t offset, size_t count) {
        std::string bytes(count, '?');
        FT_Stream record = m_stream.GetRecord();
        bytes.resize(record->read(record, offset, reinterpret_cast<unsigned char*>(bytes.data()), count));
        return bytes;
    }

    TempFolder m_folder;
    const std::string m_path = m_folder / "font";
    std::string m_bytes;
    z48PFontStream m_stream;
};

}  // namespace

TEST_F(FontStream, ReadsWhatTheFileHolds) {
    ASSERT_TRUE(m_stream.Open(z48PWString{m_path}));
    ASSERT_EQ(m_stream.GetRecord()->size, m_bytes.size());
    const size_t size = m_bytes.size();
    const struct {
        size_t offset, count;
    } cases[] = {{2045, 10}, {0, size}, {size - 5, 5}, {size - 5, 50}, {kBlock, kBlock}, {3, 3 * kBlock}, {7, 0}};
    for (const auto& c : cases) EXPECT_TRUE(Read(c.offset, c.count) == m_bytes.substr(c.offset, c.count)) << c.offset;
    EXPECT_EQ(Read(size, 1), "");
    EXPECT_EQ(Read(size + 5000, 1), "");
}

TEST_F(FontStream, RepeatedReadsLeaveTheFileAlone) {
    ASSERT_TRUE(m_stream.Open(z48PWString{m_path}));
    for (size_t block = 0; block < 64; ++block) Read(block * kBlock + 9, 20);
    // With the file emptied under the open stream, the second round can be answered from memory
    // alone. Block 64 was left out of the first round and so yields nothing.
    std::filesystem::resize_file(m_path, 0);
    for (size_t block = 0; block < 64; ++block) {
        EXPECT_TRUE(Read(block * kBlock + 9, 20) == m_bytes.substr(block * kBlock + 9, 20)) << block;
    }
    EXPECT_EQ(Read(64 * kBlock, 20), "") << "never read before";
}

TEST_F(FontStream, AMissingFileIsNotOpened) {
    EXPECT_FALSE(m_stream.Open(z48PWString{m_folder / "none"}));
}
