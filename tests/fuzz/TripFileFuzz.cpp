// Damaged trip files. What can be loaded of one can be saved again and comes back the same.
#include <cstdlib>

#include "Engine/ApiImpl/Values/RoutePreferencesImpl.h"
#include "Platform/IO/FileUtils.h"
#include "SearchSys/src/Routing/WayPoint.h"
#include "SearchSys/src/Routing/WaypointsEng.h"
#include "tests/fuzz/MemoryFile.h"

// Takes the input as a trip file, reads its name alone and then loads it whole. A trip that loads
// must also save, and the copy loaded from the saved file must match it in name, in count and in
// each waypoint.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const MemoryFile file(data, size);
    const z48PWString path(file.Path().c_str());
    z48PWString name;
    IWaypointsEng::LoadNameFromTrip(path, name);

    z48ApiImpl::CRoutePreferencesImpl preferences;
    const std::unique_ptr<IWaypointsEng> trip = IWaypointsEng::Create();
    // The trip is handed a pointer, so the preferences are declared before it and are destroyed
    // after it.
    trip->SetPreferences(&preferences);
    if (!trip->Load(path)) return 0;
    // The process id keeps processes that run side by side from writing over each other's file.
    static const z48PWString saved((std::string("/dev/shm/trip") + std::to_string(getpid())).c_str());
    const std::unique_ptr<IWaypointsEng> copy = IWaypointsEng::Create();
    if (trip->Save(saved, true) != IWaypointsEng::TSaveResult::Saved || !copy->Load(saved)) std::abort();
    z48PFileUtils::DeleteFile(saved);
    // Equal counts have to be settled first, as the loop uses one index for both trips.
    if (copy->GetCount() != trip->GetCount() || !(copy->GetName() == trip->GetName())) std::abort();
    for (int32_t i = 0; i < copy->GetCount(); ++i) {
        if (!copy->GetWaypoint(i)->LooksLike(*trip->GetWaypoint(i))) std::abort();
    }
    return 0;
}
