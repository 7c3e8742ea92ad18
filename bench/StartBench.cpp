// The engine's start and end on the sample storage card, how long each part of the start takes, and each step from
// there to the first picture of the town. The yardstick reads the language files and does nothing else.
#include <benchmark/benchmark.h>

#include <array>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <string>

#include "Engine/Api/ServicesManager.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/Text/StringImpl.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/TempFolder.h"
#include "tests/support/card/ReadyCard.h"

using namespace z48Api;

namespace {

// Seconds on the steady clock, which does not jump when the wall clock is set. Only the difference
// of two values means anything.
double Now() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Sums up the time until each percentage is reached.
class CSteps : public IProgressListener {
public:
    // Has to come before the first progress report of a start, because that report is measured
    // from here.
    void NotifyStart(bool) override { m_last = Now(); }
    // Charges the time since the previous report to the percentage just reached: with reports at
    // 10 and then 25, the stretch between them goes to 25. The percentage is used as an index
    // unchecked and must lie between 0 and 100.
    void NotifyProgress(int32_t percent) override {
        const double now = Now();
        m_seconds[static_cast<size_t>(percent)] += now - m_last;
        m_last = now;
    }
    void NotifyComplete(int32_t, const IString*) override {}

    void Report(benchmark::State& state) const {
        for (size_t percent = 0; percent < m_seconds.size(); ++percent) {
            // Percentages that were never reported get no counter.
            if (m_seconds[percent] == 0) continue;
            state.counters["to " + std::to_string(percent) + "%"] =
                benchmark::Counter(m_seconds[percent], benchmark::Counter::kAvgIterations);
        }
    }

private:
    double m_last = 0;
    // One slot for each percentage from 0 to 100, summed over all rounds.
    std::array<double, 101> m_seconds = {};
};

void StartAndEnd(benchmark::State& state) {
    // A start makes files.
    const TempFolder folder;
    // Copied once and outside the measured loop, so the rounds share one card and the sample
    // itself stays as it is.
    std::filesystem::copy(GetSampleCardPath(), folder.Path(), std::filesystem::copy_options::recursive);
    const z48ApiImpl::CStringImpl card{z48PWString(z48PATextRef(folder.Path()))};
    CSteps steps;
    IServicesManager::TStartOptions options;
    // The options hold bare pointers, so the card path and the listener are declared outside the
    // loop and outlive all starts.
    options.phonePath = &card;
    options.listener = &steps;
    for (auto _ : state) {
        if (IServicesManager::CreateServicesManager(options) != KNoError) state.SkipWithError("no start");
        // Inside the measured loop, so the end counts towards the total, while the steps cover
        // only what is reported to the listener.
        IServicesManager::ReleaseServicesManager();
    }
    steps.Report(state);
}
BENCHMARK(StartAndEnd)->Unit(benchmark::kMicrosecond);

// With a new graphics context each time, which the host has made before.
void StartToFirstPicture(benchmark::State& state) {
    TestPhone phone;
    phone.options.logger = nullptr;
    // Sorted by name, which is why the names of the steps begin with their number: the counters
    // then come in the order of the steps.
    std::map<std::string, double> seconds;
    for (auto _ : state) {
        // Made before the first step and so not timed.
        GlSurface surface(480, 800);
        surface.Initialize(nullptr);
        IMapService* map = nullptr;
        double total = 0;
        // Runs one piece of work, which must return KNoError, and adds its time both to its own
        // sum and to the total of the round. Whatever stands outside a step is left out of the
        // result.
        const auto step = [&](const char* name, auto work) {
            const double start = Now();
            if (work() != KNoError) std::abort();
            const double taken = Now() - start;
            seconds[name] += taken;
            total += taken;
        };
        step("1 engine", [&] { return phone.Start(); });
        step("2 map service", [&] { return phone.GetEngine().Produce(map, nullptr); });
        step("3 surface", [&] { return map->AttachRenderingArea(&surface, {}); });
        step("4 open the map", [&] {
            // The point {240, 400} is the middle of the 480 x 800 surface.
            map->CenterOnCoordinates(TestMap::GetTown(), TestMap::kTownLevel, {240, 400}, {}, nullptr);
            return map->StartRendering(false, nullptr);
        });
        step("5 frame", [&] {
            map->RenderFrame();
            // Without reading a pixel back, the step could end while the device is still drawing.
            benchmark::DoNotOptimize(surface.GetPixel(0, 0));  // waits for the device
            return KNoError;
        });
        state.SetIterationTime(total);
        // The map service is released before its engine stops; the surface is destroyed last, at
        // the end of the round.
        map->Release();
        phone.Stop();
    }
    for (const auto& [name, sum] : seconds) {
        state.counters[name] = benchmark::Counter(sum, benchmark::Counter::kAvgIterations);
    }
}
BENCHMARK(StartToFirstPicture)->UseManualTime()->Unit(benchmark::kMillisecond);

// Walks through the folder anew each round and takes every file whole into a string, so listing
// and opening the files are part of the yardstick.
void ReadLanguageFiles(benchmark::State& state) {
    for (auto _ : state) {
        for (const auto& entry : std::filesystem::directory_iterator(GetSampleCardPath("Data/StringRes"))) {
            std::ifstream file(entry.path(), std::ios::binary);
            benchmark::DoNotOptimize(std::string(std::istreambuf_iterator<char>(file), {}));
        }
    }
}
BENCHMARK(ReadLanguageFiles)->Unit(benchmark::kMicrosecond);

}  // namespace
