// A JPEG of a million pixels into an offscreen, beside libjpeg alone.
#include <benchmark/benchmark.h>

#include <cstdio>

#include <jpeglib.h>

#include <vector>

#include "Platform/Image/Offscreen.h"

namespace {

constexpr int32_t kSide = 1000;

std::vector<uint8_t> MakeJpeg() {
    z48POffscreen picture(kSide, kSide, z48POffscreen::clrDepthRGB, z48POffscreen::typeMemory,
                          z48POffscreen::clrTypeRGB, 1);
    for (int32_t y = 0; y < kSide; ++y) {
        // A slope with a saw of 40 steps on it, over the three bytes of each pixel. The sum
        // reaches 998 + 39 = 1037 in the last corner and wraps at 256, there to 13, which adds
        // hard edges.
        for (int32_t x = 0; x < 3 * kSide; ++x) picture.GetRow(y)[x] = static_cast<uint8_t>(x * y / 3000 + x % 40);
    }
    std::vector<uint8_t> file(3 * kSide * kSide);
    // Goes in as the room, three bytes for each pixel, and comes back as the length to which the
    // file is cut.
    uint32_t size = static_cast<uint32_t>(file.size());
    picture.SaveJPEGToMemory(file.data(), size, 80);
    file.resize(size);
    return file;
}

void LibjpegAlone(benchmark::State& state) {
    const std::vector<uint8_t> file = MakeJpeg();
    std::vector<uint8_t> pixels(3 * kSide * kSide);
    for (auto _ : state) {
        jpeg_decompress_struct codec;
        jpeg_error_mgr errors;
        // Has to be set before the codec is created, since creating it already reports errors
        // through this.
        codec.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&codec);
        jpeg_mem_src(&codec, file.data(), file.size());
        jpeg_read_header(&codec, TRUE);
        jpeg_start_decompress(&codec);
        while (codec.output_scanline < codec.output_height) {
            JSAMPROW row = &pixels[3 * kSide * codec.output_scanline];
            jpeg_read_scanlines(&codec, &row, 1);
        }
        jpeg_finish_decompress(&codec);
        jpeg_destroy_decompress(&codec);
    }
}

void LoadJpeg(benchmark::State& state, z48POffscreen::PColorDepth depth) {
    const std::vector<uint8_t> file = MakeJpeg();
    // Kept over all rounds, whereas the compressed file is made once, outside the timing.
    z48POffscreen picture;
    for (auto _ : state) {
        picture.LoadJpegFromBuffer(file, z48POffscreen::typeMemory, depth, z48POffscreen::clrTypeBGR, 1);
    }
}

}  // namespace

BENCHMARK(LibjpegAlone)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(LoadJpeg, 24 bits, z48POffscreen::clrDepthRGB)->Unit(benchmark::kMicrosecond);
// Loads the same JPEG as the line above, so the difference between the two is the price of the
// colour depth.
BENCHMARK_CAPTURE(LoadJpeg, 16 bits, z48POffscreen::clrDepth64k)->Unit(benchmark::kMicrosecond);
