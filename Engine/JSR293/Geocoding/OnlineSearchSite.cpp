/*
 * Answers what a search needs to know about the map server: whether it can be reached, which model
 * asks it, and which keys of the chosen area it is given.
 */
#include "Engine/ApiImpl/Search/OnlineMapLocationsSearchModel.h"
#include "Engine/JSR293/Geocoding/SearchSite.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"

bool COnlineSearchSite::IsReachable() const {
    return m_engine.IsOnline();
}

std::unique_ptr<CMapLocationsSearchModel> COnlineSearchSite::CreateModel(const TSearchInput& request,
                                                                         const z48ApiImpl::CRouteImpl&) const {
    return std::unique_ptr<CMapLocationsSearchModel>(new COnlineMapLocationsSearchModel(
        m_engine.GetSceneMgr().GetStringResources(), m_engine.GetOffboardComm(), m_transfers, request));
}

// --- Steps

bool COnlineSearchSite::TakeCountry(TStepChoice& choice, uint16_t, TSearchInput& request) const {
    // False leaves Search free to find the country by its three-letter code.
    if (!choice.area || choice.HasCountryNumber()) return false;
    request.area.country = choice.area->keyA;
    return choice.area->keyA != TAdminData::kNoCountry;
}

// What a map on the device knows an area by means nothing to the server.
void COnlineSearchSite::TakeArea(const TStepChoice& choice, TSearchInput& request) const {
    constexpr uint32_t kMapIdBits = 0x7FFFFF;
    if (choice.IsAreaOfMap()) return;
    choice.CopyArea(request.area);
    // The map id lies above the low byte and is cut to 23 bits: a key of 1283 gives map 5.
    const uint32_t mapId = choice.area->keyA >> 8 & kMapIdBits;
    const CInstalledMapsList& maps = *m_engine.GetSceneMgr().GetMaps().GetList();
    // An id that is not in the installed list leaves serverMapId as it was.
    if (maps.FindMap(mapId) >= 0) request.serverMapId = static_cast<int32_t>(mapId);
}
