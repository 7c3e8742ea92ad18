#include "native/Search/PoiCategories.h"

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/Api/QualifiedCoordinates.h"
#include "Engine/Api/SearchPreferences.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Landmarks/OpenStore.h"
#include "native/Log.h"
#include "native/Map/MapRenderManager.h"
#include "native/Search/SearchRequest.h"

using namespace z48Api;

namespace {

ICategoryFilter& EmptySelection(ISearchPreferences& preferences) {
    ICategoryFilter& selection = preferences.GetStoreSelection();
    for (int32_t i = selection.GetStoreCount() - 1; i >= 0; --i) selection.RemoveStore(selection.GetStoreId(i));
    return selection;
}

// Null, with a line in the name of the caller, when it can't be had.
TOpenStore OpenStoreOf(const ILandmark& place, ILandmarkStoreManager* stores, const char* caller) {
    BRIDGE_LOG("storeId %d", place.GetStoreId());
    TOpenStore store = stores ? OpenStore(*stores, place.GetStoreId()) : nullptr;
    if (!store) {
        BRIDGE_LOG("!!!!!!!!!!!!!!!!!!!%s() Error: NULL == %s", caller, stores ? "pLandmarkStore" : "pStoreManager");
    }
    return store;
}

}  // namespace

PoiCategories::TGroups PoiCategories::setCategory(std::span<const int32_t> codes) {
    TGroups groups;
    for (const int32_t code : codes) {
        if (TCategoryCode::GetSource(code) != TCategoryCode::Poi) continue;
        const int32_t group = TCategoryCode::GetGroup(code);
        BRIDGE_LOG("!!!!!POI category %d", group);
        if (code == TCategoryCode::Make(TCategoryCode::Poi, TCategoryCode::kAllGroups)) groups.set();
        if (group < kGroupCount) groups.set(group);
    }
    return groups;
}

int32_t PoiCategories::GetGroup(int32_t type) const {
    return m_engine.GetMapRenderManager().GetFilters().GetSwitchOfCategory(type);
}

int32_t PoiCategories::GetStoreId() const {
    const ILandmarkStoreManager* stores = m_engine.GetServicesManager().GetLandmarkStoreManager();
    if (!stores) throw std::bad_alloc();
    return stores->GetMapPoiStoreId();
}

// --- What is searched

void PoiCategories::EnablePOICategorySearch(ISearchPreferences& preferences, TGroups groups) const {
    preferences.SetSwitchB(false);
    preferences.SetSwitchG(true);
    ICategoryFilter& selection = EmptySelection(preferences);
    for (int32_t type = 0; type < kTypeCount; ++type) {
        const int32_t group = GetGroup(type);
        if (group < 0 || group >= kGroupCount || !groups[group]) continue;
        BRIDGE_LOG("!!!!!enable %d category which belongs to %d", type, group);
        ThrowIfOutOfMemory(selection.Add(GetStoreId(), MapPoi::kFirst + type));
    }
}

void PoiCategories::SelectAllTypes(ISearchPreferences& preferences) const {
    ICategoryFilter& selection = EmptySelection(preferences);
    for (int32_t type = 0; type < kTypeCount; ++type) {
        ThrowIfOutOfMemory(selection.Add(GetStoreId(), MapPoi::kFirst + type));
    }
}

void PoiCategories::EnablePOI2Search(ISearchPreferences& preferences) const {
    preferences.SetSwitchG(true);
    SelectAllTypes(preferences);
}

void PoiCategories::EnablePoiALLSearch(ISearchPreferences& preferences) const {
    BRIDGE_LOG("***ENABLE all category");
    SelectAllTypes(preferences);
}

void PoiCategories::EnablePoiSearch(ISearchPreferences& preferences) const {
    ThrowIfOutOfMemory(EmptySelection(preferences).AddStore(GetStoreId()));
}

void PoiCategories::EnablePoiGasStationSearch(ISearchPreferences& preferences) const {
    ThrowIfOutOfMemory(EmptySelection(preferences).Add(GetStoreId(), MapPoi::kFuelStation));
}

// --- What was found

bool PoiCategories::isPOI(const ILandmark& place) const {
    ILandmarkStoreManager* stores = m_engine.GetServicesManager().GetLandmarkStoreManager();
    return OpenStoreOf(place, stores, "IsPOI") &&
           stores->GetLandmarkStoreType(place.GetStoreId()) == ILandmarkStoreManager::EMapPoi;
}

PoiCategories::TCategory PoiCategories::GetPOICategory(const ILandmark& place) const {
    ILandmarkStoreManager* stores = m_engine.GetServicesManager().GetLandmarkStoreManager();
    const TOpenStore store = OpenStoreOf(place, stores, "GetPOICategory");
    if (!store) return getPOICategorybyID(place);
    if (stores->GetLandmarkStoreType(place.GetStoreId()) != ILandmarkStoreManager::EMapPoi) {
        BRIDGE_LOG(
            "!!!!!!!!!!!!!!!!!!!GetPOICategory() Error: z48Api::ILandmarkStoreManager::EMapPoi != "
            "pStoreManager->GetLandmarkStoreType(storeId)");
        return getPOICategorybyID(place);
    }

    const auto categories = ProduceValue<IList<ILandmarkCategory>>();
    ThrowIfOutOfMemory(store->GetCategories(*categories, place.GetId()));
    BRIDGE_LOG("!!!!landmarkID (%d); landmarkcategories->GetCount()(%d)", place.GetId(), categories->GetCount());
    const ILandmarkCategory* first = categories->Get(0);
    if (!first) return getPOICategorybyID(place);
    const int64_t type = int64_t{first->GetId()} - MapPoi::kFirst;
    if (type >= kTypeCount) BRIDGE_LOG("!!!!!!!!!!!!!!!!!!!GetPOICategory() Error: subcategory > 87");
    return Describe(type, TCategoryCode::Poi);
}

PoiCategories::TCategory PoiCategories::getPOICategorybyID(const ILandmark& place) const {
    constexpr uint8_t kNoSource = 0;
    const int64_t type = int64_t{place.GetId()} - MapPoi::kFirst;
    const ICoordinates& position = place.GetQualifiedCoordinates().GetCoordinates();
    BRIDGE_LOG("_getPOICategorybyID, subcategory : %d,  LandmarkID : %d,lat : %f, lon: %f", static_cast<int>(type),
               place.GetId(), position.GetLatitude(), position.GetLongitude());
    if (type < 0 || type >= kTypeCount) {
        BRIDGE_LOG("!!!!!!!!!!!!!!!!!!!GetPOICategory() Error: subcategory %s, LandmarkID: %d",
                   type < 0 ? "< 0" : "> 87", place.GetId());
    }
    return Describe(type, kNoSource);
}

PoiCategories::TCategory PoiCategories::Describe(int64_t type, uint8_t source) const {
    const int32_t known = type >= 0 && type < kTypeCount ? static_cast<int32_t>(type) : 0;
    const int32_t group = GetGroup(known);
    BRIDGE_LOG("!!!!subcategory%d, POICategory%d", known, group);
    return {group, TCategoryCode::Make(source, group, known)};
}
