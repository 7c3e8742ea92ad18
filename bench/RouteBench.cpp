// Route calculation, beside a search from both ends over the region's table in memory that knows every price already.
// Times are those of the processor, of all threads. ROUTE_TABLE names a real place that takes the country's place.
#include <benchmark/benchmark.h>

#include "Platform/Core/Z48MemMgr.h"
#include "SearchSys/src/Routing/Search/LegSearch.h"
#include "sample/map/region/RegionTable.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/EditRoute.h"
#include "tests/support/map/RouteOracle.h"

namespace {

// Kilometres as the crow flies: some streets away, across a town, to another one, through the country.
const std::vector<int64_t> kDistances = {1, 3, 30, 200};

// Two open links at least that far apart, and not much farther. None when the place is too small.
std::optional<std::pair<int32_t, int32_t>> PickLinks(const TestRoute& route, const RouteOracle& oracle, int64_t km,
                                                     std::mt19937& random) {
    for (int32_t attempt = 0; attempt < 1000000; ++attempt) {
        const int32_t from = oracle.PickOpenLink(random), to = oracle.PickOpenLink(random);
        const int64_t metres = CWGS84Utils::GetExactDistM(route.GetPlaceOnLink(from), route.GetPlaceOnLink(to));
        if (metres >= 1000 * km && metres < 1500 * km) return std::pair(from, to);
    }
    return std::nullopt;
}

// The same routes for every measurement, with their ends found on the map.
using Trips = std::deque<CSSWaypoints>;

// A country, or the real place, without what routes don't need. It takes seconds to make, so all measurements share it.
class Land {
public:
    Land() { m_platform.log.SetLevel(ELogLevel::Fatal); }

    const Trips& GetTrips(int64_t km) {
        constexpr size_t kCount = 20;
        const auto [at, isNew] = m_trips.try_emplace(km);
        Trips& trips = at->second;
        std::mt19937 random(7);
        while (isNew && trips.size() < kCount) {
            const auto links = PickLinks(route, oracle, km, random);
            if (!links) break;
            const vec2i from = route.GetPlaceOnLink(links->first), to = route.GetPlaceOnLink(links->second);
            if (route.Calculate({from, to}) == TAlgErrors::None) trips.emplace_back() = route.engine->GetWaypoints();
        }
        return trips;
    }

private:
    static SampleRegion MakeRegion() {
        const char* table = std::getenv("ROUTE_TABLE");
        SampleRegion made = table ? LoadRegion(table).value() : MakeLargeRegion(150000);
        made.areas.clear();
        made.points.clear();
        return made;
    }

    TestPlatform m_platform;

public:
    const SampleRegion region = MakeRegion();
    const SampleMap files{region};
    TestRoute route{files};
    RouteOracle oracle{route};

private:
    std::map<int64_t, Trips> m_trips;
};

Land& GetLand() {
    static Land land;
    return land;
}

// What is told of a distance is the mean of all its trips.
template <class Step>
void Measure(benchmark::State& state, Step step) {
    Land& land = GetLand();
    const Trips& trips = land.GetTrips(state.range(0));
    if (trips.empty()) return state.SkipWithError("the place is too small");
    size_t settled = 0;
    while (state.KeepRunningBatch(std::ssize(trips))) {
        for (const CSSWaypoints& trip : trips) {
            EditWaypoints(*land.route.engine) = trip;
            step(land, settled);
        }
    }
    state.counters["settled"] = {static_cast<double>(settled), benchmark::Counter::kAvgIterations};
}

void Yardstick(benchmark::State& state) {
    Measure(state,
            [](Land& land, size_t& settled) { benchmark::DoNotOptimize(land.oracle.FindLeastCostBothWays(settled)); });
}

// What the yardstick does, out of the map's bytes.
void SearchAlone(benchmark::State& state) {
    std::vector<uint8_t> memory(10 << 20);
    Measure(state, [&](Land& land, size_t& settled) {
        CRoutingEngine& engine = *land.route.engine;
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
    Measure(state, [&](Land& land, size_t& settled) {
        CRoutingEngine::ResetRouteCache();
        if (land.route.Run(&memory) != TAlgErrors::None) std::abort();
        settled += land.route.engine->GetRoute().result.settledCount;
    });
    state.counters["peakMB"] = static_cast<double>(memory.peak) / (1 << 20);
}

// How good the routes are: the fastest by car, the shortest, on foot, and with all that can be avoided. Every
// repetition tries others.
void CompareWithOracle(benchmark::State& state) {
    Land& land = GetLand();
    std::vector<int64_t> distances;
    std::ranges::copy_if(kDistances, std::back_inserter(distances),
                         [&](int64_t km) { return !land.GetTrips(km).empty(); });
    const int64_t kind = state.range(0);
    TestRoute route(land.files);
    route.choices.SetRouteType(kind == 1);
    route.choices.SetTransportMode(kind == 2 ? z48Api::IRoutePreferences::Walking
                                             : z48Api::IRoutePreferences::FirstVehicle);
    route.choices.SetAvoidMotorways(kind == 3);
    route.choices.SetAvoidTollRoads(kind == 3);
    route.choices.SetAvoidFerries(kind == 3);
    RouteOracle oracle(route);
    static std::mt19937 random(1);
    const auto isOpen = [&](int32_t waypoint) {
        const TLinkRef& link = route.engine->GetWaypoints().GetWaypoint(waypoint)->match.link;
        return link.IsValid() && oracle.IsOpen(route.GetLinkIndex(link));
    };
    size_t next = 0;
    for (auto _ : state) {
        const auto links = PickLinks(route, oracle, distances[next++ % distances.size()], random);
        if (!links) continue;
        const auto [from, to] = *links;
        route.SetWaypoints({route.GetPlaceOnLink(from, 0.3), route.GetPlaceOnLink(to, 0.6)});
        if (!isOpen(0) || !isOpen(1)) continue;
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
            return land.region.links[link].toll || land.region.links[link].roadClass == SampleLink::Motorway;
        };
        if (kind == 3 && excess > 0.01 && std::ranges::any_of(route.GetTravelledLinks(), isAvoided)) {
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
    TestRoute& route = GetLand().route;
    const std::vector<SampleLink>& links = GetLand().region.links;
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

void OnAllDistances(benchmark::internal::Benchmark* measurement) {
    measurement->ArgName("km")->ArgsProduct({kDistances})->MeasureProcessCPUTime()->Unit(benchmark::kMicrosecond);
}

}  // namespace

BENCHMARK(Yardstick)->Apply(OnAllDistances);
BENCHMARK(SearchAlone)->Apply(OnAllDistances);
BENCHMARK(WholeRoute)->Apply(OnAllDistances);
BENCHMARK(FromClosedLinks)->Iterations(100)->Unit(benchmark::kMicrosecond);
BENCHMARK(CompareWithOracle)->DenseRange(0, 3)->Iterations(100)->Unit(benchmark::kMicrosecond);
