// Finding the nearest road on a map with a hundred thousand links, beside a grid that holds all of them in memory.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstring>

#include "Platform/Geometry/Geometry2D.h"
#include "SearchSys/src/Common/3DFile.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/MapReader.h"

namespace {

// Times the search for the nearest link and the reading of routing data through C3DFile, each
// beside a simpler way to do it in memory. One generated country and the map made from it are
// built on first use and shared by all benchmarks. The nearest link is also sought in a grid of
// segments filled before the timing, at the same sequence of places. ReadRoutes has its
// counterpart in CopyRecords, which copies bytes straight from the road sections.
const SampleRegion& GetCountry() {
    static const SampleRegion country = MakeLargeRegion(100000);
    return country;
}

// Places on all roads of the country, a little beside them.
vec2i GetPlace(size_t i) {
    const SampleLink& link = GetCountry().links[i * 7919 % GetCountry().links.size()];
    // The shift is at most 59 by 36 units; i = 100 gives 40 and 26.
    return link.points[0] + vec2i(static_cast<int32_t>(i % 60), static_cast<int32_t>(i % 37));
}

const SampleMap& GetFiles() {
    static const SampleMap files(GetCountry());
    return files;
}

void NearestLink(benchmark::State& state) {
    TestPlatform platform;
    MapReader reader(GetFiles());
    C3DFile file(reader.GetMapId());
    file.Init(&reader, nullptr);
    TNearestObjects found;
    size_t i = 0;
    for (auto _ : state) {
        // A successful call may still have found no link, in which case the distance is INT32_MAX.
        if (!file.FindNearestMapObjects(file.ToMapRelative(GetPlace(++i)), {.type = TMatchType::Link}, found) ||
            found.linkDistance == INT32_MAX) {
            return state.SkipWithError("not found");
        }
    }
}

// What route calculation does most: read a link, then those that it is connected to.
void ReadRoutes(benchmark::State& state) {
    TestPlatform platform;
    MapReader reader(GetFiles());
    C3DFile file(reader.GetMapId());
    file.Init(&reader, nullptr);
    TLinkRoutingData data;
    size_t i = 0, next = 0;
    TLinkRef link;
    for (auto _ : state) {
        // Starts a new route every 50 reads at a link elsewhere. As i has already been raised, the
        // first start uses 1 and the second 51.
        if (i++ % 50 == 0) {
            const SampleMap::LinkPlace& place = GetFiles().linkPlaces[i * 7919 % GetFiles().linkPlaces.size()];
            link = {place.record, place.tile};
        }
        if (!file.ReadLinkRouteData(data, link)) return state.SkipWithError("not read");
        const size_t count = data.connectionsAtStart + data.connectionsAtEnd;
        // The counter runs on across links, so the choice varies: with three connections, 4 picks
        // number 1. A link without connections is read again until the next start. The reference
        // is copied out of data, which the next read fills anew.
        if (count > 0) link = data.connections[next++ % count].link;
    }
}

// The same bytes out of memory.
void CopyRecords(benchmark::State& state) {
    const SampleMap& files = GetFiles();
    uint8_t to[2048];
    size_t i = 0;
    for (auto _ : state) {
        const SampleMap::LinkPlace& place = files.linkPlaces[++i * 7919 % files.linkPlaces.size()];
        const std::string& roads = files.tiles.at(place.tile).roads;
        // Takes 2048 bytes or what is left of the section: from record 4000 in a section of 5000
        // bytes, 1000 are copied.
        std::memcpy(to, roads.data() + place.record, std::min(roads.size() - place.record, sizeof to));
        benchmark::ClobberMemory();
    }
}

void NearestLinkInGrid(benchmark::State& state) {
    constexpr int32_t kCell = 512;
    const SampleRegion& country = GetCountry();
    // One more than the quotient, for the cell begun at the far edge: a width of 1000 needs two
    // columns.
    const int32_t columns = country.area.GetWidth() / kCell + 1;
    std::vector<std::vector<std::pair<vec2i, vec2i>>> cells(columns * (country.area.GetHeight() / kCell + 1));
    const auto getCell = [&](const vec2i& place) { return (place - country.area.GetMin()) / kCell; };
    for (const SampleLink& link : country.links) {
        for (size_t at = 1; at < link.points.size(); ++at) {
            // A segment is entered in all cells of its bounding box, even those it does not cross:
            // from cell (1, 1) to (2, 3) that makes six. It cannot be missed in a cell it passes
            // through.
            const recti box(getCell(link.points[at - 1]), getCell(link.points[at]));
            for (int32_t y = box.minY; y <= box.maxY; ++y) {
                for (int32_t x = box.minX; x <= box.maxX; ++x) {
                    cells[y * columns + x].push_back({link.points[at - 1], link.points[at]});
                }
            }
        }
    }
    size_t i = 0;
    for (auto _ : state) {
        const vec2i place = GetPlace(++i);
        const vec2i cell = getCell(place);
        int32_t nearest = INT32_MAX;
        // Nine cells are enough for anything within 512 units of the place, and a link point lies
        // less than 70 away.
        for (int32_t y = std::max(cell.y - 1, 0); y <= cell.y + 1; ++y) {
            // The column has to be limited here, because one too far would be the start of the
            // next row: with 10 columns, x = 10 in row 2 has index 30. A row past the end is
            // caught by the check of the index.
            for (int32_t x = std::max(cell.x - 1, 0); x <= std::min(cell.x + 1, columns - 1); ++x) {
                const size_t at = static_cast<size_t>(y) * columns + x;
                if (at >= cells.size()) continue;
                for (const auto& [a, b] : cells[at]) {
                    nearest = std::min(nearest, z48PGeometry2D::GetDistanceToSegment(a, b, place));
                }
            }
        }
        benchmark::DoNotOptimize(nearest);
    }
}

BENCHMARK(NearestLink);
BENCHMARK(NearestLinkInGrid);
BENCHMARK(ReadRoutes);
BENCHMARK(CopyRecords);

}  // namespace
