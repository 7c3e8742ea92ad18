// The operations that run over every visible road and area, beside what bounds them: reading the points once.
#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "Platform/Geometry/Clipping2D.h"
#include "Platform/Geometry/Polyline2D.h"

using namespace z48PGeometry2D;

namespace {

// The coordinates do not stay within this radius: MakeRing scales it by a factor that lies between
// 0.4 and 1.2.
constexpr int32_t kRadius = 100000;

// A coast line: a circle with bays of many sizes, closed.
std::vector<vec2i> MakeRing(int64_t count) {
    // The fixed seed gives each benchmark the same outline for the same count, so their times can
    // be compared.
    std::mt19937 random(1);
    std::vector<vec2i> ring;
    double bay = 0;
    for (int64_t i = 0; i < count - 1; ++i) {
        // Each step keeps 95 percent of the last one and adds less than 1 either way, so
        // neighbours differ little and the sum stays below 1 / 0.05 = 20. The radius thus stays
        // between 0.4 and 1.2 of kRadius, and the ring never reaches the centre.
        bay = 0.95 * bay + std::uniform_real_distribution(-1.0, 1.0)(random);
        // One step fewer than there are points, since the last point repeats the first: a count of
        // 100 gives 99 directions.
        const double angle = 2 * std::numbers::pi * static_cast<double>(i) / static_cast<double>(count - 1);
        const double radius = kRadius * (0.8 + 0.02 * bay);
        ring.push_back(vec2i(vec2d(radius * std::cos(angle), radius * std::sin(angle))));
    }
    ring.push_back(ring[0]);
    return ring;
}

// Counts points as items, so that the rates of both sizes compare directly: a linear operation
// shows about the same for 100 and for 10000.
void Finish(benchmark::State& state) {
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// The yardstick: the box of the points.
void ReadPoints(benchmark::State& state) {
    const std::vector<vec2i> ring = MakeRing(state.range(0));
    for (auto _ : state) {
        recti box;
        box.SetFromPoints(ring);
        benchmark::DoNotOptimize(box);
    }
    Finish(state);
}

void ClipToRect(benchmark::State& state) {
    const std::vector<vec2i> ring = MakeRing(state.range(0));
    recti box;
    box.SetFromPoints(ring);
    // Working space for the clipper, with room for the points that cuts add. It is made before the
    // loop, so its allocation is not timed.
    std::vector<vec2i> a(2 * ring.size()), b(2 * ring.size());
    // The screen shows a quarter of the shape: two cuts.
    for (auto _ : state) {
        benchmark::DoNotOptimize(ClipPolygonToRect({ring, box, true}, recti(0, 0, kRadius, kRadius), {a, b}).data());
    }
    Finish(state);
}

void ClipToTrapezium(benchmark::State& state) {
    const std::vector<vec2i> ring = MakeRing(state.range(0));
    recti box;
    box.SetFromPoints(ring);
    std::vector<vec2i> a(2 * ring.size()), b(2 * ring.size());
    const std::vector<vec2i> view = {{-20000, 0}, {20000, 0}, {90000, 90000}, {-90000, 90000}, {-20000, 0}};
    recti viewBox;
    viewBox.SetFromPoints(view);
    for (auto _ : state) {
        benchmark::DoNotOptimize(
            ClipPolygonToConvexPolygon({ring, box, true}, view, viewBox, ELineSide::Right, {a, b}).data());
    }
    Finish(state);
}

void ClipPolyline(benchmark::State& state) {
    const std::vector<vec2i> ring = MakeRing(state.range(0));
    std::vector<vec2i> piece(ring.size());
    for (auto _ : state) {
        // Each call yields one piece and moves the cursor on; a negative cursor says that none is
        // left. The outline may enter the square several times.
        for (int32_t cursor = 0; cursor >= 0;) {
            benchmark::DoNotOptimize(ClipPolylineToRect(ring, cursor, piece, recti(0, 0, kRadius, kRadius)).data());
        }
    }
    Finish(state);
}

void PointInPolygon(benchmark::State& state) {
    const std::vector<vec2i> ring = MakeRing(state.range(0));
    // The point lies near the centre, well inside, so the box of the ring cannot settle the
    // answer.
    for (auto _ : state) benchmark::DoNotOptimize(IsPointInPolygon(ring, vec2i(100, 200)));
    Finish(state);
}

void NearestOnPolyline(benchmark::State& state) {
    const std::vector<vec2i> ring = MakeRing(state.range(0));
    for (auto _ : state) benchmark::DoNotOptimize(GetNearestPointOnPolyline(ring, vec2i(100, 200)));
    Finish(state);
}

void Simplify(benchmark::State& state) {
    const std::vector<vec2i> ring = MakeRing(state.range(0));
    z48std::vector<uint32_t> kept;
    for (auto _ : state) {
        // Emptied in each round, so that the count reported below is that of a single run.
        kept.clear();
        SimplifyPolyline(ring, 200, kept);
    }
    state.counters["kept"] = static_cast<double>(kept.size());
    Finish(state);
}

}  // namespace

BENCHMARK(ReadPoints)->Arg(100)->Arg(10000);
BENCHMARK(ClipToRect)->Arg(100)->Arg(10000);
BENCHMARK(ClipToTrapezium)->Arg(100)->Arg(10000);
BENCHMARK(ClipPolyline)->Arg(100)->Arg(10000);
BENCHMARK(PointInPolygon)->Arg(100)->Arg(10000);
BENCHMARK(NearestOnPolyline)->Arg(100)->Arg(10000);
BENCHMARK(Simplify)->Arg(100)->Arg(10000);
