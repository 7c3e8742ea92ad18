// Downloads over the loopback interface, beside what libcurl alone needs: into memory, and into a file that is safe on
// the storage at the end.
#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <curl/curl.h>
#include <netinet/in.h>
#include <stdlib.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>

#include "Platform/Core/SemaphoreP.h"
#include "Platform/Internet/HttpDownload.h"
#include "tests/support/TestHost.h"
#include "tests/support/TestPlatform.h"

namespace {

// Answers every request with a body of the size that its path names.
class TServer {
public:
    // The port in the zeroed address is 0, which lets the system choose a free one; getsockname
    // then tells which. The thread that accepts starts last, when the port is known and the socket
    // listens. Each connection gets a thread of its own.
    TServer() : m_listener(socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        bind(m_listener, reinterpret_cast<sockaddr*>(&address), size);
        getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
        listen(m_listener, 16);
        m_port = ntohs(address.sin_port);
        std::thread([this] {
            for (int client; (client = accept(m_listener, nullptr, nullptr)) >= 0;) {
                std::thread(&TServer::Serve, this, client).detach();
            }
        }).detach();
    }

    // The path is the size in bytes, which Serve reads back: 4 MiB gives "/4194304".
    std::string Url(int64_t size) const {
        return "http://127.0.0.1:" + std::to_string(m_port) + '/' + std::to_string(size);
    }

private:
    void Serve(int client) const {
        char request[4096];
        // Goes round once more after each answer, so a client may send its next request over the
        // same connection. It ends when the client closes it or an error comes.
        while (recv(client, request, sizeof request, 0) > 0) {
            // Skips the five characters of "GET /" and reads digits up to the blank: "GET /4194304
            // HTTP/1.1" gives 4194304.
            size_t left = strtoull(request + sizeof "GET /" - 1, nullptr, 10);
            const std::string header = "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(left) + "\r\n\r\n";
            // MSG_MORE holds the header back to travel with the first bytes of the body.
            // MSG_NOSIGNAL turns a closed connection into an error result instead of a signal that
            // ends the process.
            send(client, header.data(), header.size(), MSG_NOSIGNAL | MSG_MORE);
            while (left > 0) {
                const ssize_t sent = send(client, m_body.data(), std::min(left, m_body.size()), MSG_NOSIGNAL);
                if (sent <= 0) break;
                // The system may take less than was offered, so only what it reports is counted
                // off.
                left -= static_cast<size_t>(sent);
            }
        }
        close(client);
    }

    // Sent again and again from its start until the size is reached. All connections read it at
    // once, which works without a lock because it never changes.
    const std::string m_body = std::string(1 << 20, 'm');
    int m_listener;
    int m_port;
};

// Started by the first benchmark that asks for it, then shared by the others.
const TServer& Server() {
    static const TServer server;
    return server;
}

size_t CountBytes(char*, size_t size, size_t count, void* total) {
    *static_cast<size_t*>(total) += size * count;
    // A smaller number would make libcurl abort the transfer as a failed write.
    return size * count;
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
    // 4 MiB and 64 MiB: the cost of a request weighs more in the first. Real time is needed
    // because much of the work is done on other threads.
    benchmark->Arg(4 << 20)->Arg(64 << 20)->UseRealTime();
}

void Count(benchmark::State& state) {
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations()) * state.range(0));
}

void LibcurlToMemory(benchmark::State& state) {
    CURL* curl = curl_easy_init();
    size_t total = 0;
    // libcurl copies the string, so the temporary may go. The handle serves all rounds, which lets
    // it keep the connection.
    curl_easy_setopt(curl, CURLOPT_URL, Server().Url(state.range(0)).c_str());
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, CountBytes);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &total);
    for (auto _ : state) {
        if (curl_easy_perform(curl) != CURLE_OK) state.SkipWithError("failed");
    }
    benchmark::DoNotOptimize(total);
    curl_easy_cleanup(curl);
    Count(state);
}
BENCHMARK(LibcurlToMemory)->Apply(Sizes);

void EngineToMemory(benchmark::State& state) {
    struct TListener : IHttpEngineListener {
        void OnHeaders(const HttpHeaderParser&) override {}
        int32_t OnData(const uint8_t*, uint32_t length) override {
            total += length;
            return 0;
        }
        void OnComplete(int32_t status) override {
            // Set before the semaphore is posted, since the waiting thread goes on at once. A
            // failure in any round stays set until the check after the loop.
            failed |= status != httpSuccess;
            ended.Post();
        }
        size_t total = 0;
        bool failed = false;
        z48PSemaphore ended;
    } listener;
    TestPlatform platform;
    // Declared after the listener and the platform, so it is destroyed before them.
    HttpEngine engine;
    const std::string url = Server().Url(state.range(0));
    for (auto _ : state) {
        engine.Get(url, &listener);
        listener.ended.Wait();
    }
    if (listener.failed) state.SkipWithError("failed");
    Count(state);
}
BENCHMARK(EngineToMemory)->Apply(Sizes);

void LibcurlToFile(benchmark::State& state) {
    char part[] = "/tmp/velmor-bench-XXXXXX";
    // mkstemp replaces the X's in the array by a free name. Only the name is needed here, as each
    // round opens the file itself.
    close(mkstemp(part));
    const std::string final = std::string(part) + ".map";
    CURL* curl = curl_easy_init();
    curl_easy_setopt(curl, CURLOPT_URL, Server().Url(state.range(0)).c_str());
    for (auto _ : state) {
        std::FILE* file = std::fopen(part, "wb");
        // Without a write function of its own, libcurl writes to this FILE with fwrite.
        curl_easy_setopt(curl, CURLOPT_WRITEDATA, file);
        if (curl_easy_perform(curl) != CURLE_OK) state.SkipWithError("failed");
        // The order matters: fflush hands the buffer to the system, fsync brings it to the
        // storage, and only then does the file get its final name. The name therefore stands for a
        // whole file. The rename also replaces the file of the round before.
        std::fflush(file);
        fsync(fileno(file));
        std::fclose(file);
        std::rename(part, final.c_str());
    }
    std::remove(final.c_str());
    curl_easy_cleanup(curl);
    Count(state);
}
BENCHMARK(LibcurlToFile)->Apply(Sizes);

void DownloadToFile(benchmark::State& state) {
    struct TOwner : z48Api::IProgressListener {
        void NotifyStart(bool) override {}
        void NotifyProgress(int32_t) override {}
        void NotifyComplete(int32_t code, const z48Api::IString*) override { failed |= code != httpSuccess; }
        bool failed = false;
    } owner;
    char folder[] = "/tmp/velmor-bench-XXXXXX";
    z48PHttpDownload::TRequest request;
    request.folder.AssignA(mkdtemp(folder));
    request.fileName.Assign(u"a.map");
    request.partSuffix.Assign(u"_part");
    request.url.Assign(Server().Url(state.range(0)));
    TestPlatform platform;
    TestHost host;
    z48PHttpDownload download;
    for (auto _ : state) {
        download.Start(&owner, request);
        // The download is polled, with a sleep of 100 microseconds in each turn, and that wait is
        // part of the measured time.
        while (download.IsRunning()) {
            usleep(100);
            host.Tick(200);
        }
    }
    if (owner.failed) state.SkipWithError("failed");
    // The file goes first, since rmdir removes only an empty folder.
    std::remove((std::string(folder) + "/a.map").c_str());
    rmdir(folder);
    Count(state);
}
BENCHMARK(DownloadToFile)->Apply(Sizes);

}  // namespace
