// Decoding of the payloads of tiles, beside a copy of the same bytes.
#include <benchmark/benchmark.h>

#include <cstring>

#include "Engine/MapRes/AraTileData.h"
#include "Engine/MapRes/NodTileData.h"
#include "Engine/MapRes/RoaTileData.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/OpenedMap.h"

namespace {

// A city: the towns of a whole country lie on top of each other, about as dense as the densest tiles of a real one.
SampleRegion MakeCity() {
    SampleRegion city = MakeLargeRegion(20000);
    constexpr int32_t kAcross = 6;  // tiles
    const vec2i corner = city.area.GetMin();
    // To and fro, so that neighbours remain neighbours.
    const auto fold = [](int32_t tile) {
        // Folds the row of tiles like a strip of paper, for numbers from 0 up: 0 to 5 stay, 6
        // becomes 5, 7 becomes 4, 11 becomes 0, and 12 starts again at 0.
        const int32_t there = tile % (2 * kAcross);
        return std::min(there, 2 * kAcross - 1 - there);
    };
    const auto move = [&](const vec2i& in) {
        const vec2i tile = (in - corner) / SampleRegion::kTileSize;
        // Always a whole number of tiles, so a place keeps its position within its tile. From tile
        // (7, 2) the way is (-3, 0) tiles.
        return (vec2i(fold(tile.x), fold(tile.y)) - tile) * SampleRegion::kTileSize;
    };
    for (SampleLink& link : city.links) {
        // The middle of the first segment decides for the whole link, and all its points move by
        // the same amount. Its shape is kept, even where it crosses the edge of a tile. A link
        // needs at least two points here.
        const vec2i by = move((link.points[0] + link.points[1]) / 2);
        for (vec2i& point : link.points) point += by;
    }
    for (SamplePoint& point : city.points) point.position += move(point.position);
    return city;
}

// Its tiles of one level, as their decoders get them.
class Tiles {
public:
    struct Tile {
        TTileHeader header;
        TTileHeader names;
        recti rect;
        // Refers into the files of the map, so a Tile must not outlive the Tiles object that it
        // belongs to.
        const SampleTile& sections;

        TTileContext GetContext() const {
            const auto level = static_cast<uint8_t>(header.id.GetLevel());
            // The last number but one is the distance from the finest level: 0 there, 1 for the
            // level above.
            return {header, rect, level == SampleMap::kFinestLevel,
                    static_cast<uint8_t>(SampleMap::kFinestLevel - level), names};
        }
    };

    // Opens the map first, as a member, and then collects the headers, so that the timed loop
    // looks up none of them. A TestPlatform must exist before.
    explicit Tiles(uint32_t level) {
        for (const auto& [id, sections] : map.files.tiles) {
            if (id.GetLevel() != level) continue;
            // Tiles of the finest level have their names in the parent tile; those of the other
            // levels hold their own.
            const TTileId names = level == SampleMap::kFinestLevel ? id.GetParent() : id;
            tiles.push_back({map.GetHeader(id), map.GetHeader(names), map.files.GetTileRect(id), sections});
        }
    }

    // Measures a decoder of one section.
    template <class Decode>
    void Run(benchmark::State& state, std::string SampleTile::*section, Decode decode) {
        int64_t size = 0;
        for (auto _ : state) {
            for (const Tile& tile : tiles) {
                const std::string& bytes = tile.sections.*section;
                // A tile without this section is neither decoded nor counted in the bytes.
                if (bytes.empty()) continue;
                if (!decode(tile.GetContext(), z48PByteCursor(bytes.data(), bytes.size()))) {
                    return state.SkipWithError("damaged tile");
                }
                // Added up as the tiles are decoded, since the sections differ in size; the total
                // already covers all passes.
                size += static_cast<int64_t>(bytes.size());
            }
        }
        state.SetBytesProcessed(size);
    }

    OpenedMap map{GetFiles()};
    std::vector<Tile> tiles;

private:
    static const SampleMap& GetFiles() {
        // Built once for all levels, and the region before the files that are made from it.
        static const SampleRegion region = MakeCity();
        static const SampleMap files(region);
        return files;
    }
};

void Copy(benchmark::State& state) {
    TestPlatform platform;
    std::string to;
    // The temporary Tiles lives until Run returns. The benchmarks whose decoders need the database
    // or its base values give it a name instead.
    Tiles(SampleMap::kFinestLevel).Run(state, &SampleTile::roads, [&](const TTileContext&, z48PByteCursor from) {
        // The buffer only grows, so once the largest section has been copied there are no more
        // allocations in the measurement.
        to.resize(std::max(to.size(), from.Remaining()));
        std::memcpy(to.data(), from.Current(), from.Remaining());
        benchmark::ClobberMemory();
        return true;
    });
}
BENCHMARK(Copy);

void Roads(benchmark::State& state) {
    TestPlatform platform;
    Tiles tiles(SampleMap::kFinestLevel);
    tiles.Run(state, &SampleTile::roads, [&](const TTileContext& context, z48PByteCursor from) {
        // A new object for each tile, so that building and freeing the decoded data counts too.
        CRoaTileData tile;
        // All classes are switched on, so that no road is left out because of its class.
        return tile.LoadDetailedLevelStreets(tiles.map.database, context, from, CRoaTileData::TClasses().set());
    });
}
BENCHMARK(Roads);

void UpperRoads(benchmark::State& state) {
    TestPlatform platform;
    // One level above the finest, whose roads lie in a section of their own and go through another
    // decoder.
    Tiles tiles(SampleMap::kFinestLevel - 1);
    tiles.Run(state, &SampleTile::upperRoads, [&](const TTileContext& context, z48PByteCursor from) {
        CRoaTileData tile;
        return tile.LoadUpperLevelsStreets(tiles.map.database, context, from, CRoaTileData::TClasses().set());
    });
}
BENCHMARK(UpperRoads);

void Points(benchmark::State& state) {
    TestPlatform platform;
    Tiles(SampleMap::kFinestLevel).Run(state, &SampleTile::nodes, [](const TTileContext& context, z48PByteCursor from) {
        // The decoder is a temporary, so its result is freed before the next tile.
        return CNodTileData().Load(context, from);
    });
}
BENCHMARK(Points);

// From further away, where tiles hold the areas of several towns.
void Areas(benchmark::State& state) {
    TestPlatform platform;
    Tiles tiles(2);
    // Fetched once, outside the timed loop; the same values serve all tiles.
    const CMapBaseValues& values = tiles.map.database.GetMapBaseValues();
    tiles.Run(state, &SampleTile::areas, [&](const TTileContext& context, z48PByteCursor from) {
        return CAraTileData().Load(values, context, from);
    });
}
BENCHMARK(Areas);

}  // namespace
