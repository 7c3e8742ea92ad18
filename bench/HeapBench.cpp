// The engine heap beside the process heap it sits on: small blocks, taken and given back, alone and on all processors.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "Platform/Core/Z48MemMgr.h"

namespace {

constexpr size_t kBlocks = 64;

template <auto Allocate, auto Free>
void SmallBlocks(benchmark::State& state) {
    void* blocks[kBlocks];
    for (auto _ : state) {
        for (size_t i = 0; i < kBlocks; ++i) benchmark::DoNotOptimize(blocks[i] = Allocate(16 + 8 * i));
        for (void* block : blocks) Free(block);
    }
    state.SetItemsProcessed(static_cast<int64_t>(state.iterations() * kBlocks));
}

}  // namespace

BENCHMARK(SmallBlocks<z48PHeapAllocate, z48PHeapFree>)->Name("engine heap")->ThreadRange(1, 8)->UseRealTime();
BENCHMARK(SmallBlocks<std::malloc, std::free>)->Name("process heap")->ThreadRange(1, 8)->UseRealTime();
