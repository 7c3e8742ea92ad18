/*
 * Runs a search on the maps installed on the device. ChooseMap settles one map id in
 * nCachedMapIndex, trying the chosen area first, then the route, then the place. CreateModel
 * builds the model on that input and gives it the routing object if there is a route.
 * CheckProgress ends a search that takes too long and otherwise reports how far the model has
 * come.
 */
#include "Engine/JSR293/Geocoding/OfflineAtomicSearchObj.h"

#include "Engine/ApiImpl/Search/OfflineMapLocationsSearchModel.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Edition.h"

namespace {

// Null for none, and for one whose map has been closed.
const TRouteInstance* FindRouteInstance(const z48ApiImpl::CRouteImpl& route) {
    return route.GetService() ? route.GetService()->GetRoutes().Find(route.GetRouteId()) : nullptr;
}

}  // namespace

void COfflineAtomicSearchObj::ChooseMap() {
    constexpr int32_t kOnlyCountry = -2;
    TSearchInput& input = m_SearchInput;
    // Only the low four bits are compared in this method, so bits set above them do not change the
    // choice.
    const uint32_t type = input.nSearchType & 0xF;
    const TAdminData& area = input.adminInput;
    if (type == TSearchInput::Step && area.nCountry != TAdminData::kNoCountry && area.nAreaOffset != kOnlyCountry) {
        input.nCachedMapIndex = static_cast<int32_t>(area.GetMapId());
        return;
    }
    if (const TRouteInstance* route = FindRouteInstance(m_route)) {
        input.nCachedMapIndex = static_cast<int32_t>(route->mapId);
        return;
    }
    if (type != TSearchInput::Step) input.nCachedMapIndex = input.nServerMapIndex;
    // INT32_MAX stands for no map. A step keeps the index that it came with, while other searches
    // start from the server's index.
    if (input.nCachedMapIndex == INT32_MAX) input.nCachedMapIndex = FindNearestMap();

    const bool isOnStreet = input.nScenario & (TSearchInput::HouseNumbers | TSearchInput::Crossings);
    // The early returns above skip this, so the maps are not opened when an area or a route has
    // settled the choice.
    if (type == TSearchInput::Text || (type == TSearchInput::Step && !isOnStreet)) CheckInstalledMaps();
}

// A step looks into regions, which the map of that place may lack. The first of an address need no place.
int32_t COfflineAtomicSearchObj::FindNearestMap() const {
    const CInstalledMapsList& maps = GetInstalledMaps();
    const vec2i& place = m_SearchInput.ptRef;
    if (!IsPlaceSet(place)) {
        return maps.GetRegions().empty() ? INT32_MAX : static_cast<int32_t>(maps.GetRegions().front()->GetMapId());
    }
    const int64_t id = maps.GetMapIdAtPosition(place);
    if (id < 0) return INT32_MAX;
    if (m_SearchInput.nSearchType == TSearchInput::Step && !maps.HasRegionOf(static_cast<uint32_t>(id))) {
        const TRegion* const nearest = maps.FindNearestRegion(place);
        // If no region is found at all, the map at the place is still the answer.
        if (nearest) return static_cast<int32_t>(nearest->GetMapId());
    }
    return static_cast<int32_t>(id);
}

// Opening a map has it ask for the top tiles that it lacks.
void COfflineAtomicSearchObj::CheckInstalledMaps() const {
    const CInstalledMapsList& maps = GetInstalledMaps();
    CHeldMap held(m_engine.GetSceneMgr().GetMaps().GetOpenMaps());
    for (int32_t i = 0; i < maps.GetCount(); ++i) {
        // The first present map that does not open ends the loop, and those after it are left
        // alone.
        if (maps.GetEntry(i)->isPresent && !held.Open(maps.GetEntry(i)->id)) return;
    }
}

std::unique_ptr<CMapLocationsSearchModel> COfflineAtomicSearchObj::CreateModel() {
    const TRouteInstance* const route = FindRouteInstance(m_route);
    // Only a search along a route cannot do without one; the others go on with no routing object.
    if (!route && m_SearchInput.nSearchType == TSearchInput::AlongRoute) return nullptr;
    std::unique_ptr<COfflineMapLocationsSearchModel> model(
        new COfflineMapLocationsSearchModel(m_engine.GetSceneMgr(), m_SearchInput));
    if (model && route) model->SetRoutingObject(route->engine.get());
    return model;
}

void COfflineAtomicSearchObj::CheckProgress() {
    if (IsTimedOut()) return CancelWithError(TAlgErrors::TimedOut);
    if (!m_pModel) return;
    const int32_t percent = static_cast<const COfflineMapLocationsSearchModel&>(*m_pModel).GetProgressPercent();
    // 100 is told however small the advance. With a step of 10 and 40 told last, 49 is held back
    // and 50 goes through.
    if (percent != 100 && percent - m_nLastProgress < z48Platform::GetEdition().progressStep) return;
    m_nLastProgress = percent;
    TellProgress(percent);
}
