// Importing an exchange document into an empty store, beside adding the same landmarks to one directly. Both must take
// the same time for each landmark, however many there are.
//
// What bounds ours: the store saves itself after each landmark.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "Engine/JSR293/Landmarks/LMX/LmxConverter.h"
#include "Engine/JSR293/Landmarks/LandmarkStore.h"
#include "Engine/JSR293/Landmarks/LandmarkStoreMgr.h"
#include "Platform/Core/Platform.h"

using namespace z48Api;
using namespace z48ApiImpl;

namespace {

// Measures how long it takes to fill an empty landmark store, by import or by single adds. The
// list of places is built and exported once before the timed loop. Each pass then creates and
// opens a store at the same path, fills it and removes its file, so all of that counts in the
// time. Failures of any step gather in one flag, which ends the program after the loop.
void FillStore(benchmark::State& state, bool fromDocument) {
    static const bool started = z48Platform::Init();
    const std::string file = std::filesystem::temp_directory_path() / std::to_string(getpid());
    const z48PWString storePath((file + ".lmk").c_str());
    const CStringImpl document(z48PWString((file + ".lmx").c_str())), category(u"Imported");
    CLandmarkList places;
    for (int64_t i = 0; i < state.range(0); ++i) {
        ILandmark& place = *places.AddNew();
        ThrowIfOutOfMemory(place.SetName(CStringImpl(z48PWString(("Place " + std::to_string(i)).c_str()))));
        // The integer remainders come first, the division last: i = 2 gives 15838 % 10007 = 5831,
        // so 48.5831, and 626, so 11.0626. Up to 10,007 places no first coordinate comes twice.
        place.GetQualifiedCoordinates().GetCoordinates().Set(48 + i * 7919 % 10007 / 1e4, 11 + i * 313 % 9973 / 1e4, 0);
    }
    CLandmarkStoreMgr manager;
    CLmxConverter converter(&manager);
    bool failed = !started || converter.ExportToFile(document, places, &category);

    for (auto _ : state) {
        CLandmarkStore store(manager, storePath);
        // Open runs only if Create returned zero, since either one reports failure by another
        // value.
        failed |= CLandmarkStore::Create(storePath, {0x1000000}) || store.Open();
        if (fromDocument) {
            failed |= converter.ImportFromFile(document, store, nullptr) != KNoError;
        } else {
            for (CLandmarkImpl place : places) failed |= store.AddLandmark(place, 3) != KNoError;
        }
        // The next pass must find no file at this path.
        std::filesystem::remove(file + ".lmk");
    }
    std::filesystem::remove(file + ".lmx");
    if (failed) std::abort();
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK_CAPTURE(FillStore, Import, true)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FillStore, Add, false)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace
