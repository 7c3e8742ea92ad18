// Tiles from a map server on the loopback address into the files of the tile store, beside the same bytes from a socket
// into a file. How many times a phone without a map waits for the server, 100 ms away, before the town is there. And
// what a phone pays that looks for a server in vain.
#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <thread>

#include "Engine/Api/CommonSettings.h"
#include "Engine/Api/ServicesEndpoint.h"
#include "Engine/ApiImpl/RunningEngine.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "tests/support/Engine/TestMap.h"
#include "tests/support/map/MapServer.h"

using namespace z48Api;

namespace {

// Takes a phone that has not started yet. The sample map is removed before Start, so the engine
// comes up without it and has to fetch it. The address goes in before connections are allowed, so
// that the first attempt already has this server to go to.
void GoOnline(TestPhone& phone, const MapServer& server) {
    std::filesystem::remove(phone / "Data/Maps/Sample.cmap");
    if (phone.Start() != KNoError) std::abort();
    const z48ApiImpl::CStringImpl address(z48PWString(z48PATextRef(server.GetAddress())));
    phone.GetEngine().GetExtension<IServicesEndpoint>()->SetServerAddress(&address, true);
    phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
}

// All tiles of the town, asked for at once.
void TilesIntoTheStore(benchmark::State& state) {
    const SampleMap map(GetSampleRegion());
    std::vector<TTileId> tiles;
    for (const auto& [id, tile] : map.tiles) tiles.push_back(id);
    int64_t bytes = 0;
    // Each round gets its own server and phone, so no tile of an earlier round is in the store.
    // The server is declared first and therefore outlives the phone that talks to it.
    for (auto _ : state) {
        MapServer server(GetSampleRegion());
        TestPhone phone;
        GoOnline(phone, server);
        CEngine& engine = *z48GetEngine();
        // Ticks the engine until the condition holds. A wait that fails ends the process, so that
        // no time is reported for work that was not done.
        const auto run = [&](auto condition) {
            if (!phone.TickUntil(condition)) std::abort();
        };
        // Serves both the request for the map and the one for the tiles, so its counts have to be
        // read as differences.
        COffboardCommObserver transfers;
        run([&] { return engine.GetOnlineState() == EOnlineState::Online; });
        engine.GetSceneMgr().RequestOffboardData(map.region.mapId, transfers);
        run([&] { return engine.GetSceneMgr().IsMapInstalled(map.region.mapId); });
        CQTMultiMapMgr& maps = engine.GetSceneMgr().GetMaps().GetOpenMaps();
        // The tile database can only be asked for once the map is installed and created here;
        // ReleaseMap at the end of the round is the counterpart.
        maps.CreateMap(map.region.mapId);
        CMapDB& database = maps.GetMap(map.region.mapId)->GetMapDBReader();
        // Taken after the installation: if 10000 bytes had come by then and 90000 by the end, the
        // round would count 80000.
        const int64_t before = transfers.GetCounts()->receivedBytes;

        const auto start = std::chrono::steady_clock::now();
        engine.GetOffboardComm()->DrawData_Command({map.region.mapId, tiles, 0x7F, false}, &transfers);
        // The last tile of the list stands for all of them. One reply is not enough, as the
        // observer has also seen the request for the map.
        run([&] { return database.IsTileCached(tiles.back()) && transfers.GetRepliesReceived() > 1; });
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        bytes += transfers.GetCounts()->receivedBytes - before;
        maps.ReleaseMap(map.region.mapId);
    }
    state.SetBytesProcessed(bytes);
}
// The round count is fixed because the library would otherwise choose it from the manual time
// alone, which leaves out the costly setup of each round.
BENCHMARK(TilesIntoTheStore)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);

void SocketIntoAFile(benchmark::State& state) {
    const std::string content(static_cast<size_t>(state.range(0)), 'x');
    const TempFolder folder;
    for (auto _ : state) {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) std::abort();
        // A thread of its own, since the content can be larger than the socket's buffer: write
        // would then block with nobody reading.
        std::thread sender([&] {
            // write may take less than it is offered, so the loop goes on from where the last call
            // stopped.
            for (size_t at = 0; at < content.size();)
                at += static_cast<size_t>(write(ends[0], &content[at], content.size() - at));
            // Closing this end is what lets read return 0 below and ends the copying loop.
            close(ends[0]);
        });
        std::FILE* const file = std::fopen((folder / "tiles").c_str(), "wb");
        char buffer[51200];
        // read returns what has arrived, which can be less than the buffer; 1 MiB needs at least
        // 21 rounds of 51200 bytes.
        for (ssize_t size; (size = read(ends[1], buffer, sizeof buffer)) > 0;)
            std::fwrite(buffer, 1, static_cast<size_t>(size), file);
        std::fclose(file);
        sender.join();
        close(ends[1]);
    }
    state.SetBytesProcessed(state.iterations() * state.range(0));
}
BENCHMARK(SocketIntoAFile)->Arg(1 << 20)->Unit(benchmark::kMillisecond);

void FirstPictureFromAfar(benchmark::State& state) {
    MapServer::Faults line{.delay = std::chrono::milliseconds(state.range(0))};
    // With 50 in the second argument, 50 bytes go out each millisecond, which makes 50000 a
    // second, or 50 KB/s. With 0 the default piece size stays.
    if (state.range(1) > 0) line.pieceSize = static_cast<size_t>(state.range(1));  // it sends one each millisecond
    const auto width = static_cast<int32_t>(state.range(2)), height = width * 9 / 16;
    // The picture to arrive at, drawn once by a test map of the same size that does not go through
    // this server.
    const std::vector<uint32_t> town = TestMap(width, height).surface.Read();
    double roundTrips = 0, connections = 0;
    for (auto _ : state) {
        MapServer server(GetSampleRegion());
        server.SetFaults(line);
        TestPhone phone;
        // The clock starts before GoOnline, so the start of the engine is part of the time.
        const auto start = std::chrono::steady_clock::now();
        GoOnline(phone, server);
        TestMap map(phone, width, height);
        // The town counts as there when at most a fiftieth of the pixels differ: 1152 of the 57600
        // at 320 x 180, and 18432 at 1280 x 720.
        while (map.CountChangedPixels(town) > static_cast<int32_t>(town.size() / 50)) {
            // The engine is told of as many milliseconds as are slept, so its time keeps pace with
            // the delays of the server, which are real.
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            phone.Tick(5);
        }
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        // Summed over the rounds; kAvgIterations divides by their number when the counters are
        // reported.
        roundTrips += server.GetRoundTrips();
        connections += server.GetConnections();
    }
    state.counters["round trips"] = benchmark::Counter(roundTrips, benchmark::Counter::kAvgIterations);
    state.counters["connections"] = benchmark::Counter(connections, benchmark::Counter::kAvgIterations);
}
BENCHMARK(FirstPictureFromAfar)
    ->ArgNames({"ms away", "KB/s", "width"})
    ->Args({30, 0, 320})
    ->Args({100, 0, 320})
    ->Args({300, 0, 320})
    ->Args({100, 50, 320})
    ->Args({100, 0, 1280})
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(3);

// A tick of a map that is moved, on a phone with its map installed: 0 without a connection, 1 with a server that is not
// there.
void TickWithoutServer(benchmark::State& state) {
    TestPhone phone;
    if (phone.Start() != KNoError) std::abort();
    // The address is again set before connections are allowed, as in GoOnline, but the map stays
    // installed.
    if (state.range(0)) {
        const z48ApiImpl::CStringImpl nobody(u"127.0.0.1:1");
        phone.GetEngine().GetExtension<IServicesEndpoint>()->SetServerAddress(&nobody, true);
        phone.GetEngine().GetCommonSettings()->SetAllowConnection(true);
    }
    TestMap map(phone);
    int32_t step = 0;
    for (auto _ : state) {
        // The level changes every 50 ticks and comes round after 150: steps 1 to 49 add 0, 50 to
        // 99 add 1, 100 to 149 add 2, and 150 adds 0 again.
        map->SetZoomLevel(TestMap::kTownLevel + (++step / 50) % 3, false);
        phone.Tick(40);
    }
}
// A fixed count lets both cases run through the same 800 seconds of engine time, 20000 ticks of 40
// ms.
BENCHMARK(TickWithoutServer)->Arg(0)->Arg(1)->Iterations(20000)->Unit(benchmark::kMicrosecond);

}  // namespace
