// Route calculation, beside a search from both ends over the region's table in memory that knows every price already.
// Times are those of the processor, of all threads. ROUTE_TABLE names a real place to be measured and checked as well.
#include <benchmark/benchmark.h>

#include "Platform/Core/Z48MemMgr.h"
#include "SearchSys/src/Routing/Search/LegSearch.h"
#include "sample/map/region/RegionTable.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/RouteOracle.h"

namespace {

struct Land {
    explicit Land(SampleRegion made) : region(std::move(made)), files(region) {}

    const SampleRegion region;
    const SampleMap files;
};

// A number of links, or one of these.
enum : int64_t { kTown = 0, kTable = 1 };

const Land* GetLand(int64_t which) {
    static std::map<int64_t, std::unique_ptr<Land>> lands;
    std::unique_ptr<Land>& land = lands[which];
    if (land) return land.get();
    const char* table = std::getenv("ROUTE_TABLE");
    if (which == kTable && !table) return nullptr;
    land = std::make_unique<Land>(which == kTown    ? GetSampleRegion()
                                  : which == kTable ? LoadRegion(table).value()
                                                    : MakeLargeRegion(static_cast<size_t>(which)));
    return land.get();
}

// The same routes for every measurement: across the town, or of more than 50 km.
class Trips {
public:
    explicit Trips(const Land& land, bool areLong) : route(land.files), oracle(route) {
        m_platform.log.SetLevel(ELogLevel::Error);
        std::mt19937 random(7);
        while (m_trips.size() < 40) {
            const vec2i a = route.GetPlaceOnLink(oracle.PickOpenLink(random));
            const vec2i b = route.GetPlaceOnLink(oracle.PickOpenLink(random));
            if (CWGS84Utils::GetExactDistM(a, b) < (areLong ? 51000 : 1500)) continue;
            if (route.Calculate({a, b}) == TAlgErrors::None) m_trips.emplace_back() = route.engine->GetWaypoints();
        }
    }

    void TakeNext() {
        CSSWaypoints &next = m_trips[m_next++ % m_trips.size()], &waypoints = route.engine->GetWaypoints();
        for (const int32_t i : {0, 1}) waypoints.GetWaypoint(i)->match = next.GetWaypoint(i)->match;
    }

private:
    TestPlatform m_platform;

public:
    TestRoute route;
    RouteOracle oracle;

private:
    std::deque<CSSWaypoints> m_trips;
    size_t m_next = 0;
};

template <class Step>
void Measure(benchmark::State& state, Step step) {
    const Land* land = GetLand(state.range(0));
    if (!land) return state.SkipWithError("no ROUTE_TABLE");
    Trips trips(*land, state.range(0) > kTable);
    size_t settled = 0;
    for (auto _ : state) {
        trips.TakeNext();
        step(trips, settled);
    }
    state.counters["settled"] = {static_cast<double>(settled), benchmark::Counter::kAvgIterations};
}

void Yardstick(benchmark::State& state) {
    Measure(state, [](Trips& trips, size_t& settled) {
        benchmark::DoNotOptimize(trips.oracle.FindLeastCostBothWays(settled));
    });
}

// What the yardstick does, out of the map's bytes.
void SearchAlone(benchmark::State& state) {
    std::vector<uint8_t> memory(10 << 20);
    Measure(state, [&](Trips& trips, size_t& settled) {
        CRoutingEngine& engine = *trips.route.engine;
        const TWayPoint &start = *engine.GetWaypoints().GetWaypoint(0), &end = *engine.GetWaypoints().GetWaypoint(1);
        C3DFile& map = *engine.GetDBReader();
        TRoute route;
        TRouteProgress progress;
        int64_t validity = 0;
        const std::atomic<bool> isCancelled = false;
        const TSearchContext context{map,        engine.GetChoices(), nullptr,  isCancelled, memory,
                                     route.info, route.result,        progress, validity};
        const TLeg leg{0, start, end,
                       map.GetDistances().GetApproxDistM(start.match.matchedPosition, end.match.matchedPosition)};
        if (!CLegSearch(context, leg).DoSearchPath(route.links, route.connections)) std::abort();
        settled += route.result.settledCount;
    });
}

// Samples the engine's heap whenever the calculation tells its progress.
struct PeakMemory final : IProgress {
    void NotifyStart() override { before = z48PMemMgr::Get().GetCurrent(); }
    void SetRange(int32_t, int32_t) override {}
    void NotifyProgress(int32_t) override {
        peak = std::max(peak, z48PMemMgr::Get().GetCurrent() - std::min(before, z48PMemMgr::Get().GetCurrent()));
    }
    void NotifyComplete() override {}

    size_t before = 0, peak = 0;
};

// With the thread, the manoeuvres and their texts.
void WholeRoute(benchmark::State& state) {
    PeakMemory memory;
    Measure(state, [&](Trips& trips, size_t& settled) {
        CRoutingEngine::ResetRouteCache();
        if (trips.route.Run(&memory) != TAlgErrors::None) std::abort();
        settled += trips.route.engine->GetRoute().result.settledCount;
    });
    state.counters["peakMB"] = static_cast<double>(memory.peak) / (1 << 20);
}

// How good the routes are: the fastest by car, the shortest, on foot, and with all that can be avoided.
void CompareWithOracle(benchmark::State& state) {
    const Land* land = GetLand(state.range(0));
    if (!land) return state.SkipWithError("no ROUTE_TABLE");
    TestPlatform platform;
    platform.log.SetLevel(ELogLevel::Fatal);
    TestRoute route(land->files);
    route.choices.SetRouteType(state.range(1) == 1);
    route.choices.SetTransportMode(state.range(1) == 2 ? z48Api::IRoutePreferences::Walking
                                                       : z48Api::IRoutePreferences::FirstVehicle);
    route.choices.SetAvoidMotorways(state.range(1) == 3);
    route.choices.SetAvoidTollRoads(state.range(1) == 3);
    route.choices.SetAvoidFerries(state.range(1) == 3);
    RouteOracle oracle(route);
    std::mt19937 random(1);
    const auto isOpen = [&](int32_t waypoint) {
        const TLinkRef& link = route.engine->GetWaypoints().GetWaypoint(waypoint)->match.link;
        return link.IsValid() && oracle.IsOpen(route.GetLinkIndex(link));
    };
    for (auto _ : state) {
        int32_t from, to;
        do {
            from = oracle.PickOpenLink(random), to = oracle.PickOpenLink(random);
            route.SetWaypoints({route.GetPlaceOnLink(from, 0.3), route.GetPlaceOnLink(to, 0.6)});
        } while (!isOpen(0) || !isOpen(1));
        const TAlgErrors result = route.Run();
        size_t settled = 0;
        const std::optional<int64_t> best = oracle.FindLeastCostBothWays(settled);
        const std::optional<int64_t> cost = result == TAlgErrors::None ? oracle.GetCostOfRoute() : std::nullopt;
        const double excess = cost && best ? static_cast<double>(*cost - *best) / static_cast<double>(*best + 1) : 0;
        const char* verdict = result == TAlgErrors::TooFarToWalk ? "tooFar"
                              : !best                            ? "noWay"
                              : result != TAlgErrors::None       ? "missed"
                              : !cost                            ? "illegal"
                              : excess > 0.01                    ? "dearer"
                                                                 : "good";
        state.counters[verdict].value += 1;
        // Such a route should be dearer only by the roads that it may take.
        const auto isAvoided = [&](int32_t link) {
            return land->region.links[link].toll || land->region.links[link].roadClass == SampleLink::Motorway;
        };
        if (state.range(1) == 3 && excess > 0.01 && std::ranges::any_of(route.GetTravelledLinks(), isAvoided)) {
            state.counters["dearerOnAvoided"].value += 1;
        }
        state.counters["worst%"].value = std::max(state.counters["worst%"].value, 100 * excess);
        if (std::getenv("ROUTE_MISSES") && best && (!cost || excess > 0.01) && result != TAlgErrors::TooFarToWalk) {
            std::printf("%s: link %d to %d, result %d, %.1f%% more, %u settled, %zu by the oracle\n", verdict, from, to,
                        static_cast<int32_t>(result), 100 * excess, route.engine->GetRoute().result.settledCount,
                        settled);
        }
    }
}

// By car from places that lie nearest to a footpath, to places that the roads lead to.
void FromClosedLinks(benchmark::State& state) {
    const Land* land = GetLand(state.range(0));
    if (!land) return state.SkipWithError("no ROUTE_TABLE");
    TestPlatform platform;
    platform.log.SetLevel(ELogLevel::Fatal);
    TestRoute route(land->files);
    const std::vector<SampleLink>& links = land->region.links;
    const auto hub = std::ranges::find_if(
        links.begin() + std::ssize(links) / 2, links.end(),
        [](const SampleLink& link) { return GetRoadLayer(link) == 1 && link.way == SampleLink::Both; });
    std::mt19937 random(1);
    for (auto _ : state) {
        int32_t link;
        do link = static_cast<int32_t>(random() % links.size());
        while (links[link].IsForCars());
        const TAlgErrors result = route.Calculate({route.GetPlaceOnLink(link), hub->points[0]});
        state.counters[result == TAlgErrors::None ? "found" : "notFound"].value += 1;
    }
}

void OnAllLands(benchmark::internal::Benchmark* measurement) {
    measurement->ArgsProduct({{kTown, kTable, 75000, 300000}})->Iterations(200)->MeasureProcessCPUTime();
    measurement->Unit(benchmark::kMicrosecond);
}

}  // namespace

BENCHMARK(Yardstick)->Apply(OnAllLands);
BENCHMARK(SearchAlone)->Apply(OnAllLands);
BENCHMARK(WholeRoute)->Apply(OnAllLands);
BENCHMARK(FromClosedLinks)->Arg(kTable)->Iterations(1000);
BENCHMARK(CompareWithOracle)->ArgsProduct({{kTown, kTable, 75000, 300000}, {0, 1, 2, 3}})->Iterations(1000);
