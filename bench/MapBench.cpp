// Reading of map data, beside a copy of the same bytes out of memory.
#include <benchmark/benchmark.h>

#include <cstring>

#include "tests/support/TestPlatform.h"
#include "tests/support/map/OpenedMap.h"

namespace {

// Measures reading a section, reading single names and decoding Huffman symbols, with a plain
// memory copy for comparison. The two reading benchmarks open the same generated map, in which one
// tile has been enlarged, and look up the tile's header before the timing starts. DecodeSymbols
// needs neither map nor platform: it encodes its own numbers first and times only the decoding.
const TTileId kTown(29, 26, 6);

// A tile with as much in it as one of a city, and the names of the town.
const SampleMap& GetFiles() {
    static const SampleMap files(GetSampleRegion(), [](SampleMap& map) {
        map.tiles[kTown].nodes = std::string(60000, 'n');
        // ReadName looks these up in the parent of kTown.
        for (const SampleStreet& street : map.region.streets) map.AddName(map.GetNameTile(kTown), street.name);
    });
    return files;
}

void ReadSection(benchmark::State& state) {
    TestPlatform platform;
    OpenedMap map(GetFiles());
    const TTileHeader tile = map.GetHeader(kTown);
    for (auto _ : state) benchmark::DoNotOptimize(map.database.ReadSection(kTown, tile.nodes).data());
    state.SetBytesProcessed(state.iterations() * tile.nodes.size);
}

void CopySection(benchmark::State& state) {
    // As long as the nodes of the enlarged tile, so that both rates refer to the same amount.
    const std::string from(60000, 'n');
    std::string to(from.size(), 0);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(from.size()));
}

void ReadName(benchmark::State& state) {
    TestPlatform platform;
    OpenedMap map(GetFiles());
    const TTileHeader tile = map.GetHeader(kTown.GetParent());
    const std::map<SampleName, uint32_t>& places = GetFiles().tiles.at(tile.id).namePlaces;
    auto place = places.begin();
    for (auto _ : state) {
        // Steps before reading and returns to the first name after the last, so the passes go
        // round through all names.
        if (++place == places.end()) place = places.begin();
        benchmark::DoNotOptimize(
            map.database.ReadString_Offbrd(tile.strings.position + place->second, tile.id, CMapDB::EMarkedPart::Drop));
    }
    state.SetItemsProcessed(state.iterations());
}

// Numbers as the points of roads are made of: mostly small.
void DecodeSymbols(benchmark::State& state) {
    SymbolCoder coder;
    const auto write = [&] {
        BitWriter bits;
        // The remainder is at most 7918 and is shifted by up to 12 bits: i = 100 gives 2081 >> 9 =
        // 4.
        for (uint32_t i = 0; i < 10000; ++i) coder.Write(bits, static_cast<uint16_t>(i * i % 7919 >> i % 13));
        return bits.GetBytes();
    };
    // The codes depend on how often each symbol occurs, so the numbers are written twice. This
    // first output is dropped; the one after MakeCodes is decoded.
    write();
    coder.MakeCodes();
    const std::string bytes = write(), record = coder.GetRecord();
    CHuffman tree;
    z48PByteCursor from(record.data(), record.size());
    if (!tree.Load(from)) return state.SkipWithError("no tree");
    for (auto _ : state) {
        // Decoding uses up the cursor, so each pass starts a new one. It must read exactly as many
        // symbols as were written.
        CBitCursor bits{z48PByteCursor(bytes.data(), bytes.size())};
        uint32_t sum = 0;
        for (uint32_t i = 0; i < 10000; ++i) sum += tree.DecodeSymbol(bits);
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * 10000);
}

BENCHMARK(ReadSection);
BENCHMARK(CopySection);
BENCHMARK(ReadName);
BENCHMARK(DecodeSymbols);

}  // namespace
