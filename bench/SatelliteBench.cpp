// Frames of the globe and of satellite squares in the running engine, on a phone's screen. The time is that of the
// engine's thread, which hands the drawing to others. The yardstick is the flat world map from the same height.
//
// A steady frame must upload and allocate nothing, and a flight must end with the memory that it began with.
#include <GLES/gl.h>
#include <benchmark/benchmark.h>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "sample/map/SampleSatellite.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/HeapRefusal.h"

namespace {

int64_t g_uploads = 0;
int64_t g_textures = 0;

}  // namespace

// The linker leads the engine's calls here.
extern "C" {
decltype(glGenTextures) __real_glGenTextures;
decltype(glDeleteTextures) __real_glDeleteTextures;

void __wrap_glGenTextures(GLsizei count, GLuint* names) {
    g_uploads += count;
    g_textures += count;
    __real_glGenTextures(count, names);
}
void __wrap_glDeleteTextures(GLsizei count, const GLuint* names) {
    g_textures -= count;
    __real_glDeleteTextures(count, names);
}
}

namespace {

// The arguments are the zoom level, the satellite mode and whether the view is tilted.
template <class Frame>
void MeasureWorld(benchmark::State& state, Frame frame) {
    constexpr int32_t kWarmUp = 40;
    TestPhone phone;
    phone.Start();
    if (state.range(1) != 0) WriteSampleSatellite(phone / "");
    TestMap map(phone, 480, 800);
    CSceneMgr& scene = *z48GetSceneMgr();
    scene.GetView()->SetSatelliteMode(static_cast<int32_t>(state.range(1)));
    map.GetPreferences().Set3DMode(state.range(2), false, nullptr);
    map.ShowTown(static_cast<int32_t>(state.range(0)));
    int32_t count = 0;
    const auto run = [&] {
        frame(map, count++);
        scene.RequestUpdate(SU_ALL);
        map.Tick();
    };
    while (count < kWarmUp) run();

    const int64_t uploads = g_uploads, textures = g_textures;
    const size_t memory = z48PMemMgr::Get().GetCurrent();
    const HeapRequests requests;
    for (auto _ : state) run();
    const auto each = [](int64_t sum) {
        return benchmark::Counter(static_cast<double>(sum), benchmark::Counter::kAvgIterations);
    };
    state.counters["allocations"] = each(requests.GetCount());
    state.counters["uploads"] = each(g_uploads - uploads);
    state.counters["more textures"] = static_cast<double>(g_textures - textures);
    state.counters["more bytes"] = static_cast<double>(z48PMemMgr::Get().GetCurrent()) - static_cast<double>(memory);
    state.counters["squares"] = static_cast<double>(scene.GetView()->world.satellite.squares.size());
    state.counters["draw calls"] = scene.GetRenderer()->GetFrameCounts().drawCalls;
}

void SteadyWorld(benchmark::State& state) {
    MeasureWorld(state, [](TestMap&, int32_t) {});
}
BENCHMARK(SteadyWorld)
    ->Args({20, 0, 0})
    ->Args({50, 0, 0})
    ->Args({50, 2, 0})
    ->Args({74, 2, 1})
    ->Args({74, 3, 1})
    ->Iterations(50);

// Up to the globe and down again in 40 frames.
void WorldFlight(benchmark::State& state) {
    MeasureWorld(state,
                 [](TestMap& map, int32_t count) { map->SetZoomLevel(10 + 3 * std::abs(count % 40 - 20), false); });
}
BENCHMARK(WorldFlight)->Args({70, 0, 0})->Args({70, 2, 0})->Iterations(200);

}  // namespace
