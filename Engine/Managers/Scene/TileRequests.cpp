/*
 * Collects requests for missing map tiles and hands them to the server connection. Add appends to
 * m_requests, limiting what is taken for a view; Send takes the whole queue and treats one request
 * after the other. A request has to pass IsAllowed, then leaves in portions, and what could not be
 * sent is given back to its map through ForgetRequests.
 */
#include "Engine/Managers/Scene/TileRequests.h"

#include <algorithm>

#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/WorldMap/Data/Z48WwmReader.h"
#include "Engine/MapRes/WorldMap/WorldData.h"
#include "Engine/MapRes/WorldMap/WorldMap.h"
#include "Engine/Utils/Server/OffboardComm.h"
#include "Platform/Text/StringImpl.h"

size_t CTileRequests::Add(uint32_t mapId, std::span<const TTileId> tiles, ETileParts parts, ETileUse use) {
    size_t count = tiles.size();
    if (use == ETileUse::View) {
        // What other view requests already hold in the queue is taken off the free places. With 30
        // places and 25 tiles waiting, 5 more are taken; with 40 waiting, min(30, 40) makes it 0,
        // where a plain unsigned difference would wrap round. Other uses are not limited.
        size_t waiting = 0;
        for (const TRequest& request : m_requests) waiting += request.use == use ? request.tiles.size() : 0;
        COffboardComm* const server = m_scene.GetEngine().GetOffboardComm();
        const size_t places = server ? server->GetFreeTilePlaces() : 0;
        count = std::min(count, places - std::min(places, waiting));
    }
    if (count == 0) return 0;
    m_requests.push_back({mapId, parts, use, {tiles.begin(), tiles.begin() + static_cast<long>(count)}, {}});
    IViewOwner* const view = use == ETileUse::Reading ? nullptr : m_scene.GetViewOwner();
    if (view) m_requests.back().transfers = view->GetTransfers();
    return count;
}

void CTileRequests::Send() {
    z48std::vector<TRequest> requests;
    {
        const z48PMutexLock lock(m_scene.GetMutex());
        // The swap leaves the queue empty, so requests added while this batch is being sent wait
        // for the next call.
        requests.swap(m_requests);
    }
    for (TRequest& request : requests) Send(request);
}

// Tiles that the host does not want count as asked for until the engine goes online again.
void CTileRequests::Send(TRequest& request) {
    constexpr size_t kMostAtOnce = 1000;  // more do not fit into a frame
    if (!IsAllowed(request)) return;
    std::span<const TTileId> tiles(request.tiles);
    // 2500 tiles go as 1000, 1000 and 500. If the second portion fails, `tiles` still holds the
    // last 1500, and only those are forgotten below.
    while (!tiles.empty()) {
        const auto next = tiles.first(std::min(tiles.size(), kMostAtOnce));
        COffboardComm* const server = m_scene.GetEngine().GetOffboardComm();
        const bool isSent = server && server->DrawData_Command({.mapId = request.mapId,
                                                                .tiles = next,
                                                                .parts = static_cast<uint8_t>(request.parts),
                                                                .isCounted = request.use == ETileUse::View},
                                                               GetTransfers(request));
        if (!isSent) break;
        tiles = tiles.subspan(next.size());
    }
    CQTMapMgr* const map = tiles.empty() ? nullptr : m_scene.GetMaps().GetOpenMaps().GetMap(request.mapId);
    if (map) map->ForgetRequests(tiles, request.parts);
}

// The host may want no tiles of a country.
bool CTileRequests::IsAllowed(const TRequest& request) const {
    CEngine& engine = m_scene.GetEngine();
    const CQTMapMgr* const map = m_scene.GetMaps().GetOpenMaps().GetMap(request.mapId);
    z48Api::IOffboardListener* const listener = engine.GetCommonSettings().GetOffboardListener();
    // Without the open map nothing is sent; with the map but no listener, everything may be.
    if (!map || !listener) return map != nullptr;
    // Collected for all tiles before the first question, because the map is not to be used after
    // that. One refused country refuses the whole request.
    z48std::vector<int32_t> countries;
    for (const TTileId tile : request.tiles) {
        const vec2i centre = map->CQTMap::GetTileRect(tile).GetCenter();
        countries.push_back(m_scene.GetWorldMap().GetWorldData().GetCountryAtPoint(centre, 0));
    }
    // With each question the host may let go of the map.
    const auto lock = engine.LockUpdates();
    return std::ranges::all_of(countries, [&](int32_t country) {
        const char* const code = country < 0 ? "" : CZ48WwmReader::GetCountryIso3(static_cast<uint8_t>(country));
        return listener->OnMapTileRequired(z48ApiImpl::CStringImpl(z48PWString(z48PATextRef(code))));
    });
}

COffboardCommObserver* CTileRequests::GetTransfers(TRequest& request) const {
    // The pointer leads into the request itself, which must therefore outlive the call that uses
    // it.
    if (request.use != ETileUse::Reading) return request.transfers ? &*request.transfers : nullptr;
    IEngineServices* const services = m_scene.GetEngine().GetOwner().GetServices();
    return services ? services->GetNavigationTransfers() : nullptr;
}
