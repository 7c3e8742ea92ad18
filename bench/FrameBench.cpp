// A frame of the running engine on a phone's screen, driven through the map service: the same view drawn again, and one
// that a finger moves. Each on the sample town and on a country of a hundred thousand links, which must cost no more
// where it shows no more.
//
// The time is that of all threads, since the device of this machine is a program. With device:0 it is not asked to
// draw: that is the engine's own share, and the rest is spent in OpenGL. The yardstick is a frame that only clears the
// screen.
//
// LabelledFrame is about labels alone, without the device. Against a frame without them it measures a steady one, and
// one that finds and places all of them anew. A real place takes the town's part with PLACE=TABLE; a screen with twice
// the sides shows how the cost grows with the candidates.
//
// LandmarkFrame shows the same fifty landmarks, alone in their store and among a hundred thousand that lie elsewhere in
// the country. That must make no difference, whether the view stands or moves to and fro.
#include <GLES/gl.h>
#include <benchmark/benchmark.h>

#include <random>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/CommonSettings.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/ApiImpl/Values/LandmarkImpl.h"
#include "Engine/ApiImpl/Values/StoreId.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Engine/Managers/Labels/LabelMgr.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "sample/map/StoredMap.h"
#include "sample/map/region/RegionTable.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/TestPlatform.h"

namespace {

bool g_usesDevice = true;
bool g_hasLabels = true;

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

// CLabelMgr::CollectLabels and CLabelMgr::Draw.
void __real__ZN9CLabelMgr13CollectLabelsEv(CLabelMgr*);
void __real__ZN9CLabelMgr4DrawEbb(CLabelMgr*, bool, bool);
void __wrap__ZN9CLabelMgr13CollectLabelsEv(CLabelMgr* labels) {
    if (g_hasLabels) __real__ZN9CLabelMgr13CollectLabelsEv(labels);
}
void __wrap__ZN9CLabelMgr4DrawEbb(CLabelMgr* labels, bool streetPass, bool areaPass) {
    if (g_hasLabels) __real__ZN9CLabelMgr4DrawEbb(labels, streetPass, areaPass);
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

// The card, and where its points are densest.
const std::pair<std::string, vec2i>& GetLabelledPlace() {
    static const TempFolder folder;
    static const std::pair<std::string, vec2i> place = [] {
        std::filesystem::create_directories(folder / "Data/Maps");
        const TestPlatform platform;
        const char* const table = std::getenv("PLACE");
        const SampleRegion region = table ? LoadRegion(table).value() : GetSampleRegion();
        InstallRegion(folder / "", region);
        const auto countNeighbours = [&](const SamplePoint& point) {
            return std::ranges::count_if(region.points, [near = recti(point.position, 500, 500)](const auto& other) {
                return near.Contains(other.position);
            });
        };
        return std::pair(folder / kInstalledRegion, std::ranges::max(region.points, {}, countNeighbours).position);
    }();
    return place;
}

double GetThreadSeconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

void LabelledFrame(benchmark::State& state) {
    constexpr TView kLabelledViews[] = {
        {"town", 79, false}, {"quarter", 82, false}, {"streets", 85, false}, {"tilted", 86, true}};
    const TView& view = kLabelledViews[state.range(0)];
    const auto side = static_cast<int32_t>(state.range(1));
    const auto& [card, place] = GetLabelledPlace();
    TestPhone phone;
    std::filesystem::copy(card, phone / kInstalledRegion, std::filesystem::copy_options::overwrite_existing);
    if (phone.Start() != z48Api::KNoError) return state.SkipWithError("no start");
    phone.GetEngine().GetCommonSettings()->SetDpi(160, 160);
    TestMap map(phone, side * kWidth, side * kHeight);
    map.GetPreferences().GetCategoryFilter().AddStore(StoreId::kMapPois);
    map.GetPreferences().Set3DMode(view.isTilted, false, nullptr);
    map.Show(place.y * 1e-5, place.x * 1e-5, view.level);

    g_usesDevice = false;
    double without = 0, steady = 0, anew = 0;
    const auto measure = [&](double& sum) {
        const double begin = GetThreadSeconds();
        map->RenderFrame();
        sum += GetThreadSeconds() - begin;
    };
    // In turns, so that a busy machine slows all three alike.
    for (auto _ : state) {
        g_hasLabels = false;
        measure(without);
        g_hasLabels = true;
        measure(steady);
        z48GetSceneMgr()->GetLabelMgr()->ClearLabels();
        measure(anew);
        map->RenderFrame();  // sorts them by the ranks that they have got
        map.listener.Take();
    }
    state.counters["us_without"] = {without * 1e6, benchmark::Counter::kAvgIterations};
    state.counters["steady/without"] = steady / without;
    state.counters["anew/without"] = anew / without;
    g_usesDevice = true;
    state.SetLabel(view.name);
    state.counters["candidates"] = static_cast<double>(z48GetSceneMgr()->GetView()->labels.candidates.GetAll().size());
    state.counters["placed"] =
        static_cast<double>(z48GetSceneMgr()->GetLabelMgr()->GetPlacedLabels().GetLabels().size());
}

int32_t MakeLandmarkStore(TestMap& map, int64_t count) {
    constexpr int32_t kInView = 50, kCategory = 3;
    z48Api::ILandmarkStoreManager& stores = *map.phone.GetEngine().GetLandmarkStoreManager();
    const int32_t id = stores.CreateLandmarkStore(z48ApiImpl::CStringImpl(u"Places"), false, -1, nullptr);
    z48Api::ILandmarkStore* store = stores.GetLandmarkStore(id);
    std::mt19937 random(1);
    const auto away = [&] { return (random() % 2 ? 1 : -1) * std::uniform_real_distribution(0.02, 1.0)(random); };
    for (int32_t i = 0; i < count; ++i) {
        z48ApiImpl::CLandmarkImpl landmark;
        z48Api::ICoordinates& place = landmark.GetQualifiedCoordinates().GetCoordinates();
        place.Set(TestMap::kTownLatitude + away(), TestMap::kTownLongitude + away(), 0);
        if (i < kInView) place.Assign(map.GetPlace({80 + i % 5 * 80, 80 + i / 5 * 70}));
        landmark.SetIcon(z48Api::IconImpl(i % 80));
        if (store->AddLandmark(landmark, kCategory) != z48Api::KNoError) std::abort();
    }
    stores.ReleaseLandmarkStore(store);
    return id;
}

void LandmarkFrame(benchmark::State& state) {
    TestMap map(kWidth, kHeight);
    map.ShowTown(86);
    map.GetPreferences().GetCategoryFilter().AddStore(MakeLandmarkStore(map, state.range(0)));
    map.Settle();
    g_usesDevice = false;
    const bool moves = state.range(1);
    if (moves) map->StartPanning(false);
    for (int32_t frame = 0; [[maybe_unused]] auto _ : state) {
        if (moves) map->Pan(frame++ / 200 % 2 ? -4 : 4, 0);
        map->RenderFrame();
        map.listener.Take();
    }
    g_usesDevice = true;
    state.counters["placed"] =
        static_cast<double>(z48GetSceneMgr()->GetLabelMgr()->GetPlacedLabels().GetLabels().size());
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
BENCHMARK(LabelledFrame)
    ->ArgNames({"view", "side"})
    ->ArgsProduct({{0, 1, 2, 3}, {1, 2}})
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(LandmarkFrame)
    ->ArgNames({"stored", "moves"})
    ->ArgsProduct({{50, 100000}, {0, 1}})
    ->Iterations(2000)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(EmptyFrame)->MeasureProcessCPUTime()->Unit(benchmark::kMicrosecond);

}  // namespace
