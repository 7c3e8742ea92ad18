// A map server on the loopback address, for one client at a time. It has one region, whose map, package, tiles and
// traffic it sends as asked; what else it knows a test teaches it:
//
//     MapServer server(GetSampleRegion());
//     server.Answer(4000, [](const MapServer::Request& request) { return std::vector{MakeRoute(request.body)}; });
//     endpoint->SetServerAddress(&server.GetAddress(), true);
//
// It can be made to misbehave, see Faults. The platform must run. Nothing of the engine's own reading and writing of
// frames is used here.
#pragma once

#include <atomic>
#include <chrono>
#include <map>

#include "sample/map/SampleMap.h"
#include "tests/support/TcpPeer.h"
#include "tests/support/map/TrafficReport.h"

class MapServer {
public:
    struct Request {
        uint32_t command = 0;
        uint8_t sequence = 0;
        uint8_t flags = 0;
        std::string body;  // behind what all requests of its kind begin with
    };
    // Each text is the body of one frame. An error of the server is an answer, too; see Refuse.
    using Answers = std::function<std::vector<std::string>(const Request& request)>;

    struct Faults {
        std::chrono::milliseconds delay{};  // of every answer
        size_t pieceSize = SIZE_MAX;        // it sends so many bytes at once, and then pauses for a moment
        size_t hangUpAfter = SIZE_MAX;      // bytes of a connection
        size_t stallAfter = SIZE_MAX;       // the same: nothing more comes, and the connection stays
        std::function<void(const Request& request, std::string& frames)> spoil{};  // what is about to be sent
    };

    explicit MapServer(const SampleRegion& region);

    uint16_t GetPort() const { return m_peer.GetPort(); }
    std::string GetAddress() const { return "127.0.0.1:" + std::to_string(GetPort()); }

    // These take effect with the next request.
    void Answer(uint32_t command, Answers answers);
    void SetFaults(Faults faults);
    void SetTraffic(std::span<const TrafficReport> reports);

    // What has been asked since the last call, and how often the client has waited for an answer before it asked on.
    std::vector<Request> TakeRequests();
    int32_t GetRoundTrips() const { return m_roundTrips; }
    int32_t GetConnections() const { return m_connections; }

    static std::string Refuse(int32_t error);
    // A frame as it travels. Behind the last one for a request for data comes an empty one.
    static std::string MakeFrame(uint32_t command, uint8_t sequence, const std::string& body);
    // Bytes behind their number, as many answers have them.
    static std::string WithSize(const std::string& bytes);
    // The answer with which a map is opened, made of what SampleMap::GetPackage has.
    static std::string MakePackage(const std::string& package, uint32_t mapId);
    // A satellite square as the server sends it, of a colour that its level has.
    std::string MakeSquare(uint64_t square) const;

private:
    void Serve(TcpPeer::Connection& connection);
    bool Send(TcpPeer::Connection& connection, const std::string& bytes, size_t& sent);
    std::string MakeReply(const Request& request);

    std::string GetMapsList() const;
    std::string GetTiles(const std::string& request) const;
    std::string GetSquares(const std::string& request) const;

    const SampleMap m_map;
    std::vector<std::string> m_squares;  // one for each level
    mutable std::mutex m_lock;
    std::map<uint32_t, Answers> m_answers;
    Faults m_faults;
    std::vector<Request> m_requests;
    std::atomic<int32_t> m_roundTrips = 0, m_connections = 0;
    TcpPeer m_peer;  // last: it serves from the beginning
};
