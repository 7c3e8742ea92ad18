// Anything that a map server may send, to a client that waits for a package, a tile, a satellite square and a search.
#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>

#include "SearchSys/inc/Location/SearchInput.h"
#include "tests/support/Engine/TestServerOwner.h"
#include "tests/support/map/OpenedMap.h"

namespace {

// Keeps nothing of what arrives.
class ForgetfulMap final : public OpenedMap {
    // Agrees to each write, so that a tile from the input gets as far as AddTileData.
    bool PrepareTileWrite(const TZoneLayout::TPlace&) override { return true; }
    // The last byte of the data decides the outcome: 'x' is a failed write, anything else a good
    // one, so the input can reach both paths of the client. Empty data counts as good and must be
    // tested first, as back() needs at least one byte.
    bool AddTileData(const TZoneLayout::TPlace&, std::span<const uint8_t> data, bool, bool) override {
        return data.empty() || data.back() != 'x';
    }
};

class Listener {
public:
    // The port in the zeroed address is 0, so bind picks a free one and getsockname then writes it
    // into the same struct. The three calls have to run in this order, and the first that fails
    // ends the process.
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
    // The socket does not block, so this gives -1 at once when no connection is waiting.
    int Accept() const { return accept(m_descriptor, nullptr, nullptr); }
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
        // Together with the check at the end of the run this demands that a search ends exactly
        // once, however the connection breaks off.
        if (hasEnded) __builtin_trap();
        hasEnded = true;
    }
    bool hasEnded = false;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool isRunning = z48Platform::Init();
    static const Listener listener;
    static ForgetfulMap map;
    // The input goes out in one send while the client is not reading, so it has to fit into the
    // buffers of the socket.
    if (!isRunning || size > 30000) return 0;

    TestServerOwner owner;
    owner.map = &map.database;
    owner.endpoint.address.Format(u"127.0.0.1:%d", int32_t{listener.GetPort()});
    owner.endpoint.isExplicit = true;
    COffboardComm client(owner, true);
    owner.client = &client;
    for (int32_t i = 0; i < 10 && !client.IsConnected(); ++i) client.Update();
    const int server = listener.Accept();

    const TTileId tile(1, 2, 6);
    // The map outlives a single input, so the tile is taken out before it is asked for again.
    map.RemoveTile(tile);
    const uint64_t square = 0x0800000060000005;
    Searcher searcher;
    COffboardCommObserver transfers;
    TSearchInput search;
    search.serverMapId = 7;
    client.InitMap_Command(7, &transfers);
    client.DrawData_Command({.mapId = 7, .tiles = {&tile, 1}}, &transfers);
    client.SatDrawData_Command({&square, 1}, 3, 128);
    client.Search_Command(search, searcher, transfers);

    if (send(server, data, size, MSG_NOSIGNAL) < 0) std::abort();
    // Tells the client that nothing follows the last byte. Without it an input that stops in the
    // middle of a reply would leave the client connected, and the check below would trap.
    shutdown(server, SHUT_WR);
    for (int32_t i = 0; i < 100 && client.IsConnected(); ++i) client.Update();
    if (client.IsConnected() || !searcher.hasEnded) __builtin_trap();
    close(server);
    return 0;
}
