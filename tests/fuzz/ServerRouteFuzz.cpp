// Damaged routes of the map server, with their waypoints. What is accepted can be asked about.
#include <cstdlib>

#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Platform/Core/Platform.h"
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Common/SearchSys.h"
#include "SearchSys/src/Routing/PRRouting.h"

static void Load(std::span<const uint8_t> data) {
    const std::unique_ptr<CRoutingEngine> engine = CRoutingEngine::Create();
    z48PBinMem stream(data);
    if (!engine->Load(stream) || !engine->HasRoute(false)) return;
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
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool isStarted = z48Platform::Init();
    if (!isStarted || !CSearchSys::Create()) std::abort();
    Load({data, size});
    CSearchSys::Destroy();
    return 0;
}
