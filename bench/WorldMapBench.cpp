// The world map of the sample card, beside reading its file from one end to the other, and its countries beside a scan
// of all lands.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>

#include "Engine/MapRes/WorldMap/CountryFinder.h"
#include "Engine/MapRes/WorldMap/Data/WwmFormat.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Platform/Geometry/MapUnits.h"
#include "Platform/Geometry/Polygon2D.h"
#include "Platform/IO/FileStream.h"
#include "tests/support/card/ReadyCard.h"

namespace {

// Filled before main runs, so looking for the card is not part of any measured time.
const std::string kPath = GetSampleCardPath("Data/Res/WWM.mmd");

// Ends the process if the map cannot be opened, so that no benchmark reports times for an empty
// reader.
void Open(CZ48WwmReader& reader) {
    if (!reader.Open(z48PWString(z48PATextRef(kPath)))) std::abort();
}

void ReadFile(benchmark::State& state) {
    for (auto _ : state) {
        // A new string each round, made as large as the file, so that one read fetches everything.
        // Opening the file and allocating count too.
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
    // Added up over all rounds, so the number of items needs no factor for the iterations.
    size_t points = 0;
    for (auto _ : state) {
        // The squares of level 0 only: the same level is used for the count and for ReadLands. The
        // function passed in is called for each land.
        for (uint32_t square = 0; square < reader.GetHeader().squareCount[0]; ++square) {
            reader.ReadLands(square, 0, CZ48WwmReader::EDatabase::Base,
                             [&points](const CZ48WWmInfo::TAreaRecord& land) { points += land.points.size(); });
        }
    }
    state.SetItemsProcessed(static_cast<int64_t>(points));
}
BENCHMARK(ReadAllLands)->Unit(benchmark::kMicrosecond);

// A million points anywhere on earth. The sum of their countries must be the same for all ways to find them.
template <class F>
void FindCountries(benchmark::State& state, F find) {
    // A fixed seed, with plain remainders instead of a distribution, whose results may differ
    // between libraries: every way to find a country gets the same points.
    std::mt19937 random(1);
    std::vector<vec2i> points(1000000);
    for (vec2i& point : points) {
        point.x = kWorldBox.minX + static_cast<int32_t>(random() % kWorldWidth);
        // Half the width, as the box of the world is twice as wide as it is high.
        point.y = kWorldBox.minY + static_cast<int32_t>(random() % (kWorldWidth / 2));
    }
    int64_t sum = 0;
    for (auto _ : state) {
        // Starts at 0 each round, so the label shows the sum of one pass, however many rounds are
        // run.
        sum = 0;
        for (const vec2i& point : points) sum += find(point);
    }
    state.SetLabel("sum " + std::to_string(sum));
}

void CountryAtPoint(benchmark::State& state) {
    CCountryFinder finder;
    if (!finder.Open(std::make_unique<z48PBinFile>(z48PWString(z48PATextRef(kPath)), z48PBinFile::ReadOnly)))
        std::abort();
    // The finder is opened outside the loop, so only the lookups are timed.
    FindCountries(state, [&](const vec2i& point) { return finder.GetCountryAtPoint(point, 0); });
}
BENCHMARK(CountryAtPoint)->Unit(benchmark::kMillisecond);

// All lands lie in memory, each with its box.
void CountryByScan(benchmark::State& state) {
    struct TLand {
        recti box;
        std::vector<vec2i> points;
        int32_t country;
    };
    std::vector<TLand> lands;
    CZ48WwmReader reader;
    Open(reader);
    for (uint32_t square = 0; square < reader.GetHeader().squareCount[0]; ++square) {
        reader.ReadLands(square, 0, CZ48WwmReader::EDatabase::Base, [&](const CZ48WWmInfo::TAreaRecord& land) {
            // The points are copied, so the list owns them after the reader has moved on.
            lands.push_back({{}, {land.points.begin(), land.points.end()}, land.country});
            lands.back().box.SetFromPoints(land.points);
        });
    }
    FindCountries(state, [&](const vec2i& point) {
        for (const TLand& land : lands) {
            // The box is a cheap first test that spares most lands the walk around their outline.
            // Where lands overlap, the first in the order of reading wins.
            if (land.box.Contains(point) && z48PGeometry2D::IsPointInPolygon(land.points, point)) return land.country;
        }
        // A point in no land adds -1, so the sums agree only if the finder answers the same for
        // it.
        return -1;
    });
}
BENCHMARK(CountryByScan)->Unit(benchmark::kMillisecond);

}  // namespace
