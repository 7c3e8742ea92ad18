/*
 * Answers the map server's route and search requests by running the engine in this process. A
 * request's body is read front to back with a cursor, so each read and skip has to match the
 * message's layout in order and size. The values then set up a TestRoute or TestSearch, whose
 * outcome is saved and packed with its size in front. Road blocks are the one thing kept from
 * request to request.
 */
#include "tests/support/map/ServingEngine.h"

#include <gtest/gtest.h>

#include "Platform/IO/ByteCursor.h"
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Location/ServerResults.h"
#include "tests/support/TestText.h"
#include "tests/support/map/TestSearch.h"
#include "tests/support/map/TestTraffic.h"

namespace {

constexpr uint32_t kSearch = 3000, kRoute = 4000;
constexpr size_t kLanguage = 16;

z48PByteCursor Open(const std::string& bytes) {
    return z48PByteCursor(std::span(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()));
}

std::u16string ReadText(z48PByteCursor& from) {
    std::u16string text(from.Read<uint32_t>(), u' ');
    for (char16_t& unit : text) unit = from.Read<char16_t>();
    return text;
}

vec2i ReadPlace(z48PByteCursor& from) {
    const auto x = from.Read<int32_t>();
    return {x, from.Read<int32_t>()};
}

// Of a request that isn't guided, the fields from startDirection on keep these defaults, since its
// body is read no further than the waypoints and what is skipped after them.
struct RouteRequest {
    explicit RouteRequest(const std::string& body);

    uint8_t choices = 0;
    bool isGuided = false;
    vec2i vehicle;
    std::vector<vec2i> places;
    int32_t startDirection = 0;
    bool clearsBlocks = false;
    std::vector<TRoadBlock> blocks;
};

RouteRequest::RouteRequest(const std::string& body) {
    constexpr size_t kPreferences = 28, kTexts = CBaseWaypoint::kTextCount;
    z48PByteCursor from = Open(body);
    choices = from.Read<uint8_t>();
    // Only the first byte of the 28 is used, but all must be passed to reach the guidance flag.
    from.Skip(kPreferences - 1);
    isGuided = from.Read<uint8_t>() != 0;
    places.resize(from.Read<uint8_t>());
    if (isGuided) vehicle = ReadPlace(from);
    for (vec2i& place : places) {
        place = ReadPlace(from);
        // The texts have no fixed size, so they can be passed over only by reading them.
        for (size_t i = 0; i < kTexts; ++i) ReadText(from);
    }
    from.Skip(2 * sizeof(uint32_t) + 2 * kLanguage);
    if (!isGuided) return;

    constexpr uint16_t kHasBlocks = 0x400;
    from.Skip(sizeof(int32_t));
    const auto flags = from.Read<uint16_t>();
    startDirection = from.Read<int32_t>();
    from.Skip(8 * sizeof(int32_t));
    if (!(flags & kHasBlocks)) return;
    clearsBlocks = from.Read<uint8_t>() & 1;
    blocks.resize(from.Read<uint16_t>());
    for (TRoadBlock& block : blocks) {
        const auto record = from.Read<uint32_t>();
        block = TestTraffic::Close({record, TTileId::FromWord(from.Read<uint32_t>())});
        from.Skip(1);
    }
}

// Its pieces, the last one with the waypoints.
std::vector<std::string> MakeAnswer(CRoutingEngine& engine, bool isCompressed) {
    constexpr char kFirst = '\x80', kLast = '\x40';
    z48PBinMem route, waypoints;
    route.Create(0, true);
    waypoints.Create(0, true);
    if (!engine.Save(route, {.compress = isCompressed}) || !engine.GetWaypoints().Save(waypoints)) return {};
    std::vector<std::string> pieces;
    for (std::string bytes = Bytes(route); !bytes.empty();) {
        // Each record in the saved route begins with the size of what follows. A size of 10 takes
        // 14 bytes off the front, 10 of which become the piece.
        const size_t size = sizeof(uint32_t) + z48LoadUnaligned<uint32_t>(bytes.data());
        pieces.push_back(bytes.substr(sizeof(uint32_t), size - sizeof(uint32_t)));
        bytes.erase(0, size);
    }
    // The marks go into the first byte of a piece, and a single piece gets both. This has to come
    // before WithSize puts the size in front, and the waypoints have to be added before it too, so
    // that they are counted.
    pieces.front()[0] |= kFirst;
    pieces.back()[0] |= kLast;
    pieces.back() += Bytes(waypoints);
    for (std::string& piece : pieces) piece = MapServer::WithSize(piece);
    return pieces;
}

}  // namespace

ServingEngine::ServingEngine(MapServer& server) {
    // The handler holds this, so the ServingEngine must live as long as the server may call it.
    server.Answer(kRoute, [this](const MapServer::Request& request) { return FindRoute(request); });
    server.Answer(kSearch, &ServingEngine::Search);
}

std::vector<std::string> ServingEngine::FindRoute(const MapServer::Request& request) {
    const RouteRequest wanted(request.body);
    // Clearing comes first, so that one request can replace all earlier blocks with its own.
    // Without the flag, its blocks are added to them.
    if (wanted.clearsBlocks) m_blocks.clear();
    m_blocks.insert(m_blocks.end(), wanted.blocks.begin(), wanted.blocks.end());

    CardTexts strings;
    TestRoute route(OpenedMap::GetSampleMap(), &strings);
    // Bit 5 is the route type and bits 3 and 4 are the transport mode, so 0x28 gives 1 for both.
    route.choices.SetRouteType(wanted.choices >> 5 & 1);
    route.choices.SetTransportMode(wanted.choices >> 3 & 3);
    TestTraffic traffic(route);
    traffic.Load({.blocks = {m_blocks.begin(), m_blocks.end()}});
    route.SetWaypoints(wanted.places);
    CRoutingEngine& engine = *route.engine;
    engine.ClearRoutingInfo();
    if (wanted.isGuided) {
        const auto direction = static_cast<TRouteRequest::EDirection>(wanted.startDirection);
        engine.PrepareRecalculation(wanted.vehicle, {.startDirection = direction});
    }
    // The cache belongs to the class and not to this engine, so it would outlast the request.
    CRoutingEngine::ResetRouteCache();
    route.Run(nullptr, true);
    return MakeAnswer(engine, request.flags & 1);
}

std::vector<std::string> ServingEngine::Search(const MapServer::Request& request) {
    constexpr size_t kCategories = 11;
    z48PByteCursor from = Open(request.body);
    TSearchInput input{.type = from.Read<uint8_t>()};
    input.place = ReadPlace(from);
    if (input.type > TSearchInput::AroundPoint) return {MapServer::Refuse(static_cast<int32_t>(input.type))};
    input.text = ReadText(from).c_str();
    input.resultMask = from.Read<uint8_t>();
    input.maxDistance = from.Read<int32_t>();
    from.Skip(sizeof(uint32_t) + 1);
    TPoiFilter::TCategories categories;
    // The message has 11 bytes here. Were the engine's array of another size, all fields after it
    // would be read from the wrong place, so the build stops instead.
    static_assert(std::tuple_size_v<TPoiFilter::TCategories> == kCategories);
    for (auto& category : categories) category = from.Read<uint8_t>();
    input.poiCategories = categories;
    input.options = from.Read<uint8_t>();
    from.Skip(2 * kLanguage);
    input.maxResults = from.Read<uint16_t>();

    TestSearch search;
    search.Run(input);
    TSearchStatus status;
    status.nError = search.engine->GetError();
    status.nHint = search.engine->GetHint();
    z48PBinMem results;
    results.Create(0, true);
    if (!WriteServerResults(results, search.engine->GetResults(), status, input, {.compress = true})) return {};
    return {MapServer::WithSize('\0' + Bytes(results))};
}
