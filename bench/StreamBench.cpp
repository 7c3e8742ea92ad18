// Streams beside what lies underneath them: the C library's files and memcpy. Each block is read or written whole.
#include <benchmark/benchmark.h>
#include <stdlib.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <vector>

#include "Platform/IO/BitStream.h"
#include "Platform/IO/BufferedFile.h"
#include "Platform/IO/MemStream.h"

namespace {

// 16 MiB. The block sizes below and the four bytes of a value divide it evenly, so a pass ends
// exactly at the end of the file.
constexpr int64_t kFileSize = 16 << 20;

// A file of that size, in the page cache after the first round.
class TScratchFile {
public:
    TScratchFile() {
        // mkstemp replaces the X's in m_path with a free name and creates the file, so that nobody
        // else gets the same name. Its descriptor is not needed, as the file is opened again by
        // name.
        close(mkstemp(m_path));
        std::FILE* file = std::fopen(m_path, "wb");
        // Written in full, so that the readers find real content and the writers overwrite bytes
        // that exist.
        const std::vector<char> bytes(kFileSize, 'x');
        std::fwrite(bytes.data(), 1, bytes.size(), file);
        std::fclose(file);
    }
    ~TScratchFile() { std::remove(m_path); }
    const char* Path() const { return m_path; }
    z48PWString WidePath() const { return z48PWString(m_path); }

private:
    // Must be a writable array, not a pointer to a literal, because mkstemp changes it in place.
    // The 24 characters and the final zero fit into 32.
    char m_path[32] = "/tmp/velmor-bench-XXXXXX";
};

// Made at the first call and removed when the process ends. All file benchmarks share it, so none
// of them may leave it shorter than kFileSize.
const TScratchFile& Scratch() {
    static const TScratchFile file;
    return file;
}

// 4 KiB, 64 KiB and 1 MiB, which makes 4096, 256 or 16 blocks for one pass over the file.
void Blocks(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(4 << 10)->Arg(64 << 10)->Arg(1 << 20);
}

// Turns the rounds into a throughput; each round stands for one block of this many bytes.
void Count(benchmark::State& state, int64_t bytes) {
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations()) * bytes);
}

void FreadBlocks(benchmark::State& state) {
    std::vector<uint8_t> block(static_cast<size_t>(state.range(0)));
    std::FILE* file = std::fopen(Scratch().Path(), "rb");
    for (auto _ : state) {
        // At the end of the file fread returns less than a block. rewind also clears the end mark,
        // without which later reads could go on failing.
        if (std::fread(block.data(), 1, block.size(), file) != block.size()) std::rewind(file);
    }
    std::fclose(file);
    Count(state, state.range(0));
}
BENCHMARK(FreadBlocks)->Apply(Blocks);

void FileStreamReadBlocks(benchmark::State& state) {
    std::vector<uint8_t> block(static_cast<size_t>(state.range(0)));
    const uint32_t size = static_cast<uint32_t>(block.size());
    z48PBinFile file(Scratch().WidePath(), z48PBinFile::ReadOnly);
    for (auto _ : state) {
        // The same rule as for fread: a short read sends the stream back to the start, and the
        // next round reads the first block.
        if (file.Read(block.data(), size) != size) file.SeekToBegin();
    }
    Count(state, state.range(0));
}
BENCHMARK(FileStreamReadBlocks)->Apply(Blocks);

void FwriteBlocks(benchmark::State& state) {
    const std::vector<uint8_t> block(static_cast<size_t>(state.range(0)));
    // "r+b" keeps the file and its length. "wb" would empty it, and the readers need it whole.
    std::FILE* file = std::fopen(Scratch().Path(), "r+b");
    int64_t at = 0;
    for (auto _ : state) {
        std::fwrite(block.data(), 1, block.size(), file);
        // With blocks of 64 KiB, the position reaches 16 MiB after 256 rounds and goes back to 0,
        // so the file never grows.
        if ((at += state.range(0)) >= kFileSize) std::rewind(file), at = 0;
    }
    std::fclose(file);
    Count(state, state.range(0));
}
BENCHMARK(FwriteBlocks)->Apply(Blocks);

void FileStreamWriteBlocks(benchmark::State& state) {
    const std::vector<uint8_t> block(static_cast<size_t>(state.range(0)));
    z48PBinFile file(Scratch().WidePath(), z48PBinFile::ReadWrite);
    int64_t at = 0;
    for (auto _ : state) {
        file.Write(block.data(), static_cast<uint32_t>(block.size()));
        // Goes back at the same point as FwriteBlocks, so both overwrite the same bytes in the
        // same order.
        if ((at += state.range(0)) >= kFileSize) file.SeekToBegin(), at = 0;
    }
    Count(state, state.range(0));
}
BENCHMARK(FileStreamWriteBlocks)->Apply(Blocks);

void MemcpyOutBlocks(benchmark::State& state) {
    // The vector is filled with zeros here, so its pages are already in place when the loop
    // starts.
    std::vector<uint8_t> block(static_cast<size_t>(state.range(0))), memory(kFileSize);
    size_t at = 0;
    for (auto _ : state) {
        std::memcpy(block.data(), memory.data() + at, block.size());
        // Makes the compiler assume that the memory is looked at, so it cannot drop a copy whose
        // result nobody uses.
        benchmark::ClobberMemory();
        // Comes round exactly at the end, since every block size divides the memory. A size that
        // does not would let the last copy run past it.
        if ((at += block.size()) >= memory.size()) at = 0;
    }
    Count(state, state.range(0));
}
BENCHMARK(MemcpyOutBlocks)->Apply(Blocks);

void MemStreamReadBlocks(benchmark::State& state) {
    std::vector<uint8_t> block(static_cast<size_t>(state.range(0)));
    z48PBinMem memory(static_cast<uint32_t>(kFileSize));
    for (auto _ : state) {
        memory.Read(block.data(), static_cast<uint32_t>(block.size()));
        benchmark::ClobberMemory();
        // Asked after each block, so that the next round starts at the beginning instead of with a
        // read that finds nothing.
        if (memory.IsEOF()) memory.SeekToBegin();
    }
    Count(state, state.range(0));
}
BENCHMARK(MemStreamReadBlocks)->Apply(Blocks);

void MemcpyInBlocks(benchmark::State& state) {
    std::vector<uint8_t> block(static_cast<size_t>(state.range(0))), memory(kFileSize);
    size_t at = 0;
    for (auto _ : state) {
        // The reverse of MemcpyOutBlocks: one block is written over and over, to a place that
        // moves through the whole memory.
        std::memcpy(memory.data() + at, block.data(), block.size());
        benchmark::ClobberMemory();
        if ((at += block.size()) >= memory.size()) at = 0;
    }
    Count(state, state.range(0));
}
BENCHMARK(MemcpyInBlocks)->Apply(Blocks);

void MemStreamWriteBlocks(benchmark::State& state) {
    const std::vector<uint8_t> block(static_cast<size_t>(state.range(0)));
    z48PBinMem memory(static_cast<uint32_t>(kFileSize));
    for (auto _ : state) {
        memory.Write(block.data(), static_cast<uint32_t>(block.size()));
        benchmark::ClobberMemory();
        // Going back at the end keeps the writing within the 16 MiB that the stream was made with.
        if (memory.IsEOF()) memory.SeekToBegin();
    }
    Count(state, state.range(0));
}
BENCHMARK(MemStreamWriteBlocks)->Apply(Blocks);

// Single values, as most formats are read. A system call alone would cost some hundred nanoseconds.

template <class Stream>
void ReadValues(benchmark::State& state, Stream& stream) {
    // The sum makes every value count for something, so that no read can be left out. It may
    // overflow, which is well defined for unsigned numbers.
    uint32_t value = 0, sum = 0;
    for (auto _ : state) {
        // The stream type needs a Read for a uint32_t that tells whether it worked, and
        // SeekToBegin. One pass yields 4194304 values, then a failed read starts the next.
        if (!stream.Read(value)) stream.SeekToBegin();
        sum += value;
    }
    benchmark::DoNotOptimize(sum);
}

// The loop of ReadValues written out by hand, because a FILE has neither of the two methods that
// the template calls.
void FreadValues(benchmark::State& state) {
    std::FILE* file = std::fopen(Scratch().Path(), "rb");
    uint32_t value = 0, sum = 0;
    for (auto _ : state) {
        if (std::fread(&value, sizeof value, 1, file) != 1) std::rewind(file);
        sum += value;
    }
    benchmark::DoNotOptimize(sum);
    std::fclose(file);
}
BENCHMARK(FreadValues);

void FileStreamReadValues(benchmark::State& state) {
    z48PBinFile file(Scratch().WidePath(), z48PBinFile::ReadOnly);
    ReadValues(state, file);
}
BENCHMARK(FileStreamReadValues);

void BufferedFileReadValues(benchmark::State& state) {
    // Opened separately from being made, unlike z48PBinFile; after that, the same template serves
    // both.
    z48PBufferedBinFile file;
    file.Open(Scratch().WidePath(), z48PBinFile::ReadOnly, 16384);
    ReadValues(state, file);
}
BENCHMARK(BufferedFileReadValues);

void MemStreamReadValues(benchmark::State& state) {
    z48PBinMem memory(static_cast<uint32_t>(kFileSize));
    ReadValues(state, memory);
}
BENCHMARK(MemStreamReadValues);

void FileStreamWriteValues(benchmark::State& state) {
    z48PBinFile file(Scratch().WidePath(), z48PBinFile::ReadWrite);
    uint32_t value = 0;
    for (auto _ : state) {
        file.Write(++value);
        // After 4194304 values of four bytes, the 16 MiB are full and writing starts over. The
        // counter may wrap, as 2^32 is a multiple of that number.
        if (value % (kFileSize / 4) == 0) file.SeekToBegin();
    }
}
BENCHMARK(FileStreamWriteValues);

void BitStreamReadCompactInts(benchmark::State& state) {
    z48PBinMem memory(static_cast<uint32_t>(kFileSize));
    // The buffer and the stream are declared before the bit reader that is built on them, so they
    // are destroyed after it.
    uint8_t lent[1024];
    z48PBitStream bits(memory, lent);
    uint32_t value = 0, sum = 0;
    for (auto _ : state) {
        if (!bits.ReadCompactInt32(value, false)) memory.SeekToBegin();
        sum += value;
    }
    benchmark::DoNotOptimize(sum);
}
BENCHMARK(BitStreamReadCompactInts);

void DecodeCompactInts(benchmark::State& state) {
    std::vector<uint8_t> bytes(1 << 16);
    // As 7 and 256 have no common factor, all 256 byte values occur before the row repeats: 0, 7,
    // 14 and so on to 252, then 3.
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(i * 7);
    z48PByteCursor from(bytes);
    uint32_t sum = 0;
    for (auto _ : state) {
        // Tested before decoding, so no number is begun at the end. Starting over only takes a new
        // cursor on the same bytes.
        if (from.AtEnd()) from = z48PByteCursor(bytes);
        sum += DecodeCompactInt(from);
    }
    benchmark::DoNotOptimize(sum);
}
BENCHMARK(DecodeCompactInts);

}  // namespace
