// Damaged routes of the map server, with their waypoints, on top of one that is there. What is accepted can be asked
// about, and the next answer begins anew.
#include <cstdlib>

#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Platform/Core/Platform.h"
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Common/SearchSys.h"
#include "tests/support/map/EditRoute.h"

// Three links that lead over two legs.
static void MakeRoute(TRoute& route) {
    route.links.resize(3);
    for (TLinkPathData& link : route.links) link.distance = link.linkLength = 100;
    for (size_t i = 0; i < 3; ++i) route.links[i].nextTurn = i < 2 ? 3 : 1;
    route.segments.resize(4);
    constexpr int32_t kLinks[] = {2, 2, 1, 0};
    for (size_t i = 0; i < 4; ++i) {
        TPathSegment& segment = route.segments[i];
        segment.link = kLinks[i];
        segment.kind = i % 2 ? EManoeuvre::Arrival : EManoeuvre::Start;
    }
    route.result.isAvailable = true;
}

static void Load(CRoutingEngine& engine, z48PStream& stream, bool isReroute) {
    engine.BeginServerRoute(isReroute);
    if (!engine.Load(stream) || !engine.HasRoute(false)) return;
    engine.LoadWaypoints(stream);
    if (!engine.MergeServerReroute()) return engine.ClearPath(true, false);
    const auto count = static_cast<int32_t>(engine.GetPathSegments().size());
    for (int32_t i = 0; i < count; ++i) {
        engine.GetTurnInfo(i);
        engine.ComputeTurnIndex(i, false);
        engine.GetNextTurnIndex(i, true);
    }
    z48PBinMem written;
    written.Create(0, true);
    if (!engine.Save(written, {})) std::abort();
}

// The first byte tells what the answers claim to be, the second how long the first one is.
static void LoadTwo(std::span<const uint8_t> data) {
    if (data.size() < 2) return;
    const std::unique_ptr<CRoutingEngine> engine = CRoutingEngine::Create();
    MakeRoute(EditRoute(*engine));
    const std::span<const uint8_t> answers = data.subspan(2);
    const size_t first = answers.size() * data[1] / 255;
    z48PBinMem one(answers.first(first)), two(answers.subspan(first));
    Load(*engine, one, data[0] & 1);
    Load(*engine, two, data[0] & 2);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool isStarted = z48Platform::Init();
    if (!isStarted) std::abort();
    CSearchSys::Create();
    LoadTwo({data, size});
    CSearchSys::Destroy();
    return 0;
}
