/*
 * Reads numbers through a CCachedFileStream and checks when they come from memory and when from
 * the file. The file holds the numbers 0 to 2999, so a value tells its own position: number n lies
 * at byte 4 * n. A TFilePart names the file, a number that identifies it in the cache and the
 * range that may be read; offsets count from the start of that range. The load and hit counters,
 * or changes made to the file behind the stream's back, show which source was used.
 */
#include "Engine/Utils/CachedFileStream.h"

#include <gtest/gtest.h>

#include "Platform/IO/MemStream.h"
#include "tests/support/TestClock.h"
#include "tests/support/TestPlatform.h"

namespace {

constexpr int64_t kChunk = CCachedFileStream::kChunkSize;

class CachedFileStream : public PlatformTest {
protected:
    CachedFileStream() {
        for (int32_t i = 0; i < 3000; ++i) m_file.Write(i);  // almost three chunks
        m_stream.Resize(3);
    }

    // The numbers from there on.
    std::vector<int32_t> Read(int64_t offset, size_t count, const TFilePart& part) {
        // Filled with -1, so that bytes reported as read but never written would show up in the
        // comparison.
        std::vector<int32_t> numbers(count, -1);
        const uint32_t size = m_stream.Read(part, offset, {reinterpret_cast<uint8_t*>(numbers.data()), 4 * count});
        numbers.resize(size / 4);
        return numbers;
    }
    // Takes the size at the time of the call, so a part made after the file has grown covers the
    // new numbers.
    TFilePart GetPart(uint64_t number = 1) { return {&m_file, number, 0, m_file.GetSize()}; }

    z48PBinMem m_file{0};
    CCachedFileStream m_stream;
};

TEST_F(CachedFileStream, ReadsAcrossChunksFromMemory) {
    // A chunk holds 1024 numbers, so these four lie across the first two chunks and cost two
    // loads.
    EXPECT_EQ(Read(kChunk - 8, 4, GetPart()), (std::vector<int32_t>{1022, 1023, 1024, 1025}));
    EXPECT_EQ(m_stream.GetLoads(), 2u);
    EXPECT_EQ(Read(0, 2048, GetPart()).back(), 2047);
    EXPECT_EQ(m_stream.GetLoads(), 2u);
    EXPECT_EQ(m_stream.GetHits(), 2u);

    TFilePart part = GetPart();
    part.begin = 400;
    part.end = 440;
    // Byte 400 + 32 = 432 is number 108, and the end at 440 leaves room for two of the ten. Offset
    // 40 is the end itself, and a negative offset yields nothing even though the file has data
    // there.
    EXPECT_EQ(Read(32, 10, part), (std::vector<int32_t>{108, 109}));
    EXPECT_TRUE(Read(40, 10, part).empty());
    EXPECT_TRUE(Read(-4, 1, part).empty());
}

TEST_F(CachedFileStream, SeesWhatIsAddedAndWhatIsDropped) {
    EXPECT_EQ(Read(4 * 2999, 2, GetPart()), std::vector<int32_t>{2999});
    m_file.SeekToEnd();
    m_file.Write(int32_t{3000});
    // The last chunk was in memory with 2999 as its end; the larger part must make the stream
    // fetch what was added.
    EXPECT_EQ(Read(4 * 2999, 2, GetPart()), (std::vector<int32_t>{2999, 3000}));

    m_file.SeekToBegin();
    m_file.Write(int32_t{-5});
    m_stream.DropRange(2, 0, 4);
    EXPECT_EQ(Read(0, 1, GetPart()), std::vector<int32_t>{-5});  // not in memory yet
    m_file.SeekToBegin();
    m_file.Write(int32_t{-6});
    // The file now says -6, but the chunk is in memory and still gives -5. It is read anew only
    // after DropRange with the number 1 of this part.
    EXPECT_EQ(Read(0, 1, GetPart()), std::vector<int32_t>{-5});
    m_stream.DropRange(1, 0, 4);
    EXPECT_EQ(Read(0, 1, GetPart()), std::vector<int32_t>{-6});
}

TEST_F(CachedFileStream, TriesAgainWhatCouldNotBeRead) {
    TFilePart part = GetPart();
    part.end = 2 * part.end;  // the file is shorter than was said
    // Half of the 8 bytes exist, and a partial result is not handed out: nothing is returned and
    // an error is set. The next read asks for just the 4 that exist and must succeed despite the
    // failure before it.
    EXPECT_TRUE(Read(m_file.GetSize() - 4, 2, part).empty());
    EXPECT_EQ(z48Platform::GetThreadData()->error->type, z48PException::excFileAccess);
    EXPECT_EQ(Read(m_file.GetSize() - 4, 1, part), std::vector<int32_t>{2999});
    EXPECT_TRUE(Read(int64_t{1} << 40, 1, {&m_file, 1, 0, INT64_MAX}).empty());
}

// Its first chunk lies on a part of the card that takes half a second to tell that it can't be read.
class DamagedFile : public z48PStream {
public:
    explicit DamagedFile(z48PStream& whole) : m_whole(whole) {}

    bool Close() override { return m_whole.Close(); }
    bool IsOpen() const override { return m_whole.IsOpen(); }
    EType GetType() const override { return m_whole.GetType(); }
    int64_t GetSize() const override { return m_whole.GetSize(); }
    bool SetSize(int64_t size) override { return m_whole.SetSize(size); }
    bool Seek(int64_t offset, int32_t origin) override { return m_whole.Seek(offset, origin); }
    int64_t Tell() const override { return m_whole.Tell(); }
    uint32_t Write(const void* buffer, uint32_t count) override { return m_whole.Write(buffer, count); }
    uint32_t Read(void* buffer, uint32_t count) override {
        // The position before the read decides, so only reads that begin in the first chunk are
        // refused.
        if (!isDamaged || Tell() >= kChunk) return m_whole.Read(buffer, count);
        ++refusals;
        clock.AdvanceMs(500);
        z48PRetry::NoteRefusal();
        return 0;
    }

    TestClock clock;
    bool isDamaged = true;
    int32_t refusals = 0;

private:
    z48PStream& m_whole;
};

TEST_F(CachedFileStream, LeavesADamagedPlaceAloneForAWhile) {
    DamagedFile file(m_file);
    const TFilePart part{&file, 1, 0, file.GetSize()};
    for (int32_t frame = 0; frame < 5; ++frame) {
        const uint32_t refusals = z48PRetry::CountRefusals();
        EXPECT_TRUE(Read(0, 1, part).empty());
        // The stream must note a refusal even when it doesn't ask the file, or the caller would
        // take the empty answer for final.
        EXPECT_GT(z48PRetry::CountRefusals(), refusals) << "it may still be there";
        EXPECT_EQ(Read(kChunk, 1, part), std::vector<int32_t>{1024});
    }
    // Five frames cost one slow attempt. The place is tried again once ten seconds have passed.
    EXPECT_EQ(file.refusals, 1);
    file.isDamaged = false;
    file.clock.AdvanceMs(10'000);
    EXPECT_EQ(Read(0, 1, part), std::vector<int32_t>{0});
}

}  // namespace
