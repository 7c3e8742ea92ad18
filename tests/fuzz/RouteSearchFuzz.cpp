// Routes over a small road network whose records have been damaged. The first byte chooses the preferences and the next
// ones the links of the waypoints; each three of the rest name a byte of the roads or of the composed links, and change
// it.
#include "Platform/Core/Platform.h"
#include "tests/support/map/RouteNet.h"

namespace {

RouteNet MakeNet() {
    RouteNet net = MakeBlockNet();
    net.Add({{500, 500}, {1700, 500}}).roadClass = SampleLink::MainRoad;
    net.Add({{500, 400}, {1700, 400}, {1700, 500}}).roadClass = SampleLink::Ferry;
    net.Add({{1700, 500}, {1700, 900}}).signs = {{u"7", {u"Wallern"}, u"A24"}};
    net.links[3].way = SampleLink::Forward;
    net.links[5].conditions = {{SampleCondition::Closed, {.weekdays = 1}}};
    net.forbiddenTurns = {{0, 1}, {4, 2, SampleTimes{}}};
    FinishRoads(net);
    return net;
}

void Damage(SampleMap& files, z48PByteCursor& from) {
    std::vector<char*> bytes;
    for (auto& [id, tile] : files.tiles) {
        for (char& byte : tile.roads) bytes.push_back(&byte);
    }
    for (char& byte : files.composedLinks) bytes.push_back(&byte);
    while (from.Fits(1, 3)) {
        char& byte = *bytes[from.Read<uint16_t>() % bytes.size()];
        byte = from.Read<char>();
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    [[maybe_unused]] static const bool runs = z48Platform::Init();
    static const RouteNet net = MakeNet();
    static const SampleMap whole(net);

    z48PByteCursor from(data, size);
    const uint8_t choice = from.Read<uint8_t>();
    size_t links[3];
    for (size_t& link : links) link = from.Read<uint8_t>() % net.links.size();
    SampleMap files = whole;
    Damage(files, from);

    TestRoute route(files);
    route.choices.SetTransportMode(choice & 3);
    route.choices.SetRouteType(choice >> 2 & 1);
    route.choices.SetAvoidFerries(choice & 8);
    route.engine->SetReportMissingTiles(choice & 16);
    std::vector<vec2i> places;
    for (const size_t link : links) places.push_back(route.GetPlaceOnLink(static_cast<int32_t>(link)));
    if (route.Calculate(places) != TAlgErrors::None) return 0;
    if (route.engine->GetPathLinks().empty() || route.engine->GetPathSegments().empty()) std::abort();

    // And back to it from elsewhere.
    route.engine->PassWaypoint();
    route.engine->PrepareRecalculation(route.GetPlaceOnLink(choice >> 5), {.radius = 100});
    route.Run(nullptr, true);
    return 0;
}
