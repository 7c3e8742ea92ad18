// The world map of the sample card, beside reading its file from one end to the other.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "Engine/MapRes/WorldMap/WwmFormat.h"
#include "Engine/MapRes/WorldMap/Z48WwmReader.h"

namespace {

constexpr char kPath[] = SAMPLE_CARD "/Data/Res/WWM.mmd";

void Open(CZ48WwmReader& reader) {
    if (!reader.Open(z48PWString(z48PATextRef(kPath)))) std::abort();
}

void ReadFile(benchmark::State& state) {
    for (auto _ : state) {
        std::string bytes(std::filesystem::file_size(kPath), '\0');
        std::ifstream(kPath, std::ios::binary).read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
        benchmark::DoNotOptimize(bytes.data());
    }
}
BENCHMARK(ReadFile)->Unit(benchmark::kMicrosecond);

// What a start takes: the header and the names.
void OpenReader(benchmark::State& state) {
    for (auto _ : state) {
        CZ48WwmReader reader;
        Open(reader);
    }
}
BENCHMARK(OpenReader)->Unit(benchmark::kMicrosecond);

void ReadAllLands(benchmark::State& state) {
    CZ48WwmReader reader;
    Open(reader);
    size_t points = 0;
    for (auto _ : state) {
        for (uint32_t square = 0; square < reader.GetHeader().squareCount[0]; ++square) {
            reader.ReadLands(square, 0, CZ48WwmReader::EDatabase::Base,
                             [&points](const CZ48WWmInfo::TAreaRecord& land) { points += land.points.size(); });
        }
    }
    state.SetItemsProcessed(static_cast<int64_t>(points));
}
BENCHMARK(ReadAllLands)->Unit(benchmark::kMicrosecond);

}  // namespace
