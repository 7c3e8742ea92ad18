/*
 * Carries the application's choices of what the map shows into the map's preferences. Stores and
 * categories of points go through the category filter, while layers are shown or hidden by their
 * zoom levels. The choices are kept in members, so ApplyToNewSurface can put them in place again.
 * Some setters only remember a choice, which then waits for the matching apply method.
 */
#include "native/Map/MapFilters.h"

#include <algorithm>

#include "Engine/Api/CategoryFilter.h"
#include "Engine/Api/Landmark.h"
#include "Engine/Api/List.h"
#include "Engine/Api/MapLayers.h"
#include "Engine/Api/MapPreferences.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Landmarks/LandmarkManager.h"
#include "native/Landmarks/OpenStore.h"
#include "native/Log.h"

using namespace z48Api;

namespace {

// Of the map's points.
enum ELayerItem : int32_t { kPlaces = 2, kTraffic = 6, kSafetyCameras = 7 };

// An item has separate levels for zooming, moving and standing still, so all three must be set, or
// it would still appear in one of these states.
void HideLayer(ILayerManager& layers, ILayerManager::EGroup group, int32_t item) {
    constexpr int32_t kHidden = -1;
    layers.SetZoomingLevel(group, item, kHidden);
    layers.SetMovingLevel(group, item, kHidden);
    layers.SetStillViewLevel(group, item, kHidden);
}

// Goes back to the map's defaults, not to the levels that were set before the item was hidden.
void RestoreLayer(ILayerManager& layers, ILayerManager::EGroup group, int32_t item) {
    layers.SetStillViewLevel(group, item, layers.GetDefaultStillViewLevel(group, item));
    layers.SetMovingLevel(group, item, layers.GetDefaultMovingLevel(group, item));
    layers.SetZoomingLevel(group, item, layers.GetDefaultZoomingLevel(group, item));
}

}  // namespace

IMapPreferences& MapFilters::GetPreferences() const {
    return m_engine.GetMapService().GetPreferences();
}

ILandmarkStoreManager& MapFilters::GetStores() const {
    return *m_engine.GetServicesManager().GetLandmarkStoreManager();
}

// Their ids, in the order of the store.
std::vector<int32_t> MapFilters::GetPoiCategories() const {
    // A store that doesn't open gives an empty list. SetPoiCategoryTranslateTable then refuses
    // every table, as an empty one is turned away first and any other has the wrong size.
    const auto categories = ProduceValue<IList<ILandmarkCategory>>();
    const TOpenStore store = OpenStore(GetStores(), GetStores().GetMapPoiStoreId());
    if (store) store->EnumerateCategories(*categories);
    std::vector<int32_t> ids;
    for (const ILandmarkCategory& category : *categories) ids.push_back(category.GetId());
    return ids;
}

// Entry i names the switch that the store's category i follows: with {3, 0, 3} the first and third
// categories share switch 3. The size must match the store's categories exactly, otherwise the old
// table stays. A new table shows its effect only after applyMapPOIFilterSettings.
void MapFilters::SetPoiCategoryTranslateTable(std::span<const int32_t> table) {
    if (table.empty()) {
        BRIDGE_LOG("MapRenderManager::SetPoiCategoryTranslateTable() invalid pointer");
        return;
    }
    const size_t count = GetPoiCategories().size();
    if (table.size() != count) {
        BRIDGE_LOG("MapRenderManager::SetPoiCategoryTranslateTable() size error , %d , %d", static_cast<int>(count),
                   static_cast<int>(table.size()));
        return;
    }
    m_switchOfCategory.assign(table.begin(), table.end());
}

// An array longer than the switches is ignored as a whole, and a shorter one replaces only the
// first of them. The map doesn't change until applyMapPOIFilterSettings runs.
void MapFilters::SetPOIFilterArray(std::span<const uint8_t> flags) {
    if (flags.size() <= m_switches.size()) std::copy(flags.begin(), flags.end(), m_switches.begin());
}

// An index out of range counts as off, so a table entry such as -1 keeps its category hidden
// whatever the switches say.
bool MapFilters::GetPOIFilter(int32_t index) const {
    return index >= 0 && index < std::ssize(m_switches) && m_switches[index];
}

// Unlike SetPOIFilterArray this takes effect at once. The whole filter is built anew, because
// several categories may follow the one switch.
void MapFilters::SetPOIFilter(int32_t index, bool isShown) {
    if (index < 0 || index >= std::ssize(m_switches)) return;
    m_switches[index] = isShown;
    applyMapPOIFilterSettings();
}

// Turning the filter off assigns an empty text and ignores the name. The flag is set last, so it
// keeps its old value if the assignment throws.
void MapFilters::SetPOINameFilter(bool isOn, const IString& name) {
    BRIDGE_LOG("MapRenderManager::SetPOINameFilter Namefilter=(%s)", ToUtf8(name).c_str());
    ThrowIfOutOfMemory(GetPreferences().GetNameFilter().Assign(isOn ? TString(name) : TString()));
    m_hasNameFilter = isOn;
}

void MapFilters::applyMapPOIFilterSettings() {
    ICategoryFilter& shown = GetPreferences().GetCategoryFilter();
    const int32_t storeId = GetStores().GetMapPoiStoreId();
    // The store is taken out first and its categories are added one by one, since a category from
    // an earlier pass would otherwise stay visible after its switch went off.
    shown.RemoveStore(storeId);
    const std::vector<int32_t> categories = GetPoiCategories();
    // Keeps the table as long as the list of categories. Where there was no entry the new one is
    // 0, so without a table every category follows switch 0.
    m_switchOfCategory.resize(categories.size());
    for (size_t i = 0; i < categories.size(); ++i) {
        if (GetPOIFilter(m_switchOfCategory[i])) shown.Add(storeId, categories[i]);
    }
}

void MapFilters::ApplyLayerFilter(ELayer layer) {
    switch (layer) {
        case ELayer::Wendmarks:
            return ApplyStore(m_engine.GetLandmarkManager().GetWendmarkStoreId(), GetLayerFilter(layer));
        case ELayer::GreenPins:
            return ApplyStore(m_engine.GetLandmarkManager().GetGreenPinStoreId(), GetLayerFilter(layer));
        // The levels are seen to only when the layer is turned on. Turning it off takes the store
        // from the category filter and leaves the levels alone.
        case ELayer::Traffic:
            if (GetLayerFilter(layer)) EnsureLayer(kTraffic);
            return ApplyStore(GetStores().GetTrafficStoreId(), GetLayerFilter(layer));
        case ELayer::SafetyCameras:
            if (GetLayerFilter(layer)) EnsureLayer(kSafetyCameras);
            return applyMapSafetyCameraFilterSettings();
        case ELayer::Contacts:  // no store has them
            return;
    }
}

// A negative id stands for a store that isn't there and is passed over.
void MapFilters::ApplyStore(int32_t storeId, bool isShown) {
    if (storeId < 0) return;
    ICategoryFilter& shown = GetPreferences().GetCategoryFilter();
    if (isShown) {
        shown.AddStore(storeId);
    } else {
        shown.RemoveStore(storeId);
    }
}

// By default the map leaves the layer out, and so do some cards. Then it shows from as far away as places.
void MapFilters::EnsureLayer(int32_t item) {
    ILayerManager& layers = GetPreferences().GetLayerManager();
    constexpr ILayerManager::EGroup kGroup = ILayerManager::ePois;
    // Only the level for a still view is asked. If it is above 0, all three stay as they are; an
    // item at -1, as HideLayer leaves it, gets the three defaults of places.
    if (layers.GetStillViewLevel(kGroup, item) > 0) return;
    layers.SetStillViewLevel(kGroup, item, layers.GetDefaultStillViewLevel(kGroup, kPlaces));
    layers.SetMovingLevel(kGroup, item, layers.GetDefaultMovingLevel(kGroup, kPlaces));
    layers.SetZoomingLevel(kGroup, item, layers.GetDefaultZoomingLevel(kGroup, kPlaces));
}

// There can be several camera stores, and all get the same state. That state is remembered for
// OnNewCameras.
void MapFilters::applyMapSafetyCameraFilterSettings() {
    m_showsCameras = GetLayerFilter(ELayer::SafetyCameras);
    for (const int32_t id : GetStoreId(GetStores(), ILandmarkStoreManager::ESafetyCameras)) {
        ApplyStore(id, m_showsCameras);
    }
}

// Goes by the state that was last applied, so a choice not yet applied doesn't by itself bring new
// cameras onto the map. Once it does apply, the present choice is read again.
void MapFilters::OnNewCameras() {
    if (m_showsCameras) applyMapSafetyCameraFilterSettings();
}

// Uses the switches and the table as they were last set, so both should be in place before this
// call. Contacts passes through without effect.
void MapFilters::ApplyToNewSurface() {
    applyMapPOIFilterSettings();
    for (const ELayer layer : {ELayer::Wendmarks, ELayer::Contacts, ELayer::GreenPins, ELayer::Traffic}) {
        ApplyLayerFilter(layer);
    }
    applyMapLayerFilterSettings();
    apply3DBuildingFilterSettings();
}

// The application never shows layers 4 and 5, of which the latter is the weather.
void MapFilters::applyMapLayerFilterSettings() {
    BRIDGE_LOG("MapRenderManager::applyMapLayerFilterSettings()");
    for (const int32_t item : {4, 5}) HideLayer(GetPreferences().GetLayerManager(), ILayerManager::ePois, item);
}

// Both functions have the same signature, so the flag picks one and the arguments serve either.
// Buildings belong to the areas and not to the points, which is why their number is not among
// ELayerItem.
void MapFilters::apply3DBuildingFilterSettings() {
    BRIDGE_LOG("MapRenderManager::apply3DBuildingFilterSettings()");
    constexpr int32_t kBuildings = 12;
    (m_hasBuildings ? RestoreLayer : HideLayer)(GetPreferences().GetLayerManager(), ILayerManager::eAreas, kBuildings);
}
