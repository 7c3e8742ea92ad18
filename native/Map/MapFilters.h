// What the user wants to see on the map: categories of places, the application's own places, buildings.
// The choices outlast the surface; setting one shows nothing until it is applied.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "Engine/Api/Forward.h"

class JNIEngine;

class MapFilters {
public:
    // The categories that Java offers. Each switches several of the map's, and there is a switch more than those.
    static constexpr int32_t kCategoryCount = 12;
    // With the numbers that Java uses.
    enum class ELayer : int32_t { Wendmarks = 1, Contacts = 2, Traffic = 3, SafetyCameras = 4, GreenPins = 5 };

    // Needs the engine's manager of landmark stores.
    explicit MapFilters(JNIEngine& engine) : m_engine(engine) {}

    // For each category of the map, the switch that it follows. Until then all follow the first.
    void SetPoiCategoryTranslateTable(std::span<const int32_t> table);
    int32_t GetSwitchOfCategory(int32_t index) const {
        return index >= 0 && index < std::ssize(m_switchOfCategory) ? m_switchOfCategory[index] : 0;
    }
    // The first switches; more than there are change nothing.
    void SetPOIFilterArray(std::span<const uint8_t> flags);
    bool GetPOIFilter(int32_t index) const;
    // A filter for one kind, or for names, applies at once.
    void SetPOIFilter(int32_t index, bool isShown);
    void SetPOINameFilter(bool isOn, const z48Api::IString& name);
    bool GetPOINameFilter() const { return m_hasNameFilter; }

    void SetLayerFilter(ELayer layer, bool isShown) { m_layers[static_cast<size_t>(layer)] = isShown; }
    bool GetLayerFilter(ELayer layer) const { return m_layers[static_cast<size_t>(layer)]; }
    void Set3DBuildingFilter(bool isShown) { m_hasBuildings = isShown; }
    bool Get3DBuildingFilter() const { return m_hasBuildings; }

    void applyMapPOIFilterSettings();
    void ApplyLayerFilter(ELayer layer);
    // They are shown if the others are.
    void OnNewCameras();
    void ApplyToNewSurface();

private:
    std::vector<int32_t> GetPoiCategories() const;
    void ApplyStore(int32_t storeId, bool isShown);
    void EnsureLayer(int32_t item);
    void applyMapSafetyCameraFilterSettings();
    void applyMapLayerFilterSettings();
    void apply3DBuildingFilterSettings();
    z48Api::IMapPreferences& GetPreferences() const;
    z48Api::ILandmarkStoreManager& GetStores() const;

    JNIEngine& m_engine;
    std::array<bool, kCategoryCount + 1> m_switches{};
    std::vector<int32_t> m_switchOfCategory;
    std::array<bool, static_cast<size_t>(ELayer::GreenPins) + 1> m_layers{};
    bool m_showsCameras = false;  // as it was applied last
    bool m_hasNameFilter = false;
    bool m_hasBuildings = false;
};
