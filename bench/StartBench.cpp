// The engine's start and end on the sample storage card, and how long each part of the start takes. The yardstick reads
// the language files, which are the most that a start reads, and does nothing else.
#include <benchmark/benchmark.h>

#include <array>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "Engine/Api/ServicesManager.h"
#include "Platform/Api/ProgressListener.h"
#include "Platform/StringImpl.h"
#include "tests/support/TempFolder.h"
#include "tests/support/card/ready/ReadyCard.h"

using namespace z48Api;

namespace {

double Now() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Sums up the time until each percentage is reached.
class CSteps : public IProgressListener {
public:
    void NotifyStart(bool) override { m_last = Now(); }
    void NotifyProgress(int32_t percent) override {
        const double now = Now();
        m_seconds[static_cast<size_t>(percent)] += now - m_last;
        m_last = now;
    }
    void NotifyComplete(int32_t, const IString*) override {}

    void Report(benchmark::State& state) const {
        for (size_t percent = 0; percent < m_seconds.size(); ++percent) {
            if (m_seconds[percent] == 0) continue;
            state.counters["to " + std::to_string(percent) + "%"] =
                benchmark::Counter(m_seconds[percent], benchmark::Counter::kAvgIterations);
        }
    }

private:
    double m_last = 0;
    std::array<double, 101> m_seconds = {};
};

void StartAndEnd(benchmark::State& state) {
    // A start makes files.
    const TempFolder folder;
    std::filesystem::copy(GetSampleCardPath(), folder.Path(), std::filesystem::copy_options::recursive);
    const z48ApiImpl::CStringImpl card{z48PWString(z48PATextRef(folder.Path()))};
    CSteps steps;
    IServicesManager::TStartOptions options;
    options.phonePath = &card;
    options.listener = &steps;
    for (auto _ : state) {
        if (IServicesManager::CreateServicesManager(options) != KNoError) state.SkipWithError("no start");
        IServicesManager::ReleaseServicesManager();
    }
    steps.Report(state);
}
BENCHMARK(StartAndEnd)->Unit(benchmark::kMicrosecond);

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
