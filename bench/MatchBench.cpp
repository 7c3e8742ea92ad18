// Following the vehicle: what a fix costs, on a short route and on a long one, beside the nearest of the town's roads
// found in memory. A search is the fix that also looks for the roads around, every hundred metres.
#include <benchmark/benchmark.h>

#include "Platform/Geometry/Geometry2D.h"
#include "tests/SearchSys/src/Navigation/Matching/FollowedDrive.h"
#include "tests/support/HeapRefusal.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/RouteOracle.h"

namespace {

// Measures what one position fix costs, by replaying a recorded drive into a followed drive.
// Drives does all the preparation once: it draws two places until a route of the wanted length is
// found, then records the fixes along it. Measure casts the benchmark's argument back to this enum
// and feeds one fix in each iteration, with the clock moved on by a second. Yardstick shares none
// of this and scans all segments of the town's links for the nearest one.
enum EWith : int64_t { kNoRoute, kShortRoute, kLongRoute };

struct Land {
    const SampleRegion region = MakeLargeRegion(100000);
    const SampleMap map{region};
};

const Land& GetLand() {
    // Made on the first call and kept to the end, so all measurements share one region and
    // references into it stay valid.
    static const Land land;
    return land;
}

class Drives {
public:
    explicit Drives(EWith with) : m_isLong(with == kLongRoute) {
        m_platform.log.SetLevel(ELogLevel::Fatal);
        const RouteOracle oracle(route);
        // The fixed seed gives every measurement the same draws.
        std::mt19937 random(7);
        for (;;) {
            const vec2i from = route.GetPlaceOnLink(oracle.PickOpenLink(random));
            const vec2i to = route.GetPlaceOnLink(oracle.PickOpenLink(random));
            const int32_t metres = CWGS84Utils::GetExactDistM(from, to);
            // A distance of 4500 m is taken for the short route and drawn again for the long one.
            // Only a calculated route ends the loop, so the region must have such a pair.
            if (m_isLong ? metres < 60000 : metres < 2000 || metres > 6000) continue;
            if (route.Calculate({from, to}) == TAlgErrors::None) break;
        }
        TestDrive drive(route);
        // Without a route the drive still runs along the calculated one; only the follower is told
        // otherwise.
        followed = std::make_unique<FollowedDrive>(route, with != kNoRoute);
        for (int32_t i = 0; i < 120; ++i) {
            // A step without a place adds nothing, so there may be fewer than 120 fixes.
            if (const auto now = drive.Next()) fixes.push_back(drive.MakeFix(*now));
        }
    }

private:
    const bool m_isLong;
    TestPlatform m_platform;

public:
    TestRoute route{GetLand().map};
    std::unique_ptr<FollowedDrive> followed;
    std::vector<Z48::TAdvancedLocation> fixes;
};

// Two minutes again and again, at a fix a second.
void Measure(benchmark::State& state, bool searches) {
    Drives drives(static_cast<EWith>(state.range(0)));
    FollowedDrive& followed = *drives.followed;
    const HeapRequests requests;
    size_t next = 0;
    for (auto _ : state) {
        // A copy, since the times are overwritten below. With 120 fixes, iteration 120 takes fix 0
        // again, under a later time.
        Z48::TAdvancedLocation fix = drives.fixes[next++ % drives.fixes.size()];
        followed.clock.AdvanceMs(1000);
        fix.fixTime = fix.satelliteTime = z48PTime::GetCurrentTime();
        if (searches) followed.smoother.ResetMatching();
        followed.Process(fix);
    }
    // Divided by the iterations: 600 requests in 200 iterations are told as 3.
    state.counters["allocations"] = {static_cast<double>(requests.GetCount()), benchmark::Counter::kAvgIterations};
    state.counters["links"] = static_cast<double>(drives.route.engine->GetPathLinks().size());
}

void Fix(benchmark::State& state) {
    Measure(state, false);
}
void FixWithSearch(benchmark::State& state) {
    Measure(state, true);
}

void Yardstick(benchmark::State& state) {
    const SampleRegion& town = GetSampleRegion();
    const vec2i place = GetTownPlace({30, 40});
    for (auto _ : state) {
        int32_t nearest = INT32_MAX;
        for (const SampleLink& link : town.links) {
            // Segment i runs from point i - 1 to point i, so a link of four points gives three.
            for (size_t i = 1; i < link.points.size(); ++i) {
                nearest =
                    std::min(nearest, z48PGeometry2D::GetDistanceToSegment(link.points[i - 1], link.points[i], place));
            }
        }
        benchmark::DoNotOptimize(nearest);
    }
}

BENCHMARK(Yardstick)->Unit(benchmark::kMicrosecond);
BENCHMARK(Fix)->Arg(kNoRoute)->Arg(kShortRoute)->Arg(kLongRoute)->Unit(benchmark::kMicrosecond);
BENCHMARK(FixWithSearch)->Arg(kNoRoute)->Arg(kShortRoute)->Arg(kLongRoute)->Unit(benchmark::kMicrosecond);

}  // namespace
