// A route drawn over the screen, beside the plain filling of as many pixels; and the matrix product of the camera.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "Platform/Geometry/Matrix4.h"
#include "Platform/Image/Stroke.h"

namespace {

// The size of the canvas, which also bounds the route and the area given to the rasterizer.
constexpr int32_t kWidth = 1080, kHeight = 1920;

class TCanvas : public z48PSpanSink {
public:
    // Nothing is clipped: the whole span must lie on the canvas. A span at x 500 in row 2 starts
    // at 2 * 1080 + 500 = 2660.
    void FillSpan(int32_t x, int32_t y, int32_t length, int32_t alpha) override {
        std::fill_n(m_pixels.begin() + y * kWidth + x, length, static_cast<uint16_t>(alpha));
        pixels += length;
    }
    // Grows over all rounds, so it is passed on as the item count without being multiplied by the
    // iterations.
    int64_t pixels = 0;

private:
    std::vector<uint16_t> m_pixels = std::vector<uint16_t>(kWidth * kHeight);
};

std::vector<vec2d> MakeRoute(int64_t count) {
    std::vector<vec2d> route;
    for (int64_t i = 0; i < count; ++i) {
        const double t = static_cast<double>(i) / static_cast<double>(count);
        // x swings between 60 and 1020, and y runs from 40 to just under 1880, so even a wide line
        // stays clear of the edges. With 200 points, the last one lies at y = 1870.8.
        route.push_back({540 + 480 * std::sin(9 * t), 40 + 1840 * t});
    }
    return route;
}

void DrawRoute(benchmark::State& state) {
    z48Platform::Init();
    const std::vector<vec2d> route = MakeRoute(state.range(0));
    TCanvas canvas;
    z48PScanRasterizer& rasterizer = *z48Platform::GetScanRasterizer();
    for (auto _ : state) {
        // The bounds are the last column and row, not the width and height. Begin comes before the
        // stroke is made, and End follows Finish, which completes the line.
        rasterizer.Begin({0, 0, kWidth - 1, kHeight - 1});
        z48PStroke stroke(rasterizer, canvas, static_cast<int32_t>(state.range(1)));
        for (const vec2d& point : route) stroke.AddPoint(point);
        stroke.Finish();
        rasterizer.End();
    }
    // Pixels are the items here as in FillRows, so the two rates can be compared directly.
    state.SetItemsProcessed(canvas.pixels);
    z48Platform::Done();
}

// The yardstick: rows as long as the line is wide.
void FillRows(benchmark::State& state) {
    TCanvas canvas;
    for (auto _ : state) {
        // With 12 pixels, columns 500 to 511 are filled in each of the 1920 rows, 23040 pixels a
        // round.
        for (int32_t y = 0; y < kHeight; ++y) canvas.FillSpan(500, y, static_cast<int32_t>(state.range(0)), 256);
    }
    state.SetItemsProcessed(canvas.pixels);
}

void MultiplyMatrices(benchmark::State& state) {
    z48PMatrix4<float> projection, view;
    projection.SetPerspective(60, 0.5f, 1, 1000);
    view.Translate({1, 2, 3});
    for (auto _ : state) {
        // Without this, the compiler could work out the product once, as neither matrix changes in
        // the loop.
        benchmark::DoNotOptimize(view);
        benchmark::DoNotOptimize(projection * view);
    }
}

BENCHMARK(DrawRoute)->Args({200, 1})->Args({200, 12})->Args({2000, 12});
BENCHMARK(FillRows)->Arg(1)->Arg(12);
BENCHMARK(MultiplyMatrices);

}  // namespace
