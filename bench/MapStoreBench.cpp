// The tile store of a country with 100,000 road links, beside one plain file with the same bytes; and what it takes to
// have that map open in the running engine.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <random>

#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "tests/support/Engine/TestMapView.h"
#include "tests/support/Engine/TestPhone.h"
#include "tests/support/Engine/TestTileView.h"
#include "tests/support/TestPlatform.h"
#include "tests/support/map/DiskMap.h"

namespace {

// Times writing and reading the tiles of a large generated country, through the tile store, a
// region file and a plain file, and opening its map in a running engine. The country is built once
// and shared. It keeps a shuffled selection of tiles with their bytes and their offsets in an
// imagined plain file, and the storing and reading benchmarks go through these in the same order.
// Report turns the number and size of the selected tiles into rates. OpenMap uses only the region,
// and measures heap use after its timed loop.
struct Country {
    struct Tile {
        TTileId id;
        std::string bytes;
        int64_t offset = 0;  // in the plain file
    };

    Country() {
        for (const auto& [id, sections] : files.tiles) {
            // The offset is the total before this tile is added: tiles of 300 and 500 bytes get 0
            // and 300, and fileSize becomes 800.
            tiles.push_back({id, files.GetTileBytes(id), fileSize});
            fileSize += std::ssize(tiles.back().bytes);
        }
        // Shuffled before the cut, so that the remaining tiles are spread over the country and are
        // not read in file order. The fixed seed repeats the same order in every run; the offsets
        // still hold.
        std::shuffle(tiles.begin(), tiles.end(), std::mt19937(1));
        tiles.resize(4000);  // the store keeps no more than some thousand zones from the server
        // Counts only the selected tiles, whereas fileSize covers all of them.
        for (const Tile& tile : tiles) size += std::ssize(tile.bytes);
    }
    static const Country& Get() {
        static const Country country;
        return country;
    }
    void Report(benchmark::State& state) const {
        state.SetItemsProcessed(state.iterations() * std::ssize(tiles));
        state.SetBytesProcessed(state.iterations() * size);
    }

    // Must stay before files, which is built from it. The finest level is set in here because the
    // region is const afterwards and the map is made from it at once.
    const SampleRegion region = [] {
        SampleRegion country = MakeLargeRegion(100000);
        country.finestLevel = SampleRegion::kRealDepth;
        return country;
    }();
    const SampleMap files{region};
    std::vector<Tile> tiles;  // some from all over the country
    int64_t size = 0;
    int64_t fileSize = 0;
};

// --- Tiles arrive

void StoreTiles(benchmark::State& state) {
    const Country& country = Country::Get();
    TestPlatform platform;
    // Declared before the map, so that at the end the map is closed before its folder goes.
    std::optional<TempFolder> folder;
    std::optional<DiskMap> map;
    for (auto _ : state) {
        state.PauseTiming();
        // The old map must be closed first: emplacing the new folder in the next line destroys the
        // old one. All of this happens while the clock is stopped, and each pass stores into a
        // fresh map.
        map.reset();
        map.emplace(folder.emplace() / "", country.files);
        state.ResumeTiming();
        for (const Country::Tile& tile : country.tiles) StoreTile(map->database, tile.id, tile.bytes);
    }
    country.Report(state);
}

void AppendToPlainFile(benchmark::State& state) {
    const Country& country = Country::Get();
    const TempFolder folder;
    for (auto _ : state) {
        // Each pass starts with an empty file; opening and closing it are part of the time.
        // Nothing forces the bytes onto the disk, so this is the cost of handing them to the
        // system.
        const int file = open((folder / "plain").c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
        for (const Country::Tile& tile : country.tiles) {
            benchmark::DoNotOptimize(write(file, tile.bytes.data(), tile.bytes.size()));
        }
        close(file);
    }
    country.Report(state);
}

// --- They are read again, none of them out of the engine's memory

void ReadAll(benchmark::State& state, DiskMap& map) {
    const Country& country = Country::Get();
    // Four mebibytes. Each read is given the length of its tile, so no tile may be larger than
    // this buffer.
    std::vector<uint8_t> to(1 << 22);
    for (auto _ : state) {
        for (const Country::Tile& tile : country.tiles) {
            const int32_t read =
                map.database.ReadMapData_Offbrd(tile.id, 0, {to.data(), tile.bytes.size()}, TMapDataTypes::Tile);
            // A short read or an error code ends the benchmark, so a rate is reported only if all
            // tiles came back in full length.
            if (read != std::ssize(tile.bytes)) return state.SkipWithError("a tile is lost");
        }
    }
    country.Report(state);
}

void ReadStoredTiles(benchmark::State& state) {
    TestPlatform platform;
    const TempFolder folder;
    DiskMap map(folder / "", Country::Get().files);
    // Stored before ReadAll begins its loop, so only the reading is measured.
    for (const Country::Tile& tile : Country::Get().tiles) StoreTile(map.database, tile.id, tile.bytes);
    ReadAll(state, map);
}

void ReadRegionFile(benchmark::State& state) {
    TestPlatform platform;
    const TempFolder folder;
    DiskMap map(folder / "", Country::Get().files);
    WriteFile(folder / "a.cmap", MakeRegionFile(map.files));
    // Nothing is stored tile by tile here; the map is opened again with the region file, which
    // holds the same tiles.
    map.Reopen({folder / "a.cmap"});
    ReadAll(state, map);
}

void ReadPlainFile(benchmark::State& state) {
    const Country& country = Country::Get();
    const TempFolder folder;
    // As long as the whole country, not just the selected tiles, because their offsets reach
    // across all of it. The content does not matter, and the same memory then serves as the buffer
    // for reading.
    std::string bytes(country.fileSize, 'x');
    WriteFile(folder / "plain", bytes);
    const int file = open((folder / "plain").c_str(), O_RDONLY);
    for (auto _ : state) {
        for (const Country::Tile& tile : country.tiles) {
            // Takes the offset with the call, so no separate seek is timed.
            benchmark::DoNotOptimize(pread(file, bytes.data(), tile.bytes.size(), tile.offset));
        }
    }
    close(file);
    country.Report(state);
}

// --- An open map. The counters are bytes of the engine's heap: of the map alone, and with a view of 4 by 4 tiles of a
// town, beside the size of its file.

void OpenMap(benchmark::State& state) {
    const Country& country = Country::Get();
    TestPhone phone;
    phone.options.logger = nullptr;
    InstallRegion(phone / "", country.region);
    if (phone.Start() != z48Api::KNoError) return state.SkipWithError("the engine does not start");
    CQTMultiMapMgr& maps = z48GetSceneMgr()->GetMaps().GetOpenMaps();
    const uint32_t mapId = country.region.mapId;
    for (auto _ : state) {
        if (!maps.CreateMap(mapId)) return state.SkipWithError("the map does not open");
        maps.ReleaseMap(mapId);
    }

    // Taken after the loop has released the map for the last time, so that the counters include
    // opening it.
    const size_t before = z48PMemMgr::Get().GetCurrent();
    const auto getUsed = [&] { return static_cast<double>(z48PMemMgr::Get().GetCurrent() - before); };
    maps.CreateMap(mapId);
    state.counters["open"] = getUsed();
    TestMapView view;
    view.visible = recti(country.region.districts[2].centre, 1500, 1500);
    bool complete = false;
    maps.GetMap(mapId)->Culling(view, TestTileView(), complete);
    // Counted from the same start as "open", so it contains that amount; the view alone costs the
    // difference.
    state.counters["shown"] = getUsed();
    state.counters["file"] = static_cast<double>(std::filesystem::file_size(phone / kInstalledRegion));
}

BENCHMARK(StoreTiles)->Unit(benchmark::kMillisecond);
BENCHMARK(AppendToPlainFile)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadStoredTiles)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadRegionFile)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadPlainFile)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenMap)->Unit(benchmark::kMicrosecond);

}  // namespace
