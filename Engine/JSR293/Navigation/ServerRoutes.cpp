// Routes that the map server calculates. Its answer is loaded into the engine of the route, where everybody finds it as
// if it had been calculated there.
#include <array>

#include "Engine/Api/AddressInfo.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Exception.h"
#include "Platform/Core/Log.h"
#include "Platform/IO/MemStream.h"
#include "SearchSys/src/Routing/PRRouting.h"

using namespace z48Api;

namespace {

using ERouteState = TRouteInstance::EState;

constexpr auto kNoConnection = TAlgErrors::NoConnection;

// The fields of an address that the server is to name, as it numbers them.
constexpr uint32_t GetAddressFieldMask() {
    struct TField {
        IAddressInfo::EField field;
        uint32_t bit;
    };
    constexpr TField kFields[] = {{IAddressInfo::HouseNumber, 16}, {IAddressInfo::Street, 1},
                                  {IAddressInfo::City, 2},         {IAddressInfo::Settlement, 13},
                                  {IAddressInfo::District, 8},     {IAddressInfo::County, 14},
                                  {IAddressInfo::Country, 17}};
    // Sets one bit per field: 1 and 2 give 0x6, 8 gives 0x100, 13 and 14 give 0x6000, 16 and 17
    // give 0x30000, together 0x36106. The assertion below pins this sum, so a changed table has to
    // be matched there.
    uint32_t mask = 0;
    for (const TField& field : kFields) mask |= 1u << field.bit;
    return mask;
}
static_assert(GetAddressFieldMask() == 0x00036106);

// Of the first piece: whether it begins a new route. A recalculation only brings the way back to the old one.
bool BeginsRoute(std::span<const uint8_t> reply) {
    constexpr size_t kLength = 1, kFlags = 5;
    constexpr uint8_t kReroute = 0x02;
    // Bytes 1 to 4 hold the length and byte 5 the flags, so the size is tested before either is
    // read. A piece of five bytes or fewer, or one with length 0, counts as a new route; length 40
    // with flags 0x02 is a recalculation.
    return reply.size() <= kFlags || z48LoadUnaligned<uint32_t>(&reply[kLength]) == 0 || !(reply[kFlags] & kReroute);
}

}  // namespace

// The state becomes Calculating in the last step, so a refusal or a lack of memory before it
// leaves the state as it was.
bool CNavigationService::StartRouteCalculation_Online(TRouteInstance& route) try {
    COffboardComm* const server = m_scene.GetEngine().GetOffboardComm();
    CRoutingEngine& engine = *route.engine;
    if (!server ||
        !engine.SetJSRReader(GetOpenMaps().GetMap(route.mapId), route.mapId, &m_scene.GetStringResources(), false)) {
        return false;
    }
    z48PBinMem settings;
    // Modes other than Route carry a settings block; for Route nothing is written into it.
    if (route.mode != TRouteCalcMode::Route && !(settings.Create(0, true) && engine.WriteSettingsBlock(settings))) {
        return false;
    }
    const TRouteParam request = {.routeId = route.id,
                                 .mapId = route.mapId,
                                 .mode = static_cast<TRouteParam::EMode>(route.mode),
                                 .preferences = engine.GetPreferences(),
                                 .waypoints = engine.GetWaypoints(),
                                 .languages = {m_scene.GetUILanguage(), m_scene.GetLanguage()},
                                 .addressFields = GetAddressFieldMask(),
                                 .settings = settings.GetBytes()};
    // Sent before the bookkeeping: if the command is refused, the settings do not count as sent
    // and the engine is not set to wait.
    if (!server->Route_Command(request, *this, m_transfers)) return false;
    if (route.mode != TRouteCalcMode::Route) engine.OnSettingsSent();
    engine.AwaitServerRoute();
    // OnServerRequestEnded clears the path unless this is true, so a value left from an earlier
    // answer must not survive.
    route.isAnswerComplete = false;
    CRoutingEngine::ResetRouteCache();
    route.state = ERouteState::Calculating;
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

// Repeats the command until it returns false, so that several requests under one route id can go
// in one call. Without a server the loop ends at once.
void CNavigationService::CancelServerRequests(const TRouteInstance& route) {
    COffboardComm* const server = m_scene.GetEngine().GetOffboardComm();
    while (server && server->RouteCancel_Command(route.id, *this, m_transfers)) continue;
}

// Takes the answer piece by piece. The first byte marks the piece: 0x80 the first, 0x40 the last,
// 0xC0 an answer in a single piece. An empty piece, or one that the engine can't load, gives
// false.
bool CNavigationService::OnServerReply(const TServerRequest& request, std::span<const uint8_t> reply) {
    constexpr uint8_t kFirst = 0x80, kLast = 0x40;
    TRouteInstance* const route = m_routes.Find(request.id);
    if (!route || route->state != ERouteState::Calculating) return true;  // nobody wants it any more
    if (reply.empty()) return false;
    CRoutingEngine& engine = *route->engine;
    if (reply[0] & kFirst) engine.BeginServerRoute(!BeginsRoute(reply));
    // Skips the mark byte. LoadWaypoints reads on from where Load has stopped, so both need the
    // same stream.
    z48PBinMem stream(reply.subspan(1));
    if (!engine.Load(stream)) return false;
    route->isAnswerComplete = reply[0] & kLast;
    // An earlier piece ends here, and so does a last one that left the engine without a route.
    if (!route->isAnswerComplete || !engine.HasRoute(false)) return true;
    if (!engine.LoadWaypoints(stream) || !engine.MergeServerReroute()) return false;
    engine.ClearPreferenceFlags();
    engine.UpdateRouteCache();
    return true;
}

void CNavigationService::OnServerRequestEnded(const TServerRequest& request, EServerOutcome outcome) {
    TRouteInstance* const route = m_routes.Find(request.id);
    if (!route || route->state != ERouteState::Calculating) return;
    switch (outcome) {
        case EServerOutcome::Answered:
            if (!route->isAnswerComplete) route->engine->ClearPath(true, true);
            route->engine->AllowAnotherTry();
            // What guidance has asked for meanwhile would lead back to the route as it was before this answer.
            CancelServerRequests(*route);
            // Comes last, because whoever is told may delete the route: it must not be touched
            // after this call.
            return EndRouteComputing(route->id);
        case EServerOutcome::Lost:
            if (route->mode != TRouteCalcMode::Route) route->engine->OnSettingsLost();
            return HandleRouteError(route->id, kNoConnection);
        case EServerOutcome::Refused:
        case EServerOutcome::Unreadable: {
            Z48_RAISE(excExternal, 0);
            Z48_LOG(Error, "EndRouteCommand error - the route was wrongly loaded or the route was wrong!");
            const bool hadNoMemory = route->engine->GetComputeResult() == TAlgErrors::NoMemoryForRoute;
            return GiveUpRoute(route->id, hadNoMemory ? KOutOfMemory : KNoRoute);
        }
    }
}
