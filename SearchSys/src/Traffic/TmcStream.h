// Traffic messages as the map server sends them: first the messages, then their links, then the road blocks.
#pragma once

#include "SearchSys/src/Common/ServerPieces.h"
#include "SearchSys/src/Routing/RoadBlocks.h"
#include "SearchSys/src/Traffic/TrafficMessage.h"

struct TTmcContent {
    static constexpr size_t kMostMemory = 32 << 20;

    z48std::vector<TTrafficMessageEx> messages{};
    z48std::vector<TTmcLink> links{};
    z48std::vector<TRoadBlock> blocks{};
    z48std::vector<TTrafficMessageEx> userMessages{};  // only in files
    size_t room = kMostMemory;                         // bytes that more records may take
};

// Adds to the content. False for damaged data, when memory is short, and when there is no room for all: a few packed
// bytes may say a lot.
bool ReadTmcContent(z48PStream& from, TTmcContent& content);
bool WriteTmcContent(z48PStream& to, const TTmcContent& content, const TServerForm& form);
