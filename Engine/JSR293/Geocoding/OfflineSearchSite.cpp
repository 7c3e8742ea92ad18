/*
 * Answers what a search needs to know about the maps on the device: which map to use, which model
 * to run, and which keys of the chosen area or landmark go into the request. Its methods are const
 * and work on the request, route and choice passed to them. In a guided step TakeCountry comes
 * first and may renew the choice's country key; TakeArea later copies the area from that same
 * choice.
 */
#include "Engine/ApiImpl/Search/OfflineMapLocationsSearchModel.h"
#include "Engine/JSR293/Geocoding/SearchSite.h"
#include "Engine/JSR293/Navigation/NavigationService.h"
#include "Engine/Managers/Engine.h"
#include "Engine/Managers/Scene/SceneMaps.h"
#include "Engine/Managers/Scene/SceneMgr.h"
#include "Platform/Core/Assert.h"

namespace {

// Null for none, and for one whose map has been closed.
const TRouteInstance* FindRouteInstance(const z48ApiImpl::CRouteImpl& route) {
    return route.GetService() ? route.GetService()->GetRoutes().Find(route.GetRouteId()) : nullptr;
}

// Maps come and go while somebody chooses: another one may have the area's country by now.
uint32_t FindCountry(const CInstalledMapsList& maps, uint32_t known) {
    // A country key holds the map id above its low byte and the country's row in it: map 5 and row
    // 3 give 5 * 256 + 3 = 1283.
    const auto row = static_cast<uint8_t>(known);
    const int32_t index = maps.FindCountryRegion(row);
    // The key stays if no region is listed for the row, or if its own map still has the country.
    if (index < 0 || maps.HasRegionOf(known >> 8, row)) return known;
    const uint32_t region = maps.GetCountryRegions()[static_cast<size_t>(index)].region;
    // Only the map id changes, the row is kept: if the listed region belongs to map 7, 1283
    // becomes 7 * 256 + 3 = 1795.
    return maps.GetRegions()[region]->GetMapId() << 8 | row;
}

}  // namespace

const CInstalledMapsList& COfflineSearchSite::GetInstalledMaps() const {
    return *m_engine.GetSceneMgr().GetMaps().GetList();
}

void COfflineSearchSite::ChooseMap(TSearchInput& request, const z48ApiImpl::CRouteImpl& route) const {
    constexpr int32_t kOnlyCountry = -2;
    const uint32_t type = request.type & 0xF;
    const TAdminData& area = request.area;
    // A chosen area decides before the route does, unless its offset says that it is only a
    // country.
    if (type == TSearchInput::Step && area.country != TAdminData::kNoCountry && area.offset != kOnlyCountry) {
        request.deviceMapId = static_cast<int32_t>(area.GetMapId());
        return;
    }
    if (const TRouteInstance* instance = FindRouteInstance(route)) {
        request.deviceMapId = static_cast<int32_t>(instance->mapId);
        return;
    }
    if (type != TSearchInput::Step) request.deviceMapId = request.serverMapId;
    // FindNearestMap may answer INT32_MAX again, so the request can leave here still without a
    // map.
    if (request.deviceMapId == INT32_MAX) request.deviceMapId = FindNearestMap(request);

    const bool isOnStreet = request.scenario & (TSearchInput::HouseNumbers | TSearchInput::Crossings);
    if (type == TSearchInput::Text || (type == TSearchInput::Step && !isOnStreet)) CheckInstalledMaps();
}

// A step looks into regions, which the map of that place may lack. The first of an address need no place.
int32_t COfflineSearchSite::FindNearestMap(const TSearchInput& request) const {
    const CInstalledMapsList& maps = GetInstalledMaps();
    const vec2i& place = request.place;
    if (!IsPlaceSet(place)) {
        // With no place to go by, the map of the first region serves.
        return maps.GetRegions().empty() ? INT32_MAX : static_cast<int32_t>(maps.GetRegions().front()->GetMapId());
    }
    const int64_t id = maps.GetMapIdAtPosition(place);
    if (id < 0) return INT32_MAX;
    if (request.type == TSearchInput::Step && !maps.HasRegionOf(static_cast<uint32_t>(id))) {
        const TRegion* const nearest = maps.FindNearestRegion(place);
        if (nearest) return static_cast<int32_t>(nearest->GetMapId());
    }
    return static_cast<int32_t>(id);
}

// Opening a map has it ask for the top tiles that it lacks.
void COfflineSearchSite::CheckInstalledMaps() const {
    const CInstalledMapsList& maps = GetInstalledMaps();
    CHeldMap held(m_engine.GetSceneMgr().GetMaps().GetOpenMaps());
    for (int32_t i = 0; i < maps.GetCount(); ++i) {
        // One map that fails to open stops the round for the rest.
        if (maps.GetEntry(i)->isPresent && !held.Open(maps.GetEntry(i)->id)) return;
    }
}

std::unique_ptr<CMapLocationsSearchModel> COfflineSearchSite::CreateModel(const TSearchInput& request,
                                                                          const z48ApiImpl::CRouteImpl& route) const {
    const TRouteInstance* const instance = FindRouteInstance(route);
    if (!instance && request.type == TSearchInput::AlongRoute) return nullptr;
    auto model = std::make_unique<COfflineMapLocationsSearchModel>(m_engine.GetSceneMgr(), request);
    // The route instance keeps its engine; the model gets a plain pointer to it.
    if (instance) model->SetRoutingObject(instance->engine.get());
    return model;
}

// --- Steps

bool COfflineSearchSite::TakeCountry(TStepChoice& choice, uint16_t scenario, TSearchInput& request) const {
    const bool isOfMap = choice.area && choice.IsAreaOfMap();
    if (isOfMap) {
        // Written back into the choice as well, so that later readers of the choice see the same
        // map as the request.
        choice.area->keyA = FindCountry(GetInstalledMaps(), choice.area->keyA);
        request.area.country = choice.area->keyA;
    }
    if (choice.landmark) {
        Z48_ASSERT_AS(!(scenario & TSearchInput::AddressPlaces), "false");
        // Copied after the country has been set, so the keys that the landmark brings win over it.
        if (scenario & TSearchInput::AddressStreets) choice.CopyLandmark(request.area);
    }
    if (choice.area && (scenario & TSearchInput::AddressAreas)) {
        choice.CopyArea(request.area);
        // When areas are asked for, the size field carries the country's code. It has to follow
        // CopyArea, which writes to the same data.
        request.area.size = choice.area->countryCode.GetCode();
    }
    // True keeps Search from looking the country up by its three letters.
    return isOfMap;
}

void COfflineSearchSite::TakeArea(const TStepChoice& choice, TSearchInput& request) const {
    // The area must be set; TakeSelection returns before this call if it is not. Without a country
    // number the request keeps the empty country given there.
    if (choice.HasCountryNumber()) choice.CopyArea(request.area);
}
