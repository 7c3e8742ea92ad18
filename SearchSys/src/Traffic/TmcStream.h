// Traffic messages as the map server sends them: first the messages, then their links, then the road blocks.
#pragma once

#include "SearchSys/src/Common/ServerPieces.h"
#include "SearchSys/src/Routing/RoadBlocks.h"
#include "SearchSys/src/Traffic/TrafficMessage.h"

struct TTmcContent {
    z48std::vector<TTrafficMessageEx> messages{};
    z48std::vector<TTmcLink> links{};
    z48std::vector<TRoadBlock> blocks{};
    z48std::vector<TTrafficMessageEx> userMessages{};  // only in files
};

// False for damaged data, and when memory is short.
bool ReadTmcContent(z48PStream& from, TTmcContent& content);
bool WriteTmcContent(z48PStream& to, const TTmcContent& content, const TServerForm& form);
