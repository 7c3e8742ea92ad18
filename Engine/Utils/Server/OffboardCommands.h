// What the map server is asked for by others than the map view, and how its answers reach them.
//
// Whoever asks is an IOffboardRequester. A request that was sent ends exactly once: with OnServerRequestEnded, or with
// its cancellation, after which nothing more is heard of it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "Platform/Geometry/Vector2.h"
#include "Platform/Text/LanguageCode.h"

class IWaypointsEng;
class TRoutePreferences;

// A request, as its answer is told of.
struct TServerRequest {
    enum class EKind : uint8_t { Search, Route, Traffic };
    EKind kind = EKind::Search;
    uint32_t id = 0;                // the asker's own number for it
    std::optional<uint32_t> mapId;  // the map that was asked for
};

enum class EServerOutcome : uint8_t {
    Answered,    // all has been delivered
    Refused,     // the server has told an error
    Unreadable,  // the answer is damaged, or its reader has refused it
    Lost,        // the connection has ended before the answer did
};

class IOffboardRequester {
public:
    // A piece of the answer: routes come in several, the others in one. It begins with the byte of flags that stands
    // behind the length, and lives for the call. False when it can't be read, which ends the request. New requests may
    // be sent from here.
    virtual bool OnServerReply(const TServerRequest& request, std::span<const uint8_t> reply) = 0;
    virtual void OnServerRequestEnded(const TServerRequest& request, EServerOutcome outcome) = 0;

protected:
    ~IOffboardRequester() = default;
};

struct TRouteParam {
    uint32_t routeId = 0;
    std::optional<uint32_t> mapId;  // the server's choice without one
    enum class EMode : uint8_t { Route = 0, Navigation = 1, Simulation = 2 };
    EMode mode = EMode::Route;
    const TRoutePreferences& preferences;
    const IWaypointsEng& waypoints;            // outside EMode::Route its GPS waypoint goes along
    std::array<TLanguageCode, 2> languages{};  // of the texts in the answer
    uint32_t addressFields = 0;                // that the answer is to name, one bit for each
    // The route so far, as the routing engine writes it for the server. Outside EMode::Route only, and needed there.
    std::span<const uint8_t> settings{};
};

struct TTmcParam {
    uint32_t mapId = 0;
    vec2i place;          // in map units
    int32_t radius = -1;  // metres
    TLanguageCode language;
    int32_t requestId = 0;
    uint32_t secondId = 0;
};
