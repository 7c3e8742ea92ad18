// Damaged routes of the map server, with their waypoints. What is accepted can be asked about.
#include <cstdlib>

#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Common/SearchSys.h"
#include "SearchSys/src/Routing/PRRouting.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool isReady = CSearchSys::Create();
    if (!isReady) std::abort();
    const std::unique_ptr<CRoutingEngine> engine = CRoutingEngine::Create();
    z48PBinMem stream(std::span(data, size));
    if (!engine->Load(stream) || !engine->HasRoute(false)) return 0;
    engine->GetWaypoints().Load(stream);
    engine->MergeServerReroute();
    const auto count = static_cast<int32_t>(engine->GetPathSegments().size());
    for (int32_t i = 0; i < count; ++i) {
        engine->GetTurnInfo(i);
        engine->ComputeTurnIndex(i, false);
        engine->GetNextTurnIndex(i, true);
    }
    z48PBinMem written;
    written.Create(0, true);
    if (!engine->Save(written, {})) std::abort();
    return 0;
}
