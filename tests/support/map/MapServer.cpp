/*
 * Plays a map server by reading size-prefixed request frames, answering them and sending the
 * frames back with the faults a test has set. Serve gathers the requests that are waiting,
 * ReadRequest takes each one apart, and MakeReply asks the taught answers first and the sample map
 * second. Send then writes the joined replies and decides whether the connection goes on. The
 * answers, faults and noted requests are shared with the test, so m_lock guards them, but it is
 * released before a test's function is called.
 */
#include "tests/support/map/MapServer.h"

#include <zlib.h>

#include <algorithm>
#include <thread>

#include "sample/map/SampleSatellite.h"

namespace {

constexpr size_t kPiece = 16384;  // of a tile, before it is packed

// This decides three things: whether a request carries an edition and flags, how many times a
// reply's head has, and whether an empty frame closes the answer.
bool IsForData(uint32_t command) {
    return command >= 1000;
}
bool IsCancellation(uint32_t command) {
    return command == 3001 || command == 4001 || command == 5001;
}

// Reading beyond the end gives zero instead of failing: four bytes at 2 of a five-byte text would
// end at 6, so the value stays 0. The copy also makes unaligned positions usable.
template <class T>
T Read(const std::string& from, size_t at) {
    T value{};
    if (at + sizeof value <= from.size()) std::memcpy(&value, from.data() + at, sizeof value);
    return value;
}

std::string Pack(const std::string& bytes) {
    // compressBound gives the largest size the result can have. compress then overwrites it with
    // the real one, to which the text is cut.
    uLongf size = compressBound(bytes.size());
    std::string packed(size, '\0');
    compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
             bytes.size());
    return packed.substr(0, size);
}

std::vector<std::string> MakeSquares() {
    std::vector<std::string> squares;
    for (int32_t level = 0; level <= TSatSquareId::kFinestLevel; ++level) {
        // Level 3 has shade 90, which makes the colour 0x30B45A, so a test can tell levels apart
        // by colour.
        const auto shade = static_cast<uint32_t>(60 + 10 * level);
        squares.push_back(PackSatelliteSquare(TSatSquareId(0, 0, level), [&](const vec2d& place) {
            // The remainder is the signed distance to the nearest multiple of 1000000. A place at
            // x 1995000 gives -5000 and lies on a line; one at 1500000 does not.
            const bool isLine = std::abs(std::remainder(place.x, 1000000.0)) < 10000;
            return isLine ? 0xFFFFFFu : shade | shade << 9 | 0x300000u;
        }));
    }
    return squares;
}

// The frame comes without its size and needs at least four bytes. The first word holds the command
// in its low 24 bits and the sequence above them: 0x050007D0 is command 2000 with sequence 5.
// Command 0 and cancellations have nothing more to strip, others lose their time, and requests for
// data also lose the edition and the flags byte.
MapServer::Request ReadRequest(const std::string& frame) {
    constexpr size_t kTime = 8, kEdition = 8;
    const auto word = Read<uint32_t>(frame, 0);
    MapServer::Request request{word & 0xFFFFFF, static_cast<uint8_t>(word >> 24), 0, frame.substr(4)};
    if (request.command == 0 || IsCancellation(request.command)) return request;
    request.body.erase(0, kTime);
    if (!IsForData(request.command)) return request;
    request.flags = static_cast<uint8_t>(request.body[kEdition]);
    request.body.erase(0, kEdition + 1);
    return request;
}

}  // namespace

MapServer::MapServer(const SampleRegion& region)
    : m_map(region), m_squares(MakeSquares()), m_peer([this](TcpPeer::Connection& connection) { Serve(connection); }) {}

void MapServer::Answer(uint32_t command, Answers answers) {
    const std::lock_guard lock(m_lock);
    // This replaces an earlier answer. An empty function brings back the built-in one, because
    // MakeReply tests it before the call.
    m_answers[command] = std::move(answers);
}

void MapServer::SetFaults(Faults faults) {
    const std::lock_guard lock(m_lock);
    m_faults = std::move(faults);
}

void MapServer::SetTraffic(std::span<const TrafficReport> reports) {
    // The traffic is made once, here, and the same bytes answer each request until the next call.
    Answer(5000, [answer = WithSize(MakeTraffic(m_map, reports))](const Request&) { return std::vector{answer}; });
}

std::vector<MapServer::Request> MapServer::TakeRequests() {
    const std::lock_guard lock(m_lock);
    return std::exchange(m_requests, {});
}

// Requests that lie there together are answered together, as if they had travelled together.
void MapServer::Serve(TcpPeer::Connection& connection) {
    ++m_connections;
    // This counts over the whole connection, not one reply, because the limits in Faults do so
    // too.
    size_t sent = 0;
    while (connection.WaitForData()) {
        // Counted for each batch, so three requests that lie there together make one round trip.
        ++m_roundTrips;
        std::string replies;
        do {
            const auto length = Read<uint32_t>(connection.Receive(4), 0);
            const Request request = ReadRequest(connection.Receive(length));
            {
                const std::lock_guard lock(m_lock);
                // Noted before the answer goes out, so a test that has received the answer finds
                // its request in TakeRequests.
                m_requests.push_back(request);
            }
            std::string reply = MakeReply(request);
            Faults faults;
            {
                const std::lock_guard lock(m_lock);
                // A copy is taken so that spoil runs without the lock. It may then call Answer or
                // SetFaults, which would otherwise wait for a mutex this thread holds.
                faults = m_faults;
            }
            if (faults.spoil) faults.spoil(request, reply);
            replies += reply;
        } while (connection.HasData());
        if (!Send(connection, replies, sent)) return;
    }
}

bool MapServer::Send(TcpPeer::Connection& connection, const std::string& bytes, size_t& sent) {
    Faults faults;
    {
        const std::lock_guard lock(m_lock);
        faults = m_faults;
    }
    std::this_thread::sleep_for(faults.delay);
    for (size_t at = 0; at < bytes.size();) {
        // The room is what may still go out before the nearer limit. With hangUpAfter 100, 70
        // bytes sent and a reply of 50, it is 30: those go out, sent reaches 100 and the
        // connection ends in mid-reply.
        const size_t room = std::min(faults.hangUpAfter, faults.stallAfter) - std::min(sent, faults.hangUpAfter);
        const size_t size = std::min({faults.pieceSize, bytes.size() - at, room});
        connection.Send(bytes.substr(at, size));
        at += size;
        sent += size;
        if (sent >= faults.hangUpAfter) return false;
        // Nothing more is sent while ReceiveAll takes what the client still writes; false then
        // ends Serve. The hang-up is tested first, so it wins when both limits are equal.
        if (sent >= faults.stallAfter) return connection.ReceiveAll(), false;
        if (faults.pieceSize != SIZE_MAX) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

std::string MapServer::MakeFrame(uint32_t command, uint8_t sequence, const std::string& body) {
    constexpr uint32_t kReply = 500000;
    ByteWriter frame;
    // The sequence of the request is repeated above the command. For command 2000 the low part is
    // 502000; the sum must stay below 2^24 or it would run into the sequence. With its times the
    // head has 44 bytes for data and 28 otherwise.
    frame.Write<uint32_t>(uint32_t{sequence} << 24 | (kReply + command));
    for (int32_t time = 0; time < (IsForData(command) ? 5 : 3); ++time) frame.Write<uint64_t>(1000u + time);
    return WithSize(frame.bytes + body);
}

std::string MapServer::Refuse(int32_t error) {
    // The zero stands where GetTiles and GetSquares put the size of what follows.
    return ByteWriter().Write<uint32_t>(0).Write<int32_t>(error).bytes;
}

std::string MapServer::MakeReply(const Request& request) {
    if (IsCancellation(request.command)) return {};
    Answers answers;
    {
        const std::lock_guard lock(m_lock);
        // The function is copied out, so it runs unlocked and may itself call the server.
        if (const auto known = m_answers.find(request.command); known != m_answers.end()) answers = known->second;
    }
    std::vector<std::string> bodies;
    if (answers) {
        bodies = answers(request);
    } else {
        switch (request.command) {
            case 0:
                bodies = {ByteWriter()
                              .Write<uint8_t>(10)
                              .Write<uint32_t>(0)
                              .Write<uint32_t>(0)
                              .Write<uint64_t>(7)
                              .Write<int32_t>(0)
                              .bytes};
                break;
            case 100:
                bodies = {std::string(1, '\0') + GetMapsList()};
                break;
            case 1000:
                bodies = {MakePackage(m_map.GetPackage(), m_map.region.mapId)};
                break;
            case 2000:
                bodies = {GetTiles(request.body)};
                break;
            case 2010:
                bodies = {GetSquares(request.body)};
                break;
            default:
                bodies = {IsForData(request.command) ? Refuse(-1) : std::string(1, '\0')};
        }
    }
    std::string frames;
    for (const std::string& body : bodies) frames += MakeFrame(request.command, request.sequence, body);
    // Taught answers get this closing frame too, even when they return no bodies.
    if (IsForData(request.command)) frames += MakeFrame(request.command, request.sequence, {});
    return frames;
}

std::string MapServer::WithSize(const std::string& bytes) {
    return ByteWriter().Write<uint32_t>(static_cast<uint32_t>(bytes.size())).bytes + bytes;
}

// One map, for the countries of the region.
std::string MapServer::GetMapsList() const {
    constexpr uint32_t kMapVersion = 1;
    const std::u16string name = u"Sample";
    const std::vector<SampleMap::Country>& countries = m_map.countries;
    ByteWriter list;
    list.Write<uint32_t>(0).Write<int32_t>(1);
    list.Write<uint32_t>(m_map.region.mapId).Write<uint32_t>(kMapVersion).Write<uint8_t>(3);
    // The length counts characters, not bytes: 6 is written, and 12 bytes follow.
    list.Write<int32_t>(static_cast<int32_t>(name.size()));
    for (const char16_t letter : name) list.Write<char16_t>(letter);
    list.Write<int32_t>(static_cast<int32_t>(countries.size()));
    for (const SampleMap::Country& country : countries) list.Write<uint8_t>(country.id).Write<uint8_t>(2);
    return list.Write<int32_t>(0).bytes;
}

std::string MapServer::MakePackage(const std::string& package, uint32_t mapId) {
    // The first byte of the package stays outside, unpacked, and the map id takes its place in
    // front of the rest. A package of 101 bytes gives a content of 104. An empty package makes
    // substr throw.
    const std::string content = ByteWriter().Write<uint32_t>(mapId).bytes + package.substr(1);
    const std::string packed = Pack(content);
    ByteWriter reply;
    reply.WriteBytes(package.substr(0, 1)).Write<uint32_t>(0);
    reply.Write<uint32_t>(static_cast<uint32_t>(packed.size())).Write<uint32_t>(static_cast<uint32_t>(content.size()));
    return reply.bytes + packed;
}

std::string MapServer::GetTiles(const std::string& request) const {
    constexpr size_t kCount = 6, kTile = 5;
    std::string tiles;
    const auto count = Read<uint16_t>(request, kCount);
    for (size_t i = 0, at = kCount + sizeof count; i < count; ++i, at += kTile) {
        const auto place = Read<uint32_t>(request, at);
        const TTileId tile(place, place >> 16, Read<uint8_t>(request, at + 4));
        const std::string bytes = m_map.GetTileBytes(tile);
        std::string block = request.substr(at, kTile);
        // Each piece is packed by itself behind its packed size. A tile of 40000 bytes becomes
        // pieces of 16384, 16384 and 7232; one without bytes leaves just its five-byte id in the
        // block.
        for (size_t done = 0; done < bytes.size(); done += kPiece) block += WithSize(Pack(bytes.substr(done, kPiece)));
        tiles += WithSize(block);
    }
    ByteWriter reply;
    // The size leaves itself out but counts the nine bytes of head behind it, so 100 bytes of
    // tiles give 109.
    reply.Write<uint32_t>(static_cast<uint32_t>(tiles.size() + 9)).Write<uint8_t>(1).Write<uint32_t>(kPiece);
    return reply.Write<uint32_t>(Read<uint32_t>(request, 2)).bytes + tiles;
}

std::string MapServer::MakeSquare(uint64_t square) const {
    // The top six bits of the number choose the template, and values beyond the last level use the
    // last one. The template was made for square 0, 0, so its first eight bytes are replaced by
    // the number asked for.
    std::string record = m_squares[std::min<size_t>(square >> 58, m_squares.size() - 1)];
    return record.replace(0, sizeof square, reinterpret_cast<const char*>(&square), sizeof square);
}

std::string MapServer::GetSquares(const std::string& request) const {
    constexpr size_t kCount = 3, kSquares = 5;
    std::string squares;
    for (size_t i = 0; i < Read<uint16_t>(request, kCount); ++i) {
        const std::string square = MakeSquare(Read<uint64_t>(request, kSquares + i * sizeof(uint64_t)));
        // Unlike WithSize, this size counts its own four bytes: a square of 100 bytes is announced
        // as 104.
        squares += ByteWriter().Write<uint32_t>(static_cast<uint32_t>(square.size() + 4)).bytes + square;
    }
    ByteWriter reply;
    reply.Write<uint32_t>(static_cast<uint32_t>(squares.size() + 5)).Write<uint8_t>(0).Write<uint32_t>(0);
    return reply.bytes + squares;
}
