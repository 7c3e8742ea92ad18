// What does the engine ask the map server for?
#include "Engine/Utils/Server/OffboardCommands.h"

#include <algorithm>

#include "Engine/MapRes/Data/ListInstalledMaps.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Engine/Utils/Server/OffboardFrame.h"
#include "Platform/Core/Log.h"
#include "Platform/Core/Platform.h"
#include "Platform/Core/ScopeExit.h"
#include "Platform/Core/System.h"
#include "Platform/IO/MemStream.h"
#include "Platform/Time/Clock.h"
#include "SearchSys/inc/Common/Preferences.h"
#include "SearchSys/inc/Location/SearchInput.h"
#include "SearchSys/src/Routing/WayPoint.h"
#include "SearchSys/src/Routing/WaypointsEng.h"

namespace {

enum ECommand : uint16_t {
    KCDConnect = 0,
    KCDMapSelect = 102,
    KCDMapServerSelect = 112,
    KCDSearchCancel = 3001,
    KCDRouteCancel = 4001,
    KCDTmcCancel = 5001,
};

enum ERequestFlag : uint8_t { kCompressResponseFlag = 0x01, kResetTraffic = 0x80 };
// All that a map is opened with, see CInitMapData.
constexpr uint8_t kWholePackage = 0x7C | kCompressResponseFlag;

// In which pieces the server is to send tiles and squares.
constexpr uint32_t kPieceSize = 16384;

uint64_t Now() {
    return static_cast<uint64_t>(z48PTime::GetCurrentTime().GetMicroseconds());
}

// The id as a decimal number, in which what is no digit counts as 0.
uint64_t GetDeviceNumber() {
    uint64_t number = 0;
    for (const char digit : z48Platform::GetSystem()->GetApplicationId().View()) {
        number = number * 10 + (digit >= '0' && digit <= '9' ? static_cast<uint64_t>(digit - '0') : 0);
    }
    return number;
}

void WriteSearch(COffboardFrame& frame, const TSearchInput& input) {
    const auto mask = static_cast<uint8_t>(input.resultMask);
    frame.Write(static_cast<uint8_t>(input.type));
    frame.Write(input.place);
    switch (input.type & 15) {
        case TSearchInput::Text:
        case TSearchInput::AroundPoint:
            frame.Write(z48PWTextRef(input.text));
            frame.Write(mask);
            break;
        case TSearchInput::AlongRoute:
            frame.Write(z48PWTextRef(input.text));
            frame.Write(mask);
            frame.Write(input.firstRouteLink);
            frame.Write(input.routeMetres);
            break;
        case TSearchInput::ReverseMatch:
            frame.Write(input.matchType);
            break;
        case TSearchInput::Step: {
            const TAdminData& area = input.area;
            frame.Write(z48PWTextRef(input.text));
            frame.Write(input.scenario);
            frame.Write(mask);
            frame.Write(area.offset);
            for (const uint32_t value : {area.size, area.parentOffset, area.level, area.country}) {
                frame.Write(value);
            }
            break;
        }
        default:
            frame.Fail();
    }
    frame.Write(input.maxDistance);
    frame.Write(uint32_t{0});
    TPoiFilter::TCategories categories;
    categories.fill(0xFF);
    if (input.poiCategories) categories = *input.poiCategories;
    frame.Write(static_cast<uint8_t>(categories.size()));
    frame.WriteBytes(categories);
    frame.Write(input.options);
    frame.Write(input.uiLanguage);
    frame.Write(input.language);
    frame.Write(input.maxResults);
}

void WriteRoute(COffboardFrame& frame, const TRouteParam& route) {
    const bool followsRoute = route.mode != TRouteParam::EMode::Route;
    const int32_t count = route.waypoints.GetCount();
    z48PBinMem preferences;
    if (!preferences.Create(64, true) || !route.preferences.Write(preferences)) frame.Fail();
    frame.WriteBytes(preferences.GetBytes());
    frame.Write(static_cast<uint8_t>(route.mode));
    if (count > UINT8_MAX) frame.Fail();
    frame.Write(static_cast<uint8_t>(count));
    if (followsRoute) {
        const TWayPoint* const vehicle = route.waypoints.GetGPSWaypoint();
        frame.Write(vehicle ? vehicle->position : vec2i(CBaseWaypoint::kUnset, CBaseWaypoint::kUnset));
    }
    for (int32_t i = 0; i < count; ++i) {
        const TWayPoint& waypoint = *route.waypoints.GetWaypoint(i);
        frame.Write(waypoint.position);
        for (uint32_t text = 0; text < CBaseWaypoint::kTextCount; ++text) {
            frame.Write(z48PWTextRef(waypoint.GetText(text)));
        }
    }
    frame.Write(route.addressFields);
    frame.Write(static_cast<uint32_t>(z48PTime::GetCurrentLocalTime().GetSeconds()));
    for (const TLanguageCode& language : route.languages) frame.Write(language);
    if (followsRoute && route.settings.empty()) frame.Fail();
    if (followsRoute) frame.WriteBytes(route.settings);
}

}  // namespace

// --- Frames

bool COffboardComm::FinishFrame(COffboardFrame& frame, const char* name, uint32_t command, uint32_t sequence) {
    if (!frame.Finish(name)) return false;
    const std::span<const uint8_t> bytes = frame.GetBytes();
    const z48PTime now = z48PTime::GetCurrentTime();
    m_log.Notify({.id = command,
                  .sequence = sequence,
                  .isSent = true,
                  .times = {now, now},
                  .bytes = bytes,
                  .checksumLength = static_cast<uint32_t>(bytes.size())},
                 m_owner.GetFrameRecorder());
    return true;
}

template <class TBody>
bool COffboardComm::SendSession(uint16_t command, const char* name, TBody body) {
    if (!IsConnected()) return false;
    COffboardFrame frame(m_sockets, command);
    body(frame);
    if (!FinishFrame(frame, name, command, m_requests.GetSequence())) return false;
    ++m_sessionReplies;
    UpdateAwaited();
    return true;
}

bool COffboardComm::SendPlain(uint16_t command, const char* name) {
    return SendSession(command, name, [](COffboardFrame& frame) { frame.Write(Now()); });
}

template <class TBody>
bool COffboardComm::SendRequest(const char* name, uint8_t flags, TPendingRequest request,
                                COffboardCommObserver* observer, TBody body) {
    if (!IsConnected()) return false;
    const uint8_t sequence = m_requests.AdvanceSequence();
    const auto command = static_cast<uint32_t>(request.kind);
    if (observer) request.counts = observer->GetCounts();

    if (m_requests.GetCount() == 0 && !IsAnswerArriving()) m_lastNews = z48PClock::Steady();
    COffboardFrame frame(m_sockets, uint32_t{sequence} << 24 | command);
    const bool isNew = m_requests.Add(sequence, request);
    if (!isNew) frame.Fail();
    bool isSent = false;
    const z48PScopeExit forget([&] {
        if (isNew && !isSent) m_requests.Remove(sequence);
    });
    frame.Write(Now());
    frame.Write(uint64_t{z48Platform::GetAppVariant()});
    frame.Write(flags);
    body(frame);
    isSent = FinishFrame(frame, name, command, sequence);
    if (!isSent) return false;
    if (request.counts) {
        request.counts->sentBytes += frame.GetBytes().size();
        ++request.counts->commands;
    }
    UpdateAwaited();
    return true;
}

// --- The session

bool COffboardComm::Connect_Command() {
    const bool isSent = SendSession(KCDConnect, "Connect", [this](COffboardFrame& frame) {
        frame.Write(kProtocolMajor);
        frame.Write(kProtocolMinor);
        frame.Write(Now());
        frame.Write(GetDeviceNumber());
        frame.Write(m_sessionId);
        frame.Write(uint64_t{z48Platform::GetAppVariant()});
    });
    if (isSent) WaitForNextAttempt();
    return isSent;
}

bool COffboardComm::SelectMap_Command(uint32_t mapId) {
    if (m_selectedMap == mapId) return true;
    const CInstalledMapsList* const maps = m_owner.GetMapsList();
    const bool isSent = SendSession(KCDMapSelect, "SelectMap", [&](COffboardFrame& frame) {
        frame.Write(Now());
        frame.Write(mapId);
        frame.Write(static_cast<int32_t>(maps ? maps->GetMapVersion(mapId) : -1));
    });
    if (isSent) m_selectedMap = mapId;
    return isSent;
}

bool COffboardComm::SelectMapServer_Command(uint32_t server, uint32_t mapId, uint32_t value) {
    const bool isSent = SendSession(KCDMapServerSelect, "SelectMapServer", [&](COffboardFrame& frame) {
        frame.Write(Now());
        for (const uint32_t word : {server, mapId, value}) frame.Write(word);
    });
    if (isSent) m_selectedMap = mapId;
    return isSent;
}

// --- Maps

bool COffboardComm::InitMap_Command(uint32_t mapId, COffboardCommObserver* observer) {
    const auto holds = [&](const z48std::vector<uint32_t>& maps) {
        return std::ranges::find(maps, mapId) != maps.end();
    };
    if (holds(m_mapsRefused) || !SelectMap_Command(mapId)) return false;
    if (holds(m_mapsAwaited)) return true;
    const bool isSent = SendRequest("InitMap", kWholePackage, {.kind = EKind::InitMap, .mapId = mapId}, observer,
                                    [&](COffboardFrame& frame) { frame.Write(mapId); });
    if (isSent) m_mapsAwaited.push_back(mapId);
    return isSent;
}

bool COffboardComm::CheckMapServer_Command(uint32_t mapId, COffboardCommObserver* observer) {
    return SelectMap_Command(mapId) && SendRequest("CheckMapServer", 0, {.kind = EKind::CheckMapServer}, observer,
                                                   [&](COffboardFrame& frame) { frame.Write(mapId); });
}

bool COffboardComm::DrawData_Command(const TTilesParam& wanted, COffboardCommObserver* observer) {
    if (wanted.tiles.empty()) return true;
    if (!SelectMap_Command(wanted.mapId)) return false;
    const auto count = static_cast<uint16_t>(std::min<size_t>(wanted.tiles.size(), UINT16_MAX));
    TPendingRequest request{.kind = EKind::DrawData};
    request.tilesInFlight = wanted.isCounted ? count : 0;
    request.onlyBuildings = wanted.parts == kBuildings;
    request.mapId = wanted.mapId;
    request.tiles.assign(wanted.tiles.begin(), wanted.tiles.begin() + count);
    return SendRequest("DrawData", kCompressResponseFlag, std::move(request), observer, [&](COffboardFrame& frame) {
        frame.Write(uint16_t{wanted.parts});
        frame.Write(wanted.mapId);
        frame.Write(count);
        for (const TTileId tile : wanted.tiles.first(count)) {
            frame.Write(tile.GetColumn() | tile.GetRow() << 16);
            frame.Write(static_cast<uint8_t>(tile.GetLevel()));
        }
        frame.Write(kPieceSize);
    });
}

bool COffboardComm::SatDrawData_Command(std::span<const uint64_t> squares, uint8_t format, uint16_t imageSize) {
    TPendingRequest request{.kind = EKind::SatDrawData};
    request.squares.assign(squares.begin(), squares.end());
    return SendRequest("SatDrawData", 0, std::move(request), nullptr, [&](COffboardFrame& frame) {
        if (squares.size() > UINT16_MAX) frame.Fail();
        frame.Write(format);
        frame.Write(imageSize);
        frame.Write(static_cast<uint16_t>(squares.size()));
        for (const uint64_t square : squares) frame.Write(square);
        frame.Write(kPieceSize);
    });
}

// --- Searches, routes and traffic

bool COffboardComm::Search_Command(const TSearchInput& input, IOffboardRequester& requester,
                                   COffboardCommObserver& observer) {
    constexpr uint32_t kNone = INT32_MAX;
    const CInstalledMapsList* const maps = m_owner.GetMapsList();
    uint32_t mapId = static_cast<uint32_t>(input.serverMapId);
    if (mapId == kNone && m_selectedMap) mapId = *m_selectedMap;
    if (mapId == kNone) {
        const CInstalledMapsList::TMapEntry* const first = maps ? maps->GetEntry(maps->GetFirstPresentMap()) : nullptr;
        if (Z48_LOG_UNLESS(first, "Search_Command -- GetFirstMapCached failed")) mapId = first->id;
    }
    if (!SelectMap_Command(mapId)) {
        Z48_LOG(Error, "Search_Command -- SendCommand( KCDMapSelect ) failed with MapInx = %d, selMapID = %d",
                input.serverMapId, static_cast<int32_t>(mapId));
        return false;
    }
    const TPendingRequest request{
        .kind = EKind::Search, .requester = &requester, .request = {TServerRequest::EKind::Search, 0, mapId}};
    return SendRequest("Search", kCompressResponseFlag, request, &observer,
                       [&](COffboardFrame& frame) { WriteSearch(frame, input); });
}

bool COffboardComm::Route_Command(const TRouteParam& route, IOffboardRequester& requester,
                                  COffboardCommObserver& observer) {
    if (route.mapId && !SelectMap_Command(*route.mapId)) return false;
    const TPendingRequest request{.kind = EKind::Route,
                                  .requester = &requester,
                                  .request = {TServerRequest::EKind::Route, route.routeId, route.mapId}};
    const bool isSent = SendRequest("Route", kCompressResponseFlag, request, &observer,
                                    [&](COffboardFrame& frame) { WriteRoute(frame, route); });
    if (isSent) Z48_LOG(Error, "Start route computing on server side");
    return isSent;
}

bool COffboardComm::Tmc_Command(const TTmcParam& area, IOffboardRequester& requester, COffboardCommObserver& observer) {
    const vec2i& place = area.place;
    const uint32_t mapId = area.mapId;
    const CInstalledMapsList* const maps = m_owner.GetMapsList();
    if (!maps || maps->FindMap(mapId) < 0) {
        Z48_LOG(Debug, "Tmc_Command error nServerMapId == -1 for pos(%i, %i) ", place.x, place.y);
        return false;
    }
    if (!SelectMap_Command(mapId)) {
        Z48_LOG(Debug, "Tmc_Command error : server (%i) selection failed for pos(%i, %i) ", static_cast<int32_t>(mapId),
                place.x, place.y);
        return false;
    }
    const TPendingRequest request{
        .kind = EKind::Tmc,
        .requester = &requester,
        .request = {TServerRequest::EKind::Traffic, static_cast<uint32_t>(area.requestId), mapId}};
    const uint8_t flags = kCompressResponseFlag | (m_resetsTraffic ? kResetTraffic : 0);
    const bool isSent = SendRequest("Tmc", flags, request, &observer, [&](COffboardFrame& frame) {
        frame.Write(place);
        frame.Write(area.language);
        frame.Write(area.requestId);
        frame.Write(area.secondId);
        frame.Write(z48PWTextRef(z48PWString(z48Platform::GetSystem()->GetApplicationId())));
        frame.Write(area.radius);
    });
    if (!isSent) return false;
    m_resetsTraffic = false;
    Z48_LOG(Debug, "Tmc_Command(%i) sent to server (%i) - p(%i, %i) - radius(%i) - kid(%i) - sid(%i) ",
            int32_t{m_requests.GetSequence()}, static_cast<int32_t>(mapId), place.x, place.y, area.radius,
            area.requestId, static_cast<int32_t>(area.secondId));
    return true;
}

// The server is told only that something is cancelled.
bool COffboardComm::SendCancel(uint16_t command, const char* name, COffboardCommObserver& observer) {
    UpdateAwaited();
    if (!IsConnected()) return false;
    const uint8_t sequence = m_requests.AdvanceSequence();
    COffboardFrame frame(m_sockets, command);
    if (!FinishFrame(frame, name, command, sequence)) return false;
    observer.GetCounts()->sentBytes += frame.GetBytes().size();
    ++observer.GetCounts()->commands;
    return true;
}

bool COffboardComm::SearchCancel_Command(const IOffboardRequester& requester, COffboardCommObserver& observer) {
    const bool isKnown = m_requests.Cancel(
        EKind::Search, [&](const TPendingRequest& request) { return request.requester == &requester; });
    return isKnown && SendCancel(KCDSearchCancel, "SearchCancel", observer);
}

bool COffboardComm::RouteCancel_Command(uint32_t routeId, const IOffboardRequester& requester,
                                        COffboardCommObserver& observer) {
    const bool isKnown = m_requests.Cancel(EKind::Route, [&](const TPendingRequest& request) {
        return request.requester == &requester && request.request.id == routeId;
    });
    return isKnown && SendCancel(KCDRouteCancel, "RouteCancel", observer);
}

bool COffboardComm::TmcCancel_Command(int32_t requestId, const IOffboardRequester& requester,
                                      COffboardCommObserver& observer) {
    const bool isKnown = m_requests.Cancel(EKind::Tmc, [&](const TPendingRequest& request) {
        return request.requester == &requester && request.request.id == static_cast<uint32_t>(requestId);
    });
    m_resetsTraffic = true;
    return isKnown && SendCancel(KCDTmcCancel, "TmcCancel", observer);
}
