// Between the map's 88 types of points of interest and the groups into which Java has sorted them.
#pragma once

#include <bitset>
#include <cstdint>
#include <span>

#include "Engine/Api/Forward.h"

class JNIEngine;

class PoiCategories {
public:
    static constexpr int32_t kTypeCount = 88;
    static constexpr int32_t kGroupCount = 13;
    using TGroups = std::bitset<kGroupCount>;

    explicit PoiCategories(JNIEngine& engine) : m_engine(engine) {}

    // The groups that Java's codes ask for.
    static TGroups setCategory(std::span<const int32_t> codes);

    // These put their choice in place of the one that the preferences had. The first also ends the search for
    // addresses.
    void EnablePOICategorySearch(z48Api::ISearchPreferences& preferences, TGroups groups) const;
    void EnablePOI2Search(z48Api::ISearchPreferences& preferences) const;
    // And these leave it to the preferences whether points of interest are searched at all.
    void EnablePoiALLSearch(z48Api::ISearchPreferences& preferences) const;
    void EnablePoiSearch(z48Api::ISearchPreferences& preferences) const;  // what the map's store has
    void EnablePoiGasStationSearch(z48Api::ISearchPreferences& preferences) const;

    bool isPOI(const z48Api::ILandmark& place) const;
    struct TCategory {
        int32_t group = 0;  // whatever Java's table says
        int32_t code = 0;
    };
    TCategory GetPOICategory(const z48Api::ILandmark& place) const;

private:
    TCategory getPOICategorybyID(const z48Api::ILandmark& place) const;
    // An unknown type counts as the first.
    TCategory Describe(int64_t type, uint8_t source) const;
    int32_t GetGroup(int32_t type) const;
    int32_t GetStoreId() const;
    void SelectAllTypes(z48Api::ISearchPreferences& preferences) const;

    JNIEngine& m_engine;
};
