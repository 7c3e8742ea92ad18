// The camera's way from the map to the screen, which every visible vertex goes, beside reading and writing the points
// and beside the same by matrix.
//
// What bounds it: straight down four multiplications a point, tilted two divisions besides.
#include <benchmark/benchmark.h>

#include <numbers>
#include <random>
#include <vector>

#include "Engine/Camera/3DCamera.h"

namespace {

constexpr int64_t kPoints = 10000;

std::vector<vec2i> MakePoints() {
    std::mt19937 random(1);
    std::uniform_int_distribution<int32_t> offset(-1000, 1000);
    std::vector<vec2i> points(kPoints);
    for (vec2i& point : points) point = {1320000 + offset(random), 5250000 + offset(random)};
    return points;
}

C3DCamera MakeCamera(double pitch) {
    C3DCamera camera;
    camera.SetOverview();
    camera.SetViewport(800, 480);
    camera.Rotate((pitch - 90) * std::numbers::pi / 180, C3DCamera::TAxe::X);
    camera.SetPosition({1320000, 2000, 5250000});
    camera.Update();
    return camera;
}

template <class F>
void Run(benchmark::State& state, F project) {
    const std::vector<vec2i> points = MakePoints();
    std::vector<vec2i> pixels(points.size());
    for (auto _ : state) {
        project(points, pixels);
        benchmark::DoNotOptimize(pixels.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * kPoints);
}

// The yardstick.
void MovePoints(benchmark::State& state) {
    Run(state, [](const auto& points, auto& pixels) {
        for (size_t i = 0; i < points.size(); ++i) pixels[i] = points[i] - vec2i(1320000, 5250000);
    });
}

void ProjectByMatrix(benchmark::State& state) {
    const C3DCamera camera = MakeCamera(static_cast<double>(state.range(0)));
    Run(state, [&](const auto& points, auto& pixels) {
        for (size_t i = 0; i < points.size(); ++i) pixels[i] = camera.ProjectToScreen({points[i].x, 0, points[i].y});
    });
}

void Project(benchmark::State& state) {
    const C3DCamera camera = MakeCamera(static_cast<double>(state.range(0)));
    Run(state, [&](const auto& points, auto& pixels) {
        camera.WorldToScreenBatch(points.data(), points.size(), pixels.data());
    });
}

BENCHMARK(MovePoints);
BENCHMARK(ProjectByMatrix)->Arg(90)->Arg(45);
BENCHMARK(Project)->Arg(90)->Arg(45);

}  // namespace
