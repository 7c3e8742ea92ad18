// A frame of the running engine on a phone's screen, driven through the map service: the same view drawn again, and one
// that a finger moves. Each on the sample town and on a country of a hundred thousand links, which must cost no more
// where it shows no more.
//
// The time is that of all threads, since the device of this machine is a program. With device:0 it is not asked to
// draw: that is the engine's own share, and the rest is spent in OpenGL. The yardstick is a frame that only clears the
// screen.
#include <GLES/gl.h>
#include <benchmark/benchmark.h>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Graphics/Renderer.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/TestPlatform.h"

namespace {

bool g_usesDevice = true;

}  // namespace

// The linker leads the engine's calls here.
extern "C" {
decltype(glClear) __real_glClear;
decltype(glCopyTexSubImage2D) __real_glCopyTexSubImage2D;
decltype(glDrawArrays) __real_glDrawArrays;
decltype(glDrawElements) __real_glDrawElements;

void __wrap_glClear(GLbitfield mask) {
    if (g_usesDevice) __real_glClear(mask);
}
void __wrap_glCopyTexSubImage2D(GLenum target, GLint level, GLint toX, GLint toY, GLint x, GLint y, GLsizei width,
                                GLsizei height) {
    if (g_usesDevice) __real_glCopyTexSubImage2D(target, level, toX, toY, x, y, width, height);
}
void __wrap_glDrawArrays(GLenum mode, GLint first, GLsizei count) {
    if (g_usesDevice) __real_glDrawArrays(mode, first, count);
}
void __wrap_glDrawElements(GLenum mode, GLsizei count, GLenum type, const void* indices) {
    if (g_usesDevice) __real_glDrawElements(mode, count, type, indices);
}
}

namespace {

constexpr int32_t kWidth = 480, kHeight = 800;

struct TView {
    const char* name;
    int32_t level;
    bool isTilted;
};
constexpr TView kViews[] = {{"streets", 86, false}, {"town", 79, false}, {"country", 69, false}, {"tilted", 86, true}};

// Making the country takes a while, so its file is kept.
const std::string& GetCountryCard() {
    static const TempFolder folder;
    static const std::string path = [] {
        std::filesystem::create_directories(folder / "Data/Maps");
        const TestPlatform platform;
        InstallRegion(folder / "", MakeLargeRegion(100000));
        return folder / kInstalledRegion;
    }();
    return path;
}

// The market place of a town in the middle of the map.
vec2i FindTown(bool isLarge) {
    static const vec2i inCountry = [] {
        const SampleRegion country = MakeLargeRegion(100000);
        return std::ranges::min(country.points, {},
                                [&](const SamplePoint& point) {
                                    const int64_t distance =
                                        (point.position - country.area.GetCenter()).GetSquaredLength();
                                    return point.type == SamplePoint::Town ? distance : INT64_MAX;
                                })
            .position;
    }();
    return isLarge ? inCountry : GetTownPlace({0, 0});
}

template <class Frame>
void Measure(benchmark::State& state, Frame frame) {
    const bool isLarge = state.range(0);
    const TView& view = kViews[state.range(1)];
    const vec2i town = FindTown(isLarge);
    TestPhone phone;
    if (isLarge) {
        std::filesystem::copy(GetCountryCard(), phone / kInstalledRegion,
                              std::filesystem::copy_options::overwrite_existing);
    }
    if (phone.Start() != z48Api::KNoError) return state.SkipWithError("no start");
    TestMap map(phone, kWidth, kHeight);
    map.GetPreferences().Set3DMode(view.isTilted, false, nullptr);
    map.Show(town.y * 1e-5, town.x * 1e-5, view.level);

    g_usesDevice = state.range(2);
    double calls = 0, vertices = 0;
    for (auto _ : state) {
        frame(map);
        map.surface.MakeCurrent();
        glFinish();
        calls += z48GetRenderer()->GetFrameCounts().drawCalls;
        vertices += z48GetRenderer()->GetFrameCounts().vertices;
        map.listener.Take();
    }
    g_usesDevice = true;
    state.SetLabel(view.name);
    state.counters["calls"] = {calls, benchmark::Counter::kAvgIterations};
    state.counters["vertices"] = {vertices, benchmark::Counter::kAvgIterations};
}

void SteadyFrame(benchmark::State& state) {
    Measure(state, [](TestMap& map) { map->RenderFrame(); });
}

// To and fro across three widths of the screen, so that tiles come and go.
void PanningFrame(benchmark::State& state) {
    constexpr int32_t kStep = 24, kFramesAcross = 3 * kWidth / kStep;
    int32_t frames = 0;
    Measure(state, [&](TestMap& map) {
        if (frames == 0) map->StartPanning(false);
        map->Pan((frames++ + kFramesAcross / 2) / kFramesAcross % 2 ? kStep : -kStep, 0);
        map.Tick();
    });
}

void EmptyFrame(benchmark::State& state) {
    GlSurface surface(kWidth, kHeight);
    surface.Initialize(nullptr);
    for (auto _ : state) {
        surface.MakeCurrent();
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        glFinish();
        surface.DoneCurrent();
    }
}

void AllViews(benchmark::internal::Benchmark* run) {
    run->ArgNames({"large", "view", "device"})->ArgsProduct({{0, 1}, {0, 1, 2, 3}, {0, 1}});
    run->MeasureProcessCPUTime()->Unit(benchmark::kMicrosecond);
}

BENCHMARK(SteadyFrame)->Apply(AllViews);
BENCHMARK(PanningFrame)->Apply(AllViews);
BENCHMARK(EmptyFrame)->MeasureProcessCPUTime()->Unit(benchmark::kMicrosecond);

}  // namespace
