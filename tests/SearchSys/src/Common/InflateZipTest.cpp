/*
 * A packed text is inflated through buffers of different sizes into a sink that takes whole words
 * only. What the sink leaves must come again in front of the next bytes, or words would be torn.
 */
#include "SearchSys/src/Common/InflateZip.h"

#include <gtest/gtest.h>

#include "Platform/IO/MemStream.h"
#include "tests/support/TestPlatform.h"

namespace {

class Words final : public IRecordSink {
public:
    // Returns how many bytes at the end were not used: "a str" adds "a" and returns 3.
    size_t PartialLoad(std::span<const uint8_t> bytes) override {
        std::string_view rest(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        for (size_t end = 0; (end = rest.find(' ')) != rest.npos; rest.remove_prefix(end + 1)) {
            all.emplace_back(rest.substr(0, end));
        }
        return rest.size();
    }
    std::vector<std::string> all;
};

using InflateZip = PlatformTest;

TEST_F(InflateZip, RecordsComeWholeWhateverTheBuffersHold) {
    constexpr std::string_view kText = "a street and the seven houses ";
    z48PZip zip;
    ASSERT_TRUE(zip.CompressToBuffer(kText.data(), kText.size(), 3));
    const std::span<const uint8_t> packed = zip.GetBuffer();
    // With room for 6 bytes "a" is taken, but "street" then fills the buffer without its blank, so
    // Load fails after one word.
    for (const auto& [input, output, count] : {std::tuple(3, 8, 6u), {100, 8, 6u}, {100, 6, 1u}}) {
        z48PBinMem stream(packed.data(), static_cast<uint32_t>(packed.size()));
        Words words;
        uint32_t room = kText.size();
        CInflateZip chunk(words, stream, static_cast<uint32_t>(packed.size()), room);
        ASSERT_TRUE(chunk.SetBufferSizes(input, output));
        EXPECT_EQ(chunk.Load(), count == 6) << "the longest word and its blank have 7 letters";
        EXPECT_EQ(words.all.size(), count);
    }
}

}  // namespace
