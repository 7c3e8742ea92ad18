// How does the core get to know of the traffic, and of the roads that the user wants to avoid?
#include <algorithm>

#include "Engine/Camera/MapController.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Guidance/NavigationSys.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Engine/MapRes/Data/InstalledRegion.h"
#include "Platform/Core/Log.h"
#include "SearchSys/src/Routing/PRRouting.h"
#include "SearchSys/src/Traffic/Tmc.h"

using namespace z48Api;

bool CNavigationSys::IsTmcUpdateInProgress() const {
    const CTmc* const traffic = m_pGpsAndNav->GetTraffic();
    return traffic && traffic->IsBusy();
}

bool CNavigationSys::InitTraffic(uint32_t mapId) {
    const CTmc* const traffic = m_pGpsAndNav->GetTraffic();
    if (!traffic) return false;
    if (m_trafficMap.GetId() == mapId && traffic->GetMapId() == static_cast<int32_t>(mapId)) return true;
    m_pGpsAndNav->InitTraffic(nullptr, &m_scene.GetStringResources());
    return m_trafficMap.Open(mapId) &&
           m_pGpsAndNav->InitTraffic(m_scene.GetMaps().GetOpenMaps().GetMap(mapId), &m_scene.GetStringResources());
}

TAffectResults CNavigationSys::SetUserRoadBlocks(int32_t metres, int32_t segment, CRoutingEngine* engine) {
    CRoutingEngine* const route = engine ? engine : m_drive.GetRoute().engine;
    if (!Z48_LOG_UNLESS(route, "CNavigationSys::SetUserRoadBlocks - no route for index %d",
                        static_cast<int32_t>(m_drive.GetRoute().id))) {
        return TAffectResults::NothingDone;
    }
    if (!Z48_LOG_UNLESS(
            InitTraffic(route->GetMapId()),
            "CNavigationSys::SetUserRoadBlocks - Error when initializing Gps and Nav object for TMC with map id %d",
            route->GetMapId())) {
        return TAffectResults::NothingDone;
    }
    return m_pGpsAndNav->GetTraffic()->AddUserRoadBlock(metres, segment, engine);
}

EApiResult CNavigationSys::UpdateTmc(std::optional<vec2i> place, bool notifies,
                                     std::optional<IProgressListener*> listener) {
    if (IsTmcUpdateInProgress()) {
        Z48_LOG(Error, "TMC update cannot be executed because another update is in progress!");
        return KInUse;
    }
    if (!m_scene.GetEngine().IsOnline()) {
        Z48_LOG(Error, "TMC update requires a valid internet connection!");
        return KOffline;
    }
    if (!place) place = FindPlaceForTraffic();
    if (!place) {
        Z48_LOG(Error, "TMC automatic update failed - no GPS pos and no map controller");
        return KCouldNotStart;
    }
    // The route would be calculated with some of the old messages and some of the new ones.
    if (m_keeper && m_keeper->IsTrafficInUse()) return KCouldNotStart;

    CTmc* const traffic = m_pGpsAndNav->GetTraffic();
    if (!traffic || !InitTrafficAt(*place)) return KFailed;
    traffic->DoTMCDownload(*place, notifies, listener);
    if (traffic->IsBusy()) return KNoError;
    Z48_LOG(P, "TMC update failed around (%i, %i)", place->x, place->y);
    return KFailed;
}

// Where the vehicle is, or was; otherwise what the user looks at.
std::optional<vec2i> CNavigationSys::FindPlaceForTraffic() const {
    const CInstalledMapsList& maps = *m_scene.GetMaps().GetList();
    if (HasUsableFix(true)) {
        const vec2i place = GetVehiclePosition();
        Z48_LOG(P, "TMC update after gps pos (%i, %i)", place.x, place.y);
        return place;
    }
    const std::optional<vec2i> last = GetLastValidPosition();
    if (last && maps.GetMapIndexAtPosition(*last) >= 0) {
        Z48_LOG(P, "TMC update after last valid gps pos (%i, %i)", last->x, last->y);
        return last;
    }
    if (!m_scene.GetController()) return std::nullopt;
    vec2i place = m_scene.GetController()->GetCentre();
    m_scene.GetView()->GetCursorWorldPos(place, false);
    if (maps.GetMapIndexAtPosition(place) < 0 && m_scene.GetCurrentMap()) {
        place = m_scene.GetCurrentMap()->GetMapInfo().rect.GetCenter();
    }
    Z48_LOG(P, "TMC update after cursor pos (%i, %i)", place.x, place.y);
    return place;
}

// The server tells of the roads of one map: of that which the place lies on, or that of the route.
bool CNavigationSys::InitTrafficAt(const vec2i& place) {
    const CInstalledMapsList& maps = *m_scene.GetMaps().GetList();
    const CInstalledMapsList::TMapEntry* const map = maps.GetEntry(maps.GetMapIndexAtPosition(place));
    const CQTMapMgr* const shown = m_scene.GetCurrentMap();
    if (!map && m_pGpsAndNav->GetTraffic()->GetMapId() >= 0) return true;
    if (!map && !shown) return false;
    uint32_t mapId = map ? map->id : shown->GetMapId();
    // A route doesn't leave its map, and messages of another one would open the roads that are closed on the way.
    if (m_drive.HasRoute() && m_drive.GetRoute().mapId != mapId) {
        mapId = m_drive.GetRoute().mapId;
        // Near a border the place may lie on both.
        const auto hasPlace = [&](const std::shared_ptr<TRegion>& region) {
            return region->GetMapId() == mapId && region->Contains(place);
        };
        if (std::ranges::none_of(maps.GetRegions(), hasPlace)) return false;
    }
    return Z48_LOG_UNLESS(InitTraffic(mapId), "Error initialising gps and nav with map id %d", mapId);
}
