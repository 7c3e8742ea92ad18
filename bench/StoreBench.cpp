// The content store: reading a level of its catalogue, which should take twice as long for twice the items, and a
// download, beside what libcurl alone needs to bring the same file safely to the storage.
#include <benchmark/benchmark.h>
#include <curl/curl.h>
#include <unistd.h>

#include "Engine/Extras/Store/CatalogReply.h"
#include "tests/Engine/Extras/Store/TestStore.h"

namespace {

// Builds a reply in the text form that CCatalogReply reads: a status line, then one line for each
// item. The ids run from 1 to count and are unique; the names are not, as they repeat after 89
// items.
std::string MakeLevel(int64_t count) {
    std::string level = "ok crc_hash=1\n";
    for (int64_t id = 1; id <= count; ++id) {
        // The number at the end of the name lies between 10 and 98, so it has two digits for every
        // id and all names are equally long. Id 1 gives 7919 % 89 = 87 and thus 97, id 2 gives 95.
        level += "id=" + std::to_string(id) + " type=1 zone_id=0 drm_type=15 name=0x57616c6c65726e" +
                 std::to_string(10 + id * 7919 % 89) +
                 " desc=0x41206d6170 iso3=AUT size=1000000 major=5 minor=1 filename=0x612e636d6170 "
                 "url=0x68747470733a2f2f686f73742f636f6e74656e74\n";
    }
    return level;
}

// On the HTTP worker, in the pieces in which libcurl hands it over.
void ReadLevel(benchmark::State& state) {
    const std::string level = MakeLevel(state.range(0));
    for (auto _ : state) {
        CCatalogReply reply(nullptr);
        // The cuts fall anywhere in a line, so the reader has to carry the rest of a line over to
        // the next piece. The last piece is simply shorter.
        for (size_t at = 0; at < level.size(); at += 16384) reply.Read(std::string_view(level).substr(at, 16384));
        reply.End();
        benchmark::DoNotOptimize(reply.GetRecords().size());
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(ReadLevel)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

// The engine thread's part.
void TakeLevel(benchmark::State& state) {
    // Declared first and so destroyed last, after the store objects that are made under it.
    TestPlatform platform;
    {
        TestStoreOwner owner;
        CContentItems items(owner);
        const std::string level = MakeLevel(state.range(0));
        for (auto _ : state) {
            // Parsing the reply and emptying the items stay out of the time.
            state.PauseTiming();
            CCatalogReply reply(nullptr);
            reply.Read(level);
            // Without this, the second round would meet the records of the first instead of taking
            // them as new.
            items.ForgetRecords();
            state.ResumeTiming();
            benchmark::DoNotOptimize(items.TakeRecords(reply.GetRecords()).size());
        }
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(TakeLevel)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

// The other fields are filled in first because Pack is handed the product along with the content.
// Both downloads fetch it by its id, 77.
StoreProduct MakeLargeMap(int64_t size) {
    StoreProduct map{.id = 77, .folder = 1, .type = 9, .name = "Map", .fileName = "Map.speech"};
    map.bytes = StoreServer::Pack(map, std::string(static_cast<size_t>(size), 'm'));
    return map;
}

void LibcurlDownload(benchmark::State& state) {
    StoreServer server(HttpPeer::EKind::Plain);
    server.Sell(MakeLargeMap(state.range(0)));
    TempFolder folder;
    // One handle for all rounds, so libcurl can keep its connection open from one download to the
    // next.
    CURL* const curl = curl_easy_init();
    // libcurl makes its own copy of the URL, so the temporary string may go.
    curl_easy_setopt(curl, CURLOPT_URL, server.GetPeer().Url(StoreServer::PathOf(77)).c_str());
    for (auto _ : state) {
        std::FILE* const file = std::fopen((folder / "part").c_str(), "wb");
        // Set again each round, as the file is a new one. With no write function given, libcurl
        // writes to this FILE itself.
        curl_easy_setopt(curl, CURLOPT_WRITEDATA, file);
        if (curl_easy_perform(curl) != CURLE_OK) state.SkipWithError("failed");
        // fflush passes the C library's buffer to the system and fsync passes it on to the
        // storage; in the other order, the last bytes could be missed.
        std::fflush(file);
        fsync(fileno(file));
        std::fclose(file);
        // Renamed only when the content is on the storage, so a file called "map" is never half
        // written. From the second round on, it replaces the one before.
        std::rename((folder / "part").c_str(), (folder / "map").c_str());
    }
    curl_easy_cleanup(curl);
    state.SetBytesProcessed(state.iterations() * state.range(0));
}
// Real time, since most of a download is waiting, which processor time would not show.
BENCHMARK(LibcurlDownload)->Arg(64 << 20)->UseRealTime()->Unit(benchmark::kMillisecond);

void StoreDownload(benchmark::State& state) {
    TestPlatform platform;
    {
        TestStore test;
        test.server.Sell(MakeLargeMap(state.range(0)));
        test.Open();
        size_t most = 0;
        for (auto _ : state) {
            state.PauseTiming();
            CContentStoreItem& item = test.GetItem(77);
            // From the second round on, the content of the round before is there and has to go, or
            // there would be nothing to download.
            if (item.HasContent()) item.DeleteContent();
            // Read after the deletion, so memory that the deletion frees does not blur the
            // difference.
            const size_t before = z48PMemMgr::Get().GetCurrent();
            state.ResumeTiming();
            if (test.Wait(item.Download(&test.progress)) != 0) state.SkipWithError("failed");
            most = std::max(most, z48PMemMgr::Get().GetCurrent() - before);
        }
        state.counters["EngineMemory"] = static_cast<double>(most);
    }
    state.SetBytesProcessed(state.iterations() * state.range(0));
}
BENCHMARK(StoreDownload)->Arg(64 << 20)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
