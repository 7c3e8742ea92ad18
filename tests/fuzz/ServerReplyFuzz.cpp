// Anything that a map server may send, to a client that waits for a package, a tile, a satellite square and a search.
#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>

#include "Platform/Api/PlatformCallbacks.h"
#include "Platform/Time/Clock.h"
#include "SearchSys/inc/Location/SearchInput.h"
#include "tests/support/Engine/TestServerOwner.h"
#include "tests/support/map/OpenedMap.h"

namespace {

// Every look at the clock finds it a second later, so that sockets are never waited for.
class HastyClock final : public z48PClock {
public:
    int64_t GetWall() override { return GetSteady(); }
    int64_t GetSteady() override { return m_now += 1'000'000; }

private:
    std::atomic<int64_t> m_now = 0;
};

class Host final : public z48Api::CPlatformCallbacks {
public:
    bool FreeMemory() override { return false; }
    void GetLanguage(TLanguageCode&) override {}
    int64_t GetTime(bool) override { return 0; }
    bool GetRendererFlag() override { return false; }
    void LockUpdate() override {}
    void UnlockUpdate() override {}
    bool StartTimer(uint32_t, z48Api::ITimerListener* listener) override { return m_listener = listener, true; }
    void StopTimer(z48Api::ITimerListener*) override { m_listener = nullptr; }
    bool CanStartTimer() override { return !m_listener; }
    void Tick() {
        if (m_listener) m_listener->OnTimer();
    }

private:
    z48Api::ITimerListener* m_listener = nullptr;
};

class Listener {
public:
    Listener() : m_descriptor(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        const auto generic = reinterpret_cast<sockaddr*>(&address);
        if (bind(m_descriptor, generic, size) || listen(m_descriptor, 8) || getsockname(m_descriptor, generic, &size)) {
            std::abort();
        }
        m_port = ntohs(address.sin_port);
    }
    // The latest connection: the client may have given up others, for which the hasty clock left no time.
    int Accept() const {
        int latest = -1;
        for (int next; (next = accept(m_descriptor, nullptr, nullptr)) >= 0; latest = next) {
            if (latest >= 0) close(latest);
        }
        return latest;
    }
    uint16_t GetPort() const { return m_port; }

private:
    int m_descriptor;
    uint16_t m_port = 0;
};

class Searcher final : public IOffboardRequester {
public:
    bool OnServerReply(const TServerRequest&, std::span<const uint8_t> reply) override {
        return reply.empty() || reply.back() != 'x';
    }
    void OnServerRequestEnded(const TServerRequest&, EServerOutcome) override {
        if (hasEnded) __builtin_trap();
        hasEnded = true;
    }
    bool hasEnded = false;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool isRunning = z48Platform::Init();
    static HastyClock clock;
    static Host host;
    static const Listener listener;
    static OpenedMap map;
    if (!isRunning || size > 30000) return 0;
    z48PClock::Replace(&clock);
    z48Platform::SetHostServices(&host);

    TestServerOwner owner;
    owner.map = &map.database;
    owner.endpoint.address.Format(u"127.0.0.1:%d", int32_t{listener.GetPort()});
    owner.endpoint.isExplicit = true;
    COffboardComm client(owner);
    owner.client = &client;
    while (!client.IsConnected()) {
        client.Update();
        host.Tick();
    }
    const int server = listener.Accept();

    const TTileId tile(1, 2, 6);
    const uint64_t square = 0x0800000060000005;
    Searcher searcher;
    COffboardCommObserver transfers;
    TSearchInput search;
    search.nServerMapIndex = 7;
    client.InitMap_Command(7, &transfers);
    client.DrawData_Command({.mapId = 7, .tiles = {&tile, 1}}, &transfers);
    client.SatDrawData_Command({&square, 1}, 3, 128);
    client.Search_Command(search, searcher, transfers);

    if (send(server, data, size, MSG_NOSIGNAL) < 0) std::abort();
    shutdown(server, SHUT_WR);
    for (int32_t i = 0; i < 100 && client.IsConnected(); ++i) client.Update();
    if (client.IsConnected() || !searcher.hasEnded) __builtin_trap();
    close(server);
    return 0;
}
