// A picture of a million pixels on its way into another format, beside the plain copy of its bytes.
#include <benchmark/benchmark.h>

#include <cstring>

#include "Platform/Offscreen.h"

namespace {

constexpr int32_t kSide = 1000;

z48POffscreen MakeSource() {
    z48POffscreen source(kSide, kSide, z48POffscreen::clrDepthRGBA, z48POffscreen::typeMemory,
                         z48POffscreen::clrTypeRGB, 1);
    std::memset(source.GetBits(), 0x5A, source.GetInfo().GetSize());
    return source;
}

void Convert(benchmark::State& state, z48POffscreen::PColorDepth depth, z48POffscreen::PColorTypes type) {
    const z48POffscreen source = MakeSource();
    z48POffscreen target;
    for (auto _ : state) {
        target.Convert(source, z48POffscreen::typeMemory, depth, false, nullptr, type, 1);
        benchmark::ClobberMemory();
    }
}

void Memcpy(benchmark::State& state) {
    const z48POffscreen source = MakeSource();
    z48POffscreen target(source);
    for (auto _ : state) {
        std::memcpy(target.GetBits(), source.GetBits(), source.GetInfo().GetSize());
        benchmark::ClobberMemory();
    }
}

}  // namespace

BENCHMARK(Memcpy)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Convert, same, z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeRGB)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Convert, exchanged, z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeBGR)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Convert, 16 bits, z48POffscreen::clrDepth64k, z48POffscreen::clrTypeBGR)
    ->Unit(benchmark::kMicrosecond);
