// Lets a map server calculate routes and find places itself, with the engine's code. Whoever asks must run in another
// process, since one engine can't have a map twice:
//
//     MapServer server(GetSampleRegion());
//     ServingEngine engine(server);
#pragma once

#include "SearchSys/src/Routing/RoadBlocks.h"
#include "tests/support/map/MapServer.h"

class ServingEngine {
public:
    explicit ServingEngine(MapServer& server);

private:
    std::vector<std::string> FindRoute(const MapServer::Request& request);
    static std::vector<std::string> Search(const MapServer::Request& request);

    std::vector<TRoadBlock> m_blocks;  // of the client's user
};
