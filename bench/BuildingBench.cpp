// A steady frame of a town with so many houses in view, without the sun and with it. The yardstick has none.
//
// The time is that of the engine's thread, which also prepares the vertices for this machine's device.
#include <benchmark/benchmark.h>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Graphics/Renderer.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/QTMap/QTMapMgr.h"
#include "Engine/QTMap/TileBuildings.h"
#include "sample/map/StoredMap.h"
#include "tests/support/Engine/TestBuildings.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"

namespace {

// In rows of forty around the market place.
void InstallHouses(const TestPhone& phone, int32_t count) {
    const TestPlatform platform;
    SampleRegion region = MakeTownAlone();
    std::erase_if(region.areas, [](const SampleArea& area) { return area.type == SampleArea::Building; });
    for (int32_t i = 0; i < count; ++i) {
        const vec2i at = GetTownPlace({0, 0}) + vec2i(i % 40 * 8 - 160, i / 40 * 6 - 150);
        region.areas.push_back(
            {SampleArea::Building, {}, {at, at + vec2i(6, 0), at + vec2i(6, 4), at + vec2i(0, 4)}, 8});
    }
    InstallRegion(phone / "", region);
}

double CountShown() {
    int64_t shown = 0;
    for (const CQTreeNode* node : z48GetSceneMgr()->GetCurrentMap()->GetVisibleNodes()) {
        if (!node->GetBuildingData()) continue;
        for (const TBuildingSubtile& quarter : node->GetBuildingData()->GetData().quarters) {
            shown += std::ranges::count_if(quarter.shapes, &C3DEntity::IsShown);
        }
    }
    return static_cast<double>(shown);
}

void FrameWithHouses(benchmark::State& state) {
    TestPhone phone;
    InstallHouses(phone, static_cast<int32_t>(state.range(0)));
    if (phone.Start() != z48Api::KNoError) return state.SkipWithError("no start");
    TestMap map(phone, 480, 800);
    ShowLayer(map, kPlainBuildings, true);
    LookAslant(map, 60);
    map.ShowTown(86);
    if (state.range(1)) LetSunShine(map, 8);

    const HeapRequests requests;
    for (auto _ : state) {
        map->RenderFrame();
        map.listener.Take();
    }
    state.counters["allocations"] = static_cast<double>(requests.GetCount());
    state.counters["shown"] = CountShown();
    state.counters["calls"] = z48GetRenderer()->GetFrameCounts().drawCalls;
    state.counters["vertices"] = z48GetRenderer()->GetFrameCounts().vertices;
}

BENCHMARK(FrameWithHouses)
    ->ArgNames({"houses", "sun"})
    ->ArgsProduct({{0, 1000, 2000}, {0, 1}})
    ->Iterations(50)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
