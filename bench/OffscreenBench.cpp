// A picture of a million pixels on its way into another format, copied, blended and scaled, beside the plain copy of
// its bytes.
#include <benchmark/benchmark.h>

#include <cstring>

#include "Platform/Image/Offscreen.h"

namespace {

// Times single picture operations on a square of 1000 by 1000 pixels. The pictures are made before
// the timed loop, which then repeats one operation into the same target, so the cost of preparing
// them is left out. Memcpy gives the floor that the others are compared with. Convert, Blit and
// Stretch get their format, mode or filter from the registrations at the end.
constexpr int32_t kSide = 1000;

z48POffscreen MakeSource() {
    z48POffscreen source(kSide, kSide, z48POffscreen::clrDepthRGBA, z48POffscreen::typeMemory,
                         z48POffscreen::clrTypeRGB, 1);
    // Every byte is written, so the loops read defined and equal content in every run.
    std::memset(source.GetBits(), 0x5A, source.GetInfo().GetSize());
    return source;
}

void Convert(benchmark::State& state, z48POffscreen::PColorDepth depth, z48POffscreen::PColorTypes type) {
    const z48POffscreen source = MakeSource();
    // Starts empty and outlives the iterations, so only the first conversion meets a target
    // without a picture.
    z48POffscreen target;
    for (auto _ : state) {
        target.Convert(source, z48POffscreen::typeMemory, depth, false, nullptr, type, 1);
        // Makes the compiler assume that all memory is read here, so it can't drop the writes as
        // unused.
        benchmark::ClobberMemory();
    }
}

void Memcpy(benchmark::State& state) {
    const z48POffscreen source = MakeSource();
    // Made from the source, so the byte count taken from the source also fits the target.
    z48POffscreen target(source);
    for (auto _ : state) {
        std::memcpy(target.GetBits(), source.GetBits(), source.GetInfo().GetSize());
        benchmark::ClobberMemory();
    }
}

void Blit(benchmark::State& state, z48POffscreen::PColorTypes type, z48POffscreen::EBlit mode) {
    const z48POffscreen source = MakeSource();
    // The source is clrTypeRGB, so this type decides whether the channels keep their order or are
    // exchanged.
    z48POffscreen target(kSide, kSide, z48POffscreen::clrDepthRGBA, z48POffscreen::typeMemory, type, 1);
    for (auto _ : state) {
        target.Blit({0, 0, kSide, kSide}, source, {0, 0}, mode);
        benchmark::ClobberMemory();
    }
}

void AlphaBlit(benchmark::State& state) {
    const z48POffscreen source = MakeSource();
    z48POffscreen target(source);
    for (auto _ : state) {
        // Each pass blends onto the result of the one before.
        target.AlphaBlit({0, 0, kSide, kSide}, source, {0, 0}, 0.5f);
        benchmark::ClobberMemory();
    }
}

void GradientFill(benchmark::State& state) {
    z48POffscreen target = MakeSource();
    for (auto _ : state) {
        // Both colours have equal bytes in all three channels, so their order makes no difference.
        target.GradientFill({0, 0, kSide, kSide}, 0, 0xFFFFFF);
        benchmark::ClobberMemory();
    }
}

void Stretch(benchmark::State& state, z48POffscreen::EFilter filter) {
    const z48POffscreen source = MakeSource();
    z48POffscreen target(source);
    for (auto _ : state) {
        // The upper left 500 by 500 pixels fill the whole target, so each source pixel covers
        // four.
        target.Stretch({0, 0, kSide, kSide}, source, {0, 0, kSide / 2, kSide / 2}, filter);
        benchmark::ClobberMemory();
    }
}

}  // namespace

BENCHMARK(Memcpy)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Convert, same, z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeRGB)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Convert, exchanged, z48POffscreen::clrDepthRGBA, z48POffscreen::clrTypeBGR)
    ->Unit(benchmark::kMicrosecond);
// Changes the depth and the order of the channels at once.
BENCHMARK_CAPTURE(Convert, 16 bits, z48POffscreen::clrDepth64k, z48POffscreen::clrTypeBGR)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Blit, same, z48POffscreen::clrTypeRGB, z48POffscreen::EBlit::Copy)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Blit, keyed, z48POffscreen::clrTypeRGB, z48POffscreen::EBlit::Keyed)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Blit, exchanged, z48POffscreen::clrTypeBGR, z48POffscreen::EBlit::Copy)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(AlphaBlit)->Unit(benchmark::kMicrosecond);
BENCHMARK(GradientFill)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Stretch, nearest, z48POffscreen::EFilter::Nearest)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Stretch, bilinear, z48POffscreen::EFilter::Bilinear)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Stretch, bicubic, z48POffscreen::EFilter::Bicubic)->Unit(benchmark::kMicrosecond);
