// Pictures of the sample card's icons: kept ones beside copying their pixels, new ones beside decoding a PNG of their
// size.
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "Icon/Icon_Service.h"
#include "Platform/Core/Platform.h"
#include "tests/support/card/ReadyCard.h"

using namespace z48Api;

namespace {

constexpr int32_t kSide = 48;
constexpr int32_t kStoredSide = 64;
constexpr int32_t kPlaces = 88;  // more than are kept
constexpr auto kDepth = z48POffscreen::clrDepthRGBA;

Icon::Service& GetIcons() {
    // Opened once for all benchmarks and never destroyed. The platform has to be initialised
    // before the service is made.
    static Icon::Service* const icons = [] {
        z48Platform::Init();
        auto* service = new Icon::Service;
        if (service->OpenReadOnlyResource(z48PWString(z48PATextRef(GetSampleCardPath("Data/Res/Icon.db")))) != KNoError)
            std::abort();
        return service;
    }();
    return *icons;
}

void CopyPixels(benchmark::State& state) {
    const std::vector<uint8_t> from(kSide * kSide * 4);
    std::vector<uint8_t> to(from.size());
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size());
        // Makes the compiler assume that the copied bytes are read; otherwise it could drop the
        // copy. A picture has 48 * 48 * 4 = 9216 bytes.
        benchmark::ClobberMemory();
    }
}
BENCHMARK(CopyPixels);

void FindKeptPicture(benchmark::State& state) {
    Icon::Service& icons = GetIcons();
    int32_t id = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(icons.GetCachedImage(IconImpl(id), kSide, kSide, kDepth));
        // Only 30 icons take turns, so from the second turn on they are found among the kept ones.
        id = (id + 1) % 30;
    }
}
BENCHMARK(FindKeptPicture);

void DecodePng(benchmark::State& state) {
    z48POffscreen picture;
    // The PNG is made from a real icon at its stored size, before the loop, so that only decoding
    // is timed.
    if (GetIcons().ReadImage(picture, kStoredSide, kStoredSide, kDepth, IconImpl(2)) != KNoError) std::abort();
    std::vector<uint8_t> png(100'000);
    auto size = static_cast<uint32_t>(png.size());
    // The size goes in as the room in the buffer and comes back as the length of the PNG.
    picture.SavePNGToMemory(png.data(), size);
    z48POffscreen decoded;
    for (auto _ : state) {
        decoded.LoadPNGFromMemory({png.data(), size}, z48POffscreen::typeMemory, kDepth, z48POffscreen::clrTypeBGR, 1);
    }
}
BENCHMARK(DecodePng)->Unit(benchmark::kMicrosecond);

// Stored in another size for the second.
void MakePicture(benchmark::State& state) {
    Icon::Service& icons = GetIcons();
    const auto side = static_cast<int32_t>(state.range(0));
    int32_t id = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(icons.GetCachedImage(IconImpl(id), side, side, kDepth));
        // An icon returns only after the 87 others, when it is no longer kept. If the service is
        // made to keep more, kPlaces must grow with it, or this measures FindKeptPicture again.
        id = (id + 1) % kPlaces;
    }
}
BENCHMARK(MakePicture)->Arg(kStoredSide)->Arg(kSide)->Unit(benchmark::kMicrosecond);

}  // namespace
